import type { PlanCandidate } from '../../model/planning';
import type { TimeSpan } from '../../model/ranges';

// Which passages of a transcript would make a good short, judged by the nearness of their meaning to a few themes.

export const highlightThemes = [
  {
    category: '실용적인 설명',
    query: 'query: A useful practical tip, an important lesson, or a clear explanation of how to solve a problem.',
  },
  {
    category: '질문과 답변',
    query: 'query: A direct question followed by a complete and informative answer.',
  },
  {
    category: '반전과 경험',
    query: 'query: A surprising discovery, an unexpected result, or a mistake that teaches a memorable lesson.',
  },
  {
    category: '완결된 이야기',
    query: 'query: A compelling self-contained story with a problem, a meaningful detail, and a resolution.',
  },
  {
    category: '핵심 결론',
    query: 'query: The central point, a strong conclusion, or a memorable statement that summarizes the topic.',
  },
] as const;

export const fillerQueries = [
  'query: Empty greetings, introductions, advertisements, thanks, repetitive filler, or routine unimportant details.',
  'query: An ordinary description of objects in a room, the surroundings, or routine details without an explanation, a lesson, a problem or a meaningful event.',
  'query: An announcement of what will be discussed later, a recording test, or comments about testing an editing system instead of explaining the actual topic.',
] as const;

interface PassageScore {
  /** How much the passage is worth showing: `positiveScore` less `fillerScore`. */
  semanticScore: number;
  positiveScore: number;
  fillerScore: number;
  /** Korean name of the nearest theme. */
  category: string;
}

type Vector = ArrayLike<number>;

/** The score up to which a passage is filler. */
const WORTH_SHOWING = 0.015;
/** How much a passage loses for saying what a picked one says already. */
const REPETITION = 0.12;

/** The cosine between two vectors, −1 to 1; 0 when one has no direction. */
export function cosine(a: Vector, b: Vector): number {
  if (!a.length || a.length !== b.length) throw new Error('문장 분석 벡터가 일치하지 않아요.');
  const length = Math.sqrt(dot(a, a) * dot(b, b));
  return length ? dot(a, b) / length : 0;
}

function dot(a: Vector, b: Vector): number {
  let sum = 0;
  for (let index = 0; index < a.length; index++) sum += (a[index] ?? 0) * (b[index] ?? 0);
  return sum;
}

/** Scores a passage by its nearness to `references`: the vectors of the five themes, then those of the fillers. */
export function scorePassage(vector: Vector, references: Vector[]): PassageScore {
  if (references.length <= highlightThemes.length) throw new Error('AI 분석 기준이 부족해요.');
  const nearness = references.map(reference => cosine(vector, reference));
  const themes = nearness.slice(0, highlightThemes.length);
  const positiveScore = Math.max(...themes);
  const fillerScore = Math.max(...nearness.slice(highlightThemes.length));
  return {
    semanticScore: positiveScore - fillerScore,
    positiveScore,
    fillerScore,
    category: highlightThemes[themes.indexOf(positiveScore)]?.category ?? '',
  };
}

/** The best `count` candidates at most, by start. The i-th vector belongs to the i-th candidate. */
export function rankSemanticHighlights(
  candidates: PlanCandidate[],
  vectors: Vector[],
  references: Vector[],
  count: number,
): (PlanCandidate & PassageScore)[] {
  if (candidates.length !== vectors.length) throw new Error('AI 분석 결과 개수가 맞지 않아요.');
  const passages = candidates.map((candidate, index) => {
    const vector = vectors[index] ?? [];
    return { vector, clip: { ...candidate, ...scorePassage(vector, references) } };
  });
  type Passage = (typeof passages)[number];
  const picked: Passage[] = [];
  const repetition = ({ vector }: Passage) =>
    picked.length ? Math.max(...picked.map(other => cosine(vector, other.vector))) : 0;

  let free = passages.filter(({ clip }) => clip.semanticScore > WORTH_SHOWING);
  while (picked.length < count) {
    const values = free.map(passage => passage.clip.semanticScore - REPETITION * repetition(passage));
    const best = free[values.indexOf(Math.max(...values))];
    if (!best) break;
    picked.push(best);
    free = free.filter(passage => passage !== best && !overlapsMostly(passage.clip, best.clip));
  }
  return picked.map(({ clip }) => clip).sort((a, b) => a.start - b.start);
}

/** True when two spans share more than half of the shorter one. */
export function overlapsMostly(a: TimeSpan, b: TimeSpan): boolean {
  const shared = Math.min(a.end, b.end) - Math.max(a.start, b.start);
  return shared > Math.min(a.end - a.start, b.end - b.start) / 2;
}
