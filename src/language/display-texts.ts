import type { Project } from '../model/project';
import type { TimeSpan } from '../model/ranges';
import { captionPreset } from '../model/templates';
import type { SubtitleCue } from '../model/transcript';
import type { CueMode, DisplayTranslation, OutputLanguage } from '../model/translation';
import { parseJson } from '../shared/settings';
import { cuePath, sentenceLimits, type TranslationCueGroup, translationCueGroups } from './translation-cues';

/** What translation reads and writes of a ranking; the record itself belongs to its room. */
export interface RankingTexts {
  title: string;
  subtitle: string;
  /** How many ranks are shown; rows of a higher one aren't. */
  count: number;
  rows: RankingRowTexts[];
  rankCards?: { label?: string };
  /** What the lower line of a row shows: with "speech" its spoken cues, else its note. */
  rankingCaptionMode?: string;
  outputLanguage?: OutputLanguage;
  displayTranslation?: DisplayTranslation;
}

interface RankingRowTexts {
  rank: number;
  label: string;
  note: string;
  sourceId: string;
  spokenCues?: SubtitleCue[];
  /**
   * The edit of the row's scene. It counts while it is made for the row's source, and then has a translation of its
   * own.
   */
  sceneEdit?: Project & { sourceId?: string };
}

/** A project, a batch clip or a scene edit; or a ranking. */
export type Translatable = Project | RankingTexts;

export function isRanking(project: Translatable): project is RankingTexts {
  return 'rows' in project && Array.isArray(project.rows);
}

export function hasOwnScene({ sceneEdit, sourceId }: RankingRowTexts): boolean {
  return Boolean(sceneEdit && sceneEdit.sourceId === sourceId);
}

export interface DisplayTextEntry {
  /** Where the text stands in the project, such as "subtitleCues.3.text". */
  path: string;
  /** The Korean name under which the creator sees the text. */
  label: string;
  text: string;
  /** When the text begins to show; one without a time lasts from 0 to 1. */
  start: number;
  end: number;
}

/**
 * The translatable texts. An empty headline counts as the sample of its template. Subtitles are joined into sentences
 * as `cueMode` says, else as the stored translation did; with `groupCues` false every cue is an entry.
 */
export function displayTextEntries(
  project: Translatable,
  { groupCues = true, cueMode }: { groupCues?: boolean; cueMode?: CueMode } = {},
): DisplayTextEntry[] {
  const mode = groupCues ? (cueMode ?? project.displayTranslation?.cueMode) : undefined;
  const entries = isRanking(project) ? rankingEntries(project) : shortEntries(project, mode);
  return entries.filter(({ text }) => text.trim());
}

/** A key that changes with every translatable text and time. */
export function displayTranslationKey(project: Translatable): string {
  const entries = displayTextEntries(project, { groupCues: false });
  return JSON.stringify(entries.map(({ path, text, start, end }) => [path, text, start, end]));
}

/** The paths and texts that a key was made of. */
export function translatedSources(key: string): { path: string; text: string }[] {
  const entries = parseJson(key);
  if (!Array.isArray(entries)) return [];
  return entries.map(entry => ({ path: String(entry?.[0]), text: String(entry?.[1]) }));
}

function entry(path: string, label: string, text: string | undefined, { start, end } = { start: 0, end: 1 }) {
  return { path, label, text: text ?? '', start, end };
}

const seconds = ({ start, end }: TimeSpan): string => `${start.toFixed(1)}–${end.toFixed(1)}초`;

function rankingEntries({ title, subtitle, count, rows, rankCards, rankingCaptionMode }: RankingTexts) {
  return [
    entry('title', '첫째 줄', title),
    entry('subtitle', '둘째 줄', subtitle),
    entry('rankCards.label', '랭킹 문구', rankCards?.label || 'Ranking'),
    ...rows.flatMap((row, index) => {
      if (row.rank > count) return [];
      const label = entry(`rows.${index}.label`, `${row.rank}위 제목`, row.label);
      if (hasOwnScene(row)) return [label];
      if (rankingCaptionMode !== 'speech') return [label, entry(`rows.${index}.note`, `${row.rank}위 자막`, row.note)];
      const cues = (row.spokenCues ?? []).map((cue, position) =>
        entry(`rows.${index}.spokenCues.${position}.text`, `${row.rank}위 ${seconds(cue)} 대사`, cue.text, cue),
      );
      return [label, ...cues];
    }),
  ];
}

function shortEntries(project: Project, mode: CueMode | undefined): DisplayTextEntry[] {
  const { title, headline, style, caption, reinterpretationNote, showReinterpretation } = project;
  return [
    entry('title', '영상 제목', title),
    entry('headline', '상단 제목', headline || (style && captionPreset(style).headline)),
    ...(hasTimedSubtitles(project) ? subtitleEntries(project, mode) : [entry('caption', '자막', caption)]),
    ...(showReinterpretation === false
      ? []
      : [entry('reinterpretationNote', '하단 재추천 코멘트', reinterpretationNote)]),
    ...segmentEntries(project),
  ];
}

/**
 * What a short shows beneath its picture: its timed lines, a typed caption in their place, or nothing. The file is drawn
 * by this, so whatever previews it or tells of it asks here.
 */
export function shownText(project: Partial<Project>): 'lines' | 'caption' | undefined {
  if (project.hideSubtitles) return undefined;
  if (hasTimedSubtitles(project)) return 'lines';
  return project.caption?.trim() ? 'caption' : undefined;
}

/** Whether a short has subtitles that can be shown again: hidden ones, or lines that are off with no caption instead. */
export const canShowSubtitles = (project: Project): boolean =>
  !shownText(project) && Boolean(project.hideSubtitles || project.subtitleCues?.length);

/** Whether the text of a short is timed lines. Hidden ones count: they are translated and spoken all the same. */
export function hasTimedSubtitles({ autoSubtitles, subtitleCues }: Partial<Project>): boolean {
  return Boolean(autoSubtitles && subtitleCues?.length);
}

/**
 * What a typed caption changes in a short: it takes the place of the timed lines. Once it is emptied, what stood there
 * before it comes back.
 */
export function typedCaption(
  project: Project,
  caption: string,
): Pick<Project, 'caption' | 'autoSubtitles' | 'hideSubtitles' | 'captionReplaced'> {
  const { autoSubtitles, hideSubtitles, subtitleCues } = project;
  const stands = !hasTimedSubtitles(project) && Boolean(project.caption?.trim());
  // A short without lines has had nothing to turn off.
  const before = { autoSubtitles: subtitleCues?.length ? Boolean(autoSubtitles) : undefined, hideSubtitles };
  const captionReplaced = stands ? project.captionReplaced : before;
  if (caption.trim()) return { caption, autoSubtitles: false, hideSubtitles, captionReplaced };
  return {
    caption,
    autoSubtitles: captionReplaced?.autoSubtitles ?? Boolean(subtitleCues?.length),
    hideSubtitles: hideSubtitles || captionReplaced?.hideSubtitles,
    captionReplaced: undefined,
  };
}

/** What turning the timed lines on or off changes in a short. Lines that are off don't come back with an emptied caption. */
export const turnedLines = (autoSubtitles: boolean): Pick<Project, 'autoSubtitles' | 'captionReplaced'> => ({
  autoSubtitles,
  captionReplaced: autoSubtitles ? undefined : { autoSubtitles },
});

function subtitleEntries(project: Project, mode: CueMode | undefined): DisplayTextEntry[] {
  if (mode) {
    return sentencesOf(project, mode).map(group =>
      entry(cuePath(group.first), `${seconds(group)} 문장 자막`, group.text, group),
    );
  }
  const range = rangeOf(project);
  return (project.subtitleCues ?? []).flatMap((cue, index) =>
    cue.end > range.start && cue.start < range.end
      ? [entry(cuePath(index), `${seconds(cue)} 자막`, cue.text, cue)]
      : [],
  );
}

/** The sentences of the subtitles inside the project's range. */
export function sentencesOf(project: Project, mode: CueMode): TranslationCueGroup[] {
  const { subtitleCues = [], cuts } = project;
  return translationCueGroups(subtitleCues, { ...rangeOf(project), cuts, ...sentenceLimits[mode] });
}

/** The project's range; a bound that is no number doesn't limit it. */
function rangeOf({ start, end }: Project): TimeSpan {
  return { start: Number.isFinite(start) ? start : -Infinity, end: Number.isFinite(end) ? end : Infinity };
}

function segmentEntries({ segmentCopy = [], segmentCopyMode }: Project): DisplayTextEntry[] {
  if (segmentCopyMode === 'shared' || segmentCopy.length < 2) return [];
  return segmentCopy.flatMap((segment, index) => {
    const path = `segmentCopy.${index}`;
    const tag = segment.label || `추천 ${index + 1}`;
    const times = { start: Number(segment.start) || 0, end: Number(segment.end) || 1 };
    const headline = entry(`${path}.headline`, `${tag} 상단 제목`, segment.headline, times);
    if (segment.showReinterpretation === false) return [headline];
    const note = segment.reinterpretationNote;
    return [headline, entry(`${path}.reinterpretationNote`, `${tag} 하단 재추천 코멘트`, note, times)];
  });
}
