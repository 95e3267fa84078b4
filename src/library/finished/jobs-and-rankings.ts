import type { BatchSession } from '../../model/batch-job';
import type { SavedVideo } from '../../model/export-media';
import type { RoomHost } from '../../shared/room';
import { type CompletedOriginalEntry, completedOriginals, completedVideoEditTarget } from './originals-data';

// Asks the batch maker and the ranking studio what they know of finished videos.

/** Every job. This reads their transcripts too: call it once for a screen. */
export const listBatches = async (host: RoomHost): Promise<BatchSession[]> =>
  (await host.neighbours.load('batch')).listBatches();

export const rankingSavedMediaIds = async (host: RoomHost): Promise<string[]> =>
  (await host.neighbours.load('ranking')).rankingSavedMediaIds();

export async function findOriginals(
  host: RoomHost,
  video: SavedVideo,
  batches: readonly BatchSession[],
): Promise<CompletedOriginalEntry[]> {
  const ranking = completedVideoEditTarget(video, batches)
    ? undefined
    : await (await host.neighbours.load('ranking')).rankingSavedOutput(video);
  return completedOriginals(video, batches, host.projects(), ranking);
}

export async function readOriginalFile(
  host: RoomHost,
  { kind, id }: CompletedOriginalEntry,
): Promise<Blob | undefined> {
  if (kind === 'batch') return (await host.neighbours.load('batch')).loadBatchSource(id);
  return (await host.neighbours.load('ranking')).rankingLoadSource(id);
}
