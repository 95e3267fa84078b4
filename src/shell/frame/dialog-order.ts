import { state } from './state';
import { raiseToast } from './toast';

const stamped = Symbol('dialogs are stamped');

/** Stamps every dialog with the order in which it was opened, whoever opens it, and keeps it beneath a shown notice. */
export function stampDialogs(): void {
  const dialog = HTMLDialogElement.prototype as HTMLDialogElement & { [stamped]?: true };
  if (dialog[stamped]) return;
  dialog[stamped] = true;
  const showModal = dialog.showModal;
  dialog.showModal = function () {
    state.dialogOpenSeq += 1;
    this.dataset.openSeq = String(state.dialogOpenSeq);
    showModal.call(this);
    raiseToast();
  };
}

/** The dialog that was opened last; one that isn't modal loses to any that is. */
export function topOpenDialog(): HTMLDialogElement | undefined {
  const order = (dialog: HTMLDialogElement) => Number(dialog.dataset.openSeq ?? 0);
  return [...document.querySelectorAll<HTMLDialogElement>('dialog[open]')].reduce<HTMLDialogElement | undefined>(
    (top, dialog) => (top && order(top) > order(dialog) ? top : dialog),
    undefined,
  );
}
