import { textOf } from '../../copy/sentences';
import type { PlanCandidate } from '../../model/planning';
import type { TranscriptSegment } from '../../model/transcript';
import { cutText } from '../../shared/text';
import { LONGEST_SECONDS } from '../../timeline/times';
import {
  contentClosureIssue,
  dependent,
  example,
  payoff,
  punctuation,
  question,
  resolution,
  routine,
  teaser,
  unfinished,
} from './content-sentences';
import {
  pausesAfter,
  STORY_MAX_CANDIDATES,
  STORY_TEXT_BUDGET,
  spokenCues,
  WINDOW_CHARACTERS,
  WINDOW_CUES,
} from './story-candidates';

// Windows of an explaining speech that hold a question or a subject, and its complete answer.

// Stored plans rebuild their candidates, so what a builder gives may never change: something new is a new builder.

interface ContentOptions {
  /** Korean endings close a sentence without a mark: speech recognition often leaves them out. */
  speechEnds?: boolean;
  /** Each start gets short, good and long endings, all complete. */
  diverseEndings?: boolean;
}

/** A sentence, merged from the pieces that speech recognition gives. */
interface ContentUnit {
  start: number;
  end: number;
  text: string;
  cues: TranscriptSegment[];
}

/** How many characters a planner reads of what is said around a candidate. */
const CONTEXT_CHARACTERS = 160;
const MAX_STARTS = 24;

const spokenEnding =
  /(?:습니다|입니다|됩니다|합니다|이죠|말이죠|것이죠|거죠|겁니다|있죠|없죠|했죠|있어요|없어요|해요|예요)[.!?。！？\s]*$/;

function contentUnits(segments: TranscriptSegment[], duration: number, { speechEnds }: ContentOptions): ContentUnit[] {
  const units: ContentUnit[] = [];
  let cues: TranscriptSegment[] = [];
  for (const [index, cue] of spokenCues(segments, duration).entries()) {
    cues.push(cue);
    const isEnd =
      punctuation.test(cue.text) ||
      (speechEnds && spokenEnding.test(cue.text)) ||
      pausesAfter(cue.end, segments[index + 1]);
    if (!isEnd || unfinished.test(cue.text)) continue;
    const [first = cue] = cues;
    const unit = { start: first.start, end: cue.end, text: textOf(cues), cues };
    if (isTinyExample(unit)) continue;
    units.push(unit);
    cues = [];
  }
  return units;
}

const isTinyExample = ({ start, end, text }: ContentUnit): boolean =>
  (end - start < 3 || text.length < 20) && example.test(text);

interface Ending extends Omit<PlanCandidate, 'id'> {
  /** How well the ending closes what its start opens. */
  score: number;
  /** What a planner would miss without it: 0 the shortest of its start, 1 a good one, 2 the longest. */
  coverage: number;
}

/** Any complete sentences of at most `length` seconds, numbered by start. */
export function buildContentCandidates(
  segments: TranscriptSegment[],
  duration: number,
  length = LONGEST_SECONDS,
  options: ContentOptions = {},
): PlanCandidate[] {
  const longest = Math.min(LONGEST_SECONDS - 0.5, length);
  const units = contentUnits(segments, duration, options);
  const offer = options.diverseEndings ? diverseEndings : plainEndings;
  const pool = spreadStarts(units, duration, longest)
    .flatMap(start => offer(endingsOf(units, start, longest)))
    .sort((a, b) => a.start - b.start || a.end - b.end);
  return withinBudget(pool).map(({ score, coverage, ...window }, index) => ({ id: index + 1, ...window }));
}

/** Where a candidate can begin: the sentences that open on their own, the best of each part of a long source. */
function spreadStarts(units: ContentUnit[], duration: number, longest: number): ContentUnit[] {
  const starts = units.filter(
    ({ start, end, text }) => end - start <= longest && ![routine, dependent, example].some(test => test.test(text)),
  );
  if (starts.length <= MAX_STARTS) return starts;
  const parts = new Map<number, ContentUnit>();
  for (const unit of starts) {
    const part = Math.min(MAX_STARTS - 1, Math.floor((unit.start / Math.max(duration, 0.5)) * MAX_STARTS));
    const best = parts.get(part);
    if (!best || startScore(unit) > startScore(best)) parts.set(part, unit);
  }
  const chosen = new Set([...parts.values(), ...starts.slice(-1)]);
  return starts.filter(unit => chosen.has(unit));
}

function startScore({ text }: ContentUnit): number {
  if (question.test(text)) return 2;
  return payoff.test(text) ? 1 : 0;
}

/** Everything that could be said from this start on, the shortest first. */
function endingsOf(units: ContentUnit[], opener: ContentUnit, longest: number): Ending[] {
  const first = units.indexOf(opener);
  const before = endOf(units[first - 1]?.text ?? '', CONTEXT_CHARACTERS);
  const { start } = opener;
  const endings: Ending[] = [];
  let cues: TranscriptSegment[] = [];
  for (let last = first; ; last++) {
    const unit = units[last];
    if (!unit || unit.end > start + longest + 0.001) return endings;
    cues = [...cues, ...unit.cues];
    const text = textOf(cues);
    if (text.length > WINDOW_CHARACTERS || cues.length > WINDOW_CUES) return endings;
    if ([question, routine, unfinished].some(test => test.test(unit.text))) continue;
    if (text.length < 12 || unit.end - start < 0.5) continue;
    const next = units[last + 1]?.text ?? '';
    const score =
      (payoff.test(unit.text) ? 3 : 0) +
      ([example, routine, question].some(test => test.test(next)) ? 2 : 0) +
      (unit !== opener && question.test(opener.text) ? 2 : 0);
    endings.push({
      start,
      end: unit.end,
      text,
      cues,
      before,
      after: cutText(next, CONTEXT_CHARACTERS),
      score,
      coverage: 0,
    });
  }
}

/** The last `length` characters of a text, never beginning with half an emoji. */
const endOf = (text: string, length: number): string => text.slice(-length).replace(/^[\uDC00-\uDFFF]/, '');

const bestTwo = (endings: Ending[]): Ending[] =>
  [...endings].sort((a, b) => b.score - a.score || a.end - b.end).slice(0, 2);

const plainEndings = (endings: Ending[]): Ending[] => [...endings.slice(0, 1), ...bestTwo(endings.slice(1))];

function diverseEndings(endings: Ending[]): Ending[] {
  const complete = endings.filter(ending => !contentClosureIssue(ending));
  const longest = complete.splice(-1);
  const shortest = complete.splice(0, 1);
  return [shortest, bestTwo(complete), longest].flatMap((offered, coverage) =>
    offered.map(ending => ({ ...ending, coverage })),
  );
}

/** As many endings as a planner can read. A start loses its weakest ones before any start is lost. */
function withinBudget(pool: Ending[]): Ending[] {
  const lengthOf = ({ text, before = '', after = '' }: Ending) => text.length + before.length + after.length;
  let length = pool.reduce((sum, ending) => sum + lengthOf(ending), 0);
  const kept = [...pool].sort((a, b) => a.coverage - b.coverage || a.score - b.score || b.text.length - a.text.length);
  while (kept.length > STORY_MAX_CANDIDATES || length > STORY_TEXT_BUDGET) {
    const spare = kept.findIndex(ending => kept.some(other => other !== ending && other.start === ending.start));
    const [removed] = kept.splice(spare < 0 ? Math.floor(kept.length / 2) : spare, 1);
    if (removed) length -= lengthOf(removed);
  }
  return pool.filter(ending => kept.includes(ending));
}

/** A chapter of a numbered guide, such as "2번 방법은". */
const CHAPTER = '([1-9])\\s*번\\s+[가-힣]';
const chapterMarks = new RegExp(`(?:^|[.!?]\\s*)${CHAPTER}`, 'g');
const chapterStart = new RegExp(`^\\s*${CHAPTER}`);
const bareAnswer = /^\s*(?:네|예|맞아요|그렇죠|감사합니다)[.!?。！？\s]*$/;
const hypothesis = /만약.*모르.*(?:확률|%)/s;

/**
 * The candidates that keep to one chapter and give what they promise. They keep their numbers, which then have gaps.
 */
export function buildVerifiedContentCandidates(
  segments: TranscriptSegment[],
  duration: number,
  length = LONGEST_SECONDS,
  options: ContentOptions = {},
): PlanCandidate[] {
  const guideStart = startOfGuide(segments);
  return buildContentCandidates(segments, duration, length, options).filter(({ start, text, cues }) => {
    const last = cues.at(-1)?.text ?? '';
    if (start < guideStart || teaser.test(last) || bareAnswer.test(last)) return false;
    if (cues.slice(1).some(cue => chapterStart.test(cue.text))) return false;
    return resolution.test(text) || !(teaser.test(text) || hypothesis.test(text));
  });
}

/** Where the first chapter of a numbered guide begins; 0 in any other source. */
function startOfGuide(segments: TranscriptSegment[]): number {
  const marks = segments.flatMap(({ start, text }) =>
    Array.from(text.trim().matchAll(chapterMarks), ([, chapter]) => ({ start, chapter })),
  );
  const isGuide = new Set(marks.map(({ chapter }) => chapter)).size >= 2;
  return (isGuide && marks[0]?.start) || 0;
}

export function buildSpeechContentCandidates(
  segments: TranscriptSegment[],
  duration: number,
  length?: number,
): PlanCandidate[] {
  return buildVerifiedContentCandidates(segments, duration, length, { speechEnds: true });
}

export function buildDiverseContentCandidates(
  segments: TranscriptSegment[],
  duration: number,
  length?: number,
): PlanCandidate[] {
  return buildVerifiedContentCandidates(segments, duration, length, { speechEnds: true, diverseEndings: true });
}
