import { CACHE_NAME, FILE_LIST, isAppRequest, keptAddress, rangeAnswer, START_PAGE } from './offline-data';

// The types of pages and of workers exclude each other; this is what the worker uses beyond those of pages.
interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface FetchEvent extends ExtendableEvent {
  readonly request: Request;
  respondWith(reply: Promise<Response>): void;
}
declare const self: {
  readonly location: Location;
  readonly clients: { claim(): Promise<void> };
  skipWaiting(): Promise<void>;
  addEventListener(type: 'install' | 'activate', listener: (event: ExtendableEvent) => void): void;
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void;
};

self.addEventListener('install', event => event.waitUntil(install()));
self.addEventListener('activate', event => event.waitUntil(takeOver()));
self.addEventListener('fetch', event => {
  if (isAppRequest(event.request, self.location.origin)) event.respondWith(answer(event));
});

const addressOf = (path: string) => new URL(path, self.location.href).href;

/** Takes all files or none: a failure leaves the last release's worker in charge. */
async function install(): Promise<void> {
  const cache = await caches.open(CACHE_NAME);
  const list = await fetch(addressOf(FILE_LIST), { cache: 'no-cache' });
  if (!list.ok) throw new Error(`The list of files is missing (${list.status}).`);
  const paths: string[] = await list.json();
  const addresses = new Set([START_PAGE, ...paths].map(addressOf));
  // A file that the browser still has from the last release would be kept as one of this release.
  await cache.addAll([...addresses].map(address => new Request(address, { cache: 'no-cache' })));
  await self.skipWaiting();
}

async function takeOver(): Promise<void> {
  const names = await caches.keys();
  await Promise.all(names.filter(name => name !== CACHE_NAME).map(name => caches.delete(name)));
  await self.clients.claim();
}

/**
 * The network's reply, whatever its status; without a network what is kept of the address. A page that was opened before
 * a release also gets the parts of its own release, which the server no longer has.
 */
async function answer(event: FetchEvent): Promise<Response> {
  const { request } = event;
  try {
    const reply = await fetch(request);
    if (isLostPart(request, reply)) return (await keptReply(request)) ?? reply;
    // A page comes only with a whole installation: alone, it would name parts that aren't kept.
    if (reply.ok && !isPage(reply) && !request.headers.has('Range')) event.waitUntil(keep(request, reply.clone()));
    return reply;
  } catch {
    return answerOffline(request);
  }
}

const isPage = ({ headers }: Response) => headers.get('Content-Type')?.startsWith('text/html');

/** Some servers answer with the start page for a file that they don't have. */
const isLostPart = ({ url }: Request, reply: Response) =>
  url.startsWith(addressOf('./assets/')) && (reply.status === 404 || (reply.ok && isPage(reply)));

async function keep(request: Request, reply: Response): Promise<void> {
  try {
    const cache = await caches.open(CACHE_NAME);
    await cache.put(keptAddress(request), reply);
  } catch {
    // The device is full or the download was broken off: the older copy stays.
  }
}

async function keptReply(request: Request): Promise<Response | undefined> {
  const cache = await caches.open(CACHE_NAME);
  const kept = await cache.match(keptAddress(request), { ignoreVary: true });
  const range = request.headers.get('Range');
  return kept && range !== null ? rangeOf(kept, range) : kept;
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
  const headers = {
    'Content-Type': kept.headers.get('Content-Type') ?? '',
    'Accept-Ranges': 'bytes',
    'Content-Range': contentRange,
    'Content-Length': String(end - start),
  };
  return new Response(body.slice(start, end), { status, headers });
}
