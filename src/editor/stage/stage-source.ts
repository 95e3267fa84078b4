import { readYouTubeTranscript } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import { cleanCue } from '../../copy/cue-text';
import { sourceLanguage } from '../../language/language-policy';
import type { Recommendation } from '../../model/recommendation';
import { checkSource, UNPLAYABLE } from '../../render/recording/source-check';
import { messageOf } from '../../shared/text';
import { sanitizeProjectCuts } from '../../timeline/tidy-cuts';
import { clamp, thousandth } from '../../timeline/times';
import { trimSnapshot } from '../../timeline/trim-history';
import { syncAutoReinterpretation } from '../cards/card-copy';
import { chooseCard, clipCard, defaultRecIndex, hasSavedTrimEdits, loneCard, setTicks } from '../cards/card-list';
import { LONG_SOURCE, takeFirstSubtitles } from '../cards/card-search';
import { cleanTranscriptCues } from '../cards/cue-data';
import { fillIn, isPlannedClip } from '../cards/fill-in';
import { repaint } from '../core/changed';
import type { EditorState } from '../core/state';
import { unsupported } from './stage-media';

/** Seconds of source from which the waveform first shows the whole of it. */
const WIDE_SOURCE = 90;

/** Checks the source once the player has its metadata, and takes it or refuses it. */
export async function receiveSource(editor: EditorState, video: HTMLVideoElement): Promise<void> {
  if (editor.ready) {
    comeBack(editor, video);
    return;
  }
  // A player that broke meanwhile is loaded again, or refused, by the listener to its failures.
  const isOvertaken = () => editor.abort.signal.aborted || video.error || video.readyState === video.HAVE_NOTHING;
  const duration = await checkSource(video).catch(error => {
    if (!isOvertaken()) unsupported(editor, messageOf(error, UNPLAYABLE));
  });
  if (duration && !isOvertaken()) takeSource(editor, video, duration);
}

/** Takes a source of so many seconds: from here on it can be edited. */
function takeSource(editor: EditorState, video: HTMLVideoElement, duration: number): void {
  const { p } = editor;
  editor.frame.style.setProperty('--picture', String(video.videoWidth / video.videoHeight));
  editor.dialog.classList.toggle('upright-source', video.videoHeight > video.videoWidth);
  editor.duration = duration;
  editor.ready = true;
  editor.wasReady = true;
  editor.waveView = undefined;
  editor.trimmer?.destroy();
  editor.trimmer = undefined;
  fillIn(editor, () => (isPlannedClip(editor) ? takeRecommendations(editor) : completeClip(editor)));
  if (duration >= WIDE_SOURCE && !editor.manualSelections.length) editor.waveView = { start: 0, end: duration };
  editor.trimAfter = trimSnapshot(p);

  video.currentTime = p.start;
  editor.find<HTMLInputElement>('#video-scrub')?.setAttribute('max', String(duration));
  repaint(editor);
  editor.updatePlayback();
  restoreScrolls(editor);
  void readCaptions(editor);
}

/** Brings the range into the source, and gives the clip what it lacks: cards, the best range, texts. */
function completeClip(editor: EditorState): void {
  const { p, duration } = editor;
  p.start = clamp(thousandth(p.start || 0), 0, duration - 0.1);
  p.end = clamp(thousandth(p.end ?? 10), p.start + 0.1, duration);
  editor.hadPriorEdits = hasSavedTrimEdits(editor);

  const best = takeRecommendations(editor);
  const isNew = isUntouched(editor);
  const shown = isNew ? best : (clipCard(editor) ?? best);
  if (shown && isFillerHeadline(p.headline)) p.headline = shown.headline;
  if (isNew) {
    editor.waveView = { start: 0, end: duration };
    if (best) {
      editor.applyCard(best, { headline: false, commentary: false, cues: !p.subtitleCues?.length });
      chooseCard(editor, editor.waveRecommendations.indexOf(best));
    }
  }
  takeSubtitles(editor);
  sanitizeProjectCuts(p);
  syncAutoReinterpretation(editor);
}

/**
 * Goes on with a source that was loaded again after a failure: what was done stands, and a finger that led to the
 * damaged spot lets go.
 */
function comeBack(editor: EditorState, video: HTMLVideoElement): void {
  editor.waveView = editor.trimmer?.getView() ?? editor.waveView;
  editor.trimmer?.destroy();
  editor.trimmer = undefined;
  video.currentTime = editor.p.start;
  editor.renderControls();
  editor.updatePlayback();
}

/** Finds cards, or fits the ticks to those there are, and answers the best card. */
function takeRecommendations(editor: EditorState): Recommendation | undefined {
  const cards = editor.waveRecommendations;
  if (cards.length) {
    const ticked = editor.selectedWaveRecs.filter(index => cards[index]);
    // The clip may have been made from a card that was only listened to.
    setTicks(editor, ticked.length ? ticked : [defaultRecIndex(editor)], clipCard(editor));
    const card = loneCard(editor);
    // The parts of a short that was joined earlier have texts of their own.
    const isJoined = (editor.p.segmentCopy?.length ?? 0) > 1;
    if (cards.length > 1 && card >= 0 && !isJoined) editor.activeCopyTarget = `rec:${card}`;
    editor.waveRecStatus = `편집 중이던 추천구간 ${cards.length}개를 이어서 조정합니다`;
  } else {
    editor.refreshRecommendations(editor.waveRecCount, editor.waveRecKind);
  }
  return editor.waveRecommendations[defaultRecIndex(editor)] ?? editor.waveRecommendations[0];
}

/** Whether a headline is empty, or only a word with which people begin to speak. */
function isFillerHeadline(headline = ''): boolean {
  return /^(?:그리고|그래서|근데|그런데|자|어|음|아|응|네|예|그|저|뭐)?[.?!,\s]*$/.test(headline.trim());
}

function isUntouched({ hadPriorEdits, manualSelections, context, duration, p }: EditorState): boolean {
  if (hadPriorEdits || manualSelections.length) return false;
  return Boolean(context.recommendMode) || (duration >= LONG_SOURCE && p.start === 0 && Math.abs(p.end - 10) <= 0.2);
}

function takeSubtitles(editor: EditorState): void {
  const { p, waveRecKind: kind } = editor;
  if (!p.subtitleCues?.length) {
    takeFirstSubtitles(editor, cleanTranscriptCues(editor.editorTranscript, kind));
  } else if (!p._subtitlesUserEdited) {
    p.subtitleCues = p.subtitleCues.map(cue => cleanCue(cue, kind)).filter(({ words, text }) => words?.length || text);
  }
}

function restoreScrolls(editor: EditorState): void {
  const { dialog, pendingControlsScroll, pendingDialogScroll } = editor;
  editor.pendingControlsScroll = undefined;
  editor.pendingDialogScroll = undefined;
  if (pendingControlsScroll !== undefined) {
    const scroll = () => editor.find('.editor-controls')?.scrollTo({ top: pendingControlsScroll });
    scroll();
    // What is mounted in the controls gets its height with the next frame.
    requestAnimationFrame(scroll);
  }
  if (pendingDialogScroll !== undefined) dialog.scrollTop = pendingDialogScroll;
}

/** Reads the captions of the video site. They come late or never: the editor works without them. */
async function readCaptions(editor: EditorState): Promise<void> {
  const { p } = editor;
  const { signal } = editor.abort;
  if (!p.sourceYoutubeId || !isNative() || editor.editorTranscript?.length || editor.recTranscriptRequested) return;
  editor.recTranscriptRequested = true;
  const reading = readYouTubeTranscript(p.sourceYoutubeId, sourceLanguage(p.aiLanguage), { signal });
  const captions = await reading.catch(() => undefined);
  if (captions && !signal.aborted) editor.takeVideoCaptions(captions);
}
