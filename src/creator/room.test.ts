/*
 * Runs the creator room's start against the stored calendar to check two effects: which
 * handed-over videos it removes, and how posts learn of files that were saved after the planning.
 * Each test builds its own room from a partial host with just the members that the tested path
 * calls.
 */
import { expect, test, vi } from 'vitest';
import { saves } from '../bridge/receipts';
import { loadWorkflowOutput, storeWorkflowOutput } from '../bridge/workflow-store';
import type { BatchClip } from '../model/batch-job';
import { findCalendarPostForExport } from '../model/creator';
import type { Neighbours } from '../model/neighbours';
import type { RoomHost } from '../shared/room';
import { storedCreator } from './calendar/creator-document';
import { createCreatorStore } from './calendar/creator-store';
import { creatorRoom } from './room';
import { DAY, testBatch, testClip } from './testing';

test('a start removes the videos that no post names, but none while posts may be missing', async () => {
  const { id } = await storeWorkflowOutput(new Blob(['film']), '완성본.mp4', '', { isCurrent: false });
  const start = () => creatorRoom({ render: vi.fn() } as Partial<RoomHost> as RoomHost).start?.();
  // The room asks for the restore as soon as it is created, so the failure has to be set up before
  // `start`. It holds for one call: the first room keeps the video, and the second restores
  // normally and drops it.
  vi.spyOn(storedCreator, 'restore').mockRejectedValueOnce(new DOMException('full', 'QuotaExceededError'));
  await start();
  expect(await loadWorkflowOutput(id)).toMatchObject({ id });
  await start();
  expect(await loadWorkflowOutput(id)).toBeUndefined();
});

test('a post that was planned before its short was saved is found by the file, whenever that came', async () => {
  const store = createCreatorStore();
  const file = (id: string) => ({ kind: 'export', id, name: `${id}.mp4` }) as const;
  const clips: BatchClip[] = ['early', 'late', 'anew'].map(id => testClip(id));
  // The posts are planned for take 7. The clip `anew` gets file 4 with take 8, so that file must
  // not be linked to its post.
  const revision = 7;
  for (const { id } of clips) {
    store.savePost({ title: id, day: DAY, media: { kind: 'batch', id, batchId: 'job', name: id, revision } });
  }
  const postOf = (id: string) => findCalendarPostForExport(store.read().posts, { id, name: `${id}.mp4` })?.title;
  const save = (index: number, fields: Partial<BatchClip>) => Object.assign(clips[index] ?? {}, fields);
  const neighbours = { load: async () => ({ loadBatch: async () => testBatch(clips) }) } as unknown as Neighbours;
  const room = creatorRoom({ render: vi.fn(), neighbours } as Partial<RoomHost> as RoomHost);

  save(0, { savedMedia: file('1') });
  await room.start?.();
  // The first file was there before the start, which looks for saved clips itself. The second
  // comes later and needs the `end` event.
  expect(['1', '2'].map(postOf)).toEqual(['early', undefined]);
  save(1, { savedMedia: file('2') });
  save(2, { savedMedia: file('4'), outputCreatedAt: 8 });
  saves.dispatchEvent(new Event('end'));
  // The event doesn't hand back the promise of its listener, so the test has to poll for the link.
  await expect.poll(() => postOf('2')).toBe('late');
  // The file of the take that was planned comes after the clip was made anew.
  await room.services?.linkClipFile({ tool: 'batch', batchId: 'job', clipId: 'anew', createdAt: revision }, file('3'));
  expect(['3', '4'].map(postOf)).toEqual(['anew', undefined]);
});
