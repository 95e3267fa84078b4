import type { SubtitleCue } from '../../model/transcript';
import { isHeard, withOlderLines } from '../../timeline/kept-time';
import type { EditorState } from '../core/state';
import { clipCard } from './card-list';
import { cleanTranscriptCues } from './cue-data';

/**
 * The subtitles that the clip had at some time, as the creator had made them. Where only the clip was listened to,
 * nothing else knows what was said in a part that it no longer holds. The steps of undo do, also when the project is
 * opened again.
 */
export function linesMade(editor: EditorState): SubtitleCue[] {
  const ofCard = clipCard(editor)?._origCues ?? [];
  const { past } = editor.history;
  return past.reduceRight<SubtitleCue[]>((lines, { subtitleCues }) => withOlderLines(lines, subtitleCues), ofCard);
}

/** The subtitles of the clip, and outside of it those that it had before it became one of the cards. */
export function subtitlesOfSource(editor: EditorState): SubtitleCue[] | undefined {
  const { p } = editor;
  const before = linesMade(editor).filter(line => !isHeard(line, [p]));
  return before.length ? withOlderLines(p.subtitleCues ?? [], before) : p.subtitleCues;
}

/** The lines that the cards of the trimmer choose from. */
export function trimmerCues(editor: EditorState): SubtitleCue[] {
  const { editorTranscript = [], p, waveRecKind } = editor;
  const isWhole = editorTranscript.length > 0 && editorTranscript.length >= (p.subtitleCues?.length ?? 0);
  return cleanTranscriptCues(isWhole ? editorTranscript : subtitlesOfSource(editor), waveRecKind);
}
