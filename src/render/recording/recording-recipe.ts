import type { KeptSegment } from '../../model/ranges';
import type { DubbingCue } from '../../model/sound';
import { type Picture, type StillPicture, stillOf } from '../picture/picture';

// What all recordings have in common: the files look and sound alike, whoever makes them.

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

/** Gives back what the gains of a mix and the compressor take, so that speech is recorded as loud as it was on the stage. */
const MASTER_GAIN = 1.12;

/** A compressor and a master gain that lead into a stream which can be recorded. */
export function createMixBus(graph: AudioContext): { input: AudioNode; destination: MediaStreamAudioDestinationNode } {
  const input = new DynamicsCompressorNode(graph, { threshold: -24, knee: 14, ratio: 5, attack: 0.005, release: 0.25 });
  const destination = graph.createMediaStreamDestination();
  input.connect(new GainNode(graph, { gain: MASTER_GAIN })).connect(destination);
  return { input, destination };
}

/** What is heard in a short. */
export interface SoundMix {
  voice: boolean;
  /** The source speech stays under the voice. */
  keepsSpeech: boolean;
  music: boolean;
  musicReplaces: boolean;
  /** The volume that the music settings give. */
  volume: number;
  /** The source is a song. */
  isSong: boolean;
}

/** The gain of each sound in a recording. */
interface MixLevels {
  voice: number;
  /** The gain of the source's sound; at 0 its player is muted as well. */
  original: number;
  music: number;
}

/** Whether music is all that is heard. With nothing to balance, it is recorded as it is, without the mix bus. */
export function isMusicAlone({ voice, music, musicReplaces, isSong }: SoundMix): boolean {
  return !voice && (musicReplaces || (isSong && !music));
}

/** The gains for a mix. `speaking` says whether a voice over kept speech speaks now; without it, the voice does. */
export function mixLevels(mix: SoundMix, speaking?: boolean): MixLevels {
  return { voice: 0.78, original: originalLevel(mix, speaking), music: musicLevel(mix, speaking) };
}

function originalLevel({ voice, keepsSpeech, music, musicReplaces, isSong }: SoundMix, speaking = true): number {
  if (keepsSpeech) {
    if (speaking) return 0.02;
    return music ? 0.22 : 0.28;
  }
  if (voice || musicReplaces) return 0;
  if (music) return 0.35;
  return isSong ? 1 : 0.42;
}

function musicLevel({ voice, keepsSpeech, musicReplaces, volume }: SoundMix, speaking = true): number {
  const loudness = volume || 0.25;
  const base = Math.min(0.22, loudness * 0.3);
  if (keepsSpeech && !speaking) return Math.min(0.07, base * 0.28);
  if (voice) return Math.min(0.05, base * 0.22);
  return musicReplaces ? loudness : Math.min(0.08, base * 0.3);
}

/** The voice counts as speaking a little before and after each sentence. `time` is in seconds of the source. */
export function isVoiceSpeaking(cues: readonly DubbingCue[], time: number): boolean {
  return cues.some(({ start, end }) => time >= start - 0.05 && time <= end + 0.12);
}
