/** A place in the source picture, as fractions of its whole width and height: it stays put under any crop, zoom or template. */
export interface PictureArea {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** An area that the short covers with a blurred patch, from `start` to `end` in seconds of the source; a missing bound leaves that side open. */
export interface BlurBox extends PictureArea {
  /** Absent on a box that is addressed as "blur-" and its index in the list. */
  id?: string;
  start?: number;
  end?: number;
  /** Placed by detection and not touched by the creator since. */
  auto?: boolean;
}
