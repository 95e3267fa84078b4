import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { newVisitor, openStudio } from './app';

test('the first page loads at most 550 kB, of which at most 120 kB are script', async () => {
  const visitor = await newVisitor();
  const loads: Promise<{ type: string; bytes: number }>[] = [];
  visitor.on('response', response => {
    const type = response.request().resourceType();
    // A server compresses what is text.
    const isText = ['document', 'script', 'stylesheet'].includes(type);
    loads.push(response.body().then(body => ({ type, bytes: (isText ? gzipSync(body) : body).length })));
  });
  const page = await openStudio(visitor);
  await page.waitForLoadState('networkidle');
  const loaded = await Promise.all(loads);
  const total = (files: typeof loaded) => files.reduce((sum, { bytes }) => sum + bytes, 0);
  const script = total(loaded.filter(({ type }) => type === 'script'));
  expect(script).toBeGreaterThan(0);
  expect(script).toBeLessThanOrEqual(120_000);
  expect(total(loaded)).toBeLessThanOrEqual(550_000);
});
