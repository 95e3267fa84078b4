import type { CaptionVisual } from '../../language/captions';

/** A short as it is drawn at one moment. A missing field takes its default, so a sample needs only what it shows. */
export type FrameView = Partial<CaptionVisual>;

/** A still copy of a source frame that tells its size as a player does. */
export type StillPicture = HTMLCanvasElement & {
  videoWidth: number;
  videoHeight: number;
  /** Source seconds of the copied frame, which decide about blur boxes. Without them every box applies. */
  blurTime?: number;
};

export type Picture = HTMLVideoElement | StillPicture;

/** Copies what a player shows, and its time; into `still` when there is one already. */
export function stillOf(player: HTMLVideoElement, still = document.createElement('canvas')): StillPicture {
  const { videoWidth, videoHeight } = player;
  // Asked first: while a frame is copied, the player may go on to the next.
  const blurTime = pictureTime(player);
  if (still.width !== videoWidth) still.width = videoWidth;
  if (still.height !== videoHeight) still.height = videoHeight;
  still.getContext('2d', { alpha: false })?.drawImage(player, 0, 0);
  return Object.assign(still, { videoWidth, videoHeight, blurTime });
}

/**
 * Seconds by which a player's clock may run ahead of its picture, a frame or two; a frame that stands longer is a slow
 * source's.
 */
const LONGEST_LAG = 0.1;

/** Source seconds of the frame that a picture shows; nothing when it knows no time. */
export function pictureTime(picture: Picture): number | undefined {
  if (!(picture instanceof HTMLVideoElement)) return picture.blurTime;
  const clock = picture.currentTime;
  const shown = frameTime(picture) ?? clock;
  return Math.abs(clock - shown) < LONGEST_LAG ? shown : clock;
}

/**
 * Whether a player already shows what follows `end`, a second of its source: its picture can run ahead of its clock, and
 * a loop learns late that the time is over.
 */
export function showsWhatFollows(player: HTMLVideoElement, end: number): boolean {
  // Asking for the time of a frame takes a moment, so it is only asked near the end.
  return player.currentTime > end - LONGEST_LAG && (pictureTime(player) ?? 0) > end - 0.001;
}

function frameTime(player: HTMLVideoElement): number | undefined {
  if (typeof VideoFrame !== 'function' || player.readyState < player.HAVE_CURRENT_DATA) return undefined;
  try {
    const frame = new VideoFrame(player);
    const { timestamp } = frame;
    frame.close();
    return timestamp / 1e6;
  } catch {
    return undefined;
  }
}
