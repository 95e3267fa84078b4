import type { Recommendation } from '../model/recommendation';

/** A card without texts, made from speech. */
export const testCard = (start: number, end: number, more: Partial<Recommendation> = {}): Recommendation => ({
  id: 'rec-1',
  index: 0,
  label: '추천 1',
  start,
  end,
  duration: end - start,
  source: 'transcript',
  headline: '',
  summary: '',
  cues: [],
  ...more,
});
