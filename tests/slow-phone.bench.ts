/*
 * Measures how long a throttled browser needs to show home, to open the sample for editing and to
 * show home once more from a new page. Both pages belong to one device, so the second can use what
 * the first has stored. The tests' server reads the line's speed from a shared object, which lets
 * the test change it midway.
 */
import type { BrowserContext, Page } from 'playwright';
import { test } from 'vitest';
import { figure, timeOf } from '../src/shared/bench';
import { newDevice } from './app';
import { studioBehind } from './slow-line';

// A cheap phone in a village: its processor is six times slower than this one, and its line carries 400 kbit/s.

const SLOWDOWN = 6;
/**
 * Bytes per second: 400,000 bits divided by 8.
 */
const VILLAGE = 50_000;

/**
 * The throttle is set through a session of one page, so a new page needs its own.
 */
async function openPage(device: BrowserContext): Promise<Page> {
  const page = await device.newPage();
  const devtools = await device.newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  return page;
}

test('a slow phone', { timeout: 600_000 }, async () => {
  const line = { bytesPerSecond: VILLAGE };
  const address = await studioBehind(line);
  const device = await newDevice();
  const home = async (page: Page) => {
    await page.goto(address, { waitUntil: 'commit' });
    await page.waitForSelector('.home-entries');
  };

  const page = await openPage(device);
  figure('home can be used, on a slow phone', await timeOf(() => home(page)), 4000);

  await page.click('.bottom-nav [data-nav="projects"]');
  await page.waitForSelector('main [data-action="sample"]');
  const openSample = async () => {
    await page.click('main [data-action="sample"]');
    await page.waitForSelector('#editor [data-edit="export"]:enabled');
  };
  figure('the sample can be edited, on a slow phone', await timeOf(openSample), 15_000);

  // What takes minutes there is none of the three.
  line.bytesPerSecond = Number.POSITIVE_INFINITY;
  const isInstalled = () => caches.match('assets/template-sample.mp4').then(Boolean);
  while (!(await page.evaluate(isInstalled))) await page.waitForTimeout(500);
  line.bytesPerSecond = VILLAGE;
  await page.close();
  const again = await openPage(device);
  figure('home can be used when the app is opened again, on a slow phone', await timeOf(() => home(again)), 3000);
});
