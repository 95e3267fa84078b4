import type { BlurBox } from '../../model/blur-box';
import type { Project } from '../../model/project';
import type { TimeSpan } from '../../model/ranges';
import type { RankingRowSource, SavedRanking } from '../../model/saved-ranking';
import type { BgmSettings } from '../../model/sound';
import type { SourceLanguage, SubtitleCue, TranscriptEngine, TranscriptSegment } from '../../model/transcript';
import type { DisplayTranslation, OutputLanguage, TopicTranslation, TranslationTarget } from '../../model/translation';
import { LONGEST_SECONDS } from '../../timeline/times';
import type { RankCardSettings } from './cards-data';

// Times are seconds of a row's source, `…At` are milliseconds since the epoch. Operations answer a changed copy.

/** What is done about text that is burned into a source, in the video-centred layout. */
interface TextTreatment {
  textMask?: 'none' | 'blur-crop' | 'blur' | 'crop';
  /** The band that is taken off the top, as a fraction of the picture's height. */
  cropTop?: number;
  /** The band that is taken off the bottom, as a fraction of the picture's height. */
  cropBottom?: number;
}

/** The edit of one row's scene. It counts only while its source is the row's (`hasOwnScene`). */
export type SceneEdit = Project & { sourceId?: string };

export interface RankingSpeechCache {
  /** The row's `rankingSpeechKey` when recognition ran. */
  key: string;
  language: SourceLanguage;
  engine: TranscriptEngine;
  /** What was recognised, sound labels included. */
  segments: TranscriptSegment[];
  complete: boolean;
  /** The second at which a later run resumes. */
  processedUntil: number;
  /** What was listened to, once an edited scene has become longer; before that the range of the key, as far as it went. */
  heard?: TimeSpan[];
}

/** One rank. Its `rank` is always its position in the project's list plus one. */
export interface RankingRow extends RankingRowSource, TextTreatment {
  id: string;
  /** The scene's title. */
  label: string;
  /** The scene's lower line, unless the ranking shows speech. */
  note: string;
  /** Seconds of the chosen video as the catalog knows them; 0 when it doesn't. */
  catalogDuration?: number;
  sourceWidth?: number;
  sourceHeight?: number;
  /** The label that the first AI copy replaced. */
  originalLabel?: string;
  /** The note that the first AI copy found. */
  originalNote?: string;
  /** The texts that the studio itself has given the row: read them through `givenTexts`. */
  given?: {
    label?: string;
    note?: string;
    /** The label names a file, and not the video that the row links to. Drafts that don't say so get a guess. */
    ofFile?: boolean;
  };
  /** Where the lower line came from. */
  captionOrigin?: 'ai-description' | 'manual-description' | 'manual-editor' | 'phone-speech' | 'speech-unrecognized';
  spokenCues?: SubtitleCue[];
  /** Recognition of the range has finished and found no speech. */
  speechEmpty?: boolean;
  speechCache?: RankingSpeechCache;
  sceneEdit?: SceneEdit;

  // Copies from the scene edit: read them through `rowPicture`.
  blurBoxes?: BlurBox[];
  autoBlurDisabled?: boolean;
  videoScale?: number;
  fit?: Project['fit'];
}

/** What the creator decided about the ending of every scene, in the draft that came of it. */
export interface EndingReview {
  version: 1;
  method: 'manual-story-action-review';
  reviewedAt: number;
  parentProjectId: string;
  /** The kept scenes, each with its `rankingEndingKey`. */
  accepted: { rowId: string; key: string; originalRank: number }[];
  excluded: { row: RankingRow; reason: string }[];
}

/** A countdown of scenes from several videos. */
export interface RankingProject extends TextTreatment {
  id: string;
  title: string;
  subtitle: string;
  /** How many ranks are active. Rows beyond are hidden candidates. */
  count: number;
  /** Seconds that the video may last, cards included. */
  budget: number;
  order: 'countdown' | 'ascending' | 'custom';
  /** The id of an entry of `RANKING_THEMES`. */
  theme: string;
  /** "shorts" is the video-centred layout, "card" the one with titles and rank tabs. */
  sceneLayout: 'shorts' | 'card';
  fit: Project['fit'];
  /** The sources' own sound plays. */
  sound: boolean;
  /** The card settings that were chosen: read them through `rankCardSettings`. */
  rankCards?: Partial<RankCardSettings>;
  /** The revision rises with every saved edit. */
  revision: number;
  createdAt: number;
  updatedAt: number;
  rows: RankingRow[];
  /** Row ids in the custom play order. */
  sequence: string[];

  /** The rank that is selected in the studio. */
  activeRank?: number;
  /** The latest video made from this draft. */
  outputId?: string;
  parentProjectId?: string;
  /** The saved video that this draft was reopened from. */
  parentExportId?: string;

  /** Every scene is a whole source of at most 30 seconds. */
  shortSourcesOnly?: boolean;
  /** Only false stops the fit before production. */
  autoFitEnabled?: boolean;
  /** The fit that made this draft. */
  autoFit?: { applied: boolean; candidateCount: number; minimum: number; total: number; excluded: number };
  fitMinSeconds?: number;
  /** Each scene's sound fades in and out. */
  transitionFade?: boolean;
  endingReview?: EndingReview;

  bgm?: BgmSettings;
  videoScale?: number;
  blurBoxes?: BlurBox[];
  outputLanguage?: OutputLanguage;
  displayTranslation?: DisplayTranslation;
  /** With "speech" the lower line is what is said, else the row's note. */
  rankingCaptionMode?: string;
  /** The language spoken in the sources; English when absent. */
  speechLanguage?: SourceLanguage;
  /** Only false stops the AI titles and descriptions. */
  aiSceneCopy?: boolean;
  /** The mark of applied AI copy, with the `rankingCopyKey` that it was written for. */
  sceneCopy?: { version: 1; sourceKey: string; language: TranslationTarget; kind: 'metadata-description' };

  /** The topic that filled this draft, as it was typed. */
  autoTopic?: string;
  /** The topic as it was searched. */
  autoSearchTopic?: string;
  autoSearchLanguage?: OutputLanguage;
  autoTopicTranslation?: TopicTranslation;
}

/** A recorded ranking. Only its receipt (`exportRequestId`, `saved`, `media`, `savedMessage`) changes later. */
export interface RankingOutput extends SavedRanking {
  id: string;
  /** The draft's revision when recording started. */
  revision: number;
  /** The file's name. */
  name: string;
  createdAt: number;
  blob: Blob;
  /** The planned seconds of the video. */
  duration: number;
  /** The last frame, as a JPEG data address. */
  poster: string;
  snapshot: RankingProject;
  /** Identifies the save: one that is tried again with the same id writes no second file. */
  exportRequestId?: string;
  saved?: boolean;
  /** What the creator was told about the save. */
  savedMessage?: string;
  /** The id that the takes of one countdown share. Those of the draft's first one have none. */
  shortId?: string;
}

export const RANKING_THEMES = Object.freeze([
  { id: 'lime', name: '라임 스튜디오', accent: '#d9ff67', background: '#111713', surface: '#202a22', ink: '#f6f8f1' },
  { id: 'paper', name: '화이트 매거진', accent: '#586335', background: '#f6f2e8', surface: '#e8e3d7', ink: '#20251b' },
  { id: 'night', name: '퍼플 나이트', accent: '#c3a5ff', background: '#171323', surface: '#292039', ink: '#faf6ff' },
] as const);

export type RankingTheme = (typeof RANKING_THEMES)[number];

/** The first theme stands in for an unknown one. */
export function rankingTheme(id: string | undefined): RankingTheme {
  return RANKING_THEMES.find(theme => theme.id === id) ?? RANKING_THEMES[0];
}

/** The longest line of a ranking's title. */
export const LONGEST_TITLE = 60;

/** The longest title of a scene that the studio writes or takes. */
export const LONGEST_LABEL = 48;

const NO_VIDEO = { label: '', note: '', sourceId: '', sourceName: '', duration: 0, start: 0, end: 0 };

function emptyRankingRow(rank: number): RankingRow {
  return { id: crypto.randomUUID(), rank, ...NO_VIDEO };
}

/** The rows ranked by their position, followed by empty ones up to `length`. */
export function paddedRows(rows: readonly RankingRow[], length = 10): RankingRow[] {
  return Array.from({ length: Math.max(length, rows.length) }, (_, index) => {
    const row = rows[index];
    return row ? { ...row, rank: index + 1 } : emptyRankingRow(index + 1);
  });
}

/** A copy of the row for another draft, with an id of its own. */
export function copiedRow(row: RankingRow): RankingRow {
  return { ...structuredClone(row), id: crypto.randomUUID() };
}

export function newRanking(): RankingProject {
  const now = Date.now();
  return {
    id: crypto.randomUUID(),
    title: '끝까지 보고 고른',
    subtitle: '나만의 베스트',
    count: 5,
    budget: LONGEST_SECONDS,
    order: 'countdown',
    theme: 'lime',
    sceneLayout: 'shorts',
    fit: 'cover',
    sound: true,
    rankCards: { enabled: true, placement: 'before', clockLayout: 'around' },
    revision: 0,
    createdAt: now,
    updatedAt: now,
    rows: paddedRows([]),
    sequence: [],
  };
}

/** A copy of `content` as a new draft that comes from another one and has no video yet. */
export function derivedDraft(content: RankingProject, parentProjectId = content.id): RankingProject {
  const { outputId: _, ...draft } = structuredClone(content);
  const now = Date.now();
  return { ...draft, id: crypto.randomUUID(), createdAt: now, updatedAt: now, revision: 0, parentProjectId };
}

/** The active rows, by rank. */
export function rankingRows({ rows, count }: RankingProject): RankingRow[] {
  return rows.filter(({ rank }) => rank <= count);
}

/** Whether a video is chosen for the row: a file, or a link that waits for its original. */
export function isRowSelected({ sourceId, youtubeUrl }: RankingRow): boolean {
  return Boolean(sourceId || youtubeUrl?.trim());
}

/** The active rows for which a video is chosen, by rank. */
export function selectedRankingRows(project: RankingProject): RankingRow[] {
  return rankingRows(project).filter(isRowSelected);
}

/** The active rows with a file, by rank: only these are in the video. */
export function playingRows(project: RankingProject): RankingRow[] {
  return rankingRows(project).filter(({ sourceId }) => sourceId);
}

/** The rows that a fit chooses from, by rank: those that an earlier fit hid take part again. */
export function rankingCandidates({ rows, count, autoFit }: RankingProject): RankingRow[] {
  const last = Math.max(count, autoFit?.candidateCount ?? 0);
  return rows.filter(row => row.rank <= last && isRowSelected(row));
}

/** One more rank: the first hidden candidate, or an empty row when there is none. */
export function rankingAddRow(project: RankingProject): RankingProject {
  const copy = structuredClone(project);
  const count = (copy.count || 0) + 1;
  return { ...copy, count, rows: paddedRows(copy.rows, count) };
}

/** Drops the rank for good, or the last one when there is no such rank. The only rank stays. */
export function rankingRemoveRow(project: RankingProject, rank: number | string): RankingProject {
  const copy = structuredClone(project);
  if ((copy.count || 1) <= 1) return copy;
  const active = rankingRows(copy);
  const removed = active.find(row => row.rank === Number(rank)) ?? active.at(-1);
  const rows = copy.rows.filter(row => row !== removed);
  const sequence = copy.sequence.filter(id => rows.some(row => row.id === id));
  return { ...copy, count: active.length - 1, rows: paddedRows(rows, 0), sequence };
}

/** Clears the video that is chosen for an active rank. */
export function cancelRankingSelection(project: RankingProject, rank: number | string): RankingProject {
  const copy = structuredClone(project);
  const row = selectedRankingRows(copy).find(selected => selected.rank === Number(rank));
  if (!row) return copy;
  Object.assign(row, NO_VIDEO, { youtubeUrl: '' });
  delete row.sourceWidth;
  delete row.sourceHeight;
  return copy;
}
