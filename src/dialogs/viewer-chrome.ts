import { partOf } from '../shared/html';

interface ViewerChrome {
  /** Shows the controls. */
  reveal(): void;
  dispose(): void;
}

const HIDDEN = 'viewer-controls-hidden';

/** Pixels that a finger moves without meaning to. */
const STILL = 8;

/** Calls `onTap` for a touch or click that neither moves nor is joined by a second finger. */
function listenToTaps(stage: HTMLElement, onTap: () => void, signal: AbortSignal): void {
  let tap: PointerEvent | undefined;
  const forget = () => {
    tap = undefined;
  };
  stage.addEventListener(
    'pointerdown',
    event => {
      tap = event.isPrimary && event.button === 0 ? event : undefined;
    },
    { signal },
  );
  stage.addEventListener(
    'pointermove',
    ({ clientX, clientY }) => {
      if (tap && Math.hypot(clientX - tap.clientX, clientY - tap.clientY) > STILL) forget();
    },
    { signal },
  );
  stage.addEventListener(
    'pointerup',
    ({ pointerId }) => {
      const isTap = tap?.pointerId === pointerId;
      forget();
      if (isTap) onTap();
    },
    { signal },
  );
  stage.addEventListener('pointercancel', forget, { signal });
}

/**
 * Makes a tap on the stage bring hidden controls back, or else call `onToggle`. The dialog's class
 * `viewer-controls-hidden` hides them.
 */
export function attachViewerChrome({
  dialog,
  stage,
  onToggle,
}: {
  dialog: HTMLDialogElement;
  stage: HTMLElement;
  onToggle(): void;
}): ViewerChrome {
  const listening = new AbortController();
  const { signal } = listening;
  const reveal = () => {
    if (!signal.aborted) dialog.classList.remove(HIDDEN);
  };
  const isHideButton = (target: EventTarget | null) =>
    target instanceof Element && Boolean(target.closest('[data-viewer="hide-ui"]'));
  const revealOutside = ({ target }: Event) => {
    if (!isHideButton(target) && !(target instanceof Node && stage.contains(target))) reveal();
  };

  // A press on the stage also moves the focus there, which shows the controls before the finger is up.
  let wasHidden = false;
  stage.addEventListener(
    'pointerdown',
    () => {
      wasHidden = dialog.classList.contains(HIDDEN);
    },
    { signal },
  );
  listenToTaps(
    stage,
    () => {
      if (!wasHidden) onToggle();
      reveal();
    },
    signal,
  );
  dialog.addEventListener('pointerdown', revealOutside, { signal });
  dialog.addEventListener('click', revealOutside, { signal });
  dialog.addEventListener(
    'focusin',
    ({ target }) => {
      if (!isHideButton(target)) reveal();
    },
    { signal },
  );
  dialog.addEventListener(
    'keydown',
    event => {
      reveal();
      const isOnPicture = event.target === stage || event.target instanceof HTMLVideoElement;
      if (!isOnPicture || !['Space', 'Enter'].includes(event.code)) return;
      event.preventDefault();
      if (!event.repeat) onToggle();
    },
    { signal },
  );
  // Sections inside tell nobody above them that they opened, except on the way down.
  dialog.addEventListener('toggle', reveal, { signal, capture: true });
  reveal();
  return { reveal, dispose: () => listening.abort() };
}

/**
 * Enters or leaves full screen; fails where the platform refuses. No browser grants it to a dialog, so a viewer has all its
 * content in one element, `.viewer-screen`.
 */
export async function toggleFullscreen(dialog: HTMLDialogElement): Promise<void> {
  if (dialog.contains(document.fullscreenElement)) await document.exitFullscreen();
  else await partOf(dialog, '.viewer-screen').requestFullscreen();
}

export function leaveFullscreen(dialog: HTMLDialogElement): void {
  if (dialog.contains(document.fullscreenElement)) document.exitFullscreen().catch(() => undefined);
}
