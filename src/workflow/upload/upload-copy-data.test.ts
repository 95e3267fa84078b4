/*
 * Checks what a writer is told of a video, which audience a copy belongs to, and how stored copies
 * are read back. The functions get small literal projects and drafts, with no host or page around
 * them; only the last test needs localStorage.
 */
import { expect, test } from 'vitest';
import { validateUploadCopyInput } from '../../planning/contracts/upload-copy-check';
import { CONNECTED_YOUTUBE_CHANNELS } from '../channels/presets';
import { normalizeDraft } from '../core/draft-data';
import { storedUploadCopy, uploadCopySource, uploadCopyTarget } from './upload-copy-data';

// In the last row 159 letters and 😀 make 161 code units. A cut at 160 would split the emoji's
// pair, so the whole emoji goes.
test.each([
  [{}, '', '나의 쇼츠'],
  [{}, '1712345678901-바다.MP4', '바다'],
  [{ title: 'VID_20261226_193012' }, '1712345678901-20261226_193012.mp4', '나의 쇼츠'],
  [{ title: '직접 선택 1 · 20261226_193012' }, '1712345678901-직접 선택 1 · 20261226_193012.webm', '나의 쇼츠'],
  [{ headline: 'AI recommendation 3 - AI 추천 · <산책>\n길' }, 'file', '산책 길'],
  [{ title: `${'가'.repeat(159)}😀` }, '', '가'.repeat(159)],
])('the subject of %j named "%s"', (project, name, headline) => {
  expect(uploadCopySource(project, name).headline).toBe(headline);
});

/**
 * The text defaults to the start second, so an expected line shows which cue it came from.
 */
const cue = (start: number, end: number, text = `${start}`) => ({ start, end, text });

test('a joined short is told by the lines that it plays, at the seconds at which it plays them', () => {
  const source = uploadCopySource(
    {
      start: 10,
      end: 1220,
      cuts: [
        { start: 10, end: 30 },
        { start: 1200, end: 1220 },
      ],
      subtitleCues: [cue(8, 12), cue(15, 15), cue(100, 105), cue(1205, 1230)],
    },
    '',
  );
  // Second 1205 comes 5 seconds into the second cut, after 20 seconds of the first: 25. The end
  // stops at 1220, hence 40. The empty cue and the one between the cuts drop out.
  expect(validateUploadCopyInput(source).segments).toEqual([cue(0, 2, '8'), cue(25, 40, '1205')]);
});

test('the lines are bounded, and a caption stands in for none', () => {
  const segments = (subtitleCues: ReturnType<typeof cue>[]) =>
    uploadCopySource({ subtitleCues, caption: '한 장면.' }, '').segments;
  // Without an end the limit is 600, where 700 and 701 both land, leaving no length. Below, six
  // texts cut to 2000 fill the 12,000 allowed.
  expect(segments([cue(590, 620), cue(700, 701)])).toEqual([cue(590, 600)]);
  expect(segments(Array.from({ length: 201 }, (_, at) => cue(at, at + 1)))).toHaveLength(200);
  expect(segments(Array.from({ length: 9 }, (_, at) => cue(at, at + 1, '가'.repeat(3000))))).toHaveLength(6);
  expect(segments([cue(0, 1, ' <> ')])).toEqual([cue(0, 600, '한 장면.')]);
});

// The first handle finds its channel despite the capitals, which gives "ja"; a chosen language
// goes before that, and Instagram looks up no channel.
test.each([
  [{ channelHandle: '@KOVIMBRA-japan' }, '["youtube","@KOVIMBRA-japan","ja"]'],
  [{ channelHandle: '@kovimbra-japan', uploadLanguage: 'en' }, '["youtube","@kovimbra-japan","en"]'],
  [{ platform: 'instagram', instagramHandle: '@kovimbra-japan' }, '["instagram","@kovimbra-japan","ko"]'],
])('the scope of %j', (fields, scope) => {
  const draft = normalizeDraft({ ...fields, channelUserSelected: true });
  expect(uploadCopyTarget(draft, CONNECTED_YOUTUBE_CHANNELS).scope).toBe(scope);
});

test('a stored copy without an engine is a legacy one, and a damaged one is none', () => {
  // The prefix is spelled out, so that renaming it in the code, which would orphan stored copies,
  // fails here.
  localStorage.setItem('kovimbra-upload-copy-v1:old', '{"title":"제목","description":"설명"}');
  localStorage.setItem('kovimbra-upload-copy-v1:bad', '{"title":5,"description":"설명"}');
  expect(['old', 'bad'].map(key => storedUploadCopy(key).read().engine)).toEqual(['legacy', '']);
});
