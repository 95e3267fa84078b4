import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { newVisitor, openStudio } from './app';

test('the first page loads at most 120 kB of compressed script', async () => {
  const visitor = await newVisitor();
  const scripts: Promise<Buffer>[] = [];
  visitor.on('response', response => {
    if (response.request().resourceType() === 'script') scripts.push(response.body());
  });
  const page = await openStudio(visitor);
  await page.waitForLoadState('networkidle');
  const bytes = (await Promise.all(scripts)).reduce((sum, script) => sum + gzipSync(script).length, 0);
  expect(bytes).toBeGreaterThan(0);
  expect(bytes).toBeLessThanOrEqual(120_000);
});
