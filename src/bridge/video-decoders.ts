// A phone has few decoders, and a paused player can hold one.

export function releaseVideoDecoders(players: Iterable<HTMLVideoElement>): void {
  for (const player of players) {
    player.pause();
    if (!player.hasAttribute('src')) continue;
    player.removeAttribute('src');
    player.load();
  }
}

/** Takes the players' videos away to free their decoders. Answers how to give them back, paused where they were. */
export function suspendVideoPreviews(players: Iterable<HTMLVideoElement>): () => void {
  const suspended = Array.from(players, player => ({
    player,
    source: player.getAttribute('src'),
    time: player.currentTime || 0,
    preload: player.preload,
  })).filter(({ source }) => source);
  releaseVideoDecoders(suspended.map(({ player }) => player));
  return () => {
    for (const { player, source, time, preload } of suspended.splice(0)) {
      if (!source || !player.isConnected || player.hasAttribute('src')) continue;
      player.preload = preload;
      player.src = source;
      player.addEventListener('loadedmetadata', () => goBackTo(player, source, time), { once: true });
      player.load();
    }
  };
}

function goBackTo(player: HTMLVideoElement, source: string, time: number): void {
  if (player.getAttribute('src') !== source) return;
  player.currentTime = Math.min(time, player.duration || time);
  player.pause();
}
