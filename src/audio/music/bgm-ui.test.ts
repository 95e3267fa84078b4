/*
 * Holds the two ways of showing a category together: a picker drawn for it, and one drawn for all
 * tracks and filtered afterwards. `draw` makes a picker that is not on the page, `inSight` reduces
 * it to the texts that aren't hidden, and the tests compare those lists.
 */
import { expect, test } from 'vitest';
import type { BgmSettings } from '../../model/sound';
import { setMarkup } from '../../shared/html';
import { BGM_CATEGORIES, type BgmTab } from './bgm-data';
import { bgmControlsMarkup, filterBgmControlsDom } from './bgm-ui';

const own = { id: 'bgm-1', name: '<b>Rain</b>', size: 1, createdAt: 1 };
const chosen: BgmSettings = { preset: 'rank-beat', mode: 'mix', volume: 0.3 };
/**
 * None of the track lists here holds `bgm-2`, so the picker has to make its row from the settings
 * alone.
 */
const lost: BgmSettings = { preset: 'custom', customId: 'bgm-2', customName: 'Lost', mode: 'mix', volume: 0.3 };

function draw(settings: BgmSettings | undefined, tracks = [own], category: BgmTab = 'all') {
  const picker = document.createElement('div');
  setMarkup(picker, bgmControlsMarkup(settings, tracks, { category }));
  return picker;
}

const inSight = (picker: Element) =>
  [...picker.querySelectorAll('.bgm-tabs .is-active, .bgm-custom-empty, .bgm-preset-chips > *')]
    .filter(item => !item.closest('[hidden]'))
    .map(item => item.textContent?.trim());

test('filtering a picker shows what drawing it anew would show', () => {
  for (const [settings, tracks] of [
    [chosen, [own]],
    [lost, [own]],
    [lost, []],
    [undefined, []],
  ] as const) {
    for (const { id } of BGM_CATEGORIES) {
      const filtered = draw(settings, [...tracks]);
      filterBgmControlsDom(filtered, id);
      expect(inSight(filtered), id).toEqual(inSight(draw(settings, [...tracks], id)));
    }
  }
});

test('what is chosen stays in sight, and names are texts', () => {
  expect(inSight(draw(chosen, [own], 'custom'))).toEqual([
    '📁 내 음악 (1)',
    '🔇 원본 소리 그대로',
    '🔥 랭킹 카운트다운 비트',
    expect.stringContaining('📁 <b>Rain</b>'),
  ]);
  // The stored track comes first, with a button to select and one to delete; the lost one follows,
  // active and without the delete button.
  const rows = draw(lost).querySelectorAll('.bgm-custom-row');
  expect([...rows].map(row => [row.classList.contains('is-active'), row.querySelectorAll('button').length])).toEqual([
    [false, 2],
    [true, 1],
  ]);
});
