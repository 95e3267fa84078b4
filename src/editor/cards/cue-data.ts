import { cleanCue } from '../../copy/cue-text';
import type { Project } from '../../model/project';
import type { Recommendation, RecommendKind } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import type { Speech } from '../../recommend/waveform-recommendations';
import { subtitleCues } from '../../speech/transcript/ai-highlights-data';
import { clamp, overlapSeconds, thousandth } from '../../timeline/times';

// The lines and cuts that all tabs work with. `kind` is what the session looks for; it decides what is noise in a line.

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

/** A long line becomes several. All of them stay hidden with it; its translation belongs to the whole. */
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

/** Puts the cuts of the project itself in order. They go when the range alone says the same. */
export function sanitizeProjectCuts(
  project: Pick<Project, 'start' | 'end' | 'cuts' | 'autoSilence' | 'silenceAnalysis'>,
): void {
  if (!project.cuts) return;
  const range = { start: project.start || 0, end: project.end || 0 };
  const inRange = (time: number) => clamp(thousandth(time), range.start, range.end);
  const cuts = project.cuts
    .map(({ start, end }) => ({ start: inRange(start), end: inRange(end) }))
    .filter(({ start, end }) => end - start >= 0.08);
  const [first, second] = cuts;
  if (first && (second || first.start - range.start > 0.08 || range.end - first.end > 0.08)) {
    project.cuts = cuts;
    return;
  }
  project.cuts = undefined;
  project.autoSilence = undefined;
  project.silenceAnalysis = undefined;
}

/** The same list when it covers enough of the source to stand in for its transcript. `duration`: of the source. */
export function fullSpanTranscript(cues: SubtitleCue[] | undefined, duration: number): SubtitleCue[] | undefined {
  if (!cues || cues.length < 2) return undefined;
  if (!(duration >= 90)) return cues;
  const span = Math.max(...cues.map(({ end }) => end)) - Math.min(...cues.map(({ start }) => start));
  return span >= Math.min(0.35 * duration, 180) ? cues : undefined;
}
