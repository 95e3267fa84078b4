/**
 * The sentence that an error carries for the user, else the fallback. Sentences are Korean: a message without Hangul
 * comes from the platform and means nothing to a creator.
 */
export function messageOf(error: unknown, fallback: string): string {
  return error instanceof Error && /\p{Script=Hangul}/u.test(error.message) ? error.message : fallback;
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** A file name without its last extension. */
export function withoutExtension(name: string): string {
  return name.replace(/\.[^.]*$/, '');
}

/** With single spaces, and none around it. */
export const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** Recognised speech and captions mark a change of speaker with ">>". One line of text without these marks. */
export function stripSpeakerArrows(text: string): string {
  return oneLine(text.replace(/>{2,}/g, ' '));
}

/** At most the first `length` UTF-16 code units, never ending in half an emoji. */
export function cutText(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}
