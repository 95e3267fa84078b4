// Makes the app's icons from public/assets/icon.svg, and its brand picture: node scripts/assets/pictures.mjs
//
// Needs `npm install` and Chromium.
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { openStudio } from './film/studio.mjs';

const GROUND = '#141922';
const folder = join(import.meta.dirname, '../../public');
const mark = await readFile(join(folder, 'assets/icon.svg'), 'utf8');
/**
 * Embedded as base64, since a page made by `setContent` has no address from which a relative font
 * path could resolve.
 */
const font = await readFile(
  join(folder, '../node_modules/pretendard/dist/web/variable/woff2/PretendardVariable.woff2'),
  'base64',
);
const studio = await openStudio();

/**
 * Renders a body in a fresh page whose viewport has the size of the picture, and writes its
 * screenshot to the assets. `omitBackground` leaves transparent what the body doesn't paint;
 * `options` come last, so that a caller can switch to JPEG, which has no transparency.
 */
async function save(name, width, height, body, options) {
  const page = await studio.browser.newPage({ viewport: { width, height } });
  await page.setContent(`<style>
    @font-face { font-family: Pretendard; src: url(data:font/woff2;base64,${font}); font-weight: 100 900 }
    body { margin: 0; height: 100vh; overflow: hidden; display: grid; place-items: center }
    svg { display: block; width: 100% }
  </style>${body}`);
  // Text painted before the embedded font is ready would show a fallback font in the picture.
  await page.evaluate(() => document.fonts.ready);
  await writeFile(join(folder, 'assets', name), await page.screenshot({ omitBackground: true, ...options }));
  await page.close();
}

// The mark fills the width of the page here; in the maskable icon it takes 82%, about 420 of 512
// pixels, on an opaque ground.
await save('icon-192.png', 192, 192, mark);
await save('icon-512.png', 512, 512, mark);
/** Phones cut this one to a shape of their own; what lies in its inner four fifths stays. */
await save('icon-maskable.png', 512, 512, `<body style="background:${GROUND}"><div style="width:82%">${mark}</div>`);

/**
 * PNG loses nothing, so the scene is compressed only once, when the brand picture is saved.
 */
const scene = (await studio.shoot('canal', 3, 'image/png')).toString('base64');
await save(
  'brand.jpg',
  1200,
  630,
  `<body style="background:url(data:image/png;base64,${scene}) 0 70%/130%">
    <div style="position:absolute;inset:0;background:linear-gradient(90deg,#0f1217d9 10%,#0f121700 56%)"></div>
    <div style="position:absolute;left:72px;bottom:64px;color:#f5f1ea;font:800 84px/1 Pretendard;letter-spacing:-.04em">
      <div style="width:104px;margin-bottom:32px">${mark}</div>kovimbra
      <div style="font:600 32px/1.4 Pretendard;letter-spacing:-.02em;margin-top:20px;color:#d9d5ce">작은 순간, 큰 이야기.</div>
    </div>`,
  { type: 'jpeg', quality: 82 },
);
// Comes last, because `save` opens its pages in the studio's browser.
await studio.close();
