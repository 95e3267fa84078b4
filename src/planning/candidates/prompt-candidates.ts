import type { PlanCandidate } from '../../model/planning';
import { overlapsMostly } from '../../speech/transcript/semantic-highlights';
import { validAnswerEvidence } from './content-sentences';

// A phone's model reads a few candidates at a time: those that promise a whole story of about 36 seconds.

const soundNote = /\[[^\]]{1,16}\]/;
const music = /[♪♬]/;
const BREAK_SECONDS = 3.5;

/** Words with which somebody shows or explains something. */
const explaining =
  /먼저|처음|다음|두\s*번째|이렇게|요렇게|넣고|바르고|바르|붙는|감싸|쓰고|뿌리|타서|섞어|끓여|마시|닦아|루틴|비법|방법|이유|효과|성분|보습|수분|탄력|콜라겐|세럼|패치|크림|앰플|피부|온도|시간|제품|추천|꿀팁/g;

const lengthOf = ({ start, end }: PlanCandidate): number => Math.max(0, end - start);

function storyRichnessScore(candidate: PlanCandidate, glossary: string[]): number {
  const { text, cues } = candidate;
  const length = lengthOf(candidate);
  const words = new Set(text.match(explaining)).size;
  const explained = Math.min(12, 2 * Math.max(1, cues.length)) + Math.min(24, 4 * words);
  const notes = cues.filter(cue => soundNote.test(cue.text) || music.test(cue.text)).length;
  const breaks = notes + pausesIn(candidate);
  return lengthPoints(length) + explained + topicPoints(text, glossary) - 30 * breaks - 0.35 * Math.abs(length - 36);
}

function lengthPoints(length: number): number {
  if (length < 14) return -35;
  if (length < 18 || length > 58.5) return 0;
  if (length < 24) return 14;
  return length <= 48 ? 36 : 30;
}

function pausesIn({ cues }: PlanCandidate): number {
  return cues.filter(({ start }, index) => start - (cues[index - 1]?.end ?? start) >= BREAK_SECONDS).length;
}

function topicPoints(text: string, glossary: string[]): number {
  const compact = (part: string) => part.toLowerCase().replace(/\s+/g, '');
  const said = compact(text);
  const terms = glossary.map(compact).filter(term => term.length >= 2 && said.includes(term));
  return Math.min(24, 8 * terms.length);
}

const byStart = (a: PlanCandidate, b: PlanCandidate): number => a.start - b.start;

/** The candidates with the most promising first. */
export function rankCandidates(candidates: readonly PlanCandidate[], glossary: string[]): PlanCandidate[] {
  const scores = new Map(candidates.map(candidate => [candidate, storyRichnessScore(candidate, glossary)]));
  const scoreOf = (candidate: PlanCandidate) => scores.get(candidate) ?? 0;
  return [...candidates].sort((a, b) => scoreOf(b) - scoreOf(a) || byStart(a, b));
}

/**
 * The candidates that can become clips together: the first of the list, and each that lies not mostly in one kept
 * before it.
 */
function separateCandidates(candidates: readonly PlanCandidate[]): PlanCandidate[] {
  const kept: PlanCandidate[] = [];
  for (const candidate of candidates) {
    if (!kept.some(other => overlapsMostly(candidate, other))) kept.push(candidate);
  }
  return kept;
}

/** The best of the ranking that can become so many clips together, or as many as there can be: short ones leave room. */
function clipsTogether(ranking: readonly PlanCandidate[], count: number): PlanCandidate[] {
  const best = separateCandidates(ranking);
  if (best.length >= count) return best;
  const most = separateCandidates([...ranking].sort((a, b) => a.end - b.end || b.start - a.start));
  return most.length > best.length ? most : best;
}

/** The candidates that leave room for `more` clips; all when none does. */
export function roomyCandidates(candidates: readonly PlanCandidate[], more: number): readonly PlanCandidate[] {
  const roomy = candidates.filter(candidate => {
    const others = candidates.filter(other => other !== candidate && !overlapsMostly(other, candidate));
    return clipsTogether(others, more).length >= more;
  });
  return roomy.length ? roomy : candidates;
}

/** The candidates for the prompts, by start: up to eight, or as many as clips are wanted. */
export function selectPromptCandidates(
  candidates: readonly PlanCandidate[],
  count: number,
  glossary: string[],
): PlanCandidate[] {
  const limit = Math.max(count, Math.min(8, Math.max(2 * count + 2, 4)));
  if (candidates.length <= limit) return [...candidates];
  const ranking = rankCandidates(candidates, glossary);
  return [...new Set([...clipsTogether(ranking, count), ...ranking])].slice(0, limit).sort(byStart);
}

/** The candidates of the video's body, as long as they give enough clips: an opening and an outro say little. */
export function bodyCandidates(
  candidates: readonly PlanCandidate[],
  { duration, count }: { duration: number; count: number },
  glossary: string[],
): readonly PlanCandidate[] {
  if (duration < 90) return candidates;
  const outro = duration >= 120 ? duration - 20 : duration;
  const isInside = (candidate: PlanCandidate, from: number, least: number) =>
    candidate.start >= from && candidate.end <= outro && lengthOf(candidate) >= least;
  const isRich = (candidate: PlanCandidate) => isInside(candidate, 15, 22) && candidate.cues.length >= 3;
  const isOneScene = (candidate: PlanCandidate) =>
    isRich(candidate) && lengthOf(candidate) <= 58.5 && !soundNote.test(candidate.text) && !pausesIn(candidate);
  const bodies = [isOneScene, isRich, (candidate: PlanCandidate) => isInside(candidate, 12, 16)];
  const enough = bodies
    .map(isBody => candidates.filter(isBody))
    .find(body => clipsTogether(rankCandidates(body, glossary), count).length >= count);
  return enough ?? candidates;
}

/** The last line that gives an answer, or everything that is said; empty when neither does. */
export function candidateEvidenceQuote(candidate: PlanCandidate): string {
  const texts = [...candidate.cues.map(({ text }) => text).reverse(), candidate.text];
  return texts.find(text => validAnswerEvidence(candidate, text.trim()))?.trim() ?? '';
}
