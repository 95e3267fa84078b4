import type { BatchSession } from '../../model/batch-job';
import { hangul } from '../../shared/script-classes';

// What the planner on the phone is told about a source besides its transcript. For Korean speech Korean texts go first.

interface VideoFacts {
  title?: string;
  description?: string;
  tags?: string[];
}

const TEXTS = [
  ['sourceDescription', 'description'],
  ['sourceHintTitle', 'title'],
] as const;

/** Whether a text helps with the job's speech. */
export const suits = ({ aiLanguage }: BatchSession, text: string | undefined): boolean =>
  Boolean(text) && (aiLanguage !== 'korean' || hangul.test(text ?? ''));

type Hints = Pick<BatchSession, 'sourceDescription' | 'sourceHintTitle' | 'sourceTags'>;

/** Finds the hints that earlier jobs of the video and the app's own catalog have for a job. */
export async function knownHints(batch: BatchSession, history: BatchSession[]): Promise<Hints> {
  const { CELEBRITY_PRODUCT_VIDEOS: rows } = await import('../../catalog/seeds/celebrity-product-catalog');
  const { sourceYoutubeId: videoId, name, sourceDescription, sourceHintTitle, sourceTags } = batch;
  const hints: Hints = { sourceDescription, sourceHintTitle, sourceTags };
  const opening = name
    .replace(/^\s*직접\s*선택\s*\d*\s*·\s*/, '')
    .trim()
    .slice(0, 18);
  const row = rows.find(({ id, title }) => id === videoId || (opening && title?.slice(0, 18) === opening));
  for (const [hint, fact] of TEXTS) if (row && !suits(batch, hints[hint])) hints[hint] = row[fact];
  if (!videoId) return hints;

  const earlier = history.find(
    job => job.id !== batch.id && job.sourceYoutubeId === videoId && (job.sourceDescription || job.sourceTags?.length),
  );
  for (const [hint] of TEXTS) if (!hints[hint] && suits(batch, earlier?.[hint])) hints[hint] = earlier?.[hint];
  if (!hints.sourceTags?.length && earlier?.sourceTags) hints.sourceTags = earlier.sourceTags;
  return hints;
}

/** The job with what the video site has just said of its source. */
export function withSiteHints(batch: BatchSession, facts: VideoFacts): BatchSession {
  const hints: Hints = {};
  for (const [hint, fact] of TEXTS) {
    if (facts[fact] && (!batch[hint] || suits(batch, facts[fact]))) hints[hint] = facts[fact];
  }
  if (facts.tags?.length) hints.sourceTags = facts.tags;
  return { ...batch, ...hints };
}
