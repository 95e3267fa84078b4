/*
 * Runs the server on a free port over a temporary folder and asks it with real requests, for
 * files, byte ranges, routes and faults. The tests share this one server, so a test that switches
 * a fault on must switch it off again.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startServer } from './server.ts';

/** @type {string} */
let root;
/** @type {Awaited<ReturnType<typeof startServer>>} */
let server;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'served-'));
  await writeFile(join(root, 'index.html'), '<!doctype html>');
  await writeFile(join(root, 'guide.pdf'), '%PDF');
  // Each digit equals its own offset, so the expected texts below show which bytes were sent.
  await writeFile(join(root, 'clip.mp4'), '0123456789');
  server = await startServer({
    root,
    routes: {
      'POST /api/echo': ({ body, url }) => ({ status: 201, body: { body, word: url.searchParams.get('word') } }),
      'GET /client': () => ({ text: 'start("하나")', headers: { 'content-type': 'text/javascript' } }),
      'GET /moved': () => ({ status: 302, headers: { Location: '/client' } }),
    },
  });
});

afterAll(async () => {
  // The server goes first, so that nothing is still being served from the folder when it is
  // removed.
  await server.close();
  await rm(root, { recursive: true });
});

/** @param {string} path @param {RequestInit} [options] */
const ask = (path, options) => fetch(server.url + path, options);

test('files come with their type, and a missing one is missing', async () => {
  const page = await ask('/');
  expect([page.headers.get('content-type'), await page.text()]).toEqual([
    'text/html; charset=utf-8',
    '<!doctype html>',
  ]);
  expect((await ask('/guide.pdf')).headers.get('content-type')).toBe('application/pdf');
  expect((await ask('/no/such/page')).status).toBe(404);
  // The slashes are escaped because fetch would resolve plain "../" itself; this way the dots
  // reach the server, which decodes them and finds the path outside of the folder.
  expect((await ask(`/..%2f..%2f..%2f..%2fetc%2fpasswd`)).status).toBe(404);
});

// The cases are a closed range, an open end, the last three bytes, an end cut to the size, a start
// beyond the last byte, and a reversed range that is ignored and gets the whole file.
test.each([
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=4-2', 200, '0123456789', null],
])('a player that asks for %s gets %i', async (range, status, text, contentRange) => {
  const reply = await ask('/clip.mp4', { headers: { range } });
  expect([reply.status, await reply.text(), reply.headers.get('content-range')]).toEqual([status, text, contentRange]);
});

test('a route answers with JSON, also for pages of another port', async () => {
  const reply = await ask('/api/echo?word=하나', { method: 'POST', body: '{"a":1}' });
  expect([reply.status, await reply.json()]).toEqual([201, { body: { a: 1 }, word: '하나' }]);
  expect(reply.headers.get('access-control-allow-origin')).toBe('*');
  // An unfinished JSON text is refused before the route is called.
  expect((await ask('/api/echo', { method: 'POST', body: '{' })).status).toBe(400);
});

test('a route can answer with a text and headers of its own', async () => {
  // fetch follows the redirect to "/client", so the type and text below are those of the second
  // route.
  const reply = await ask('/moved');
  expect(reply.redirected).toBe(true);
  expect([reply.headers.get('content-type'), await reply.text()]).toEqual(['text/javascript', 'start("하나")']);
  expect(reply.headers.get('access-control-allow-origin')).toBe('*');
});

test('faults come and go while the server runs', async () => {
  server.faults.status['/clip.mp4'] = 503;
  expect((await ask('/clip.mp4')).status).toBe(503);
  server.faults.status = {};

  // Far longer than the test needs, so the request is certain to be still open when the
  // connections break.
  server.faults.delay = 10_000;
  // The expectation is attached before the break, so that the rejection finds a handler.
  const waiting = expect(ask('/')).rejects.toThrow();
  // Gives the request time to reach the server; otherwise offline might refuse a new connection
  // instead of breaking an open one.
  await new Promise(resolve => setTimeout(resolve, 50));
  server.faults.offline = true;
  await waiting;
  server.faults.delay = 0;
  await expect(ask('/')).rejects.toThrow();
  server.faults.offline = false;
  expect((await ask('/')).ok).toBe(true);
});
