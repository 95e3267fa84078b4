import { openNativeAudio, READ_SECONDS } from '../../bridge/native-audio';
import { isNative } from '../../bridge/plugins';
import type { KeptSegment, TimeSpan } from '../../model/ranges';
import type { SubtitleCue } from '../../model/transcript';
import { dspAudibleRmsWindows } from './dsp-kernel';
import { decodeAudio, SPEECH_RATE } from './source-audio';

// What counts as silence, and where the audible parts of a source lie, so that a short can leave out its long pauses.

const WINDOW_SECONDS = 0.02;
/** The level below which sound is silence, in decibels of full scale. */
export const THRESHOLD_DB = -42;
/** Seconds of the shortest silence; shorter pauses belong to the speech around them. */
export const MIN_SILENCE = 0.55;
const PADDING = 0.12;

/** Seconds kept around words and cues. */
export const SPEECH_MARGIN = 0.15;
/** Seconds that a cut must save; a shorter one is only a jump. */
const MIN_GAP = 0.35;

/** The largest source whose silences a page looks for: it has to decode all of it. */
export const MAX_DECODED_BYTES = 60 * 1024 ** 2;

interface AudibleOptions {
  /** Where the part to look at begins, in seconds from the first sample. */
  start?: number;
  end?: number;
  thresholdDb?: number;
  minSilence?: number;
  /** Seconds kept on both sides of an audible part. */
  padding?: number;
}

/** The audible parts of a sound, by start. `channels` are equally long; a moment is as loud as the loudest of them. */
export function audibleSegments(
  channels: readonly Float32Array[],
  sampleRate: number,
  options: AudibleOptions = {},
): KeptSegment[] {
  const length = channels[0]?.length ?? 0;
  const { thresholdDb = THRESHOLD_DB, minSilence = MIN_SILENCE, padding = PADDING } = options;
  const { start = 0, end = length / sampleRate } = options;
  if (!(sampleRate > 0 && end > start)) return [];

  const frame = Math.max(1, Math.round(sampleRate * WINDOW_SECONDS));
  const from = Math.max(0, Math.floor(start * sampleRate));
  const to = Math.min(length, Math.ceil(end * sampleRate));
  const threshold = 10 ** (thresholdDb / 10);

  const parts: KeptSegment[] = [];
  dspAudibleRmsWindows(channels, from, to, frame).forEach((loudness, window) => {
    if (loudness < threshold) return;
    const first = from + window * frame;
    const part = { start: first / sampleRate, end: Math.min(to, first + frame) / sampleRate };
    join(parts, part, minSilence);
  });
  return parts.map(part => ({ start: Math.max(start, part.start - padding), end: Math.min(end, part.end + padding) }));
}

/** Adds a part to those before it, as a piece of the last one when the gap between them is shorter than `gap`. */
function join(parts: KeptSegment[], { start, end }: KeptSegment, gap: number): void {
  const last = parts.at(-1);
  if (last && (start <= last.end || start - last.end < gap)) last.end = Math.max(last.end, end);
  else parts.push({ start, end });
}

/** The audible parts, with every word whole, or every cue whose words aren't known. */
export function speechSafeCuts(audible: KeptSegment[], range: TimeSpan, cues: SubtitleCue[] = []): KeptSegment[] {
  const spoken = cues.flatMap<TimeSpan>(cue => (cue.words?.length ? cue.words : [cue]));
  const guards = spoken.map(({ start, end }) => ({ start: start - SPEECH_MARGIN, end: end + SPEECH_MARGIN }));
  const inside = [...audible, ...guards]
    .map(({ start, end }) => ({ start: Math.max(range.start, start), end: Math.min(range.end, end) }))
    .filter(({ start, end }) => end > start)
    .sort((a, b) => a.start - b.start);
  const kept: KeptSegment[] = [];
  for (const part of inside) join(kept, part, MIN_GAP);
  return kept;
}

export interface AudioReader {
  /** Mono samples. */
  read(start: number, end: number): Promise<Float32Array>;
  /** Samples per second of what `read` answers; 16000 when absent. */
  sampleRate?: number;
  close(): void | Promise<void>;
}

/** The audible parts of a range of the source, which is read piece by piece. `check` may end the work between two. */
export async function audibleInRange(
  reader: AudioReader,
  { start, end }: TimeSpan,
  check = () => {},
): Promise<KeptSegment[]> {
  const rate = reader.sampleRate ?? SPEECH_RATE;
  const samples = new Float32Array(Math.ceil((end - start) * rate));
  for (let at = start; at < end; at += READ_SECONDS) {
    check();
    const piece = await reader.read(at, Math.min(end, at + READ_SECONDS));
    const position = Math.round((at - start) * rate);
    samples.set(piece.subarray(0, samples.length - position), position);
  }
  check();
  return audibleSegments([samples], rate).map(part => ({
    start: start + part.start,
    end: Math.min(end, start + part.end),
  }));
}

/** Audible parts of the range. `source`: the file, or an address of its bytes. `blobSize`: bytes, when known. */
export async function analyzeSilence(source: Blob | string, range: TimeSpan, blobSize = 0): Promise<KeptSegment[]> {
  if (typeof source !== 'string' && isNative()) {
    const reader = await openNativeAudio(source);
    try {
      return await audibleInRange(reader, range);
    } finally {
      await reader.close();
    }
  }
  refuseLarge(blobSize);
  const file = typeof source === 'string' ? await download(source) : source;
  refuseLarge(file.size);
  if (typeof OfflineAudioContext === 'undefined') throw new Error('이 기기에서 오디오 분석을 지원하지 않아요.');
  const audio = await decodeAudio(file).catch((error: Error) => {
    if (!['EncodingError', 'NotSupportedError'].includes(error.name)) throw error;
    throw new Error('오디오를 분석할 수 없어요. 소리가 있는 MP4 또는 WebM으로 시도해주세요.');
  });
  return audibleSegments(channelsOf(audio), audio.sampleRate, range);
}

function refuseLarge(bytes: number): void {
  if (bytes > MAX_DECODED_BYTES) throw new Error('기기 내 무음 분석은 60MB 이하 영상에서 사용할 수 있어요.');
}

async function download(address: string): Promise<Blob> {
  const response = await fetch(address);
  if (!response.ok) throw new Error('원본 영상을 읽을 수 없어요.');
  return response.blob();
}

export function channelsOf(audio: AudioBuffer): Float32Array<ArrayBuffer>[] {
  return Array.from({ length: audio.numberOfChannels }, (_, channel) => audio.getChannelData(channel));
}
