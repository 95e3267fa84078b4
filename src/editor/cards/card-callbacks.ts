import type { Recommendation, RecommendationCue } from '../../model/recommendation';
import { captionPreset } from '../../model/templates';
import { isAbort } from '../../shared/abort';
import { messageOf } from '../../shared/text';
import { keptSegments, linesHeard } from '../../timeline/kept-time';
import { manualClipSelection } from '../../timeline/manual-clips';
import { previewSteps } from '../../timeline/range-list';
import { clamp, isSameSpan, tenth } from '../../timeline/times';
import type { RecCopyPatch, RecCueUpdate, RecommendationCallbacks } from '../../trimmer/audio-trimmer';
import { changedInPlace, repaint } from '../core/changed';
import type { EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import { isCollectedCard, leaveCollectedRange, takeCorrections, tellOthers, tellRanges } from './apply-card';
import { cardClip, hasOwnHeadline, takeCommentary, takeHeadline } from './card-clip';
import { correctLines, ensureWaveRecCopy, isRangeWithTexts } from './card-copy';
import {
  chooseCard,
  clipCard,
  hideSubtitles,
  isMadeFrom,
  joinTickedCards,
  loneCard,
  playsCard,
  setTicks,
  sharesTexts,
  targetOf,
  tickedCards,
  workOnCard,
} from './card-list';
import { setCardLines, setSubtitles } from './clip-edits';
import { fillIn, isPlannedClip } from './fill-in';
import { currentMusicPhrase } from './source-facts';
import { linesInCard } from './source-lines';

export const SHARED_NOTICE = '합본 영상 전체에 공통 제목·하단 해설 1개를 표시해요.';

/**
 * What follows when the creator works with the cards in the trimmer. The trimmer has copies; the cards of the record
 * count.
 */
export function cardCallbacks(editor: EditorState): Required<RecommendationCallbacks> {
  const { p, toast, analysisCallbacks } = editor;
  return {
    onRecommendationKindChange: analysisCallbacks.onRecommendationKindChange,
    onMusicTuningChange: analysisCallbacks.onMusicTuningChange,
    onRecommendationCountChange(count) {
      editor.refreshRecommendations(count);
      const what = editor.waveRecKind === 'music' ? currentMusicPhrase(editor).shortLabel : '추천';
      toast(`${what} 구간을 ${count}개로 다시 분석했어요.`);
    },
    onDismissMusicSuggestion() {
      editor.musicHintDismissed = true;
    },

    onToggleRecommendation: (_, isTicked, checked) => tick(editor, checked, isTicked),
    onSelectAllRecommendations(_, checked) {
      // The clip stays where it is, so a previewed card stays its card.
      setTicks(editor, checked, editor.previewedCard);
      joinTickedCards(editor);
      if (!checked.length) takeOwnTexts(editor);
      changedInPlace(editor, 'range');
    },
    onToggleExpandRecommendation(expanded) {
      fillIn(editor, () => {
        editor.expandedWaveRecs = new Set(expanded);
      });
    },

    onPreviewRecommendation: (index, _, checked) => previewCard(editor, index, checked),
    onPlayFrom: (index, _, time) => playFrom(editor, index, time),
    onPlayCueLine: editor.playSingleCueLine,

    onUpdateRecCues: (index, cues, update) => takeLines(editor, index, cues, update),
    onUpdateRecCopy: (index, patch) => takeCopy(editor, index, patch),
    onEditSubtitles: index => editSubtitles(editor, index),
    onToggleHideSubtitles: hidden => hideSubtitles(editor, hidden),

    onSegmentCopyModeChange(mode, pick) {
      p.segmentCopyMode = mode;
      const card = pick && editor.waveRecommendations[pick.pickIndex];
      if (card && mode === 'shared') shareText(editor, card, pick.pickKind);
      else {
        toast(
          mode === 'shared' ? SHARED_NOTICE : '추천 구간이 바뀔 때마다 해당 추천의 제목·하단 해설로 자동 전환해요.',
        );
      }
      changedInPlace(editor, 'copy');
    },
    onSegmentLevelChange(changes) {
      Object.assign(p, changes);
      changedInPlace(editor, 'look');
    },
    onRecommendCombinedHeadline: (customIndices, options) =>
      void editor.runAiTitleRecommendation({ ...options, customIndices }),
    onRecommendCombinedCommentary: (customIndices, options) =>
      void editor.runRecommendReinterpretation({ ...options, customIndices }),
    onGenerateRecommended: (checked, options) => void editor.runRecommendedGeneration(checked, options),
  };
}

/** The card at a place, with all its texts. */
function cardAt(editor: EditorState, index: number): Recommendation | undefined {
  const card = editor.waveRecommendations[index];
  if (card) ensureWaveRecCopy(editor, card, index);
  return card;
}

const isStageFree = ({ ready, analyzing, exporting }: EditorState): boolean => ready && !analyzing && !exporting;

// Ticks

/** Takes the ticks. A card that is ticked alone becomes the clip, unless ranges are being collected. */
function tick(editor: EditorState, checked: number[], isTicked: boolean): void {
  const { p, manualSelections } = editor;
  setTicks(editor, checked);
  const [index = -1, second] = tickedCards(editor);
  const card = cardAt(editor, index);
  if (card && second === undefined && !manualSelections.length) {
    // A clip that was made from the card stays as the creator has trimmed it since.
    const isShown = !isTicked && isMadeFrom(editor, card);
    trimStep(editor, () => {
      chooseCard(editor, index);
      if (!isShown) editor.applyCard(card);
      takeHeadline(p, card, editor.waveRecommendations);
      takeCommentary(p, card);
      changedInPlace(editor, 'range');
    });
    if (!isShown) editor.seekStage(p.start);
    return;
  }
  joinTickedCards(editor);
  changedInPlace(editor, 'range');
}

/**
 * Gives the clip the texts of the card that it was made from, where it has those of another: one that is played while
 * several are ticked leaves them as they are.
 */
function takeOwnTexts(editor: EditorState): void {
  const { p, waveRecommendations: cards, manualSelections } = editor;
  const card = clipCard(editor);
  if (!card || manualSelections.length) return;
  if (card.headlineEdited || !hasOwnHeadline(p, cards)) takeHeadline(p, card, cards);
  const { reinterpretationNote: note } = p;
  const isOthers = note && cards.some(other => other !== card && other.reinterpretationNote === note);
  if (card.reinterpretationEdited || isOthers) takeCommentary(p, card);
}

// Playing

function listenToStage(editor: EditorState): void {
  editor.stopSingleCuePlay({ pauseVideo: false });
  editor.stageMuted = false;
  editor.syncStageAudio();
}

/**
 * Whether the clip takes the headline of the card that plays. One that the creator chose for several cards isn't
 * replaced.
 */
function takesHeadline(editor: EditorState): boolean {
  const { headline, style } = editor.p;
  return loneCard(editor) >= 0 || !headline || headline === captionPreset(style).headline;
}

/** Plays a card. The trimmer has made it the range already, and takes all of this as one step of undo. */
function previewCard(editor: EditorState, index: number, checked: number[]): void {
  const { p, duration } = editor;
  const card = cardAt(editor, index);
  if (!card || !isStageFree(editor)) return;
  setTicks(editor, checked, card);
  listenToStage(editor);
  editor.activeCopyTarget = targetOf(editor, index);
  // A collected range that plays the card is heard as the creator has made it.
  const isCollected = isCollectedCard(editor, card);
  if (!isCollected) takePreviewedCard(editor, card);
  try {
    const clip = {
      ...manualClipSelection(p, duration),
      segmentCopy: undefined,
      segmentCopyMode: undefined,
      _globalHeadlineEdited: loneCard(editor) >= 0 && p._globalHeadlineEdited,
    };
    if (!isCollected) {
      takeHeadline(clip, card, editor.waveRecommendations);
      takeCommentary(clip, card);
    }
    editor.startRangePreview(previewSteps([clip], duration).map(step => ({ ...step, index })));
  } catch (error) {
    editor.toast(messageOf(error, '미리 볼 구간을 확인해주세요.'));
  }
}

function takePreviewedCard(editor: EditorState, card: Recommendation): void {
  leaveCollectedRange(editor, card);
  // A part in which nobody speaks can be listened to without losing the subtitles.
  const lines = linesHeard(linesInCard(editor, card), keptSegments(cardClip(card)));
  const cues = lines.length > 0 || card._cuesEdited === true;
  editor.applyCard(card, { headline: takesHeadline(editor), commentary: loneCard(editor) >= 0, cues });
  changedInPlace(editor, 'range');
}

function playFrom(editor: EditorState, index: number, time: number): void {
  const { p, video } = editor;
  const card = cardAt(editor, index);
  if (!card || !video || !isStageFree(editor)) return;
  listenToStage(editor);
  workOnCard(editor, index);
  trimStep(editor, () => {
    leaveCollectedRange(editor, card);
    editor.applyCard(card, { headline: takesHeadline(editor), commentary: false });
    changedInPlace(editor, 'range');
  });
  editor.seekStage(clamp(time, p.start, p.end - 0.08));
  video.play().catch(error => {
    // A pause right after the start is no refusal.
    if (!isAbort(error)) editor.toast('재생 버튼을 다시 눌러주세요.');
  });
}

// Lines

function takeLines(editor: EditorState, index: number, cues: RecommendationCue[], update: RecCueUpdate): void {
  const { p, waveRecKind } = editor;
  const card = editor.waveRecommendations[index];
  if (!card) return;
  const { cues: linesBefore } = card;
  const isClip = isSameSpan(card, p) || isSameSpan(cardClip(card), p);
  const { activate, isCorrection, keepsRange, recStart = card.start, recEnd = card.end, ...others } = update;
  const { _baseStart, _baseEnd, ...marks } = others;
  const staysAsTrimmed = keepsRange && (isClip || playsCard(editor, card));
  const before = keepsRange ? [...card.cues, ...linesInCard(editor, card)] : [];
  const setLines = () => {
    setCardLines(card, cues);
    if (!staysAsTrimmed) return;
    takeCorrections(editor, card, before, p);
    p._subtitlesUserEdited = true;
  };
  if (isCorrection) correctLines(editor, setLines);
  else if (update._cuesEdited) setLines();
  // Going to a line makes none of them the creator's, and says nothing new.
  else card.cues = structuredClone(cues);
  Object.assign(card, structuredClone(marks), { start: recStart, end: recEnd, duration: tenth(recEnd - recStart) });
  card._baseStart ??= _baseStart;
  card._baseEnd ??= _baseEnd;
  if (keepsRange) tellRanges(editor, card, before);
  if (update._cuesEdited) tellOthers(editor, card, linesBefore);
  if (activate) workOnCard(editor, index);
  if (staysAsTrimmed) {
    changedInPlace(editor, 'range', 'lines');
    return;
  }

  const becomesClip = activate || card.cuts || card._cutsCleared;
  const take = () => {
    // The commentary of the clip stays, unless it was another card's.
    const commentary = !isClip && activate === true && loneCard(editor) === index;
    if (becomesClip && !isClip) leaveCollectedRange(editor, card);
    if (becomesClip) editor.applyCard(card, { headline: activate || takesHeadline(editor), commentary });
    else if (isClip) setSubtitles(p, linesHeard(cues, keptSegments(p)), waveRecKind);
    changedInPlace(editor, 'range', 'lines');
  };
  // Other lines in the clip are no trimming; going to another card is, and so are cut-out pauses that come back.
  const keepsCuts = JSON.stringify(cardClip(card).cuts) === JSON.stringify(p.cuts);
  if (becomesClip && !(isClip && keepsCuts)) trimStep(editor, take);
  else take();
}

function editSubtitles(editor: EditorState, index: number): void {
  const card = cardAt(editor, index);
  if (!card || !isStageFree(editor)) return;
  editor.rangePreview?.stop();
  leaveCollectedRange(editor, card);
  workOnCard(editor, index);
  editor.applyCard(card);
  changedInPlace(editor, 'range');
  editor.seekStage(editor.p.start);
  goToTexts(editor);
  editor.toast(`${card.label} 구간의 제목·자막·하단 해설 편집 화면으로 전환했어요.`);
}

// Headline and commentary

/** Opens the caption tab. A step back leads to the trim tab again. */
function goToTexts(editor: EditorState): void {
  editor.jumpedFromTab = 'trim';
  editor.tab = 'caption';
  repaint(editor);
}

function takeCopy(editor: EditorState, index: number, patch: RecCopyPatch): void {
  const card = cardAt(editor, index);
  if (!card) return;
  const target = targetOf(editor, index);
  if ('activate' in patch) {
    // The texts of the card were only unfolded, which mustn't make it the range of a planned clip.
    if (!isPlannedClip(editor)) editor.selectCopyTarget(target);
    return;
  }
  if ('action' in patch && patch.action === 'jump-caption') {
    if (isRangeWithTexts(editor) && !sharesTexts(editor, card)) {
      // The fields of the caption tab are those of the open range, until the card takes its place.
      trimStep(editor, () => editSubtitles(editor, index));
    } else {
      editor.selectCopyTarget(target);
      goToTexts(editor);
    }
    editor.focusEditorField('#edit-headline');
    return;
  }
  editor.activeCopyTarget = target;
  if ('action' in patch) {
    const options = { targetRecIndex: index, rerecommend: patch.action.startsWith('rere') };
    void (patch.action.endsWith('note')
      ? editor.runRecommendReinterpretation(options)
      : editor.runAiTitleRecommendation(options));
    return;
  }
  editor.applyCopyPatchToActiveTarget(patch, card);
}

/** Makes the headline or commentary of one card stand over the whole of a combined short. */
function shareText(editor: EditorState, card: Recommendation, kind: 'headline' | 'note'): void {
  const { p, toast } = editor;
  editor.activeCopyTarget = 'shared';
  if (kind === 'note') {
    takeCommentary(p, card);
    p.reinterpretationEdited = true;
    toast(`${card.label} 하단 해설을 공통 해설로 선택했어요.`);
  } else if (card.headline) {
    p.headline = card.headline;
    p._globalHeadlineEdited = true;
    toast(`${card.label} 제목을 공통 상단 제목으로 선택했어요.`);
  }
}
