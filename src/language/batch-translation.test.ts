/*
 * Checks how a batch job moves to another output language: which clips are reset, what they
 * remember of saved files, and when records keep their identity. `clip` and `job` build the
 * smallest records that the cases need.
 */
import { expect, test } from 'vitest';
import type { BatchClip, BatchSession } from '../model/batch-job';
import { batchWithOutputLanguage } from './batch-translation';
import { shortOf } from './testing';

const clip = (id: string, more: Partial<BatchClip> = {}): BatchClip => ({
  ...shortOf([]),
  id,
  status: 'done',
  ...more,
});
const job = (...clips: BatchClip[]): BatchSession => ({
  id: 'job',
  name: '원본',
  duration: 600,
  createdAt: 0,
  requestedLength: 30,
  requestedCount: 3,
  style: '',
  subtitleLanguage: 'original',
  clips,
  transcript: [],
  transcriptComplete: true,
  aiLanguage: 'korean',
  method: 'ondevice',
});

test('clips in another language have to be made again, and their saved files stay known', () => {
  // One object in both places, as for a clip whose current file is already in its history; the
  // history must still hold it once afterwards.
  const media = { kind: 'export' as const, id: '7', name: 'short.mp4' };
  // Has no `outputLanguage`, so its language comes from the target of its translation.
  const japanese = clip('a', { displayTranslation: { version: 1, target: 'ja', sourceKey: '', texts: {} } });
  const saved = clip('b', { savedMedia: media, savedExport: true, exportMediaHistory: [media] });
  const unsaved = clip('c');
  const before = { ...job(japanese, saved, unsaved), aiError: '실패' };
  const after = batchWithOutputLanguage(before, 'ja');

  // `toBe` asks for the same record, not an equal one.
  expect(after.clips[0]).toBe(japanese);
  expect(after.clips[1]).toMatchObject({ status: 'waiting', savedMedia: null, exportMediaHistory: [media] });
  expect(after.clips.map(({ savedMessage }) => savedMessage)).toEqual([
    undefined,
    '이전 완성 파일은 유지됩니다. 선택한 언어로 다시 만들어 저장해주세요.',
    '선택한 언어로 다시 만들어 저장해주세요.',
  ]);
  expect(after).toMatchObject({ aiError: '', previousAiError: '실패', production: { state: 'edited' } });
  // The input clip must not be changed along the way.
  expect(saved.savedMedia).toBe(media);
  // A second call finds nothing to do and returns the job itself.
  expect(batchWithOutputLanguage(after, 'ja')).toBe(after);
});

test('only the job changes when its clips have the language already', () => {
  const before = job(clip('a', { outputLanguage: 'en' }));
  expect(batchWithOutputLanguage(before, 'en')).toEqual({ ...before, outputLanguage: 'en' });
});
