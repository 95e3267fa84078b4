import { stayAboveKeyboard } from '../../editor/widgets/above-keyboard';
import { followAbort, onAbort } from '../../shared/abort';
import { closeAlone } from '../../shared/dialog';
import { html, type Markup, setMarkup } from '../../shared/html';
import type { Studio } from './state';

/** A sheet that lies in the studio's host and goes with it. */
export interface StudioDialog {
  readonly dialog: HTMLDialogElement;
  /** The signal aborts when the dialog closes. */
  readonly signal: AbortSignal;
  close(): void;
  /** Hears the presses on the buttons that are enabled. */
  onPress(listener: (button: HTMLButtonElement) => unknown): void;
}

export function openStudioDialog(studio: Studio, className: string, label: string, content: Markup): StudioDialog {
  const dialog = document.createElement('dialog');
  dialog.className = `sheet rank-dialog ${className}`;
  dialog.ariaLabel = label;
  setMarkup(dialog, html`<div class="sheet-grip" aria-hidden="true"></div>${content}`);
  const closing = followAbort(studio.signal);
  const { signal } = closing;
  const close = () => closing.abort();
  closeAlone(dialog, close, signal);
  studio.host.append(dialog);
  dialog.showModal();
  stayAboveKeyboard(dialog, signal);
  onAbort(signal, () => {
    dialog.close();
    dialog.remove();
  });
  return {
    dialog,
    signal,
    close,
    onPress(listener) {
      const hear = (event: Event) => {
        const button = pressedButton(event);
        if (button) listener(button);
      };
      dialog.addEventListener('click', hear, { signal });
    },
  };
}

/** The enabled button that a click was on. */
export function pressedButton({ target }: Event): HTMLButtonElement | undefined {
  const button = target instanceof Element ? target.closest('button') : null;
  return button && !button.disabled && button.ariaDisabled !== 'true' ? button : undefined;
}
