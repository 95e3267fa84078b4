// No screen calls this yet.

import { MAX_SOURCE_SECONDS } from '../bridge/media-limits';
import { clamp, tenth } from './times';
import { parseTrimTime } from './trim-range';

// The part of a long source that is brought in, from times as typed.

const MIN_IMPORT_RANGE_SECONDS = 5;

/** The lengths that the quick buttons offer, in seconds. */
export const IMPORT_RANGE_PRESETS: readonly number[] = [60, 180, 300, 600];

export type ImportRange =
  | { partial: false; startSec: null; endSec: null; spanSec: null; label: '' }
  | { partial: true; startSec: number; endSec: number; spanSec: number; label: string };

/** Reads a typed time as seconds, in tenths: null for an empty text, NaN for one that is no time. */
export function parseImportTimestamp(text = ''): number | null {
  return text.trim() ? tenth(parseTrimTime(text)) : null;
}

/** Writes whole seconds as "1:05:09" or "0:42". */
export function formatImportTime(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  const parts = [Math.floor(whole / 60) % 60, whole % 60];
  if (whole >= 3600) parts.unshift(Math.floor(whole / 3600));
  return parts.map((part, index) => String(part).padStart(index ? 2 : 1, '0')).join(':');
}

/** Reads the typed range; two empty texts mean the whole source. Fails with a sentence that names what to correct. */
export function parseImportRange(typed: { startText?: string; endText?: string; maxDuration?: number }): ImportRange {
  const typedStart = parseImportTimestamp(typed.startText);
  const typedEnd = parseImportTimestamp(typed.endText);
  if (typedStart === null && typedEnd === null) {
    return { partial: false, startSec: null, endSec: null, spanSec: null, label: '' };
  }
  const start = typedStart ?? 0;
  if (Number.isNaN(start)) throw new Error('시작 시간을 확인해주세요. 예: 1:10:00 또는 12:30');
  if (typedEnd === null) {
    throw new Error('끝 시간을 입력해주세요. 예: 1:15:00 (+3분·+5분 버튼도 사용할 수 있어요)');
  }
  if (!(typedEnd > start)) throw new Error('끝 시간은 시작 시간보다 뒤로 입력해주세요.');

  const { maxDuration = 0 } = typed;
  const length = maxDuration > 0 ? maxDuration : Number.POSITIVE_INFINITY;
  if (start >= length) throw new Error(`시작 시간은 영상 길이(${formatImportTime(length)})보다 앞이어야 해요.`);
  const end = Math.min(typedEnd, length);
  const span = tenth(end - start);
  if (span < MIN_IMPORT_RANGE_SECONDS) {
    throw new Error(`추출 구간은 최소 ${MIN_IMPORT_RANGE_SECONDS}초 이상으로 정해주세요.`);
  }
  if (span > MAX_SOURCE_SECONDS) {
    throw new Error(`한 번에 추출할 수 있는 구간은 최대 ${Math.floor(MAX_SOURCE_SECONDS / 3600)}시간까지예요.`);
  }
  return { partial: true, startSec: start, endSec: end, spanSec: span, label: labelOf(start, end) };
}

/** The range that goes on for `span` seconds. A start that can't be read counts as the beginning. */
export function applyRangeSpanPreset(
  startText = '',
  span = 300,
): { startText: string; endText: string; startSec: number; endSec: number; label: string } {
  const startSec = parseImportTimestamp(startText) || 0;
  const endSec = startSec + clamp(span || 300, MIN_IMPORT_RANGE_SECONDS, MAX_SOURCE_SECONDS);
  return {
    startText: formatImportTime(startSec),
    endText: formatImportTime(endSec),
    startSec,
    endSec,
    label: labelOf(startSec, endSec),
  };
}

const labelOf = (start: number, end: number) => `${formatImportTime(start)}~${formatImportTime(end)}`;
