import { restFocusOn } from '../../shared/text-field';

/**
 * Keeps the focus from falling to the page when its control is disabled, hidden or removed. It waits on what surrounds
 * the control, so that no key presses a neighbour by mistake, and goes back when the control can be used again. Where a
 * switch has been painted anew for its other state, it goes to that.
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
      const successor = successorOf(control, around[0]);
      if (successor) {
        successor.focus({ preventScroll: true });
        return;
      }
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

/** What stands in the place of a control that is gone: its neighbour with the same hook, for the same record. */
function successorOf(control: HTMLElement, parent: HTMLElement | undefined): HTMLElement | undefined {
  const hook = control.getAttributeNames().find(name => name.startsWith('data-'));
  const value = hook && control.getAttribute(hook);
  if (control.isConnected || !parent?.isConnected || !value) return undefined;
  const isNext = (child: Element): child is HTMLElement => child instanceof HTMLElement && isUsable(child);
  return [...parent.children].filter(isNext).find(child => child.getAttribute(hook) === value);
}

const isUsable = (element: HTMLElement) =>
  element.isConnected && !element.matches(':disabled') && !element.closest('[hidden], dialog:not([open])');
