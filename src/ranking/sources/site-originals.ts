import { importYouTubeOriginal } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import { youtubeVideoId } from '../../bridge/video-links';
import { isVideoId } from '../../model/video-site';
import { raceAbort, throwIfAborted } from '../../shared/abort';
import { clamp } from '../../timeline/times';
import { type Job, runJob } from '../core/lock';
import { activeRow, type Studio } from '../core/state';
import { rankingLoadSource } from '../store/ranking-store';
import { type AttachOptions, attach, isVideoFile } from './attach';

// Originals of the video site, which only the phone can fetch.

export const IMPORT_STOPPED = '가져오기를 취소했어요.';

export const siteSourceId = (videoId: string) => `youtube:${videoId}`;

export interface FetchProgress {
  message?: string;
  /** How far the download is, 0 to 100. */
  progress?: number;
}

export const percentOf = ({ progress }: FetchProgress): number => clamp(progress || 0, 0, 100);

interface SelectedOriginal {
  blob: Blob;
  title?: string;
  /** The file lay in the ranking store already. */
  reused?: true;
}

/** The original of exactly this video: the stored one, else a new download. */
async function rankingSelectedOriginal(
  videoId: string,
  { signal, onProgress }: { signal: AbortSignal; onProgress(status: FetchProgress): void },
): Promise<SelectedOriginal> {
  if (!isVideoId(videoId)) throw new Error('선택한 영상 ID를 확인해주세요.');
  const stored = await raceAbort(signal, rankingLoadSource(siteSourceId(videoId)), IMPORT_STOPPED);
  if (isVideoFile(stored)) {
    onProgress({ progress: 100, message: '폰에 보관한 같은 원본을 연결하는 중…' });
    return { blob: stored, reused: true };
  }
  const original = await importYouTubeOriginal(videoId, { signal, onProgress });
  throwIfAborted(signal, IMPORT_STOPPED);
  return original;
}

export interface SiteTarget extends Pick<AttachOptions, 'start' | 'endLimit'> {
  rowId: string;
  videoId: string;
  /** The name of an original that brings none. */
  title: string;
}

/** Fetches the original of a linked row, and attaches it. */
export async function connectSiteOriginal(
  studio: Studio,
  { videoId, title, ...target }: SiteTarget,
  job: Job,
  onProgress: (status: FetchProgress) => void,
): Promise<void> {
  const { signal } = job;
  const original = await rankingSelectedOriginal(videoId, { signal, onProgress });
  job.check(IMPORT_STOPPED);
  const name = original.title || title || '유튜브 원본';
  await attach(studio, original.blob, name, {
    ...target,
    key: siteSourceId(videoId),
    isStored: original.reused,
    signal,
  });
}

/** Brings in the video that the active row links to. */
export async function importLinkedOriginal(studio: Studio): Promise<void> {
  const row = activeRow(studio);
  const videoId = youtubeVideoId(row.youtubeUrl);
  if (!videoId) throw new Error('올바른 유튜브 영상 링크를 입력해주세요.');
  if (!isNative()) {
    throw new Error('유튜브 원본 가져오기는 Android 앱에서 사용할 수 있어요. 여기서는 원본 파일을 선택해주세요.');
  }
  const label = '선택한 원본을 폰으로 가져오는 중…';
  await runJob(studio, { label, cancelLabel: '가져오기 취소', importing: true }, job =>
    connectSiteOriginal(studio, { rowId: row.id, videoId, title: row.sourceName }, job, status => {
      const percent = percentOf(status);
      job.report(`${status.message || label} ${Math.round(percent)}%`, percent / 100);
    }),
  );
}
