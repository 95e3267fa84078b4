import type { BlurBox } from '../../model/blur-box';
import type { TimeSpan } from '../../model/ranges';
import { clamp, tenth, tenthAbove, tenthBelow } from '../../timeline/times';

// When blur boxes apply: tenths of a second of the source. A bound that is absent is open.

/** The clip, its middle, and where the stage stands in it. */
export interface Moment extends TimeSpan {
  middle: number;
  now: number;
}

/**
 * The clip and the stage's time in tenths. The bounds are rounded outwards, so that not one frame at the edges goes
 * uncovered.
 */
export function momentIn(clip: TimeSpan, now: number): Moment {
  const start = tenthBelow(clip.start);
  const end = tenthAbove(clip.end);
  return { start, end, middle: tenth((start + end) / 2), now: tenth(now) };
}

/** The times of a new box, rounded outwards to tenths and at least 0.2 s apart. A missing one stays open. */
export function blurSpan(start?: number, end?: number): Partial<TimeSpan> {
  const from = tenthBelow(Math.max(0, start ?? 0));
  return {
    start: start === undefined ? undefined : from,
    end: end === undefined ? undefined : Math.max(tenth(from + 0.2), tenthAbove(end)),
  };
}

/** A bound as its field shows it; an open one leaves the field empty. */
export const timeText = (seconds: number | undefined): string => seconds?.toFixed(1) ?? '';

const shown = (seconds = 0) => `${timeText(seconds)}초`;

const spanLabel = ({ start, end }: TimeSpan) => `${shown(start)}~${shown(end)}`;

export function blurTimeLabel({ start, end }: Partial<TimeSpan>): string {
  if (start === undefined && end === undefined) return '전체 구간';
  return `${shown(start)}~${end === undefined ? '끝' : shown(end)}`;
}

interface Timing {
  span: Partial<TimeSpan>;
  message: string;
}

/** The stretches for which a box can be added, by the word of the button. */
export const newTimings: Record<'front' | 'back' | 'range' | 'box', (moment: Moment) => Timing> = {
  front({ start, end, middle, now }) {
    const span = { start, end: start + 0.3 < now && now < end ? now : middle };
    return { span, message: `앞부분(${spanLabel(span)}) 전용 블러를 추가했어요.` };
  },
  back({ start, end, middle, now }) {
    const span = { start: start < now && now < end - 0.3 ? now : middle, end };
    return { span, message: `뒤부분(${spanLabel(span)}) 전용 블러를 추가했어요.` };
  },
  range({ start, end }) {
    const span = { start, end };
    return { span, message: `선택 구간(${spanLabel(span)}) 블러를 추가했어요.` };
  },
  box: () => ({
    span: {},
    message: '영상에 블러 영역을 추가했어요. 앞부분·뒤부분 시간을 각각 나눌 수 있어요.',
  }),
};

type Retiming = (moment: Moment, box: Partial<TimeSpan>) => Timing;

/** The stretches that a box can be given, by the word of the button. */
export const timeModes: Record<string, Retiming | undefined> = {
  'set-start'({ now: start, end: clipEnd }, { end }) {
    const isAfter = end !== undefined && end > start;
    return {
      span: { start, end: isAfter ? end : Math.max(tenth(start + 0.3), clipEnd) },
      message: `이 블러의 시작 위치를 현재(${shown(start)})로 맞췄어요.`,
    };
  },
  'set-end'({ now, start: clipStart }, { start }) {
    const end = Math.max(0.2, now);
    const isBefore = start !== undefined && start < end;
    return {
      span: { start: isBefore ? start : Math.max(0, Math.min(clipStart, tenth(end - 0.3))), end },
      message: `이 블러의 종료 위치를 현재(${shown(end)})로 맞췄어요.`,
    };
  },
  'to-now'({ start, middle, now }) {
    const span = { start, end: Math.max(tenth(start + 0.3), now > start + 0.2 ? now : middle) };
    return { span, message: `이 블러를 앞부분(${spanLabel(span)})에만 적용했어요.` };
  },
  'from-now'({ start: clipStart, end, middle, now }) {
    const start = now < end - 0.2 ? Math.max(clipStart, now) : middle;
    const span = { start, end: Math.max(tenth(start + 0.3), end) };
    return { span, message: `이 블러를 뒤부분(${spanLabel(span)})에만 적용했어요.` };
  },
  'trim-range'({ start, end }) {
    const span = { start, end: Math.max(tenth(start + 0.2), end) };
    return { span, message: `이 블러를 파형 선택 구간(${spanLabel(span)})에만 적용했어요.` };
  },
  all: () => ({ span: {}, message: '이 블러를 전체 시간에 적용했어요.' }),
};

export type Bound = 'start' | 'end';

/** Sets one bound, at most at `latest`. The other one gives way where the two would meet. */
export function setBound(box: BlurBox, bound: Bound, seconds: number, latest: number): void {
  const value = clamp(tenth(seconds), bound === 'end' ? 0.1 : 0, latest);
  box[bound] = value;
  const { start, end } = box;
  if (start === undefined || end === undefined || start < end) return;
  if (bound === 'start') box.end = tenth(value + 0.3);
  else box.start = Math.max(0, tenth(value - 0.3));
}
