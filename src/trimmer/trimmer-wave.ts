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

/** Empties a canvas that shows the sound of another trimmer. */
export function clearWave(canvas: HTMLCanvasElement): void {
  if (drawn.delete(canvas)) canvas.getContext('2d')?.clearRect(0, 0, canvas.width, canvas.height);
}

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
  const bars = [...barsOf(sounds, view, (PITCH * span) / clientWidth)];
  surface.globalCompositeOperation = 'source-over';
  surface.clearRect(0, 0, width, height);
  if (bars.length) {
    paintColours(surface, colours, xAt);
    keepBars(surface, bars, xAt, BAR * ratio, height - (margin + BAR) * ratio);
  }
  surface.globalCompositeOperation = 'destination-over';
  surface.fillStyle = centreLine;
  surface.fillRect(0, (height - ratio) / 2, width, ratio);
}

type Place = (time: number) => number;

function paintColours(surface: CanvasRenderingContext2D, colours: Wave['colours'], xAt: Place): void {
  const { width, height } = surface.canvas;
  surface.fillStyle = OTHER;
  surface.fillRect(0, 0, width, height);
  for (const { colour, spans } of colours) {
    surface.fillStyle = colour;
    for (const { start, end } of spans) {
      const area = [xAt(start), 0, xAt(end) - xAt(start), height] as const;
      surface.clearRect(...area);
      surface.fillRect(...area);
    }
  }
}

interface Bar {
  time: number;
  /** The bar's loudness, as a share of the loudest one's. */
  loudness: number;
}

/** Uses the bars as a stencil: the colours stay only where they stand. */
function keepBars(
  surface: CanvasRenderingContext2D,
  bars: Bar[],
  xAt: Place,
  thickness: number,
  tallest: number,
): void {
  const middle = surface.canvas.height / 2;
  surface.globalCompositeOperation = 'destination-in';
  surface.lineWidth = thickness;
  surface.lineCap = 'round';
  surface.beginPath();
  for (const { time, loudness } of bars) {
    const half = (loudness * tallest) / 2;
    surface.moveTo(xAt(time), middle - half);
    // A line without any length would leave no dot.
    surface.lineTo(xAt(time), middle + half + 0.01);
  }
  surface.stroke();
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
