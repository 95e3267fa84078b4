/*
 * Pins the geometry of caption presets to worked numbers, then checks what drawGraphicCard paints
 * on a real canvas of 720 by 1280. The box in pixels and the CSS percentages are compared with
 * each other, so a change to only one of the two calculations fails. Each drawing test paints
 * repeatedly on one surface, so the order of calls and pixel reads matters there.
 */
import { expect, test, vi } from 'vitest';
import { captionPreset, captionPresets } from '../../model/templates';
import { drawGraphicCard } from './graphic-layout';
import { layoutDesign, layoutVariables, layoutVideoBox } from './layout-design';

test('the video stands where the design has it, in every frame and every preview', () => {
  const box = (id: string) =>
    Object.values(layoutVideoBox(captionPreset(id), 720, 1280)).map(value => +value.toFixed(2));
  expect(box('kinetic')).toEqual([21.6, 435.2, 676.8, 380.7, 8.64]);
  expect(box('split-white')).toEqual([0, 428.8, 720, 405, 0]);
  for (const template of captionPresets) {
    const { y, h } = layoutVideoBox(template, 720, 1280);
    const variables = layoutVariables(template);
    expect(Number.parseFloat(variables['--layout-video-top'] ?? '')).toBeCloseTo((100 * y) / 1280, 4);
    expect(Number.parseFloat(variables['--layout-video-height'] ?? '')).toBeCloseTo((100 * h) / 1280, 4);
  }
});

test('a design overrules what redesigned templates share, and an own template has the plain geometry', () => {
  // The shared values would give captionSize 0.06 and channelY 0.93, so the design's own 0.058 and
  // 0.94 have to win, while headlineY 14 comes through from the shared set. Weight 700 comes from
  // the preset's typography, as the fallback is 800.
  expect(layoutDesign(captionPreset('fieldnote'))).toMatchObject({
    captionSize: 0.058,
    channelY: 0.94,
    headlineY: 14,
    headlineWeight: 700,
  });
  expect(layoutDesign(captionPreset('layout-white')).headingMark).toBe('underline');
  const own = { ...captionPreset('split-white'), layout: undefined };
  expect(layoutDesign(own)).toMatchObject({ variant: 'legacy', captionY: 0.65, headingSize: 0.067 });
});

test('a caption card grows with its rows, and a blank caption has none', () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 720, height: 1280 });
  const surface = canvas.getContext('2d');
  if (!surface) throw new Error('no surface');
  const bottom = (text: string) => drawGraphicCard(surface, captionPreset('kinetic'), text, 720, 1280, 0.675);
  expect(bottom(' \n ')).toBe(0);
  // Has to be read before any card is drawn: the same pixel, 6 below the card's top at 864, is
  // opaque by the end.
  expect(surface.getImageData(360, 870, 1, 1).data[3]).toBe(0);
  expect(bottom('한 줄')).toBeCloseTo(864 + 104.688, 3);
  expect(bottom('첫 줄\n둘째 줄')).toBeCloseTo(864 + 158.976, 3);
  expect([...surface.getImageData(360, 870, 1, 1).data]).toEqual([40, 79, 238, 255]);
});

test('a template without the compact card has room for kicker and detail, in the colours of its id', () => {
  const surface = Object.assign(document.createElement('canvas'), { width: 720, height: 1280 }).getContext('2d');
  if (!surface) throw new Error('no surface');
  const written = vi.spyOn(surface, 'fillText');
  const { layout, ...ticket } = captionPreset('ticket');
  const plain = { ...ticket, layout: layout && { ...layout, redesigned: undefined, captionCard: undefined } };
  const height = (more: object) => drawGraphicCard(surface, { ...plain, ...more }, '한 줄', 720, 1280, 0.5) - 640;
  // One row takes 1.35 × 32.4 = 43.74 pixels. The rest of the card takes 75.6, or 115.92 with
  // kicker and detail.
  const row = 1.35 * 0.045 * 720;
  expect(height({})).toBeCloseTo(0.105 * 720 + row, 3);
  expect(height({ kicker: 'SCENE', detail: '오늘의 기록' })).toBeCloseTo(0.161 * 720 + row, 3);
  expect(written.mock.calls.map(([text]) => text)).toEqual(expect.arrayContaining(['SCENE', '오늘의 기록']));
  expect([...surface.getImageData(360, 646, 1, 1).data]).toEqual([255, 223, 199, 255]);
});
