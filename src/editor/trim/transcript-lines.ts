import type { SubtitleCue } from '../../model/transcript';
import { isHeard, keptSegments, linesHeard } from '../../timeline/kept-time';
import { clipCard } from '../cards/card-list';
import { cleanTranscriptCues } from '../cards/cue-data';
import type { EditorState } from '../core/state';
import type { TranscriptLine } from '../widgets/transcript-trimmer';

/**
 * What the clip has said or still says, as the creator has made it: also what was taken out. Nothing else knows those
 * lines where only the clip was listened to.
 */
export function linesMade(editor: EditorState): SubtitleCue[] {
  const ofCard = clipCard(editor)?._origCues ?? [];
  const others = (editor.linesLeftOut ?? []).filter(line => !isHeard(line, ofCard));
  return cleanTranscriptCues([...ofCard, ...others], editor.waveRecKind);
}

/** The lines of the source by start: as the creator made them where the clip plays, as they were recognised elsewhere. */
export function transcriptLines(editor: EditorState): TranscriptLine[] {
  const { p, context, waveRecKind: kind } = editor;
  const transcript = editor.editorTranscript?.length ? editor.editorTranscript : context.transcript;
  const kept = keptSegments(p);
  const leftOut = linesMade(editor).filter(line => !isHeard(line, kept));
  if (!transcript?.length) {
    const own = ownLines(p.subtitleCues ?? [], editor);
    return [...own, ...leftOut.filter(line => !isHeard(line, own))].sort(byStart);
  }

  const spoken = cleanTranscriptCues(transcript, kind);
  const mark = (line: SubtitleCue): TranscriptLine => {
    const isInside = line.end > p.start + 0.05 && line.start < p.end - 0.05;
    return p.cuts?.length && isInside && !isHeard(line, kept) ? { ...line, cutOut: true } : line;
  };
  const card = clipCard(editor);
  const shown = (card?._cuesEdited && card.cues) || p.subtitleCues;
  if (!shown || !(card?._cuesEdited || p._subtitlesUserEdited || shown.some(isMade))) return spoken.map(mark);

  const own = ownLines(linesHeard(shown, kept), editor);
  const others = spoken.filter(line => !isHeard(line, [...kept, ...leftOut]));
  return [...[...leftOut, ...others].map(mark), ...own.map(line => unbridged(line, own, spoken))].sort(byStart);
}

const byStart = (a: SubtitleCue, b: SubtitleCue) => a.start - b.start;

/** Whether a line holds more than recognised text with its times. */
const isMade = ({ words, translationKo, timing, source }: SubtitleCue) =>
  Boolean(words?.length || translationKo || timing || source);

const ownLines = (lines: SubtitleCue[], { waveRecKind }: EditorState): SubtitleCue[] =>
  lines.flatMap(line => (line.words?.length ? [{ ...line }] : cleanTranscriptCues([line], waveRecKind)));

/**
 * A subtitle as the list shows it: it ends where its last word does, while on the picture it runs through short pauses.
 */
function unbridged(line: SubtitleCue, lines: SubtitleCue[], spoken: SubtitleCue[]): SubtitleCue {
  const [only, second] = linesHeard(spoken, [line]);
  const isItsOwn = only && !second && Math.abs(only.start - line.start) <= 0.12 && only.end < line.end;
  return isItsOwn && linesHeard(lines, [only]).every(other => other === line) ? { ...line, end: only.end } : line;
}
