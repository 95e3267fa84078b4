import { cleanCue } from '../../copy/cue-text';
import type { ClipRange, TimeSpan } from '../../model/ranges';
import type { Recommendation, RecommendationCue, RecommendKind } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import type { Speech } from '../../recommend/waveform-recommendations';
import { isHeard, isTaken, keptSegments, linesHeard } from '../../timeline/kept-time';
import { overlapSeconds } from '../../timeline/times';
import type { EditorState } from '../core/state';
import { cardClip } from './card-clip';
import { cleanTranscriptCues, recTranscriptCues } from './cue-data';
import { isPlannedClip } from './fill-in';

// What is said in the source, as the creator left it. The clip, its cards, the collected ranges and the steps of undo each
// know a part of that: here, and nowhere else, it is put together.

/** A part of the source with its lines, as the clip, a collected range or a step of undo has it. */
export type Part = ClipRange & { subtitleCues?: SubtitleCue[]; manualSelectionId?: string };

/** Lines that somebody knows, and the time for which they are all: what is missing there was taken out on purpose. */
interface Account {
  lines: readonly SubtitleCue[];
  time: readonly TimeSpan[];
}

/**
 * The lines of the source by start. Each moment is as the first of these has it that plays or knows it: the `clip`, the
 * cards that the creator has edited, the collected ranges, the steps of undo from the last one on, the recognised speech.
 * Where a card that has changed stands in for the clip, the clip itself comes after the cards, as `next`.
 */
export function linesOfSource(
  editor: EditorState,
  clip: Part = editor.trimBefore ?? editor.p,
  next?: Part,
): SubtitleCue[] {
  const { p, editorTranscript, context, waveRecommendations, cardsAside = [], waveRecKind: kind } = editor;
  const { manualSelections, history } = editor;
  const spoken = spokenLines((editorTranscript?.length ? editorTranscript : context.transcript) ?? [], kind);
  const cards = [...waveRecommendations, ...cardsAside].filter(hasOwnLines);
  // A collected range that was just left comes in its turn.
  const isLeft = clip.manualSelectionId && clip.manualSelectionId !== p.manualSelectionId;
  // Subtitles that came with a planned clip can lack what was recognised: nobody has taken it out.
  const isMade = p._subtitlesUserEdited || !isPlannedClip(editor) || p.subtitleCues?.some(isTimed);
  const accountOf = (part: Part) => (isMade ? played(part) : { ...played(part), time: [] });
  const { lines, time } = firstOf([
    ...(isLeft ? [] : [accountOf(clip)]),
    ...cards.map(card => ({ lines: spokenOf(card.cues), time: keptSegments(cardClip(card)) })),
    ...cards.map(({ _origCues }) => ({ lines: spokenOf(_origCues), time: [] })),
    ...(isLeft ? [] : [linesBeside(clip)]),
    ...(next ? [accountOf(next), linesBeside(next)] : []),
    ...manualSelections.map(accountOf),
    // What was typed beside a step is newer than what the one before it played.
    ...history.past.toReversed().flatMap(step => [accountOf(step), linesBeside(step)]),
    ...manualSelections.map(linesBeside),
  ]);
  const own = asSpoken(
    lines.map(line => cleanCue(line, kind)),
    spoken,
  );
  const unknown = unknownIn(spoken, time);
  const shown = eachHeard(unknown, own.toSorted(byStart));
  const left = unknown.filter((line, index) => !isTaken(line, shown[index] ?? []));
  return [...own.filter(({ text }) => text), ...left].sort(byStart);
}

const isTimed = ({ words, translationKo }: SubtitleCue) => Boolean(words?.length || translationKo);

const linesBeside = ({ subtitleCues = [] }: Part): Account => ({ lines: subtitleCues, time: [] });

const byStart = (a: TimeSpan, b: TimeSpan) => a.start - b.start;

/** For each of the lines, those of the `others` that it plays. Both are sorted by start, which makes it quick. */
function eachHeard<Other extends TimeSpan>(lines: readonly TimeSpan[], others: readonly Other[]): Other[][] {
  let first = 0;
  return lines.map(line => {
    while ((others[first]?.end ?? Number.POSITIVE_INFINITY) <= line.start) first += 1;
    const heard: Other[] = [];
    for (let index = first; index < others.length; index += 1) {
      const other = others[index];
      if (!other || other.start >= line.end) break;
      if (isHeard(other, [line])) heard.push(other);
    }
    return heard;
  });
}

const cleanLines = new WeakMap<Speech, Partial<Record<RecommendKind, SubtitleCue[]>>>();

/** The recognised lines without noise. Cleaning a long transcript takes time. */
function spokenLines(transcript: Speech, kind: RecommendKind): SubtitleCue[] {
  const known = cleanLines.get(transcript) ?? {};
  cleanLines.set(transcript, known);
  known[kind] ??= cleanTranscriptCues(transcript, kind);
  return known[kind];
}

/**
 * The lines that lie outside of a known time by more than a half. One that only reaches into it may be stretched over a
 * pause, as on the picture.
 */
function unknownIn<Line extends TimeSpan>(lines: readonly Line[], time: readonly TimeSpan[]): Line[] {
  const known = eachHeard(lines, time);
  return lines.filter((line, index) => {
    const seconds = known[index]?.reduce((sum, span) => sum + overlapSeconds(span, line), 0) ?? 0;
    return seconds < (line.end - line.start) / 2;
  });
}

/** The lines of a card without those that only stand in for speech. */
export const spokenOf = (lines: readonly RecommendationCue[] = []): SubtitleCue[] => lines.filter(cue => !cue.standIn);

/** Whether a card has lines that no longer follow what was recognised. */
export const hasOwnLines = ({ _cuesEdited, _origCues }: Recommendation): boolean => Boolean(_cuesEdited || _origCues);

/** What is said in a card: its own lines once the creator has edited them. */
export function linesInCard(editor: EditorState, card: Recommendation, clip?: Part): SubtitleCue[] {
  const known = card._cuesEdited ? [] : linesOfSource(editor, clip);
  const lines = recTranscriptCues(known, card, editor.waveRecKind);
  return lines.length ? lines : linesHeard(known, [card]);
}

/**
 * What a part plays. It knows lines beside that too, for when it grows again. One that plays none may have been looked at
 * before its speech was known.
 */
function played(part: Part): Account {
  const time = keptSegments(part);
  const lines = linesHeard(part.subtitleCues ?? [], time);
  return { lines, time: lines.length ? time : [] };
}

/** What the accounts tell together, by start: each line is as the first of them has it. */
function firstOf(accounts: readonly Account[]): Account {
  const lines: SubtitleCue[] = [];
  let time: TimeSpan[] = [];
  // Most lines are the same in all steps: each is looked at once.
  const seen = new Set<number>();
  for (const account of accounts) {
    const others = account.lines.filter(({ start }) => !seen.has(start)).sort(byStart);
    for (const { start } of others) seen.add(start);
    const added = unknownIn(others, time);
    if (!added.length && !account.time.length) continue;
    lines.push(...added);
    time = union([...time, ...added, ...account.time]);
  }
  return { lines: lines.sort(byStart), time };
}

function union(spans: TimeSpan[]): TimeSpan[] {
  const joined: TimeSpan[] = [];
  for (const { start, end } of spans.sort(byStart)) {
    const last = joined.at(-1);
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else joined.push({ start, end });
  }
  return joined;
}

/** The lines with the times at which they are spoken. On the picture they begin earlier and run through short pauses. */
function asSpoken(lines: readonly SubtitleCue[], spoken: readonly SubtitleCue[]): SubtitleCue[] {
  const shown = new Map(eachHeard(spoken, lines).map((own, index) => [spoken[index], own.length]));
  const said = eachHeard(lines, spoken);
  return lines.map((line, index) => {
    const [only, second] = said[index] ?? [];
    if (!only || second || (shown.get(only) ?? 0) > 1) return line;
    return only.text === line.text || Math.abs(only.start - line.start) <= 0.12
      ? { ...line, start: only.start, end: Math.min(line.end, only.end) }
      : line;
  });
}
