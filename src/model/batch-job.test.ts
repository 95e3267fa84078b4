/*
 * Checks the rules by which a batch job moves through production, is counted and is compared with
 * new settings, and also the render keys and the memory of exported files. Times are passed in as
 * small numbers such as 5 or 10, which keeps the results independent of the clock. Several tests
 * use `toBe` on purpose, because identity of the record or its clips is part of the rule.
 */
import { expect, test } from 'vitest';
import {
  type BatchClip,
  type BatchSession,
  completeProduction,
  productionSummary,
  productionUpdate,
  sameBatchSettings,
} from './batch-job';
import { rememberExportMedia } from './export-media';
import { editorOwnerKey, editorRenderKey } from './render-key';

/**
 * The cast leaves out all other fields. Completion looks only at these two.
 */
const clip = { status: 'done', savedExport: true } as BatchClip;
/**
 * A job that is automatic by its method and complete by its single clip; each test overrides just
 * what it is about.
 */
const job = (more: Partial<BatchSession> = {}): BatchSession => ({
  id: 'job',
  name: '',
  duration: 600,
  createdAt: 1,
  requestedLength: 60,
  requestedCount: 3,
  style: 'clean',
  subtitleLanguage: 'original',
  clips: [clip],
  transcript: [],
  transcriptComplete: true,
  aiLanguage: 'korean',
  method: 'ondevice',
  ...more,
});

test('an update keeps the start and the clips', () => {
  // `cancelled` has no effect without an error text, so the state stays "running".
  const first = productionUpdate(job(), 'asr', { now: 5, cancelled: true });
  expect(first.production).toEqual({ startedAt: 5, phase: 'asr', state: 'running', error: '', updatedAt: 5 });
  // The 700 characters are cut to 600, and `startedAt` remains 5 although `now` is 9.
  const second = productionUpdate(first, 'saving', { now: 9, error: '가'.repeat(700) });
  expect(second.production).toMatchObject({ startedAt: 5, state: 'error', error: '가'.repeat(600) });
  expect(second.clips).toBe(first.clips);
});

test('an automatic job is counted once, when every clip is saved', () => {
  const open = job({ clips: [clip, { ...clip, savedExport: false }] });
  expect(completeProduction(open)).toBe(open);
  const done = completeProduction(job(), 10);
  // Completed again with a longer source and two clips, the job keeps the figures of the first
  // count: 600 seconds, one clip, time 10.
  const again = completeProduction({ ...done, duration: 900, clips: [clip, clip] }, 20);
  expect(again.production).toMatchObject({ countedAt: 10, sourceSeconds: 600, savedClipCount: 1, completedAt: 10 });
  // For a manual job the spread value is `false`, which adds no fields at all.
  expect(completeProduction(job({ method: 'manual' }), 10).production).not.toHaveProperty('countedAt');
});

test('the summary of a month goes by local time and counts a job once', () => {
  const counted = (time: Date) => completeProduction(job(), time.getTime());
  // Month indexes start at 0, so this is the last minute of February in local time, and the next
  // job falls on the first of March.
  const february = counted(new Date(2025, 1, 28, 23, 59));
  const march = { ...counted(new Date(2025, 2, 1)), id: 'other' };
  expect(productionSummary([february, february, march], '2025-03')).toEqual({
    jobs: 1,
    sourceMinutes: 10,
    savedClips: 1,
  });
  // Without a month both ids count. The repeated February record is still one job, as records are
  // merged by id.
  expect(productionSummary([february, february, march]).jobs).toBe(2);
});

test('settings that a job lacks are the defaults', () => {
  const settings = { method: 'ondevice', count: 3, length: 60, style: 'clean' } as const;
  expect(sameBatchSettings(job(), settings)).toBe(true);
  expect(sameBatchSettings(job({ outputLanguage: 'en' }), settings)).toBe(false);
  expect(sameBatchSettings(undefined, settings)).toBe(false);
});

test('a render key holds what is drawn and heard, in a fixed order', () => {
  // `updatedAt` is missing from the key and the names are sorted, so neither a mere save nor the
  // order of fields changes it.
  expect(editorRenderKey({ title: 'a', start: 0, end: 10, updatedAt: 5 })).toBe('{"end":10,"start":0,"title":"a"}');
  // The two segments list their fields in opposite order, to show that sorting also reaches
  // objects inside arrays.
  const segments = [
    { start: 1, end: 2 },
    { end: 4, start: 3 },
  ];
  expect(editorRenderKey({ cuts: segments })).toBe('{"cuts":[{"end":2,"start":1},{"end":4,"start":3}]}');
  expect(editorOwnerKey({ kind: 'project', projectId: 'p1' })).toBe('["project","p1"]');
});

test('a saved file is remembered once', () => {
  const saved: Pick<BatchClip, 'savedMedia' | 'exportMediaHistory'> = {
    savedMedia: { kind: 'export', id: '7', name: 'a' },
  };
  rememberExportMedia(saved);
  rememberExportMedia(saved);
  expect(saved.exportMediaHistory).toEqual([saved.savedMedia]);
});
