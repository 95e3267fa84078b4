/*
 * Turns the moment at which a chorus begins into a clip with a start and an end, in seconds of the
 * source. `musicWindowBounds` derives the lengths from the source and the settings, and
 * `alignMusicClimaxWindow` works within them. It moves the moment to a rise in loudness, picks a
 * start, and then looks for an end that is measured from that start. Known lines decide first and
 * pauses in the sound adjust the result; either may be missing. Lines must be sorted by start,
 * because the entries next to a line are taken as its neighbours.
 */
import type { TimeSpan } from '../model/ranges';
import type { MusicClimaxConfig, RecommendationCue } from '../model/recommendation';
import { clamp, overlapSeconds, tenth } from '../timeline/times';
import { type Envelope, type SnapOptions, snapBoundaryToPause, statisticsOf } from './rec-pauses';
import { LONGEST_WINDOW, sourceSeconds, type WindowBounds } from './rec-windows';

// How long a short of a song is. Around one chorus: a window that begins with its build-up, or with a line, and ends where
// a phrase does.

interface MusicBounds extends WindowBounds {
  /** Seconds of build-up. */
  preRoll: number;
}

export interface Song {
  /** The part that is looked at. */
  view: TimeSpan;
  bounds: MusicBounds;
  /** The lines in view, by start; empty when none are known. */
  cues: RecommendationCue[];
  /**
   * Without it the drop isn't refined, cuts aren't moved to pauses, and loudness plays no part in
   * choosing the end.
   */
  sound?: Envelope;
}

export interface MusicWindow extends TimeSpan {
  /** When the chorus begins. */
  drop: number;
  /**
   * The lines that overlap the window by at least 0.12 s; one that is barely touched is left out.
   */
  cues: RecommendationCue[];
}

/**
 * Short sources get lengths in proportion to themselves, longer ones the wanted length. With 30
 * seconds and a wanted 30, the target is 0.52 × 30 = 15.6, the shortest window 12.5, and the
 * build-up at most 4.4.
 */
export function musicWindowBounds(span: number, config: MusicClimaxConfig): MusicBounds {
  const seconds = sourceSeconds(span);
  const { targetDuration: wanted, preRoll } = config;
  /** Seconds of build-up within these bounds; 0 when none is wanted, however long the view is. */
  const buildUp = (longest: number, low: number, high: number) =>
    preRoll && clamp(tenth(Math.min(preRoll, longest)), low, high);
  if (seconds < 18) {
    // The 2.2 keeps the upper limit above the lower one: at 3 seconds, 0.65 of the source would be
    // 1.95, less than 2.
    const targetLen = clamp(tenth(Math.min(wanted, 0.55 * seconds)), 2, Math.max(2.2, 0.65 * seconds));
    return {
      targetLen,
      preRoll: buildUp(0.12 * seconds, 0.4, 1.5),
      minLen: Math.max(1.5, tenth(0.75 * targetLen)),
      maxLen: tenth(1.3 * targetLen),
      minGap: Math.max(0.4, tenth(0.06 * seconds)),
      margin: 0,
    };
  }
  if (seconds < 65) {
    const longest = Math.min(48, Math.max(12, 0.75 * seconds));
    const targetLen = clamp(tenth(Math.min(wanted, 0.52 * seconds)), 10, longest);
    return {
      targetLen,
      preRoll: buildUp(0.28 * targetLen, 0.8, 5),
      minLen: Math.max(7, tenth(0.8 * targetLen)),
      maxLen: Math.min(LONGEST_WINDOW, seconds, tenth(1.22 * targetLen)),
      minGap: Math.max(2, tenth(0.06 * seconds)),
      margin: tenth(Math.min(2, 0.03 * seconds)),
    };
  }
  // The window may differ from the wanted length by this much either way: for 30 it is 4.8, so
  // from 25.2 up to 34.8, if `LONGEST_WINDOW` allows that.
  const spread = clamp(tenth(0.16 * wanted), 2.5, 7);
  return {
    targetLen: wanted,
    preRoll: preRoll && clamp(preRoll, 0.5, Math.min(8, 0.35 * wanted)),
    minLen: clamp(tenth(wanted - spread), 8, 54),
    maxLen: clamp(tenth(wanted + spread), 12, LONGEST_WINDOW),
    minGap: clamp(tenth(0.04 * seconds), 6, 20),
    margin: clamp(tenth(0.025 * seconds), 2.5, 10),
  };
}

/**
 * The start is fixed before the end, because the end is measured from it. The returned `drop` is
 * the refined and limited moment, not the one passed in.
 */
export function alignMusicClimaxWindow(drop: number, song: Song): MusicWindow {
  const { view, bounds, cues, sound } = song;
  const { minLen, preRoll } = bounds;
  const attack = refineMusicDropAttack(drop, sound);
  // A chorus within the first `preRoll` seconds of the view stays where it is, and its build-up
  // gets shorter instead.
  const earliest = view.start + Math.min(preRoll, Math.max(0, attack - view.start));
  // Leaves at least 3 seconds after the chorus begins, or what the shortest window needs beyond
  // its build-up. In a view from 0 to 30 with 12.5 and 4.4, that is 21.9.
  const latest = Math.max(view.start + 0.5, view.end - Math.max(3, minLen - preRoll));
  const chorus = clamp(attack, earliest, latest);

  // In a very short view the shortest window might not fit, so the start then has to leave just
  // 35% of the view free.
  const room = Math.min(minLen, 0.35 * (view.end - view.start));
  const wanted = preRoll <= 0.2 ? chorusStart(chorus, song) : buildUpStart(chorus, song);
  const start = clamp(tenth(wanted), view.start, Math.max(view.start, view.end - room));
  const longest = Math.min(view.end, start + LONGEST_WINDOW);
  const end = clamp(tenth(phraseEnd(start, song)), Math.min(view.end, start + 0.5), longest);
  return { start, end, drop: chorus, cues: cues.filter(cue => overlapSeconds(cue, { start, end }) >= 0.12) };
}

/** The time of the steepest rise in loudness within 0.85 s of `drop`. */
function refineMusicDropAttack(drop: number, sound: Envelope | undefined): number {
  if (!sound) return drop;
  const { values, step, start, end } = sound;
  // The drop may lie outside the sound; the nearest bin is used then.
  const center = clamp(Math.round((drop - start) / step), 0, values.length - 1);
  const radius = Math.max(1, Math.round(0.85 / step));
  let best = center;
  let bestRise = Number.NEGATIVE_INFINITY;
  for (let bin = Math.max(1, center - radius); bin <= Math.min(values.length - 2, center + radius); bin++) {
    const before = statisticsOf(values, bin - 2, bin).mean;
    const after = statisticsOf(values, bin, bin + 2).mean;
    // The distance costs 0.18 a second, so of two similar rises the one nearer to the drop wins.
    // On a tie the earlier bin stays.
    const rise = 1.35 * (after - before) + 0.25 * after - 0.18 * Math.abs(start + bin * step - drop);
    if (rise > bestRise) {
      best = bin;
      bestRise = rise;
    }
  }
  return clamp(tenth(start + best * step), start, end);
}

/** The time moved to a pause by `snapBoundaryToPause`; without sound or room it stays. */
function snap(sound: Envelope | undefined, time: number, options: SnapOptions): number {
  return sound && options.max > options.min ? snapBoundaryToPause(sound, time, options) : time;
}

/** The start of a clip that goes straight into the chorus. */
function chorusStart(chorus: number, { view, bounds, cues, sound }: Song): number {
  const latest = view.end - bounds.minLen;
  const start = clamp(chorus - 0.14, view.start, Math.max(view.start, latest));
  if (cues.length) {
    // Takes the first line that begins within 1.15 s of the chorus. If lines are known but none is
    // that near, the start stays 0.14 s ahead of the chorus and isn't moved to a pause.
    const line = cues.findIndex(cue => Math.abs(cue.start - chorus) <= 1.15);
    return line < 0 ? start : lineStart(cues, line, view, { breath: 0.25, lead: 0.18, distance: 0.04 });
  }
  return snap(sound, start, {
    role: 'start',
    radius: 0.45,
    min: Math.max(view.start, chorus - 0.65),
    max: Math.min(latest, chorus + 0.15),
  });
}

/**
 * Tries three things in turn: a line that begins near the wanted start, a line that is being sung
 * there, and a pause in the sound.
 */
function buildUpStart(chorus: number, { view, bounds, cues, sound }: Song): number {
  const { preRoll, minLen } = bounds;
  const latest = view.end - minLen;
  const wanted = chorus - preRoll;
  const start = clamp(wanted, view.start, Math.max(view.start, latest));
  // For a chorus at 20 and a build-up of 4.4, the wanted start is 15.6 and the search runs from
  // 14.4 to 16.6.
  const min = Math.max(view.start, chorus - Math.min(8.5, preRoll + 1.2));
  const max = Math.max(min, chorus - Math.max(0.6, preRoll - 1));

  const near = cues.filter(cue => cue.start >= min - 0.25 && cue.start <= max + 0.25);
  // `filter` has made a new array, so sorting it leaves the order of `cues` intact, which the
  // index below relies on.
  const [nearest] = near.sort((a, b) => Math.abs(a.start - wanted) - Math.abs(b.start - wanted));
  if (nearest) {
    const line = cues.indexOf(nearest);
    const previous = cues[line - 1];
    const begin = lineStart(cues, line, view, { breath: 0.3, lead: 0.22, distance: 0.05 });
    // The pause must lie after the end of the previous line and at most 0.08 s into this one, so
    // that neither a leftover syllable nor a cut first word is heard.
    return snap(sound, begin, {
      role: 'start',
      radius: 0.4,
      min: Math.max(view.start, previous ? previous.end + 0.04 : begin - 0.35),
      max: Math.min(latest, nearest.start + 0.08),
    });
  }
  if (!sound || max <= min) return start;
  // No line begins here: one that is being sung is taken whole.
  const sung = cues.findIndex(cue => cue.start < start - 0.15 && cue.end > start + 0.25);
  const line = cues[sung];
  // Taking the whole line makes the build-up longer, by at most 1.8 s. With a chorus at 20 and a
  // build-up of 4.4, the line must not begin before 13.8.
  if (line && line.start >= view.start && line.start >= chorus - preRoll - 1.8) {
    return Math.max(lineEndBefore(cues, sung, view, 0.05), line.start - 0.12);
  }
  return snap(sound, start, { role: 'start', radius: cues.length ? 1.1 : 1.2, min, max });
}

/** A start shortly before a line; the more silence there is, the longer before. */
function lineStart(
  cues: RecommendationCue[],
  index: number,
  view: TimeSpan,
  { breath, lead, distance }: { breath: number; lead: number; distance: number },
): number {
  const start = cues[index]?.start ?? 0;
  const silence = start - lineEndBefore(cues, index, view, 0);
  // With a breath of 0.25 and a lead of 0.18, half a second of silence gives a start 0.18 s before
  // the line, and 0.1 s of silence one of 0.04 s. The previous line's end plus `distance` is the
  // limit, even where lines overlap.
  return Math.max(
    lineEndBefore(cues, index, view, distance),
    start - (silence >= breath ? Math.min(lead, 0.4 * silence) : 0.04),
  );
}

/**
 * The first line has nothing before it, so the view's start stands in, without the distance.
 */
function lineEndBefore(cues: RecommendationCue[], index: number, view: TimeSpan, distance: number): number {
  const previous = cues[index - 1];
  return previous ? previous.end + distance : view.start;
}

/**
 * Prefers the end of a line; without a suitable one, the wanted length is moved to a pause. If the
 * view leaves no room between the shortest and the longest window, there is nothing to choose.
 */
function phraseEnd(start: number, song: Song): number {
  const { view, bounds, cues, sound } = song;
  const min = Math.min(view.end, start + bounds.minLen);
  const max = Math.min(view.end, start + LONGEST_WINDOW, start + bounds.maxLen);
  const wanted = clamp(start + bounds.targetLen, min, max);
  if (max <= min) return wanted;
  const phrase = bestPhrase(start, { start: min, end: max }, song);
  if (!phrase) return snap(sound, wanted, { role: 'end', radius: cues.length ? 2 : 2.2, min, max });

  const { line, end } = phrase;
  const next = cues[line + 1];
  const lineEnd = cues[line]?.end ?? end;
  const low = Math.max(min, lineEnd - 0.05);
  // Stops 0.12 s before the next line. If that line follows within 0.07 s, the range is empty and
  // `snap` leaves the end as it is.
  const high = next ? next.start - 0.12 : lineEnd + 0.55;
  return snap(sound, end, { role: 'end', radius: 0.48, min: low, max: Math.min(max, high) });
}

/** The line after which the song breathes, near the wanted length. */
function bestPhrase(
  start: number,
  range: TimeSpan,
  { view, bounds, cues, sound }: Song,
): { line: number; end: number } | undefined {
  const { targetLen } = bounds;
  let best: { line: number; end: number; score: number } | undefined;
  for (const [line, cue] of cues.entries()) {
    // Lines that end slightly outside the range still count, since their end is moved into it
    // below.
    if (cue.end < range.start - 0.6 || cue.end > range.end + 0.4) continue;
    const next = cues[line + 1];
    const silence = Math.max(0, (next?.start ?? view.end) - cue.end);
    const end = clamp(cue.end + tailIn(silence), range.start, range.end);
    const difference = Math.abs(end - start - targetLen);
    const leavesChorus = next && (cue.chorusScore ?? 0) >= 0.45 && (next.chorusScore ?? 0) < 0.25;
    const score =
      (difference <= Math.max(3.5, 0.16 * targetLen) ? 1.25 : 0) +
      breathScore(silence) +
      (leavesChorus ? 1.15 : 0) +
      releaseScore(end, sound) -
      0.24 * difference;
    if (!best || score > best.score) best = { line, end, score };
  }
  return best;
}

/**
 * How long the clip runs on after a line: 0.36 s at most, and at least 0.14 s short of the next
 * line when the silence is 0.45 s or longer. A silence of 0.3 s gives 0.135 s.
 */
function tailIn(silence: number): number {
  if (silence >= 0.45) return Math.min(0.36, silence - 0.14);
  return silence >= 0.16 ? 0.45 * silence : 0.05;
}

function breathScore(silence: number): number {
  if (silence >= 0.55) return 1.85;
  return silence >= 0.22 ? 1.05 : 0.1;
}

/**
 * Favours an end where the sound has died down and counts against one where it is loud. A time
 * outside the sound takes the value of its first or last bin.
 */
function releaseScore(time: number, sound: Envelope | undefined): number {
  if (!sound) return 0;
  const bin = clamp(Math.floor((time - sound.start) / sound.step), 0, sound.values.length - 1);
  const value = sound.values[bin] ?? 0;
  if (value <= 0.35) return 0.45;
  return value >= 0.75 ? -0.35 : 0;
}
