/*
 * Checks that a creator's words and work survive failures, range changes, saves and review marks.
 * Failure texts and planner progress are tested on plain values, while the clip tests start from a
 * job that `storedJob` gives them. The saving test joins `saveBatchClip` to `changeJob` and
 * `noteJob` and makes the database refuse a record, so its order matters: refuse, save, lift the
 * refusal, write again.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { editorRenderKey } from '../../model/render-key';
import { rightsCheck } from '../../rights/apply-rights';
import { CodedError } from '../../shared/coded-error';
import { playedLines } from '../../timeline/kept-time';
import { createManualBatch } from '../../timeline/manual-clips';
import { changeJob, noteJob } from '../core/current-job';
import { outputOf, range, storedJob } from '../testing';
import { updateClipRange } from './batch-plan';
import { batchSaveNeedsRecording, saveBatchClip } from './batch-saving';
import { type BatchChange, loadBatch, markClipReview } from './batch-store';
import { planningProgressView } from './planning-progress';
import { errorMessage, planningNoteText, productionFailureMessage, withFailure } from './production-messages';

// Each error is read twice: as it was thrown, and from the text that the job keeps, which has lost
// its code. The `device` row has a code in small letters, so its own message is shown. The job has
// to list that message in `sentences`, or the kept text would match no pattern and end as the
// general sentence.
test.each([
  [new TypeError('Failed to fetch'), '연결이 원활하지 않아요'],
  [new CodedError('AI 서버에 연결하지 못했어요. 서버 연결을 확인해주세요.', 'NETWORK_ERROR'), '서버 연결을 확인'],
  [new DOMException('', 'QuotaExceededError'), '저장 공간이 부족해요'],
  [new Error('서버 대기 시간이 길어졌어요.'), '대기가 길어졌어요'],
  [new Error('undefined is not a function'), '영상을 완성하지 못했어요'],
  [new CodedError('이 기기에서는 폰 AI 모델을 실행할 수 없어요.', 'device'), '이 기기에서는 폰 AI'],
  [new CodedError('서버가 원본에 없는 구간을 반환했어요.', 'UNKNOWN_SELECTION'), '응답을 확인하지'],
  [new CodedError('AI가 추천 구간을 반환하지 않았어요.', 'EMPTY_SELECTIONS'), '직접 구간을 골라주세요'],
])('%s reads the same from the job as in a toast', (error, sentence) => {
  const job = createManualBatch([range(0, 1)], { duration: 9, name: '예시' });
  const { production, sentences } = withFailure(job, error);
  expect(productionFailureMessage(error)).toContain(sentence);
  expect(productionFailureMessage(production?.error, sentences)).toContain(sentence);
});

test('model names and progress become the creator’s words', () => {
  // The pattern ignores case and takes version and size along, so no stray "2.5 7b" stays behind.
  expect(errorMessage(new Error('QWEN 2.5 7b 실패'))).toBe('AI 실패');
  expect(planningNoteText('qwen2.5:7b · 이유')).toBe('AI 편집 기획 · 이유');
  expect(planningProgressView({ phase: 'selecting', elapsedSeconds: 125, reachable: false }).label).toBe(
    '2/3단계 · 2분 05초 경과 · 진행 상태 확인 중',
  );
});

test('a longer range keeps corrected lines, gains those wholly inside it, and loses its cuts', async () => {
  const line = (start: number, end: number, text: string) => ({ start, end, text });
  const own = { end: 30, autoSubtitles: true, cuts: [{ start: 0, end: 9 }], subtitleCues: [line(1, 3, '고친 줄')] };
  const [clip] = (await storedJob([own])).clips;
  if (!clip) throw new Error('No clip.');
  // The first line overlaps the corrected one and is dropped, 31 to 33 fits the new range, and
  // 39.8 to 41 ends past 40 by more than the rounding of 0.001.
  const transcript = [line(1, 3, '원래'), line(31, 33, '새 줄'), line(39.8, 41, '밖')];
  // With subtitles off, the cue that the clip already has is enough for the new range to be
  // filled.
  for (const autoSubtitles of [true, false]) {
    const moved = updateClipRange({ ...clip, autoSubtitles }, { end: 40 }, 99, transcript);
    expect(moved.subtitleCues?.map(({ text }) => text)).toEqual(['고친 줄', '새 줄']);
    expect([moved.cuts, moved.joinedAt]).toEqual([undefined, []]);
  }
  // An unchanged range returns before the cuts are taken off.
  expect(updateClipRange(clip, { end: 30 }, 99).cuts).toEqual(own.cuts);
});

test('a range that is made shorter and set back has its lines as the creator had made them', async () => {
  const transcript = [
    { start: 1, end: 3, text: '잘못 들은 줄' },
    { start: 12, end: 14, text: '김지찌개를 끓여요' },
    { start: 15, end: 18, text: '어, 그러니까' },
  ];
  const [first, misheard, filler] = transcript;
  if (!first || !misheard || !filler) throw new Error('No lines.');
  const subtitleCues = [first, { ...misheard, text: '김치찌개를 끓여요' }, { ...filler, hidden: true }];
  const [clip] = (await storedJob([{ end: 20, autoSubtitles: true, subtitleCues }])).clips;
  if (!clip) throw new Error('No clip.');
  // Cut to 10 seconds, the clip still holds its cues at 12 and 15; `playedLines` leaves them out.
  const shorter = updateClipRange(clip, { end: 10 }, 99, transcript);
  expect(playedLines(shorter)).toEqual([first]);
  const rights = rightsCheck.addScript(shorter, {}).patch.subtitleCues ?? [];
  expect(rights.slice(-2)).toEqual(subtitleCues.slice(1));
  // Growing back adds nothing, as each transcript line overlaps a cue that was kept. The misheard
  // text can't return, so the render key is that of the untouched clip.
  expect(editorRenderKey(updateClipRange(shorter, { end: 20 }, 99, transcript))).toBe(editorRenderKey(clip));
});

test('a file whose record is refused isn’t written again, and any later write of the job brings its receipt', async () => {
  const batch = await storedJob([{ status: 'done' }]);
  const [clip] = batch.clips;
  if (!clip) throw new Error('No clip.');
  const { put } = IDBObjectStore.prototype;
  // Refuses a record once its first clip carries the receipt. The write before it, which stores
  // the request id, still passes.
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...given) {
    if (given[0].clips?.[0].savedExport) throw new DOMException('', 'QuotaExceededError');
    return put.apply(this, given);
  });
  onTestFinished(() => full.mockRestore());
  const media = { kind: 'export', id: '7', name: 'a.mp4' } as const;
  const write = vi.fn(async () => ({ message: '저장했어요.', persisted: true, media }));
  const persist = (change: BatchChange) => changeJob(batch.id, change);
  const note = (change: BatchChange) => noteJob(batch.id, change);
  const save = { batchId: batch.id, clip, output: outputOf(new Blob(['v'])), write, persist, note };
  // The first call enters its promise in `pending` before it yields, so the second is handed the
  // same result.
  const [first, twin] = await Promise.all([saveBatchClip(save), saveBatchClip(save)]);
  expect(twin).toBe(first);
  // The file was written, but `note` and then `persist` failed to store its receipt: the answer is
  // not saved, and the job is marked as unrecorded.
  expect([first.saved, batchSaveNeedsRecording(batch.id)]).toEqual([false, true]);

  full.mockRestore();
  // The rename says nothing of the receipt; the change noted earlier goes along with it.
  await changeJob(batch.id, stored => ({ ...stored, name: '새 이름' }));
  const recorded = {
    name: '새 이름',
    production: { state: 'done' },
    clips: [{ savedExport: true, savedMedia: media }],
  };
  expect(await loadBatch(batch.id)).toMatchObject(recorded);
  expect([write.mock.calls.length, batchSaveNeedsRecording(batch.id)]).toEqual([1, false]);
});

test('a clip counts as reviewed with all five marks, and only a finished one was played', async () => {
  const review = { message: true, context: true, captions: true, audio: true };
  const { id, clips } = await storedJob([{ status: 'done', review }, {}]);
  const [done = '', waiting = ''] = clips.map(clip => clip.id);
  await markClipReview(id, done, 'playback', true);
  expect((await loadBatch(id))?.clips[0]?.reviewedAt).toBeGreaterThan(0);
  // Taking one mark away clears the review time, though the other four stay.
  expect((await markClipReview(id, done, 'audio', false)).clips[0]?.reviewedAt).toBeNull();
  await expect(markClipReview(id, waiting, 'playback', true)).rejects.toThrow('완성본을 만든 뒤');
});
