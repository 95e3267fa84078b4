/** Six hours. */
export const MAX_SOURCE_SECONDS = 6 * 3600;
/** 2 GiB. */
export const MAX_SOURCE_BYTES = 2 * 1024 ** 3;
/** What one planning request may hold. */
export const MAX_TRANSCRIPT_CHARS = 480_000;
export const MAX_TRANSCRIPT_SEGMENTS = 20_000;
