import { cleanCue } from '../../copy/cue-text';
import type { ClipRange, TimeSpan } from '../../model/ranges';
import type { Recommendation, RecommendationCue, RecommendKind } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import type { Speech } from '../../recommend/waveform-recommendations';
import { isHeard, keptSegments, linesHeard } from '../../timeline/kept-time';
import type { EditorState } from '../core/state';
import { cardClip } from './card-clip';
import { cleanTranscriptCues, recTranscriptCues } from './cue-data';

// What is said in the source, as the creator left it. The clip, its cards, the collected ranges and the steps of undo each
// know a part of that: here, and nowhere else, it is put together.

/** A part of the source with its lines, as the clip, a collected range or a step of undo has it. */
export type Part = ClipRange & { subtitleCues?: SubtitleCue[] };

/** Lines that somebody knows, and the time for which they are all: what is missing there was taken out on purpose. */
interface Account {
  lines: readonly SubtitleCue[];
  time: readonly TimeSpan[];
}

/**
 * The lines of the source by start. Each moment is as the first of these has it that plays or knows it: the `clip`, the
 * cards that the creator has edited, the collected ranges, the steps of undo from the last one on, the recognised speech.
 */
export function linesOfSource(editor: EditorState, clip: Part = editor.trimBefore ?? editor.p): SubtitleCue[] {
  const { editorTranscript, context, waveRecommendations, cardsAside = [], waveRecKind: kind } = editor;
  const spoken = spokenLines((editorTranscript?.length ? editorTranscript : context.transcript) ?? [], kind);
  const cards = [...waveRecommendations, ...cardsAside].filter(hasOwnLines);
  const others = [...editor.manualSelections, ...editor.history.past.toReversed()];
  const { lines, time } = firstOf([
    played(clip),
    ...cards.map(card => ({ lines: spokenOf(card.cues), time: keptSegments(cardClip(card)) })),
    ...cards.map(({ _origCues }) => ({ lines: spokenOf(_origCues), time: [] })),
    ...others.map(played),
    ...[clip, ...others].map(({ subtitleCues = [] }) => ({ lines: subtitleCues, time: [] })),
  ]);
  const known = linesHeard(spoken, time);
  const own = lines.map(line => asSpoken(cleanCue(line, kind), lines, known)).filter(({ text }) => text);
  const isKnown = new Set(known);
  return [...own, ...spoken.filter(line => !isKnown.has(line))].sort((a, b) => a.start - b.start);
}

const cleanLines = new WeakMap<Speech, Partial<Record<RecommendKind, SubtitleCue[]>>>();

/** The recognised lines without noise. Cleaning a long transcript takes time. */
function spokenLines(transcript: Speech, kind: RecommendKind): SubtitleCue[] {
  const known = cleanLines.get(transcript) ?? {};
  cleanLines.set(transcript, known);
  known[kind] ??= cleanTranscriptCues(transcript, kind);
  return known[kind];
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

/** What the accounts tell together: each line is as the first of them has it. */
function firstOf(accounts: readonly Account[]): Account {
  const lines: SubtitleCue[] = [];
  const time: TimeSpan[] = [];
  // Most lines are the same in all steps: each is looked at once.
  const seen = new Set<string>();
  for (const account of accounts) {
    const others = account.lines.filter(({ start, end }) => !seen.has(`${start} ${end}`));
    for (const { start, end } of others) seen.add(`${start} ${end}`);
    const added = others.filter(line => !isHeard(line, time));
    lines.push(...added);
    time.push(...added, ...account.time);
  }
  return { lines, time: union(time) };
}

function union(spans: readonly TimeSpan[]): TimeSpan[] {
  const joined: TimeSpan[] = [];
  for (const { start, end } of spans.toSorted((a, b) => a.start - b.start)) {
    const last = joined.at(-1);
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else joined.push({ start, end });
  }
  return joined;
}

/** A line with the times at which it is spoken. On the picture it begins earlier and runs through short pauses. */
function asSpoken(line: SubtitleCue, lines: readonly SubtitleCue[], spoken: readonly SubtitleCue[]): SubtitleCue {
  const [only, second] = linesHeard(spoken, [line]);
  if (!only || second || linesHeard(lines, [only]).length > 1) return line;
  return only.text === line.text || Math.abs(only.start - line.start) <= 0.12
    ? { ...line, start: only.start, end: Math.min(line.end, only.end) }
    : line;
}
