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
