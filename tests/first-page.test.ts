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

test('home is painted with at most 60 kB of script', async () => {
  const visitor = await newVisitor();
  await visitor.addInitScript(() => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector('.home-entries')) return;
      performance.mark('home');
      observer.disconnect();
    }).observe(document, { childList: true, subtree: true });
  });
  const page = await openStudio(visitor);
  await page.waitForSelector('.home-entries');
  const scripts = await page.evaluate(() => {
    const painted = performance.getEntriesByName('home')[0]?.startTime ?? 0;
    return (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name, responseEnd }) => name.endsWith('.js') && responseEnd <= painted)
      .map(({ name }) => name);
  });
  const bodies = await Promise.all(scripts.map(async address => (await fetch(address)).arrayBuffer()));
  const bytes = bodies.reduce((sum, body) => sum + gzipSync(body).length, 0);
  expect(bytes).toBeGreaterThan(0);
  expect(bytes).toBeLessThanOrEqual(60_000);
});
