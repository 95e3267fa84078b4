import { displayTextProject } from '../../language/display-projection';
import type { RankingUploadProject } from '../../model/saved-ranking';
import { rankCardSettings } from './cards-data';
import { derivedDraft, type RankingOutput, type RankingProject } from './project-data';
import { rankingTimeline } from './timeline-data';

// Where a finished ranking meets the saved videos and the upload step.

/** The finished video where a project is expected, in its display language. */
export function rankingOutputProject({ projectId, snapshot, media }: RankingOutput): RankingUploadProject {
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
    title,
    headline: title,
    start: 0,
    end: subtitleCues.at(-1)?.end ?? 0,
    subtitleCues,
  };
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
  { id, projectId, revision, snapshot, media }: RankingOutput,
  current?: RankingProject,
  { fresh = false } = {},
): RankingProject {
  const isUnchanged = current?.id === projectId && current.revision === revision && current.outputId === id;
  if (isUnchanged && !fresh) return structuredClone(current);
  return { ...derivedDraft(snapshot, projectId), ...(media && { parentExportId: String(media.id) }) };
}
