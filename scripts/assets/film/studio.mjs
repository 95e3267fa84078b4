/*
 * Runs a browser page whose requests to a made-up host are answered from this folder, so the scene
 * modules load without a web server. Each shot is evaluated in that page and comes back as base64,
 * which becomes a Buffer here. The caller has to close the studio.
 */
import { join } from 'node:path';
import { chromium } from 'playwright';
import { findChromium } from '../../chromium.mjs';

/** A browser that paints: `shoot` gives one frame of a scene as a picture file. */
export async function openStudio() {
  const browser = await chromium.launch({ executablePath: findChromium() });
  const page = await browser.newPage();
  // Has to be in place before `goto`, as nothing else answers for this host.
  await page.route('http://film/**', route => {
    const { pathname } = new URL(route.request().url());
    if (pathname === '/') return route.fulfill({ contentType: 'text/html', body: '<!doctype html>' });
    return route.fulfill({ contentType: 'text/javascript', path: join(import.meta.dirname, pathname) });
  });
  await page.goto('http://film/');

  async function shoot(scene, time, type, quality) {
    const shot = [scene, time, type, quality];
    // The import runs inside the page, which loads the module once and reuses it for later frames.
    return Buffer.from(await page.evaluate(async shot => (await import('/stage.js')).shoot(...shot), shot), 'base64');
  }
  return { browser, shoot, close: () => browser.close() };
}
