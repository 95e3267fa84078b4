/*
 * Holds the built app to its size limits, once by what a browser really loads and once by
 * following the imports between the built scripts. Both count compressed bytes, with a kB as 1000
 * of them. The second test then blocks the scripts that it did not count, which proves that the
 * count was complete.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, inject, test } from 'vitest';
import { newVisitor, openStudio } from './app';

test('the first page loads at most 550 kB, of which at most 120 kB are script', async () => {
  const visitor = await newVisitor();
  const loads: Promise<{ type: string; bytes: number }>[] = [];
  // Listening starts before the studio opens, otherwise the document itself would be missing from
  // the sum.
  visitor.on('response', response => {
    const type = response.request().resourceType();
    // A server compresses what is text.
    const isText = ['document', 'script', 'stylesheet'].includes(type);
    loads.push(response.body().then(body => ({ type, bytes: (isText ? gzipSync(body) : body).length })));
  });
  const page = await openStudio(visitor);
  await page.waitForLoadState('networkidle');
  // One that comes later could not be read to its end, because the browser closes.
  visitor.removeAllListeners('response');
  const loaded = await Promise.all(loads);
  const total = (files: typeof loaded) => files.reduce((sum, { bytes }) => sum + bytes, 0);
  const script = total(loaded.filter(({ type }) => type === 'script'));
  // Without a single script the limit below would hold while nothing was measured.
  expect(script).toBeGreaterThan(0);
  expect(script).toBeLessThanOrEqual(120_000);
  expect(total(loaded)).toBeLessThanOrEqual(550_000);
});

test('home is painted with at most 60 kB of script', async () => {
  const folder = join(inject('build'), 'parts');
  const codeOf = (name: string) => readFileSync(join(folder, name), 'utf8');
  const scripts = readdirSync(folder).filter(name => name.endsWith('.js'));
  // The shell and the room of the home page, with all that they import at their top.
  const needed = new Set(scripts.filter(name => /^index-/.test(name) || codeOf(name).includes('home-entries')));
  // A set that grows during its loop also visits what was added, and holds each name once. So
  // imports of imports are followed, and a circle of them ends.
  for (const name of needed) {
    // Matches only static imports as the build writes them, without a space. A dynamic one has a
    // bracket before its quote and stays out.
    for (const [, imported] of codeOf(name).matchAll(/(?:from|import)"\.\/([^"]+)"/g)) needed.add(String(imported));
  }
  expect([...needed].reduce((sum, name) => sum + gzipSync(codeOf(name)).length, 0)).toBeLessThanOrEqual(60_000);

  const visitor = await newVisitor();
  await visitor.route(
    ({ pathname }) => pathname.endsWith('.js') && !needed.has(basename(pathname)),
    route => route.abort(),
  );
  await (await openStudio(visitor)).waitForSelector('.home-entries');
});
