import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer } from 'node:http';
import { extname, resolve, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/**
 * The servers that the app talks to, on this machine: a built folder, and API routes beside it.
 *
 * @typedef {object} ApiRequest
 * @property {URL} url
 * @property {import('node:http').IncomingHttpHeaders} headers
 * @property {unknown} body The JSON that was sent; undefined when there was none.
 * @property {AbortSignal} signal Aborted when the caller hangs up: for answers that wait.
 *
 * @typedef {object} ApiReply
 * @property {number} [status] 200 when absent.
 * @property {unknown} [body] Sent as JSON.
 *
 * @typedef {Record<string, (request: ApiRequest) => ApiReply | Promise<ApiReply>>} Routes By method and path, as in "GET /api/example".
 *
 * @typedef {object} Faults Switched on and off while the server runs.
 * @property {boolean} offline Every connection breaks, the open ones too.
 * @property {number} delay Milliseconds before each answer.
 * @property {Record<string, number>} status An HTTP status in place of the answer, by path.
 */

/** @type {Record<string, string>} */
const types = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webm': 'video/webm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/** Pages of other ports may ask, as they may ask the real servers. */
const openToPages = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'Authorization, Content-Type, Prefer',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE',
};

/**
 * Serves `root` and the routes on this machine only. A missing file is a 404, never the start page.
 *
 * @param {{ root: string, port?: number, routes?: Routes }} options Without a port, any free one.
 */
export async function startServer({ root, port = 0, routes = {} }) {
  let offline = false;
  /** @type {Set<import('node:net').Socket>} */
  const sockets = new Set();
  const hangUp = () => {
    for (const socket of sockets) socket.destroy();
  };
  /** @type {Faults} */
  const faults = {
    get offline() {
      return offline;
    },
    set offline(on) {
      offline = on;
      if (on) hangUp();
    },
    delay: 0,
    status: {},
  };

  const server = createServer(async (request, response) => {
    try {
      const url = new URL(request.url ?? '/', 'http://localhost');
      if (faults.delay) await wait(faults.delay);
      const status = faults.status[url.pathname];
      const route = routes[`${request.method} ${url.pathname}`];
      if (status) response.writeHead(status, openToPages).end();
      else if (request.method === 'OPTIONS') response.writeHead(204, openToPages).end();
      else if (route) await sendReply(route, url, request, response);
      else await sendFile(root, url, request, response);
    } catch (error) {
      console.error(error);
      if (response.headersSent) response.destroy();
      else response.writeHead(500, openToPages).end();
    }
  });
  server.on('connection', socket => {
    if (offline) return socket.destroy();
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
  });
  await new Promise((listening, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => listening(undefined));
  });
  const address = server.address();

  return {
    url: `http://localhost:${typeof address === 'object' ? address?.port : port}`,
    faults,
    /** Ends when the port is free again. */
    close: () =>
      new Promise(closed => {
        server.close(closed);
        hangUp();
      }),
  };
}

/**
 * @param {Routes[string]} route
 * @param {URL} url
 * @param {import('node:http').IncomingMessage} request
 * @param {import('node:http').ServerResponse} response
 */
async function sendReply(route, url, request, response) {
  const gone = new AbortController();
  response.on('close', () => gone.abort());
  /** @type {Buffer[]} */
  const pieces = [];
  for await (const piece of request) pieces.push(piece);
  const text = Buffer.concat(pieces).toString();
  /** @type {unknown} */
  let sent;
  try {
    sent = text ? JSON.parse(text) : undefined;
  } catch {
    response.writeHead(400, openToPages).end();
    return;
  }
  const { status = 200, body } = await route({ url, headers: request.headers, body: sent, signal: gone.signal });
  response.writeHead(status, { ...openToPages, 'Content-Type': types['.json'], 'Cache-Control': 'no-store' });
  response.end(JSON.stringify(body));
}

/**
 * @param {string} root
 * @param {URL} url
 * @param {import('node:http').IncomingMessage} request
 * @param {import('node:http').ServerResponse} response
 */
async function sendFile(root, url, request, response) {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    response.writeHead(405, { Allow: 'GET, HEAD' }).end();
    return;
  }
  const path = filePath(root, url.pathname);
  const found = path === undefined ? undefined : await stat(path).catch(() => undefined);
  if (!path || !found?.isFile()) {
    response.writeHead(404).end();
    return;
  }
  const headers = {
    'Content-Type': types[extname(path)] ?? 'application/octet-stream',
    'Accept-Ranges': 'bytes',
    'Cache-Control': 'no-cache',
    'Last-Modified': found.mtime.toUTCString(),
  };
  const range = byteRange(request.headers.range, found.size);
  if (range === 'outside') {
    response.writeHead(416, { 'Content-Range': `bytes */${found.size}` }).end();
    return;
  }
  const { start, end } = range ?? { start: 0, end: found.size - 1 };
  response.writeHead(range ? 206 : 200, {
    ...headers,
    'Content-Length': end - start + 1,
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${found.size}` }),
  });
  if (request.method === 'HEAD' || found.size === 0) {
    response.end();
    return;
  }
  const file = createReadStream(path, { start, end });
  file.on('error', () => response.destroy());
  response.on('close', () => file.destroy());
  file.pipe(response);
}

/**
 * The file that a path names; nothing for one outside of the folder.
 *
 * @param {string} root
 * @param {string} path
 */
function filePath(root, path) {
  try {
    const folder = resolve(root);
    const file = resolve(folder, `.${decodeURIComponent(path)}`, path.endsWith('/') ? 'index.html' : '');
    return file.startsWith(folder + sep) ? file : undefined;
  } catch {
    return undefined;
  }
}

/**
 * One range of bytes, both ends included. Nothing when none was asked for, or a form that may be ignored.
 *
 * @param {string | undefined} header
 * @param {number} size
 */
function byteRange(header, size) {
  const [, from, to] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (!from && !to) return undefined;
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if (from && to && Number(to) < Number(from)) return undefined;
  return start <= end ? { start, end } : 'outside';
}
