/*
 * Tests which earlier jobs may lend their transcript to a source. A helper builds jobs that
 * qualify by default, and each case spoils or varies a field or the stored bytes. The lookup is
 * reduced to the first line's text under each key, which names the job it came from.
 */
import { expect, test } from 'vitest';
import type { BatchSession } from '../../model/batch-job';
import type { TranscriptSegment } from '../../model/transcript';
import { PHONE_ASR_ENGINE, storedTranscriptCaches } from './transcript-cache';

/**
 * Longer than two slices of 2 MiB, so the comparison has to go through a third, shorter one.
 */
const bytes = new Uint8Array(5_000_000).fill(7);
const source = new Blob([bytes]);
/**
 * Same size as the source, so only reading the last slice can tell them apart.
 */
const altered = new Blob([bytes.with(4_999_999, 8)]);

const job = (id: string, fields: Partial<BatchSession> = {}): BatchSession => ({
  id,
  name: '원본',
  duration: 10,
  createdAt: 0,
  sourceProjectId: 'p1',
  requestedLength: 30,
  requestedCount: 1,
  style: '',
  subtitleLanguage: 'original',
  clips: [],
  transcript: [{ start: 0, end: 2, text: `${id}의 대본입니다` }],
  transcriptComplete: true,
  aiLanguage: 'korean',
  asrEngine: PHONE_ASR_ENGINE,
  method: 'ondevice',
  ...fields,
});

/**
 * The default is a new Blob with equal bytes, which forces a real comparison; passing `source`
 * itself takes the shortcut for the same object.
 */
async function find(batches: BatchSession[], stored = new Blob([bytes]), youtubeId = '') {
  const query = { source, sourceProjectId: 'p1', youtubeId, duration: 10, batches, readSource: async () => stored };
  const found = await storedTranscriptCaches(query);
  return Object.fromEntries(Object.entries(found).map(([key, { segments }]) => [key, segments[0]?.text]));
}

test('the newest complete transcript of each language is found', async () => {
  const captions = { asrEngine: 'youtube-subtitles-v1', sourceYoutubeId: 'abc' } as const;
  const batches = [
    job('다른', { sourceProjectId: 'p2' }),
    job('자동', { aiLanguage: 'auto' }),
    job('중단', { transcriptComplete: false }),
    job('새것'),
    job('옛것'),
    job('영어', { aiLanguage: 'english' }),
    job('자막', captions),
  ];
  // "auto" is no source language, and the older Korean job finds its key already taken.
  const recognised = { korean: '새것의 대본입니다', english: '영어의 대본입니다' };
  expect(await find(batches)).toEqual(recognised);
  expect(await find(batches, source, 'xyz')).toEqual(recognised);
  // Captions have a key of their own beside the recognised Korean, and normalizing them adds the
  // full stop.
  expect(await find(batches, source, 'abc')).toEqual({
    ...recognised,
    'youtube-subtitles-v1:korean': '자막의 대본입니다.',
  });
});

test('a source that differs in its last byte is another source', async () => {
  expect(await find([job('a')], altered)).toEqual({});
});

// The end may pass the 10 s by 0.02. In the last row each line has the permitted 2000 characters,
// but 121 of them make 242,000, over the total of 240,000.
test.each<[string, boolean, TranscriptSegment[]]>([
  ['ends with the source', true, [{ start: 0, end: 10.02, text: '끝' }]],
  ['ends after the source', false, [{ start: 0, end: 10.03, text: '끝' }]],
  ['is empty', false, []],
  ['has a blank line', false, [{ start: 0, end: 1, text: ' ' }]],
  ['is out of order', false, [3, 1].map(start => ({ start, end: 4, text: '말' }))],
  ['is damaged', false, [{ start: 0, end: 1 } as TranscriptSegment]],
  ['is too long', false, Array(121).fill({ start: 0, end: 1, text: '가'.repeat(2000) })],
])('a transcript that %s is used again: %s', async (_, isUsed, transcript) => {
  expect(Object.keys(await find([job('a', { transcript })]))).toEqual(isUsed ? ['korean'] : []);
});
