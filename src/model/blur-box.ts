/** A place in the source picture, as fractions of its whole width and height: it stays put under any crop, zoom or template. */
export interface PictureArea {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** An area that the short covers with a blurred patch, from `start` to `end` in seconds of the source; a missing bound leaves that side open. */
export interface BlurBox extends PictureArea {
  /** The box's own id. A box without one is addressed as "blur-" and its index in the list. */
  id?: string;
  start?: number;
  end?: number;
  /** Detection placed the box, and the creator hasn't touched it since. */
  auto?: boolean;
}

/** Where a box is held while it is dragged: by its body, or by an edge or corner named after its compass direction. */
export type BlurGrip = 'move' | 'n' | 's' | 'w' | 'e' | 'se';

/** The extent of a picture or of the window that shows it, in pixels. */
export interface Size {
  width: number;
  height: number;
}
