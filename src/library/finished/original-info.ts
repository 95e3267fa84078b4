import { isVideoId } from '../../model/video-site';
import { twoDigits } from '../../shared/durations';
import { readSetting, writeSetting } from '../../shared/settings';
import { isRecord } from '../../shared/text';

// The public view count and length of originals, looked up at most once a day and kept for the time without a network.

export interface OriginalInfo {
  videoId: string;
  views: number | null;
  /** The length in seconds. */
  duration: number | null;
  checkedAt: number;
}

export const ORIGINAL_INFO_KEY = 'kovimbra-original-info-v1';

const FRESH_MS = 86_400_000;
const BACK_OFF_MS = 300_000;
const MAX_KEPT = 200;

const amount = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : null);

function storedInfo(): OriginalInfo[] {
  const stored = readSetting(ORIGINAL_INFO_KEY);
  return Object.entries(isRecord(stored) ? stored : {}).flatMap(([videoId, info]) =>
    isVideoId(videoId) && isRecord(info) && info.videoId === videoId
      ? { videoId, views: amount(info.views), duration: amount(info.duration), checkedAt: amount(info.checkedAt) ?? 0 }
      : [],
  );
}

interface InfoLoaderOptions {
  read(videoId: string): Promise<{ videoId: string; views?: unknown; duration?: unknown }>;
  now?(): number;
}

/** Makes a loader that never fails for a video id: a lookup that fails answers what was known before, or nothing. */
export function createOriginalInfoLoader({ read, now = Date.now }: InfoLoaderOptions) {
  let kept = storedInfo();
  const underWay = new Map<string, Promise<OriginalInfo | undefined>>();
  const failedAt = new Map<string, number>();

  async function lookUp(videoId: string): Promise<OriginalInfo> {
    const reply = await read(videoId);
    if (reply.videoId !== videoId) throw new Error('다른 원본의 정보입니다.');
    const info = { videoId, views: amount(reply.views), duration: amount(reply.duration), checkedAt: now() };
    kept = [info, ...kept.filter(other => other.videoId !== videoId)]
      .sort((a, b) => b.checkedAt - a.checkedAt)
      .slice(0, MAX_KEPT);
    writeSetting(ORIGINAL_INFO_KEY, Object.fromEntries(kept.map(entry => [entry.videoId, entry])));
    return info;
  }

  return async function loadOriginalInfo(videoId: string): Promise<OriginalInfo | undefined> {
    if (!isVideoId(videoId)) throw new Error('원본 영상 ID를 확인해주세요.');
    const known = kept.find(info => info.videoId === videoId);
    const isWithin = (span: number, time: number | undefined) => time !== undefined && now() - time < span;
    if (isWithin(FRESH_MS, known?.checkedAt) || isWithin(BACK_OFF_MS, failedAt.get(videoId))) return known;
    const lookup =
      underWay.get(videoId) ??
      lookUp(videoId)
        .catch(() => {
          failedAt.set(videoId, now());
          return known;
        })
        .finally(() => underWay.delete(videoId));
    underWay.set(videoId, lookup);
    return lookup;
  };
}

/** The views and the length of an original in words. A `local` one is no video of the site, and so has no views. */
export function originalInfoText(
  info: Partial<Pick<OriginalInfo, 'views' | 'duration'>> = {},
  fallbackDuration = 0,
  { local = false } = {},
): string {
  const views = amount(info.views);
  const seconds = Math.floor(amount(info.duration) || amount(fallbackDuration) || 0);
  const length = seconds ? `${Math.floor(seconds / 60)}분 ${twoDigits(seconds % 60)}초` : '길이 미확인';
  const count = views === null ? '미확인' : `${Math.floor(views).toLocaleString('ko-KR')}회`;
  return `조회수 ${local ? '해당 없음' : count} · 원본 ${length}`;
}
