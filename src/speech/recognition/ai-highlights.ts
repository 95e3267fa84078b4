import { MAX_SOURCE_BYTES, MAX_SOURCE_SECONDS } from '../../bridge/media-limits';
import { type NativeAudioReader, openNativeAudio } from '../../bridge/native-audio';
import { isNative } from '../../bridge/plugins';
import type { TimeSpan } from '../../model/ranges';
import type { SourceLanguage, TranscriptSegment } from '../../model/transcript';
import { abortError, throwIfAborted } from '../../shared/abort';
import { CodedError } from '../../shared/coded-error';
import { messageOf } from '../../shared/text';
import { decodeAudio, MAX_PAGE_BYTES, MAX_PAGE_SECONDS, SPEECH_RATE, speechSamples } from '../sound/source-audio';
import {
  type AudioAnswer,
  type HighlightProgress,
  NOTHING_SAID,
  type PickedHighlights,
  type Transcription,
  type WorkerReport,
  type WorkerRequest,
} from './worker-protocol';

// The one entry to speech recognition on the device. Load it when it is first used.

export type { Transcription } from './worker-protocol';

export interface HighlightOptions {
  /** The length of the whole source in seconds. */
  duration: number;
  /** The part of the source to listen to; all of it when absent. */
  range?: TimeSpan;
  /** How many clips are wanted; not read with `transcriptOnly`. */
  count?: number;
  /** The wanted length of a clip in seconds; not read with `transcriptOnly`. */
  length?: number;
  /** The spoken language, Korean when absent. With "auto" the recogniser finds it out. */
  language?: SourceLanguage | 'auto';
  /** The part of the transcript that is known already. */
  transcript?: TranscriptSegment[];
  /**
   * Whether `transcript` is complete. When absent, one that isn't empty counts as complete, so a run that resumes says
   * false.
   */
  transcriptComplete?: boolean;
  /** The run ends after recognition; otherwise clips are picked by meaning. */
  transcriptOnly?: boolean;
  /** Where recognition goes on: the `processedUntil` of an interrupted run. */
  resumeAt?: number;
  signal?: AbortSignal;
  onProgress?(progress: HighlightProgress): void;
  /** Gets all segments so far after every window. Complete and empty: nothing was said. */
  onTranscript?(segments: TranscriptSegment[], complete: boolean, processedUntil: number): void;
}

const STOPPED = 'AI 분석을 중지했어요.';

/**
 * Recognises the speech of a source. Fails with a finished sentence; the windows before the failure have reached
 * `onTranscript`.
 */
export function findAiHighlights(
  source: Blob,
  options: HighlightOptions & { transcriptOnly: true },
): Promise<Transcription>;
export function findAiHighlights(source: Blob, options: HighlightOptions): Promise<Transcription | PickedHighlights>;
export async function findAiHighlights(
  source: Blob,
  options: HighlightOptions,
): Promise<Transcription | PickedHighlights> {
  const { duration, range, transcript = [], signal, onProgress } = options;
  const { transcriptComplete = transcript.length > 0, transcriptOnly = false } = options;
  throwIfAborted(signal, STOPPED);
  if (duration > MAX_SOURCE_SECONDS) throw new CodedError('원본은 6시간 이하로 선택해주세요.', 'limit');
  if (transcriptComplete && transcriptOnly) {
    if (!transcript.length) throw new Error('저장된 자막이 없어요. 음성을 다시 읽어주세요.');
    onProgress?.({ stage: 'transcript-ready', message: '저장된 자막을 사용합니다.' });
    return { segments: structuredClone(transcript), engine: 'whisper-tiny-word-fp32-q8-v2' };
  }

  let audio = new Float32Array();
  let reader: NativeAudioReader | undefined;
  if (!transcriptComplete) {
    if (source.size > MAX_SOURCE_BYTES) throw new CodedError('2GB 이하 원본을 선택해주세요.', 'limit');
    if (isNative()) reader = await openNativeAudio(source, { signal, onProgress });
    else audio = await readInPage(source, options);
  }
  const request: WorkerRequest = {
    audio,
    chunked: reader !== undefined,
    rangeEnd: range?.end ?? duration,
    duration,
    count: options.count,
    length: options.length,
    language: options.language ?? 'korean',
    transcript,
    transcriptComplete,
    transcriptOnly,
    offset: range?.start ?? 0,
    resumeAt: options.resumeAt ?? 0,
  };
  try {
    return await runWorker(request, reader, options);
  } finally {
    await reader?.close();
  }
}

/** The sound of the range, decoded by the browser. */
async function readInPage(
  source: Blob,
  { duration, range, signal, onProgress }: HighlightOptions,
): Promise<Float32Array<ArrayBuffer>> {
  const excess = duration > MAX_PAGE_SECONDS ? '10분을' : source.size > MAX_PAGE_BYTES ? '100MB를' : undefined;
  if (excess) throw new CodedError(`${excess} 넘는 원본의 분할 분석은 Android 앱에서 실행해주세요.`, 'phone');
  onProgress?.({ stage: 'decode', message: '기기에서 음성을 읽는 중…' });
  const sound = await decodeAudio(source).catch(async error => {
    if (!(error instanceof DOMException && error.name === 'EncodingError')) throw error;
    throw await whyUnreadable(source, error);
  });
  throwIfAborted(signal, STOPPED);
  if (sound.duration > MAX_PAGE_SECONDS) {
    throw new CodedError('10분을 넘는 원본은 Android 앱에서 분석해주세요.', 'phone');
  }
  const samples = await speechSamples(sound);
  throwIfAborted(signal, STOPPED);
  return range ? samples.slice(Math.floor(range.start * SPEECH_RATE), Math.ceil(range.end * SPEECH_RATE)) : samples;
}

/** No other format gives a film a sound that it never had. */
async function whyUnreadable(source: Blob, cause: unknown): Promise<CodedError> {
  const { findSoundTrack } = await import('../../bridge/sound-track');
  const track = await findSoundTrack(source).catch(() => 'unreadable');
  return track === 'none'
    ? new CodedError(NOTHING_SAID, 'speech', { cause })
    : new CodedError('이 원본의 음성을 읽을 수 없어요. AAC 음성이 있는 MP4 파일로 시도해주세요.', 'unreadable', {
        cause,
      });
}

/** Runs a request in a worker that ends with the run, however that ends: nothing else stops a recogniser at work. */
async function runWorker(
  request: WorkerRequest,
  reader: NativeAudioReader | undefined,
  { signal, onProgress, onTranscript }: HighlightOptions,
): Promise<Transcription | PickedHighlights> {
  throwIfAborted(signal, STOPPED);
  const worker = new Worker(new URL('./ai-worker.ts', import.meta.url), { type: 'module' });
  // A message that came just before the end still waits to be heard; by then nobody may care.
  const run = new AbortController();
  const listen = { signal: run.signal };

  const answer = async (start: number, end: number) => {
    const reply = await readWindow(reader, start, end);
    if (run.signal.aborted) return;
    worker.postMessage(reply, reply.type === 'audio-chunk' ? [reply.audio.buffer] : []);
  };
  const result = new Promise<Transcription | PickedHighlights>((resolve, reject) => {
    const onReport = ({ data }: MessageEvent<WorkerReport>) => {
      if (data.type === 'audio-request') void answer(data.start, data.end);
      else if (data.type === 'progress') onProgress?.(data);
      else if (data.type === 'transcript') onTranscript?.(data.segments, data.complete === true, data.processedUntil);
      else if (data.type === 'done') resolve(data);
      else reject(new CodedError(data.message, data.code));
    };
    const fail = () => reject(new Error('폰의 AI 실행 환경을 열지 못했어요. 앱을 다시 열고 시도해주세요.'));
    const stop = () => {
      end();
      reject(abortError(STOPPED));
    };
    worker.addEventListener('message', onReport, listen);
    worker.addEventListener('error', fail, listen);
    signal?.addEventListener('abort', stop, listen);
  });
  const end = () => {
    run.abort();
    worker.terminate();
  };

  try {
    worker.postMessage(request, [request.audio.buffer]);
    return await result;
  } finally {
    end();
  }
}

async function readWindow(reader: NativeAudioReader | undefined, start: number, end: number): Promise<AudioAnswer> {
  try {
    if (!reader) throw new Error('폰의 음성 읽기 작업이 없어요.');
    return { type: 'audio-chunk', audio: await reader.read(start, end) };
  } catch (error) {
    return { type: 'audio-error', message: messageOf(error, '폰에서 AI 분석을 완료하지 못했어요.') };
  }
}
