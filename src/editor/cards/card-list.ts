import { canShowSubtitles } from '../../language/display-texts';
import type { ClipRange } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { isSameShort, keptSegments } from '../../timeline/kept-time';
import { isSameSpan, overlapSeconds } from '../../timeline/times';
import { cardOfClip } from '../../trimmer/trimmer-state';
import { changedInPlace } from '../core/changed';
import type { CopyTargetId, EditorState } from '../core/state';
import { cardClip } from './card-clip';
import { buildSegmentCopyList } from './card-copy';
import { isPlannedClip } from './fill-in';
import { currentMusicSuggestion } from './source-facts';

// The cards of the open editor. In memory each is known by its record, which a new search keeps; what is stored and what
// the trimmer tells names its place in the list.

/** The card that the clip was made from. Where that was in an earlier session, its times tell it. */
export const clipCard = ({ waveRecommendations, madeFrom, p }: EditorState): Recommendation | undefined =>
  cardOfClip(waveRecommendations, p, madeFrom);

/** Whether the clip was made from this card, also where the creator has trimmed it since. */
export const isMadeFrom = (editor: EditorState, card: Recommendation): boolean =>
  clipCard(editor) === card || (editor.madeFrom === card && overlapSeconds(card, editor.p) > 0);

/** The places of the ticked cards. */
export function tickedCards({ selectedWaveRecs, waveRecommendations }: EditorState): number[] {
  return selectedWaveRecs.filter(index => waveRecommendations[index]);
}

/** Whether the clip plays this card, also where the creator has trimmed it since or joined it with others. */
export function playsCard(editor: EditorState, card: Recommendation): boolean {
  const { p, madeFrom } = editor;
  // The range of a new project only happens to lie in a card.
  if (!isPlannedClip(editor) && !hasSavedTrimEdits(editor)) return false;
  const known = clipCard(editor);
  if (known === card) return true;
  const isPart = madeFrom === card || Boolean(p.joinedAt?.length);
  if (isPart) return keptSegments(p).some(segment => overlapSeconds(segment, card) > 0);
  // A project that is opened again has forgotten what its clip was made from.
  return !known && !madeFrom && isSameShort(p, card);
}

/** Whether a collected range is a take of this card, and doesn't just reach into it from another one. */
export const isTakeOf = ({ waveRecommendations }: EditorState, range: ClipRange, card: Recommendation): boolean =>
  isSameShort(range, card) &&
  waveRecommendations.every(other => overlapSeconds(other, range) <= overlapSeconds(card, range));

/** Whether a text of the open range is this card's too. */
export const sharesTexts = (editor: EditorState, card: Recommendation): boolean => isTakeOf(editor, editor.p, card);

/**
 * The card whose texts are those of the clip: the previewed one, else the ticked one, else the one that the clip was made
 * from, or the first. −1 with several ticks.
 */
export function loneCard(editor: EditorState): number {
  const [ticked, second] = tickedCards(editor);
  if (second !== undefined) return -1;
  const { previewedCard, waveRecommendations } = editor;
  const card = previewedCard ?? (ticked === undefined ? clipCard(editor) : undefined);
  const place = card ? waveRecommendations.indexOf(card) : -1;
  return place < 0 ? (ticked ?? 0) : place;
}

/** The place of the only ticked card while the clip is another part of the source; −1 where nobody could mix them up. */
export function cardBesideClip(editor: EditorState): number {
  const { p, waveRecommendations, manualSelections } = editor;
  const [index = -1, second] = tickedCards(editor);
  const card = waveRecommendations[index];
  if (!card || second !== undefined || manualSelections.length || isPlannedClip(editor)) return -1;
  const isClip = isSameSpan(cardClip(card), p) || (clipCard(editor) === card && hasSavedTrimEdits(editor));
  return isClip ? -1 : index;
}

/** Ticks these cards and no others. The texts of the clip follow the ticks again, unless a previewed card is the clip. */
export function setTicks(editor: EditorState, selectedWaveRecs: number[], previewedCard?: Recommendation): void {
  Object.assign(editor, { selectedWaveRecs, previewedCard } satisfies Partial<EditorState>);
}

/** The target under which a card's texts are edited. Those of an only card are the clip's. */
export function targetOf({ waveRecommendations }: EditorState, index: number): CopyTargetId {
  return waveRecommendations.length > 1 ? `rec:${index}` : 'shared';
}

/** Makes a card's texts the ones to write on, and ticks it alone unless several are ticked. */
export function workOnCard(editor: EditorState, index: number): void {
  setTicks(editor, loneCard(editor) >= 0 ? [index] : editor.selectedWaveRecs);
  editor.activeCopyTarget = targetOf(editor, index);
}

/** Whether the creator has changed what is said or kept in a card. */
export const isEditedCard = ({ _cuesEdited, _origCues, cuts }: Recommendation): boolean =>
  Boolean(_cuesEdited || _origCues || cuts?.length);

/** The place of the best card in the list. */
export function defaultRecIndex({ waveRecKind, waveRecommendations: cards }: EditorState): number {
  return Math.max(0, waveRecKind === 'music' ? cards.findIndex(card => card.isPeakClimax) : 0);
}

/** Whether a card only stands in until something is known of the source: then cards are spread evenly over it. */
export const isStandIn = ({ source }: Recommendation): boolean => source === 'default';

/**
 * Whether the creator has shaped the clip. What they move leaves steps of undo; the range from 0 to 10 s of a new
 * project and that of a card that stands in are where the editor has put it.
 */
export function hasSavedTrimEdits({ p, manualSelections, waveRecommendations: cards }: EditorState): boolean {
  const isNewRange = Math.abs(p.start || 0) <= 0.05 && Math.abs((p.end || 10) - 10) <= 0.25;
  const isOwnRange = !isNewRange && !cards.some(card => isStandIn(card) && isSameSpan(card, p));
  return (
    isOwnRange ||
    Boolean(p.cuts?.length || p.trimHistory?.past.length || manualSelections.length || p._subtitlesUserEdited) ||
    cards.some(isEditedCard)
  );
}

/** Ticks this card alone and makes its texts the ones to write on. */
export function chooseCard(editor: EditorState, index: number): void {
  setTicks(editor, [index]);
  editor.activeCopyTarget = targetOf(editor, index);
  editor.p.segmentCopy = undefined;
}

/** Makes several ticked cards the segments of one short, each with its texts. */
export function joinTickedCards(editor: EditorState): void {
  const { p, waveRecommendations, manualSelections } = editor;
  const wasJoined = Boolean(p.segmentCopy?.length);
  p.segmentCopy = buildSegmentCopyList(editor);
  if (p.segmentCopy) p.segmentCopyMode ??= 'per-segment';
  if (Boolean(p.segmentCopy) === wasJoined || manualSelections.length) return;
  // The switch of the commentary was that of one card, and is now that of all; or the other way round.
  const cards = p.segmentCopy ?? [waveRecommendations[loneCard(editor)]];
  p.showReinterpretation = cards.some(card => card?.showReinterpretation !== false);
  editor.showCards();
}

/** Brings all cards in line with whether the clip hides its subtitles: the shorts that are made of them show the same. */
export function hideCardsAsClip({ p, waveRecommendations }: EditorState): void {
  const hidden = Boolean(p.hideSubtitles);
  for (const card of waveRecommendations) if (Boolean(card.hideSubtitles) !== hidden) card.hideSubtitles = hidden;
}

/** Hides or shows the subtitles of the clip and of all cards. Picture and voice stay. */
export function hideSubtitles(editor: EditorState, hidden: boolean, { silent = false } = {}): void {
  const { p } = editor;
  p.hideSubtitles = hidden;
  hideCardsAsClip(editor);
  // A creator who is told that they show again has to see them; a box in the caption tab is for itself.
  if (!hidden && !silent && canShowSubtitles(p)) p.autoSubtitles = true;
  changedInPlace(editor, 'look');
  if (silent) return;
  editor.toast(hidden ? '글자가 안 맞을 때 영상만 깔끔하게 보이도록 자막을 숨겼어요.' : '자막을 다시 표시해요.');
}

/** What the trimmer is told about the cards, when it is mounted and later. */
export function cardOptions(editor: EditorState) {
  return {
    musicTargetDuration: editor.waveMusicTarget,
    musicPreRoll: editor.waveMusicPreRoll,
    musicPhraseStyle: editor.waveMusicPhraseStyle,
    musicCustomPhrase: editor.waveMusicCustomPhrase,
    musicSuggestion: currentMusicSuggestion(editor),
    segmentCopyMode: editor.p.segmentCopyMode ?? 'per-segment',
    // That of a single card says nothing about several.
    showReinterpretation: !editor.p.segmentCopy?.length || editor.p.showReinterpretation !== false,
  } as const;
}

/** Shows the cards as they are now in the trimmer. */
export function showCards(editor: EditorState): void {
  if (!editor.trimmer) return;
  const options = cardOptions(editor);
  editor.trimmer.setRecommendations(editor.waveRecommendations, editor.selectedWaveRecs, editor.waveRecStatus, {
    ...options,
    musicSuggestion: options.musicSuggestion ?? null,
    count: editor.waveRecCount,
    kind: editor.waveRecKind,
  });
}
