import { Capacitor } from '@capacitor/core';
import type { TimeSpan } from '../model/ranges';
import { isVideoId } from '../model/video-site';
import { pause, raceAbort, throwIfAborted } from '../shared/abort';
import { MAX_SOURCE_BYTES } from './media-limits';
import {
  isNative,
  type JobId,
  type MetadataQuery,
  type OriginalStatus,
  pluginNames,
  registerNativePlugin,
  type VideoCaptions,
  type VideoMetadata,
  type YouTubeOriginalPlugin,
} from './plugins';

const originals = registerNativePlugin<YouTubeOriginalPlugin>(pluginNames.originals);

const POLL_MS = 700;
const STOPPED = '가져오기를 취소했어요.';
const CAPTIONS_STOPPED = '자막 가져오기를 취소했어요.';

/** A video of the video site as a file on this device. */
export interface ImportedOriginal {
  videoId: string;
  title: string;
  /** The width of the picture in pixels; 0 when unknown. */
  width: number;
  height: number;
  blob: Blob;
  /** The second of the original at which the file begins; absent when the file holds all of it. */
  rangeStart?: number;
  rangeEnd?: number;
}

interface ImportOptions {
  signal?: AbortSignal;
  /** Hears every status of the download. */
  onProgress?: (status: OriginalStatus) => void;
  /** The second at which the wanted range begins. Without a later `endSec` the whole video is fetched. */
  startSec?: number;
  endSec?: number;
}

/** Downloads an original of the video site. Phone only. */
export async function importYouTubeOriginal(videoId: string, options: ImportOptions = {}): Promise<ImportedOriginal> {
  if (!isNative()) throw new Error('선택 영상의 원본 가져오기는 Android 앱에서 사용할 수 있어요.');
  if (!isVideoId(videoId)) throw new Error('선택한 영상 ID를 확인해주세요.');
  const { signal, startSec, endSec } = options;
  throwIfAborted(signal, STOPPED);

  const job = { requestId: crypto.randomUUID() };
  const range = rangeOf(startSec, endSec);
  try {
    await originals.start({ ...job, videoId, ...(range && { startSec: range.start, endSec: range.end }) });
    const { status, blob } = await download(job, videoId, options);
    const covered = rangeOf(status.rangeStart, status.rangeEnd) ?? range;
    return {
      videoId,
      title: status.title ?? '',
      width: Number(status.width) || 0,
      height: Number(status.height) || 0,
      blob,
      ...(covered && { rangeStart: covered.start, rangeEnd: covered.end }),
    };
  } catch (error) {
    // Once the user has stopped, whatever broke is a consequence.
    throwIfAborted(signal, STOPPED);
    throw error;
  }
}

function rangeOf(start: unknown, end: unknown): TimeSpan | undefined {
  if (!Number.isFinite(start) || !Number.isFinite(end) || Number(end) <= Number(start)) return undefined;
  return { start: Number(start), end: Number(end) };
}

/** The file of a job that has started. However this ends, the phone is told to free what the job holds. */
async function download(job: JobId, videoId: string, options: ImportOptions) {
  const { signal } = options;
  let cancelling: Promise<void> | undefined;
  const cancel = () => {
    cancelling ??= originals.cancel(job).catch(() => undefined);
  };
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    const status = await finished(job, videoId, options);
    return { status, blob: await fetchOriginal(status.uri, signal) };
  } catch (error) {
    cancel();
    throw error;
  } finally {
    signal?.removeEventListener('abort', cancel);
    await cancelling;
    await originals.release(job).catch(() => undefined);
  }
}

async function finished(job: JobId, videoId: string, { signal, onProgress }: ImportOptions): Promise<OriginalStatus> {
  for (;;) {
    throwIfAborted(signal, STOPPED);
    const status = await originals.status(job);
    throwIfAborted(signal, STOPPED);
    if (status.videoId !== videoId) throw new Error('선택한 영상과 가져온 영상이 일치하지 않아요.');
    onProgress?.(status);
    if (status.state === 'done') return status;
    if (status.state === 'error' || status.state === 'cancelled') {
      throw new Error(status.message || '원본을 가져오지 못했어요.');
    }
    await pause(POLL_MS, signal, STOPPED);
  }
}

async function fetchOriginal(uri: string | undefined, signal: AbortSignal | undefined): Promise<Blob> {
  const file = await readFile(uri, signal).catch(() => undefined);
  throwIfAborted(signal, STOPPED);
  if (!file) throw new Error('폰에 가져온 원본을 열지 못했어요.');
  if (!file.size || file.size > MAX_SOURCE_BYTES) throw new Error('2GB 이하 원본인지 확인해주세요.');
  return file.slice(0, file.size, 'video/mp4');
}

async function readFile(uri: string | undefined, signal: AbortSignal | undefined): Promise<Blob | undefined> {
  if (!uri) return undefined;
  const response = await fetch(Capacitor.convertFileSrc(uri), { signal: signal ?? null });
  return response.ok ? response.blob() : undefined;
}

/** The captions of a video in one language. Phone only. */
export async function readYouTubeTranscript(
  videoId: string,
  language: string,
  { signal }: { signal?: AbortSignal } = {},
): Promise<VideoCaptions> {
  if (!isNative()) throw new Error('유튜브 자막 가져오기는 Android 앱에서 사용할 수 있어요.');
  throwIfAborted(signal, CAPTIONS_STOPPED);

  const job = { requestId: crypto.randomUUID() };
  const cancel = () => void originals.cancelCaptions(job).catch(() => undefined);
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    const reply = await raceAbort(signal, originals.captions({ ...job, videoId, language }), CAPTIONS_STOPPED);
    throwIfAborted(signal, CAPTIONS_STOPPED);
    if (reply?.videoId !== videoId || reply.language !== language || !Array.isArray(reply.segments)) {
      throw new Error('선택 영상의 자막을 확인하지 못했어요.');
    }
    return reply;
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}

/** What the video site says about a video. Phone only. */
export async function readYouTubeMetadata(videoId: string): Promise<VideoMetadata> {
  if (!isNative() || !isVideoId(videoId)) throw new Error('원본 영상 정보를 확인할 수 없어요.');
  const reply = await originals.metadata({ videoId });
  if (reply?.videoId !== videoId) throw new Error('다른 원본의 정보입니다.');
  return reply;
}

/** One page of videos of the video site that match a query. Phone only; callers check the items. */
export async function searchNativeYouTubeMetadata({
  query,
  country = 'KR',
  limit = 20,
  page = 0,
  userInitiated = false,
}: Partial<MetadataQuery> & { query: string }): Promise<{ items: unknown[]; hasNextPage: boolean }> {
  if (!isNative()) throw new Error('폰 메타데이터 검색은 Android 앱에서 사용할 수 있어요.');
  return originals.searchMetadata({
    query,
    country,
    limit,
    page: Math.max(0, Math.floor(Number(page) || 0)),
    userInitiated: Boolean(userInitiated),
  });
}
