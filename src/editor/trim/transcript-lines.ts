import { isHeard, keptSegments } from '../../timeline/kept-time';
import { linesOfSource } from '../cards/source-lines';
import type { EditorState } from '../core/state';
import type { TranscriptLine } from '../widgets/transcript-trimmer';

/** The lines of the source by start, and which of them were cut out of the clip. */
export function transcriptLines(editor: EditorState): TranscriptLine[] {
  const { p } = editor;
  const kept = keptSegments(p);
  return linesOfSource(editor).map(line => {
    const isInside = line.end > p.start + 0.05 && line.start < p.end - 0.05;
    return p.cuts?.length && isInside && !isHeard(line, kept) ? { ...line, cutOut: true } : line;
  });
}
