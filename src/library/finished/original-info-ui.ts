/*
 * Fills the line on a finished video's card that tells the views and length of its originals. An
 * observer on the list queues a line once it comes within 100 pixels of the viewport, and up to
 * two workers empty that queue. A line is painted first from the values at hand, then again after
 * each lookup that brings a number. The signal stops the observing and keeps late answers off the
 * page.
 */
import { readYouTubeMetadata } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import { loadCatalog, storedVideo } from '../../catalog/catalog-store';
import type { BatchSession } from '../../model/batch-job';
import { isExampleId } from '../../model/catalog-video';
import type { SavedVideo } from '../../model/export-media';
import { html, setMarkup } from '../../shared/html';
import type { RoomHost } from '../../shared/room';
import { savedSource, sources } from '../core/sources';
import { createOriginalInfoLoader, type OriginalInfo, originalInfoText } from './original-info';
import type { CompletedOriginalEntry } from './originals-data';
import { findOriginals } from './work-behind';

// The line of a card that tells the views and the length of its originals.

const LINES_AT_ONCE = 2;

/**
 * Made once for the module, so every mount of the list shares the kept answers, the lookups under
 * way and the pause after a failed one.
 */
const loadOriginalInfo = createOriginalInfoLoader({
  // A throw in here doesn't reach the card: the loader catches it, answers what it knew before and
  // waits five minutes before it asks for that id again.
  async read(videoId) {
    if (isNative()) return readYouTubeMetadata(videoId);
    await loadCatalog();
    const video = storedVideo(videoId);
    if (!video) throw new Error('원본 정보 없음');
    return { videoId, views: video.views, duration: video.duration };
  },
});

/** Fills the lines of the cards as they come near the screen, until the signal aborts. */
export function mountSavedOriginalInfo(
  host: RoomHost,
  list: HTMLElement,
  { videos, batches }: { videos: readonly SavedVideo[]; batches: Promise<BatchSession[]> },
  signal: AbortSignal,
): void {
  // Started once for all lines. A catalog that can't be loaded only leaves values out, whereas a
  // rejection of `sources.ready` fails every line.
  const localValues = Promise.all([loadCatalog().catch(() => undefined), sources.ready]);
  observeOriginalInfo(list, signal, async line => {
    const video = videos.find(({ id }) => String(id) === line.dataset.savedOriginalInfo);
    if (!video) return;
    const originals = await findOriginals(host, video, await batches);
    await localValues;
    const isGone = () => signal.aborted || !line.isConnected;
    // Stays index for index with `originals`; an original without a known value holds an empty
    // object, so that its place is kept.
    const values = originals.map(
      ({ youtubeId: id }): Partial<OriginalInfo> => (id && (storedVideo(id) ?? savedSource(host, id))) || {},
    );
    const paint = () => isGone() || paintLine(line, originals, values);
    paint();
    for (const [index, { youtubeId }] of originals.entries()) {
      // Checked anew for each original, as the list may have gone during the lookup before it.
      if (isGone() || !youtubeId || isExampleId(youtubeId)) continue;
      const info = await loadOriginalInfo(youtubeId);
      // An answer without any number must not replace local values that may have one.
      if (!info || (info.views === null && info.duration === null)) continue;
      values[index] = info;
      paint();
    }
  });
}

function paintLine(line: HTMLElement, originals: CompletedOriginalEntry[], values: Partial<OriginalInfo>[]): void {
  const texts = originals.map(({ duration, youtubeId }, index) => {
    const text = originalInfoText(values[index], duration, { local: !youtubeId });
    return originals.length > 1 ? `${index + 1}. ${text}` : text;
  });
  // With several originals the title names the oldest check, so no number is older than it says. A
  // missing or zero time is left out.
  const times = values.flatMap(({ checkedAt }) => checkedAt || []);
  const checked = times.length > 0 && `공개 수치 확인: ${new Date(Math.min(...times)).toLocaleString('ko-KR')}`;
  setMarkup(line, html`<span ${checked && html`title="${checked}"`}>${texts.join('\n') || '원본 정보 없음'}</span>`);
}

function observeOriginalInfo(root: HTMLElement, signal: AbortSignal, fill: (line: HTMLElement) => Promise<void>): void {
  const waiting: HTMLElement[] = [];
  let filling = 0;

  async function fillWaiting(): Promise<void> {
    filling += 1;
    // Lines still waiting when the signal aborts stay unfilled.
    for (let line = waiting.shift(); line && !signal.aborted; line = waiting.shift()) {
      try {
        await fill(line);
      } catch {
        // A failure ends with its line; the worker goes on to the next one.
        if (!signal.aborted) line.textContent = '원본 정보 미확인';
      }
    }
    filling -= 1;
  }

  const observer = new IntersectionObserver(
    entries => {
      for (const { target, isIntersecting } of entries) {
        if (!isIntersecting || !(target instanceof HTMLElement)) continue;
        observer.unobserve(target);
        waiting.push(target);
        // A worker takes its first line before its first await, so the count is right for the next
        // entry. Of five lines that appear together, two start workers and three wait for
        // whichever is done first.
        if (filling < LINES_AT_ONCE) void fillWaiting();
      }
    },
    { rootMargin: '100px' },
  );
  for (const line of root.querySelectorAll('[data-saved-original-info]')) observer.observe(line);
  signal.addEventListener('abort', () => observer.disconnect());
}
