/*
 * Builds a modal player from one options object: the markup is rendered first, then its parts are
 * looked up by their `data-viewer` names and wired. Clicks on buttons pass through one listener to
 * a table of handlers, while the video's own events refresh time and labels, so the display
 * follows the player whoever changed it. Zoom, sound and hidden controls each keep their state in
 * a helper of their own. All cleanup hangs on the dialog's `close` event, so the close button,
 * Escape and an action that closes the dialog end alike.
 */
import { isNative } from '../bridge/plugins';
import { releaseVideoDecoders } from '../bridge/video-decoders';
import { isAbort } from '../shared/abort';
import { playTime } from '../shared/durations';
import { html, type Markup, partOf, setMarkup } from '../shared/html';
import { messageOf } from '../shared/text';
import { createViewerAudio } from './viewer-audio';
import { attachViewerChrome, leaveFullscreen, toggleFullscreen } from './viewer-chrome';
import './video-viewer.css';

export interface ViewerAction {
  /**
   * Shown on the button and also matched against `EDITS`, so new wording can add or remove the
   * main edit button.
   */
  label: string;
  /** Does the action, and the viewer waits for it. Closing the dialog that it gets closes the viewer. */
  run(viewer: HTMLDialogElement): unknown;
}

export interface VideoViewerOptions {
  /** The file, or an address, which stays the caller's to release. */
  source: Blob | string;
  title?: string;
  icon(name: string): Markup;
  /**
   * Gets the text of a failed action or a refused full screen. Without it, both pass silently.
   */
  toast?(message: string): void;
  /** The second at which playing begins. */
  startTime?: number;
  /** The zoom factor with which the viewer opens, 1 to 3. */
  initialZoom?: number;
  /** The picture covers the screen at first, instead of fitting into it. */
  initialFill?: boolean;
  /** Buttons under the video. The first whose label speaks of editing or trimming also gets the main button. */
  actions?: ViewerAction[];
}

const LEAST_ZOOM = 1;
const MOST_ZOOM = 3;

/**
 * Without the `g` flag, `test` keeps no position between calls, so one expression can serve them
 * all.
 */
const EDITS = /편집|자르기/;

/**
 * The action buttons carry their index in `actions`, which the click listener looks up later, so
 * the array must keep its order while the viewer is open.
 */
function viewerMarkup({ title = '완성 영상', icon, actions = [] }: VideoViewerOptions): Markup {
  return html`
    <header>
      <h2>${title}</h2>
      <button type="button" class="icon-button" data-viewer="close" aria-label="큰 재생 화면 닫기">${icon('x')}</button>
    </header>
    <div class="viewer-stage" data-viewer="stage" tabindex="0" role="button" aria-label="영상 재생·일시정지 · 확대 후 밀어서 이동">
      <div class="viewer-space"><video data-viewer="video" playsinline preload="metadata" aria-label="완성 쇼츠 영상"></video></div>
    </div>
    <div class="viewer-row">
      <button type="button" class="button small" data-viewer="play">▶ 재생</button>
      <input type="range" data-viewer="seek" min="0" max="1" step="0.05" value="0" disabled aria-label="영상 재생 위치">
      <span data-viewer="time">0:00 / 0:00</span>
    </div>
    <div class="viewer-row viewer-sound">
      <button type="button" class="button small" data-viewer="mute">소리 켜짐</button>
      <input type="range" data-viewer="volume" min="0" max="100" step="1" value="100" aria-label="재생 음량">
      <span data-viewer="level">100%</span>
    </div>
    <div class="viewer-zoom" role="group" aria-label="재생 화면 확대">
      <button type="button" class="button small" data-viewer="zoom-out" aria-label="영상 축소">−</button>
      <output data-viewer="zoom">100%</output>
      <button type="button" class="button small" data-viewer="zoom-in" aria-label="영상 확대">＋</button>
    </div>
    <div class="viewer-tools">
      <button type="button" class="button small" data-viewer="fit">화면 맞춤</button>
      <button type="button" class="button small" data-viewer="fill">화면 채우기</button>
      <button type="button" class="button small" data-viewer="hide-ui">화면만 보기</button>
      <button type="button" class="button small" data-viewer="fullscreen">전체 화면</button>
      ${actions.some(({ label }) => EDITS.test(label)) && html`<button type="button" class="button small next" data-viewer="edit">편집·자르기</button>`}
    </div>
    <p class="viewer-hint">화면을 눌러 재생·일시정지 · 기기 음량은 휴대폰 볼륨 버튼</p>
    ${
      actions.length > 0 &&
      html`
        <details>
          <summary class="unfold">저장·업로드 옵션</summary>
          ${actions.map(({ label }, index) => html`<button type="button" class="button small" data-viewer-action="${index}">${label}</button>`)}
        </details>`
    }
    <p class="viewer-status" data-viewer="status" role="status"></p>`;
}

/** Sizes the picture by its zoom and keeps it in the middle of the stage. Only the view is enlarged, not the video. */
function placePicture(
  stage: HTMLElement,
  video: HTMLVideoElement,
  { initialZoom = 1, initialFill: fill = false }: VideoViewerOptions,
  onChange: (zoom: number, fill: boolean) => void,
) {
  // `value || 1` catches `NaN`, which `Math.min` and `Math.max` would pass on. So 5 becomes 3, and
  // 0.5 becomes 1.
  const clampZoom = (value: number) => Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, value || 1));
  let zoom = clampZoom(initialZoom);

  function layOut(): void {
    const { clientWidth: width, clientHeight: height } = stage;
    // A stage that is not displayed measures 0, and sizing by it would shrink the picture to
    // nothing.
    if (!width || !height) return;
    // Before the metadata arrives both sides are 0, and 0 / 0 is `NaN`, so an upright 9:16 is
    // assumed.
    const ratio = video.videoWidth / video.videoHeight || 9 / 16;
    // In a stage of 400 × 800 a 9:16 video would be 450 wide at full height. Fitting takes 400 and
    // leaves bars above and below; filling takes 450 and overflows at the sides.
    const fitted = fill ? Math.max(width, height * ratio) : Math.min(width, height * ratio);
    video.style.width = `${fitted * zoom}px`;
    video.style.height = `${(fitted * zoom) / ratio}px`;
    onChange(zoom, fill);
  }

  function show(newZoom = zoom, newFill = fill): void {
    zoom = clampZoom(newZoom);
    fill = newFill;
    layOut();
    // Must follow `layOut`, since the scroll size depends on the new picture. Content 800 wide in
    // a stage of 400 is scrolled to 200, its middle.
    stage.scrollTo((stage.scrollWidth - stage.clientWidth) / 2, (stage.scrollHeight - stage.clientHeight) / 2);
  }

  // `zoomBy` keeps the fill mode, while `toggleFill` goes back to zoom 1.
  return { layOut, show, zoomBy: (step: number) => show(zoom + step), toggleFill: () => show(1, !fill) };
}

/** Shows a finished short, large, and plays it at once where the platform lets it. Neither file nor project changes. */
export function openVideoViewer(options: VideoViewerOptions): HTMLDialogElement {
  const { source, toast = () => undefined, startTime = 0, actions = [] } = options;
  const dialog = document.createElement('dialog');
  dialog.className = 'full-screen video-viewer';
  dialog.ariaLabel = options.title ?? '완성 영상';
  setMarkup(dialog, html`<div class="viewer-screen">${viewerMarkup(options)}</div>`);
  document.body.append(dialog);
  const part = <Part extends HTMLElement = HTMLButtonElement>(name: string) =>
    partOf<Part>(dialog, `[data-viewer="${name}"]`);
  const stage = part('stage');
  const video = part<HTMLVideoElement>('video');
  const seek = part<HTMLInputElement>('seek');
  const volume = part<HTMLInputElement>('volume');

  // A string passes through unchanged, so comparing `source` with `address` on closing tells
  // whether the viewer made the address itself.
  const address = typeof source === 'string' ? source : URL.createObjectURL(source);
  const listening = new AbortController();
  const { signal } = listening;
  const togglePlayback = () => {
    if (video.paused || video.ended) void play();
    else video.pause();
  };
  const chrome = attachViewerChrome({ dialog, stage, onToggle: togglePlayback });
  // A message also brings hidden controls back; the empty one only clears the line.
  const tell = (message: string) => {
    part('status').textContent = message;
    if (message) chrome.reveal();
  };

  async function play(): Promise<void> {
    try {
      await video.play();
    } catch (error) {
      // Only a refused autoplay calls for a tap. Other rejections, such as a pause before playing
      // began, stay quiet, and a broken file is reported by the `error` listener.
      const isRefused = error instanceof DOMException && error.name === 'NotAllowedError';
      if (isRefused && !signal.aborted) tell('재생 버튼을 눌러 소리와 함께 재생해주세요.');
    }
  }

  const picture = placePicture(stage, video, options, (zoom, fill) => {
    part('zoom').textContent = `${Math.round(100 * zoom)}%`;
    part('zoom-out').disabled = zoom <= LEAST_ZOOM;
    part('zoom-in').disabled = zoom >= MOST_ZOOM;
    part('fill').textContent = fill ? '전체 보기' : '화면 채우기';
    part('fill').ariaPressed = String(fill);
  });
  // Calls `layOut` and not `show`, so a resized stage is not scrolled back to the middle.
  const sizes = new ResizeObserver(picture.layOut);
  sizes.observe(stage);

  // Sound and time

  const audio = createViewerAudio(video, ({ muted, level }) => {
    // Already runs once while `createViewerAudio` is setting up, so it may use `volume` and the
    // markup, but not the constant `audio`.
    const button = part('mute');
    button.textContent = muted ? '소리 켜기' : '소리 켜짐';
    button.ariaLabel = muted ? '소리 켜기' : '소리 켜짐 · 소리 끄기';
    button.ariaPressed = String(muted);
    volume.value = String(level);
    part('level').textContent = `${level}%`;
  });

  function showTime(): void {
    const { paused, currentTime, duration } = video;
    // The duration is `NaN` before the metadata and infinite for an endless stream. The slider
    // then gets a range of 0 to 1 and is disabled.
    const isKnown = Number.isFinite(duration) && duration > 0;
    // The limit goes before the value, because a range input cuts its value to the current `max`:
    // second 30 would become 1.
    seek.max = String(isKnown ? duration : 1);
    seek.value = String(currentTime);
    seek.disabled = !isKnown;
    part('time').textContent = `${playTime(currentTime)} / ${playTime(isKnown ? duration : 0)}`;
    part('play').textContent = paused ? '▶ 재생' : '⏸ 일시정지';
    part('play').ariaLabel = paused ? '영상 재생' : '영상 일시정지';
    stage.ariaLabel = `${paused ? '영상 재생' : '영상 일시정지'} · 확대 후 밀어서 이동`;
  }

  // Controls

  async function runAction(action: ViewerAction | undefined, button: HTMLButtonElement): Promise<void> {
    // Keeps a second tap from starting the action again while it runs.
    button.disabled = true;
    video.pause();
    try {
      await action?.run(dialog);
    } catch (error) {
      // An abort means that the creator stopped the action, so nothing is reported.
      if (!isAbort(error)) toast(messageOf(error, '다시 시도해주세요.'));
    } finally {
      button.disabled = false;
    }
  }

  const controls: Record<string, (button: HTMLButtonElement) => unknown> = {
    close: () => dialog.close(),
    play: togglePlayback,
    mute: audio.toggle,
    'zoom-in': () => picture.zoomBy(0.5),
    'zoom-out': () => picture.zoomBy(-0.5),
    fit: () => picture.show(1, false),
    fill: picture.toggleFill,
    'hide-ui'() {
      // The pressed button goes with the others, and keys would be lost with it.
      stage.focus();
      dialog.classList.add('viewer-controls-hidden');
    },
    // The click listener drops the returned promise, so a refusal has to be caught here.
    fullscreen: () => toggleFullscreen(dialog).catch(() => toast('현재 큰 재생 화면에서 확인해주세요.')),
    edit: button =>
      runAction(
        actions.find(({ label }) => EDITS.test(label)),
        button,
      ),
  };
  dialog.addEventListener(
    'click',
    ({ target }) => {
      // The tap may land on an icon inside the button.
      const button = target instanceof Element && target.closest('button');
      if (!button) return;
      const { viewer = '', viewerAction } = button.dataset;
      // The index is text here, so the first action's "0" still counts as true.
      if (viewerAction) void runAction(actions[Number(viewerAction)], button);
      else controls[viewer]?.(button);
    },
    { signal },
  );
  seek.addEventListener(
    'input',
    () => {
      video.currentTime = seek.valueAsNumber;
    },
    { signal },
  );
  volume.addEventListener('input', () => audio.setLevel(volume.value), { signal });

  for (const type of ['timeupdate', 'play', 'pause', 'ended']) video.addEventListener(type, showTime, { signal });
  video.addEventListener('play', () => tell(''), { signal });
  video.addEventListener(
    'loadedmetadata',
    () => {
      // Only now is the true shape of the picture known, which replaces the assumed 9:16.
      picture.show();
      // A start at or past the end is ignored: second 12 of a video of 10 seconds begins at 0.
      if (startTime > 0 && startTime < video.duration) video.currentTime = startTime;
      showTime();
    },
    { signal },
  );
  video.addEventListener(
    'error',
    () => tell('이 화면에서 재생하지 못했어요. 저장 영상의 동영상 앱에서 열기를 이용해주세요.'),
    { signal },
  );
  // Playback does not resume by itself when the page is visible again.
  document.addEventListener('visibilitychange', () => document.hidden && video.pause(), { signal });
  dialog.addEventListener(
    'close',
    () => {
      // Comes first, so that events caused by taking the source away no longer reach the status
      // line or the time display.
      listening.abort();
      audio.dispose();
      chrome.dispose();
      sizes.disconnect();
      releaseVideoDecoders([video]);
      leaveFullscreen(dialog);
      // Only after the player has let go of it, and only if it was made here; a caller's address
      // stays valid.
      if (source !== address) URL.revokeObjectURL(address);
      dialog.remove();
    },
    { signal },
  );

  part('fullscreen').hidden = isNative() || !document.fullscreenEnabled;
  dialog.showModal();
  // Has to follow `showModal`, because a closed dialog gives the stage no size and `layOut` would
  // return early.
  picture.show();
  video.src = address;
  void play();
  return dialog;
}
