/** The longest source that the studio takes: six hours. */
export const MAX_SOURCE_SECONDS = 6 * 3600;
/** The largest source that the studio takes: 2 GiB. */
export const MAX_SOURCE_BYTES = 2 * 1024 ** 3;
/** The most transcript text that one planning request may hold. */
export const MAX_TRANSCRIPT_CHARS = 480_000;
export const MAX_TRANSCRIPT_SEGMENTS = 20_000;
