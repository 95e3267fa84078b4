import { followAbort, throwIfAborted } from '../shared/abort';
import { bytesOf } from '../shared/base64';
import { CodedError } from '../shared/coded-error';
import { MAX_SOURCE_BYTES } from './media-limits';
import { blobToBase64 } from './native-files';
import { type AudioChunksPlugin, isNative, pluginNames, registerNativePlugin } from './plugins';

// The sound of long sources, decoded by the phone: the page never holds more of it than it asks for.

const chunks = registerNativePlugin<AudioChunksPlugin>(pluginNames.audioChunks);

const SAMPLE_RATE = 16_000;
/** Seconds of sound to ask for at once: more would burden the way between phone and page. */
export const READ_SECONDS = 25;

/** The size of the pieces in which a source goes to the phone: no burden as text, and at most 1024 to a source. */
const PIECE_BYTES = 2 * 1024 ** 2;
const STOPPED = '음성 분석을 중지했어요.';

/**
 * Reads the sound of a source that the phone holds. Times are seconds of the source. After `close`, or once its signal
 * aborts, every call fails with an `AbortError`.
 */
export interface NativeAudioReader {
  /** The largest magnitude in each of `bins` (360) equal slices. */
  peaks(start: number, end: number, bins?: number): Promise<Float32Array<ArrayBuffer>>;
  /** Mono samples at 16 kHz. */
  read(start: number, end: number): Promise<Float32Array<ArrayBuffer>>;
  /** The phone forgets the source. */
  close(): Promise<void>;
}

interface NativeAudioOptions {
  /** Aborting it closes the reader, also after that has been opened. */
  signal?: AbortSignal;
  /** Is told how much of the file has reached the phone, as a `fraction` from 0 to 1. */
  onProgress?(progress: { stage: 'decode'; fraction: number; message: string }): void;
}

/** Hands a file to the phone, piece by piece, and answers when all of it has arrived. Phone only. */
export async function openNativeAudio(
  file: Blob,
  { signal, onProgress }: NativeAudioOptions = {},
): Promise<NativeAudioReader> {
  if (!isNative()) throw new CodedError('긴 원본 음성 분석은 Android 앱에서 사용할 수 있어요.', 'phone');
  if (!file.size || file.size > MAX_SOURCE_BYTES) throw new CodedError('2GB 이하 원본을 선택해주세요.', 'limit');
  throwIfAborted(signal, STOPPED);

  const requestId = crypto.randomUUID();
  const job = followAbort(signal);
  let closing: Promise<void> | undefined;
  const close = () => {
    job.abort();
    closing ??= chunks.close({ requestId }).catch(() => {});
    return closing;
  };
  const check = () => throwIfAborted(job.signal, STOPPED);
  /** Calls the phone. A call that ends after the reader was closed is a stop, whatever the phone says. */
  const ask = async <Answer>(call: () => Promise<Answer>): Promise<Answer> => {
    check();
    try {
      return await call();
    } finally {
      check();
    }
  };

  try {
    await ask(() => chunks.create({ requestId, size: file.size }));
    job.signal.addEventListener('abort', close);
    for (let offset = 0; offset < file.size; offset += PIECE_BYTES) {
      const data = await ask(() => blobToBase64(file.slice(offset, offset + PIECE_BYTES)));
      await ask(() => chunks.append({ requestId, offset, data }));
      const fraction = Math.min(1, (offset + PIECE_BYTES) / file.size);
      const message = `폰 안에서 분할 분석을 준비하는 중 · ${Math.round(fraction * 100)}%`;
      onProgress?.({ stage: 'decode', fraction, message });
    }
  } catch (error) {
    await close();
    throw error;
  }

  return {
    async peaks(start, end, bins = 360) {
      const { peaks } = await ask(() => chunks.peaks({ requestId, start, end, bins }));
      return new Float32Array(bytesOf(peaks).buffer);
    },
    async read(start, end) {
      const { sampleRate, pcm } = await ask(() => chunks.read({ requestId, start, end }));
      if (sampleRate !== SAMPLE_RATE) throw new Error('폰의 음성 샘플 형식을 확인하지 못했어요.');
      return new Float32Array(new Int16Array(bytesOf(pcm).buffer)).map(sample => sample / 32768);
    },
    close,
  };
}
