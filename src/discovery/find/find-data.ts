import { SHORT_SECONDS } from '../../catalog/catalog-data';
import type { CatalogVideo } from '../../model/catalog-video';

// Which results the search tab shows, and what it says about them.

const LIVE_TITLE = /\b24\s*\/?\s*7\b|24\s*시간|\blive\b|라이브\s*방송|생방송|실시간|라디오|radio|stream|🔴/i;

/** The record says so, or it has no length and a title that sounds like it. */
export function isLiveStreamVideo({ isLive, liveStatus, duration, title = '' }: CatalogVideo): boolean {
  return Boolean(isLive) || liveStatus === 'is_live' || (!duration && LIVE_TITLE.test(title));
}

export function kindOf(video: CatalogVideo): string {
  if (isLiveStreamVideo(video)) return '🔴 실시간 방송 (가져오기 불가)';
  if (!video.duration) return '길이 미확인';
  return video.duration > SHORT_SECONDS ? '롱폼' : '쇼츠 후보';
}

interface HidingRules {
  /** The creator has asked to see everything. */
  showsAll: boolean;
  excludedIds: ReadonlySet<string>;
  isRisky(video: CatalogVideo): boolean;
}

export interface SiftedResults {
  shown: CatalogVideo[];
  /** The line that counts what is shown, what is hidden and why, and the whole catalog. */
  counts: string;
}

/** Each hidden video is counted once, under the first rule that hides it. */
export function siftResults(loaded: readonly CatalogVideo[], total: number, rules: HidingRules): SiftedResults {
  const reasons: [hides: (video: CatalogVideo) => boolean, say: (count: number) => string][] = [
    [({ id }) => rules.excludedIds.has(id), count => `직접 제외 ${count}개`],
    [isLiveStreamVideo, count => `실시간 방송 ${count}개 제외`],
    [rules.isRisky, count => `저작권 위험 ${count}개 숨김`],
  ];
  let shown = [...loaded];
  const notes: string[] = [];
  for (const [hides, say] of rules.showsAll ? [] : reasons) {
    const left = shown.filter(video => !hides(video));
    if (left.length < shown.length) notes.push(say(shown.length - left.length));
    shown = left;
  }
  if (total) notes.push(`누적 ${total}개`);
  return { shown, counts: [`표시 ${shown.length}개 / 불러온 결과 ${loaded.length}개`, ...notes].join(' · ') };
}
