import { clampTemplateZoom, type Point, templateZoomBox, templateZoomScroll, type ZoomBox } from './template-zoom';

const CENTRE: Point = { x: 0.5, y: 0.5 };

interface ZoomPaneOptions {
  /** The element that scrolls. */
  viewport: HTMLElement;
  /** The element that is given the room that the frame needs, where other things lie in it too. */
  space?: HTMLElement;
  frame: HTMLElement;
  /** The frame's width by its height; 9 by 16 when absent. */
  getRatio?(): number;
  /** Whether the frame covers the viewport instead of fitting into it. */
  fillViewport?(): boolean;
  onZoom(zoom: number): void;
  signal: AbortSignal;
}

export interface ZoomPane {
  readonly zoom: number;
  /**
   * Lays the frame out at another zoom, or at the same one. `focus`, in fractions of the frame, comes into the middle;
   * when absent the middle of what is in sight stays there.
   */
  layOut(zoom?: number, focus?: Point): void;
  /** Shows the whole frame. */
  fit(): void;
  /** Ends a gesture whose fingers have left unseen. */
  forgetPointers(): void;
}

/** A frame that is enlarged with two fingers and moved with one. */
export function zoomPane(options: ZoomPaneOptions): ZoomPane {
  const { viewport, space, frame, signal } = options;
  const pointers = new Map<number, Point>();
  let zoom = 1;
  let box: ZoomBox | undefined;
  let pinch: { zoom: number; distance: number; focus: Point } | undefined;

  /** The point of the frame, in fractions, that stands under a point of the viewport. */
  function frameAt({ x, y }: Point): Point {
    if (!box) return CENTRE;
    return {
      x: (viewport.scrollLeft + x - box.left) / box.width,
      y: (viewport.scrollTop + y - box.top) / box.height,
    };
  }

  /** Brings `focus`, in fractions of the frame, under `anchor`, a point of the viewport. */
  function layOut(newZoom = zoom, focus?: Point, anchor?: Point): void {
    const { clientWidth: w, clientHeight: h } = viewport;
    if (!w || !h) return;
    const middle = anchor ?? { x: w / 2, y: h / 2 };
    const held = focus ?? frameAt(middle);
    zoom = clampTemplateZoom(newZoom);
    box = templateZoomBox(w, h, zoom, options.getRatio?.(), options.fillViewport?.());
    const { width, height } = box;
    if (space) setPixels(space, { width: Math.max(w, width), height: Math.max(h, height) });
    setPixels(frame, { width, height, 'margin-left': box.left, 'margin-top': box.top });
    const { left, top } = templateZoomScroll(box, w, h, held, middle);
    viewport.scrollTo({ left, top, behavior: 'instant' });
    options.onZoom(zoom);
  }

  function spread(): { distance: number; middle: Point } {
    const [a = CENTRE, b = CENTRE] = pointers.values();
    const { left, top } = viewport.getBoundingClientRect();
    return {
      distance: Math.max(1, Math.hypot(a.x - b.x, a.y - b.y)),
      middle: { x: (a.x + b.x) / 2 - left, y: (a.y + b.y) / 2 - top },
    };
  }

  function press(event: PointerEvent): void {
    if (event.pointerType === 'mouse' && event.button !== 0) return;
    pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    viewport.setPointerCapture(event.pointerId);
    if (pointers.size !== 2 || !box) return;
    const { distance, middle } = spread();
    pinch = { zoom, distance, focus: frameAt(middle) };
  }

  function move(event: PointerEvent): void {
    const before = pointers.get(event.pointerId);
    if (!before) return;
    pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    if (pinch && pointers.size === 2) {
      event.preventDefault();
      const { distance, middle } = spread();
      layOut((pinch.zoom * distance) / pinch.distance, pinch.focus, middle);
    } else if (pointers.size === 1) {
      viewport.scrollBy({ left: before.x - event.clientX, top: before.y - event.clientY, behavior: 'instant' });
    }
  }

  function release({ pointerId }: PointerEvent): void {
    pointers.delete(pointerId);
    pinch = undefined;
  }

  viewport.addEventListener('pointerdown', press, { signal });
  viewport.addEventListener('pointermove', move, { signal });
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    viewport.addEventListener(type, release, { signal });
  }
  const sizes = new ResizeObserver(() => layOut());
  sizes.observe(viewport);
  signal.addEventListener('abort', () => sizes.disconnect(), { once: true });

  return {
    get zoom() {
      return zoom;
    },
    layOut: (newZoom, focus) => layOut(newZoom, focus),
    fit: () => layOut(1, CENTRE),
    forgetPointers() {
      pointers.clear();
      pinch = undefined;
    },
  };
}

function setPixels(element: HTMLElement, sizes: Record<string, number>): void {
  for (const [name, size] of Object.entries(sizes)) element.style.setProperty(name, `${size}px`);
}
