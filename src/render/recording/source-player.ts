import { releaseVideoDecoders } from '../../bridge/video-decoders';
import { followAbort, pause } from '../../shared/abort';
import { atEnd, beforeEnd } from '../../shared/lifetime';

/** A muted player that takes no room. It stands on the page all the same: off it, phones stop decoding its frames. */
export function addHiddenPlayer(parent: Element = document.body): HTMLVideoElement {
  const player = document.createElement('video');
  Object.assign(player, { muted: true, playsInline: true, preload: 'auto', ariaHidden: 'true', tabIndex: -1 });
  player.style.cssText =
    'position: fixed; left: 0; bottom: 0; width: 1px; height: 1px; opacity: 0.001; pointer-events: none';
  parent.append(player);
  return player;
}

/** Frees the decoder too, which removing the player alone doesn't. */
export function removePlayer(player: HTMLVideoElement): void {
  releaseVideoDecoders([player]);
  player.remove();
}

/** Seconds that a source has for a load or a seek, and what the creator reads when it needs more or breaks. */
export interface Patience {
  seconds: number;
  sentence: string;
}

export const UNREADABLE = '원본 영상을 읽지 못했어요.';
const USUAL: Patience = { seconds: 15, sentence: UNREADABLE };

/** A hidden player with a source that can be drawn. A source that breaks, now or later, ends the life. */
export async function openSource(source: Blob | string, life: AbortController): Promise<HTMLVideoElement> {
  const player = addHiddenPlayer();
  atEnd(life.signal, () => removePlayer(player));
  player.addEventListener('error', () => life.abort(new Error(UNREADABLE)), { signal: life.signal });
  const address = typeof source === 'string' ? source : URL.createObjectURL(source);
  if (address !== source) atEnd(life.signal, () => URL.revokeObjectURL(address));
  await happens(player, 'loadeddata', life.signal, USUAL, () => {
    player.src = address;
    player.load();
  });
  return player;
}

/** Settles when the player shows the frame at `time`, in seconds. */
export async function seekPlayer(
  player: HTMLVideoElement,
  time: number,
  life: AbortSignal,
  patience = USUAL,
): Promise<void> {
  if (!player.seeking && Math.abs(player.currentTime - time) <= 0.02) return;
  await happens(player, 'seeked', life, patience, () => {
    player.currentTime = time;
  });
}

async function happens(
  player: HTMLVideoElement,
  event: string,
  life: AbortSignal,
  { seconds, sentence }: Patience,
  start: () => void,
): Promise<void> {
  const wait = followAbort(life);
  const heard = new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error(sentence));
    // The event can be that of an earlier seek.
    player.addEventListener(event, () => player.seeking || resolve(), { signal: wait.signal });
    player.addEventListener('error', fail, { signal: wait.signal });
    pause(1000 * seconds, wait.signal).then(fail, () => undefined);
  });
  start();
  await beforeEnd(life, heard).finally(() => wait.abort());
}
