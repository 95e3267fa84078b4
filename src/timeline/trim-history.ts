import { MAX_SOURCE_SECONDS } from '../bridge/media-limits';
import type { ClipTexts, EditingFields, TimeSpan, TrimHistory, TrimSnapshot } from '../model/ranges';
import { isRecord } from '../shared/text';
import { keptSeconds } from './kept-time';
import { fitsOneShort, thousandth } from './times';

/** How many steps are kept for undo, and how many for redo. */
const MAX_STEPS = 50;

/** The trim state of a project, which has all the fields of a snapshot. */
export function trimSnapshot(project: TrimSnapshot): TrimSnapshot {
  const { start, end, autoSilence, silenceAnalysis, manualSelectionId, cuts, joinedAt, subtitleCues, texts } = project;
  return {
    start,
    end,
    ...(typeof autoSilence === 'boolean' && { autoSilence }),
    ...(silenceAnalysis && { silenceAnalysis: structuredClone(silenceAnalysis) }),
    ...(typeof manualSelectionId === 'string' && { manualSelectionId }),
    ...(cuts?.length && { cuts: structuredClone(cuts) }),
    ...(Array.isArray(joinedAt) && { joinedAt: [...joinedAt] }),
    ...(Array.isArray(subtitleCues) && { subtitleCues: structuredClone(subtitleCues) }),
    ...(isRecord(texts) && { texts: structuredClone(texts) }),
  };
}

/** The texts of a clip as undo keeps them. A commentary that was written by rule is left out: it is written anew. */
export function clipTexts(clip: EditingFields): ClipTexts {
  const { reinterpretationEdited = false } = clip;
  return structuredClone({
    headline: clip.headline ?? '',
    caption: clip.caption,
    autoSubtitles: clip.autoSubtitles ?? false,
    showReinterpretation: clip.showReinterpretation ?? true,
    reinterpretationNote: (reinterpretationEdited && clip.reinterpretationNote) || '',
    reinterpretationEdited,
    segmentCopy: clip.segmentCopy ?? [],
    segmentCopyMode: clip.segmentCopyMode ?? 'per-segment',
  });
}

/** The texts of `before` that differ in `after`; undefined when none does. */
export function replacedTexts(before: ClipTexts, after: ClipTexts): Partial<ClipTexts> | undefined {
  const replaced = textsWhere(before, field => JSON.stringify(before[field]) !== JSON.stringify(after[field]));
  return Object.keys(replaced).length ? replaced : undefined;
}

export function textsWhere(texts: ClipTexts, isWanted: (field: keyof ClipTexts) => boolean): Partial<ClipTexts> {
  return Object.fromEntries(Object.entries(texts).filter(([field]) => isWanted(field as keyof ClipTexts)));
}

/** A stored history without its broken steps. */
export function trimHistory(stored: unknown): TrimHistory {
  const steps = (list: unknown) => (Array.isArray(list) ? list.filter(isSnapshot) : []);
  const { past, future } = isRecord(stored) ? stored : {};
  return {
    past: steps(past).slice(-MAX_STEPS).map(trimSnapshot),
    future: steps(future).slice(0, MAX_STEPS).map(trimSnapshot),
  };
}

/** The history with one step more and nothing left to redo; the very same history when nothing changed. */
export function recordTrim(history: TrimHistory, before: TrimSnapshot, after: TrimSnapshot): TrimHistory {
  if (isSameTrim(before, after)) return history;
  return { past: [...history.past, trimSnapshot(before)].slice(-MAX_STEPS), future: [] };
}

/** Whether two states are the same to the thousandth of a second. */
export const isSameTrim = (a: TrimSnapshot, b: TrimSnapshot): boolean =>
  JSON.stringify(inThousandths(a)) === JSON.stringify(inThousandths(b));

interface TrimStep {
  /** The state that the step leads to, which the caller applies. */
  value: TrimSnapshot;
  history: TrimHistory;
}

/** Takes one step back; undefined when there is none to take. */
export function undoTrim({ past, future }: TrimHistory, current: TrimSnapshot): TrimStep | undefined {
  const value = past.at(-1);
  return value && { value, history: { past: past.slice(0, -1), future: [current, ...future].slice(0, MAX_STEPS) } };
}

export function redoTrim({ past, future }: TrimHistory, current: TrimSnapshot): TrimStep | undefined {
  const [value, ...rest] = future;
  return value && { value, history: { past: [...past, current].slice(-MAX_STEPS), future: rest } };
}

function inThousandths(state: TrimSnapshot): TrimSnapshot {
  const rounded = ({ start, end }: TimeSpan) => ({ start: thousandth(start), end: thousandth(end) });
  return trimSnapshot({ ...state, ...rounded(state), cuts: state.cuts?.map(rounded) });
}

function isSnapshot(value: unknown): value is TrimSnapshot {
  if (!isSpan(value) || value.start < 0 || value.end > MAX_SOURCE_SECONDS + 0.001) return false;
  const { start, end, cuts } = value as TimeSpan & { cuts?: unknown };
  if (cuts === undefined) return fitsOneShort(end - start);
  if (!Array.isArray(cuts) || cuts.length > 300) return false;
  const areInside = cuts.every(cut => isSpan(cut) && cut.start >= start - 0.001 && cut.end <= end + 0.001);
  return areInside && fitsOneShort(keptSeconds({ start, end, cuts }));
}

function isSpan(value: unknown): value is TimeSpan {
  return (
    isRecord(value) &&
    Number.isFinite(value.start) &&
    Number.isFinite(value.end) &&
    Number(value.end) > Number(value.start)
  );
}
