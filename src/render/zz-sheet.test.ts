/*
 * Draws a contact sheet with one column for each view and one row for each style, and writes it to
 * disk for a person to look at. It asserts nothing, so it fails only when a step throws. The fonts
 * are awaited before the first frame, because a canvas doesn't redraw its text when a face arrives
 * later.
 */
import { test } from 'vitest';
import { commands } from 'vitest/browser';
import '../shared/fonts.css';
import { composeFrame } from './layout-renderer';
import type { FrameView } from './picture';
import { ensureTextFonts } from './text-settings';

const views: FrameView[] = [
  { caption: '이게 된다고요?' },
  { caption: '반죽을 하루 더 재웠더니 줄을 서요' },
  { caption: '면에 딱 붙는 소스의 비밀은 면수' },
  { caption: '이 가격에 이 맛이라니 진짜' },
  { caption: 'Wait, you did what to the dough?' },
  {
    headline: '初めてのお客さんが十年の常連になった小さなパン屋の秘密',
    caption: '生地をもう一日寝かせたら、お客さんが先に気づいて「味が変わったね」と並び始めました。',
  },
  { headline: '駅前のパン屋さんが毎朝やっていること', caption: 'この値段でこの味は反則です' },
  { headline: '東京タワーの知られざる歴史とメンテナンス', caption: 'スーパーマーケットのアルバイトが教える裏ワザ' },
];

test('sheet', async () => {
  for (const headlineFont of ['gothic', 'serif'] as const) await ensureTextFonts({ textStyle: { headlineFont } });
  const sheet = Object.assign(document.createElement('canvas'), { width: 360 * views.length, height: 640 * 4 });
  const out = sheet.getContext('2d');
  const styles = ['kinetic', 'layout-dark', 'layout-comment', 'split-white'];
  for (const [row, style] of styles.entries())
    for (const [column, view] of views.entries()) {
      // A full-size frame shrinks into a cell of 360 by 640; the 5 pixels left over separate
      // neighbours.
      const canvas = Object.assign(document.createElement('canvas'), { width: 720, height: 1280 });
      const surface = canvas.getContext('2d');
      if (surface) composeFrame(surface, { view: { style, ...view } });
      out?.drawImage(canvas, 360 * column, 640 * row, 355, 635);
    }
  // Only the part after the comma is base64, and the file holds that text, not a binary JPEG.
  const data = sheet.toDataURL('image/jpeg', 0.9).split(',')[1] ?? '';
  await commands.writeFile('./zz-sheet.b64', data);
}, 120_000);
