export type Surface = CanvasRenderingContext2D;

/** Starts a path with a rectangle. Its corners stay square where the surface can't round them. */
export function rectanglePath(
  surface: Surface,
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
): void {
  surface.beginPath();
  if (radius && surface.roundRect) surface.roundRect(x, y, width, height, radius);
  else surface.rect(x, y, width, height);
}

export type Plate = [x: number, y: number, width: number, height: number, radius: number];

/** A filled rectangle with an outline: the ground of labels over the picture. */
export function drawPlate(
  surface: Surface,
  plate: Plate,
  { fill, line }: { fill: string; line: string },
  lineWidth: number,
): void {
  rectanglePath(surface, ...plate);
  surface.fillStyle = fill;
  surface.fill();
  surface.strokeStyle = line;
  surface.lineWidth = lineWidth;
  surface.stroke();
}

/** Draws and leaves the surface's state as it was. */
export function inOwnState<Result>(surface: Surface, draw: () => Result): Result {
  surface.save();
  try {
    return draw();
  } finally {
    surface.restore();
  }
}

/** Whether a colour, "#" and six hexadecimal digits, is a light one: brighter than `limit`, out of 255. */
export function isLight(colour: string, limit = 165): boolean {
  const value = Number.parseInt(colour.slice(1), 16);
  return (299 * (value >> 16) + 587 * ((value >> 8) & 255) + 114 * (value & 255)) / 1000 > limit;
}
