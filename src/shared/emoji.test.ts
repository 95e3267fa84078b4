/*
 * Checks which characters count as emoji, and that removing one takes its skin tone and joiner
 * along.
 */
import { expect, test } from 'vitest';
import { emoji, replaceEmoji } from './emoji';

test('emoji are those of one Unicode version on every device', () => {
  expect([...'⭐🫨🏽©™'].every(character => emoji.test(character))).toBe(true);
  expect([...'★♪①가A1#'].some(character => emoji.test(character))).toBe(false);
  expect(replaceEmoji('★ 추천 👩🏽‍🍳 요리')).toBe('★ 추천  요리');
});
