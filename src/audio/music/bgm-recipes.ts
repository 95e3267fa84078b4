/*
 * Holds the score of each built-in track as plain data: a tempo, a groove, two instruments, four
 * levels and three strings of notes. The renderer in `bgm-render.ts` splits the strings into bars
 * and reads them side by side, so the second bar of the chords, the bass and the melody sound
 * together. The groove then decides how the chords and the bass are struck and which drums join
 * in. Changing a number here changes the sound of the track, with no other code to adapt.
 */
import type { BgmTrackId } from '../../model/sound';
import type { TimbreName } from './bgm-instruments';

/** How chords, bass and drums accompany the tune. */
export type Groove = 'pop' | 'comic' | 'ballad' | 'lofi' | 'swing' | 'hype' | 'house';

/** A track of four bars of four beats. Notes are MIDI numbers, bars are parted by "|", and "-" is a rest. */
export interface BgmRecipe {
  /** Beats a minute. */
  bpm: number;
  /**
   * Picks the drum, bass and chord patterns from the renderer's tables. Two grooves do more:
   * `swing` delays every second melody step by 0.11 beats, and `ballad` also plays the chord one
   * note after another. A new groove needs an entry in each of those tables.
   */
  groove: Groove;
  /**
   * Plays the chords that are struck together. In a ballad such chords are heard only when this is
   * `strings`; with another tone only the broken chord remains, and that belongs to `leadTone`.
   */
  chordTone: TimbreName;
  /**
   * Plays the melody and, in a ballad, the broken chord as well.
   */
  leadTone: TimbreName;
  /**
   * Only the proportions between these count, since the finished loop is brought to a common
   * loudness: doubling all four changes nothing audible. At least one part must sound, because
   * that step divides by the power of the loop. The chord level is shared among the notes of a
   * chord: 0.14 for three notes, struck at 1.8, gives each 0.14 / 3 × 1.8 = 0.084. Drums at 0 are
   * left out altogether.
   */
  levels: { drums: number; bass: number; chord: number; lead: number };
  /**
   * The number of bars here sets the length of the loop; further bars in the other two strings
   * would not be played. The order within a chord matters too: the first note is heard on the
   * left, the second in the middle, later ones on the right. Write no "-" here or in the bass,
   * because rests are dropped only from the melody.
   */
  chords: string;
  /**
   * One note a bar, as only the first is read. The other bass notes are counted up from it. Keep
   * it at or below the notes of the chord, since the bass finds a minor third by the distance from
   * this note up to them.
   */
  bass: string;
  /** The tune, in eight steps a bar. */
  melody: string;
}

/**
 * The type demands one recipe for each track id, so a new id doesn't compile until it has its
 * music here. Part the notes by exactly one space: a second one would be read as note 0, not as a
 * rest. A melody step lasts half a beat, so a ninth step in a bar would fall on the start of the
 * next one. As an example, 120 beats a minute make a beat of 0.5 seconds, and four bars of four
 * beats a loop of 8 seconds.
 */
export const BGM_RECIPES: Record<BgmTrackId, BgmRecipe> = {
  'cute-pop': {
    bpm: 120,
    groove: 'pop',
    chordTone: 'epiano',
    leadTone: 'marimba',
    levels: { drums: 0.2, bass: 0.2, chord: 0.14, lead: 0.26 },
    chords: '60 64 67 | 67 71 74 | 57 60 64 | 65 69 72',
    bass: '48 | 55 | 45 | 53',
    melody: '72 76 79 76 84 - 79 76 | 74 79 83 79 86 - 83 79 | 76 72 69 72 81 - 76 72 | 77 72 69 72 79 77 76 74',
  },
  'ukulele-sunny': {
    bpm: 112,
    groove: 'pop',
    chordTone: 'ukulele',
    leadTone: 'ukulele',
    levels: { drums: 0.12, bass: 0.18, chord: 0.2, lead: 0.24 },
    chords: '65 69 72 | 60 64 67 | 62 65 69 | 58 62 65',
    bass: '53 | 48 | 50 | 46',
    melody: '72 - 72 74 77 - 76 74 | 72 - 67 72 76 - 74 72 | 69 - 69 72 74 - 77 74 | 70 74 77 79 77 74 72 -',
  },
  'quirky-pet': {
    bpm: 126,
    groove: 'comic',
    chordTone: 'pizzicato',
    leadTone: 'pizzicato',
    levels: { drums: 0.14, bass: 0.22, chord: 0.16, lead: 0.28 },
    chords: '55 59 62 | 64 67 71 | 60 64 67 | 62 66 69',
    bass: '43 | 40 | 48 | 50',
    melody: '79 - 78 79 - 74 71 - | 76 - 75 76 - 71 67 - | 72 74 76 - 79 - 76 72 | 74 73 74 78 81 - 78 -',
  },
  'retro-arcade': {
    bpm: 132,
    groove: 'pop',
    chordTone: 'chiptune',
    leadTone: 'chiptune',
    levels: { drums: 0.18, bass: 0.2, chord: 0.12, lead: 0.24 },
    chords: '60 64 67 | 57 60 64 | 62 65 69 | 55 59 62',
    bass: '48 | 45 | 50 | 43',
    melody: '79 79 76 79 84 83 79 76 | 81 81 76 81 84 83 81 76 | 77 81 86 81 84 81 77 74 | 79 83 86 84 83 81 79 -',
  },
  'soft-rain-piano': {
    bpm: 72,
    groove: 'ballad',
    chordTone: 'strings',
    leadTone: 'piano',
    levels: { drums: 0, bass: 0.08, chord: 0.14, lead: 0.16 },
    chords: '60 64 67 71 | 57 60 64 67 | 53 57 60 64 | 55 59 62 67',
    bass: '48 | 45 | 41 | 43',
    melody: '76 - - 79 76 - 72 - | 74 - - 76 72 - 69 - | 72 - 76 - 74 - 72 - | 71 - - 74 72 - - -',
  },
  'midnight-ambient': {
    bpm: 66,
    groove: 'ballad',
    chordTone: 'strings',
    leadTone: 'epiano',
    levels: { drums: 0, bass: 0.07, chord: 0.15, lead: 0.12 },
    chords: '57 60 64 69 | 53 57 60 64 | 60 64 67 71 | 55 59 62 67',
    bass: '45 | 41 | 48 | 43',
    melody: '76 - - - 72 - - - | 69 - - 72 - - - - | 79 - - - 76 - 74 - | 71 - - - 74 - - -',
  },
  'calm-acoustic': {
    bpm: 76,
    groove: 'ballad',
    chordTone: 'epiano',
    leadTone: 'ukulele',
    levels: { drums: 0, bass: 0.09, chord: 0.13, lead: 0.15 },
    chords: '62 66 69 | 59 62 66 | 55 59 62 | 57 61 64',
    bass: '50 | 47 | 43 | 45',
    melody: '78 - - 76 74 - - - | 71 - - 74 78 - 76 - | 74 - - 71 74 - 79 - | 76 - - 73 69 - - -',
  },
  'warm-lofi': {
    bpm: 84,
    groove: 'lofi',
    chordTone: 'epiano',
    leadTone: 'epiano',
    levels: { drums: 0.14, bass: 0.19, chord: 0.22, lead: 0.19 },
    chords: '65 69 72 76 | 64 67 71 74 | 62 65 69 72 | 60 64 67 71',
    bass: '41 | 40 | 38 | 36',
    melody: '81 - 79 76 79 - 76 72 | 79 - 76 74 76 - 74 71 | 77 - 74 72 74 - 72 69 | 76 - 74 71 72 - - 79',
  },
  'bright-piano': {
    bpm: 94,
    groove: 'ballad',
    chordTone: 'strings',
    leadTone: 'piano',
    levels: { drums: 0, bass: 0.17, chord: 0.2, lead: 0.27 },
    chords: '62 66 69 | 57 61 64 | 59 62 66 | 55 59 62',
    bass: '50 | 45 | 47 | 43',
    melody: '78 - 76 78 81 - 78 74 | 76 - 73 76 81 - 76 - | 74 - 73 74 78 - 74 71 | 71 74 79 78 76 - 74 -',
  },
  'musicbox-dream': {
    bpm: 80,
    groove: 'ballad',
    chordTone: 'bell',
    leadTone: 'bell',
    levels: { drums: 0, bass: 0.12, chord: 0.18, lead: 0.26 },
    chords: '60 64 67 | 59 62 67 | 57 60 64 | 53 57 60',
    bass: '48 | 47 | 45 | 41',
    melody: '76 79 84 - 83 79 76 - | 74 79 83 - 81 79 74 - | 72 76 81 - 79 76 72 - | 69 72 77 76 74 - - -',
  },
  'sunday-cafe': {
    bpm: 92,
    groove: 'swing',
    chordTone: 'epiano',
    leadTone: 'piano',
    levels: { drums: 0.11, bass: 0.19, chord: 0.2, lead: 0.22 },
    chords: '58 62 65 69 | 55 58 62 65 | 60 63 67 70 | 53 57 60 63',
    bass: '46 | 43 | 48 | 41',
    melody: '74 - 77 81 79 77 74 - | 70 - 74 77 74 - 70 - | 72 75 79 - 77 75 72 - | 69 72 75 77 74 - - -',
  },
  'rank-beat': {
    bpm: 128,
    groove: 'hype',
    chordTone: 'synth',
    leadTone: 'synth',
    levels: { drums: 0.3, bass: 0.26, chord: 0.15, lead: 0.24 },
    chords: '57 60 64 | 53 57 60 | 60 64 67 | 55 59 62',
    bass: '45 | 41 | 48 | 43',
    melody: '69 72 76 81 76 72 81 - | 69 72 77 81 77 72 81 - | 72 76 79 84 79 76 84 - | 71 74 79 83 84 83 79 74',
  },
  'hype-trap': {
    bpm: 138,
    groove: 'hype',
    chordTone: 'funk',
    leadTone: 'synth',
    levels: { drums: 0.32, bass: 0.28, chord: 0.13, lead: 0.24 },
    chords: '60 63 67 | 56 60 63 | 63 67 70 | 58 62 65',
    bass: '36 | 44 | 39 | 46',
    melody: '84 - 84 82 79 - 75 79 | 80 - 80 79 75 - 72 75 | 79 - 79 82 87 - 82 79 | 77 - 82 80 79 77 74 -',
  },
  'epic-rise': {
    bpm: 108,
    groove: 'pop',
    chordTone: 'strings',
    leadTone: 'piano',
    levels: { drums: 0.22, bass: 0.24, chord: 0.24, lead: 0.24 },
    chords: '62 65 69 | 58 62 65 | 65 69 72 | 60 64 67',
    bass: '38 | 46 | 41 | 48',
    melody: '74 - 69 74 77 - 76 74 | 74 - 70 74 79 - 77 74 | 77 - 72 77 81 - 79 77 | 79 - 76 79 84 86 88 -',
  },
  'news-brief': {
    bpm: 118,
    groove: 'house',
    chordTone: 'marimba',
    leadTone: 'bell',
    levels: { drums: 0.16, bass: 0.19, chord: 0.18, lead: 0.22 },
    chords: '64 67 71 | 60 64 67 | 55 59 62 | 62 66 69',
    bass: '40 | 48 | 43 | 50',
    melody: '76 83 79 83 78 83 79 83 | 76 84 79 84 81 84 79 84 | 74 83 79 83 81 83 79 83 | 74 81 78 81 79 81 78 74',
  },
  'city-synth': {
    bpm: 116,
    groove: 'pop',
    chordTone: 'synth',
    leadTone: 'synth',
    levels: { drums: 0.2, bass: 0.22, chord: 0.2, lead: 0.22 },
    chords: '62 66 69 73 | 59 62 66 69 | 55 59 62 66 | 57 61 64 69',
    bass: '50 | 47 | 43 | 45',
    melody: '78 - 81 85 - 83 81 78 | 76 - 78 81 - 78 76 74 | 74 - 78 81 - 83 81 78 | 76 - 81 79 78 76 - -',
  },
  'funky-groove': {
    bpm: 114,
    groove: 'swing',
    chordTone: 'funk',
    leadTone: 'funk',
    levels: { drums: 0.24, bass: 0.26, chord: 0.16, lead: 0.22 },
    chords: '57 60 64 67 | 62 66 69 72 | 55 59 62 66 | 64 67 71 74',
    bass: '45 | 50 | 43 | 40',
    melody: '69 - 72 69 - 74 72 69 | 74 - 78 74 - 81 78 - | 71 - 74 71 - 79 78 74 | 76 - 79 76 74 - 71 -',
  },
  'summer-house': {
    bpm: 122,
    groove: 'house',
    chordTone: 'epiano',
    leadTone: 'marimba',
    levels: { drums: 0.24, bass: 0.22, chord: 0.16, lead: 0.26 },
    chords: '65 69 72 | 67 71 74 | 64 67 71 | 57 60 64',
    bass: '41 | 43 | 40 | 45',
    melody: '84 - 81 84 - 81 79 81 | 83 - 79 83 - 79 76 79 | 79 - 76 79 - 83 79 76 | 81 - 76 72 76 - 79 -',
  },
};
