// Prints the strategy guide from guide.html to public/assets/shortform-guide.pdf: node scripts/assets/guide.mjs
//
// Needs `npm install` and Chromium.
import { writeFile } from 'node:fs/promises';
import { chromium } from 'playwright';
import { findChromium } from '../chromium.mjs';

/** Every first visit keeps the guide for offline use. */
const MAX_BYTES = 500_000;

const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage();
  await page.goto(new URL('guide.html', import.meta.url).href);
  // A font that is missing fails here, rather than print boxes.
  await page.evaluate(() => Promise.all([...document.fonts].map(font => font.load())));
  const overfull = await page.$$eval('section', pages =>
    pages.flatMap((sheet, index) => (sheet.scrollHeight > sheet.clientHeight ? [index + 1] : [])),
  );
  if (overfull.length) throw new Error(`The text doesn't fit on page ${overfull.join(', ')}.`);
  const pdf = await page.pdf({ preferCSSPageSize: true, printBackground: true, tagged: true, outline: true });
  if (pdf.length > MAX_BYTES) throw new Error(`The guide has grown to ${pdf.length} bytes.`);
  await writeFile(new URL('../../public/assets/shortform-guide.pdf', import.meta.url), pdf);
} finally {
  await browser.close();
}
