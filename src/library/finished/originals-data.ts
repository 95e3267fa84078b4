import { youtubeVideoId } from '../../bridge/video-links';
import type { BatchClip, BatchSession } from '../../model/batch-job';
import { exportIdOf, type SavedVideo, withoutStamp } from '../../model/export-media';
import type { Project } from '../../model/project';
import type { SavedRanking } from '../../model/saved-ranking';

// The work and the originals behind a finished video. Only ids lead there, compared as text: never a file's name.

type VideoId = Pick<SavedVideo, 'id'>;

/** The ids of every file that was ever saved from a clip. */
export const exportIdsOf = ({ savedMedia, exportMediaHistory = [] }: BatchClip): string[] =>
  [savedMedia, ...exportMediaHistory].flatMap(media => exportIdOf(media) ?? []);

interface EditTarget {
  batch: BatchSession;
  clip: BatchClip;
}

/** The clip that a finished video was saved from. Of several, the one in the first job counts. */
export function completedVideoEditTarget({ id }: VideoId, batches: readonly BatchSession[]): EditTarget | undefined {
  for (const batch of batches) {
    const clip = batch.clips.find(clip => exportIdsOf(clip).includes(String(id)));
    if (clip) return { batch, clip };
  }
  return undefined;
}

export interface CompletedOriginalEntry {
  kind: 'batch' | 'ranking' | 'project';
  /** The key of the original's file in the store of its kind: the job's id, the source id of a rank or the project's. */
  id: string;
  title: string;
  /** The video of the site that it is the original of. */
  youtubeId?: string;
  /** The seconds of the kept file, where its work knows them. */
  duration?: number;
}

const UNTITLED = '보관한 원본';

/** The one original of a clip's job, else those of a ranking, each once. */
export function completedOriginals(
  video: VideoId,
  batches: readonly BatchSession[],
  projects: readonly Project[] = [],
  ranking?: SavedRanking,
): CompletedOriginalEntry[] {
  const target = completedVideoEditTarget(video, batches);
  if (target) return [batchOriginal(target.batch, projects)];
  return ranking && exportIdOf(ranking.media) === String(video.id) ? rankingOriginals(ranking) : [];
}

function batchOriginal(batch: BatchSession, projects: readonly Project[]): CompletedOriginalEntry {
  const project = projects.find(({ kind, id }) => kind === 'file' && id === batch.sourceProjectId);
  return {
    kind: 'batch',
    id: batch.id,
    title: withoutStamp(project?.sourceYoutubeTitle || project?.title || batch.name || UNTITLED),
    youtubeId: youtubeVideoId(batch.sourceYoutubeId || project?.sourceYoutubeId),
    duration: batch.duration,
  };
}

function rankingOriginals({ snapshot: { rows, count } }: SavedRanking): CompletedOriginalEntry[] {
  return rows
    .filter(({ sourceId, rank, start, end }) => sourceId && Number.isFinite(rank) && rank <= count && end > start)
    .filter((row, index, used) => used.findIndex(({ sourceId }) => sourceId === row.sourceId) === index)
    .map(({ sourceId, sourceName, youtubeUrl, duration }) => ({
      kind: 'ranking',
      id: sourceId,
      title: withoutStamp(sourceName || UNTITLED),
      youtubeId: youtubeVideoId(youtubeUrl),
      duration,
    }));
}

/** The original of a video that was made in the editor. The example film is nobody's. */
export function projectOriginals(project: Project | undefined): CompletedOriginalEntry[] {
  if (project?.kind !== 'file') return [];
  const { id, sourceYoutubeTitle, title, sourceYoutubeId } = project;
  const youtubeId = youtubeVideoId(sourceYoutubeId);
  return [{ kind: 'project', id, title: withoutStamp(sourceYoutubeTitle || title || UNTITLED), youtubeId }];
}
