import type { SubtitleCue } from '../../model/transcript';
import { isHeard, keptSegments, linesHeard } from '../../timeline/kept-time';
import { clipCard } from '../cards/card-list';
import { cleanTranscriptCues } from '../cards/cue-data';
import { linesMade } from '../cards/lines-made';
import type { EditorState } from '../core/state';
import type { TranscriptLine } from '../widgets/transcript-trimmer';

/** The lines of the source by start: as the creator made them where the clip plays, as they were recognised elsewhere. */
export function transcriptLines(editor: EditorState): TranscriptLine[] {
  const { p, context, waveRecKind: kind } = editor;
  const transcript = editor.editorTranscript?.length ? editor.editorTranscript : context.transcript;
  const kept = keptSegments(p);
  const made = linesMade(editor);
  if (!transcript?.length) {
    const own = p.subtitleCues ?? [];
    const beside = own.filter(line => !isHeard(line, kept));
    const leftOut = made.filter(line => !isHeard(line, [...kept, ...beside]));
    return ownLines([...own, ...leftOut], editor).sort(byStart);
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
  const leftOut = cleanTranscriptCues(made, kind).filter(line => !isHeard(line, kept));
  const others = spoken.filter(line => !isHeard(line, [...kept, ...leftOut]));
  const asSpoken = (lines: SubtitleCue[]) => lines.map(line => unbridged(line, lines, spoken));
  return [...[...asSpoken(leftOut), ...others].map(mark), ...asSpoken(own)].sort(byStart);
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
