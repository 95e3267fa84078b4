import type { TimeSpan, TrimSnapshot } from '../../model/ranges';
import type { SubtitleCue } from '../../model/transcript';
import { isHeard, keptSegments, withOlderLines } from '../../timeline/kept-time';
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

/**
 * The lines as the last of the steps that knew them left them. One that is missing where a later step played was taken out
 * on purpose.
 */
export function linesLeft(steps: readonly TrimSnapshot[]): SubtitleCue[] {
  const left: SubtitleCue[] = [];
  const played: TimeSpan[] = [];
  // Most lines are the same in all steps: each is searched once.
  const seen = new Set<number>();
  for (const step of steps.toReversed()) {
    if (!step.subtitleCues) continue;
    const others = step.subtitleCues.filter(({ start }) => !seen.has(start));
    for (const { start } of others) seen.add(start);
    const known = [...played, ...left];
    left.push(...others.filter(line => !isHeard(line, known)));
    played.push(...keptSegments(step));
  }
  return left;
}

/** The subtitles of the clip, and outside of it those that it had before it became one of the cards. */
export function subtitlesOfSource(editor: EditorState): SubtitleCue[] | undefined {
  const { p, history } = editor;
  const lines = withOlderLines(clipCard(editor)?._origCues ?? [], linesLeft(history.past));
  const before = lines.filter(line => !isHeard(line, [p]));
  return before.length ? withOlderLines(p.subtitleCues ?? [], before) : p.subtitleCues;
}

/** The lines that the cards of the trimmer choose from. */
export function trimmerCues(editor: EditorState): SubtitleCue[] {
  const { editorTranscript = [], p, waveRecKind } = editor;
  const isWhole = editorTranscript.length > 0 && editorTranscript.length >= (p.subtitleCues?.length ?? 0);
  return cleanTranscriptCues(isWhole ? editorTranscript : subtitlesOfSource(editor), waveRecKind);
}
