import { type CatalogVideo, isExampleId } from '../../model/catalog-video';
import { videoLicenseInfo } from '../../model/video-license';
import { isVideoId } from '../../model/video-site';
import { html, type Markup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { find, searchResult } from './find-state';

// The block of a video's public figures, and how it is filled as its card comes into view.

const NOT_GIVEN = '미제공';

function countText(count: unknown, unit: string): string {
  const isCount = typeof count === 'number' && Number.isFinite(count) && count >= 0;
  return isCount ? Math.floor(count).toLocaleString('ko-KR') + unit : NOT_GIVEN;
}

function dateMarkup(publishedAt: string | undefined): Markup | string {
  const date = new Date(publishedAt || Number.NaN);
  if (Number.isNaN(date.getTime())) return NOT_GIVEN;
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return html`<time datetime="${publishedAt}">${parts.map(part => String(part).padStart(2, '0')).join('-')}</time>`;
}

function noteOf({ id, metadataCheckedAt, metadataLookupStatus }: CatalogVideo): string {
  if (isExampleId(id)) return '예시 자료 · 실제 영상이 아니에요.';
  if (metadataCheckedAt) return `공개 수치 · ${new Date(metadataCheckedAt).toLocaleDateString('ko-KR')} 확인`;
  return metadataLookupStatus === 'unavailable'
    ? '정보를 확인하지 못했어요. 확인되지 않은 값은 미제공으로 표시합니다.'
    : '추가 정보를 확인하고 있어요. 비공개 정보는 미제공으로 표시합니다.';
}

export function videoMetadataMarkup(video: CatalogVideo, { compact = false } = {}): Markup {
  const { type, label, compactLabel, hint, legacy } = videoLicenseInfo(video);
  const license = compact
    ? html`<span role="img" aria-label="${label}${legacy && ' · 수집된 표기'}">${compactLabel}</span>`
    : html`${label}<small>${hint}${legacy && ' · 수집된 표기, 현재 상태는 원본에서 확인'}</small>`;
  return html`
    <dl class="video-metadata ${compact && 'compact'}">
      <div><dt>조회수</dt><dd>${countText(video.views, '회')}</dd></div>
      <div><dt>구독자</dt><dd>${countText(video.subscribers, '명')}</dd></div>
      <div class="video-metadata-date"><dt>올린 날짜</dt><dd>${dateMarkup(video.publishedAt)}</dd></div>
      <div class="video-license" data-license="${type}"><dt>라이선스</dt><dd>${license}</dd></div>
    </dl>
    <p class="video-metadata-note">${noteOf(video)}</p>`;
}

/** A revision above this is a time, which the phone gave. It can't be compared with the server's counter. */
const LAST_SERVER_REVISION = 1e12;

/** Merges newer records into the search results, and repaints the blocks of those alone. */
export function applyVideoMetadata(videos: readonly CatalogVideo[]): void {
  const { results } = find;
  if (!results) return;
  const updates = new Map(videos.map(video => [video.id, video]));
  results.items = results.items.map(shown => {
    const update = updates.get(shown.id);
    const { revision = 0 } = shown;
    const isNewer = update && (revision > LAST_SERVER_REVISION || (update.revision ?? 0) >= revision);
    return isNewer && update !== shown ? { ...shown, ...update } : shown;
  });
  for (const block of document.querySelectorAll<HTMLElement>('[data-video-metadata]')) {
    const { videoMetadata: id = '' } = block.dataset;
    const video = updates.has(id) && searchResult(id);
    if (video) patchMarkup(block, videoMetadataMarkup(video, { compact: true }));
  }
}

interface MetadataObserverOptions {
  load(videoId: string): Promise<{ item?: CatalogVideo }>;
  apply(video: CatalogVideo): void;
  /** The videos that have been asked for, also by earlier observers. */
  attempted?: Set<string>;
}

const LOADS_AT_ONCE = 2;

/**
 * Loads the figures of the cards that are under the root now, as each comes near the screen, and each video once.
 * The answer stops it, and gives back to `attempted` what was left unfinished.
 */
export function observeVideoMetadata(
  root: ParentNode | null,
  { load, apply, attempted = new Set() }: MetadataObserverOptions,
): () => void {
  if (!root || typeof IntersectionObserver === 'undefined') return () => {};
  const waiting: string[] = [];
  const loading = new Set<string>();
  let isStopped = false;

  async function loadOne(id: string): Promise<void> {
    try {
      const { item } = await load(id);
      if (item && !isStopped) apply(item);
    } catch {
      // The card keeps what it showed.
    }
    loading.delete(id);
    drain();
  }

  function drain(): void {
    for (const id of waiting.splice(0, LOADS_AT_ONCE - loading.size)) {
      loading.add(id);
      queueMicrotask(() => loadOne(id));
    }
  }

  const observer = new IntersectionObserver(
    entries => {
      for (const { target } of entries.filter(entry => entry.isIntersecting && !isStopped)) {
        observer.unobserve(target);
        const id = target.getAttribute('data-catalog-metadata');
        if (!isVideoId(id) || attempted.has(id)) continue;
        attempted.add(id);
        waiting.push(id);
      }
      drain();
    },
    { rootMargin: '120px' },
  );
  for (const card of root.querySelectorAll('[data-catalog-metadata]')) observer.observe(card);

  return () => {
    if (isStopped) return;
    isStopped = true;
    observer.disconnect();
    for (const id of [...waiting.splice(0), ...loading]) attempted.delete(id);
  };
}
