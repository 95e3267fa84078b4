import type { Project } from '../../model/project';
import type { ClipRange, EditingFields } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { captionPreset } from '../../model/templates';
import { headlineFor } from '../../recommend/waveform-recommendations';
import { segmentsInside } from '../../timeline/kept-time';

/** What a card keeps of the source, from its first to its last second. */
export function cardClip(card: Recommendation): ClipRange {
  const cuts = segmentsInside(card.cuts, card);
  const [first] = cuts;
  return first ? { start: first.start, end: cuts.at(-1)?.end ?? card.end, cuts } : { start: card.start, end: card.end };
}

/**
 * Gives the clip the card's headline. What the creator has written for the clip gives way only to what they have written
 * for the card. A card without a headline leaves the clip the one it has, unless that is about another of the `cards`:
 * the template's shows then.
 */
export function takeHeadline(clip: Titled, card: Recommendation, cards: readonly Recommendation[]): void {
  const { headline, headlineEdited } = card;
  const own = headlineFor([card], cards, clip.headline);
  if (clip._globalHeadlineEdited && own === clip.headline && !(headline && headlineEdited)) return;
  clip.headline = headline || own;
  // From now on the headline is the card's, and stays behind with it.
  if (clip._globalHeadlineEdited) clip._globalHeadlineEdited = undefined;
}

/** Whether the clip shows a headline of its own: neither one of the cards' nor the sample of its template. */
export function hasOwnHeadline({ headline, style }: EditingFields, cards: readonly Recommendation[]): boolean {
  const others = [captionPreset(style).headline, ...cards.map(card => card.headline)];
  return Boolean(headline?.trim() && !others.includes(headline));
}

type Titled = EditingFields & Pick<Project, '_globalHeadlineEdited'>;

export function takeCommentary(clip: EditingFields, card: Recommendation): void {
  clip.reinterpretationNote = card.reinterpretationNote ?? '';
  clip.reinterpretationEdited = Boolean(card.reinterpretationEdited);
  clip.showReinterpretation = card.showReinterpretation !== false;
}
