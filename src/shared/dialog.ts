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
