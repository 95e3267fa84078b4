import { identityOf } from '../../shared/patch';

/** Milliseconds after a press in which nobody has read yet what it has brought. */
const MOMENT = 500;
/** CSS pixels that the two presses of a double tap lie apart at most. A mouse that has moved further aims at something else. */
const SAME_PLACE = { finger: 24, mouse: 4 };

const CONTROLS = 'button, a, input, select, textarea, summary, label, [contenteditable="true"], [role="button"]';

interface Press {
  control: Element;
  /** What the control was when it was pressed: the press itself may have changed that. */
  identity: string;
  time: number;
  x: number;
  y: number;
}

/**
 * Drops the second press of a double tap when the first has put something else beneath the finger: it was meant for what
 * lay there before. Every press in the app comes by here first, also those that a dialog or a native control hears by itself.
 */
export function dropSecondTaps(): void {
  let last: Press | undefined;
  let isDropped = false;
  let reach = SAME_PLACE.finger;

  function hear(event: MouseEvent): void {
    // Keys, assistive tools and scripts press a control, not a place.
    if (event.detail === 0) return;
    isDropped ||= last !== undefined && isSecondTap(last, event, reach);
    if (isDropped) {
      event.preventDefault();
      event.stopImmediatePropagation();
      // Whoever goes on tapping still means the first control.
      if (last) last.time = event.timeStamp;
    }
    if (event.type !== 'click') return;
    if (!isDropped) last = pressOf(event);
    isDropped = false;
  }

  window.addEventListener(
    'pointerdown',
    ({ pointerType }) => {
      reach = pointerType === 'mouse' ? SAME_PLACE.mouse : SAME_PLACE.finger;
    },
    { capture: true },
  );
  // A list of choices opens and a field takes the focus before there is a click.
  window.addEventListener(
    'mousedown',
    event => {
      isDropped = false;
      hear(event);
    },
    { capture: true },
  );
  window.addEventListener('click', hear, { capture: true });
}

function pressOf({ target, timeStamp: time, clientX: x, clientY: y }: MouseEvent): Press | undefined {
  const control = controlOf(target);
  return control && { control, identity: identityOf(control), time, x, y };
}

function isSecondTap(last: Press, { target, timeStamp, clientX, clientY }: MouseEvent, reach: number): boolean {
  if (timeStamp - last.time > MOMENT || Math.hypot(clientX - last.x, clientY - last.y) > reach) return false;
  // A neighbour of a control that still lies there is pressed on purpose.
  return !isSame(last, target) && !isSame(last, document.elementFromPoint(last.x, last.y));
}

/** Whether it is the pressed control, which may have been painted anew since. */
function isSame({ control, identity }: Press, target: EventTarget | null): boolean {
  const other = controlOf(target);
  return other !== undefined && (other === control || !control.isConnected) && identityOf(other) === identity;
}

/** The control that a press on this element is for: a label's click goes on to its field. */
function controlOf(target: EventTarget | null): Element | undefined {
  const control = target instanceof Element ? target.closest(CONTROLS) : null;
  return (control instanceof HTMLLabelElement && control.control) || control || undefined;
}
