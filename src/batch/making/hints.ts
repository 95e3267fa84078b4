import type { BatchSession } from '../../model/batch-job';
import { hangul } from '../../shared/script-classes';

// What the planner on the phone is told about a source besides its transcript. For Korean speech Korean texts go first.

export interface VideoFacts {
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

/** Gives a job the hints that earlier jobs of its video and the app's own catalog have. */
export async function addKnownHints(batch: BatchSession, history: BatchSession[]): Promise<void> {
  const { CELEBRITY_PRODUCT_VIDEOS: rows } = await import('../../catalog/seeds/celebrity-product-catalog');
  const { sourceYoutubeId: videoId, name } = batch;
  const opening = name
    .replace(/^\s*직접\s*선택\s*\d*\s*·\s*/, '')
    .trim()
    .slice(0, 18);
  const row = rows.find(({ id, title }) => id === videoId || (opening && title?.slice(0, 18) === opening));
  for (const [hint, fact] of TEXTS) if (row && !suits(batch, batch[hint])) batch[hint] = row[fact];
  if (!videoId) return;

  const earlier = history.find(
    job => job.id !== batch.id && job.sourceYoutubeId === videoId && (job.sourceDescription || job.sourceTags?.length),
  );
  for (const [hint] of TEXTS) if (!batch[hint] && suits(batch, earlier?.[hint])) batch[hint] = earlier?.[hint];
  if (!batch.sourceTags?.length && earlier?.sourceTags) batch.sourceTags = earlier.sourceTags;
}

/** Gives a job what the video site has just said of its source. */
export function addSiteHints(batch: BatchSession, facts: VideoFacts): void {
  for (const [hint, fact] of TEXTS) {
    if (facts[fact] && (!batch[hint] || suits(batch, facts[fact]))) batch[hint] = facts[fact];
  }
  if (facts.tags?.length) batch.sourceTags = facts.tags;
}
