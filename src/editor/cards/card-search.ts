import type { VideoCaptions } from '../../bridge/plugins';
import { isTransitionOrDanglingCommentary } from '../../copy/cue-text';
import type { Recommendation, RecommendKind } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import {
  recommendFromTranscript,
  recommendMusicClimax,
  type Speech,
  selectRecommendedSegments,
} from '../../recommend/waveform-recommendations';
import { isAbort } from '../../shared/abort';
import { normalizeYoutubeTranscript } from '../../speech/transcript/youtube-transcript';
import { keptSegments, linesHeard } from '../../timeline/kept-time';
import { clamp, LONGEST_SECONDS } from '../../timeline/times';
import { changed } from '../core/changed';
import type { EditorState } from '../core/state';
import { cardClip, hasOwnHeadline, takeHeadline } from './card-clip';
import { ensureAllWaveRecCopies, syncAutoReinterpretation } from './card-copy';
import {
  chooseCard,
  defaultRecIndex,
  isEditedCard,
  isStandIn,
  joinTickedCards,
  setTicks,
  tickedCards,
} from './card-list';
import { setSubtitles } from './clip-edits';
import { cleanTranscriptCues, fullSpanTranscript } from './cue-data';
import { fillIn, isPlannedClip } from './fill-in';
import { currentMusicPhrase, sourceTitleHint } from './source-facts';
import { hasOwnLines, spokenOf } from './source-lines';

// Cards are looked for when the creator asks, and again when more becomes known of the source: its captions, or the
// loudness of all of it.

/** Seconds of source from which a clip that nobody has shaped moves to the best card. */
export const LONG_SOURCE = 120;

/** Finds new cards, as many as `count`. The clip stays where it is. */
export function findCards(editor: EditorState, count: number, kind: RecommendKind): Recommendation[] {
  editor.waveRecCount = clamp(Math.round(count) || 3, 1, 5);
  editor.waveRecKind = kind;
  const transcript = knownSpeech(editor);
  const cards = selectRecommendedSegments({
    ...searchOptions(editor),
    kind,
    transcript,
    duration: sourceSeconds(editor),
  });
  const what = kind === 'talk' ? '자막·핵심 구간' : musicAim(editor, transcript ? '후렴' : '사운드');
  const isHeard = kind === 'talk' && !transcript;
  takeCards(editor, cards, isHeard ? `음성 분석으로 추천구간 ${cards.length}개를 표시합니다.` : found(what, cards));
  const isStale = kind === 'music' || isTransitionOrDanglingCommentary(editor.p.reinterpretationNote);
  if (isStale && !isPlannedClip(editor)) syncAutoReinterpretation(editor);
  changed(editor, 'cards');
  return editor.waveRecommendations;
}

export const found = (what: string, { length }: Recommendation[]): string =>
  `${what} ${length}개를 찾았어요 · 눌러서 미리보기`;

/** What is looked for in a song: "🎵 빌드업 3초+후렴 약 26초 킬링파트". */
export function musicAim(editor: EditorState, part: string): string {
  const { waveMusicPreRoll, waveMusicTarget } = editor;
  const start = waveMusicPreRoll === 0 ? '바로 후렴' : `빌드업 ${waveMusicPreRoll}초`;
  return `🎵 ${start}+${part} 약 ${waveMusicTarget}초 ${currentMusicPhrase(editor).shortLabel}`;
}

const sourceSeconds = ({ duration, p }: EditorState): number => duration || p.duration || LONGEST_SECONDS;

/** What is said in the whole source: its transcript, else subtitles that cover it. */
function knownSpeech(editor: EditorState): Speech | undefined {
  const { editorTranscript, p } = editor;
  return editorTranscript?.length ? editorTranscript : fullSpanTranscript(p.subtitleCues, sourceSeconds(editor));
}

function searchOptions(editor: EditorState) {
  const { fullWaveformPeaks: peaks, duration } = editor;
  return {
    count: editor.waveRecCount,
    title: sourceTitleHint(editor),
    targetDuration: editor.waveMusicTarget,
    preRoll: editor.waveMusicPreRoll,
    phraseStyle: editor.waveMusicPhraseStyle,
    customPhrase: editor.waveMusicCustomPhrase,
    peaks,
    view: peaks && { start: 0, end: duration },
  };
}

/**
 * Takes newly found cards. One that is found again keeps its tick, and what the creator has written and changed on it.
 */
function takeCards(editor: EditorState, cards: Recommendation[], status: string): void {
  const { p, waveRecommendations: before } = editor;
  const ticked = tickedCards(editor).flatMap(index => before[index] ?? []);
  const places = cards.flatMap((card, index) => (ticked.some(other => isSameCard(other, card)) ? [index] : []));
  // After a reset of the range the project has none: then the first one, which becomes the range, begins anew.
  const [renewed] = p.recommendations ? [] : cards;
  const own = [...before, ...(editor.cardsAside ?? [])].filter(
    card => isOwnCard(card) && !(renewed && isSameCard(card, renewed)),
  );
  editor.waveRecommendations = cards.map(card => {
    const { id, index, label } = card;
    const known = own.find(other => isSameCard(other, card));
    return known ? Object.assign(known, { id, index, label }) : card;
  });
  editor.cardsAside = own.filter(card => !editor.waveRecommendations.includes(card));
  editor.waveRecStatus = cards.every(isStandIn) ? `추천구간 ${cards.length}개를 고르게 나눠 표시합니다.` : status;
  setTicks(editor, places.length ? places : [defaultRecIndex(editor)]);
  // The places have changed: the texts to write on are those of the ticked card again.
  editor.activeCopyTarget = 'shared';
  ensureAllWaveRecCopies(editor);
  // Texts of segments that were ticked go with their ticks; those of a clip that was combined earlier are its own.
  if (ticked.length > 1) joinTickedCards(editor);
}

const isOwnCard = (card: Recommendation): boolean =>
  Boolean(isEditedCard(card) || card.headlineEdited || card.reinterpretationEdited);

/** Whether a new card is a known one, found again. Only its kind and the span that it was found with tell. */
function isSameCard(known: Recommendation, card: Recommendation): boolean {
  const { _baseStart = known.start, _baseEnd = known.end } = known;
  return _baseStart === card.start && _baseEnd === card.end && known.recommendKind === card.recommendKind;
}

/** The best card becomes the clip. A headline and a commentary that the creator wrote stay. */
export function moveToBest(editor: EditorState): void {
  const { p } = editor;
  const index = defaultRecIndex(editor);
  const card = editor.waveRecommendations[index];
  if (!card) return;
  chooseCard(editor, index);
  editor.applyCard(card, {
    headline: !p._globalHeadlineEdited,
    commentary: !p.reinterpretationEdited && Boolean(card.reinterpretationNote),
  });
  // Who is listening goes on listening.
  if (editor.video?.paused !== false) editor.seekStage(p.start);
}

// By themselves

/** Whether something is at work on the clip or its texts. */
const isBusy = ({ exporting, analyzing, subtitleTranslating, trimBefore }: EditorState): boolean =>
  Boolean(exporting || analyzing || subtitleTranslating || trimBefore);

/** Whether new cards may come: they would take nothing of the creator's away, and nothing is at work on the clip. */
function isOpenToCards(editor: EditorState): boolean {
  const { p, waveRecommendations, history, manualSelections, hadPriorEdits } = editor;
  const isTouched =
    hadPriorEdits ||
    editor.recentExport ||
    isPlannedClip(editor) ||
    history.past.length ||
    manualSelections.length ||
    p.cuts?.length;
  return !(isBusy(editor) || isTouched || p._subtitlesUserEdited || waveRecommendations.some(isOwnCard));
}

/**
 * Whether all cards only stand in, as they do when the creator asks for others before the source is known, and none of
 * them has been worked on.
 */
function awaitsCards(editor: EditorState): boolean {
  const { waveRecommendations: cards, madeFrom } = editor;
  const isBegun = tickedCards(editor).length > 1 || cards.some(card => card === madeFrom || isOwnCard(card));
  return !isBusy(editor) && !isBegun && cards.every(isStandIn);
}

function upgradeCards(editor: EditorState, cards: Recommendation[], what: string): void {
  if (!cards.length) return;
  const { p, waveRecommendations: before } = editor;
  if (editor.waveRecKind === 'music') setTicks(editor, []);
  takeCards(editor, cards, found(what, cards));
  // Timed subtitles are off on purpose when a caption was typed: those of a card would take its place.
  if (p.autoSubtitles === false) return;
  const best = editor.waveRecommendations[defaultRecIndex(editor)];
  if (editor.context.recommendMode || editor.duration >= LONG_SOURCE) moveToBest(editor);
  // The clip had its headline from a card that is gone, or from its template.
  else if (best && !hasOwnHeadline(p, before)) takeHeadline(p, best, editor.waveRecommendations);
}

/** Takes the captions of the video site, which may come long after the source. */
export function takeCaptions(editor: EditorState, { segments }: VideoCaptions): void {
  const { p, duration, waveRecKind } = editor;
  const transcript = normalizeYoutubeTranscript(segments, duration);
  if (editor.abort.signal.aborted || !transcript.length) return;
  editor.editorTranscript = transcript;
  const cues = cleanTranscriptCues(transcript, waveRecKind);
  editor.trimmer?.setCues(cues);
  // The clip is being recorded, or its speech recognised: it has to stay what it is.
  const isAtWork = editor.exporting || editor.analyzing;
  fillIn(editor, () => {
    p.sourceTranscript = transcript;
    forgetStandIns(editor, cues);
    if (isAtWork || isPlannedClip(editor)) return;
    takeFirstSubtitles(editor, cues);
    if (isOpenToCards(editor)) upgradeByCaptions(editor, transcript);
  });
  if (isAtWork) return;
  if (editor.transcriptView || editor.tab !== 'trim') editor.renderControls();
  changed(editor, 'cards');
}

/** Cards on which the creator could only change what stood in for speech follow what is said from now on. */
function forgetStandIns({ waveRecommendations, cardsAside = [] }: EditorState, said: SubtitleCue[]): void {
  for (const card of [...waveRecommendations, ...cardsAside]) {
    if (!hasOwnLines(card) || spokenOf([...card.cues, ...(card._origCues ?? [])]).length) continue;
    const lines = linesHeard(said, [card]);
    // A part that was cut out gets its lines with its sound.
    const _origCues = card.cuts && structuredClone(lines);
    Object.assign(card, { cues: linesHeard(lines, keptSegments(cardClip(card))), _cuesEdited: undefined, _origCues });
  }
}

function upgradeByCaptions(editor: EditorState, transcript: Speech): void {
  const { duration } = editor;
  const { peaks, view, count, ...music } = searchOptions(editor);
  if (editor.waveRecKind === 'music') {
    const cards = recommendMusicClimax(transcript, peaks, duration, { count, view, ...music });
    upgradeCards(editor, cards, `🎵 빌드업+후렴 가사 맞춤 ${currentMusicPhrase(editor).shortLabel}`);
  } else {
    const cards = recommendFromTranscript(transcript, duration, { count, peaks, view });
    upgradeCards(editor, cards, '자막·상품소개 문장 끝 구간');
  }
}

/** What is said in the clip becomes its subtitles, unless it has texts of its own. */
export function takeFirstSubtitles(editor: EditorState, spoken: SubtitleCue[]): void {
  const { p, waveRecommendations, waveRecKind } = editor;
  const hasOwn = p.subtitleCues?.length || p.caption?.trim() || waveRecommendations.some(card => card._cuesEdited);
  const heard = hasOwn ? [] : linesHeard(spoken, keptSegments(p));
  if (!heard.length) return;
  setSubtitles(p, heard, waveRecKind);
  syncAutoReinterpretation(editor);
}

/** Reads how loud the source is from end to end: once in a session, when it has proved readable. */
export async function readWholeSource(editor: EditorState): Promise<void> {
  const { duration, waveform, abort } = editor;
  if (editor.fullPeaksScanned || !waveform) return;
  editor.fullPeaksScanned = true;
  // A pause between two sentences takes half a second: in longer steps than a tenth it drowns in the speech around it.
  const bins = Math.max(480, Math.ceil(10 * duration));
  const reading = waveform.read({ start: 0, end: duration }, { bins, signal: abort.signal });
  const peaks = await reading.catch(error => {
    // The reader is closed with the trim tab: the next one gets another chance.
    if (isAbort(error)) editor.fullPeaksScanned = false;
  });
  if (!peaks || abort.signal.aborted) return;
  editor.fullWaveformPeaks = peaks;
  const isOpen = isOpenToCards(editor);
  if (isOpen || awaitsCards(editor)) {
    const { waveRecKind: kind } = editor;
    const transcript = knownSpeech(editor);
    const what =
      kind === 'music'
        ? `🎵 빌드업+${transcript ? '후렴 가사 맞춤' : '사운드 에너지'} ${currentMusicPhrase(editor).shortLabel}`
        : `${transcript ? '자막·' : '음성 '}쉼표 맞춤 구간`;
    const cards = selectRecommendedSegments({ ...searchOptions(editor), kind, transcript, duration });
    // A clip that the creator has shaped stays as it is.
    fillIn(editor, () => (isOpen ? upgradeCards(editor, cards, what) : takeCards(editor, cards, found(what, cards))));
  }
  changed(editor, 'cards');
}
