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
