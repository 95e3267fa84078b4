import { embedAddress } from '../../bridge/video-links';
import { isVideoId } from '../../model/video-site';
import { followSeeks } from '../../render/recording/source-player';
import { afterPaint } from '../../shared/after-paint';
import { listenToBlurDrags } from '../blur/blur-drag';
import { fieldsOfRange } from '../cards/clip-edits';
import { fillIn } from '../cards/fill-in';
import type { EditorState } from '../core/state';
import { createRangePreview, type PreviewReport } from '../widgets/range-preview';
import { followPlayback, keepInKeptTime, unsupported } from './stage-media';
import { makePoster } from './stage-paint';
import { receiveSource } from './stage-source';
import './stage.css';

/** Puts the player into the stage: the source's own, or the video site's for a link. What it plays comes last. */
export function mountStage(editor: EditorState): void {
  // A canvas doesn't follow when a piece of its font arrives.
  document.fonts.addEventListener('loadingdone', () => editor.updateCaptionPreview(), { signal: editor.abort.signal });
  if (editor.isYoutube) mountEmbed(editor);
  else mountVideo(editor);
}

function mountEmbed(editor: EditorState): void {
  const { youtubeId = '' } = editor.p;
  editor.ready = true;
  editor.wasReady = true;
  if (!isVideoId(youtubeId)) return;
  const player = document.createElement('iframe');
  player.src = embedAddress(youtubeId);
  player.title = '유튜브 원본 영상 미리보기';
  player.allow = 'encrypted-media; picture-in-picture; fullscreen';
  player.referrerPolicy = 'strict-origin-when-cross-origin';
  editor.frame.prepend(player);
}

function mountVideo(editor: EditorState): void {
  const video = document.createElement('video');
  video.playsInline = true;
  video.preload = 'auto';
  if (editor.p.kind === 'sample') video.poster = 'assets/source.webp';
  editor.frame.prepend(video);
  editor.video = video;
  editor.syncStageAudio();
  listenToPlayer(editor, video);
  listenToFailures(editor, video);
  listenToBlurDrags(editor);
  editor.rangePreview = rangePreviewOn(editor, video);
  video.src = editor.source;
}

function listenToPlayer(editor: EditorState, video: HTMLVideoElement): void {
  editor.on(video, 'loadedmetadata', () => receiveSource(editor, video));
  followSeeks(video, editor.abort.signal, () => {
    // The first picture of a source that was taken is that of the range's start.
    if (editor.ready && editor.p.kind === 'file' && !editor.p.poster) fillIn(editor, () => makePoster(editor));
    if (editor.exporting) return;
    editor.renderBlurBoxes();
    editor.renderTrimBlurTool();
  });
  editor.on(video, 'timeupdate', () => {
    keepInKeptTime(editor);
    if (!editor.exporting) editor.renderBlurBoxes();
    editor.updatePlayback();
  });
  editor.on(video, 'play', () => {
    editor.syncStageAudio();
    editor.updatePlayback();
    followPlayback(editor);
  });
  editor.on(video, 'pause', () => {
    // The event comes a task later: by then a line may play that was started after the pause.
    if (!video.paused) return;
    editor.stopSingleCuePlay({ pauseVideo: false });
    editor.syncStageAudio();
    editor.updatePlayback();
  });
}

/** Failures in a row, without a picture between them, after which a player is given up. */
const MAX_FAILURES = 3;

/**
 * Loads the source again after a decoding error. A damaged spot stops the player, and a phone takes the decoder from an
 * app that was out of sight: the rest still plays. A finger that goes on moving the range can lead it to the spot
 * again.
 */
function listenToFailures(editor: EditorState, video: HTMLVideoElement): void {
  let chances = MAX_FAILURES;
  editor.on(video, 'seeked', () => {
    chances = MAX_FAILURES;
  });
  editor.on(video, 'error', () => {
    if (!chances || video.error?.code !== MediaError.MEDIA_ERR_DECODE) {
      unsupported(editor);
      return;
    }
    chances -= 1;
    editor.toast('이 부분을 재생하지 못해 원본을 다시 불러왔어요.');
    video.load();
  });
}

const PREVIEW_STATES = { paused: '일시정지', loading: '불러오는 중…', playing: '미리 재생 중' };

function previewMessage(report: PreviewReport): string {
  return report.state === 'error' ? report.message : `${report.index + 1}번 구간 · ${PREVIEW_STATES[report.state]}`;
}

function rangePreviewOn(editor: EditorState, video: HTMLVideoElement) {
  const bar = editor.find('.range-preview-top');
  const output = bar?.querySelector('output');
  let lastIndex = 0;
  const showState = (active: boolean, message: string, index = lastIndex) => {
    lastIndex = index;
    editor.trimmer?.setPreviewState({ active, index, message });
    if (bar) bar.hidden = !active;
    editor.find('.playback-row')?.classList.toggle('is-covered', active);
    if (output) output.textContent = message;
  };
  return createRangePreview(video, {
    signal: editor.abort.signal,
    onClip({ clip, index }) {
      editor.previewProject = { ...editor.p, ...fieldsOfRange(clip) };
      lastIndex = index;
      followPreview(editor);
    },
    onState(report) {
      const isError = report.state === 'error';
      showState(Boolean(editor.rangePreview?.active), previewMessage(report), isError ? undefined : report.index);
      if (isError) editor.toast(report.message);
    },
    onStop(reason) {
      editor.previewProject = undefined;
      showState(false, reason === 'complete' ? '담은 구간 미리보기가 끝났어요.' : '미리 재생을 중지했어요.');
      followPreview(editor);
      editor.updatePlayback();
    },
  });
}

/**
 * Gives the stage the shape and the texts of the preview, or its own again. That is the slowest part of the tap, and the
 * player has yet to seek: the buttons answer first.
 */
function followPreview(editor: EditorState): void {
  if (editor.awaitsReshaping) return;
  editor.awaitsReshaping = true;
  afterPaint(editor.abort.signal, () => {
    editor.awaitsReshaping = false;
    editor.dialog.classList.toggle('range-previewing', Boolean(editor.rangePreview?.active));
    editor.updateVisual();
  });
}
