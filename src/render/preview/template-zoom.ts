import { clamp } from '../../timeline/times';

// A frame enlarged in a viewport, in pixels.

export interface ZoomBox {
  width: number;
  height: number;
  left: number;
  top: number;
}

export interface Point {
  x: number;
  y: number;
}

/** The zoom factor that a value stands for, kept between 1 and 3. */
export function clampTemplateZoom(value: unknown): number {
  return clamp(Number(value) || 1, 1, 3);
}

/**
 * Size and place of a zoomed frame in its viewport. `ratio` is width by height; with `fills` the frame covers the
 * viewport instead of fitting into it.
 */
export function templateZoomBox(width: number, height: number, zoom = 1, ratio = 9 / 16, fills = false): ZoomBox {
  const across = Math.max(1, Number(width) || 1);
  const down = Math.max(1, Number(height) || 1);
  const fitted = fills ? Math.max(across, down * ratio) : Math.min(across, down * ratio);
  const boxWidth = fitted * clampTemplateZoom(zoom);
  const boxHeight = boxWidth / ratio;
  return {
    width: boxWidth,
    height: boxHeight,
    left: Math.max(0, (across - boxWidth) / 2),
    top: Math.max(0, (down - boxHeight) / 2),
  };
}

/** Scroll offsets that bring `focus`, in fractions of the box, under `anchor`, a point of the viewport: its centre when absent. */
export function templateZoomScroll(
  box: ZoomBox,
  width: number,
  height: number,
  focus: Point = { x: 0.5, y: 0.5 },
  anchor: Point = { x: width / 2, y: height / 2 },
): { left: number; top: number } {
  const offset = (start: number, size: number, room: number, share: number, target: number) =>
    clamp(start + size * clamp(Number(share) || 0, 0, 1) - target, 0, Math.max(0, size - room));
  return {
    left: offset(box.left, box.width, width, focus.x, anchor.x),
    top: offset(box.top, box.height, height, focus.y, anchor.y),
  };
}
