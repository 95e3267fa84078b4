import { releaseVideoDecoders } from './video-decoders';

/**
 * Lets only one of the players play at a time, and only that one hold a decoder: another that starts takes its video
 * away, and the caller gives it back at the next press. Where players come and go, each is bound once, and `everyone`
 * answers those that are there when one starts.
 */
export function bindBatchResultVideos(
  players: Iterable<HTMLVideoElement>,
  everyone?: () => Iterable<HTMLVideoElement>,
): void {
  const bound = [...players];
  for (const player of bound) {
    player.muted = false;
    player.defaultMuted = false;
    player.volume ||= 1;
    player.addEventListener('play', () =>
      releaseVideoDecoders([...(everyone?.() ?? bound)].filter(other => other !== player)),
    );
    // A player that fails once may only have been refused a decoder.
    player.addEventListener('error', () => player.isConnected && player.hasAttribute('src') && player.load(), {
      once: true,
    });
  }
}
