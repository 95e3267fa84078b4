import { numberOrZero } from './text';

const minutesAndSeconds = (seconds: unknown): [minutes: number, seconds: number] => {
  const whole = Math.max(0, Math.floor(numberOrZero(seconds)));
  return [Math.floor(whole / 60), whole % 60];
};
export const twoDigits = (part: number): string => String(part).padStart(2, '0');

/** Seconds written as "01:05". What is no finite number counts as 0. */
export function formatDuration(seconds: unknown): string {
  return minutesAndSeconds(seconds).map(twoDigits).join(':');
}

/** Seconds written as "1:05", as players do. */
export function playTime(seconds: number): string {
  const [minutes, rest] = minutesAndSeconds(seconds);
  return `${minutes}:${twoDigits(rest)}`;
}

/** The length of a finished video in words, at least one second. */
export function formatUploadDurationLabel(seconds: unknown): string {
  const whole = Math.max(1, Math.round(numberOrZero(seconds)));
  const minutes = Math.floor(whole / 60);
  const words = [minutes && `${minutes}분`, whole % 60 && `${whole % 60}초`].filter(Boolean).join(' ');
  return `재생 길이 ${words} (${formatDuration(whole)})`;
}
