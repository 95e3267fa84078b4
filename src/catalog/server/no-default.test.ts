/*
 * Synchronises with the default address mocked: the run rejects while nothing answers, then a
 * server starts on loopback, a fallback request reaches it, and catalogAddress() reports the
 * origin that replied.
 */
import { expect, test, vi } from 'vitest';

vi.mock(import('../../shared/server-address'), async original => ({
  ...(await original()),
  DEFAULT_CATALOG_SERVER: '',
}));

const { network } = await import('../testing');
const { syncCatalog } = await import('./catalog-sync');
const { catalogAddress } = await import('./current-server');

test('a build that names no server still finds the one on this computer', async () => {
  const { serve } = network();
  await expect(syncCatalog()).rejects.toThrow('자료 서버에 연결하지 못했어요.');
  serve('http://127.0.0.1:5190');
  await syncCatalog();
  expect(catalogAddress()).toBe('http://127.0.0.1:5190');
});
