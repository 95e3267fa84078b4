import type { KeptSegment } from '../../model/ranges';
import type { SubtitleCue } from '../../model/transcript';
import { replaceEmoji } from '../../shared/emoji';
import { oneLine } from '../../shared/text';
import { overlapSeconds, thousandth } from '../../timeline/times';
import { isAtMost } from './dubbing-data';

/** A sentence to be spoken inside one kept segment. */
export type SpokenCue = Pick<SubtitleCue, 'start' | 'end' | 'text' | 'hidden'>;

/** The most cues that are spoken; more would leave no room for texts that are no cues. */
const MAX_CUES = 28;
/** The longest text that joining cues may give, in UTF-16 code units. */
const MAX_MERGED_LENGTH = 260;
const SHORTEST = 0.05;
const SHORTEST_APART = 0.04;

/**
 * The speech of a clip on its kept segments, by segment: each cue goes to the one that it overlaps most, sounds are left
 * out, and the shortest neighbours are joined while there are more than `maxSegments`.
 */
export function alignCuesToCuts(
  cues: readonly SpokenCue[],
  cuts: readonly KeptSegment[],
  { maxSegments = MAX_CUES } = {},
): SpokenCue[] {
  const lists = cuts.map((): SpokenCue[] => []);
  for (const { start, end, text, hidden } of cues) {
    const spoken = cleanSpeechText(text);
    if (!spoken || isNoise(spoken) || !(end > start)) continue;
    const overlaps = cuts.map(cut => overlapSeconds(cut, { start, end }));
    const most = Math.max(...overlaps);
    const index = overlaps.indexOf(most);
    const cut = cuts[index];
    if (!cut || !isAtMost(SHORTEST, most)) continue;
    const from = Math.max(cut.start, Math.min(cut.end - SHORTEST, start));
    const until = Math.min(cut.end, Math.max(from + SHORTEST, end));
    lists[index]?.push({ start: thousandth(from), end: thousandth(until), text: spoken, ...(hidden && { hidden }) });
  }
  const apart = lists.map(withoutOverlaps);
  while (apart.flat().length > maxSegments && mergeShortest(apart));
  return apart.flat();
}

/** One line without emoji, changes of speaker and notes on sounds. */
function cleanSpeechText(text: string): string {
  const spoken = text.replace(/>{2,}/g, ' ').replace(sound, ' ');
  return oneLine(replaceEmoji(spoken, ' '));
}

const sound = /\[(?:music|applause|laughter|음악|박수|웃음)\]|\((?:music|applause|laughter|음악|박수|웃음)\)/gi;

const isNoise = (text: string): boolean => /^(?:\[[^\]]*\]|\([^)]*\)|♪+|>{2,}|\.+|-+)$/.test(text);

/**
 * The cues by start and without overlaps. One that ends before the one in front of it keeps a moment of its own: its
 * text must not be lost.
 */
function withoutOverlaps(cues: SpokenCue[]): SpokenCue[] {
  const sorted = cues.toSorted((a, b) => a.start - b.start || a.end - b.end);
  sorted.forEach((cue, index) => {
    const until = sorted[index - 1]?.end ?? 0;
    if (cue.start < until) cue.start = thousandth(Math.min(cue.end - SHORTEST, until));
  });
  return sorted.filter(({ start, end }) => end - start >= SHORTEST_APART);
}

/** Joins the two neighbours of one segment that are shortest together. False when none may be joined. */
function mergeShortest(lists: SpokenCue[][]): boolean {
  const pairs = lists.flatMap(list =>
    list.slice(1).map((second, index) => {
      const first = list[index] ?? second;
      return { list, index, first, second, text: `${first.text} ${second.text}` };
    }),
  );
  const shortest = Math.min(...pairs.map(({ text }) => text.length));
  const pair = pairs.find(({ text }) => text.length === shortest);
  if (!pair || shortest > MAX_MERGED_LENGTH) return false;
  const { list, index, first, second, text } = pair;
  const hidden = first.hidden && second.hidden;
  list.splice(index, 2, { start: first.start, end: second.end, text, ...(hidden && { hidden }) });
  return true;
}

/** Whether the cues are mostly Korean: names and numbers in other letters don't make a text foreign. */
export function isPredominantlyKorean(cues: readonly SpokenCue[]): boolean {
  const text = cues.map(cue => cue.text).join(' ');
  const syllables = text.match(/[가-힣]/g)?.length ?? 0;
  return syllables > 0 && syllables >= (text.match(/[A-Za-z]/g)?.length ?? 0);
}
