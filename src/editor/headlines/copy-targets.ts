import { activeSegmentCopyAtTime } from '../../language/captions';
import type { Recommendation } from '../../model/recommendation';
import { captionPreset } from '../../model/templates';
import { headlineFor } from '../../recommend/waveform-recommendations';
import { html, type Markup } from '../../shared/html';
import { holdsSpan } from '../../timeline/times';
import { isSameTrim } from '../../timeline/trim-history';
import { tellTextsToRanges } from '../cards/apply-card';
import { cardClip } from '../cards/card-clip';
import { ensureAllWaveRecCopies, isRangeWithTexts, syncAutoReinterpretation } from '../cards/card-copy';
import {
  chooseCard,
  isMadeFrom,
  joinTickedCards,
  loneCard,
  sharesTexts,
  showCards,
  tickedCards,
} from '../cards/card-list';
import { isPlannedClip } from '../cards/fill-in';
import { changed, changedInPlace } from '../core/changed';
import type { Editable } from '../core/context';
import { stageTime } from '../core/stage-data';
import type { CopyPatch, CopySnapshot, CopyTarget, CopyTargetId, EditorClick, EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import './copy-targets.css';

declare module '../core/state' {
  interface EditorCalls extends CopyTargets {}
}

interface CopyTargets {
  resolveActiveCopyTarget(): CopyTarget;
  /** The texts of the target that is being edited. `shown` is `p`, or its translated copy. */
  activeCopySnapshot(shown?: Editable): CopySnapshot;
  copyTargetTabsMarkup(): Markup;
  /** `card`: the one whose own drawer the texts come from. While a collected range is open, they aren't the active ones. */
  applyCopyPatchToActiveTarget(patch?: CopyPatch, card?: Recommendation): void;
  selectCopyTarget(target: CopyTargetId, options?: { seekVideo?: boolean }): void;
  syncProjectSegmentCopy(): void;
  /** Writes the commentary anew unless the creator has edited it. */
  syncAutoReinterpretation(): void;
}

/** Whose headline and commentary the creator writes: the clip's, those of a card, or of a segment of a combined clip. */
export function copyTargets(editor: EditorState): CopyTargets {
  return {
    resolveActiveCopyTarget: () => resolveTarget(editor),
    activeCopySnapshot: (shown = editor.p) => snapshot(editor, shown),
    copyTargetTabsMarkup: () => tabs(editor),
    applyCopyPatchToActiveTarget: (patch = {}, card) => applyPatch(editor, patch, card),
    selectCopyTarget: (target, { seekVideo = true } = {}) => selectTarget(editor, target, seekVideo),
    syncProjectSegmentCopy() {
      const { p } = editor;
      const isCombined = (p.cuts?.length ?? 0) > 1 || (p.segmentCopy?.length ?? 0) > 1;
      if (isCombined && tickedCards(editor).length > 1 && !isRangeWithTexts(editor)) joinTickedCards(editor);
    },
    syncAutoReinterpretation() {
      const { p } = editor;
      const planned = p.reinterpretationEdited ? undefined : plannedClip(editor);
      if (planned) p.reinterpretationNote = planned.reinterpretationNote;
      else syncAutoReinterpretation(editor);
    },
  };
}

/** A planned clip as it was opened, once undo has made it that clip again: no rule can write its commentary. */
function plannedClip({ p, context, openedAs }: EditorState): Editable | undefined {
  if (!isPlannedClip({ p, context })) return undefined;
  const opened: Editable = JSON.parse(openedAs);
  return isSameTrim(opened, p) ? opened : undefined;
}

export const copyTargetClicks: EditorClick[] = [
  {
    attribute: 'data-copy-target',
    run(editor, target) {
      // Beside cards that it wasn't made from, a clip's common texts can only be reached while they show.
      if (target === 'shared' && hasOwnSegments(editor)) editor.p.segmentCopyMode = 'shared';
      editor.selectCopyTarget(target as CopyTargetId);
      showCards(editor);
    },
  },
];

/** The segments of a combined clip; none for any other. */
const segmentsOf = ({ segmentCopy = [] }: Editable) => (segmentCopy.length > 1 ? segmentCopy : []);

/**
 * Whether the clip was combined from other cards than those there are now, so that its segments have texts of their
 * own.
 */
function hasOwnSegments(editor: EditorState): boolean {
  return segmentsOf(editor.p).length > 0 && tickedCards(editor).length < 2;
}

/** Brings the stage to the segment whose texts are being written, so that typing shows. */
export function showCopyTarget(editor: EditorState): void {
  const { p } = editor;
  const { kind, index } = editor.resolveActiveCopyTarget();
  const shown = activeSegmentCopyAtTime(p, stageTime(editor));
  const segments = segmentsOf(p);
  if (!segments.length) return;
  if (!shown) {
    editor.activeCopyTarget = 'shared';
    return;
  }
  const own = kind === 'rec' ? segments.find(({ recIndex }) => recIndex === index) : segments[index];
  if (!own) editor.activeCopyTarget = hasOwnSegments(editor) ? `seg:${shown.index}` : `rec:${shown.recIndex}`;
  else if (own.start !== shown.start) editor.seekStage(own.start);
}

/** The part whose texts are being edited. One that is gone gives way to the next best one. */
function resolveTarget(editor: EditorState): CopyTarget {
  const { p, waveRecommendations, activeCopyTarget } = editor;
  const segments = p.segmentCopy ?? [];
  ensureAllWaveRecCopies(editor);
  const isOnly = waveRecommendations.length < 2 && segments.length < 2;
  if (isOnly || isRangeWithTexts(editor)) return { kind: 'shared', index: -1, label: '', item: p };

  const wanted = targetAt(editor, activeCopyTarget);
  if (wanted) return wanted;
  editor.activeCopyTarget = defaultTarget(editor);
  return targetAt(editor, editor.activeCopyTarget) ?? { kind: 'shared', index: -1, label: '', item: p };
}

function defaultTarget(editor: EditorState): CopyTargetId {
  if (hasOwnSegments(editor)) return editor.p.segmentCopyMode === 'shared' ? 'shared' : 'seg:0';
  const card = loneCard(editor);
  return card < 0 ? 'shared' : `rec:${card}`;
}

function targetAt(editor: EditorState, target: CopyTargetId): CopyTarget | undefined {
  const { p, waveRecommendations: cards } = editor;
  if (target === 'shared') {
    const isShown = hasOwnSegments(editor) ? p.segmentCopyMode === 'shared' : tickedCards(editor).length > 1;
    return cards.length < 2 || isShown ? { kind: 'shared', index: -1, label: '합본 공통', item: p } : undefined;
  }
  const [kind, place] = target.split(':');
  const index = Number(place);
  if (kind === 'rec') {
    const item = cards.length > 1 ? cards[index] : undefined;
    return item && { kind, index, label: item.label, item };
  }
  const item = hasOwnSegments(editor) ? p.segmentCopy?.[index] : undefined;
  return item && { kind: 'seg', index, label: item.label || `추천 ${index + 1}`, item };
}

function snapshot(editor: EditorState, shown: Editable): CopySnapshot {
  const target = resolveTarget(editor);
  const { kind, index, label } = target;
  // The shown project may be translated, and its segments with it.
  const card = loneCard(editor) === index ? shown : target.item;
  const item = { shared: shown, rec: card, seg: shown.segmentCopy?.[index] ?? target.item }[kind];
  const isOfClip = target.kind !== 'rec' || headlineFor([target.item], editor.waveRecommendations, editor.p.headline);
  return {
    target,
    tagPrefix: label && `${label} `,
    headline: item.headline || (isOfClip && shown.headline) || captionPreset(shown.style).headline,
    reinterpretationNote: item.reinterpretationNote ?? '',
    showReinterpretation: item.showReinterpretation !== false,
  };
}

function tabs(editor: EditorState): Markup {
  const target = resolveTarget(editor);
  if (!target.label) return html``;
  const hasCards = target.kind === 'rec' || !hasOwnSegments(editor);
  const [kind, items] = hasCards
    ? (['rec', editor.waveRecommendations] as const)
    : (['seg', editor.p.segmentCopy ?? []] as const);
  const tab = (id: CopyTargetId, label: string, isActive: boolean) => html`
    <button type="button" role="tab" class="trim-copy-tab ${isActive && 'is-active'}" aria-selected="${String(isActive)}" data-copy-target="${id}">${label}</button>`;
  return html`
    <div class="trim-copy-tabs" role="tablist" aria-label="${hasCards ? '추천별' : '구간별'} 제목 및 하단 해설 선택">
      <span class="trim-copy-tabs-label">🎯 제목·하단 해설 선택:</span>
      ${items.map(({ label }, index) => tab(`${kind}:${index}`, label || `추천 ${index + 1}`, target.index === index))}
      ${(!hasCards || tickedCards(editor).length > 1) && tab('shared', '합본 공통', target.kind === 'shared')}
    </div>`;
}

function applyPatch(editor: EditorState, patch: CopyPatch, card: Recommendation | undefined): void {
  const target = resolveTarget(editor);
  if (card && isRangeWithTexts(editor)) patchCard(editor, card, patch);
  else if (target.kind === 'seg') {
    Object.assign(target.item, textsOf(patch));
    editor.p.segmentCopyMode = 'per-segment';
  } else if (target.kind === 'shared') patchClip(editor, patch);
  else patchCard(editor, target.item, patch);
  changedInPlace(editor, 'copy');
}

function patchClip(editor: EditorState, patch: CopyPatch): void {
  const { p, waveRecommendations } = editor;
  const changes = withMarks({ ...p, headlineEdited: p._globalHeadlineEdited }, patch);
  const { headlineEdited, ...texts } = changes;
  if (isRangeWithTexts(editor)) {
    // The headline stays behind with the range.
    Object.assign(p, texts, headlineEdited !== undefined && { _globalHeadlineEdited: undefined });
    // The card that it was made from has them too: either can become the film.
    // Where another card was played since, one that was made longer still holds its own.
    const isOwn = (own: Recommendation) => isMadeFrom(editor, own) || holdsSpan(p, own);
    const card = waveRecommendations.find(own => isOwn(own) && sharesTexts(editor, own));
    if (card) setTexts(editor, card, withMarks(card, patch));
    return;
  }
  Object.assign(p, texts, headlineEdited !== undefined && { _globalHeadlineEdited: headlineEdited });
  const [card, second] = waveRecommendations;
  if (card && !second) Object.assign(card, changes);
}

function patchCard(editor: EditorState, card: Recommendation, patch: CopyPatch): void {
  const changes = withMarks(card, patch);
  tellTextsToRanges(editor, card, changes);
  setTexts(editor, card, changes);
  const isOfClip = loneCard(editor) === editor.waveRecommendations.indexOf(card);
  if (isRangeWithTexts(editor) ? sharesTexts(editor, card) : isOfClip) {
    const { headlineEdited: _, ...texts } = changes;
    // A headline that is written for the card stays behind with it.
    Object.assign(editor.p, texts, texts.headline !== undefined && { _globalHeadlineEdited: undefined });
  }
}

function setTexts({ waveRecommendations, trimmer }: EditorState, card: Recommendation, changes: CopyPatch): void {
  Object.assign(card, changes);
  trimmer?.updateRecommendationCopy(waveRecommendations.indexOf(card), changes);
}

/**
 * The patch with its `…Edited` marks. A text that comes without one was written by the creator, unless it is the one
 * that stood there.
 */
function withMarks(before: CopyPatch, patch: CopyPatch): CopyPatch {
  const texts = textsOf(patch);
  const { headline, reinterpretationNote: note } = texts;
  const isNewHeadline = headline !== before.headline || before.headlineEdited === true;
  const isNewNote = note !== before.reinterpretationNote || before.reinterpretationEdited === true;
  return {
    ...texts,
    ...(headline !== undefined && { headlineEdited: patch.headlineEdited ?? isNewHeadline }),
    ...(note !== undefined && { reinterpretationEdited: patch.reinterpretationEdited ?? isNewNote }),
  };
}

/** The texts and the commentary's switch, as far as the patch gives them, without its marks. */
function textsOf({ headline, reinterpretationNote, showReinterpretation }: CopyPatch): CopyPatch {
  return {
    ...(headline !== undefined && { headline }),
    ...(reinterpretationNote !== undefined && { reinterpretationNote }),
    ...(showReinterpretation !== undefined && { showReinterpretation }),
  };
}

function selectTarget(editor: EditorState, wanted: CopyTargetId, seekVideo: boolean): void {
  const { p } = editor;
  editor.activeCopyTarget = wanted;
  const target = resolveTarget(editor);
  if (target.kind === 'rec') selectCard(editor, target.item, target.index);
  else if (target.kind === 'seg') p.segmentCopyMode = 'per-segment';
  else if (target.label && editor.waveRecommendations.length < 2) p.segmentCopyMode = 'shared';

  if (seekVideo && target.kind !== 'shared') {
    editor.seekStage(target.kind === 'rec' ? cardClip(target.item).start : target.item.start);
  }
  if (editor.tab === 'caption') changed(editor, 'copy');
  else changedInPlace(editor, 'copy');
}

/** Goes over to a card: by itself it becomes the clip. Collected ranges and combined clips stay as they are. */
function selectCard(editor: EditorState, card: Recommendation, index: number): void {
  if (loneCard(editor) < 0) {
    joinTickedCards(editor);
    return;
  }
  if (editor.manualSelections.length) return;
  trimStep(editor, () => {
    chooseCard(editor, index);
    editor.applyCard(card);
    changedInPlace(editor, 'range');
    changed(editor, 'cards');
  });
}
