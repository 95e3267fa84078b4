import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright';
import { afterAll, inject, onTestFinished } from 'vitest';
import { findChromium } from '../scripts/chromium.mjs';

const phone: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  hasTouch: true,
  locale: 'ko-KR',
  timezoneId: 'Asia/Seoul',
};

const browser = chromium.launch({ executablePath: findChromium() });
afterAll(async () => (await browser).close());

/** A browser that has never seen the studio, the size of a phone. */
export async function newVisitor(options: BrowserContextOptions = {}): Promise<BrowserContext> {
  return (await browser).newContext({ ...phone, serviceWorkers: 'block', ...options });
}

/** The disk of a device, which goes with the test. */
export function newProfile(): string {
  const profile = mkdtempSync(join(tmpdir(), 'studio-device-'));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true }));
  return profile;
}

/**
 * A browser with a disk: files that the studio keeps are copied and counted, as on a real device. With the profile of a
 * closed one it is the same device again.
 */
export async function newDevice(profile = newProfile()): Promise<BrowserContext> {
  const device = await chromium.launchPersistentContext(profile, { ...phone, executablePath: findChromium() });
  onTestFinished(() => device.close());
  return device;
}

/** The built studio at a fragment, in a page of its own. */
export async function openStudio(visitor: BrowserContext, fragment = ''): Promise<Page> {
  const page = await visitor.newPage();
  await page.goto(inject('studio') + fragment);
  return page;
}

/** Picks a file as the creator does on the projects page, which opens it in the editor. */
export async function pickVideo(page: Page, path: string): Promise<void> {
  await page.click('[data-nav="projects"]:visible');
  const chooser = page.waitForEvent('filechooser');
  await page.click('.page-head [data-action="upload"]');
  await (await chooser).setFiles(path);
}

/** Connects a file as the original, in step 4. */
export async function connectOriginal(page: Page, path: string): Promise<void> {
  await page.click('#workflow-original-select');
  const chooser = page.waitForEvent('filechooser');
  await page.click('[data-action="workflow-original-file"]');
  await (await chooser).setFiles(path);
  await page.waitForSelector('#workflow-ready-edit:enabled');
}

/** Moves a finger that holds the middle of a control by so many pixels. */
export async function drag(page: Page, selector: string, distance: number): Promise<void> {
  const box = await page.locator(selector).boundingBox();
  if (!box) throw new Error(`Nobody can touch ${selector}.`);
  const devtools = await page.context().newCDPSession(page);
  const y = box.y + box.height / 2;
  const touch = (type: 'touchStart' | 'touchMove', moved: number) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: box.x + box.width / 2 + moved, y }] });
  await touch('touchStart', 0);
  for (let step = 1; step <= 8; step += 1) await touch('touchMove', (step * distance) / 8);
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}
