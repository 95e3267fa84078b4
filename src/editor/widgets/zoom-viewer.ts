import { attachViewerChrome, leaveFullscreen, toggleFullscreen } from '../../dialogs/viewer-chrome';
import { type ZoomPane, zoomPane } from '../../render/preview/zoom-pane';
import { closeAlone } from '../../shared/dialog';
import { html, type Markup, partOf, setMarkup } from '../../shared/html';
import './zoom-viewer.css';

interface EditorPreviewOptions {
  /** The element that the viewer's dialog is put into. */
  editor: HTMLElement;
  /** The live frame and its controls. They move into the viewer and back. */
  frame: HTMLElement;
  playback?: HTMLElement;
  icon(name: string): Markup;
  /** The shape of the frame: its width divided by its height. */
  getRatio(): number;
  isPlaying?(): boolean;
  onPause?(): void;
  onResume?(): void;
  onToggle?(): void;
  /** Opening and closing the viewer don't pause the video. */
  preservePlayback?: boolean;
  title?: string;
  /** The viewer offers the full screen where there is one. */
  fullscreen?: boolean;
  /** The viewer has all its controls at the bottom; when they have gone, a tap brings them back. */
  shorts?: boolean;
  /** Whether the frame covers the screen instead of fitting into it. */
  fillViewport?(): boolean;
  onClose?(): void;
}

export interface EditorPreview {
  readonly isOpen: boolean;
  open(): HTMLDialogElement;
  /** Shows the whole frame again. */
  reset(): void;
  /** Fits the frame anew after it has changed its shape. */
  refresh(): void;
  /** Brings the viewer's controls into sight. */
  sync(): void;
  close(): void;
}

interface Viewer {
  dialog: HTMLDialogElement;
  pane: ZoomPane;
  reveal(): void;
  close(): void;
}

/** A live stage, large: the very frame moves into a dialog and back, so the stage keeps its one decoder. */
export function createEditorPreview(options: EditorPreviewOptions): EditorPreview {
  let viewer: Viewer | undefined;
  return {
    get isOpen() {
      return viewer !== undefined;
    },
    open() {
      viewer ??= openViewer(options, () => {
        viewer = undefined;
      });
      return viewer.dialog;
    },
    reset: () => viewer?.pane.fit(),
    refresh: () => viewer?.pane.layOut(),
    sync: () => viewer?.reveal(),
    close: () => viewer?.close(),
  };
}

function viewerMarkup({ title = '편집 미리보기', icon, fullscreen, shorts }: EditorPreviewOptions): Markup {
  return html`
    <header>
      <h2>${title}</h2>
      <button type="button" class="icon-button" data-preview="close" aria-label="편집 미리보기 확대 닫기">${icon('x')}</button>
    </header>
    <div class="editor-preview-viewport" aria-label="편집 영상 확대 영역"><div class="editor-preview-space"></div></div>
    <div class="editor-preview-controls ${shorts && 'shorts-viewer-bottom'}">
      <div class="editor-preview-tools">
        <button type="button" class="button small" data-preview="minus" aria-label="편집 영상 축소">−</button>
        <output aria-live="polite">100%</output>
        <button type="button" class="button small" data-preview="plus" aria-label="편집 영상 확대">＋</button>
        <button type="button" class="button small" data-preview="fit">화면 맞춤</button>
        ${fullscreen && document.fullscreenEnabled && html`<button type="button" class="button small" data-preview="fullscreen">전체 화면</button>`}
      </div>
      <p class="editor-preview-hint">화면을 눌러 재생·일시정지 · 두 손가락으로 확대</p>
    </div>`;
}

function openViewer(options: EditorPreviewOptions, onGone: () => void): Viewer {
  const { editor, frame, playback, onToggle, isPlaying = () => false } = options;
  const pauseUnlessKept = () => {
    const keepsPlaying = options.preservePlayback && isPlaying();
    if (!options.preservePlayback) options.onPause?.();
    // Some platforms pause a video that is moved.
    return () => keepsPlaying && queueMicrotask(() => options.onResume?.());
  };
  const resumeAfterOpening = pauseUnlessKept();

  const dialog = document.createElement('dialog');
  dialog.className = `full-screen editor-preview-viewer ${options.shorts ? 'shorts-viewer' : ''}`;
  dialog.ariaLabel = `${options.title ?? '편집 미리보기'} 확대`;
  setMarkup(dialog, html`<div class="viewer-screen">${viewerMarkup(options)}</div>`);
  const viewport = partOf(dialog, '.editor-preview-viewport');
  const space = partOf(dialog, '.editor-preview-space');
  const hint = partOf(dialog, '.editor-preview-hint');
  editor.append(dialog);
  // Shown before anything moves in: a web view drops the decoder of a video that isn't displayed.
  dialog.showModal();

  const { width: ownWidth, height: ownHeight } = frame.style;
  const bringFrameBack = moveInto(space, frame);
  const bringPlaybackBack = playback && moveInto(partOf(dialog, '.editor-preview-controls'), playback);

  const listening = new AbortController();
  const { signal } = listening;
  const pane = zoomPane({
    viewport,
    space,
    frame,
    getRatio: options.getRatio,
    fillViewport: options.fillViewport,
    signal,
    onZoom(zoom) {
      partOf(dialog, 'output').textContent = `${Math.round(100 * zoom)}%`;
      partOf(dialog, '[data-preview="minus"]').toggleAttribute('disabled', zoom <= 1);
      partOf(dialog, '[data-preview="plus"]').toggleAttribute('disabled', zoom >= 3);
    },
  });
  if (onToggle) {
    viewport.tabIndex = 0;
    viewport.role = 'button';
    viewport.ariaLabel = '화면을 눌러 재생·일시정지';
  }
  const chrome = attachViewerChrome({ dialog, stage: viewport, onToggle: () => onToggle?.() });

  function close(): void {
    if (signal.aborted) return;
    const resumeAfterClosing = pauseUnlessKept();
    listening.abort();
    chrome.dispose();
    Object.assign(frame.style, { width: ownWidth, height: ownHeight, marginLeft: '', marginTop: '' });
    bringFrameBack();
    bringPlaybackBack?.();
    leaveFullscreen(dialog);
    dialog.close();
    dialog.remove();
    onGone();
    resumeAfterClosing();
    options.onClose?.();
  }

  const controls: Record<string, () => unknown> = {
    close,
    plus: () => pane.layOut(pane.zoom + 0.5),
    minus: () => pane.layOut(pane.zoom - 0.5),
    fit: pane.fit,
    fullscreen: () =>
      toggleFullscreen(dialog).catch(() => {
        hint.textContent = '확대 버튼으로 크게 확인해주세요.';
      }),
  };
  dialog.addEventListener(
    'click',
    ({ target }) => {
      const button = target instanceof Element && target.closest<HTMLElement>('[data-preview]');
      if (button) controls[button.dataset.preview ?? '']?.();
    },
    { signal },
  );
  closeAlone(dialog, close, signal);
  document.addEventListener(
    'visibilitychange',
    () => {
      if (!document.hidden) return;
      pane.forgetPointers();
      options.onPause?.();
    },
    { signal },
  );

  pane.fit();
  resumeAfterOpening();
  return { dialog, pane, reveal: chrome.reveal, close };
}

/** Moves an element into `place`, and answers how to bring it back. */
function moveInto(place: HTMLElement, element: HTMLElement): () => void {
  const marker = document.createComment('');
  element.before(marker);
  place.prepend(element);
  return () => marker.replaceWith(element);
}
