import type { KeptSegment } from '../../model/ranges';
import { type Picture, type StillPicture, stillOf } from '../picture/picture';

// What all recordings have in common: the files look alike, whoever makes them.

const SIZES: Record<string, { width: number; height: number }> = {
  '9:16': { width: 720, height: 1280 },
  '16:9': { width: 1280, height: 720 },
};

/** The size of a recording with this ratio, in pixels. */
export function recordingSize(ratio: string): { width: number; height: number } {
  return SIZES[ratio] ?? { width: 720, height: 720 };
}

/** Whether this device can record a surface at all. */
export function canRecord(): boolean {
  return typeof MediaRecorder === 'function' && typeof HTMLCanvasElement.prototype.captureStream === 'function';
}

/** The stream of a canvas. Call `requestFrame` after every drawing; it does nothing where the platform captures by itself. */
export function captureSurface(surface: HTMLCanvasElement): { stream: MediaStream; requestFrame(): void } {
  const stream = surface.captureStream(0);
  const [track] = stream.getVideoTracks();
  // Firefox has it on the stream, the others on the track.
  const requester = [track, stream].find(isFrameRequester);
  if (requester) return { stream, requestFrame: () => requester.requestFrame() };
  track?.stop();
  return { stream: surface.captureStream(30), requestFrame: () => undefined };
}

export const isFrameRequester = <Part extends object>(part?: Part): part is Part & { requestFrame(): void } =>
  part !== undefined && 'requestFrame' in part;

/** Media types to record in, best first: MP4 with H.264 plays everywhere. */
const TYPES = [
  'video/mp4;codecs=avc1.42E01E,mp4a.40.2',
  'video/mp4;codecs=avc1,mp4a.40.2',
  'video/webm;codecs=vp9,opus',
  'video/webm;codecs=vp8,opus',
  'video/webm',
  'video/mp4',
];

/** The best media type that this device can record; nothing when it can record none. */
export function recordingType(): string | undefined {
  return TYPES.find(type => MediaRecorder.isTypeSupported(type));
}

/** Milliseconds of each piece in which the recorder hands a recording over. */
const SLICE = 200;
/** Bytes below which a file holds a header and no pictures. */
const SMALLEST_FILE = 1000;

export interface FileRecorder {
  /** The recorder is started with `start`; pausing, resuming, stopping and its errors are the caller's. */
  readonly recorder: MediaRecorder;
  start(): void;
  /** The bytes recorded so far, without length or index (see `finishFile`); nothing while they are too few for a video. */
  file(): Blob | undefined;
}

/** The recorder also reports an error when the device has no room left for what it recorded. */
export function createFileRecorder(stream: MediaStream, type: string): FileRecorder {
  const recorder = new MediaRecorder(stream, {
    mimeType: type,
    videoBitsPerSecond: 4_000_000,
    audioBitsPerSecond: 128_000,
  });
  const slices: Blob[] = [];
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (!data.size) return;
    slices.push(data);
    // A full device loses the bytes silently: only reading them tells.
    data
      .slice(-1)
      .arrayBuffer()
      .catch(() => recorder.dispatchEvent(new Event('error')));
  });
  return {
    recorder,
    start: () => recorder.start(SLICE),
    file() {
      const file = new Blob(slices, { type: recorder.mimeType || type });
      return file.size < SMALLEST_FILE ? undefined : file;
    },
  };
}

/** A JPEG data address of what the surface shows. */
export function recordingPoster(surface: HTMLCanvasElement): string {
  return surface.toDataURL('image/jpeg', 0.65);
}

export interface EndHold {
  /** The player, or the still of its last moving frame once the hold has begun. Only the last cut ends in a hold. */
  picture(player: HTMLVideoElement, inLastCut: boolean): Picture;
}

/** Seconds for which the last frame may hold. */
const LONGEST_HOLD = 2;

/** A blur box that covers the still goes on covering it: the time is copied with the picture. */
export function createEndHold(lastCut: KeptSegment, seconds: number | null | undefined): EndHold {
  const hold = Math.min(LONGEST_HOLD, Math.max(0, Number(seconds) || 0));
  const holdStart = Math.max(lastCut.start, lastCut.end - hold);
  let still: StillPicture | undefined;
  return {
    picture(player, inLastCut) {
      if (!hold || !inLastCut || player.currentTime < holdStart) return player;
      still ??= stillOf(player);
      return still;
    },
  };
}
