import type { TranscriptSegment } from '../../model/transcript';
import type { TimedText } from '../../model/translation';
import { isRecord, stripSpeakerArrows } from '../../shared/text';
import { fixKoreanParticleAfterNoun } from '../spelling/korean-text';

// The captions of the video site as a transcript. They keep the site's words and times.

export const YOUTUBE_TRANSCRIPT_ENGINE = 'youtube-subtitles-v1';

const CLOSED = /[.!?。！？]$/;
const QUESTION = /(?:습니까|인가요|까요|나요)$/;
const STATEMENT =
  /(?:습니다|입니다|합니다|됩니다|거예요|보세요|주세요|하세요|거든요|돼요|해요|네요|이죠|거죠|되죠|어요|아요)$/;
const LEADING_PARTICLE =
  /^(을|를|이|가|은|는|에|에서|으로|로|과|와|도|만|부터|까지|랑|이랑|이고|인데|는데|지만|라서|여서)\s+(.+)$/;
/** The longest pause, in seconds, inside a word that the site has split. */
const SPLIT_PAUSE = 1.2;
/** The seconds that may be missing at the end of a file of the captioned video. */
const MISSING_END = 10;

/**
 * A transcript from the captions as the phone read them: what is malformed or outside the source is left out. It is empty
 * when they go on long after the source, which then is a file of another video.
 */
export function normalizeYoutubeTranscript(input: TimedText[], duration: number): TranscriptSegment[] {
  const captions = input.filter(isTimedText);
  if (captions.some(({ start }) => start > duration + MISSING_END)) return [];
  const segments = captions
    .filter(({ start, end }) => start >= 0 && start < duration && end > start)
    .map(({ start, end, text }) => ({ start, end: Math.min(duration, end), text: stripSpeakerArrows(text) }))
    .filter(({ text }) => text)
    .sort((a, b) => a.start - b.start);
  const joined = joinSplitParticles(mergeRepeats(segments));
  return joined.map((segment, index) => ({
    start: segment.start,
    end: Math.min(segment.end, joined[index + 1]?.start ?? duration),
    text: closeSentence(segment.text),
  }));
}

export function isTimedText(value: unknown): value is TimedText {
  return (
    isRecord(value) && Number.isFinite(value.start) && Number.isFinite(value.end) && typeof value.text === 'string'
  );
}

/** Merges rolling captions, which say the same line again or add to it under the same start. */
function mergeRepeats(segments: TranscriptSegment[]): TranscriptSegment[] {
  const merged: TranscriptSegment[] = [];
  for (const segment of segments) {
    const last = merged.at(-1);
    const isSameStart = last?.start === segment.start;
    if (!last || !(isSameStart || (last.text === segment.text && segment.start <= last.end))) {
      merged.push({ ...segment });
      continue;
    }
    if (!last.text.includes(segment.text)) last.text += ` ${segment.text}`;
    last.end = Math.max(last.end, segment.end);
  }
  return merged;
}

/** Gives a particle back to its noun where the site broke the line between them. */
function joinSplitParticles(segments: TranscriptSegment[]): TranscriptSegment[] {
  const joined: TranscriptSegment[] = [];
  for (const segment of segments) {
    const last = joined.at(-1);
    const [, particle = '', rest = ''] = segment.text.match(LEADING_PARTICLE) ?? [];
    if (last && particle && segment.start - last.end <= SPLIT_PAUSE && takesParticle(last.text, particle)) {
      last.text += particle;
      joined.push({ ...segment, text: rest });
    } else {
      joined.push({ ...segment });
    }
  }
  return joined;
}

/**
 * Whether a particle belongs to the line before it. "이" is also "this", so that line must be unfinished and the form
 * fit its sound.
 */
function takesParticle(text: string, particle: string): boolean {
  if (!/[가-힣\dA-Za-z]$/.test(text) || QUESTION.test(text) || STATEMENT.test(text)) return false;
  return fixKoreanParticleAfterNoun(text, particle) === particle;
}

/**
 * The text with the mark that its ending asks for: planners look for sentences, and captions seldom have full stops.
 */
function closeSentence(text: string): string {
  if (CLOSED.test(text)) return text;
  if (QUESTION.test(text)) return `${text}?`;
  return STATEMENT.test(text) ? `${text}.` : text;
}
