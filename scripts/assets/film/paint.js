// Brushes for the sample films: light, water and a paper boat. Everything is a function of time, so a film can be made
// again.

export const W = 1280;
export const H = 720;

export function surface(width = W, height = H) {
  const canvas = new OffscreenCanvas(width, height);
  return canvas.getContext('2d');
}

/** The same number between 0 and 1 for the same seed. */
export function chance(seed) {
  const value = Math.sin(seed * 127.1 + 11.7) * 43758.5453;
  return value - Math.floor(value);
}

export const mix = (from, to, share) => from + (to - from) * share;
export const clamp = (value, low = 0, high = 1) => Math.min(high, Math.max(low, value));

export function wash(g, colors, top = 0, bottom = H) {
  const gradient = g.createLinearGradient(0, top, 0, bottom);
  colors.forEach((color, index) => {
    gradient.addColorStop(index / (colors.length - 1), color);
  });
  g.fillStyle = gradient;
  g.fillRect(0, top, g.canvas.width, bottom - top);
}

/** A soft light that adds to what is there. `color` is "r,g,b". */
export function light(g, x, y, radius, color, strength = 1) {
  const gradient = g.createRadialGradient(x, y, 0, x, y, radius);
  gradient.addColorStop(0, `rgba(${color},${strength})`);
  gradient.addColorStop(0.25, `rgba(${color},${strength * 0.42})`);
  gradient.addColorStop(0.6, `rgba(${color},${strength * 0.1})`);
  gradient.addColorStop(1, `rgba(${color},0)`);
  g.save();
  g.globalCompositeOperation = 'screen';
  g.fillStyle = gradient;
  g.fillRect(x - radius, y - radius, radius * 2, radius * 2);
  g.restore();
}

export function shape(g, fill, points) {
  g.fillStyle = fill;
  g.beginPath();
  for (const [x, y] of points) g.lineTo(x, y);
  g.closePath();
  g.fill();
}

/** What `draw` paints, out of focus. It is painted and blurred at a quarter of the size: nobody can tell, and it is quick. */
export function soft(g, radius, draw) {
  const margin = 64;
  const wide = W + margin * 2;
  const high = H + margin * 2;
  const sharp = surface(wide / 4, high / 4);
  sharp.scale(0.25, 0.25);
  sharp.translate(margin, margin);
  draw(sharp);
  const blurred = surface(wide / 4, high / 4);
  blurred.filter = `blur(${radius / 4}px)`;
  blurred.drawImage(sharp.canvas, 0, 0);
  g.drawImage(blurred.canvas, -margin, -margin, wide, high);
}

/** Discs of an unsharp lens, brighter at their rims. */
export function bokeh(g, x, y, radius, color, strength) {
  const gradient = g.createRadialGradient(x, y, 0, x, y, radius);
  gradient.addColorStop(0, `rgba(${color},${strength * 0.55})`);
  gradient.addColorStop(0.82, `rgba(${color},${strength * 0.7})`);
  gradient.addColorStop(0.93, `rgba(${color},${strength})`);
  gradient.addColorStop(1, `rgba(${color},0)`);
  g.save();
  g.globalCompositeOperation = 'screen';
  g.fillStyle = gradient;
  g.beginPath();
  g.arc(x, y, radius, 0, 7);
  g.fill();
  g.restore();
}

/**
 * Water from `shore` down to the lower edge: the picture above it upside down, torn by waves that grow towards the
 * viewer, then tinted.
 */
export function water(g, shore, time, { tint, calm = 1, stretch = 1 }) {
  const above = surface(W, shore);
  above.drawImage(g.canvas, 0, 0);
  for (let y = shore; y < H; y += 2) {
    const near = (y - shore) / (H - shore);
    const wave = Math.sin(y * (0.5 - near * 0.32) - time * 2.6) + 0.6 * Math.sin(y * 0.21 + time * 1.7);
    const from = shore - (y - shore) * stretch - 2 + wave * (1 + near * 9) * calm;
    const shift = Math.sin(y * 0.09 + time * 1.3) * near * 12 * calm + wave * near * 5 * calm;
    g.drawImage(above.canvas, 0, clamp(from, 0, shore - 2), W, 2, shift - 20, y, W + 40, 2);
  }
  wash(g, tint, shore);
}

/** Short bright strokes on the water, where it turns towards a light at `x`. */
export function glitter(g, x, shore, width, time, color, strength) {
  g.save();
  g.globalCompositeOperation = 'screen';
  for (let index = 0; index < 260; index++) {
    const near = chance(index) ** 1.4;
    const y = shore + 3 + near * (H - shore);
    const spread = width * (0.25 + near * 1.1);
    const aside = (chance(index + 500) + chance(index + 900) - 1) * spread;
    const blink = Math.max(0, Math.sin(time * (1.4 + chance(index + 70) * 2) + index * 2.4));
    const length = 5 + near * 42 * chance(index + 33);
    g.fillStyle = `rgba(${color},${strength * blink * (1 - Math.abs(aside) / spread)})`;
    g.beginPath();
    g.ellipse(x + aside, y, length, 0.7 + near * 2.2, 0, 0, 7);
    g.fill();
  }
  g.restore();
}

export function ring(g, x, y, radius, strength, color = '255,235,215', flat = 0.28) {
  if (strength <= 0 || radius <= 0) return;
  g.strokeStyle = `rgba(${color},${strength})`;
  g.lineWidth = 1.6;
  g.beginPath();
  g.ellipse(x, y, radius, radius * flat, 0, 0, 7);
  g.stroke();
}

/** A folded paper boat seen from the side, 240 units wide, its waterline at 0. The candle inside shines through the paper. */
function hull(g, flame) {
  const paper = (x, y, radius, inner, outer) => {
    const gradient = g.createRadialGradient(x, y, 4, x, y, radius);
    gradient.addColorStop(0, inner);
    gradient.addColorStop(1, outer);
    return gradient;
  };
  const warm = `hsl(34 100% ${76 + flame * 12}%)`;
  shape(g, paper(0, -62, 92, warm, '#f08f63'), [
    [-60, -44],
    [0, -128],
    [0, -30],
  ]);
  shape(g, paper(0, -62, 92, warm, '#c76a4c'), [
    [60, -44],
    [0, -128],
    [0, -30],
  ]);
  shape(g, paper(0, -48, 130, '#ffe9c4', '#e9a07c'), [
    [-128, -58],
    [0, -32],
    [0, 16],
    [-66, 16],
  ]);
  shape(g, paper(0, -48, 130, '#ffdcae', '#b9654c'), [
    [128, -58],
    [0, -32],
    [0, 16],
    [66, 16],
  ]);
  shape(g, 'rgba(120,50,40,.22)', [
    [-128, -58],
    [-66, 16],
    [-40, 16],
  ]);
  shape(g, 'rgba(90,30,40,.3)', [
    [128, -58],
    [66, 16],
    [40, 16],
  ]);
}

/** The boat with its light and its reflection. `size` 1 is 240 pixels wide. */
export function boat(g, x, y, size, time, { glow = 1, mirror = 0.55 } = {}) {
  const flame = 0.5 + 0.3 * Math.sin(time * 9.1) * Math.sin(time * 5.3) + 0.2 * Math.sin(time * 13.7);
  const bob = Math.sin(time * 1.9) * 4 * size;
  const tilt = Math.sin(time * 1.3 + 0.6) * 0.045;
  const drawn = surface(Math.ceil(300 * size), Math.ceil(170 * size));
  drawn.translate(150 * size, 145 * size);
  drawn.scale(size, size);
  drawn.rotate(tilt);
  hull(drawn, flame);
  const { width } = drawn.canvas;
  const line = Math.round(145 * size + 8 * size);
  const left = x - 150 * size;
  const floor = Math.round(y + bob * 0.4);

  if (glow) light(g, x, y - 50 * size, 330 * size, '255,150,90', (0.34 + flame * 0.1) * glow);
  g.save();
  for (let row = 0; row < line; row += 2) {
    const far = row / line;
    g.globalAlpha = mirror * (1 - far) ** 0.7;
    const sway = Math.sin((row * 0.16) / size - time * 3.1) * (1.5 + far * 13) * size;
    g.drawImage(drawn.canvas, 0, line - row - 2, width, 2, left + sway, floor + row, width, 2);
  }
  g.restore();
  g.drawImage(drawn.canvas, 0, 0, width, line, left, floor - line, width, line);
  g.fillStyle = 'rgba(255,225,190,.5)';
  g.beginPath();
  g.ellipse(x, floor, 70 * size, 1.6 * size, 0, 0, 7);
  g.fill();
  if (glow) light(g, x, y - 58 * size, 120 * size, '255,190,120', (0.4 + flame * 0.16) * glow);
}

/** What a lens does: bright places shine over their edges, corners darken. */
export function lens(g, shine = 0.5) {
  const small = surface(W / 4, H / 4);
  small.filter = 'brightness(.85) contrast(1.7) blur(5px)';
  small.drawImage(g.canvas, 0, 0, W / 4, H / 4);
  g.save();
  g.globalCompositeOperation = 'screen';
  g.globalAlpha = shine;
  g.drawImage(small.canvas, 0, 0, W, H);
  g.restore();
  const corner = g.createRadialGradient(W / 2, H / 2, H * 0.45, W / 2, H / 2, W * 0.62);
  corner.addColorStop(0, 'rgba(8,6,20,0)');
  corner.addColorStop(1, 'rgba(8,6,20,.5)');
  g.fillStyle = corner;
  g.fillRect(0, 0, W, H);
}
