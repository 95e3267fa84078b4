import { MAX_SOURCE_SECONDS } from '../../bridge/media-limits';
import { UNPLAYABLE } from '../../render/recording/source-check';
import { isAbort } from '../../shared/abort';
import { html, setMarkup } from '../../shared/html';
import { clamp } from '../../timeline/times';
import { activePlaybackCuts, hasMovingTexts } from '../core/stage-data';
import type { EditorState, SingleCueLine } from '../core/state';

declare module '../core/state' {
  interface EditorCalls extends StagePlayback {}
}

interface StagePlayback {
  updatePlayback(): void;
  /** Ends a range preview, pauses, and shows this moment on the stage and in the trimmer. */
  seekStage(time: number): void;
  /** Plays one subtitle line alone. A second call with the same key stops it. */
  playSingleCueLine(line: Pick<SingleCueLine, 'start' | 'text'> & Partial<SingleCueLine>): void;
  stopSingleCuePlay(options?: { pauseVideo?: boolean }): void;
}

/** Playing on the stage: what is kept of the source, one line alone, and the row of controls under it. */
export function stagePlayback(editor: EditorState): StagePlayback {
  return {
    updatePlayback: () => updatePlayback(editor),
    seekStage: time => seekStage(editor, time),
    playSingleCueLine: line => playLine(editor, line),
    stopSingleCuePlay: ({ pauseVideo = true } = {}) => stopLine(editor, pauseVideo),
  };
}

// Kept time

/**
 * Jumps over what is cut out, and stops where the clip or the line ends. A paused stage may show what is cut out: the
 * creator looks at it, or steps back over it.
 */
export function keepInKeptTime(editor: EditorState): void {
  const { video, singleCuePlay, p } = editor;
  if (!video || video.paused || video.seeking || editor.exporting || editor.rangePreview?.active) return;
  const now = video.currentTime;
  if (singleCuePlay) {
    if (now < singleCuePlay.end - 0.02) return;
    video.pause();
    video.currentTime = singleCuePlay.end;
    editor.stopSingleCuePlay();
    return;
  }
  if (editor.playbackScope === 'full') return;
  const cuts = activePlaybackCuts(editor.p);
  const next = cuts?.find(({ end }) => end - 0.03 > now);
  const isOver = cuts ? !next : now >= p.end;
  if (isOver) video.pause();
  else if (next && now < next.start - 0.04) jumpTo(editor, video, next.start);
}

/** A player's last jump over a cut: where to, in seconds, and when, by `performance.now()`. */
const lastJumps = new WeakMap<HTMLVideoElement, { target: number; at: number }>();

/** Jumps over a cut. The picture needs a moment to follow, so the same jump isn't made twice. */
function jumpTo(editor: EditorState, video: HTMLVideoElement, start: number): void {
  const last = lastJumps.get(video);
  const isUnderWay = last && performance.now() - last.at < 120 && Math.abs(last.target - start) <= 0.05;
  if (isUnderWay) return;
  lastJumps.set(video, { target: start, at: performance.now() });
  video.currentTime = start;
  editor.trimmer?.setPlayhead(start, { follow: true });
  editor.updatePlayback();
}

/**
 * Follows the player frame by frame until it pauses. Time updates are too rare for a clean cut, or for words that light
 * up.
 */
export function followPlayback(editor: EditorState): void {
  cancelAnimationFrame(editor.previewFrame ?? 0);
  editor.previewFrame = requestAnimationFrame(() => {
    if (editor.abort.signal.aborted || editor.video?.paused) return;
    keepInKeptTime(editor);
    if (!editor.exporting && hasMovingTexts(editor)) editor.updateCaptionPreview();
    followPlayback(editor);
  });
}

function seekStage(editor: EditorState, time: number): void {
  const { video } = editor;
  if (!video || !editor.ready || editor.exporting) return;
  editor.rangePreview?.stop();
  video.pause();
  video.currentTime = clamp(time, 0, editor.duration);
  editor.trimmer?.setPlayhead(video.currentTime, { follow: true });
  editor.updatePlayback();
}

// One line

function playLine(editor: EditorState, wanted: Parameters<EditorState['playSingleCueLine']>[0]): void {
  const { video } = editor;
  if (!video || !editor.ready || editor.analyzing || editor.exporting) return;
  const limit = Math.max(1, editor.duration || MAX_SOURCE_SECONDS);
  const start = clamp(wanted.start || 0, 0, limit - 0.1);
  const end = Math.min(limit, Math.max(start + 0.35, wanted.end || start + 2.5));
  const line: SingleCueLine = { ...wanted, start, end, key: wanted.key ?? `${start.toFixed(2)}:${end.toFixed(2)}` };
  if (editor.singleCuePlay?.key === line.key && !video.paused) {
    editor.stopSingleCuePlay();
    return;
  }
  editor.rangePreview?.stop();
  editor.singleCuePlay = line;
  editor.stageMuted = false;
  editor.syncStageAudio();
  video.currentTime = start;
  editor.trimmer?.setPlayhead(start, { follow: true });
  syncSingleCueButtons(editor);
  editor.updatePlayback();
  video.play().catch(error => {
    // A pause right after the start is no refusal.
    if (isAbort(error) || editor.singleCuePlay !== line) return;
    editor.stopSingleCuePlay({ pauseVideo: false });
    editor.toast('재생 버튼을 다시 눌러주세요.');
  });
}

function stopLine(editor: EditorState, pauseVideo: boolean): void {
  if (pauseVideo) editor.video?.pause();
  if (!editor.singleCuePlay) return;
  editor.singleCuePlay = undefined;
  editor.syncStageAudio();
  syncSingleCueButtons(editor);
  editor.updateCaptionPreview();
  editor.updatePlayback();
}

/** Marks the line that plays alone, wherever it has a button. */
export function syncSingleCueButtons(editor: EditorState): void {
  const { key, modalRow = -1 } = editor.singleCuePlay ?? {};
  editor.trimmer?.setPlayingCueKey(key);
  editor.transcriptView?.setPlayingCueKey(key);
  editor.subtitleEditor?.setPlayingRow(modalRow);
  for (const button of editor.dialog.querySelectorAll<HTMLElement>('[data-play-cue-index]')) {
    const index = Number(button.dataset.playCueIndex);
    const isPlaying = key === `caption-cue:${index}`;
    const cue = editor.p.subtitleCues?.[index];
    const times = cue ? ` (${cue.start.toFixed(1)}~${cue.end.toFixed(1)}초)` : '';
    button.classList.toggle('is-playing', isPlaying);
    button.textContent = isPlaying ? '■ 정지' : `▶ 이 줄만 듣기${times}`;
  }
}

// The row under the stage

function updatePlayback(editor: EditorState): void {
  const { video, duration, p, find } = editor;
  // A recording needs the processor for itself.
  if (!video || editor.exporting) return;
  if (hasMovingTexts(editor)) editor.updateCaptionPreview();
  const now = video.currentTime;
  editor.trimmer?.setPlayhead(now);
  editor.transcriptView?.setCurrentTime(now);
  const blurTime = find('#trim-blur-now');
  if (blurTime) {
    const range = `${p.start.toFixed(1)}초~${(p.end || duration || 10).toFixed(1)}초`;
    blurTime.textContent = `현재 위치 ${now.toFixed(1)}초 · 파형 선택 ${range}`;
  }
  const scrub = find<HTMLInputElement>('#video-scrub');
  if (scrub) scrub.value = String(now);
  const label = find('.playback-time');
  if (label) label.textContent = `${editor.formatDuration(now)} / ${editor.formatDuration(duration)}`;
  paintPlayButtons(editor, video.paused);
}

function paintPlayButtons({ dialog, icon }: EditorState, isPaused: boolean): void {
  const [name, text, label] = isPaused ? ['play', '재생', '영상 재생'] : ['pause', '일시정지', '영상 일시정지'];
  const buttons = dialog.querySelectorAll(':is(.playback-row, .trim-blur-seek-row) [data-edit="play"]');
  for (const button of buttons) {
    // Time goes on while a finger is on the button: it isn't drawn anew for that.
    if (button.ariaLabel === label && button.hasChildNodes()) continue;
    button.ariaLabel = label;
    const isInRow = button.closest('.playback-row');
    setMarkup(button, isInRow ? html`${icon(name)}<span>${text}</span>` : html`${isPaused ? '▶' : '⏸'} ${text}`);
  }
}

/** Gives up on a source that can't be played. What was edited before stays, and is stored at closing. */
export function unsupported(editor: EditorState, reason = UNPLAYABLE): void {
  editor.ready = false;
  editor.trimmer?.destroy();
  editor.trimmer = undefined;
  const controls = editor.find('.editor-controls');
  if (controls) setMarkup(controls, html`<p class="note">${reason}</p>`);
  const button = editor.find<HTMLButtonElement>('.editor-bottom [data-edit="export"]');
  if (button) button.disabled = true;
  editor.toast('영상을 재생할 수 없어요. 다른 형식의 파일을 선택해주세요.');
}
