import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { inject, onTestFinished } from 'vitest';

/** All requests share the line. Its speed can be changed while it is in use. */
interface Line {
  bytesPerSecond: number;
}

/** Bytes that a reply sends before others get their turn. */
const SLICE = 1000;

/** Serves the built studio behind such a line, compressed as a real server would, and answers its address. */
export async function studioBehind(line: Line): Promise<string> {
  let freeAt = 0;
  const send = async (bytes: number) => {
    freeAt = Math.max(freeAt, performance.now()) + (1000 * bytes) / line.bytesPerSecond;
    await pause(freeAt - performance.now());
  };
  const server = createServer(async ({ url = '/', headers: { range } }, response) => {
    const reply = await fetch(new URL(url, inject('studio')), { headers: range ? { range } : {} });
    const file = Buffer.from(await reply.arrayBuffer());
    const type = reply.headers.get('Content-Type') ?? '';
    const isText = /text|script|json/.test(type);
    const body = isText ? gzipSync(file) : file;
    response.writeHead(reply.status, {
      'Content-Type': type,
      'Content-Length': body.length,
      'Cache-Control': 'no-cache',
      ...(isText && { 'Content-Encoding': 'gzip' }),
      ...(reply.status === 206 && { 'Content-Range': reply.headers.get('Content-Range') ?? '' }),
    });
    for (let start = 0; start < body.length && !response.destroyed; start += SLICE) {
      const slice = body.subarray(start, start + SLICE);
      await send(slice.length);
      response.write(slice);
    }
    response.end();
  });
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening));
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  return `http://localhost:${(server.address() as AddressInfo).port}/`;
}
