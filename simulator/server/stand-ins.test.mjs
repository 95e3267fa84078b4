/*
 * Checks how the simulated servers start and stop together, and which build is told their
 * addresses. The first two tests start real servers and ask them over HTTP; the last only reads
 * the environment files.
 */
import { loadEnv, runnerImport } from 'vite';
import { expect, onTestFinished, test, vi } from 'vitest';
import { PORTS, startStandIns } from './stand-ins.ts';

test('the stand-ins run as the start script loads them, each on its own server', async () => {
  /** @type {{ module: typeof import('./stand-ins.ts') }} */
  const { module } = await runnerImport('./simulator/server/stand-ins.ts');
  const { catalog, account, close } = await module.startStandIns();
  // Registered before the checks, so the servers are closed even when one fails.
  onTestFinished(close);
  expect(await (await fetch(`${catalog.url}/api/studio/status`)).json()).toMatchObject({ available: true });
  // A page is told that there is no such route, not that there is no server.
  const missing = await fetch(`${account.url}/api/studio/status`);
  expect([missing.status, missing.headers.get('access-control-allow-origin')]).toEqual([404, '*']);
});

test('a port that is taken gets one sentence, and leaves no server running', async () => {
  const other = await startStandIns();
  onTestFinished(other.close);
  const ports = { catalog: Number(new URL(other.catalog.url).port), account: Number(new URL(other.account.url).port) };
  // Frees only the catalog's port, so that the second start is stopped by the account's port
  // alone.
  await other.catalog.close();
  await expect(startStandIns({ ports })).rejects.toThrow(`Port ${ports.account} is taken`);
  // The catalog's port must be silent again: a catalog server left over from the failed start
  // would answer here.
  await expect(fetch(other.catalog.url)).rejects.toThrow();
});

test('only the simulated build is told where the stand-ins are', () => {
  // The test runner has put `.env` into the environment, which outranks every file.
  for (const name of Object.keys(process.env)) if (name.startsWith('VITE_')) vi.stubEnv(name, undefined);
  const { VITE_CATALOG_SERVER, VITE_STUDIO_SERVERS, VITE_ACCOUNT_ORIGIN } = loadEnv('simulated', '.');
  const ports = [VITE_CATALOG_SERVER, VITE_STUDIO_SERVERS, VITE_ACCOUNT_ORIGIN].map(url => new URL(url ?? '').port);
  expect(ports.map(Number)).toEqual([PORTS.catalog, PORTS.catalog, PORTS.account]);
  // No value that the production build reads may point to this machine.
  expect(Object.values(loadEnv('production', '.')).join()).not.toMatch(/localhost|127\.0\.0\.1/);
});
