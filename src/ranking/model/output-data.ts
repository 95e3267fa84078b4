import { displayTextProject } from '../../language/display-projection';
import type { RankingUploadProject } from '../../model/saved-ranking';
import { isSameShort } from '../../timeline/kept-time';
import { rankCardSettings } from './cards-data';
import { derivedDraft, playingRows, type RankingOutput, type RankingProject, type RankingRow } from './project-data';
import { rankingTimeline } from './timeline-data';

// Where a finished ranking meets the saved videos and the upload step.

/** The finished video where a project is expected, in its display language. */
export function rankingOutputProject({ id, projectId, snapshot, media, shortId }: RankingOutput): RankingUploadProject {
  const shown = displayTextProject(snapshot);
  const { label } = rankCardSettings(shown);
  const subtitleCues = rankingTimeline(shown).map(({ kind, row, offset, duration }) => ({
    start: offset,
    end: offset + duration,
    text: kind === 'card' ? `${label} ${row.rank}` : `${row.rank}위 ${row.label} ${row.note}`.trim(),
  }));
  const title = [shown.title, shown.subtitle].filter(Boolean).join(' ');
  return {
    id: `ranking:${projectId}`,
    ...(media && { exportId: media.id }),
    ...(shortId && { shortId }),
    record: { tool: 'ranking', id },
    title,
    headline: title,
    start: 0,
    end: subtitleCues.at(-1)?.end ?? 0,
    subtitleCues,
  };
}

/** The video of a row. A larger copy of the site's original has a longer id. */
const videoOf = ({ sourceId }: RankingRow) => sourceId.replace(/:quality:.*/, '');

/** Whether two rankings are takes of the same countdown: they share more than half of the scenes of the shorter one. */
export function isSameCountdown(one: RankingProject, other: RankingProject): boolean {
  const [shorter = [], longer = []] = [playingRows(one), playingRows(other)].sort((a, b) => a.length - b.length);
  const isIn = (scene: RankingRow) => longer.some(row => videoOf(row) === videoOf(scene) && isSameShort(row, scene));
  return shorter.filter(isIn).length > shorter.length / 2;
}

/** The id of the output's saved video, as text; nothing for one that isn't saved or can't be reopened. */
export function savedMediaId({ media, projectId, snapshot }: RankingOutput): string | undefined {
  const isWhole = media?.kind === 'export' && media.id && projectId && Array.isArray(snapshot?.rows);
  return isWhole ? String(media.id) : undefined;
}

/** The output behind a saved video. Only the id tells: two files may share a name. */
export function rankingExportTarget(
  { id }: { id?: string | number },
  outputs: readonly RankingOutput[] = [],
): RankingOutput | undefined {
  return id ? outputs.find(output => savedMediaId(output) === String(id)) : undefined;
}

/** The draft to open for a saved video: the one that made it while that is unchanged, else a new one as it was recorded. */
export function rankingDraftForExport(
  output: RankingOutput,
  current?: RankingProject,
  { fresh = false } = {},
): RankingProject {
  if (current && !fresh && isUnchangedSince(output, current)) return structuredClone(current);
  const { parentExportId: _, ...draft } = derivedDraft(output.snapshot, output.projectId);
  // What is begun anew is another ranking, and none of the work on this video.
  return { ...draft, ...(output.media && !fresh && { parentExportId: String(output.media.id) }) };
}

const isUnchangedSince = (output: RankingOutput, draft: RankingProject) =>
  draft.id === output.projectId && draft.outputId === output.id && isMadeOf(output, draft);

/** What the records of a draft keep beside its work: a step back and forth changes it, and no video shows it. */
const BOOKKEEPING = new Set([
  ...['revision', 'createdAt', 'updatedAt', 'outputId', 'activeRank', 'given', 'corrections'],
  '_globalHeadlineEdited',
]);

/** Whether the video is that of its draft as it is now. Undo brings the work back, but never an earlier revision. */
export const isMadeOf = ({ revision, snapshot }: RankingOutput, draft: RankingProject): boolean =>
  revision === draft.revision || isSameWork(snapshot, draft);

function isSameWork(one: unknown, other: unknown): boolean {
  if (!isObject(one) || !isObject(other)) return Object.is(one, other);
  const [made, now] = [asShown(one), asShown(other)];
  const keys = new Set([...Object.keys(made), ...Object.keys(now)]);
  return [...keys].every(key => BOOKKEEPING.has(key) || isSameWork(made[key], now[key]));
}

/** A work without the translation that it has and doesn't show, as after a look at another language. */
const asShown = (work: Record<string, unknown>): Record<string, unknown> =>
  work.outputLanguage === 'original' ? { ...work, outputLanguage: undefined, displayTranslation: undefined } : work;

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/**
 * The draft in which the work on a saved video goes on: one that was reopened from it and edited since, the one that made
 * it while that is unchanged, or a copy that an earlier look has left. `drafts` are all, the newest first.
 */
export function draftBehindOutput(output: RankingOutput, drafts: readonly RankingProject[]): RankingProject {
  const own = drafts.find(({ id }) => id === output.projectId);
  const mediaId = savedMediaId(output);
  const reopened = drafts.filter(draft => draft.parentExportId === mediaId && !hasVideo(draft, drafts));
  const edited = reopened.find(({ revision }) => revision > 0);
  if (edited && (!own || edited.updatedAt >= own.updatedAt)) return edited;
  const isOwnWork = own !== undefined && isUnchangedSince(output, own);
  return (!isOwnWork && (edited ?? reopened[0])) || rankingDraftForExport(output, own);
}

/** Whether a video was made of the draft, also by way of a fit or a review, which go on in drafts of their own. */
function hasVideo({ id, outputId }: RankingProject, drafts: readonly RankingProject[]): boolean {
  const goesOn = ({ parentProjectId, autoFit, endingReview }: RankingProject) =>
    parentProjectId === id && (autoFit ?? endingReview) !== undefined;
  return outputId !== undefined || drafts.some(draft => goesOn(draft) && hasVideo(draft, drafts));
}
