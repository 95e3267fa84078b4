/*
 * Checks that stored music settings of doubtful shape become playable ones, and that the label,
 * the activity and the muting of the source agree for a preset, an imported track and no music.
 */
import { expect, test } from 'vitest';
import type { BgmSettings } from '../../model/sound';
import { bgmSummaryLabel, hasActiveBgm, isOriginalMutedByBgm, normalizeBgm } from './bgm-data';

/**
 * What unusable settings fall back to; the rows below change only what survives from their input.
 */
const silence = { preset: 'none', mode: 'replace', volume: 0.3 };

// In the third row the unknown preset becomes "none", "MIX" fails the exact comparison and becomes
// "replace", and 0.333 is rounded to 0.33.
test.each([
  [undefined, silence],
  ['cute-pop', silence],
  [
    { preset: 'gone', mode: 'MIX', volume: 0.333 },
    { ...silence, volume: 0.33 },
  ],
  [
    { preset: 'custom', customName: 'Rain' },
    { ...silence, customName: 'Rain' },
  ],
  [
    { preset: 'warm-lofi', mode: 'mix', volume: '0.5' },
    { preset: 'warm-lofi', mode: 'mix', volume: 0.5 },
  ],
  [{ volume: 2 }, { ...silence, volume: 1 }],
  [{ volume: -1 }, { ...silence, volume: 0.05 }],
  [
    { preset: 'custom', customId: 7 },
    { ...silence, preset: 'custom', customId: '7' },
  ],
])('stored music settings %j can be played', (stored, settings) => {
  expect(normalizeBgm(stored)).toEqual(settings);
});

test('a short knows its music and what it does to the source', () => {
  const bgm: BgmSettings = { preset: 'warm-lofi', mode: 'mix', volume: 0.3 };
  expect(bgmSummaryLabel(bgm)).toBe('☕ 포근한 힐링 로파이 · 원본+함께 30%');
  expect([hasActiveBgm({ bgm }), isOriginalMutedByBgm({ bgm })]).toEqual([true, false]);
  const own: BgmSettings = { preset: 'custom', customId: 'bgm-1', customName: 'Rain', mode: 'replace', volume: 1 };
  expect(bgmSummaryLabel(own)).toBe('📁 Rain · 음악으로 교체');
  expect([hasActiveBgm({ bgm: own }), isOriginalMutedByBgm({ bgm: own })]).toEqual([true, true]);
  expect([hasActiveBgm({}), isOriginalMutedByBgm({}), bgmSummaryLabel({})]).toEqual([false, false, '원본 소리 그대로']);
});
