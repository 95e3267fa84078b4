import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright';
import { afterAll, inject, onTestFinished } from 'vitest';
import { testBrowser } from '../scripts/chromium.mjs';

const phone: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  hasTouch: true,
  locale: 'ko-KR',
  timezoneId: 'Asia/Seoul',
};

const browser = chromium.launch(testBrowser());
afterAll(async () => (await browser).close());

/** A browser that has never seen the studio, the size of a phone. */
export async function newVisitor(options: BrowserContextOptions = {}): Promise<BrowserContext> {
  const visitor = await (await browser).newContext({ ...phone, serviceWorkers: 'block', ...options });
  // Its pages would go on playing beside the tests that follow.
  onTestFinished(() => visitor.close());
  return visitor;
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
  const device = await chromium.launchPersistentContext(profile, { ...phone, ...testBrowser() });
  onTestFinished(() => device.close());
  return device;
}

/** The built studio at a fragment, in a page of its own. */
export async function openStudio(visitor: BrowserContext, fragment = ''): Promise<Page> {
  const page = await visitor.newPage();
  await page.goto(inject('studio') + fragment);
  return page;
}

/**
 * Hides the page, as a phone does when the app is put away, and shows it again. What the page does at once has been done
 * when this settles. A busy page that is closed instead has half a second for it.
 */
export const hideForAMoment = (page: Page) =>
  page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
    Reflect.deleteProperty(document, 'hidden');
  });

/** Waits for a toast that says this. */
export const told = (page: Page, notice: string) => page.waitForSelector(`#toast:has-text("${notice}")`);

/** Presses a control that opens the file chooser, and chooses. */
export async function chooseFiles(page: Page, control: string, paths: string | string[]): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.click(control);
  await (await chooser).setFiles(paths);
}

/** Picks a file as the creator does on the projects page, which opens it in the editor. */
export async function pickVideo(page: Page, path: string): Promise<void> {
  await page.click('[data-nav="projects"]:visible');
  await chooseFiles(page, '.page-head [data-action="upload"]', path);
}

/** Picks a video and waits until the editor has read it: before that its tools ask for patience. */
export async function editVideo(page: Page, path: string): Promise<void> {
  await pickVideo(page, path);
  await page.waitForSelector('#editor [data-edit="export"]:enabled');
}

/** Connects a file as the original, in step 4. */
export async function connectOriginal(page: Page, path: string): Promise<void> {
  await page.click('#workflow-original-select');
  await chooseFiles(page, '[data-action="workflow-original-file"]', path);
  await page.waitForSelector('#workflow-ready-edit:enabled');
}

/** Types where the open editor's range starts or ends. */
export async function setTime(page: Page, edge: 'start' | 'end', time: string): Promise<void> {
  const field = page.locator(`#editor input[data-trim-time="${edge}"]`);
  await field.fill(time);
  await field.blur();
  // The picture comes back when the keyboard goes, and moves what is below it.
  await page.waitForSelector('#editor:not(.keyboard-editing)');
}

/** The browser gives no click for a touch soon after a drag. On a busy machine, a tenth of a second is too soon. */
const THUMB_REST = 400;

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
  await page.waitForTimeout(THUMB_REST);
}
