/*
 * Paints the wide scenes of the film, a frame per call, from back to front: sky, distant things,
 * water, boat, and finally `lens` over the whole. `water` mirrors what is on the canvas above the
 * shore at that moment, so whatever should be reflected has to be painted before it; the boat
 * comes later because `boat` draws its own reflection. Costly drawings that don't move are kept by
 * name in `memory` and only shifted. Everything else is calculated anew from `time` and `chance`.
 */
import {
  boat,
  bokeh,
  chance,
  clamp,
  glitter,
  H,
  lens,
  light,
  mix,
  ring,
  shape,
  soft,
  surface,
  W,
  wash,
  water,
} from './paint.js';

// The places a paper boat passes on its way to the sea. Each paints one moment; `time` counts seconds from its first
// frame.

const memory = new Map();

/** A drawing that stays the same over a whole scene is made once. */
function once(name, width, height, draw) {
  // Only the name is compared: a second call with the same name gets the first canvas, whatever
  // its size or `draw`. The name must therefore stand for everything that changes the drawing.
  let made = memory.get(name);
  if (!made) {
    const g = surface(width, height);
    draw(g);
    made = g.canvas;
    memory.set(name, made);
  }
  return made;
}

/** A row of houses on a quay, with tiled roofs and here and there a light. */
function houses(seed, width, height, wall, roof, lit) {
  return once(`houses${seed}`, width, height, g => {
    // Starts left of the edge so that no gap shows there. The seed is the first index, so another
    // seed gives other widths and heights.
    for (let x = -40, index = seed; x < width; index++) {
      const wide = 90 + chance(index) * 130;
      const tall = height * (0.38 + chance(index + 40) * 0.34);
      const top = height - tall;
      g.fillStyle = wall;
      g.fillRect(x, top, wide, tall);
      shape(g, roof, [
        [x - 16, top + 5],
        [x + 16, top - 26],
        [x + wide - 16, top - 26],
        [x + wide + 16, top + 5],
      ]);
      for (let row = top + 24; row < height - 34; row += 40) {
        for (let column = x + 16; column < x + wide - 26; column += 34) {
          const here = chance(column * 1.7 + row * 3.1 + seed);
          // `lit` is roughly the share of lit windows. The same number then sets their colour, so
          // with 0.3 the lightness runs from 62 to 74%.
          if (here > lit) continue;
          g.fillStyle = `hsl(${28 + here * 30} 95% ${62 + here * 40}%)`;
          g.fillRect(column, row, 17, 22);
          g.fillStyle = wall;
          g.fillRect(column + 7.5, row, 2, 22);
          light(g, column + 8, row + 11, 40, '255,170,90', 0.34);
        }
      }
      x += wide + 3 + chance(index + 80) * 26;
    }
  });
}

/**
 * The waves add up to at most 0.452, so the ridge stays between 0.048 and 0.952 of the height and
 * is never cut off.
 */
function hills(name, width, height, color, rough) {
  return once(name, width, height, g => {
    g.fillStyle = color;
    g.beginPath();
    g.moveTo(0, height);
    for (let x = 0; x <= width; x += 6) {
      const rise =
        Math.sin(x * 0.004 + rough) * 0.3 + Math.sin(x * 0.011 + rough * 3) * 0.14 + Math.sin(x * 0.05) * 0.012;
      g.lineTo(x, height * (0.5 - rise));
    }
    g.lineTo(width, height);
    g.fill();
  });
}

/**
 * Blurred clouds that drift 5 to 13 pixels a second. After 1500 they start again at −200, a path
 * wider than the picture, so the jump happens around its edges.
 */
function clouds(g, time, color, from, to, count = 9) {
  soft(g, 9, layer => {
    for (let index = 0; index < count; index++) {
      const x = ((chance(index + 3) * 1700 + time * (5 + chance(index) * 8)) % 1700) - 200;
      const y = mix(from, to, chance(index + 60));
      layer.fillStyle = `rgba(${color},${0.1 + chance(index + 9) * 0.22})`;
      for (let puff = 0; puff < 4; puff++) {
        const wide = 90 + chance(puff + index) * 70;
        layer.beginPath();
        layer.ellipse(
          x + puff * 46 - 70,
          y + chance(index * 7 + puff) * 9,
          wide,
          5 + chance(puff * 3 + index) * 9,
          0,
          0,
          7,
        );
        layer.fill();
      }
    }
  });
}

/** A canal at dusk, just after the rain. */
export function canal(g, time) {
  const shore = 392;
  // Distance is shown by speed: the hills take 0.15 of this shift, the houses 0.4 and 0.8, the
  // lamps all of it. The drawings don't repeat; the nearer row, 2300 wide, reaches the right edge
  // for about 43 seconds.
  const pan = time * 26;
  wash(g, ['#202549', '#5a4573', '#c46f72', '#ffb184'], 0, shore);
  clouds(g, time, '255,190,160', 90, 270);
  g.drawImage(hills('far', 1800, 200, '#5d4470', 1), -pan * 0.15, shore - 170);
  // The rows reach 14 and 10 pixels below the shore, which `water` covers.
  g.drawImage(houses(3, 2000, 210, '#3a2f57', '#2d2549', 0.3), -60 - pan * 0.4, shore - 196);
  g.drawImage(houses(21, 2300, 176, '#231f40', '#181632', 0.4), -120 - pan * 0.8, shore - 166);
  for (let index = 0; index < 8; index++) {
    const x = index * 290 + 120 - pan;
    g.fillStyle = '#12122a';
    g.fillRect(x, shore - 150, 4, 150);
    g.fillRect(x - 15, shore - 152, 34, 5);
    light(g, x + 2, shore - 140, 130, '255,190,120', 0.75);
    g.fillStyle = '#fff0cf';
    g.fillRect(x - 8, shore - 147, 20, 6);
  }
  g.fillStyle = '#15142e';
  g.fillRect(0, shore - 10, W, 10);
  water(g, shore, time, { tint: ['rgba(24,20,50,.42)', 'rgba(18,18,44,.55)', 'rgba(10,12,30,.86)'] });
  for (let index = 0; index < 26; index++) {
    const age = (time * 0.8 + chance(index)) % 1;
    // Counts the drops that this index has had, one every 1.25 seconds. It is part of the seeds
    // below, so the next drop falls elsewhere while a ring stays in place as it grows.
    const round = Math.floor(time * 0.8 + chance(index));
    const x = chance(index * 3 + round * 17) * W;
    const near = chance(index * 5 + round * 29);
    // The rain is full for the first 0.9 seconds and over after about 5.5; `ring` then draws
    // nothing.
    const rain = clamp(1.2 - time * 0.22);
    ring(g, x, mix(shore + 12, H, near), age * (10 + near * 52), (1 - age) * 0.5 * rain);
  }
  // `drop` in `close-ups.js` cuts x 340 to 900 and y 130 to 690 out of this scene, so a change to
  // the boat's course also changes what the dew shows.
  const x = 575 + time * 22;
  for (let index = 0; index < 4; index++)
    ring(
      g,
      x - 20 - index * 16,
      566 + index * 3,
      120 + index * 44 + Math.sin(time * 2) * 6,
      0.16 - index * 0.035,
      '255,200,160',
      0.1,
    );
  boat(g, x, 560, 0.95, time);
  lens(g, 0.4);
}

/** Close to the boat, the town a haze of lights. */
export function lantern(g, time) {
  const shore = 430;
  wash(g, ['#141634', '#2c2450', '#5b3557'], 0, shore);
  for (let index = 0; index < 46; index++) {
    const deep = chance(index + 7);
    // `deep` makes a disc both larger and faster, so it seems nearer. Adding 1500 keeps the
    // remainder positive for at least 57 seconds. The wrap from 1390 to −110 is out of sight, as
    // no radius exceeds 54.
    const x = ((chance(index) * 1500 - time * (6 + deep * 20) + 1500) % 1500) - 110;
    const y = 60 + chance(index + 100) * 350;
    const color = ['255,176,120', '255,214,150', '255,140,120', '150,170,255'][index % 4];
    bokeh(
      g,
      x,
      y,
      14 + deep * 40,
      color,
      (0.14 + chance(index + 5) * 0.3) * (0.85 + 0.15 * Math.sin(time * 2 + index)),
    );
  }
  // A higher `calm` means stronger waves, since it multiplies them.
  water(g, shore, time, { tint: ['rgba(30,20,50,.2)', 'rgba(16,14,40,.5)', 'rgba(8,8,26,.85)'], calm: 1.7 });
  glitter(g, 640, shore, 420, time, '255,190,130', 0.42);
  boat(g, 640 + Math.sin(time * 0.5) * 14, 548, 1.85 + time * 0.025, time, { mirror: 0.6 });
  for (let index = 0; index < 22; index++) {
    const x = chance(index + 11) * W + Math.sin(time * (0.4 + chance(index) * 0.5) + index) * 46;
    const y = 120 + chance(index + 31) * 480 - time * 9 + Math.cos(time * 0.8 + index * 2) * 22;
    // Cutting off the negative half of the sine leaves each light dark for half of its 3.7
    // seconds.
    const blink = clamp(Math.sin(time * 1.7 + index * 1.9));
    light(g, x, y, 24, '230,255,160', blink * 0.9);
    light(g, x, y, 6, '255,255,220', blink);
  }
  reeds(g, time);
  lens(g, 0.45);
}

/** Grass right before the lens. */
function reeds(g, time) {
  soft(g, 8, layer => {
    layer.lineCap = 'round';
    for (let index = 0; index < 20; index++) {
      const left = index % 2;
      // Odd stalks stand at the left and even ones at the right, leaning inwards. They start 30
      // below the picture, within the margin of 64 that `soft` paints, so no blurred end shows.
      const foot = left ? -30 + chance(index) * 210 : W + 30 - chance(index) * 210;
      const lean = (left ? 60 : -60) * chance(index + 4) + Math.sin(time * 1.1 + index) * 12;
      layer.strokeStyle = index % 3 ? '#0a0b1e' : '#1a1633';
      layer.lineWidth = 9 + chance(index + 8) * 12;
      layer.beginPath();
      layer.moveTo(foot, H + 30);
      layer.quadraticCurveTo(foot, 560, foot + lean, 380 + chance(index + 2) * 200);
      layer.stroke();
    }
  });
}

/** A night train crosses the bridge above the river. */
export function bridge(g, time) {
  const shore = 420;
  wash(g, ['#0b1230', '#1c2a5a', '#47508c', '#9c7aa0'], 0, shore);
  for (let index = 0; index < 90; index++) {
    g.fillStyle = `rgba(255,245,230,${(0.25 + chance(index) * 0.6) * (0.7 + 0.3 * Math.sin(time * 3 + index))})`;
    // The power draws the stars towards the top: 0.5 becomes 0.35, a height of 88 instead of 125.
    g.fillRect(chance(index + 20) * W, chance(index + 300) ** 1.5 * 250, 2, 2);
  }
  light(g, 930, 118, 260, '190,205,255', 0.5);
  g.fillStyle = '#f6f0e2';
  g.beginPath();
  g.arc(930, 118, 34, 0, 7);
  g.fill();
  clouds(g, time, '150,160,215', 150, 260, 7);
  g.drawImage(towers(), -40 - time * 5, shore - 210);

  const deck = 226;
  const rail = deck - 14;
  for (let car = 0; car < 6; car++) {
    // The train moves left, and its sixth car is gone after about 11.5 seconds. It is painted
    // before the rail, which covers the wheels' place.
    const x = 1180 - time * 210 + car * 208;
    g.fillStyle = '#20264c';
    g.beginPath();
    // Only the first car has a rounder front: the corners are listed clockwise from the top left.
    g.roundRect(x, rail - 48, 202, 46, car ? 6 : [26, 6, 6, 6]);
    g.fill();
    g.fillStyle = '#ff9d78';
    g.fillRect(x + 4, rail - 14, 194, 4);
    for (let pane = 0; pane < 7; pane++) {
      g.fillStyle = '#ffe2a6';
      g.fillRect(x + 18 + pane * 25, rail - 39, 18, 17);
    }
    light(g, x + 100, rail - 30, 150, '255,190,110', 0.34);
  }
  g.fillStyle = '#10142f';
  g.fillRect(0, rail - 2, W, 34);
  g.fillStyle = '#2b3160';
  g.fillRect(0, rail - 2, W, 4);
  g.fillStyle = '#10142f';
  g.beginPath();
  g.rect(0, deck, W, shore - deck);
  // With `evenodd`, an arch inside the wall counts twice and becomes a hole through which the
  // background shows. Arches 290 wide at every 340 leave pillars of 50. Their parts below the
  // shore are filled, and `water` paints over them.
  for (const middle of [-40, 300, 640, 980, 1320]) g.roundRect(middle - 145, deck + 34, 290, 260, [145, 145, 0, 0]);
  g.fill('evenodd');
  // A `stretch` of 0.8 fits 240 pixels from above the shore into 300 of water, so the reflection
  // is drawn out.
  water(g, shore, time, { tint: ['rgba(16,22,56,.3)', 'rgba(12,16,44,.5)', 'rgba(6,8,26,.94)'], stretch: 0.8 });
  glitter(g, 930, shore, 120, time, '200,210,255', 0.4);
  boat(g, 700 - time * 16, 560, 0.8, time);
  lens(g, 0.45);
}

function towers() {
  return once('towers', 1500, 210, g => {
    for (let x = 0, index = 0; x < 1500; index++) {
      const wide = 34 + chance(index + 2) * 60;
      // Squaring makes low towers more frequent; heights run from 60 to 200 and stay within the
      // 210 of the canvas.
      const tall = 60 + chance(index + 50) ** 2 * 140;
      g.fillStyle = index % 2 ? '#2b3166' : '#343a72';
      g.fillRect(x, 210 - tall, wide, tall);
      for (let row = 216 - tall; row < 200; row += 11) {
        for (let column = x + 5; column < x + wide - 6; column += 9) {
          if (chance(row * 3.3 + column) > 0.35) continue;
          g.fillStyle = chance(column + row) > 0.5 ? '#ffd79a' : '#ffb48c';
          g.fillRect(column, row, 4, 5);
        }
      }
      x += wide + 2;
    }
  });
}

/** The open sea, and the sun on it. */
export function sea(g, time) {
  const shore = 410;
  // The sun starts with its lower edge at 446, below the shore, and `water` hides that part until
  // it has risen.
  const sun = 372 - time * 5;
  wash(g, ['#38376e', '#8d5688', '#ef8a78', '#ffc98c'], 0, shore);
  light(g, 640, sun, 620, '255,190,120', 0.85);
  g.fillStyle = '#fff3d2';
  g.beginPath();
  g.arc(640, sun, 74, 0, 7);
  g.fill();
  clouds(g, time, '255,205,170', 70, 330, 12);
  // Both calls use the same seeds; the 40 seconds move these clouds away from the first ones.
  clouds(g, time + 40, '120,70,120', 40, 200, 7);
  island(g, 150 - time * 3, shore, 260, 64, '#a0617c');
  island(g, 40 - time * 4, shore, 210, 88, '#7a4a74');
  island(g, 1180 - time * 3, shore, 330, 58, '#955a7b');
  water(g, shore, time, { tint: ['rgba(120,60,100,.12)', 'rgba(60,36,90,.4)', 'rgba(26,20,60,.8)'], calm: 1.3 });
  glitter(g, 640, shore, 190, time, '255,225,170', 0.95);
  glitter(g, 640, shore, 620, time + 9, '255,180,140', 0.3);
  for (let index = 0; index < 6; index++) {
    const x = 330 + index * 74 + time * (20 + index * 3);
    gull(g, x, 190 + chance(index) * 100 - time * 5, 11 + chance(index + 4) * 9, time * 6 + index * 2);
  }
  // Shrinking and rising together make the boat sail away. The size reaches 0 at 30 seconds, so
  // the scene has to be shorter.
  boat(g, 600 + time * 8, 540 - time * 5, 0.9 - time * 0.03, time, { glow: 0.7 });
  lens(g, 0.5);
}

/**
 * `wide` is half the width at the shore. The handles on both sides of the peak lie at its height,
 * so the two curves join without a corner.
 */
function island(g, x, shore, wide, tall, color) {
  g.fillStyle = color;
  g.beginPath();
  g.moveTo(x - wide, shore);
  g.bezierCurveTo(x - wide * 0.5, shore - tall * 0.2, x - wide * 0.4, shore - tall, x - wide * 0.05, shore - tall);
  g.bezierCurveTo(x + wide * 0.25, shore - tall, x + wide * 0.3, shore - tall * 0.35, x + wide, shore);
  g.fill();
}

/**
 * The body stays at `y` while the wing tips swing by half of `size` and the bends follow with 0.4
 * of that, so the wings flex.
 */
function gull(g, x, y, size, beat) {
  const lift = Math.sin(beat) * size * 0.5;
  g.strokeStyle = '#4b3560';
  g.lineWidth = 2.6;
  g.lineCap = 'round';
  g.beginPath();
  g.moveTo(x - size, y - lift);
  g.quadraticCurveTo(x - size * 0.4, y - size * 0.3 - lift * 0.4, x, y);
  g.quadraticCurveTo(x + size * 0.4, y - size * 0.3 - lift * 0.4, x + size, y - lift);
  g.stroke();
}
