import { restFocusOn } from '../../shared/text-field';

/**
 * Keeps the focus from falling to the page when its control is disabled, hidden or removed. It waits on what surrounds
 * the control, so that no key presses a neighbour by mistake, and goes back when the control can be used again.
 */
export function installFocusKeeper(): void {
  /** The control that had the focus last, then what surrounded it from the inside out. */
  let path: HTMLElement[] = [];
  let standIn: HTMLElement | undefined;

  document.addEventListener('focusin', event => {
    if (event.target === standIn) return;
    const [left] = path;
    const dialog = event.target instanceof Element && event.target.closest('dialog');
    if (dialog && left && !left.closest('dialog')) returnAfter(dialog, left);
    standIn = undefined;
    path = event.composedPath().filter(target => target instanceof HTMLElement);
  });
  // A tap on nothing takes the focus away on purpose.
  document.addEventListener('pointerdown', () => {
    path = [];
  });

  function follow(): void {
    const [control, ...around] = path;
    const focused = document.activeElement;
    if (!control || (focused !== control && focused !== standIn && focused !== document.body)) return;
    if (isUsable(control)) {
      // A text field would bring the keyboard up again.
      if (standIn && !control.matches(':read-write')) control.focus({ preventScroll: true });
    } else if (focused !== standIn && !control.closest('dialog:not([open])')) {
      for (const element of around) {
        // It is named before it gets the focus, so that `focusin` doesn't take it for a new control.
        standIn = element;
        if (element !== document.body && isUsable(element) && restFocusOn(element)) break;
      }
    }
  }

  const changes = { subtree: true, childList: true, attributeFilter: ['disabled', 'hidden'] };
  new MutationObserver(follow).observe(document.body, changes);
}

/** The platform hands the focus back only to a control that had it; one that was busy opening the dialog had not. */
function returnAfter(dialog: HTMLDialogElement, opener: HTMLElement): void {
  const comeBack = () => {
    const isLost = document.activeElement === document.body || dialog.contains(document.activeElement);
    if (isLost && !dialog.open && !opener.matches(':read-write')) opener.focus({ preventScroll: true });
  };
  dialog.addEventListener('close', comeBack, { once: true });
}

const isUsable = (element: HTMLElement) =>
  element.isConnected && !element.matches(':disabled') && !element.closest('[hidden], dialog:not([open])');
