import { monthOf } from '../../model/batch-job';
import { twoDigits } from '../../shared/durations';

// Days are local dates, "2026-03-01", and months "2026-03". All arithmetic starts at noon and steps by calendar days,
// so that a change of daylight-saving time never moves a day.

const noonOf = (day: string) => new Date(`${day}T12:00:00`);

export function localDay(time: number = Date.now()): string {
  return `${monthOf(time)}-${twoDigits(new Date(time).getDate())}`;
}

export function validDay(day: unknown): day is string {
  return typeof day === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(day) && localDay(noonOf(day).getTime()) === day;
}

export const monthOfDay = (day: string): string => day.slice(0, 7);

export function addDays(day: string, days: number): string {
  const date = noonOf(day);
  return localDay(date.setDate(date.getDate() + days));
}

export function addMonths(month: string, months: number): string {
  const first = noonOf(`${month}-01`);
  return monthOf(first.setMonth(first.getMonth() + months));
}

/** The six weeks of a month's grid, from the Sunday on or before its first day. */
export function calendarDays(month: string): string[] {
  const first = `${month}-01`;
  if (!validDay(first)) throw new Error('달력의 연도와 월을 확인해주세요.');
  const weekday = noonOf(first).getDay();
  return Array.from({ length: 42 }, (_, index) => addDays(first, index - weekday));
}
