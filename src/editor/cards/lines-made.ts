import type { SubtitleCue } from '../../model/transcript';
import { withOlderLines } from '../../timeline/kept-time';
import type { EditorState } from '../core/state';
import { clipCard } from './card-list';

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
