import type { BatchServices } from '../model/neighbours';
import type { Room, RoomHost } from '../shared/room';
import { listBatches, loadBatch, loadBatchOutput, loadBatchSource, markClipReview } from './job/batch-store';

/** Many shorts from one long video. The room has no page: its panel lies over whatever opened it. */
export function batchRoom(host: RoomHost): Room<BatchServices> {
  return {
    services: {
      listBatches,
      loadBatch,
      loadBatchSource,
      loadBatchOutput,
      markClipReview,
      openShortsBatch: async request => (await import('./panel/shorts-batch')).openShortsBatch(host, request),
    },
  };
}
