/*
 * Turns a recipe into the finished samples of one stereo loop. The recipe's strings become bars of
 * numbers; for each bar, the groove's tables and the recipe's levels yield chord, bass, melody and
 * drum events. These are placed in the loop, converted to seconds and added up by one band. Only
 * when the last bar is in does the mastering scale and bend the whole loop, in place.
 */
import { type Band, createBand, type Note, softLimit, type TimbreName } from './bgm-instruments';
import type { BgmRecipe, Groove } from './bgm-recipes';

// Times are in beats here; the band plays in seconds.

interface Hit {
  /**
   * Also the name of the band's method that plays the hit.
   */
  drum: 'kick' | 'hat';
  /**
   * In the tables this counts from the hit's own beat; `drumHits` makes it count from the bar.
   */
  at: number;
  level: number;
  /**
   * The one length here that is not in beats, so a hat is equally short at any tempo.
   */
  seconds: number;
}

/**
 * The length is 0 because a kick has a fixed one of its own in the band.
 */
const kick = (at: number, level: number): Hit => ({ drum: 'kick', at, level, seconds: 0 });
const hat = (at: number, level: number, seconds: number): Hit => ({ drum: 'hat', at, level, seconds });

/**
 * The order within a beat is the order of playing, not of time. Swapping two hats gives each
 * another piece of the noise and so changes the samples.
 */
const POP_DRUMS = [
  [kick(0, 1), hat(0.5, 0.42, 0.042)],
  [hat(0.5, 0.42, 0.042), hat(0, 0.6, 0.065)],
];
const HYPE_HATS = [hat(0, 0.42, 0.035), hat(0.5, 0.52, 0.035)];

/** The drums of each groove, beat by beat; the pattern repeats. */
const DRUMS: Record<Groove, Hit[][]> = {
  pop: POP_DRUMS,
  comic: POP_DRUMS,
  ballad: POP_DRUMS,
  lofi: [
    [kick(0, 0.9), hat(0.5, 0.42, 0.04)],
    [hat(0.5, 0.42, 0.04), hat(0, 0.55, 0.065)],
  ],
  swing: [
    [kick(0, 0.9), hat(0.62, 0.42, 0.04)],
    [hat(0.62, 0.42, 0.04), hat(0, 0.55, 0.065)],
    [kick(0.62, 0.65), hat(0.62, 0.42, 0.04)],
    [hat(0.62, 0.42, 0.04), hat(0, 0.55, 0.065)],
  ],
  hype: [
    [kick(0, 1), ...HYPE_HATS],
    [kick(0.75, 0.8), ...HYPE_HATS],
    [kick(0, 1), ...HYPE_HATS],
    [...HYPE_HATS, hat(0.25, 0.4, 0.025), hat(0.75, 0.45, 0.025)],
  ],
  house: [[kick(0, 1), hat(0.5, 0.6, 0.055)]],
};

interface BassLine {
  /** The note of each beat: semitones above the bar's bass note, the third of its chord, or a rest. */
  steps: (number | 'third' | 'rest')[];
  /**
   * How long each note sounds. Less than 1 leaves a gap before the next beat; the ballad's 1.9
   * reaches over the rest that follows.
   */
  beats: number;
  timbre?: TimbreName;
}

const BASS: Record<Groove, BassLine> = {
  pop: { steps: [0, 0, 0, 0], beats: 0.88 },
  lofi: { steps: [0, 0, 0, 0], beats: 0.88 },
  hype: { steps: [0, 0, 0, 7], beats: 0.88 },
  house: { steps: [0, 0, 0, 7], beats: 0.88 },
  swing: { steps: [0, 'third', 7, 'third'], beats: 0.85 },
  comic: { steps: [0, 7, 0, 7], beats: 0.42, timbre: 'pizzicato' },
  ballad: { steps: [0, 'rest', 0, 'rest'], beats: 1.9 },
};

/** How the notes of a chord are struck together. */
interface Strum {
  at: number[];
  beats: number;
  /**
   * A factor on the recipe's chord level, applied after that level is shared among the notes.
   */
  level: number;
  /**
   * The step in pan from one note to the next. At 0.25, four notes lie at −0.25, 0, 0.25 and 0.5.
   */
  spread?: number;
  octave?: number;
}

const OFF_BEATS = [0.5, 1.5, 2.5, 3.5];
const HALF_BARS: Strum = { at: [0, 2], beats: 1.95, level: 1.8 };
const STRUMS: Record<Groove, Strum> = {
  pop: HALF_BARS,
  lofi: HALF_BARS,
  swing: HALF_BARS,
  hype: HALF_BARS,
  house: { at: OFF_BEATS, beats: 0.55, level: 1.7 },
  comic: { at: OFF_BEATS, beats: 0.35, level: 1.6, octave: 12 },
  ballad: { at: [0], beats: 3.92, level: 1.5, spread: 0.3 },
};

/** One loop of a track, left and right. */
export function renderBgm(recipe: BgmRecipe, rate: number): [Float32Array<ArrayBuffer>, Float32Array<ArrayBuffer>] {
  const beat = 60 / recipe.bpm;
  const chords = bars(recipe.chords);
  const bass = bars(recipe.bass);
  const melody = bars(recipe.melody);
  // Rounded once for the whole loop, so that tempos that don't divide evenly still give a whole
  // number of samples.
  const band = createBand(rate, Math.round(beat * 4 * chords.length * rate));
  chords.forEach((chord, bar) => {
    const start = bar * 4;
    const notes = [
      ...chordNotes(recipe, chord),
      ...bassNotes(recipe, chord, bass[bar]?.[0] ?? 0),
      ...melodyNotes(recipe, melody[bar] ?? []),
    ];
    for (const { at, beats, ...note } of notes) {
      band.note({ ...note, time: (start + at) * beat, seconds: beats * beat });
    }
    for (const { drum, at, level, seconds } of drumHits(recipe)) band[drum]((start + at) * beat, level, seconds);
  });
  // Must wait for all bars: late notes run on into the start of the loop, and the loudness is
  // measured over all of it.
  master(band);
  return [band.left, band.right];
}

/** The notes of a recipe's text, bar by bar; rests are NaN. */
function bars(notes: string): number[][] {
  return notes.split('|').map(bar => bar.trim().split(' ').map(Number));
}

/** A note in beats; `at` counts from the start of its bar. */
type BarNote = Omit<Note, 'time' | 'seconds'> & { at: number; beats: number };

function chordNotes({ groove, chordTone, leadTone, levels }: BgmRecipe, chord: number[]): BarNote[] {
  const { at, beats, level, spread = 0.25, octave = 0 } = STRUMS[groove];
  const struck = at.flatMap(start =>
    chord.map((midi, index) => ({
      at: start,
      beats,
      midi: midi + octave,
      level: (levels.chord / chord.length) * level,
      pan: (index - 1) * spread,
      timbre: chordTone,
    })),
  );
  // A ballad climbs through its chord in eight half-beat steps, the last four an octave higher.
  // From 62 66 69 come 62 66 69 62, then 78 81 74 78.
  if (groove !== 'ballad') return struck;
  const broken = Array.from({ length: 8 }, (_, step) => ({
    at: step / 2,
    beats: 0.85,
    midi: (chord[step % chord.length] ?? 0) + (step < 4 ? 0 : 12),
    level: levels.chord * 0.65,
    pan: ((step % 3) - 1) * 0.25,
    timbre: leadTone,
  }));
  return chordTone === 'strings' ? [...struck, ...broken] : broken;
}

function bassNotes({ groove, levels }: BgmRecipe, chord: number[], root: number): BarNote[] {
  const { steps, beats, timbre = 'sine' } = BASS[groove];
  // The chord tells minor from major. Over a bass of 43, the chord 55 58 62 65 has 58, and 15 % 12
  // is 3, so the third is minor.
  const third = chord.some(midi => (midi - root) % 12 === 3) ? 3 : 4;
  // The index is the beat, so a rest yields no note but still takes up its time.
  return steps.flatMap((step, at) => {
    if (step === 'rest') return [];
    return { at, beats, midi: root + (step === 'third' ? third : step), level: levels.bass, timbre };
  });
}

function melodyNotes({ groove, leadTone, levels }: BgmRecipe, steps: number[]): BarNote[] {
  const swing = groove === 'swing' ? 0.11 : 0;
  const notes = steps.map((midi, step) => ({
    at: step / 2 + (step % 2) * swing,
    beats: 0.575,
    midi,
    level: levels.lead,
    pan: step % 2 ? 0.2 : -0.2,
    timbre: leadTone,
  }));
  // Rests go only now, after each step has got its time and side from its place in the bar.
  return notes.filter(({ midi }) => !Number.isNaN(midi));
}

function drumHits({ groove, levels }: BgmRecipe): Hit[] {
  if (!levels.drums) return [];
  const beats = DRUMS[groove];
  // Shorter patterns start over within the bar: of two beats, the first serves beats 0 and 2.
  return [0, 1, 2, 3].flatMap(beat =>
    (beats[beat % beats.length] ?? []).map(hit => ({ ...hit, at: beat + hit.at, level: hit.level * levels.drums })),
  );
}

/** The root mean square of every track: a creator who tries one after the other hears them equally loud. */
const LOUDNESS = 0.08;

function master({ left, right }: Band): void {
  // The mean is taken over both channels together, so one gain serves both and the balance between
  // left and right stays.
  const power = left.reduce((sum, sample, at) => sum + sample ** 2 + (right[at] ?? 0) ** 2, 0) / left.length / 2;
  const gain = LOUDNESS / Math.sqrt(power);
  for (const channel of [left, right]) {
    // The limiter comes after the gain, so that a peak raised by it is still bent to within ±0.85.
    for (const [at, sample] of channel.entries()) channel[at] = softLimit(gain * sample);
  }
}
