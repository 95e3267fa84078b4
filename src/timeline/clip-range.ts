/*
 * Checks a clip's range, playing time and end hold against the source, and returns a copy with
 * numeric start and end.
 */
import { CodedError } from '../shared/coded-error';
import { type ShortRange, shortSeconds } from './short-length';
import { fitsOneShort, LONGEST_SECONDS, SHORTEST_SECONDS } from './times';

/** A copy of the clip. Fails with a sentence unless it lies in the source and lasts 0.1 s to `LONGEST_SECONDS`. */
export function validateClip<Clip extends ShortRange>(clip: Clip, duration: number): Clip {
  // A bound that can't be read as a number becomes NaN, which fails the comparisons below.
  const checked = { ...clip, start: Number(clip.start), end: Number(clip.end) };
  const { start, end, cuts, endFrameHoldSeconds: hold } = checked;
  const seconds = shortSeconds(checked);
  const isInside = start >= 0 && end > start && end <= duration + 0.01;
  // Must come before the general check, which would reject the same clip without telling its
  // joined length.
  if (isInside && !fitsOneShort(seconds) && cuts && cuts.length > 1) {
    throw new CodedError(`합친 구간 길이는 최대 ${LONGEST_SECONDS}초까지예요. (현재 ${seconds.toFixed(1)}초)`, 'range');
  }
  if (!(isInside && seconds >= SHORTEST_SECONDS && fitsOneShort(seconds))) {
    throw new CodedError(`원본 안에서 0.1~${LONGEST_SECONDS}초 구간을 정해주세요.`, 'range');
  }
  // An absent hold passes; NaN or a numeric string doesn't.
  if (hold != null && !(Number.isFinite(hold) && hold >= 0 && hold <= 2)) {
    throw new CodedError('끝 화면 유지는 0~2초로 정해주세요.', 'range');
  }
  return checked;
}
