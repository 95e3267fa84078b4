/** Runs when somebody taps beside an open dialog. A drag that began inside, to mark a text, may end outside. */
export function onBackdropClick(dialog: HTMLDialogElement, run: () => void): void {
  let pressedOutside = false;
  dialog.addEventListener('pointerdown', event => {
    pressedOutside = isOutside(event, dialog);
  });
  dialog.addEventListener('click', event => {
    if (pressedOutside && isOutside(event, dialog)) run();
  });
}

function isOutside({ target, clientX, clientY }: MouseEvent, dialog: HTMLDialogElement): boolean {
  const { left, right, top, bottom } = dialog.getBoundingClientRect();
  return target === dialog && (clientX < left || clientX > right || clientY < top || clientY > bottom);
}
