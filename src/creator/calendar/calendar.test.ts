/*
 * Checks the calendar from the rules for a record to the lookup of the video that it links. The
 * store tests run on text in memory, so a refused change can be compared with exactly what was
 * there before. Those about an earlier release use the real `localStorage` and durable records,
 * where the order of saves, crashes and starts decides which document survives. The helpers for
 * days, advice and media are called directly, the last with fake loaders.
 */
import { describe, expect, test, vi } from 'vitest';
import type { BatchOutput } from '../../model/batch-job';
import { type CreatorMetric, findCalendarPostForExport, summarizeUploadPosts } from '../../model/creator';
import { durableRecords } from '../../shared/durable-records';
import { durableSetting } from '../../shared/durable-setting';
import { forgetSettings } from '../../shared/testing';
import { CHANNEL, DAY, testBatch, testClip } from '../testing';
import { experimentAdvice } from './advice-data';
import { CREATOR_KEY, storedCreator } from './creator-document';
import { creatorMediaChoices, type MediaLoaders, resolveCreatorMedia } from './creator-media';
import { createCreatorStore } from './creator-store';
import { addMonths, calendarDays, localDay } from './days';
import { seriesDraft } from './series-data';

/**
 * The least that `buildPost` accepts. Tests spread one field over it, so a refusal can come from
 * that field alone.
 */
const POST = { title: '팬 하나 파스타', day: DAY };

/**
 * The store and the test share one `disk` object: a test sees each write in `disk.text`, and can
 * also change the text behind the store's back before the next read. The key is ignored.
 */
function memoryStore(text: string | null = null) {
  const disk = { text };
  const store = createCreatorStore({ getItem: () => disk.text, setItem: (_, text) => Object.assign(disk, { text }) });
  return { store, disk };
}

describe('the store', () => {
  // Each text fails at another check: parsing, being a record, the version, and the missing
  // `metrics` list.
  test.each([
    '{',
    'null',
    '{"version":2,"channels":[],"posts":[],"metrics":[]}',
    '{"version":1,"channels":[],"posts":[]}',
  ])('never overwrites the damaged text %s', text => {
    const { store, disk } = memoryStore(text);
    expect(() => store.savePost(POST)).toThrow('덮어쓰지 않았습니다');
    expect(disk.text).toBe(text);
  });

  // The day 2026-02-30 has the right shape but doesn't exist, and 24:00 lies just past the last
  // time allowed, 23:59. The stage '게시' is a known one and fails only because `confirmPublished`
  // is missing. An unknown id is refused instead of starting a new post.
  test.each([
    [{ title: ' ' }, '영상 제목'],
    [{ day: '2026-02-30' }, '예정일'],
    [{ day: '2026-2-01' }, '예정일'],
    [{ time: '9:05' }, '시각'],
    [{ time: '24:00' }, '시각'],
    [{ stage: '끝' }, '준비 상태'],
    [{ stage: '게시' }, '확인란'],
    [{ channelId: 'gone' }, '채널 설정'],
    [{ media: { kind: 'link', id: '1' } }, '완성 영상'],
    [{ id: 'gone' }, '수정할 일정'],
  ])('refuses a post with %j and writes nothing', (fields, sentence) => {
    const { store, disk } = memoryStore();
    expect(() => store.savePost({ ...POST, ...fields })).toThrow(sentence);
    // Still null, so not even an empty document was written before the rule failed.
    expect(disk.text).toBeNull();
  });

  test('keeps link, checks, time of publishing and unknown keys until they are taken away', () => {
    const { store } = memoryStore('{"version":1,"channels":[],"posts":[],"metrics":[],"later":1}');
    const media = { kind: 'export', id: 42, label: 'dropped' };
    // Form values are brought into shape here: the id 42 becomes text, the unknown `label` is
    // dropped and 'on' counts as true.
    const first = store.savePost({ ...POST, stage: '게시', confirmPublished: true, media, checks: { audio: 'on' } });
    const { id, publishedAt } = first;
    expect(first.media).toEqual({ kind: 'export', id: '42', batchId: '', name: '', projectId: '', revision: 0 });
    // Leaving out `media` and `checks` keeps the old ones. No new confirmation is needed, because
    // the old post is already at this stage, and its `publishedAt` stays. The order 3.9 is rounded
    // down to 3.
    expect(store.savePost({ ...POST, id, stage: '게시', order: '3.9' })).toMatchObject({
      media: first.media,
      checks: { audio: true, message: false },
      order: 3,
      publishedAt,
    });
    // An explicit null removes the link, where a missing field would keep it. The missing stage
    // falls back to '기획', which clears `publishedAt`.
    expect(store.savePost({ ...POST, id, media: null })).toMatchObject({ media: null, publishedAt: null });
    expect(store.read()).toMatchObject({ later: 1, posts: [{ id }] });
  });

  test('an edited channel moves to the end and is active again', () => {
    const { store } = memoryStore();
    const { id, createdAt } = store.saveChannel(CHANNEL);
    store.saveChannel({ ...CHANNEL, name: '둘째' });
    store.archive('channels', id);
    // An archived channel is accepted only for a post that already has it, and this post is new.
    expect(() => store.savePost({ ...POST, channelId: id })).toThrow('채널 설정');
    expect(() => store.saveChannel({ ...CHANNEL, emphasisColor: '#ff785' })).toThrow('강조색');
    store.saveChannel({ ...CHANNEL, id });
    // Index 1 of two channels: the edited one now stands behind '둘째'. Its id and `createdAt` come
    // from the old record, while `buildChannel` sets `archivedAt` back to 0.
    expect(store.read().channels[1]).toMatchObject({ id, createdAt, archivedAt: 0, emphasisColor: '#FF785E' });
  });

  test('a series is stored whole or not at all', () => {
    const { store } = memoryStore();
    const draft = seriesDraft({ name: '저녁', startDay: '2026-01-31', interval: '1', titles: ['첫 편'] });
    // The faulty post comes last, after valid ones. Had those been stored before the failure, they
    // would show up in the list at the end of this test.
    expect(() => store.saveSeries([...draft, { ...POST, day: '' }])).toThrow('예정일');
    expect(() => store.saveSeries(Array(21).fill(POST))).toThrow('1~20편');
    expect(() => seriesDraft({ name: '저녁', startDay: DAY, interval: 1.5 })).toThrow('간격');
    store.saveSeries(draft);
    // One title was given and three posts come out: the others are named by the series and their
    // number. A step of one day from 31 January has to cross into February.
    expect(store.read().posts.map(({ title, day }) => `${day} ${title}`)).toEqual([
      '2026-01-31 첫 편',
      '2026-02-01 저녁 · 2편',
      '2026-02-02 저녁 · 3편',
    ]);
  });

  test('figures stay in their ranges and belong to a post in the calendar', () => {
    const { store } = memoryStore();
    const metric = { postId: store.savePost(POST).id, elapsedHours: '48' };
    // `viewed` is a percentage that may exceed 100, unlike `stayed`. An empty field is stored as
    // null, since 0 would be a recorded figure.
    expect(store.saveMetric({ ...metric, viewed: '250', views: '' })).toMatchObject({ viewed: 250, views: null });
    expect(() => store.saveMetric({ ...metric, elapsedHours: '' })).toThrow('경과 시간');
    // '많이' becomes NaN, which fails both comparisons in `readFigure` and so ends in the same error
    // as a number out of range.
    for (const stayed of ['100.5', '많이']) expect(() => store.saveMetric({ ...metric, stayed })).toThrow('범위');
    store.archive('posts', metric.postId);
    expect(() => store.saveMetric(metric)).toThrow('일정을 선택');
  });

  test('a post and its video of earlier releases lose the time stamp of the file', () => {
    const { store, disk } = memoryStore();
    // The prefix '0-' is too short for the 13 digits that reading strips, so it survives the save.
    // The next step swaps it for a full stamp in the stored text, in both the title and the video
    // name.
    const named = store.savePost({ ...POST, title: '0-a.mp4', media: { kind: 'export', id: '9', name: '0-a.mp4' } });
    disk.text = disk.text?.replaceAll('0-a.mp4', '1767225600000-a.mp4') ?? null;
    expect(store.read().posts).toEqual([{ ...named, title: 'a.mp4', media: { ...named.media, name: 'a.mp4' } }]);
  });

  test('a saved video finds its post by id before name, and archived posts count nowhere', () => {
    const { store } = memoryStore();
    // This post comes first and matches by name, so finding `linked` below shows that the id
    // outranks both name and position. Once `linked` is archived, the name decides.
    const named = store.savePost({ ...POST, media: { kind: 'workflow', id: 'w', name: 'a.mp4' } });
    const linked = store.savePost({
      ...POST,
      stage: '게시',
      confirmPublished: true,
      media: { kind: 'export', id: '9' },
    });
    const video = { id: '9', name: '1767225600000-a.mp4' };
    expect(findCalendarPostForExport(store.read().posts, video)).toEqual(linked);
    store.archive('posts', linked.id);
    expect(findCalendarPostForExport(store.read().posts, video)).toEqual(named);
    expect(summarizeUploadPosts(store.read().posts)).toEqual({ total: 1, pending: 1, uploaded: 0 });
  });

  // A known `exportId` or size singles out one of the two videos. With neither, only the name
  // without its stamp is left to compare, and both match.
  test.each([
    ['saved before it was planned', { exportId: '1', size: 5 }, ['1']],
    ['planned before it was saved', { size: 5 }, ['1']],
    ['planned in an earlier release', {}, ['1', '2']],
  ])('of two saved shorts with one name, a post finds that which was %s', (_, known, found) => {
    const { store } = memoryStore();
    store.savePost({ ...POST, media: { kind: 'workflow', id: 'w', name: 'a.mp4', ...known } });
    const videos = [
      { id: '1', name: '1767225600000-a.mp4', size: 5 },
      { id: '2', name: '1767225600001-a.mp4', size: 6 },
    ];
    const planned = videos.filter(video => findCalendarPostForExport(store.read().posts, video));
    expect(planned.map(({ id }) => id)).toEqual(found);
  });
});

describe('beside an earlier release, which keeps its copy elsewhere', () => {
  const STAMP_KEY = `${CREATOR_KEY}:stamp`;
  const copies = durableRecords(CREATOR_KEY);
  const kept = durableSetting<string>(CREATOR_KEY, { empty: '', read: String, isPlain: true });

  // The stamp is read back after the exchange, because the earlier release notes in `localStorage`
  // how far its copies are known there. Without a text the record is a deletion, and the document
  // in `localStorage` is left alone.
  async function earlierSaves(text: string | undefined): Promise<void> {
    await copies.exchange(() => [{ id: '', text }]);
    if (text) localStorage.setItem(CREATOR_KEY, text);
    localStorage.setItem(STAMP_KEY, String((await copies.find(''))?.stamp));
  }

  /** What an earlier release does first: whatever is later than its stamp takes the document's place. */
  async function earlierStarts(): Promise<void> {
    // With no record the stamp counts as 0, which is never above the noted one, so nothing
    // changes.
    const { text, stamp = 0 } = (await copies.find('')) ?? {};
    if (stamp <= Number(localStorage.getItem(STAMP_KEY))) return;
    if (text === undefined) localStorage.removeItem(CREATOR_KEY);
    else localStorage.setItem(CREATOR_KEY, text);
    localStorage.setItem(STAMP_KEY, String(stamp));
  }

  // Leaves an outdated document and a stamp of 1, so the earlier copy, with its later stamp,
  // counts as unknown to the key-value store.
  const crash = async () => {
    for (const key of [CREATOR_KEY, STAMP_KEY]) localStorage.setItem(key, '1');
  };
  const clear = async () => localStorage.clear();
  // Returns a function, so that the save happens when its turn comes in the loop and not while the
  // table is built.
  const saves = (text: string) => () => kept.change(() => text);

  // In the sixth case, for example, the earlier release finds the store empty and puts 'theirs'
  // back. `restore` sees that the shown text equals the earlier copy, and replaces it with the
  // later 'ours'.
  test.each([
    ['that starts once more', [], 'theirs'],
    ['whose last save a crash has taken', [crash], 'theirs'],
    ['that starts after a save of this one', [saves('ours')], 'ours'],
    ['that starts after a crash and a save', [crash, storedCreator.restore, saves('ours')], 'ours'],
    ['after the key-value store was cleared', [clear], 'theirs'],
    ['that is the first to find a cleared store', [saves('ours'), clear, earlierStarts], 'ours'],
    ['that has saved last', [saves('ours'), () => earlierSaves('theirs again')], 'theirs again'],
    [
      'that has taken a deletion for its own',
      [saves('ours'), () => earlierSaves(undefined), clear, earlierStarts],
      'ours',
    ],
  ])('the document is there after one %s', async (_, steps, expected) => {
    await forgetSettings();
    await earlierSaves('theirs');
    for (const step of steps) await step();
    await storedCreator.restore();
    expect(localStorage.getItem(CREATOR_KEY)).toBe(expected);
    // `restore` has to raise the noted stamp as well. Otherwise an earlier release that starts
    // afterwards would take its own copy for a lost one and put it over the document.
    await earlierStarts();
    expect(localStorage.getItem(CREATOR_KEY)).toBe(expected);
  });
});

test('days are local, and a grid runs six weeks from a Sunday', () => {
  // Month 2 is March. Half past midnight and half past eleven at night are the same local day,
  // though far enough from UTC one of them falls on another UTC day.
  expect([0, 23].map(hour => localDay(new Date(2026, 2, 1, hour, 30).getTime()))).toEqual(['2026-03-01', '2026-03-01']);
  const ends = (month: string) => [calendarDays(month)[0], calendarDays(month)[41]];
  // 1 January 2027 is a Friday, so the grid opens five days earlier. March 2026 begins on a Sunday
  // and needs no leading days.
  expect(ends('2027-01')).toEqual(['2026-12-27', '2027-02-06']);
  expect(ends('2026-03')).toEqual(['2026-03-01', '2026-04-11']);
  expect(() => calendarDays('2026-13')).toThrow('연도와 월');
  expect([addMonths('2026-01', -1), addMonths('2026-01', 1)]).toEqual(['2025-12', '2026-02']);
});

// The values sit on the edges of the rounding: 60 hours are 2.5 days and go to 3, away from the 48
// hours of the others, while 36 hours and 22.5 seconds round up into their group. In the last case
// record 3 replaces record 0 of the same post but keeps its place, hence '312'.
test.each<[string, Partial<CreatorMetric>[], string, string]>([
  ['two posts', [{}, {}, { postId: '0' }], '3편 이상', ''],
  ['another day', [{}, {}, { elapsedHours: 60 }], '3편 이상', ''],
  ['a missing figure', [{}, {}, { viewed: null }], '함께 적어주세요', '012'],
  ['equal figures', [{}, { elapsedHours: 36 }, { lengthSeconds: 22.5 }], '비슷합니다', '012'],
  ["a post's later record", [{}, {}, {}, { postId: '0', stayed: 0 }], '다른 영상들', '312'],
])('the advice for %s', (_, records, sentence, ids) => {
  const alike = { elapsedHours: 48, lengthSeconds: 30, stayed: 40, viewed: 80 };
  const advice = experimentAdvice(
    records.map((fields, index) => ({ id: `${index}`, postId: `${index}`, ...alike, ...fields }) as CreatorMetric),
  );
  expect(advice.text).toContain(sentence);
  expect(advice.ids.join('')).toBe(ids);
});

describe('linked videos', () => {
  const video = (id: string, size = 1) => ({ id, name: `${id}.mp4`, size, createdAt: 0 });
  const output = { blob: new Blob(['x']), createdAt: 7 } as BatchOutput;
  const loaders: MediaLoaders = {
    // Claims more pages without end, while the offset stops at 100. A search for a missing id must
    // therefore notice that the offset no longer moves, or it would never finish.
    listExports: async ({ offset }) => ({
      videos: [video(`at-${offset}`), video('empty', 0)],
      hasMore: true,
      nextOffset: Math.min(100, offset + 50),
    }),
    loadWorkflow: vi.fn(),
    loadBatch: async () => testBatch([testClip('done'), testClip('edited', { status: 'waiting' })]),
    loadOutput: async () => output,
  };

  // Clip a and export 1 are the same file and appear once, under the clip's label. The failed clip
  // c is left out, and the other export loses its stamp in the label.
  test('each finished file is offered once', () => {
    const savedMedia = { kind: 'export', id: '1', name: '1.mp4' } as const;
    const batches = [testBatch([testClip('a', { savedMedia }), testClip('b'), testClip('c', { status: 'error' })])];
    expect(creatorMediaChoices({ batches, exports: [video('1'), video('1767225600000-2')] })).toMatchObject([
      { kind: 'export', id: '1', label: '파스타 / 클립 a' },
      { kind: 'batch', id: 'b', batchId: 'job', revision: 7 },
      { label: '2.mp4' },
    ]);
  });

  test('a link leads to its file', async () => {
    // This id exists only on the third page, at offset 100.
    expect(await resolveCreatorMedia({ kind: 'export', id: 'at-100' }, loaders)).toMatchObject({
      video: video('at-100'),
    });
    const clip = { kind: 'batch', id: 'done', revision: 7 } as const;
    // Of a saved clip the file outlives the job, and the job the file.
    expect(await resolveCreatorMedia({ ...clip, exportId: 'at-0' }, { ...loaders, loadBatch: vi.fn() })).toMatchObject({
      video: video('at-0'),
    });
    // With no saved file, or one that can't be found, the link falls back to the output of the
    // job.
    for (const exportId of [undefined, 'gone'])
      expect(await resolveCreatorMedia({ ...clip, exportId }, loaders)).toMatchObject({ output });
  });

  // An export of size 0 counts as not found. For a clip, a link with a revision reports a change
  // after editing, be it another revision or an unfinished clip; without a revision the sentence
  // is more general.
  test.each([
    [{ kind: 'export', id: 'gone' }, '파일을 찾지 못했어요'],
    [{ kind: 'export', id: 'empty' }, '파일을 찾지 못했어요'],
    [{ kind: 'batch', id: 'done', revision: 6 }, '편집 후 변경'],
    [{ kind: 'batch', id: 'edited', revision: 7 }, '편집 후 변경'],
    [{ kind: 'batch', id: 'edited' }, '없거나 변경'],
    [{ kind: 'workflow', id: 'gone' }, '없거나 변경'],
  ] as const)('%j says why it does not play', async (link, sentence) => {
    await expect(resolveCreatorMedia(link, loaders)).rejects.toThrow(sentence);
  });
});
