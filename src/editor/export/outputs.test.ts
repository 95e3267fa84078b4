/*
 * Runs finished exports through their IndexedDB store and through the steps of saving them to the
 * device. Tests of the store write real records, which stay for the tests after them, so they use
 * project ids of their own to keep apart. Tests of saving mostly replace the steps with spies, and
 * count the calls to show that a repeated or interrupted save writes no second file. A full device
 * is imitated by letting `put` throw.
 */
import { expect, test, vi } from 'vitest';
import { dropVideo, keepVideo } from '../../bridge/exports-store';
import type { EditorOutput } from '../../model/editor-output';
import { testEditor } from '../testing';
import { newEditorOutput } from './output-data';
import {
  editorSaveNeedsRecording,
  latestEditorOutput,
  projectOfExport,
  removeProjectOutputs,
  saveEditorOutput,
  saveStoredOutput,
  shortIdOf,
  storeEditorOutput,
} from './outputs';

/**
 * Gives outputs strictly rising times in the order they are made. With the clock, two made in the
 * same millisecond would tie in the index that decides which is newest.
 */
let created = 0;

function outputOf(projectId: string, more: Partial<EditorOutput> = {}): EditorOutput {
  const output = newEditorOutput(testEditor().p, { kind: 'project', projectId }, new Blob(['film']), '영상.webm', 10);
  created += 1;
  return { ...output, createdAt: created, ...more };
}

/** The outputs whose files are still there. */
async function keptFiles(): Promise<Set<string>> {
  // Opened without a version, this takes the database as the store has made it, so an output has
  // to be stored first.
  const opened = indexedDB.open('kovimbra-editor-outputs');
  await new Promise(resolve => opened.addEventListener('success', resolve));
  const all: IDBRequest<EditorOutput[]> = opened.result.transaction('outputs').objectStore('outputs').getAll();
  await new Promise(resolve => all.addEventListener('success', resolve));
  opened.result.close();
  // A saved output that made room keeps its record with an empty blob, so the size tells whether
  // the file is there, not the record.
  return new Set(all.result.filter(({ blob }) => blob.size).map(({ id }) => id));
}

test('the newest output of an owner is found again, and saved older ones make room', async () => {
  const [saved, unsaved, newest] = [outputOf('a', { saved: true, linked: true }), outputOf('a'), outputOf('a')];
  const other = outputOf('b', { saved: true, linked: true });
  for (const output of [saved, unsaved, newest, other]) await storeEditorOutput(output);

  expect(await latestEditorOutput(newest.owner)).toMatchObject({ id: newest.id, blob: { size: 4 } });
  expect(await latestEditorOutput({ kind: 'project', projectId: 'nobody' })).toBeUndefined();
  // `saved` lost its file when `unsaved` was stored after it. `unsaved` is older than `newest`
  // too, but keeps its file because it was not saved.
  expect(await keptFiles()).toEqual(new Set([unsaved.id, newest.id, other.id]));

  // A full device: only now do outputs go that were never saved.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('No space left.', 'QuotaExceededError');
  });
  const last = outputOf('b');
  await storeEditorOutput(last);
  put.mockRestore();
  // The refused write deletes `unsaved`, the one output with a file that isn't its owner's newest.
  // `other` is still the newest of b then; it is emptied once `last` is stored, being saved and
  // linked.
  expect(await keptFiles()).toEqual(new Set([newest.id, last.id]));
});

/**
 * The steps are spies, so a test can count calls or let a single one fail. `persist` stores
 * nothing.
 */
function saveSteps(output: EditorOutput) {
  const media = { kind: 'export', id: 'm1', name: output.name } as const;
  return {
    output,
    persist: vi.fn(async (_: EditorOutput) => undefined),
    write: vi.fn(async () => ({ persisted: true, message: '저장했어요.', media })),
    link: vi.fn(async (_: EditorOutput) => undefined),
  };
}

test('a saved output counts as saved until its file is deleted, and is then written anew', async () => {
  const media = { kind: 'export', id: 'kept', name: '영상.webm' } as const;
  const output = outputOf('deleted', { saved: true, linked: true, media });
  await storeEditorOutput(output);
  await keepVideo({ id: 'kept', name: output.name, blob: output.blob, size: output.blob.size, createdAt: 0 });
  expect(await latestEditorOutput(output.owner)).toMatchObject({ saved: true, linked: true });
  await dropVideo('kept');
  const left = await latestEditorOutput(output.owner);
  expect(left).toMatchObject({ saved: false, linked: false });
  // The save has to start from the rechecked output: the original still says saved and linked, and
  // a save in that state has nothing left to write.
  const steps = saveSteps(left ?? output);
  expect(await saveEditorOutput(steps)).toMatchObject({ saved: true, output: { linked: true, media: { id: 'm1' } } });
  expect(steps.write).toHaveBeenCalledOnce();
});

test('every file that was saved to the device leads back to its project, also once newer ones were made', async () => {
  const savedAs = (id: string, headline: string): EditorOutput => {
    const output = outputOf('mine', { saved: true, linked: true, media: { kind: 'export', id, name: '영상.webm' } });
    return { ...output, snapshot: { ...output.snapshot, headline } };
  };
  for (const output of [savedAs('1', '첫 편'), savedAs('2', '둘째 편'), outputOf('mine')])
    await storeEditorOutput(output);
  // Storing the second film emptied the first one's file, and the unsaved output did the same to
  // the second. The lookup needs just the media id and snapshot, which both records keep.
  expect(await projectOfExport('1')).toMatchObject({ id: testEditor().p.id, headline: '첫 편' });
  expect(await projectOfExport('2')).toMatchObject({ headline: '둘째 편' });
  expect(await projectOfExport('3')).toBeUndefined();
});

test('the takes of one short are known by their part of the source', async () => {
  const take = async (start: number, end: number, cuts?: EditorOutput['snapshot']['cuts']) => {
    const output = outputOf('long');
    output.snapshot = { ...output.snapshot, start, end, cuts };
    // Asked before the output is stored, or the search would meet the output itself as the newest
    // take.
    output.shortId = await shortIdOf(output);
    await storeEditorOutput(output);
    return output;
  };
  const first = await take(0, 20);
  const second = await take(18, 40);
  // The first take finds no earlier output and gets no id. The second shares just 18 to 20 with
  // it, so it counts as another short and takes its own output's id.
  expect([first.shortId, second.shortId]).toEqual([undefined, second.id]);
  expect((await take(5, 12)).shortId).toBeUndefined();
  // 15 to 36 shares 5 seconds with the first take but 18 with the second, whose id it has to get.
  expect((await take(15, 36)).shortId).toBe(second.id);
  const joined = [
    { start: 0, end: 4 },
    { start: 50, end: 60 },
  ];
  const third = await take(0, 60, joined);
  // The outer range, 0 to 60, spans all the earlier takes, so the cuts have to count for this to
  // be a short of its own.
  expect(third.shortId).toBe(third.id);
});

test('two presses write one file, with the request id stored before and the receipt after', async () => {
  const steps = saveSteps(outputOf('a'));
  const [first, second] = await Promise.all([saveEditorOutput(steps), saveEditorOutput(steps)]);
  // Both calls start before either is done, and `toBe` asks for the very same result object: the
  // second press joins the running save.
  expect(first).toBe(second);
  expect(first).toMatchObject({ saved: true, output: { saved: true, linked: true, savedMessage: '저장했어요.' } });
  expect(steps.write).toHaveBeenCalledExactlyOnceWith(steps.output.blob, '영상.webm', {
    details: true,
    requestId: steps.output.exportRequestId,
  });
  const [before, receipt, complete] = steps.persist.mock.calls.map(([{ saved, linked }]) => ({ saved, linked }));
  // The order matters: stored before the write, then as saved, then as linked. `linked` is
  // undefined in the receipt because a new output has no such field.
  expect([before?.saved, receipt?.saved, receipt?.linked, complete?.linked]).toEqual([false, true, undefined, true]);
  // The output passed in stays as it was; a caller has to go on with the returned one.
  expect(steps.output.saved).toBe(false);
});

test('a receipt that could not be stored is stored later, without a second file', async () => {
  const steps = saveSteps(outputOf('a'));
  // The first call, before the write, succeeds, so the failure hits the receipt when the file
  // already exists.
  steps.persist.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('full'));
  expect(await saveEditorOutput(steps)).toMatchObject({
    saved: false,
    message: '파일은 저장됐어요. 저장 기록을 다시 저장해주세요.',
  });
  expect(editorSaveNeedsRecording(steps.output.id)).toBe(true);
  expect(await saveEditorOutput(steps)).toMatchObject({ saved: true, output: { linked: true } });
  expect(steps.write).toHaveBeenCalledOnce();
  // Two calls in the first attempt, then two in the second: the receipt again and the linked
  // output.
  expect(steps.persist).toHaveBeenCalledTimes(4);
  expect(editorSaveNeedsRecording(steps.output.id)).toBe(false);
});

test('a store without room keeps no file from being written', async () => {
  const steps = saveSteps(outputOf('a'));
  steps.persist.mockRejectedValue(new Error('full'));
  expect(await saveEditorOutput(steps)).toMatchObject({
    saved: false,
    message: expect.stringContaining('파일은 저장됐어요'),
  });
  // The failed store before the write is no reason to stop; the save reports the missing record
  // afterwards.
  expect(steps.write).toHaveBeenCalledOnce();
});

test('a video that a full device has refused is recorded when it is saved later, unless its project is gone', async () => {
  // This stays in force until restored, so the second try after making room fails as well and the
  // store rejects.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('No space left.', 'QuotaExceededError');
  });
  const [kept, deleted] = [outputOf('full'), outputOf('gone')];
  for (const output of [kept, deleted]) await expect(storeEditorOutput(output)).rejects.toThrow();
  const save = ({ id, blob }: EditorOutput) => {
    const media = { kind: 'export', id, name: '영상.webm' } as const;
    return saveStoredOutput(id, blob, async () => ({ persisted: true, message: '', media }));
  };
  // Still no room, so there is no record to save. The output stays among the refused ones for the
  // next attempt.
  expect(await save(kept)).toBeUndefined();
  put.mockRestore();
  // Also forgets the refused output of this project, which would otherwise be stored again by the
  // save below.
  await removeProjectOutputs('gone');
  expect([await save(kept), await save(deleted)]).toMatchObject([{ id: kept.id }, undefined]);
  expect(await projectOfExport(kept.id)).toEqual(kept.snapshot);
});

test('after a restart a save goes on where it stood', async () => {
  // Saved but not linked: the save skips the write and goes on with linking.
  const written = saveSteps(outputOf('a', { saved: true }));
  expect(await saveEditorOutput(written)).toMatchObject({ saved: true, output: { linked: true } });
  expect(written.write).not.toHaveBeenCalled();
  const complete = saveSteps(outputOf('a', { saved: true, linked: true }));
  expect(await saveEditorOutput(complete)).toMatchObject({ saved: true });
  expect(complete.persist).not.toHaveBeenCalled();
});

test('a file that the device did not keep is not saved', async () => {
  const steps = saveSteps(outputOf('a'));
  steps.write.mockResolvedValueOnce({ persisted: false, message: '보관을 생략했어요.' } as never);
  expect(await saveEditorOutput(steps)).toMatchObject({ saved: false, message: '보관을 생략했어요.' });
  // The same output may be tried again after a refusal. A write that throws also ends in a
  // message, not in a rejected promise.
  steps.write.mockRejectedValueOnce(new Error('EIO'));
  expect(await saveEditorOutput(steps)).toMatchObject({ message: '저장 공간을 확인하고 다시 시도해주세요.' });
  expect(steps.link).not.toHaveBeenCalled();
});
