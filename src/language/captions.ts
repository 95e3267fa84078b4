import type { Project } from '../model/project';
import type { TimeSpan } from '../model/ranges';
import type { SegmentCopyEntry } from '../model/segment-copy';
import { heardWords, isTypedCue, type SubtitleCue, type TranscriptWord } from '../model/transcript';
import type { DisplayProjection } from '../model/translation';
import { soundInBrackets, soundInParentheses, stripSpeakerArrows } from '../shared/text';
import { displayTextProject } from './display-projection';
import { hasTimedSubtitles, shownText } from './display-texts';
import { BILINGUAL_SUBTITLES_ENABLED } from './language-policy';
import { type BilingualCaption, koreanLine } from './subtitle-language';

/**
 * A project as it is drawn at one moment: in its output language, with the headline and note of that moment. Its
 * `caption` is the line that shows, and under it the translation when there is one.
 */
export type CaptionVisual = Project &
  DisplayProjection &
  BilingualCaption & {
    /** Where the spoken word begins and ends in `caption`, in UTF-16 code units. */
    captionActiveRange: [start: number, end: number] | null;
  };

/**
 * The project as it is drawn at `time`, in seconds of the source. Takes the stored project, not its translated copy.
 * Cheap enough for every frame.
 */
export function captionVisualAtTime(project: Project, time: number): CaptionVisual {
  const shown = displayTextProject(project);
  const { original, translated } = captionPartsAtTime(project, shown, time);
  const cue = shown.captionEmphasis === 'spoken' && original ? cueAt(shown, time) : undefined;
  return {
    ...shown,
    ...segmentTexts(activeSegmentCopyAtTime(shown, time)),
    caption: joinedCaption({ original, translated }),
    captionOriginal: original,
    captionTranslation: translated,
    captionActiveRange: cue ? spokenRange(cue, original, time) : null,
  };
}

interface CaptionParts {
  original: string;
  /** The translation under the line; empty when there is none, or when it says the same. */
  translated: string;
}

/** The line that shows, from the stored project and from how it is shown in its output language. */
function captionPartsAtTime(project: Project, shown: Project & DisplayProjection, time: number): CaptionParts {
  const cue = cueAt(shown, time);
  if (!shownText(shown) || cue?.hidden || isLeftOver(project, time)) return { original: '', translated: '' };
  const original = originalLine(shown, cue);
  const translated = translatedLine(shown, cue, time);
  return { original, translated: translated === original ? '' : translated };
}

/** The text of the caption at `time`, as `captionVisualAtTime` has it. */
export function captionAtTime(project: Project, time: number): string {
  return joinedCaption(captionPartsAtTime(project, displayTextProject(project), time));
}

const joinedCaption = ({ original, translated }: CaptionParts) => [original, translated].filter(Boolean).join('\n');

const cueAt = ({ autoSubtitles, subtitleCues }: Project, time: number) =>
  autoSubtitles ? activeCue(subtitleCues, time) : undefined;

function activeCue<Cue extends SubtitleCue>(cues: readonly Cue[] | undefined, time: number): Cue | undefined {
  return cues?.find(cue => cue.start <= time && time < cue.end);
}

/**
 * Whether the short plays only the pause around a line and none of its words. A line stays on until the next one, so a
 * short that begins in between would open with what nobody says in it.
 */
function isLeftOver(project: Project, time: number): boolean {
  const { start, end, cuts } = project;
  const cue = cueAt(project, time);
  const words = cue && heardWords(cue);
  const [first, last] = [words?.[0], words?.at(-1)];
  if (!first || !last) return false;
  const kept = cuts?.length ? cuts : [{ start, end }];
  const plays = kept.some(part => part.start <= time && time < part.end);
  return plays && !kept.some(part => first.start < part.end && last.end > part.start);
}

function originalLine(shown: Project, cue: SubtitleCue | undefined): string {
  const text = (hasTimedSubtitles(shown) ? cue?.text : shown.caption) ?? '';
  if (shown.autoSubtitles && !cue?.words?.length) {
    if (!isTypedCue(cue)) return withoutSounds(text, false);
    // A line break that the creator typed is meant.
    return text
      .split('\n')
      .flatMap(row => withoutSounds(row, true) || [])
      .join('\n');
  }
  return text.includes('>>') ? stripSpeakerArrows(text) : text;
}

/**
 * The text without notes of sounds. What recognisers put in brackets is a sound; what creators put there is a text,
 * such as "[1단계]".
 */
function withoutSounds(text: string, keepsBrackets: boolean): string {
  return stripSpeakerArrows(
    text
      .replace(keepsBrackets ? soundInBrackets : /\[[^\]]*\]/g, ' ')
      .replace(/[♪♬]+/g, ' ')
      .replace(soundInParentheses, ' '),
  );
}

function translatedLine(shown: Project & DisplayProjection, cue: SubtitleCue | undefined, time: number): string {
  const cues = shown.autoSubtitles ? shown.translatedDisplayCues : undefined;
  const translation = cues?.length ? activeCue(cues, time)?.text : shown.translatedDisplayCaption;
  if (translation || !BILINGUAL_SUBTITLES_ENABLED || shown.subtitleLanguage !== 'en-ko') return translation ?? '';
  return koreanLine(shown, cue);
}

/** The word that is spoken, by its own time or by its share of the letters of the line. */
function spokenRange(cue: SubtitleCue, line: string, time: number): [start: number, end: number] | null {
  if (!cue.words?.length && cue.timing === 'manual-srt') return null;
  const words = cue.words?.length ? wordsWithoutArrows(cue.words) : estimatedWords(cue, line);
  const spoken = words.find(word => word.start <= time && time < word.end);
  return spoken ? [spoken.offset, spoken.offset + spoken.text.length] : null;
}

function wordsWithoutArrows(words: TranscriptWord[]): TranscriptWord[] {
  if (!words.some(({ text }) => text.includes('>>'))) return words;
  let offset = 0;
  return words
    .map(word => ({ ...word, text: stripSpeakerArrows(word.text) }))
    .filter(({ text }) => text)
    .map(word => {
      const placed = { ...word, offset };
      offset += word.text.length + 1;
      return placed;
    });
}

function estimatedWords({ start, end }: SubtitleCue, line: string): TranscriptWord[] {
  const letters = line.replace(/\s+/g, '').length;
  let spoken = 0;
  const now = () => start + ((end - start) * spoken) / letters;
  return [...line.matchAll(/\S+/g)].map(({ 0: text, index }) => {
    const wordStart = now();
    spoken += text.length;
    return { start: wordStart, end: now(), text, offset: index };
  });
}

/**
 * The place of the segment that plays at `time`, in seconds of the source. A moment between two belongs to the coming
 * one.
 */
export function segmentIndex(segments: readonly TimeSpan[], time: number): number {
  const index = segments.findIndex(({ end }) => time <= end + 0.05);
  return index < 0 ? Math.max(0, segments.length - 1) : index;
}

/**
 * Headline and note of the segment that plays at `time`; between two segments those of the next one. `index` counts the
 * entries that have a valid time.
 */
export function activeSegmentCopyAtTime(project: Project, time: number): (SegmentCopyEntry & { index: number }) | null {
  if (project.segmentCopyMode === 'shared') return null;
  const entries = (project.segmentCopy ?? []).filter(entry => entry?.end > entry?.start);
  if (entries.length < 2) return null;
  const moment = Number.isFinite(time) ? time : (entries[0]?.start ?? 0);
  const index = segmentIndex(entries, moment);
  const entry = entries[index];
  return entry ? { ...entry, index } : null;
}

function segmentTexts(copy: SegmentCopyEntry | null): Partial<Project> {
  if (!copy) return {};
  const { headline, showReinterpretation, reinterpretationNote } = copy;
  return {
    ...(headline?.trim() && { headline }),
    ...(showReinterpretation !== undefined && { showReinterpretation: Boolean(showReinterpretation) }),
    ...(reinterpretationNote !== undefined && { reinterpretationNote }),
  };
}
