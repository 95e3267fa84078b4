import type { Project } from '../../model/project';
import type { ClipRange, EditingFields } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { segmentsInside } from '../../timeline/kept-time';

/** What a card keeps of the source, from its first to its last second. */
export function cardClip(card: Recommendation): ClipRange {
  const cuts = segmentsInside(card.cuts, card);
  const [first] = cuts;
  return first ? { start: first.start, end: cuts.at(-1)?.end ?? card.end, cuts } : { start: card.start, end: card.end };
}

/**
 * Gives the clip the card's headline, if there is one. What the creator has written for the clip gives way only to what
 * they have written for the card.
 */
export function takeHeadline(clip: Titled, { headline, headlineEdited }: Recommendation): void {
  if (!headline || (clip._globalHeadlineEdited && !headlineEdited)) return;
  clip.headline = headline;
  // From now on the headline is the card's, and stays behind with it.
  if (clip._globalHeadlineEdited) clip._globalHeadlineEdited = undefined;
}

type Titled = EditingFields & Pick<Project, '_globalHeadlineEdited'>;

export function takeCommentary(clip: EditingFields, card: Recommendation): void {
  clip.reinterpretationNote = card.reinterpretationNote ?? '';
  clip.reinterpretationEdited = Boolean(card.reinterpretationEdited);
  clip.showReinterpretation = card.showReinterpretation !== false;
}
