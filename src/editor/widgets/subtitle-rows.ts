import type { Project } from '../../model/project';
import type { TimeSpan } from '../../model/ranges';
import type { SubtitleCue } from '../../model/transcript';
import { withTypedText } from '../../speech/transcript/line-text';
import { overlapSeconds } from '../../timeline/times';

// Subtitles as the creator corrects them by hand: the lines inside the clip, and as text to take away and bring back.

/** A subtitle line in seconds from the start of the clip. */
export interface SubtitleRow extends TimeSpan {
  text: string;
  hidden?: true;
}

/** A row whose times are still as they were typed. */
type SubtitleRowDraft = Pick<SubtitleRow, 'text' | 'hidden'> & Record<'start' | 'end', number | string>;

/** A row that can't be taken as it is, with the sentence that says why. */
export class SubtitleRowError extends Error {
  /** The place of the wrong row, from 0. */
  readonly row: number;
  constructor(row: number, reason: string) {
    super(`${row + 1}번 ${reason}`);
    this.row = row;
  }
}

const MAX_ROWS = 10_000;
const MAX_ROW_LENGTH = 2000;
const MAX_SRT_LENGTH = 240_000;
/** Seconds by which times may miss: they are typed and stored in thousandths. */
const TOLERANCE = 0.001;

const plainText = (text: string): string => text.replace(/\r\n?/g, '\n').trim();
const isRowText = (text: string): boolean => text !== '' && text.length <= MAX_ROW_LENGTH;
const hasSameTimes = (a: TimeSpan, b: TimeSpan): boolean =>
  Math.abs(a.start - b.start) <= TOLERANCE * 1.1 && Math.abs(a.end - b.end) <= TOLERANCE * 1.1;

/** Whether a cue is a line of the clip. One that only touches it, or reaches into it by a rounding error, is none. */
const isInside = (cue: SubtitleCue, clip: TimeSpan): boolean => overlapSeconds(cue, clip) > TOLERANCE;

export function subtitleRows(project: Project): SubtitleRow[] {
  const { start, end, subtitleCues = [] } = project;
  return subtitleCues
    .filter(cue => isInside(cue, project))
    .map(cue => ({
      start: Math.max(start, cue.start) - start,
      end: Math.min(end, cue.end) - start,
      text: cue.text,
      ...(cue.hidden && { hidden: true }),
    }));
}

/**
 * The typed rows, checked. Fails with the sentence of the first wrong one. Recognised lines can overlap: two of
 * `before` that follow each other and kept their times may go on overlapping.
 */
export function validateSubtitleRows(
  rows: readonly SubtitleRowDraft[],
  clipLength: number,
  before: readonly SubtitleRow[] = [],
): SubtitleRow[] {
  const isPossible = rows.length > 0 && rows.length <= MAX_ROWS && Number.isFinite(clipLength) && clipLength > 0;
  if (!isPossible) throw new Error('수정할 대사를 확인해주세요.');

  const checked: SubtitleRow[] = [];
  let wasMoved = true;
  for (const [index, draft] of rows.entries()) {
    if ([draft.start, draft.end].some(time => String(time).trim() === '')) {
      throw new SubtitleRowError(index, '시작·끝 시간을 입력해주세요.');
    }
    const row = { ...draft, start: Number(draft.start), end: Number(draft.end), text: plainText(draft.text) };
    const isMoved = !before.some(known => hasSameTimes(known, row));
    const earliest = isMoved || wasMoved ? (checked.at(-1)?.end ?? 0) : 0;
    if (!fits(row, earliest, clipLength)) {
      throw new SubtitleRowError(index, '시작·끝 시간을 구간 안에서 겹치지 않게 입력해주세요.');
    }
    if (!isRowText(row.text)) throw new SubtitleRowError(index, '대사를 1~2,000자로 입력해주세요.');
    checked.push(row);
    wasMoved = isMoved;
  }
  return checked;
}

/** Whether a row lies between `earliest` and the clip's end; false for times that are no numbers. */
function fits({ start, end }: TimeSpan, earliest: number, clipLength: number): boolean {
  return start >= 0 && start >= earliest - TOLERANCE && end > start && end <= clipLength + TOLERANCE;
}

/**
 * A copy of the project with these lines in its clip. A row keeps its cue as long as it keeps its times; the first change
 * keeps the recognised cues aside.
 */
export function applySubtitleRows<Clip extends Project>(project: Clip, rows: readonly SubtitleRow[]): Clip {
  const { subtitleCues = [], asrSubtitleCues } = project;
  const inside = subtitleCues.filter(cue => isInside(cue, project));
  const outside = subtitleCues.filter(cue => !isInside(cue, project));
  const unclaimed = subtitleRows(project).map((row, index) => ({ row, cue: inside[index] }));
  let isChanged = rows.length !== inside.length;

  const corrected = rows.map(row => {
    // Two voices can speak at the same time: each row takes a cue of its own.
    const place = unclaimed.findIndex(known => hasSameTimes(known.row, row));
    const cue = place < 0 ? undefined : unclaimed.splice(place, 1)[0]?.cue;
    const isSameText = cue && plainText(cue.text) === plainText(row.text);
    if (isSameText && Boolean(cue.hidden) === Boolean(row.hidden)) return structuredClone(cue);
    isChanged = true;
    const { hidden: _, ...shown } = cue
      ? structuredClone(cue)
      : { start: project.start + row.start, end: project.start + row.end, text: '' };
    const line: SubtitleCue = row.hidden ? { ...shown, hidden: true } : shown;
    return isSameText ? line : withText(line, plainText(row.text));
  });

  return {
    ...project,
    autoSubtitles: true,
    subtitleCues: [...structuredClone(outside), ...corrected].sort((a, b) => a.start - b.start),
    ...(isChanged && !asrSubtitleCues && { asrSubtitleCues: structuredClone(subtitleCues) }),
  };
}

/** The cue with a corrected text, and with the one that it had first. */
function withText(cue: SubtitleCue, text: string): SubtitleCue {
  const typed = withTypedText(cue, text);
  return {
    ...typed,
    timing: typed.words ? typed.timing : 'manual-srt',
    originalText: cue.originalText ?? cue.text,
    spellingCorrected: true,
    translationKo: '',
    translationKoVersion: 0,
  };
}

/** Writes seconds as "00:01:02,500". */
export function srtTime(seconds: number): string {
  const milliseconds = Math.max(0, Math.round(seconds * 1000));
  const digits = (value: number, length = 2) => String(Math.floor(value)).padStart(length, '0');
  const [hours, minutes, rest] = [milliseconds / 3_600_000, (milliseconds / 60_000) % 60, (milliseconds / 1000) % 60];
  return `${digits(hours)}:${digits(minutes)}:${digits(rest)},${digits(milliseconds % 1000, 3)}`;
}

/** Writes the times of a row as "00:00:01.000 → 00:00:02.500". */
export function rowTimes({ start, end }: TimeSpan): string {
  return `${srtTime(start)} → ${srtTime(end)}`.replaceAll(',', '.');
}

/** The rows as one text; with `timed`, each line under its times. Hidden lines are spoken, so they are in it too. */
export function rowsToDialogueText(rows: readonly SubtitleRow[], { timed = false } = {}): string {
  if (timed) return rows.map(row => `${rowTimes(row)}\n${row.text}`).join('\n\n');
  return rows.map(({ text }) => plainText(text)).join(' ');
}

export function rowsToSrt(rows: readonly SubtitleRow[]): string {
  return rows
    .map(({ start, end, text }, index) => `${index + 1}\n${srtTime(start)} --> ${srtTime(end)}\n${text}`)
    .join('\n\n');
}

const srtTimes = /^\s*(\d{2,}):([0-5]\d):([0-5]\d)[,.](\d{3})\s*-->\s*(\d{2,}):([0-5]\d):([0-5]\d)[,.](\d{3})\s*$/;

/** Reads the rows of an SRT text. Fails with the sentence of the first wrong block. */
export function parseSrt(srt: string, clipLength: number): SubtitleRow[] {
  const text = plainText(srt.replace(/^\uFEFF/, ''));
  if (!text || text.length > MAX_SRT_LENGTH) throw new Error('시간과 대사가 있는 SRT를 입력해주세요.');
  const blocks = text.split(/\n(?:[^\S\n]*\n)+/);
  if (blocks.length > MAX_ROWS) throw new Error('자막 줄이 너무 많아요.');

  const rows: SubtitleRow[] = [];
  for (const [index, block] of blocks.entries()) {
    const [number = '', times = '', ...lines] = block.split('\n');
    const parts = srtTimes.exec(times)?.slice(1).map(Number);
    if (!parts || !/^\s*\d+\s*$/.test(number) || Number(number) < 1) {
      throw new SubtitleRowError(index, '자막의 번호와 시간 형식을 확인해주세요.');
    }
    const row = {
      start: secondsOf(parts.slice(0, 4)),
      end: secondsOf(parts.slice(4)),
      text: plainText(lines.join('\n')),
    };
    if (!isRowText(row.text)) throw new SubtitleRowError(index, '대사를 1~2,000자로 입력해주세요.');
    if (!fits(row, rows.at(-1)?.end ?? 0, clipLength)) {
      throw new SubtitleRowError(index, '자막 시간을 선택 구간 안에서 겹치지 않게 입력해주세요.');
    }
    rows.push(row);
  }
  return rows;
}

function secondsOf([hours = 0, minutes = 0, seconds = 0, milliseconds = 0]: number[]): number {
  return hours * 3600 + minutes * 60 + seconds + milliseconds / 1000;
}
