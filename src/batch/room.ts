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
      saveStoredClip: async (...save) => (await import('./core/clip-save')).saveStoredClip(...save),
      noteClipFile: async (...file) => (await import('./core/clip-save')).noteClipFile(host, ...file),
      async openShortsBatch(request) {
        const page = host.route();
        const { openShortsBatch } = await import('./panel/shorts-batch');
        // Over a slow line the creator may have gone on to another page, which the panel would cover.
        if (host.route() === page) await openShortsBatch(host, request);
        else request.onPanelClose?.({ navigatedAway: true });
      },
    },
  };
}
