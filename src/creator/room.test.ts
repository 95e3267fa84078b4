import { expect, test, vi } from 'vitest';
import { loadWorkflowOutput, storeWorkflowOutput } from '../bridge/workflow-store';
import type { RoomHost } from '../shared/room';
import { storedCreator } from './calendar/creator-document';
import { creatorRoom } from './room';

test('a start removes the videos that no post names, but none while posts may be missing', async () => {
  const { id } = await storeWorkflowOutput(new Blob(['film']), '완성본.mp4', '', { isCurrent: false });
  const start = () => creatorRoom({ render: vi.fn() } as Partial<RoomHost> as RoomHost).start?.();
  vi.spyOn(storedCreator, 'restore').mockRejectedValueOnce(new DOMException('full', 'QuotaExceededError'));
  await start();
  expect(await loadWorkflowOutput(id)).toMatchObject({ id });
  await start();
  expect(await loadWorkflowOutput(id)).toBeUndefined();
});
