import { buildCombinedReinterpretationNote, buildReinterpretationNote } from '../../copy/commentary';
import { openingHeadline } from '../../copy/headline';
import { plannedHints } from '../../copy/planned-hints';
import type { TimeSpan, TrimHistory } from '../../model/ranges';
import type { CopyItem, CopyOptions, Recommendation } from '../../model/recommendation';
import type { SegmentCopyEntry } from '../../model/segment-copy';
import { captionPreset } from '../../model/templates';
import { heardWords, type SubtitleCue } from '../../model/transcript';
import { headlineFor, type Speech, spokenSummary } from '../../recommend/waveform-recommendations';
import { isHeard, linesHeard, playedLines } from '../../timeline/kept-time';
import { LONGEST_SECONDS, overlapSeconds } from '../../timeline/times';
import { fillCardTexts } from '../../trimmer/card-lines';
import { cardOfClip } from '../../trimmer/trimmer-state';
import { activePlaybackCuts } from '../core/stage-data';
import type { CopyTarget, EditorState } from '../core/state';
import { cardClip } from './card-clip';
import { cleanTranscriptCues, recTranscriptCues, withGaps } from './cue-data';
import { sourceTitleHint } from './source-facts';

// Headlines and commentaries that are written by rule, for cards, for their segments, and for the clip.

export const textOf = (lines: readonly { text: string }[]): string =>
  lines.flatMap(({ text }) => text.trim() || []).join(' ');

export function copyOptions(editor: EditorState): CopyOptions {
  const { waveMusicPhraseStyle, waveMusicCustomPhrase } = editor;
  return { title: sourceTitleHint(editor), phraseStyle: waveMusicPhraseStyle, customPhrase: waveMusicCustomPhrase };
}

/** What is known to be said: the transcript, else what was recognised for the subtitles. */
const knownSpeech = ({ editorTranscript, p }: EditorState): Speech =>
  editorTranscript?.length ? editorTranscript : (p.subtitleCues ?? []);

/** The lines that are said in the kept time, with gaps where others were cut out or deleted. */
function keptRangeCues(editor: EditorState): SubtitleCue[] {
  const { p, duration, history, editorTranscript = [] } = editor;
  const kept = activePlaybackCuts(p) ?? [{ start: p.start || 0, end: p.end || duration || LONGEST_SECONDS }];
  const speech: SubtitleCue[] = p.subtitleCues?.length ? p.subtitleCues : editorTranscript;
  const lines = speech.filter(line =>
    kept.some(segment => overlapSeconds(line, segment) >= 0.05 && saysWordsIn(line, segment)),
  );
  // Undo forgets its oldest steps; the card doesn't.
  const card = cardOfClip(editor.waveRecommendations, p, editor.madeFrom);
  return withGaps(lines, linesHeard([...linesOfSteps(history), ...linesBefore(editor, card)], [p]));
}

const stepLines = new WeakMap<TrimHistory, SubtitleCue[]>();

/** The lines that undo knows, each of them once: most are the same in all steps. */
function linesOfSteps(history: TrimHistory): SubtitleCue[] {
  const known = stepLines.get(history);
  if (known) return known;
  const all = history.past.flatMap(({ subtitleCues = [] }) => subtitleCues);
  const lines = [...new Map(all.map(line => [`${line.start} ${line.end} ${line.text}`, line])).values()];
  stepLines.set(history, lines);
  return lines;
}

/** What is said in a card. Its own lines go first: the creator has seen them. */
function linesOfCard(editor: EditorState, card: Recommendation): SubtitleCue[] {
  const { waveRecKind } = editor;
  const kind = card.recommendKind ?? waveRecKind;
  const own = card.cues.filter(cue => !cue.standIn);
  const isOwn = card._cuesEdited || own.length > 0;
  const lines = isOwn ? own : linesHeard<SubtitleCue>(knownSpeech(editor), [card]);
  // A line that was added to a short says nothing about the source.
  const said = lines.filter(line => line.source !== 'commentary' && saysWordsIn(line, card));
  return withGaps(cleanTranscriptCues(said, kind), linesBefore(editor, card));
}

/** What was known to be said in a card before lines of it were cut out or deleted. */
const linesBefore = ({ p }: EditorState, card: Recommendation | undefined): SubtitleCue[] => [
  ...(card?._origCues ?? []),
  ...(p.asrSubtitleCues ?? []),
];

/** Whether a line is said in a range. It stays on until the next one, so the range can begin in the pause after it. */
function saysWordsIn(line: SubtitleCue, range: TimeSpan): boolean {
  const words = heardWords(line);
  const [first, last] = [words?.[0], words?.at(-1)];
  if (!first || !last) return true;
  // Recognition can give a short line hardly any time.
  return isHeard({ start: first.start, end: Math.max(last.end, first.start + 0.1) }, [range]);
}

/** What is said in the part whose texts are being written. */
export function speechOf(editor: EditorState, { kind, item }: CopyTarget): Speech {
  const { waveRecKind } = editor;
  if (kind === 'shared') return keptRangeCues(editor);
  if (kind === 'rec') {
    const lines = recTranscriptCues(knownSpeech(editor), item, waveRecKind);
    const { cuts } = cardClip(item);
    return withGaps(cuts ? linesHeard(lines, cuts) : lines, linesBefore(editor, item));
  }
  return linesHeard(cleanTranscriptCues(knownSpeech(editor), waveRecKind), [item]);
}

/** Gives a card the texts that it lacks. */
export function ensureWaveRecCopy(editor: EditorState, card: Recommendation, index = 0): void {
  card.label ||= `추천 ${index + 1}`;
  const options = { ...copyOptions(editor), kind: card.recommendKind ?? editor.waveRecKind };
  fillCardTexts(card, options, () => linesOfCard(editor, card));
}

/** How the headlines are written by rule: a search takes what a card opens with, all else its best sentence. */
const headlineRules = [
  (editor: EditorState, card: Recommendation) => openingHeadline(linesOfCard(editor, card).map(({ text }) => text)),
  (editor: EditorState, card: Recommendation) => {
    const unwritten = { ...card, headline: '', headlineEdited: false };
    ensureWaveRecCopy(editor, unwritten);
    return unwritten.headline;
  },
] as const;

/**
 * The rule by which the headline of a card was written from what is said; nothing for one that the creator has typed or
 * chosen.
 */
function headlineRule(editor: EditorState, card: Recommendation) {
  const isHeard = card._cuesEdited || linesOfCard(editor, card).length > 0;
  if (card.headlineEdited || !card.headline.trim() || !isHeard) return undefined;
  const [opening, best] = headlineRules;
  const known = headlineRules.find(write => write(editor, card) === card.headline);
  // That of a song tells of more than its words.
  if (known || card.recommendKind === 'music') return known;
  return card.source === 'transcript' ? opening : best;
}

/** The clip as if it were a card: made into a short earlier, it has the headline of one that is gone. */
const clipAsCard = (editor: EditorState): Recommendation => ({
  ...{ id: '', index: 0, label: '', summary: '', source: 'transcript' },
  ...{ start: editor.p.start, end: editor.p.end, duration: editor.p.end - editor.p.start },
  headline: editor.p.headline ?? '',
  cues: [...keptRangeCues(editor)],
});

/**
 * Makes a correction of lines, and writes anew what was written by rule from the lines as they were: headlines and
 * commentaries of cards, and the headline of the clip.
 */
export function correctLines(editor: EditorState, correct: () => void): void {
  const { p, waveRecommendations: cards } = editor;
  const { headline: clipHeadline, _globalHeadlineEdited: isTyped } = p;
  const isByRule = (write: (typeof headlineRules)[number]) => write(editor, clipAsCard(editor)) === clipHeadline;
  const writeForClip = clipHeadline && !isTyped ? headlineRules.find(isByRule) : undefined;
  const saidInClip = textOf(keptRangeCues(editor));
  const before = cards.map(card => ({
    said: textOf(linesOfCard(editor, card)),
    headline: card.headline,
    write: headlineRule(editor, card),
  }));
  correct();
  for (const [index, { said, headline, write }] of before.entries()) {
    const card = cards[index];
    if (!card || textOf(linesOfCard(editor, card)) === said) continue;
    card.headline = write?.(editor, card) || headline;
    if (headline && p.headline === headline && !p._globalHeadlineEdited) p.headline = card.headline;
    if (!card.reinterpretationEdited) card.reinterpretationNote = '';
    ensureWaveRecCopy(editor, card, index);
    const { reinterpretationNote } = card;
    editor.trimmer?.updateRecommendationCopy(index, { headline: card.headline, reinterpretationNote });
  }
  const isStale = writeForClip && p.headline === clipHeadline && textOf(keptRangeCues(editor)) !== saidInClip;
  if (isStale) p.headline = writeForClip(editor, clipAsCard(editor)) || clipHeadline;
}

export function ensureAllWaveRecCopies(editor: EditorState): void {
  for (const [index, card] of editor.waveRecommendations.entries()) ensureWaveRecCopy(editor, card, index);
}

const cardsByStart = ({ waveRecommendations }: EditorState, indices: number[]) =>
  [...new Set(indices)]
    .flatMap(index => {
      const card = waveRecommendations[index];
      return card ? [{ card, index }] : [];
    })
    .sort((a, b) => a.card.start - b.card.start);

export function buildSegmentCopyList(
  editor: EditorState,
  indices = editor.selectedWaveRecs,
): SegmentCopyEntry[] | undefined {
  const cards = cardsByStart(editor, indices);
  if (cards.length < 2) return undefined;
  const { p } = editor;
  return cards.map(({ card, index }) => {
    ensureWaveRecCopy(editor, card, index);
    const { start, end } = cardClip(card);
    return {
      recIndex: index,
      label: card.label,
      start,
      end,
      headline:
        card.headline || headlineFor([card], editor.waveRecommendations, p.headline) || captionPreset(p.style).headline,
      reinterpretationNote: card.reinterpretationNote ?? '',
      showReinterpretation: card.showReinterpretation !== false,
    };
  });
}

/** Whether the clip is a collected range with texts of its own: a joined one has those of its segments. */
export const isRangeWithTexts = ({ p, manualSelections, activeManualIndex }: EditorState): boolean =>
  manualSelections[activeManualIndex] !== undefined && (p.segmentCopy?.length ?? 0) < 2;

/** What the texts of a combined clip are written from: its cards, or the pieces that are left of a cut one. */
export function selectedRecommendationItems(
  editor: EditorState,
  indices = isRangeWithTexts(editor) ? [] : editor.selectedWaveRecs,
): CopyItem[] {
  const cards = cardsByStart(editor, indices);
  if (cards.length > 1) return cards.map(({ card, index }) => itemOfCard(editor, card, index));
  const pieces = activePlaybackCuts(editor.p) ?? [];
  if (pieces.length < 2) return [];

  const { waveRecKind } = editor;
  const spoken = keptRangeCues(editor);
  const allGaps = spoken.filter(({ text }) => !text);
  const items = pieces.flatMap((piece, index) => {
    // Cleaning a long transcript takes time, and this runs while a finger moves the range.
    const lines = cleanTranscriptCues(linesHeard(spoken, [piece]), waveRecKind);
    // What is gone after a piece parts it from the next one.
    const gaps = linesHeard(allGaps, [{ start: piece.start, end: pieces[index + 1]?.start ?? piece.end }]);
    const cues = [...linesHeard(lines, [piece]), ...gaps].sort((a, b) => a.start - b.start);
    const sourceText = textOf(cues.filter(({ hidden }) => !hidden));
    return sourceText
      ? [{ index, label: `구간 ${index + 1}`, headline: '', summary: sourceText, sourceText, cues }]
      : [];
  });
  return items.length > 1 ? items : [];
}

function itemOfCard(editor: EditorState, card: Recommendation, index: number): CopyItem {
  const { cuts } = cardClip(card);
  const lines = linesOfCard(editor, card);
  const cues = cuts ? lines.filter(line => !line.text || isHeard(line, cuts)) : lines;
  const { label, headline } = card;
  const summary = spokenSummary(card);
  const sourceText = textOf(cues) || summary.trim();
  return { index, label, headline, summary: summary || sourceText, sourceText, cues };
}

/**
 * Writes the commentary of the clip as a whole. A rule that finds nothing to say leaves the one that there is, unless that
 * tells a line which is hidden by now.
 */
export function syncAutoReinterpretation(editor: EditorState, { force = false } = {}): void {
  const { p } = editor;
  p.showReinterpretation ??= true;
  if (p.reinterpretationEdited && !force) return;
  // A line that was added to the short would be told twice.
  const subtitleCues = p.subtitleCues?.filter(({ source }) => source !== 'commentary');
  const written = commentaryByRule({ ...editor, p: { ...p, subtitleCues } });
  if (written || tellsHiddenLine(editor)) p.reinterpretationNote = written;
}

function commentaryByRule(editor: EditorState): string {
  const { p, waveRecKind: kind } = editor;
  const { headline } = p;
  const items = selectedRecommendationItems(editor);
  return items.length
    ? buildCombinedReinterpretationNote(items, { ...copyOptions(editor), headline, kind })
    : buildReinterpretationNote({
        ...copyOptions(editor),
        ...plannedHints(p),
        cues: keptRangeCues(editor),
        headline,
        kind,
        isPeakClimax: cardOfClip(editor.waveRecommendations, p, editor.madeFrom)?.isPeakClimax,
      });
}

/** Whether the commentary is one that the rule would write if no line were hidden, or one less. */
function tellsHiddenLine(editor: EditorState): boolean {
  const { p } = editor;
  const { subtitleCues: cues = [] } = p;
  const hidden = p.reinterpretationNote ? playedLines(p).filter(line => line.hidden) : [];
  return [hidden, ...hidden.map(line => [line])].some(shown => {
    const subtitleCues = cues.map(line => (shown.includes(line) ? { ...line, hidden: false } : line));
    return shown.length > 0 && p.reinterpretationNote === commentaryByRule({ ...editor, p: { ...p, subtitleCues } });
  });
}
