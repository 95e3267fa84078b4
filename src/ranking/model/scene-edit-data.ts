import { hasActiveBgm, normalizeBgm } from '../../audio/music/bgm-data';
import { displayTextProject } from '../../language/display-projection';
import { hasOwnScene } from '../../language/display-texts';
import { onlyCorrections } from '../../language/display-translation';
import type { Project } from '../../model/project';
import type { KeptSegment } from '../../model/ranges';
import type { SubtitleCue } from '../../model/transcript';
import type { DisplayProjection } from '../../model/translation';
import { isRecord } from '../../shared/text';
import { isHeard, linesHeard, withOlderLines } from '../../timeline/kept-time';
import { clamp, HAIR, LONGEST_SECONDS, thousandth } from '../../timeline/times';
import { givenTexts, isOwnLabel } from './copy-data';
import type { RankingProject, RankingRow, SceneEdit } from './project-data';
import { isSpeechOfOtherSource, rankingSpeechLanguage } from './speech-data';

// A row's scene goes through the editor as a project of its own, and comes back into the row.

/** The template with which a scene's edit begins. The video-centred layout stands in its place. */
export const FIRST_STYLE = 'layout-pop';

/** The row's scene edit, while it counts. */
export const ownScene = (row: RankingRow): SceneEdit | undefined => (hasOwnScene(row) ? row.sceneEdit : undefined);

type RowPicture = Pick<RankingRow, 'blurBoxes' | 'autoBlurDisabled' | 'videoScale' | 'fit'>;

/** The picture settings that the row has. Those left by the edit of another source don't count. */
export function rowPicture(row: RankingRow): RowPicture {
  if (row.sceneEdit && !hasOwnScene(row)) return {};
  const { blurBoxes, autoBlurDisabled, videoScale, fit } = row;
  const settings = Object.entries({ blurBoxes, autoBlurDisabled, videoScale, fit });
  return Object.fromEntries(settings.filter(([, value]) => value !== undefined));
}

/** The ranking and one of its rows in the display language. */
export function shownRow(
  project: RankingProject,
  row: RankingRow,
): { project: RankingProject & DisplayProjection; row: RankingRow } {
  const shown = displayTextProject(project);
  return { project: shown, row: shown.rows.find(({ id }) => id === row.id) ?? row };
}

/** The project that the editor opens for a row. It has the row's range, and the ranking's music or none. */
export function rankingSceneProject(project: RankingProject, row: RankingRow): SceneEdit {
  const edit = ownScene(row);
  const scene = edit ? { ...edit, ...rowPicture(row) } : newScene(project, row);
  const opened: SceneEdit = structuredClone({ ...scene, start: row.start, end: row.end });
  setOrRemove(opened, 'bgm', project.bgm);
  return opened;
}

function newScene(project: RankingProject, row: RankingRow): SceneEdit {
  const { label, note, spokenCues = [] } = shownRow(project, row).row;
  // A scene edit is never recognised again: it would keep the lines of another video for good.
  const isOwnSpeech = !isSpeechOfOtherSource(row);
  const cues = project.rankingCaptionMode === 'speech' && isOwnSpeech ? spokenCues : [];
  const title = label || row.sourceName;
  const { fit, videoScale } = rowPicture(row);
  return {
    id: `ranking-scene:${project.id}:${row.id}`,
    kind: 'file',
    sourceId: row.sourceId,
    createdAt: project.createdAt,
    updatedAt: project.updatedAt,
    title,
    headline: title,
    // Playing a recommended part would give the scene the title of that part instead.
    ...(isOwnLabel(row) && { _globalHeadlineEdited: true }),
    caption: cues.length ? '' : (note ?? ''),
    autoSubtitles: cues.length > 0,
    subtitleCues: cues,
    // A copy of its own: the editor corrects the one list and keeps the other.
    asrSubtitleCues: isOwnSpeech ? structuredClone(row.spokenCues ?? []) : [],
    aiLanguage: rankingSpeechLanguage(project),
    subtitleLanguage: 'original',
    captionEmphasis: 'off',
    style: FIRST_STYLE,
    ratio: '9:16',
    fit: fit ?? project.fit ?? 'contain',
    videoScale: videoScale ?? 1,
    start: row.start,
    end: row.end,
    duration: row.duration,
    channelName: '',
    outputLanguage: 'original',
  };
}

const NO_EDIT = new Set(['poster', 'createdAt', 'updatedAt', 'duration']);

/** A key that is the same for two scenes that the creator didn't make differ. */
export function sceneEditKey(edit: Project): string {
  return JSON.stringify(edit, (_, value: unknown) => {
    if (typeof value === 'number') return thousandth(value);
    if (!isRecord(value)) return value;
    const keys = Object.keys(value).filter(key => !NO_EDIT.has(key));
    return Object.fromEntries(keys.sort().map(key => [key, value[key]]));
  });
}

/** What the row plays of its source, in the order of its edit; nothing for a row without a range. */
export function rankingSceneCuts(row: RankingRow): KeptSegment[] {
  const cuts = ownScene(row)?.cuts;
  return (cuts?.length ? cuts : [row])
    .map(({ start, end }) => ({ start: Math.max(row.start, Number(start)), end: Math.min(row.end, Number(end)) }))
    .filter(({ start, end }) => end > start);
}

/**
 * Fits the row's edit to a range that was typed. Cuts are dropped when it reaches beyond them, or lies between two: they
 * would leave nothing of what was asked for. What plays again gets its subtitles back. Tells whether the edit changed.
 */
export function dropOutgrownCuts(row: RankingRow, bound: 'start' | 'end'): boolean {
  const scene = ownScene(row);
  if (!scene || !(row.end > row.start)) return false;
  const { cuts = [], subtitleCues = [] } = scene;
  const isBeyond = cuts.every(cut => (bound === 'start' ? row.start < cut.start : row.end > cut.end));
  if (!isBeyond && rankingSceneCuts(row).length) return false;
  // Also while subtitles are turned off: they can be turned on again.
  const back = scene.autoSubtitles || subtitleCues.length ? linesBack(row, scene, bound) : [];
  if (!cuts.length && !back.length) return false;
  if (back.length) scene.subtitleCues = [...subtitleCues, ...back].sort((a, b) => a.start - b.start);
  if (cuts.length) for (const key of ['cuts', 'autoSilence', 'silenceAnalysis'] as const) delete scene[key];
  return true;
}

/**
 * The subtitles of what the row plays and its edit didn't: as the creator had made them last, else as they were
 * recognised. What the edit played without a subtitle lacks it on purpose.
 */
function linesBack(row: RankingRow, scene: SceneEdit, bound: 'start' | 'end'): SubtitleCue[] {
  const { subtitleCues = [], asrSubtitleCues, trimHistory, cuts } = scene;
  // Where the typed bound was, only the subtitles tell. The other one is where it was.
  const outermost = bound === 'start' ? subtitleCues[0] : subtitleCues.at(-1);
  const subtitled = outermost ? [{ start: row.start, end: row.end, [bound]: outermost[bound] }] : [];
  const played = [...(cuts?.length ? cuts : subtitled), ...subtitleCues];
  const steps = trimHistory?.past.map(step => step.subtitleCues) ?? [];
  const known = [asrSubtitleCues, ...steps].reduceRight<SubtitleCue[]>(withOlderLines, []);
  return structuredClone(linesHeard(known, [row]).filter(line => !isHeard(line, played)));
}

/** What names the scene that the editor was opened on. */
interface SceneIdentity {
  projectId: string;
  rowId: string;
  sourceId: string;
}

/** A copy of the ranking with the edit in its row. Fails with a sentence when the edit doesn't fit the row. */
export function applyRankingSceneEdit(
  project: RankingProject,
  { projectId, rowId, sourceId }: SceneIdentity,
  edited: SceneEdit,
): RankingProject {
  const next = structuredClone(project);
  const row = next.rows.find(({ id }) => id === rowId);
  if (project.id !== projectId || !row || row.sourceId !== sourceId || edited.sourceId !== sourceId) {
    throw new Error('편집 중 연결 원본이 바뀌었어요. 해당 순위에서 다시 열어주세요.');
  }
  if (!hasUsableRange(edited, row)) throw new Error('사용할 구간을 확인해주세요.');
  const before = shownTexts(ownScene(row) ?? newScene(next, row));

  const { poster: _, ...edit } = structuredClone(edited);
  // The editor rounds times to thousandths, and speech and review are keyed by the exact ones.
  for (const bound of ['start', 'end'] as const) {
    if (Math.abs(edit[bound] - row[bound]) <= 0.00051) edit[bound] = row[bound];
  }
  edit.ratio = '9:16';
  const zoom = Number(edit.videoScale);
  const videoScale = Number.isFinite(zoom) && zoom > 0 ? Math.round(100 * clamp(zoom, 0.5, 3)) / 100 : undefined;
  const bgm = hasActiveBgm(edit) ? normalizeBgm(edit.bgm) : undefined;
  setOrRemove(edit, 'videoScale', videoScale);
  setOrRemove(row, 'videoScale', videoScale);
  setOrRemove(edit, 'bgm', bgm);
  setOrRemove(next, 'bgm', bgm);
  setOrRemove(row, 'blurBoxes', edit.blurBoxes);
  setOrRemove(row, 'autoBlurDisabled', edit.autoBlurDisabled);
  if (edit.fit) row.fit = edit.fit;
  Object.assign(row, { sceneEdit: edit, start: edit.start, end: edit.end });
  if (!hasUsableCuts(row)) throw new Error('무음 제외 구간을 확인해주세요.');

  const texts = shownTexts(edit);
  if (texts.label !== before.label || texts.note !== before.note) {
    Object.assign(row, { given: givenTexts(row) }, texts);
    next.displayTranslation = onlyCorrections(next.displayTranslation);
  }
  row.captionOrigin = 'manual-editor';
  return { ...next, autoFitEnabled: false, aiSceneCopy: false };
}

function hasUsableRange({ start, end, manualRangesEmpty }: Project, { duration }: RankingRow): boolean {
  const isInside = start >= 0 && start < end && end <= duration + 0.001;
  return !manualRangesEmpty && isInside && end - start <= LONGEST_SECONDS + HAIR;
}

function hasUsableCuts(row: RankingRow): boolean {
  const cuts = rankingSceneCuts(row);
  return cuts.length > 0 && cuts.every(({ start }, index) => start >= (cuts[index - 1]?.end ?? 0));
}

function shownTexts(scene: Project): Pick<RankingRow, 'label' | 'note'> {
  const { headline, title, caption } = displayTextProject(scene);
  return { label: headline || title, note: caption || '' };
}

function setOrRemove<Owner, Key extends keyof Owner>(owner: Owner, key: Key, value: Owner[Key] | undefined): void {
  if (value === undefined) delete owner[key];
  else owner[key] = structuredClone(value);
}
