// A track has to be the same samples on every machine, and browsers' own sine and exponential differ in the last
// digits. These two use nothing but exact operations.

/** The sine of an angle that is given in whole turns: sin(2π × turns). */
function sine(turns: number): number {
  const fromCrest = turns - 0.25;
  const x = 2 * Math.PI * (0.25 - Math.abs(fromCrest - Math.floor(fromCrest + 0.5)));
  const y = x * x;
  const tail = 1 / 362880 + y * (-1 / 39916800 + y / 6227020800);
  return x * (1 + y * (-1 / 6 + y * (1 / 120 + y * (-1 / 5040 + y * tail))));
}

/** eˣ, for the small numbers of sound. */
function exponential(x: number): number {
  const y = x / 1024;
  let power = 1 + y * (1 + (y / 2) * (1 + (y / 3) * (1 + y / 4)));
  for (let doubled = 0; doubled < 10; doubled++) power *= power;
  return power;
}

/** A sample with its peaks bent instead of cut off; nothing leaves ±0.85. */
export function softLimit(sample: number): number {
  return 0.85 - 1.7 / (exponential(2 * sample) + 1);
}

function noteFrequency(midi: number): number {
  return 440 * exponential(((midi - 69) / 12) * Math.LN2);
}

interface Timbre {
  /** The level of each partial, by its multiple of the note's frequency. */
  partials: Record<number, number>;
  /** How fast the last partial dies away before the others. */
  fade?: number;
  /** Seconds in which a note swells. */
  attack?: number;
  decay?: number;
  /** Seconds at the end of a note in which it dies away. */
  release?: number;
}

const TIMBRES = {
  marimba: { partials: { 1: 0.78, 4: 0.22 }, fade: 12, decay: 5.2 },
  ukulele: { partials: { 1: 0.64, 2: 0.24, 3: 0.12 }, fade: 8, attack: 0.003, decay: 5.8 },
  pizzicato: { partials: { 1: 0.68, 2: 0.22, 4: 0.1 }, fade: 15, attack: 0.003, decay: 8.5 },
  chiptune: { partials: { 1: 0.68, 3: 0.21, 5: 0.11 } },
  bell: { partials: { 1: 0.66, 2: 0.18, 4.02: 0.16 }, fade: 7 },
  epiano: { partials: { 1: 0.74, 2: 0.18, 3: 0.08 }, fade: 5 },
  piano: { partials: { 1: 0.68, 2: 0.22, 3: 0.1 }, fade: 6 },
  strings: { partials: { 1: 0.56, 1.003: 0.26, 2: 0.18 }, attack: 0.065, decay: 1.4, release: 0.08 },
  funk: { partials: { 1: 0.54, 2: 0.28, 3: 0.18 } },
  synth: { partials: { 1: 0.6, 1.5: 0.15, 2: 0.25 } },
  sine: { partials: { 1: 0.85, 2: 0.15 } },
} satisfies Record<string, Timbre>;

export type TimbreName = keyof typeof TIMBRES;

/** A note of a loop. Times are seconds from the loop's start. */
export interface Note {
  time: number;
  seconds: number;
  midi: number;
  level: number;
  /** Where the note is heard: −1 is left, 1 is right. */
  pan?: number;
  timbre: TimbreName;
}

/** Instruments that play into a loop. What sounds past its end goes on at its start, so that the loop has no seam. */
export interface Band {
  readonly left: Float32Array<ArrayBuffer>;
  readonly right: Float32Array<ArrayBuffer>;
  note(note: Note): void;
  kick(time: number, level: number): void;
  /** Strikes the hi-hat. The order of the strokes counts: each takes the next piece of the same noise. */
  hat(time: number, level: number, seconds: number): void;
}

export function createBand(rate: number, length: number): Band {
  const left = new Float32Array(length);
  const right = new Float32Array(length);
  const samplesIn = (seconds: number) => Math.min(length, Math.floor(seconds * rate));
  const add = (time: number, count: number, [leftGain, rightGain]: [number, number], next: (k: number) => number) => {
    let at = Math.floor(time * rate) % length;
    for (let k = 0; k < count; k++) {
      const sample = next(k);
      left[at] = (left[at] ?? 0) + sample * leftGain;
      right[at] = (right[at] ?? 0) + sample * rightGain;
      if (++at === length) at = 0;
    }
  };

  let seed = 1337;
  const noise = () => {
    seed = (seed * 16807) % 2147483647;
    return seed / 1073741823.5 - 1;
  };

  return {
    left,
    right,
    note({ time, seconds, midi, level, pan = 0, timbre }) {
      const { partials, fade = 0, attack = 0.007, decay = 3.6, release = 0 }: Timbre = TIMBRES[timbre];
      const count = samplesIn(seconds);
      const rise = Math.max(1, Math.min(Math.floor(0.4 * count), Math.floor(attack * rate)));
      const releaseLength = Math.floor(release * rate);
      const fall = exponential(-decay / count);
      const waves = Object.entries(partials).map(([multiple, loudness], index, { length }) => ({
        turns: (Number(multiple) * noteFrequency(midi)) / rate,
        loudness,
        fall: index === length - 1 ? exponential(-fade / count) : 1,
      }));
      let envelope = 1;
      add(time, count, [level * sine((pan + 3) / 8), level * sine((pan + 1) / 8)], k => {
        let sample = 0;
        for (const wave of waves) {
          sample += sine(wave.turns * k) * wave.loudness;
          wave.loudness *= wave.fall;
        }
        if (k < rise) return (sample * k) / rise;
        sample *= envelope * Math.min(1, (count - k) / releaseLength);
        envelope *= fall;
        return sample;
      });
    },
    kick(time, level) {
      const count = samplesIn(0.14);
      const [fall, bend] = [exponential(-7 / count), exponential(-16 / count)];
      let [loudness, sweep, turns] = [level, 96, 0];
      add(time, count, [1, 1], () => {
        turns += (50 + sweep) / rate;
        const sample = sine(turns) * loudness;
        loudness *= fall;
        sweep *= bend;
        return sample;
      });
    },
    hat(time, level, seconds) {
      const count = samplesIn(seconds);
      const fall = exponential(-14 / count);
      let [loudness, before] = [0.44 * level, 0];
      add(time, count, [0.9, 1.1], () => {
        const now = noise();
        const sample = (now - before) * loudness;
        before = now;
        loudness *= fall;
        return sample;
      });
    },
  };
}
