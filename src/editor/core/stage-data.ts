import { cleanSubtitleCueText } from '../../copy/cue-text';
import { type CaptionVisual, captionVisualAtTime } from '../../language/captions';
import { displayTextProject } from '../../language/display-projection';
import { shownText } from '../../language/display-texts';
import type { Project } from '../../model/project';
import type { KeptSegment, TimeSpan } from '../../model/ranges';
import type { SubtitleCue, TranscriptSegment } from '../../model/transcript';
import { resolveClockMode } from '../../timeline/short-length';
import { clamp } from '../../timeline/times';
import type { Editable } from './context';
import type { EditorState } from './state';

/** What the stage shows: the working copy, or the range that a preview is playing. */
export const shownProject = ({ previewProject, p }: EditorState): Editable => previewProject ?? p;

/** The moment that the stage shows, in seconds of the source. */
export const stageTime = ({ video, p }: EditorState): number => video?.currentTime ?? p.start;

/** Magnification of the picture about the middle of its window, 0.5 to 2.5 in hundredths. */
export function videoScale({ videoScale: scale }: Pick<Project, 'videoScale'>): number {
  return Math.round(100 * clamp(Number(scale) || 1, 0.5, 2.5)) / 100;
}

/**
 * Seconds before the end from which playing starts over: a moved end is shown a tenth before it, and nobody wants to
 * hear only that.
 */
const NEARLY_OVER = 0.15;

/** Where playing goes on: at `time` while that is kept, else at the next kept segment, and after the last at the first. */
export function startOfPlayback(segments: readonly TimeSpan[], time: number): number {
  const [first] = segments;
  const last = segments.at(-1);
  if (!first || !last) return time;
  if (time < first.start || time > last.end - NEARLY_OVER) return first.start;
  const next = segments.find(({ end }) => end - 0.03 > time) ?? last;
  return time < next.start - 0.04 ? next.start : time;
}

/** The kept segments by start; undefined when the whole range is kept. */
export function activePlaybackCuts({ cuts }: Pick<Project, 'cuts'>): KeptSegment[] | undefined {
  const played = cuts?.filter(({ start, end }) => end > start).sort((a, b) => a.start - b.start);
  return played?.length ? played : undefined;
}

const transcriptOf = ({ editorTranscript, context }: EditorState): TranscriptSegment[] =>
  editorTranscript ?? context.transcript ?? [];

/** Whether the texts on the stage change while it plays. */
export function hasMovingTexts(editor: EditorState): boolean {
  const shown = shownProject(editor);
  const { autoSubtitles, segmentCopy = [], caption, showSegmentLevel } = shown;
  return Boolean(
    editor.singleCuePlay ||
      autoSubtitles ||
      segmentCopy.length > 1 ||
      (!caption?.trim() && transcriptOf(editor).length) ||
      resolveClockMode(shown) === 'center' ||
      showSegmentLevel,
  );
}

/**
 * The short at one moment, as it will be drawn into the file. Where it has no subtitles yet, and outside of its range,
 * the stage still shows what is said: the line that plays alone, and in the trim tab the transcript.
 */
export function stageView(editor: EditorState, time: number): CaptionVisual {
  const project = shownProject(editor);
  const view = captionVisualAtTime(project, time);
  if (view.caption || editor.exporting || editor.rangePreview?.active || isHidden(project, time)) return view;
  const line = playedLine(editor, time) ?? spokenLine(editor, time);
  if (!line) return view;
  const cue = { ...line, start: Math.min(line.start, time), end: Math.max(line.end, time + 0.1) };
  // A translated copy stays translated; in the project itself the new line would make the translation stale.
  return captionVisualAtTime({ ...displayTextProject(project), autoSubtitles: true, subtitleCues: [cue] }, time);
}

function isHidden({ hideSubtitles, autoSubtitles, subtitleCues }: Project, time: number): boolean {
  if (hideSubtitles) return true;
  return Boolean(autoSubtitles && subtitleCues?.some(cue => cue.hidden && cue.start <= time && time < cue.end));
}

function playedLine({ singleCuePlay: line }: EditorState, time: number): SubtitleCue | undefined {
  if (!line || time < line.start - 0.06 || time > line.end + 0.08) return undefined;
  const text = cleanSubtitleCueText(line.text);
  return text ? { start: line.start, end: line.end, text } : undefined;
}

function spokenLine(editor: EditorState, time: number): SubtitleCue | undefined {
  const project = shownProject(editor);
  if (editor.tab !== 'trim' || isCutOut(project, time)) return undefined;
  // Subtitles that were turned off are off, and a line that was taken out of the short is gone. What the short gains
  // while a finger moves its edge gets its lines at the end.
  const { start, end } = editor.trimBefore ?? project;
  const isPlayed = start <= time && time < end;
  const isOff = project.autoSubtitles === false && Boolean(project.subtitleCues?.length);
  if (isOff || (isPlayed && shownText(project))) return undefined;
  const segment = transcriptOf(editor).find(
    ({ start, end }) => end > start && start - 0.05 <= time && time < end + 0.25,
  );
  const text = cleanSubtitleCueText(segment?.text);
  if (!segment || !text) return undefined;
  return { ...segment, text, words: text === segment.text ? segment.words : undefined };
}

function isCutOut({ start, end, cuts }: Project, time: number): boolean {
  if (!cuts?.length || time <= start + 0.04 || time >= end - 0.04) return false;
  return !cuts.some(cut => cut.start - 0.04 <= time && time <= cut.end + 0.04);
}
