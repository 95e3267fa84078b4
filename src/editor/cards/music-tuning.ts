import { buildMusicRecommendationHeadline, buildMusicRecommendationNote } from '../../copy/music-phrase';
import { normalizeMusicClimaxConfig, writeStoredMusicPhrase } from '../../copy/music-settings';
import type { MusicClimaxConfig, Recommendation, RecommendKind } from '../../model/recommendation';
import { musicSummary } from '../../recommend/waveform-recommendations';
import type { MusicTuning } from '../../trimmer/audio-trimmer';
import { changedInPlace } from '../core/changed';
import type { EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import { hasOwnHeadline, takeCommentary, takeHeadline } from './card-clip';
import { isRangeWithTexts } from './card-copy';
import { loneCard, setTicks } from './card-list';
import { found, moveToBest, musicAim } from './card-search';
import { currentMusicPhrase, sourceTitleHint } from './source-facts';
import { linesOfSource } from './source-lines';

// What the creator looks for in the source: talk or a part of a song, and how long that is and what it is called.

export function changeKind(editor: EditorState, kind: RecommendKind): void {
  editor.waveRecKind = kind;
  editor.trimmer?.setCues(linesOfSource(editor));
  searchAnew(editor);
  const { shortLabel } = currentMusicPhrase(editor);
  editor.toast(
    kind === 'music'
      ? `🎵 ${shortLabel} 모드로 빌드업+후렴 구간을 찾았어요.`
      : '💬 일반(토크) 추천구간 모드로 전환했어요.',
  );
}

export function tuneMusic(editor: EditorState, { reason, silent, ...wanted }: MusicTuning): void {
  const music = normalizeMusicClimaxConfig(wanted);
  const { targetDuration, preRoll } = music;
  const isOtherLength =
    Math.abs(targetDuration - editor.waveMusicTarget) > 0.05 || Math.abs(preRoll - editor.waveMusicPreRoll) > 0.05;
  editor.waveMusicPhraseStyle = music.phraseStyle;
  editor.waveMusicCustomPhrase = music.customPhrase;
  writeStoredMusicPhrase(music);
  const { shortLabel } = currentMusicPhrase(editor);
  if (reason && !isOtherLength) {
    renameParts(editor, music);
    if (!silent) {
      editor.showCards();
      editor.toast(`🏷️ ‘${shortLabel}’ 표현으로 적용했어요.`);
    }
    return;
  }
  editor.waveMusicTarget = targetDuration;
  editor.waveMusicPreRoll = preRoll;
  editor.waveRecKind = 'music';
  searchAnew(editor);
  const start = preRoll === 0 ? '0초(바로 후렴)' : `${preRoll}초`;
  editor.toast(`🎛️ ${shortLabel} 목표 ${targetDuration}초 · 프리롤 ${start}로 재분석했어요.`);
}

/** Looks for cards anew, and the best one becomes the clip. A collected range that is being edited stays as it is. */
function searchAnew(editor: EditorState): void {
  const { p } = editor;
  editor.rangePreview?.stop();
  editor.stopSingleCuePlay();
  // A headline that was typed on the card of the clip outlives that card.
  if (editor.waveRecommendations[loneCard(editor)]?.headlineEdited) p._globalHeadlineEdited = true;
  trimStep(editor, () => {
    setTicks(editor, []);
    editor.refreshRecommendations();
    if (!editor.manualSelections.length) moveToBest(editor);
  });
}

/** Gives a song's cards new texts, when only what its parts are called has changed. */
function renameParts(editor: EditorState, music: MusicClimaxConfig): void {
  const { p, waveRecommendations: cards } = editor;
  // What was typed for a collected range isn't renamed with the cards.
  const named = cards.filter(({ headlineEdited }) => !headlineEdited);
  const isTyped = p._globalHeadlineEdited || (isRangeWithTexts(editor) && hasOwnHeadline(p, named));
  for (const card of cards) {
    if (card.recommendKind === 'music') renamePart(editor, card, music);
  }
  if (cards.length) editor.waveRecStatus = found(musicAim(editor, '후렴'), cards);
  const card = cards[loneCard(editor)];
  if (card && !isTyped) takeHeadline(p, card, cards);
  if (card?.reinterpretationNote && !p.reinterpretationEdited) takeCommentary(p, card);
  changedInPlace(editor, 'copy');
}

function renamePart(editor: EditorState, card: Recommendation, music: MusicClimaxConfig): void {
  const { phraseStyle, customPhrase } = music;
  const { isPeakClimax } = card;
  const cues = card.cues.filter(cue => !cue.standIn);
  const options = { cues, title: sourceTitleHint(editor), phraseStyle, customPhrase };
  card.musicPhraseStyle = phraseStyle;
  card.musicCustomPhrase = customPhrase;
  card.peakBadge = currentMusicPhrase(editor).peakBadge;
  card.summary = musicSummary(card, music);
  if (!card.headlineEdited) card.headline = buildMusicRecommendationHeadline(options) || card.headline;
  if (card.reinterpretationEdited) return;
  card.reinterpretationNote = buildMusicRecommendationNote({ ...options, headline: card.headline, isPeakClimax });
}
