/*
 * Enlarges a frame by giving it a size in pixels and scrolling its viewport so that a chosen point
 * stays in place. Pointer events, steps and changes of the viewport's size lead to `zoomTo`, which
 * sets the zoom, the box, the styles and the scroll position together. A pinch begins in `press`,
 * is followed in `move` and ends in `lift`. Listeners and observer last as long as the life.
 */
import { atEnd } from './lifetime';
import { clampTemplateZoom, type Point, templateZoomBox, templateZoomScroll, type ZoomBox } from './template-zoom';

export interface TemplateStage {
  /** 1 to 3. `focus`, in fractions of the frame, comes under `anchor`, a point of the viewport; both are its centre when absent. */
  zoomTo(zoom: number, focus?: Point, anchor?: Point): void;
  zoomBy(step: number): void;
  /** Forgets the fingers that are down. */
  letGo(): void;
}

/** Lets a frame be enlarged inside its viewport: one finger moves it, two zoom it. */
export function mountTemplateStage(
  viewport: HTMLElement,
  stage: HTMLElement,
  onZoom: (zoom: number) => void,
  life: AbortSignal,
): TemplateStage {
  let zoom = 1;
  // Undefined until `zoomTo` has met a viewport with a size; up to then `focusUnder` answers with
  // the centre.
  let box: ZoomBox | undefined;
  const fingers = new Map<number, Point>();
  // What held when the second finger came down. Moves are measured against this start, so rounding
  // doesn't add up during a pinch.
  let pinch: { zoom: number; distance: number; focus: Point } | undefined;

  // Turns a point of the viewport into fractions of the frame: scrolled by 100, with x 50, left 0
  // and width 300, x becomes 0.5.
  const focusUnder = ({ x, y }: Point): Point =>
    box
      ? { x: (viewport.scrollLeft + x - box.left) / box.width, y: (viewport.scrollTop + y - box.top) / box.height }
      : { x: 0.5, y: 0.5 };

  function zoomTo(value: number, focus?: Point, anchor?: Point): void {
    const { clientWidth: width, clientHeight: height } = viewport;
    // A hidden viewport measures 0. Zoom and box then stay as they are, and the observer calls
    // again once it has a size.
    if (life.aborted || !width || !height) return;
    const target = anchor ?? { x: width / 2, y: height / 2 };
    // Has to be read before `box` is replaced, since it relates the present scroll position to the
    // old box.
    const kept = focus ?? focusUnder(target);
    zoom = clampTemplateZoom(value);
    box = templateZoomBox(width, height, zoom);
    Object.assign(stage.style, { width: `${box.width}px`, height: `${box.height}px`, marginBlock: `${box.top}px` });
    // Comes after the new size, which decides how far the viewport can scroll.
    viewport.scrollTo(templateZoomScroll(box, width, height, kept, target));
    onZoom(zoom);
  }

  /** The middle between two fingers, in the viewport, and how far they are apart. */
  function twoFingers(): { middle: Point; distance: number } | undefined {
    const [one, other] = [...fingers.values()];
    // With a third finger down there is no pinch, and lifting it doesn't resume the old one.
    if (!one || !other || fingers.size > 2) return undefined;
    const { left, top } = viewport.getBoundingClientRect();
    // The distance becomes a divisor in `move`, so fingers on one spot count as 1 apart.
    return {
      middle: { x: (one.x + other.x) / 2 - left, y: (one.y + other.y) / 2 - top },
      distance: Math.max(1, Math.hypot(one.x - other.x, one.y - other.y)),
    };
  }

  function lift({ pointerId }: PointerEvent): void {
    fingers.delete(pointerId);
    pinch = undefined;
  }

  function press(event: PointerEvent): void {
    if (event.pointerType === 'mouse' && event.button !== 0) return;
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    // Keeps the moves coming when the finger leaves the viewport.
    viewport.setPointerCapture(event.pointerId);
    const touch = twoFingers();
    pinch = touch && { zoom, distance: touch.distance, focus: focusUnder(touch.middle) };
  }

  function move(event: PointerEvent): void {
    // Skips a mouse that hovers without being pressed, and fingers forgotten by `letGo`.
    const before = fingers.get(event.pointerId);
    if (!before) return;
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    const touch = pinch && twoFingers();
    if (pinch && touch) {
      event.preventDefault();
      // A pinch begun at zoom 1 with 100 between the fingers asks for 1.5 at 150.
      zoomTo((pinch.zoom * touch.distance) / pinch.distance, pinch.focus, touch.middle);
    } else if (fingers.size === 1) {
      // The content follows the finger: from x 100 to 80 it scrolls 20 to the right.
      viewport.scrollBy(before.x - event.clientX, before.y - event.clientY);
    }
  }

  const listeners = {
    pointerdown: press,
    pointermove: move,
    pointerup: lift,
    pointercancel: lift,
    lostpointercapture: lift,
  };
  for (const [type, listener] of Object.entries(listeners)) {
    viewport.addEventListener(type, event => listener(event as PointerEvent), { signal: life });
  }
  const sizes = new ResizeObserver(() => zoomTo(zoom));
  sizes.observe(viewport);
  atEnd(life, () => sizes.disconnect());
  zoomTo(1);
  return {
    zoomTo,
    zoomBy: step => zoomTo(zoom + step),
    letGo() {
      fingers.clear();
      pinch = undefined;
    },
  };
}
