import { releaseVideoDecoders } from '../bridge/video-decoders';
import { atEnd, beforeEnd } from './lifetime';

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

const unreadable = () => new Error('원본 영상을 읽지 못했어요.');

/** A hidden player with a source that can be drawn. A source that breaks, now or later, ends the life. */
export async function openSource(source: Blob | string, life: AbortController): Promise<HTMLVideoElement> {
  const player = addHiddenPlayer();
  atEnd(life.signal, () => removePlayer(player));
  player.addEventListener('error', () => life.abort(unreadable()), { signal: life.signal });
  const address = typeof source === 'string' ? source : URL.createObjectURL(source);
  if (address !== source) atEnd(life.signal, () => URL.revokeObjectURL(address));
  await happens(player, 'loadeddata', life.signal, () => {
    player.src = address;
    player.load();
  });
  return player;
}

/** Settles when the player shows the frame at `time`, in seconds. */
export async function seekSource(player: HTMLVideoElement, time: number, life: AbortSignal): Promise<void> {
  if (Math.abs(player.currentTime - time) <= 0.01) return;
  await happens(player, 'seeked', life, () => {
    player.currentTime = time;
  });
}

/** Milliseconds that a source has for a load or a seek. */
const PATIENCE = 15_000;

async function happens(player: HTMLVideoElement, event: string, life: AbortSignal, start: () => void): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const heard = new Promise<unknown>((resolve, reject) => {
    player.addEventListener(event, resolve, { once: true, signal: life });
    timer = setTimeout(() => reject(unreadable()), PATIENCE);
  });
  start();
  try {
    await beforeEnd(life, heard);
  } finally {
    clearTimeout(timer);
  }
}
