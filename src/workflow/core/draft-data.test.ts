/*
 * Checks that a stored draft is read back field by field, so that a bad value costs only itself,
 * and that the channel depends on its mark as chosen.
 */
import { expect, test } from 'vitest';
import { normalizeDraft } from './draft-data';

test('a damaged draft gives defaults for what is wrong, and keeps the rest', () => {
  for (const damaged of [undefined, 'text', [], null]) expect(normalizeDraft(damaged)).toEqual(normalizeDraft({}));
  const draft = normalizeDraft({
    headline: 5,
    caption: '자막',
    platform: '',
    videoScale: '2',
    uploadLanguage: 'fr',
    importStart: '0:10',
  });
  // The empty platform passes as a text and gets its default last; '2' fails because a scale must
  // be a number already.
  expect(draft).toEqual({ ...normalizeDraft({}), caption: '자막', importStart: '0:10' });
  expect(draft).toMatchObject({ style: 'layout-dark', platform: 'youtube' });
});

test('a channel outlives a restart only when the creator chose it', () => {
  const channel = { channelHandle: '@me', studioUrl: 'https://studio.example/' };
  expect(normalizeDraft(channel)).toEqual(normalizeDraft({}));
  expect(normalizeDraft({ ...channel, channelUserSelected: 1 })).toMatchObject({
    ...channel,
    channelUserSelected: true,
  });
});
