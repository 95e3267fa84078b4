import { outputProject } from '../../editor/export/output-data';
import { outputOfExport, projectOfExport, shortOfOutput, storeEdits } from '../../editor/export/outputs';
import type { BatchSession } from '../../model/batch-job';
import { exportIdOf, type SavedVideo } from '../../model/export-media';
import type { Project } from '../../model/project';
import { editorRenderKey } from '../../model/render-key';
import { clipProject, type OutputProject } from '../../model/video-hand-over';
import type { FinishedShort, RoomHost } from '../../shared/room';
import { isSameShort } from '../../timeline/kept-time';
import {
  type CompletedOriginalEntry,
  completedOriginals,
  completedVideoEditTarget,
  projectOriginals,
} from './originals-data';

// Asks the tools that make finished videos what they know of one.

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
  const originals = completedOriginals(video, batches, host.projects(), ranking);
  return originals.length ? originals : projectOriginals(await projectOfExport(String(video.id)));
}

export async function readOriginalFile(
  host: RoomHost,
  { kind, id }: CompletedOriginalEntry,
): Promise<Blob | undefined> {
  if (kind === 'project') return host.readVideo(id);
  if (kind === 'batch') return (await host.neighbours.load('batch')).loadBatchSource(id);
  return (await host.neighbours.load('ranking')).rankingLoadSource(id);
}

/** The clip, the ranking or the project whose headline and captions the upload texts are written from. */
export async function workBehind(host: RoomHost, video: SavedVideo): Promise<OutputProject | undefined> {
  const id = String(video.id);
  const { batch, clip } = completedVideoEditTarget(video, await listBatches(host)) ?? {};
  // The record of a clip is that of its current file.
  if (batch && clip) return exportIdOf(clip.savedMedia) === id ? clipProject(batch, clip) : clip;
  const ranking = await (await host.neighbours.load('ranking')).rankingUploadProject(video);
  if (ranking) return ranking;
  const output = await outputOfExport(id);
  return output && outputProject(output);
}

/** What the editor opens for a video: the project that it was imported as, or the short as it was made. */
export async function shortBehind(
  host: RoomHost,
  videoId: string,
): Promise<{ project: Project; short?: FinishedShort } | undefined> {
  const imported = host.projects().find(({ importedAs }) => importedAs === videoId);
  if (imported) return { project: imported };
  const output = await outputOfExport(videoId);
  const made = output && (await shortOfOutput(output));
  const project = host.projects().find(({ id }) => id === made?.id);
  if (!made || !project) return undefined;
  const isApart = editorRenderKey(project) !== editorRenderKey(made);
  let film = output;
  const short: FinishedShort = {
    isApart,
    // The project goes on to the next short in the same editor.
    store: edited => storeEdits(film, isApart || isSameShort(edited, film.snapshot) ? edited : undefined, !isApart),
    follow(saved) {
      // An older take can be saved late, too.
      if (saved.createdAt > film.createdAt) film = saved;
    },
  };
  return { project: isApart ? { ...foundInSource(project), ...made } : project, short };
}

/** What was found in the whole source. A finished file leaves that to its project. */
const foundInSource = ({ poster, recommendations, sourceTranscript }: Project) => ({
  poster,
  recommendations,
  sourceTranscript,
});
