import { cleanCue } from '../../copy/cue-text';
import type { Recommendation, RecommendKind } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import type { Speech } from '../../recommend/waveform-recommendations';
import { subtitleCues } from '../../speech/transcript/ai-highlights-data';
import { isHeard, linesHeard } from '../../timeline/kept-time';
import { overlapSeconds } from '../../timeline/times';

// The lines that all tabs work with. `kind` is what the session looks for; it decides what is noise in a line.

/** Subtitle lines of recognised speech, without noise, by start. Lines with word times keep their words. */
export function cleanTranscriptCues(lines: Speech | undefined, kind: RecommendKind): SubtitleCue[] {
  const speech: readonly SubtitleCue[] = lines ?? [];
  return speech
    .filter(({ start, end }) => end > start)
    .flatMap(line => {
      if (line.words?.length) return wordedLines(line);
      const clean = cleanCue(line, kind);
      return clean.text ? [structuredClone(clean)] : [];
    })
    .sort((a, b) => a.start - b.start);
}

/**
 * Splits a long line with timed words into several. All of them stay hidden with it; its translation belongs to the
 * whole.
 */
function wordedLines(line: SubtitleCue): SubtitleCue[] {
  const { start, end, text, words, hidden } = line;
  const lines = subtitleCues([{ start, end, text, words }]);
  if (lines.length === 1) return lines.map(only => ({ ...structuredClone(line), ...only }));
  return hidden ? lines.map(part => ({ ...part, hidden })) : lines;
}

/** What is said in a card: its own lines once the creator has edited them. */
export function recTranscriptCues(
  transcript: Speech | undefined,
  card: Recommendation | undefined,
  kind: RecommendKind,
): SubtitleCue[] {
  if (!card) return [];
  const ownKind = card.recommendKind ?? kind;
  const own = card.cues.filter(cue => !cue.standIn);
  // Edited lines stay as long as the creator made them.
  if (card._cuesEdited) {
    return own.flatMap(cue => (cue.words?.length ? [structuredClone(cue)] : cleanTranscriptCues([cue], ownKind)));
  }
  const spoken = cleanTranscriptCues(transcript, ownKind).filter(cue => overlapSeconds(cue, card) >= 0.12);
  return spoken.length > 1 ? spoken : cleanTranscriptCues(own, ownKind);
}

/**
 * The lines, and an empty hidden one wherever one of `before` is gone from between them: what is said before it doesn't go
 * on after it.
 */
export function withGaps(lines: readonly SubtitleCue[], before: readonly SubtitleCue[] = []): SubtitleCue[] {
  const inner = { start: lines[0]?.end ?? 0, end: lines.at(-1)?.start ?? 0 };
  const gone = linesHeard(before, [inner]).filter(line => !isHeard(line, lines) && cleanCue(line).text);
  return [...lines, ...gone.map(({ start, end }) => ({ start, end, text: '', hidden: true }))].sort(
    (a, b) => a.start - b.start,
  );
}

/** The subtitles themselves when they cover enough of a source of `duration` seconds to stand in for its transcript. */
export function fullSpanTranscript(cues: SubtitleCue[] | undefined, duration: number): SubtitleCue[] | undefined {
  if (!cues || cues.length < 2) return undefined;
  if (!(duration >= 90)) return cues;
  const span = Math.max(...cues.map(({ end }) => end)) - Math.min(...cues.map(({ start }) => start));
  return span >= Math.min(0.35 * duration, 180) ? cues : undefined;
}
