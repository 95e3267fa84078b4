// Makes the README's picture from three screens of the built studio: node scripts/assets/screens.mjs
//
// Needs `npm install`, Chromium and a colour emoji font.
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { build, preview } from 'vite';
import { findChromium, testBrowser } from '../chromium.mjs';

const root = join(import.meta.dirname, '../..');
const outDir = await mkdtemp(join(tmpdir(), 'studio-screens-'));
await build({ root, build: { outDir, emptyOutDir: true }, logLevel: 'warn' });
const server = await preview({ root, build: { outDir }, preview: { port: 0 }, logLevel: 'warn' });
// Notices of a server that happens to run on this machine would lie over the screens.
const browser = await chromium.launch({ executablePath: findChromium(), args: testBrowser().args });

try {
  const phone = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true, locale: 'ko-KR' };
  const page = await browser.newPage({ ...phone, timezoneId: 'Asia/Seoul', serviceWorkers: 'block' });
  const screens = [];
  const take = async () => {
    // Fonts and miniatures arrive within this time, and the waveform says itself how long it is awaited.
    await page.waitForTimeout(2500);
    await page.getByText('음성 파형을 읽는 중').waitFor({ state: 'hidden' });
    await page.waitForTimeout(1000);
    screens.push((await page.screenshot()).toString('base64'));
  };

  await page.goto(`${server.resolvedUrls.local[0]}#template-select`);
  await take();
  await page.click('header [data-action="guide"]');
  await page.click('#sheet [data-action="sample"]');
  await take();
  await page.click('#editor [data-tab="caption"]');
  await take();

  const sheet = await browser.newPage({ viewport: { width: 1290, height: 904 } });
  await sheet.setContent(`
    <body style="margin:30px;display:flex;gap:30px;background:#050608">
      ${screens.map(png => `<img src="data:image/png;base64,${png}" width="390" style="border-radius:24px">`).join('')}
    </body>`);
  await sheet.screenshot({ path: join(root, 'docs/screens.jpg'), quality: 88 });
} finally {
  await browser.close();
  await server.close();
  await rm(outDir, { recursive: true, force: true });
}
