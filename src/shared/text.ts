import { hangul } from './script-classes';

/**
 * The sentence that an error carries for the user, else the fallback. Sentences are Korean: a message without Hangul
 * comes from the platform and means nothing to a creator.
 */
export function messageOf(error: unknown, fallback: string): string {
  return error instanceof Error && hangul.test(error.message) ? error.message : fallback;
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Whether the value is a record without any other keys than these. */
export function isRecordOf<Key extends string>(value: unknown, ...keys: Key[]): value is Partial<Record<Key, unknown>> {
  return isRecord(value) && Object.keys(value).every(key => keys.some(known => known === key));
}

/** Whether the value is a text that isn't blank and has at most `length` UTF-16 code units. */
export function isTextUpTo(length: number, value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '' && value.length <= length;
}

/**
 * A text from a file or its name, with each Korean syllable as one character. A Mac writes it letter by letter: no search
 * finds such a word, and many fonts can't draw it.
 */
export const composed = (text: string): string => text.normalize('NFC');

/** A file name without its last extension, composed. */
export function withoutExtension(name: string): string {
  return composed(name).replace(/\.[^.]*$/, '');
}

/** The text with single spaces, and none around it. */
export const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** The text as one line, without the ">>" by which recognised speech and captions mark a change of speaker. */
export function stripSpeakerArrows(text: string): string {
  return oneLine(text.replace(/>{2,}/g, ' '));
}

const SOUNDS = '음악|웃음|박수|환호|호루라기|한숨|침묵|소음|효과음|music|applause|laughter';
/** What a recogniser writes for a sound that isn't speech: "(박수)", "[music]". */
export const soundInParentheses = new RegExp(`\\((?:${SOUNDS})[^)]*\\)`, 'gi');
export const soundInBrackets = new RegExp(`\\[(?:${SOUNDS})[^\\]]*\\]`, 'gi');

/** The text cut to at most `length` UTF-16 code units, never ending in half an emoji. */
export function cutText(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

/** The text in at most `length` code units; one that is too long ends in an ellipsis. */
export function shortened(text: string, length: number): string {
  return text.length <= length ? text : `${cutText(text, length - 1).trim()}…`;
}

/** A text as it is; empty for any other value. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/** The finite number that a value stands for, else 0. */
export const numberOrZero = (value: unknown): number => (Number.isFinite(Number(value)) ? Number(value) : 0);
