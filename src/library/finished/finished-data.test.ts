/*
 * Tests the data side of the finished videos: finding the job, ranking or original behind a file,
 * sorting files by type, paging, handing a transcript to a new plan, and caching facts about
 * originals. Jobs and projects come from shared builders, and the reader and the clock of the info
 * loader are passed in, so no network or waiting is needed. The steps of the last test build on
 * each other through one clock and localStorage.
 */
import { expect, test, vi } from 'vitest';
import { watchLink } from '../../bridge/video-links';
import { cachedPlanTranscript, newEditingPlanContext } from '../../model/editing-plan';
import type { RankingRowSource, SavedRanking } from '../../model/saved-ranking';
import { job, project, videoId } from '../testing';
import { createOriginalInfoLoader, ORIGINAL_INFO_KEY, originalInfoText } from './original-info';
import { completedOriginals, completedVideoEditTarget } from './originals-data';
import { completedVideoTypeIndex, loadCompletedTypePage } from './video-types-data';

const [a, b] = [videoId(1), videoId(2)];

test('only ids lead to the work behind a file, compared as text', () => {
  // The first job has one clip with the outputs 1 and 7, the second has two clips. Both jobs claim
  // 7, and the one listed first wins the lookup.
  const batches = [job('new', [['1', '7']]), job('old', [['2'], ['7', '3']])];
  const phoneId = 7 as unknown as string;
  expect(completedVideoEditTarget({ id: phoneId }, batches)?.clip.id).toBe('new-0');
  expect(completedVideoEditTarget({ id: '3' }, batches)?.clip.id).toBe('old-1');
  // An empty id matches nothing, even when a clip holds an empty id too.
  expect(completedVideoEditTarget({ id: '' }, [job('empty', [['']])])).toBeUndefined();
  // Video 7 belongs to jobs and is also named by the rankings, and comes out as 'other'. Video 9
  // is named twice by the rankings alone and stays 'ranking'.
  expect(Object.fromEntries(completedVideoTypeIndex(batches, [phoneId, '9', '9']))).toEqual({
    1: 'longform',
    2: 'longform',
    3: 'longform',
    7: 'other',
    9: 'ranking',
  });
});

test("a clip's original goes before a ranking's, which lists each source that is in the video once", () => {
  const row = (rank: number, sourceId: string, more?: Partial<RankingRowSource>): RankingRowSource => ({
    ...{ rank, sourceId, sourceName: `${rank}위`, duration: 9, start: 0, end: 3 },
    ...more,
  });
  // Just one source survives: row 2 repeats x, row 3 has no source, row 4 ends at 0 and so has no
  // length, and row 5 lies beyond the snapshot's count of 4.
  const rows = [
    row(1, 'x', { youtubeUrl: watchLink(a) }),
    row(2, 'x'),
    row(3, ''),
    row(4, 'y', { end: 0 }),
    row(5, 'z'),
  ];
  const ranking: SavedRanking = {
    projectId: '',
    media: { kind: 'export', id: '1', name: '' },
    snapshot: { count: 4, rows },
  };
  expect(completedOriginals({ id: '1' }, [], [], ranking)).toMatchObject([{ id: 'x', title: '1위', youtubeId: a }]);
  expect(completedOriginals({ id: '2' }, [], [], ranking)).toEqual([]);

  const source = project({ sourceYoutubeId: b, sourceYoutubeTitle: '긴 이야기' });
  const batches = [job('talk', [['1']], { sourceProjectId: source.id })];
  // The same ranking is passed in again and also fits id 1, yet the clip's project supplies the
  // only entry.
  expect(completedOriginals({ id: '1' }, batches, [source], ranking)).toMatchObject([
    { title: '긴 이야기', youtubeId: b },
  ]);
  // With no project to look in, the title falls back to the name of the job's file and there is no
  // YouTube id.
  expect(completedOriginals({ id: '1' }, batches)).toMatchObject([{ title: 'talk.mp4', youtubeId: undefined }]);
});

test('a page that promises more without getting on ends the load', async () => {
  // The page is empty, its next offset is still 0 and it promises more, so a loader that trusted
  // hasMore alone would ask forever.
  const loadPage = async () => ({ videos: [], nextOffset: 0, hasMore: true });
  await expect(loadCompletedTypePage({ loadPage })).rejects.toThrow('영상 목록을 다시 불러와 주세요.');
});

test('a new plan takes over a complete transcript, for the very file, language and engine', () => {
  const transcript = [{ start: 0, end: 1, text: '안녕' }];
  const batch = job('talk', [[], []], { transcript, transcriptComplete: true, asrEngine: 'youtube-subtitles-v1' });
  const clip = batch.clips.map(clip => ({ ...clip, style: 'layout-dark', captionEmphasisColor: '#ff0000' }))[0];
  expect(newEditingPlanContext(batch)).toMatchObject({ count: 2, style: 'kinetic', outputLanguage: 'original' });
  expect(newEditingPlanContext({ ...batch, transcriptComplete: false })).not.toHaveProperty('cachedTranscript');
  const context = { ...newEditingPlanContext(batch, clip), source: new Blob(['film']) };
  expect(context).toMatchObject({ count: 1, style: 'layout-dark', emphasisColor: '#ff0000' });
  // With this style, the colour #ffb397 is not carried into the plan, while #ff0000 above is.
  const inTemplate = clip && { ...clip, captionEmphasisColor: '#ffb397' };
  expect(newEditingPlanContext(batch, inTemplate)).not.toHaveProperty('emphasisColor');
  // The second call passes a Blob with equal content and still gets nothing: the file is compared
  // by identity, not by its bytes. The third changes the language and the fourth leaves out the
  // engine.
  expect([
    cachedPlanTranscript(context, context.source, 'korean', 'youtube-subtitles-v1'),
    cachedPlanTranscript(context, new Blob(['film']), 'korean', 'youtube-subtitles-v1'),
    cachedPlanTranscript(context, context.source, 'english', 'youtube-subtitles-v1'),
    cachedPlanTranscript(context, context.source, 'korean'),
  ]).toEqual([transcript, [], [], []]);
});

test('an original is looked up once a day, and not for five minutes after a failure', async () => {
  // The entry stored under a names video b. Its time is current, yet it must not be used, which
  // the single read below confirms.
  localStorage.setItem(ORIGINAL_INFO_KEY, JSON.stringify({ [a]: { videoId: b, views: 1, checkedAt: 1 } }));
  let time = 1;
  const read = vi.fn(async (videoId: string) => ({ videoId, views: 1_234_567, duration: 3725 }));
  const load = createOriginalInfoLoader({ read, now: () => time });
  // Two loads at once share one read. 3725 seconds are 62 minutes and 5 seconds.
  const [info] = await Promise.all([load(a), load(a)]);
  expect(originalInfoText(info)).toBe('조회수 1,234,567회 · 원본 62분 05초');
  expect(await createOriginalInfoLoader({ read, now: () => time })(a)).toEqual(info);
  expect(read).toHaveBeenCalledTimes(1);

  // Exactly one day after the check the entry is stale. The answer for the wrong video counts as a
  // failure: the old info is returned, and the second load doesn't read again.
  time += 86_400_000;
  read.mockResolvedValueOnce({ videoId: b, views: 0, duration: 0 });
  expect([await load(a), await load(a), read.mock.calls.length]).toEqual([info, info, 2]);
  time += 300_000;
  expect((await load(a))?.checkedAt).toBe(time);

  // These 200 videos and a make 201 entries, one more than are kept. The clock moves on with each
  // load, so a has the oldest check and is dropped.
  for (let index = 2; index <= 201; index++, time++) await load(videoId(index));
  const kept = Object.keys(JSON.parse(localStorage.getItem(ORIGINAL_INFO_KEY) ?? ''));
  expect([kept.length, kept.includes(a)]).toEqual([200, false]);
});
