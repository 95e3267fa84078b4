/**
 * Seconds of the video whose metadata the player has loaded; nothing when it breaks or is unloaded before they are known.
 * A WebM straight from a browser's recorder states no length and can't be sought in until a player has been at its end:
 * such a player is sent there, and back to the start.
 */
export async function findLength(player: HTMLVideoElement): Promise<number | undefined> {
  if (player.duration === Number.POSITIVE_INFINITY) await visitEnd(player);
  return Number.isFinite(player.duration) ? player.duration : undefined;
}

async function visitEnd(player: HTMLVideoElement): Promise<void> {
  const listening = new AbortController();
  const { type } = await new Promise<Event>(resolve => {
    for (const type of ['durationchange', 'error', 'emptied']) {
      player.addEventListener(type, resolve, { signal: listening.signal });
    }
    player.currentTime = Number.MAX_SAFE_INTEGER;
  });
  listening.abort();
  if (type === 'durationchange') player.currentTime = 0;
}
