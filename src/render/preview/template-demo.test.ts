/*
 * Checks the template demo from its plain calculations up to the real dialog in a browser. Phrases
 * and zoom sizes are compared with fixed numbers, while the last test presses the demo's own
 * controls and reads the results from the document.
 */
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { captionPresets } from '../../model/templates';
import { html } from '../../shared/html';
import { closeTemplateDemo, openTemplateDemo, sampleView } from './template-demo';
import { templateZoomBox, templateZoomScroll } from './template-zoom';

const [first, second] = captionPresets;
if (!first || !second) throw new Error('No templates');
const icon = () => html`<i></i>`;

afterEach(closeTemplateDemo);

test('phrases change with the clip', () => {
  // At 4 seconds a phrase, 3.9 gives index 0, 4 gives 1 and 8 gives 2; 13 would give 3 and is held
  // at the last phrase.
  const phrases = [3.9, 4, 8, 13].map(time => sampleView(first, time).caption?.slice(0, 2));
  expect(phrases).toEqual(['샘플', '같은', '마음', '마음']);
});

test('a frame fills its viewport and scrolls as far as its edges', () => {
  expect(templateZoomBox(360, 580)).toEqual({ width: 326.25, height: 580, left: 16.875, top: 0 });
  const box = templateZoomBox(360, 580, 2);
  // At zoom 2 the box is 652.5 × 1160, which leaves 292.5 and 580 pixels to scroll in a viewport
  // of 360 × 580.
  expect(templateZoomScroll(box, 360, 580, { x: 1, y: 1 })).toEqual({ left: 292.5, top: 580 });
  expect(templateZoomScroll(box, 360, 580, { x: 0, y: 0 })).toEqual({ left: 0, top: 0 });
});

test('a demo plays its clip, zooms, changes its template and lets the clip go', async () => {
  openTemplateDemo(second, { icon, inspection: true });
  openTemplateDemo(first, { icon });
  expect(document.querySelectorAll('dialog')).toHaveLength(1);
  // Kept from here on, because closing takes the player out of the document before its source is
  // checked.
  const player = document.querySelector('video');
  const press = (name: string) => page.getByRole('button', { name, exact: true }).element().dispatchEvent(click());
  const zoom = () => document.querySelector('output')?.textContent;
  await expect.element(page.getByRole('button', { name: '샘플 일시정지' })).toBeVisible();
  press('샘플 일시정지');
  const zooms = Array.from({ length: 5 }, () => {
    press('샘플 확대');
    return zoom();
  });
  expect(zooms).toEqual(['150%', '200%', '250%', '300%', '300%']);
  await page.getByLabelText('미리볼 템플릿').selectOptions(second.name);
  expect(zoom()).toBe('100%');
  await expect.element(page.getByRole('img', { name: `${second.name} 샘플 영상` })).toBeVisible();
  press('닫고 템플릿 선택');
  expect(document.querySelector('dialog')).toBeNull();
  expect(player?.getAttribute('src')).toBeNull();
});

/**
 * Has to bubble: the demo listens for clicks on the dialog, not on its buttons.
 */
const click = () => new MouseEvent('click', { bubbles: true });
