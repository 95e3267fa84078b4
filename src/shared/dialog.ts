import { followAbort, onAbort } from './abort';
import { type Markup, setMarkup } from './html';

/** Runs `close` when the user leaves a dialog that lies over another one, and keeps that one open. */
export function closeAlone(dialog: HTMLDialogElement, close: () => void, signal: AbortSignal): void {
  dialog.addEventListener(
    'cancel',
    event => {
      // A file chooser that is dismissed sends a cancel too.
      if (event.target !== dialog) return;
      event.preventDefault();
      event.stopPropagation();
      close();
    },
    { signal },
  );
  dialog.addEventListener('close', event => event.target === dialog && close(), { signal });
}

export interface OwnSheet {
  readonly dialog: HTMLDialogElement;
  /** The signal aborts when the sheet closes. */
  readonly signal: AbortSignal;
  close(): void;
}

interface OwnSheetOptions {
  parent: Element;
  className: string;
  label: string;
  /** The sheet closes when this signal aborts. */
  signal?: AbortSignal;
}

/** Shows a modal sheet that belongs to one screen, apart from the shell's. It leaves the page when it closes. */
export function openOwnSheet({ parent, className, label, signal: owner }: OwnSheetOptions, content: Markup): OwnSheet {
  const dialog = document.createElement('dialog');
  dialog.className = `sheet ${className}`;
  dialog.ariaLabel = label;
  setMarkup(dialog, content);
  const closing = followAbort(owner);
  const { signal } = closing;
  const close = () => closing.abort();
  closeAlone(dialog, close, signal);
  parent.append(dialog);
  dialog.showModal();
  onAbort(signal, () => {
    dialog.close();
    dialog.remove();
  });
  return { dialog, signal, close };
}
