import type { KeptSegment, TimeSpan } from '../model/ranges';
import { removedTrimRanges } from '../timeline/trim-range';
import { currentCuts, cutBounds, type Sound, type Trimmer } from './trimmer-state';

const KEPT = '#67b8ff';
const REMOVED = 'rgba(255,112,96,.28)';
const RECOMMENDED = '#ffb54c';
const OTHER = '#6d8067';

/** Layout pixels from one bar to the next. */
const PITCH = 3;
/** The width of a bar in layout pixels. */
const BAR = 2;

interface Wave {
  /** What is known of the sound; the last one that knows a moment is drawn there. */
  sounds: readonly (Sound | undefined)[];
  view: TimeSpan;
  /** The colours of the bars and where each applies, from the least to the most important. */
  colours: readonly { colour: string; spans: readonly TimeSpan[] }[];
  centreLine: string;
  /** Layout pixels above and below the loudest bar together. */
  margin: number;
}

/** The sound of the view: what is kept, cut out and recommended stands out, to the very pixel where it begins. */
export function draw(t: Trimmer, canvas: HTMLCanvasElement): void {
  const { recommendations, options, range, view } = t;
  const { duration, emptySelection } = options;
  const kept: KeptSegment[] = emptySelection ? [] : (currentCuts(t) ?? [range]);
  const removed = emptySelection ? [] : removedTrimRanges(duration, currentCuts(t), cutBounds(t));
  drawWave(canvas, {
    sounds: [t.overview, t.sound],
    view,
    colours: [
      { colour: RECOMMENDED, spans: recommendations },
      {
        colour: REMOVED,
        spans: [...removed, ...recommendations.flatMap(card => removedTrimRanges(duration, card.cuts, card))],
      },
      { colour: KEPT, spans: kept },
    ],
    centreLine: '#40533a',
    margin: 8,
  });
}

export function drawOverview(t: Trimmer, canvas: HTMLCanvasElement): void {
  drawWave(canvas, {
    sounds: [t.overview],
    view: { start: 0, end: t.options.duration },
    colours: [{ colour: RECOMMENDED, spans: t.recommendations }],
    centreLine: '#34462f',
    margin: 6,
  });
}

/** What each canvas shows. Most changes of the trimmer leave that as it is. */
const drawn = new WeakMap<HTMLCanvasElement, { sounds: Wave['sounds']; shape: string }>();

/** Colour by colour, each over those before it and only within its spans. */
function drawWave(canvas: HTMLCanvasElement, { sounds, view, colours, centreLine, margin }: Wave): void {
  const surface = canvas.getContext('2d');
  const { clientWidth, clientHeight } = canvas;
  if (!surface || !clientWidth || !clientHeight) return;
  const ratio = Math.min(2, devicePixelRatio || 1, 3840 / clientWidth);
  const width = Math.round(clientWidth * ratio);
  const height = Math.round(clientHeight * ratio);
  const spans = colours.map(({ spans }) => spans.map(({ start, end }) => [start, end]));
  const shape = JSON.stringify([clientWidth, width, height, view, spans]);
  const before = drawn.get(canvas);
  if (before?.shape === shape && before.sounds.every((sound, index) => sound === sounds[index])) return;
  drawn.set(canvas, { sounds, shape });
  // A canvas whose memory the system has taken comes back empty.
  if (!before) canvas.addEventListener('contextrestored', () => drawn.delete(canvas), { once: true });
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });

  const span = Math.max(0.1, view.end - view.start);
  const xAt = (time: number) => ((time - view.start) / span) * width;
  const tallest = height - (margin + BAR) * ratio;
  const bars = [...barsOf(sounds, view, (PITCH * span) / clientWidth)];
  const boxes = bars.map(({ time, loudness }) => ({ x: xAt(time), height: loudness * tallest + BAR * ratio }));
  const everywhere = { colour: OTHER, spans: [{ start: view.start, end: view.start + span }] };
  for (const { colour, spans } of [everywhere, ...colours]) {
    for (const { start, end } of spans) {
      const [left, right] = [Math.round(xAt(start)), Math.round(xAt(end))];
      surface.clearRect(left, 0, right - left, height);
      surface.fillStyle = centreLine;
      surface.fillRect(left, (height - ratio) / 2, right - left, ratio);
      surface.fillStyle = colour;
      paintBars(surface, boxes, BAR * ratio, left, right);
    }
  }
}

/**
 * Paints what lies of the bars between two edges; all measures are pixels of the canvas. Plain rectangles, because
 * round ends take a processor five times as long.
 */
function paintBars(
  surface: CanvasRenderingContext2D,
  bars: readonly { x: number; height: number }[],
  thickness: number,
  left: number,
  right: number,
): void {
  for (const { x, height } of bars) {
    const from = Math.max(left, x - thickness / 2);
    const to = Math.min(right, x + thickness / 2);
    if (from < to) surface.fillRect(from, (surface.canvas.height - height) / 2, to - from, height);
  }
}

interface Bar {
  time: number;
  /** The bar's loudness, as a share of the loudest one's. */
  loudness: number;
}

/** One bar for each `step` seconds. They stand at fixed times of the source, so that they move with it. */
function* barsOf(sounds: Wave['sounds'], view: TimeSpan, step: number): Generator<Bar> {
  const known = sounds.flatMap(sound => (sound ? { ...sound, scale: Math.max(0.08, largest(sound.peaks)) } : []));
  for (let index = Math.floor(view.start / step); index * step < view.end; index++) {
    const time = (index + 0.5) * step;
    const sound = known.findLast(({ view }) => time >= view.start && time < view.end);
    if (!sound) continue;
    const bins = sound.peaks.length / (sound.view.end - sound.view.start);
    const from = Math.floor((time - step / 2 - sound.view.start) * bins);
    const to = Math.max(from + 1, Math.floor((time + step / 2 - sound.view.start) * bins));
    yield { time, loudness: largest(sound.peaks, Math.max(0, from), to) / sound.scale };
  }
}

function largest(peaks: Float32Array, from = 0, to = peaks.length): number {
  let peak = 0;
  for (let index = from; index < Math.min(to, peaks.length); index++) peak = Math.max(peak, peaks[index] ?? 0);
  return peak;
}
