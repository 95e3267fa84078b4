import { releaseVideoDecoders } from '../../bridge/video-decoders';
import { followAbort, onAbort, pause, raceAbort } from '../../shared/abort';
import { CodedError, codeOf } from '../../shared/coded-error';
import { checkSource, hasUnreadableSound, UNPLAYABLE } from './source-check';

/** A muted player that takes no room. It stands on the page all the same: off it, phones stop decoding its frames. */
export function addHiddenPlayer(parent: Element = document.body): HTMLVideoElement {
  const player = document.createElement('video');
  Object.assign(player, { muted: true, playsInline: true, preload: 'auto', ariaHidden: 'true', tabIndex: -1 });
  player.style.cssText =
    'position: fixed; left: 0; bottom: 0; width: 1px; height: 1px; opacity: 0.001; pointer-events: none';
  parent.append(player);
  return player;
}

/** Removes the player and frees its decoder, which taking it off the page alone doesn't. */
export function removePlayer(player: HTMLVideoElement): void {
  releaseVideoDecoders([player]);
  player.remove();
}

/** Seconds that a source has for a load or a seek, and what the creator reads when it needs more or breaks. */
export interface Timeout {
  seconds: number;
  sentence: string;
}

const UNREADABLE = '원본 영상을 읽지 못했어요.';
/** The failure of a source that breaks, or needs too long. */
export const unreadable = (sentence = UNREADABLE): Error => new CodedError(sentence, 'unreadable');
const DEFAULT_TIMEOUT: Timeout = { seconds: 15, sentence: UNREADABLE };

/**
 * A hidden player with a source that has passed `checkSource`, so that its `duration` is the source's length. A source that
 * breaks, now or later, aborts the controller.
 */
export async function openSource(source: Blob | string, controller: AbortController): Promise<HTMLVideoElement> {
  const player = addHiddenPlayer();
  onAbort(controller.signal, () => removePlayer(player));
  player.addEventListener('error', () => controller.abort(unreadable()), { signal: controller.signal });
  const address = typeof source === 'string' ? source : URL.createObjectURL(source);
  if (address !== source) onAbort(controller.signal, () => URL.revokeObjectURL(address));
  await loadPlayer(player, address, controller.signal);
  await raceAbort(controller.signal, checkSource(player));
  return player;
}

export interface SourceFacts {
  /** Seconds that the source lasts. */
  duration: number;
  width: number;
  height: number;
  /** The source has sound that this device can't decode: what is made from it comes without. */
  soundUnreadable: boolean;
}

/** Checks a source in a player of its own. Fails with a sentence when no short can be made from it. */
export async function inspectSource(source: Blob | string, signal?: AbortSignal): Promise<SourceFacts> {
  const controller = signal ? followAbort(signal) : new AbortController();
  try {
    const player = await openSource(source, controller);
    const { duration, videoWidth: width, videoHeight: height } = player;
    const soundUnreadable = await raceAbort(controller.signal, hasUnreadableSound(player, source));
    return { duration, width, height, soundUnreadable };
  } finally {
    controller.abort();
  }
}

/** Milliseconds that a video has to show that it can be played. */
const LONGEST_CHECK = 10_000;

/**
 * Seconds that a video lasts which is about to be kept. Fails with a sentence when this device can't play it. Nothing is
 * answered for one that takes too long to tell, and nothing said against it: a large file on a slow device may be fine.
 */
export async function playableSeconds(video: Blob): Promise<number | undefined> {
  const check = new AbortController();
  let isLate = false;
  const timer = setTimeout(() => {
    isLate = true;
    check.abort();
  }, LONGEST_CHECK);
  try {
    return (await openSource(video, check)).duration;
  } catch (cause) {
    if (isLate) return undefined;
    throw codeOf(cause) === 'unreadable' ? new CodedError(UNPLAYABLE, 'picture', { cause }) : cause;
  } finally {
    clearTimeout(timer);
    check.abort();
  }
}

/** Settles when the player has the first frame of this address, whatever it held before. */
export function loadPlayer(
  player: HTMLVideoElement,
  address: string,
  signal: AbortSignal,
  timeout = DEFAULT_TIMEOUT,
): Promise<void> {
  return waitForEvent(player, 'loadeddata', signal, timeout, () => {
    player.src = address;
    player.load();
  });
}

/** Milliseconds that a player has to show the frame of a finished seek. One that is out of sight may show none. */
const FRAME_TIMEOUT = 100;
/** Seconds that a frame may lie before the time that was asked for, unless its video has very few. */
const FRAME_LENGTH = 0.1;

/** Settles when the player shows the frame at `time`, in seconds. */
export async function seekPlayer(
  player: HTMLVideoElement,
  time: number,
  signal: AbortSignal,
  timeout = DEFAULT_TIMEOUT,
): Promise<void> {
  if (!player.seeking && Math.abs(player.currentTime - time) <= 0.02) return;
  const shown = frameAt(player, time);
  await waitForEvent(player, 'seeked', signal, timeout, () => {
    player.currentTime = time;
  });
  // For some milliseconds after the event, what is drawn is still the frame of before.
  await raceAbort(signal, Promise.race([shown, pause(FRAME_TIMEOUT)]));
}

/** Runs `follow` whenever the player draws the frame that it was sent to, until the signal aborts. */
export function followSeeks(player: HTMLVideoElement, signal: AbortSignal, follow: () => void): void {
  let shown: Promise<void> | undefined;
  player.addEventListener(
    'seeking',
    () => {
      shown = frameAt(player, player.currentTime);
    },
    { signal },
  );
  player.addEventListener(
    'seeked',
    async () => {
      await Promise.race([shown, pause(FRAME_TIMEOUT)]);
      if (!signal.aborted && !player.seeking) follow();
    },
    { signal },
  );
}

/** Settles when the next frame that the player shows is that at `time`. */
function frameAt(player: HTMLVideoElement, time: number): Promise<void> {
  return new Promise(resolve => {
    player.requestVideoFrameCallback?.((_, { mediaTime }) => {
      if (Math.abs(mediaTime - time) <= FRAME_LENGTH) resolve();
    });
  });
}

async function waitForEvent(
  player: HTMLVideoElement,
  type: string,
  signal: AbortSignal,
  { seconds, sentence }: Timeout,
  start: () => void,
): Promise<void> {
  const wait = followAbort(signal);
  const event = new Promise<void>((resolve, reject) => {
    const fail = () => reject(unreadable(sentence));
    // The event can be that of an earlier seek.
    player.addEventListener(type, () => player.seeking || resolve(), { signal: wait.signal });
    player.addEventListener('error', fail, { signal: wait.signal });
    pause(1000 * seconds, wait.signal).then(fail, () => undefined);
  });
  start();
  await raceAbort(signal, event).finally(() => wait.abort());
}
