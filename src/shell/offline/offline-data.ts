/** The app's files on this device. Raised with every release, whose worker then removes the cache of the last one. */
export const CACHE_NAME = 'kovimbra-v291';

/** Relative to the worker, as is every address of the list. Pages that aren't kept lead here. */
export const START_PAGE = './';

/** A JSON list of the files that the app needs to start and edit, in the order in which they are fetched. The build writes it. */
export const FILE_LIST = './vendor/precache.json';

/** What is answered here holds for one moment or one person: a kept copy would pass for an answer of the server. */
const livePaths = ['/account/', '/api/'];

/** True for the requests that the cache may answer. All others go to the network as if there were no worker. */
export function isAppRequest({ method, url }: Pick<Request, 'method' | 'url'>, origin: string): boolean {
  const address = new URL(url);
  return method === 'GET' && address.origin === origin && !livePaths.some(path => address.pathname.startsWith(path));
}

/** True for the code, styles and fonts that the build names after their content: such a file never changes. */
export const isPart = (url: string) => /\/(parts|onnx)\/[^/]+$/.test(url);

/** True for what is the same as long as a release lasts, so that a kept copy needs no look at the network. */
export const isLasting = (url: string) => isPart(url) || url.endsWith('.mp4');

/** True for the files of the speech models, which are in no list. */
export const isModel = (url: string) => new URL(url).pathname.includes('/models/');

/** The parts that a page names, relative to it. */
export const partsOf = (page: string) => page.match(/\bparts\/[\w.-]+/g) ?? [];

/** The address under which a reply is kept. A page stays the same page whatever query and fragment open it. */
export function keptAddress({ url, mode }: Pick<Request, 'mode' | 'url'>): string {
  const address = new URL(url);
  address.hash = '';
  if (mode === 'navigate') address.search = '';
  return address.href;
}

interface RangeAnswer {
  status: 200 | 206 | 416;
  /** The bytes to send, from `start` up to but without `end`. */
  start: number;
  end: number;
  /** What the header Content-Range says; a whole file has none. */
  contentRange?: string;
}

/** What a Range header gets of a file of `length` bytes. Anything but one range with a start gets the whole file. */
export function rangeAnswer(header: string, length: number): RangeAnswer {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(header) ?? [];
  if (!first) return { status: 200, start: 0, end: length };
  const start = Number(first);
  const end = last ? Math.min(Number(last) + 1, length) : length;
  if (start >= end) return { status: 416, start: 0, end: 0, contentRange: `bytes */${length}` };
  return { status: 206, start, end, contentRange: `bytes ${start}-${end - 1}/${length}` };
}
