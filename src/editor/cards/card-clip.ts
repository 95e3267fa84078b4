import type { ClipRange, EditingFields } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { segmentsInside } from '../../timeline/kept-time';

/** What a card keeps of the source, from its first to its last second. */
export function cardClip(card: Recommendation): ClipRange {
  const cuts = segmentsInside(card.cuts, card);
  const [first] = cuts;
  return first ? { start: first.start, end: cuts.at(-1)?.end ?? card.end, cuts } : { start: card.start, end: card.end };
}

/** Gives the clip the card's headline. A card without one leaves the clip the one it has. */
export function takeHeadline(clip: EditingFields, { headline }: Recommendation): void {
  if (headline) clip.headline = headline;
}

export function takeCommentary(clip: EditingFields, card: Recommendation): void {
  clip.reinterpretationNote = card.reinterpretationNote ?? '';
  clip.reinterpretationEdited = Boolean(card.reinterpretationEdited);
  clip.showReinterpretation = card.showReinterpretation !== false;
}
