/*
 * Paints two close views of the boat's journey into a 2D context that the caller hands over, from
 * the background to the front. `dew` lets `canal` paint a whole scene on a surface of its own,
 * which `drop` then shows upside down inside beads of water; `above` layers fish, ripples, leaves
 * and the boat as seen from the top. Positions follow from `time` and `chance`, so the same time
 * gives the same frame. Both end with `lens`, which works on what is already on the canvas.
 */
import { bokeh, chance, H, lens, light, ring, shape, soft, surface, W, wash } from './paint.js';
import { canal } from './scenes.js';

// Small things on the boat's way, painted like its places in `scenes.js`.

/** A drop at the tip of a blade of grass, and the boat in it, upside down. */
export function dew(g, time) {
  wash(g, ['#10222f', '#1d3a3c', '#3a2c47']);
  for (let index = 0; index < 34; index++) {
    const x = chance(index) * W + Math.sin(time * 0.3 + index) * 12 - time * 7;
    const color = ['255,176,120', '190,230,140', '120,210,190'][index % 3];
    bokeh(g, x, chance(index + 60) * H, 26 + chance(index + 9) * 66, color, 0.08 + chance(index + 3) * 0.2);
  }
  light(g, 640, 520, 520, '255,150,90', 0.3);
  soft(g, 9, layer => {
    blade(layer, -60, 330, 980, 100, 70, '#1f5a4a', '#12382f');
    blade(layer, W + 80, 700, 900, 250, 60, '#2a6a50', '#153f36');
  });
  const sway = Math.sin(time * 1.6) * 7;
  // The canal must be complete before the first drop copies from it. It runs one second ahead, so
  // its boat starts at x 597, close to 620, the middle of the cut that `drop` takes.
  const inside = surface();
  canal(inside, time + 1);
  blade(g, -80, -60, 640, 262 + sway, 64, '#7fc77c', '#2c7d5c');
  // These hang nearer the foot, so they take only a share of the tip's sway: at x 176 it is 176 /
  // 640, about a quarter.
  for (const [x, y, radius] of [
    [176, 66, 23],
    [318, 118, 15],
    [438, 182, 30],
  ])
    drop(g, inside.canvas, x, y + sway * (x / 640), radius, 1);
  // The drop's top lies 118 × 1.16 × 1.12 ≈ 153 above its centre, at 239 + sway, and so overlaps
  // the blade's tip at 262 + sway. Both need the same sway to stay joined.
  drop(g, inside.canvas, 640, 392 + sway, 118, 1.12 + Math.sin(time * 3.2) * 0.025);
  lens(g, 0.45);
}

/** A leaf from its foot to its tip, bright above its middle rib and dark below. */
function blade(g, fromX, fromY, toX, toY, wide, bright, dark) {
  const middleX = (fromX + toX) / 2;
  // The control point sits nearer the height of the upper end, which bends the leaf upwards
  // instead of leaving it straight.
  const middleY = Math.min(fromY, toY) + Math.abs(toY - fromY) * 0.28;
  // Both halves share the middle rib; −1 puts the outer edge above it, as y grows downwards.
  for (const [side, color] of [
    [-1, bright],
    [1, dark],
  ]) {
    g.fillStyle = color;
    g.beginPath();
    g.moveTo(fromX, fromY);
    g.quadraticCurveTo(middleX, middleY, toX, toY);
    g.quadraticCurveTo(middleX, middleY + side * wide, fromX, fromY + side * wide);
    g.fill();
  }
}

/** A drop that turns the picture behind it upside down. */
function drop(g, behind, x, y, radius, tall) {
  g.save();
  g.translate(x, y);
  g.beginPath();
  g.moveTo(0, -radius * 1.16 * tall);
  g.bezierCurveTo(radius * 0.5, -radius * 0.9, radius, -radius * 0.45, radius, radius * 0.1);
  g.bezierCurveTo(radius, radius * 0.7, radius * 0.55, radius * tall, 0, radius * tall);
  g.bezierCurveTo(-radius * 0.55, radius * tall, -radius, radius * 0.7, -radius, radius * 0.1);
  g.bezierCurveTo(-radius, -radius * 0.45, -radius * 0.5, -radius * 0.9, 0, -radius * 1.16 * tall);
  // From here to `restore`, the picture and the rim stay inside the outline.
  g.clip();
  g.rotate(Math.PI);
  g.drawImage(behind, 340, 130, 560, 560, -radius * 1.2, -radius * 1.2, radius * 2.4, radius * 2.4);
  g.rotate(Math.PI);
  const rim = g.createRadialGradient(0, 0, radius * 0.5, 0, 0, radius * 1.15);
  rim.addColorStop(0, 'rgba(10,20,30,0)');
  rim.addColorStop(0.75, 'rgba(10,26,34,.5)');
  rim.addColorStop(1, 'rgba(200,255,220,.34)');
  g.fillStyle = rim;
  // The rim reaches 1.4 radii because a tall drop's tip, at 1.16 × 1.12 ≈ 1.3, lies beyond the
  // picture's 1.2.
  g.fillRect(-radius * 1.4, -radius * 1.4, radius * 2.8, radius * 2.8);
  g.restore();
  // Painted after `restore`, in canvas coordinates and without the clip, so that the glow can
  // spill over the lower edge.
  g.fillStyle = 'rgba(255,255,245,.9)';
  g.beginPath();
  g.ellipse(x - radius * 0.42, y - radius * 0.4, radius * 0.09, radius * 0.2, 0.6, 0, 7);
  g.fill();
  light(g, x + radius * 0.3, y + radius * 0.62, radius * 0.9, '255,200,140', 0.5);
}

/** Straight from above: the boat is a small light, and there is life below it. */
export function above(g, time) {
  // The outer radius of 760 exceeds the 734 pixels from the centre to a corner, so the gradient
  // still changes there.
  const middle = g.createRadialGradient(640, 350, 40, 640, 360, 760);
  middle.addColorStop(0, '#2f7f86');
  middle.addColorStop(0.45, '#16505f');
  middle.addColorStop(1, '#07202f');
  g.fillStyle = middle;
  g.fillRect(0, 0, W, H);
  for (let index = 0; index < 5; index++) {
    const turn = time * (0.34 + index * 0.03) + index * 1.3;
    const wide = 190 + index * 46;
    // The heading is the direction of travel along the flattened orbit, its x and y derivatives:
    // at turn 0 the fish is at the far right and heads straight down.
    carp(
      g,
      640 + Math.cos(turn) * wide,
      360 + Math.sin(turn) * wide * 0.62,
      Math.atan2(Math.cos(turn) * 0.62, -Math.sin(turn)),
      0.8 + chance(index) * 0.5,
      time + index,
      index,
    );
  }
  ripples(g, time);
  for (let index = 0; index < 11; index++) pad(g, index, time);

  g.save();
  g.translate(640, 360);
  light(g, 0, 0, 330, '255,170,100', 0.62);
  g.rotate(-0.5 + time * 0.11);
  g.scale(1.15, 1.15);
  // The shadow is drawn inside the boat's rotation and therefore turns with it.
  shape(g, 'rgba(3,20,30,.45)', [
    [-118, 14],
    [-36, -30],
    [48, -30],
    [130, 14],
    [48, 62],
    [-36, 62],
  ]);
  shape(g, '#ffcda6', [
    [-122, 0],
    [-42, -44],
    [42, -44],
    [122, 0],
  ]);
  shape(g, '#e08d6a', [
    [-122, 0],
    [-42, 44],
    [42, 44],
    [122, 0],
  ]);
  shape(g, '#a9553f', [
    [-98, 0],
    [-36, -33],
    [36, -33],
    [98, 0],
    [36, 33],
    [-36, 33],
  ]);
  // This and the next three triangles meet at 0,0 in different shades, which makes a flat diamond
  // look like a raised peak.
  shape(g, '#fff0cf', [
    [-64, 0],
    [0, -31],
    [0, 0],
  ]);
  shape(g, '#ffe2b2', [
    [64, 0],
    [0, -31],
    [0, 0],
  ]);
  shape(g, '#ffd39a', [
    [-64, 0],
    [0, 31],
    [0, 0],
  ]);
  shape(g, '#f7b57f', [
    [64, 0],
    [0, 31],
    [0, 0],
  ]);
  g.restore();
  light(g, 640, 360, 130, '255,225,160', 0.75 + 0.12 * Math.sin(time * 9));
  lens(g, 0.4);
}

/**
 * Seven rings spaced evenly in age; each grows from 80 to 700 in about 4.5 seconds and has faded
 * to nothing when it starts again.
 */
function ripples(g, time) {
  for (let index = 0; index < 7; index++) {
    const age = (time * 0.22 + index / 7) % 1;
    ring(g, 640, 360, 80 + age * 620, (1 - age) * 0.34, '220,255,245', 1);
  }
}

function carp(g, x, y, heading, size, time, kind) {
  g.save();
  g.translate(x, y);
  g.rotate(heading);
  g.scale(size, size);
  const body = ['#ff9a6b', '#ffe9d6', '#ffb46b', '#ff7d5c', '#fff3e2'][kind % 5];
  // The sideways bend at a point along the body: 6 units at the front, growing to about 18 at the
  // tail's end, −104. Fins, tail and body all use it, so they stay attached.
  const spine = along => Math.sin(time * 5 - along * 0.05) * (6 + Math.max(0, -along) * 0.12);
  g.globalAlpha = 0.85;
  g.fillStyle = 'rgba(255,240,225,.5)';
  for (const side of [-1, 1]) {
    g.beginPath();
    g.ellipse(18, side * 19 + spine(18), 19, 8, side * (0.9 + Math.sin(time * 4) * 0.15), 0, 7);
    g.fill();
  }
  shape(g, 'rgba(255,235,215,.65)', [
    [-58, spine(-58)],
    [-104, spine(-104) - 21],
    [-92, spine(-92)],
    [-104, spine(-104) + 21],
  ]);
  for (let along = -64; along <= 52; along += 3) {
    // Two half ellipses joined at 12, where the body is thickest with 17: 44 units to the nose, 80
    // to the tail. `max` keeps the root from a negative number.
    const thick = 17 * Math.sqrt(Math.max(0, 1 - ((along - 12) / (along > 12 ? 44 : 80)) ** 2));
    // Odd kinds get patches 26 units long; the seed leaves out `time`, so they don't flicker.
    g.fillStyle = kind % 2 && chance(Math.floor((along + 70) / 26) + kind * 9) > 0.5 ? '#ff7a4f' : body;
    g.beginPath();
    g.arc(along, spine(along), thick, 0, 7);
    g.fill();
  }
  g.restore();
}

function pad(g, index, time) {
  // The 11 must match the number of pads that `above` draws, or the circle gets a gap or overlaps.
  const turn = (index / 11) * 6.283 + 0.3;
  const far = 430 + chance(index) * 230;
  const x = 640 + Math.cos(turn) * far * 1.05 + Math.sin(time * 0.5 + index) * 5;
  const y = 360 + Math.sin(turn) * far * 0.66 + Math.cos(time * 0.6 + index) * 4;
  const radius = 38 + chance(index + 20) * 46;
  const cut = chance(index + 5) * 6.283 + time * 0.03;
  for (const [dx, color] of [
    [9, 'rgba(2,16,24,.4)'],
    [0, index % 2 ? '#2c7a5c' : '#3b8f63'],
  ]) {
    g.fillStyle = color;
    g.beginPath();
    g.moveTo(x + dx, y + dx);
    // The arc stops 0.48 short of a full turn and leaves a notch. The last vein, at cut + 5.38,
    // still falls on the leaf.
    g.arc(x + dx, y + dx, radius, cut, cut + 5.8);
    g.fill();
  }
  g.strokeStyle = 'rgba(190,240,190,.22)';
  g.lineWidth = 2;
  for (let vein = 0; vein < 7; vein++) {
    const angle = cut + 0.4 + vein * 0.83;
    g.beginPath();
    g.moveTo(x, y);
    g.lineTo(x + Math.cos(angle) * radius * 0.85, y + Math.sin(angle) * radius * 0.85);
    g.stroke();
  }
}
