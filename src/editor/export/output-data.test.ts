/*
 * Checks how a finished export is merged into its stored batch job and how the exported file is
 * named. One clip, one job and one output are shared by the tests, so a case that needs other data
 * spreads them into a new object. The output's render key comes from that clip and matches it
 * until a case edits the headline.
 */
import { expect, test } from 'vitest';
import type { BatchClip, BatchSession } from '../../model/batch-job';
import { testEditor } from '../testing';
import { exportFilename, mergeEditorExport, newEditorOutput } from './output-data';

const clip: BatchClip = { ...testEditor().p, id: 'c1', status: 'waiting', headline: '제목' };
const batch: BatchSession = {
  id: 'b1',
  name: '원본.mp4',
  duration: 60,
  createdAt: 1,
  requestedLength: 30,
  requestedCount: 1,
  style: clip.style,
  subtitleLanguage: 'original',
  clips: [clip],
  transcript: [],
  transcriptComplete: true,
  aiLanguage: 'korean',
  method: 'manual',
};
const owner = { kind: 'batch-clip', batchId: 'b1', clipId: 'c1' } as const;
const media = { kind: 'export', id: '7', name: '제목.webm' } as const;
const output = { ...newEditorOutput(clip, owner, new Blob(), '제목.webm', 10), media };

test('a saved export becomes the output of its clip, once', () => {
  const merged = mergeEditorExport(batch, output);
  expect(merged?.current).toBe(true);
  expect(merged?.batch.clips[0]).toMatchObject({
    status: 'done',
    savedExport: true,
    savedMedia: media,
    outputCreatedAt: output.createdAt,
  });
  // The job starts without a production, so the merge has to make one before it can note the first
  // save.
  expect(merged?.batch.production).toMatchObject({ state: 'done', firstSavedAt: expect.any(Number) });
  // The merge works on a clone: the shared clip has to stay waiting for the tests below.
  expect(clip.status).toBe('waiting');
  expect(mergeEditorExport(merged?.batch, output)).toEqual({ batch: merged?.batch, current: false });
});

test.each([
  ['that was edited since', { headline: '다른 제목' }],
  ['that has a newer output', { outputCreatedAt: output.createdAt + 1 }],
])('an export of a clip %s is only remembered', (_, change) => {
  const once = mergeEditorExport({ ...batch, clips: [{ ...clip, ...change }] }, output);
  const twice = mergeEditorExport(once?.batch, output);
  expect(twice).toMatchObject({
    current: false,
    batch: { clips: [{ status: 'waiting', exportMediaHistory: [media] }] },
  });
});

test('an export that is not of this job changes nothing', () => {
  expect(mergeEditorExport(undefined, output)).toBeUndefined();
  expect(mergeEditorExport({ ...batch, clips: [] }, output)).toBeUndefined();
  expect(mergeEditorExport(batch, { ...output, media: undefined })).toBeUndefined();
  // The project id equals the clip's id here, so the refusal has to come from the owner's kind.
  expect(mergeEditorExport(batch, { ...output, owner: { kind: 'project', projectId: 'c1' } })).toBeUndefined();
});

test('the file is named after the title', () => {
  const name = (title: string, type = 'video/webm;codecs=vp9,opus') => exportFilename({ ...clip, title }, type);
  expect(name('a/b:c', 'video/mp4')).toBe('a_b_c.mp4');
  // The cut to 70 characters comes before the ending is added, so this name has 75.
  expect(name('가'.repeat(100))).toBe(`${'가'.repeat(70)}.webm`);
  expect(name('')).toBe('kovimbra.webm');
});
