import {
  CACHE_NAME,
  FILE_LIST,
  isAppRequest,
  isLasting,
  isModel,
  isPart,
  keptAddress,
  partsOf,
  rangeAnswer,
  START_PAGE,
} from './offline-data';

// The types of pages and of workers exclude each other; this is what the worker uses beyond those of pages.
interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface FetchEvent extends ExtendableEvent {
  readonly request: Request;
  respondWith(reply: Promise<Response>): void;
}
interface PageMessage extends ExtendableEvent {
  readonly source: { postMessage(message: unknown): void };
}
declare const self: {
  readonly location: Location;
  readonly clients: { claim(): Promise<void> };
  readonly registration: Pick<ServiceWorkerRegistration, 'installing' | 'waiting'>;
  skipWaiting(): Promise<void>;
  addEventListener(type: 'install' | 'activate', listener: (event: ExtendableEvent) => void): void;
  addEventListener(type: 'message', listener: (event: PageMessage) => void): void;
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void;
};

/** When a page last asked for something, by `Date.now()`. */
let askedAt = 0;

self.addEventListener('install', event => event.waitUntil(begin()));
self.addEventListener('activate', event => event.waitUntil(self.clients.claim()));
self.addEventListener('message', event => event.waitUntil(goOn(event)));
self.addEventListener('fetch', event => {
  const { request } = event;
  if (!isAppRequest(request, self.location.origin)) return;
  askedAt = Date.now();
  event.respondWith(isLasting(request.url) ? answerOnce(event) : answerAnew(event));
});

const addressOf = (path: string) => new URL(path, self.location.href).href;
const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

// The installation. On a slow line it takes minutes, which a browser gives to no single event of a worker. So it goes in
// steps, each asked for by an open page, and the release before serves until it is done.

/** Milliseconds after which a step ends with the file that it is at. */
const STEP = 30_000;
/** Milliseconds without a request of a page after which the line is free. */
const REST = 1000;

async function begin(): Promise<void> {
  // A build under the same number has the same cache, but other pages.
  const cache = await caches.open(CACHE_NAME);
  const pages = (await cache.keys()).filter(({ url }) => isPageAddress(url));
  await Promise.all(pages.map(page => cache.delete(page)));
  await self.skipWaiting();
}

/** The step that is under way, for all pages together. */
let step: Promise<boolean> | undefined;

async function goOn({ source }: PageMessage): Promise<void> {
  // What fails is tried again at the next visit.
  step ??= keepMissing()
    .catch(() => true)
    .finally(() => {
      step = undefined;
    });
  const isDone = await step;
  if (!isDone) source.postMessage('next');
}

/** Keeps files that are missing while nobody else needs the line, and answers whether all are there. */
async function keepMissing(): Promise<boolean> {
  const end = Date.now() + STEP;
  const list = await fetch(addressOf(FILE_LIST), { cache: 'no-cache' });
  if (!list.ok) throw new Error(`The list of files is missing (${list.status}).`);
  const paths: string[] = await list.json();
  const addresses = new Set(paths.map(addressOf));
  const cache = await caches.open(CACHE_NAME);
  const kept = new Set((await cache.keys()).map(({ url }) => url));
  for (const address of addresses) {
    if (kept.has(address)) continue;
    while (Date.now() < end && !hasSuccessor() && (loading.size || Date.now() - askedAt < REST)) await pause(REST / 4);
    if (hasSuccessor()) return true;
    if (Date.now() >= end) return false;
    await keepFile(address, cache, addresses);
  }
  await removeOldReleases();
  return true;
}

/** True once the worker of a newer release is here. It takes over when this one rests, and keeps the files itself. */
const hasSuccessor = () => Boolean(self.registration.installing ?? self.registration.waiting);

const isPageAddress = (url: string) => /(\/|\.html)$/.test(url);

async function keepFile(address: string, cache: Cache, addresses: Set<string>): Promise<void> {
  // A page may have been given it meanwhile.
  if (await cache.match(address)) return;
  const known = isPart(address) && (await caches.match(address));
  if (known) await cache.put(address, known);
  else if (isPageAddress(address)) await cache.put(address, await loadPage(address, addresses));
  else await load(address).kept;
}

/** A page is kept only with its parts: that of a release which came meanwhile would name others. */
async function loadPage(address: string, addresses: Set<string>): Promise<Response> {
  const page = await fetch(address, { cache: 'no-cache' });
  const parts = partsOf(await page.clone().text());
  if (page.ok && parts.every(part => addresses.has(addressOf(part)))) return page;
  throw new Error(`${address} is of another release.`);
}

/** An open page still needs the parts of its own release, and holds a lock of that name. */
async function removeOldReleases(): Promise<void> {
  const { held = [] } = await navigator.locks.query();
  const needed = new Set([CACHE_NAME, ...held.map(({ name }) => name)]);
  for (const name of await caches.keys()) {
    if (needed.has(name)) continue;
    await takeOverModels(await caches.open(name));
    await caches.delete(name);
  }
}

/** The speech models came to the device when they were first used, and are the same in most releases. */
async function takeOverModels(old: Cache): Promise<void> {
  const cache = await caches.open(CACHE_NAME);
  for (const { url } of await old.keys()) {
    if (!isModel(url) || (await cache.match(url))) continue;
    const model = await old.match(url);
    // On a full device it has to come again.
    if (model) await cache.put(url, model).catch(() => undefined);
  }
}

// The answers

interface Loading {
  /** The reply stays unread, so that each who asks while it comes in gets a copy from the first byte on. */
  reply: Promise<Response>;
  kept: Promise<void>;
}

/** Lasting files that are coming in, by their addresses. */
const loading = new Map<string, Loading>();

function load(address: string): Loading {
  const underWay = loading.get(address);
  if (underWay) return underWay;
  // What has no hash in its name may lie in the browser's own cache since the last release.
  const reply = fetch(address, { cache: isPart(address) ? 'default' : 'no-cache' });
  const kept = reply.then(whole => keep(address, whole.clone())).finally(() => loading.delete(address));
  const file = { reply, kept };
  loading.set(address, file);
  return file;
}

/** A lasting file is fetched once, and comes from the device from then on: also to a page whose release is gone. */
async function answerOnce(event: FetchEvent): Promise<Response> {
  const { request } = event;
  const kept = await keptReply(request);
  if (kept) return kept;
  const range = request.headers.get('Range');
  // A player that looks further ahead doesn't wait for all that comes before.
  if (range && range !== 'bytes=0-') return fetch(request);
  const file = load(keptAddress(request));
  event.waitUntil(file.kept.catch(() => undefined));
  const whole = (await file.reply).clone();
  return range ? asRange(whole) : whole;
}

/** A player seeks only in what it got as a range. */
function asRange(whole: Response): Response {
  const length = Number(whole.headers.get('Content-Length'));
  if (!whole.ok || !length) return whole;
  return new Response(whole.body, { status: 206, headers: rangeHeaders(whole, 0, length, length) });
}

/** Milliseconds after which what is kept goes before an answer of the network that may never come. */
const PATIENCE = 3000;

/** The network's reply, whatever its status; without a network, or a living one, what is kept of the address. */
async function answerAnew(event: FetchEvent): Promise<Response> {
  const { request } = event;
  const reply = fetch(request);
  event.waitUntil(reply.then(fresh => keepFresh(request, fresh)).catch(() => undefined));
  const late = pause(PATIENCE).then(async () => (await keptReply(request)) ?? reply);
  return Promise.race([reply, late]).catch(() => answerOffline(request));
}

async function keepFresh(request: Request, reply: Response): Promise<void> {
  // A page comes only with a whole installation: alone, it would name parts that aren't kept.
  if (reply.ok && !isPage(reply) && !request.headers.has('Range')) await keep(keptAddress(request), reply.clone());
}

const isPage = ({ headers }: Response) => headers.get('Content-Type')?.startsWith('text/html');

/** Fails when there is nothing to keep, and when the device is full or the download breaks off: the older copy stays. */
async function keep(address: string, reply: Response): Promise<void> {
  // Some servers answer with the start page for a file that they don't have.
  if (!reply.ok || isPage(reply)) throw new Error(`${address} can't be fetched (${reply.status}).`);
  await (await caches.open(CACHE_NAME)).put(address, reply);
}

/** The copy of the latest release that has one. */
async function keptReply(request: Request): Promise<Response | undefined> {
  const range = request.headers.get('Range');
  for (const name of (await caches.keys()).reverse()) {
    const cache = await caches.open(name);
    const kept = await cache.match(keptAddress(request), { ignoreVary: true });
    if (kept) return range === null ? kept : rangeOf(kept, range);
  }
  return undefined;
}

async function answerOffline(request: Request): Promise<Response> {
  const kept = await keptReply(request);
  if (kept) return kept;
  const startPage = addressOf(START_PAGE);
  if (request.mode !== 'navigate' || keptAddress(request) === startPage) return Response.error();
  // Sent there, not shown here: the page names its files relative to its own address.
  return Response.redirect(startPage);
}

/** Players ask for films piece by piece. */
async function rangeOf(kept: Response, range: string): Promise<Response> {
  const body = await kept.blob();
  const { status, start, end, contentRange } = rangeAnswer(range, body.size);
  if (!contentRange) return new Response(body, { headers: kept.headers });
  if (status === 416) return new Response(null, { status, headers: { 'Content-Range': contentRange } });
  return new Response(body.slice(start, end), { status, headers: rangeHeaders(kept, start, end, body.size) });
}

const rangeHeaders = ({ headers }: Response, start: number, end: number, length: number) => ({
  'Content-Type': headers.get('Content-Type') ?? '',
  'Accept-Ranges': 'bytes',
  'Content-Range': `bytes ${start}-${end - 1}/${length}`,
  'Content-Length': String(end - start),
});
