/*
 * Sends one file from a folder over HTTP, whole or as a single byte range, which lets a media
 * player seek. The request passes the method check, then the path is resolved inside the folder,
 * then the range is measured against the file's size; each step can end the answer with its own
 * status before any byte is read.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, resolve, sep } from 'node:path';

const types: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp4': 'video/mp4',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webm': 'video/webm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/** Answers with a file of the folder, or a piece of it. A missing file is a 404, never the start page. */
export async function sendFile(
  root: string,
  url: URL,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    response.writeHead(405, { Allow: 'GET, HEAD' }).end();
    return;
  }
  const path = filePath(root, url.pathname);
  const found = path === undefined ? undefined : await stat(path).catch(() => undefined);
  // A folder named without a closing slash is not a file either, so it is a 404 and not a
  // redirect.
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
  // Both ends are included, so an empty file gets end -1 and a length of 0. It must not reach
  // createReadStream, which refuses a negative end.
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
  // The headers are out by now, so breaking the connection is the only way to report a failed
  // read.
  file.on('error', () => response.destroy());
  // pipe does not close its source when the caller hangs up; without this the file would stay
  // open.
  response.on('close', () => file.destroy());
  file.pipe(response);
}

/** The file that a path names; nothing for one outside of the folder. */
function filePath(root: string, path: string): string | undefined {
  try {
    const folder = resolve(root);
    // The leading dot keeps "/a.js" relative to the folder. A malformed escape makes
    // decodeURIComponent throw, which ends as a 404.
    const file = resolve(folder, `.${decodeURIComponent(path)}`, path.endsWith('/') ? 'index.html' : '');
    // The separator keeps out a sibling such as "site-old" beside "site".
    return file.startsWith(folder + sep) ? file : undefined;
  } catch {
    return undefined;
  }
}

/** One range of bytes, both ends included. Nothing when none was asked for, or a form that may be ignored. */
function byteRange(header: string | undefined, size: number) {
  const [, from, to] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (!from && !to) return undefined;
  // "bytes=-3" asks for the last three bytes: of 10, those from 7 to 9.
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if (from && to && Number(to) < Number(from)) return undefined;
  return start <= end ? { start, end } : 'outside';
}
