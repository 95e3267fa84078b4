import type { ClipRange, KeptSegment, SegmentCopyMode, TimeSpan } from '../model/ranges';
import type { MusicClimaxConfig, MusicSignals, Recommendation, RecommendKind } from '../model/recommendation';
import type { SubtitleCue } from '../model/transcript';
import type { SegmentLevelStyle } from '../render/frame/segment-levels';
import { keptSeconds, keptSpan, segmentsInside, totalSeconds } from '../timeline/kept-time';
import { joinCards, joinRanges, type ShortRange } from '../timeline/short-length';
import { fitsOneShort, holdsSpan, isSameSpan, overlapSeconds } from '../timeline/times';
import type { AudioTrimmerOptions, CollectedRange, PlaybackScope, PreviewState } from './trimmer-options';

/** Cards that can be ticked at once. */
export const MAX_SELECTED = 5;

export type Side = 'prev' | 'next';

/** The waveform of a stretch of the source. */
export interface Sound {
  peaks: Float32Array;
  view: TimeSpan;
}

/** The places of the widget that its modules fill or measure. */
export interface TrimmerParts {
  root: HTMLElement;
  head: HTMLElement;
  /** The element around the track; it scrolls sideways when the track is wider. */
  area: HTMLElement;
  track: HTMLElement;
  wave: HTMLCanvasElement;
  layer: HTMLElement;
  ruler: HTMLElement;
  status: HTMLElement;
  overview: HTMLElement;
  overviewWave: HTMLCanvasElement;
  overviewLayer: HTMLElement;
  panel: HTMLElement;
  recHead: HTMLElement;
  recCards: HTMLElement;
  recGenerate: HTMLElement;
  fields: HTMLElement;
  tools: HTMLElement;
}

/** All that the open trimmer knows. Its modules get it handed in, and what stands on the screen follows from it. */
export interface Trimmer {
  readonly options: AudioTrimmerOptions;
  readonly parts: TrimmerParts;
  /** Aborts when the widget is destroyed. */
  readonly signal: AbortSignal;
  /** Repaints everything. To be called after each change. `isTap`: no finger is moving anything. */
  update(options?: { isTap?: boolean }): void;
  /** What waits for the paint at the end of a batch of changes; absent outside of one. */
  waiting?: (() => void)[];

  range: TimeSpan;
  /** Kept segments as the caller knows them. While the range is being moved they can reach beyond it: see `currentCuts`. */
  cuts: KeptSegment[] | undefined;
  playhead: number;
  /** A step of undo is open: `onEditStart` was called, `onEditEnd` not yet. */
  isEditing: boolean;
  canUndo: boolean;
  canRedo: boolean;

  /** The stretch of the source that the track spans. */
  view: TimeSpan;
  hasPanned: boolean;
  /** Layout pixels of the area around the track. It is measured when it changes, since every measuring costs a layout. */
  areaWidth: number;
  /** The waveform is about to be drawn. */
  awaitsDrawing: boolean;
  sound: Sound | undefined;
  overview: Sound | undefined;
  overviewRequested: boolean;
  /** The read of the view that is under way, or was the last one. */
  read: AbortController | undefined;
  /** The message that stands over the waveform. */
  soundStatus: string;

  selections: CollectedRange[];
  activeSelection: number;
  playbackScope: PlaybackScope;
  preview: PreviewState | undefined;

  allCues: SubtitleCue[];
  /** The title of the source, which its cards' texts take into account. */
  readonly title?: string;
  recommendations: Recommendation[];
  selectedRecs: Set<number>;
  recStatus: string;
  recommendCount: number;
  recommendKind: RecommendKind;
  music: MusicClimaxConfig;
  musicSuggestion: MusicSignals | undefined;
  expandedRecSet: Set<number>;
  expandedCopySet: Set<number>;
  hideAllSubtitles: boolean;
  /** The card whose preview plays; −1 for none. */
  playingRecIndex: number;
  playingCueKey: string | undefined;
  /** Where the lines begin that were added to a card last. */
  extendPlayFrom: { rIdx: number; dir: Side; time: number } | undefined;

  combineCopyMode: SegmentCopyMode;
  combineBetweenClock: boolean;
  combineSegmentLevel: boolean;
  combineLevelStyle: SegmentLevelStyle;
  combineLevelCustom: string;
  combineReinterp: boolean;
}

/** The kept segments inside the range; nothing when all of it is kept. */
export function currentCuts({ cuts, range }: Trimmer): KeptSegment[] | undefined {
  const inside = segmentsInside(cuts, range);
  return inside.length ? inside : undefined;
}

export const currentClip = (t: Trimmer): ClipRange => ({ ...t.range, cuts: currentCuts(t) });

/** Seconds that a short of this clip lasts. */
export const secondsOf = ({ options }: Trimmer, clip: ShortRange): number =>
  options.secondsOf?.(clip) ?? keptSeconds(clip);

/** Seconds that a short of the current range lasts. */
export const currentSeconds = (t: Trimmer): number => (t.options.emptySelection ? 0 : secondsOf(t, currentClip(t)));

/** A collected range; the active one as it is being edited. */
export const selectionClip = (t: Trimmer, index: number): ClipRange | undefined =>
  index === t.activeSelection ? currentClip(t) : t.selections[index];

const selectionClips = (t: Trimmer) => t.selections.map((selection, index) => selectionClip(t, index) ?? selection);

/** Seconds that the collected ranges play, each by itself. */
export const separateSeconds = (t: Trimmer): number => totalSeconds(selectionClips(t));

/** Seconds that one short of all collected ranges lasts. */
export const joinedSeconds = (t: Trimmer): number => secondsOf(t, joinRanges(selectionClips(t)));

/** Seconds of what several clips become: one short where they fit into it, else several. */
const severalSeconds = (joined: number, separate: number) => (fitsOneShort(joined) ? joined : separate);

export const selectionsSeconds = (t: Trimmer): number => severalSeconds(joinedSeconds(t), separateSeconds(t));

export const cardsSeconds = (t: Trimmer, cards: readonly Recommendation[]): number =>
  severalSeconds(secondsOf(t, joinCards(cards)), totalSeconds(cards));

const isClipOf = (card: Recommendation, clip: TimeSpan) => isSameSpan(card, clip) || isSameSpan(keptSpan(card), clip);

export const isRecMatch = (t: Trimmer, card: Recommendation): boolean => isClipOf(card, t.range);

/** How the times of a clip tell its card: it has the card's span, else plays a part of it, else lies inside it. */
const signs: readonly ((card: Recommendation, clip: ClipRange) => boolean | undefined)[] = [
  isClipOf,
  (card, { cuts }) => cuts?.some(segment => overlapSeconds(segment, card) > 0),
  holdsSpan,
];

/** The card that a clip belongs to by its times. `known`: the one that it was made from, which it may have left since. */
export function cardOfClip(
  cards: readonly Recommendation[],
  clip: ClipRange,
  known?: Recommendation,
): Recommendation | undefined {
  if (known && cards.includes(known) && signs.some(isSign => isSign(known, clip))) return known;
  for (const isSign of signs) {
    const card = cards.find(other => isSign(other, clip));
    if (card) return card;
  }
  return undefined;
}

/** The card that the range belongs to. */
export const activeRec = (t: Trimmer): Recommendation | undefined => cardOfClip(t.recommendations, currentClip(t));

/** The span inside which cut-out time is counted: a card whose start or end was cut off has lost that too. */
export function cutBounds(t: Trimmer): TimeSpan {
  const card = activeRec(t);
  const { start, end } = card && holdsSpan(card, t.range) ? card : t.range;
  return { start, end };
}

/** The preview that runs was started from this card. */
export const isPlaying = (t: Trimmer, index: number): boolean =>
  Boolean(t.preview?.active) && t.playingRecIndex === index;

/** Numbers of the ticked cards that there are, in their order. */
export const selectedIndexes = (t: Trimmer): number[] =>
  [...t.selectedRecs].filter(index => t.recommendations[index]).sort((a, b) => a - b);

export const cardLabel = (card: Recommendation, index: number): string => card.label || `추천 ${index + 1}`;

/** Seconds with one decimal: "42.2". */
export const oneDecimal = (seconds: number): string => (Math.round(10 * seconds) / 10).toFixed(1);
