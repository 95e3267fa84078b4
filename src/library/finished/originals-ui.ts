/*
 * Shows the originals behind a finished video in a sheet and runs the buttons beside each of them.
 * Opening the sheet finds the entries, draws them and remembers them under the list's element. A
 * button carries just an action and an index, which lead back to the remembered entry. After an
 * action the list is drawn again if its sheet is still open, so that labels follow what has
 * changed.
 */
import { openVideoViewer } from '../../dialogs/video-viewer';
import type { CatalogVideo } from '../../model/catalog-video';
import type { SavedVideo } from '../../model/export-media';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { patchMarkup } from '../../shared/patch';
import { type RoomHost, type SheetOptions, tellFailure, whileBusy } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { isInOpenSheet, watchOnSite } from '../core/parts-ui';
import { openSavedSources } from '../core/saved-view';
import { ensureSourceBookmark } from '../core/source-store';
import { savedSource, sources, usableSources, withSources } from '../core/sources';
import type { CompletedOriginalEntry } from './originals-data';
import { findOriginals, listBatches, readOriginalFile } from './work-behind';

// The sheet that lists the originals of a finished video.

export const ORIGINALS_NOT_OPENED = '원본 정보를 열지 못했어요.';

/** The originals that each list shows. They end with their sheet. */
const inspected = new WeakMap<Element, CompletedOriginalEntry[]>();

export async function showCompletedOriginal(host: RoomHost, video: SavedVideo, options?: SheetOptions): Promise<void> {
  const entries = await whileHere(listBatches(host).then(batches => findOriginals(host, video, batches)));
  // Coming back runs the whole function again, so the jobs and originals are looked up afresh.
  // `extra` is spread last and can override `fromBack`.
  const reopen = (extra?: SheetOptions) =>
    tellFailure({ toast: host.toast, failure: ORIGINALS_NOT_OPENED }, () =>
      showCompletedOriginal(host, video, { fromBack: true, ...extra }),
    );
  const content = html`<div id="completed-originals" class="stack library-stack">${originalsMarkup(host, entries)}</div>`;
  const list = host.sheet('원본 영상 확인', content, { ...options, reopen }).querySelector('#completed-originals');
  // Must be the same array that was drawn, since the buttons' indexes point into it.
  if (list) inspected.set(list, entries);
}

function originalsMarkup(host: RoomHost, entries: CompletedOriginalEntry[]): Markup {
  if (!entries.length) {
    return html`
      <p class="lead">이 파일과 연결된 원본 기록을 찾지 못했어요. 이전 버전에서 만든 파일이거나 원본 작업을 지운 경우일 수 있습니다.</p>
      <button type="button" class="button" data-action="close-sheet">닫기</button>`;
  }
  return html`
    <p class="lead">이 완성 영상에 연결된 전체 원본입니다. 재생해도 편집 내용은 바뀌지 않아요.</p>
    ${entries.map((entry, index) => originalSection(host, entry, index))}`;
}

/**
 * Each original can be played from its kept file; the other buttons need a video id and are left
 * out without one.
 */
function originalSection(host: RoomHost, { title, youtubeId: id }: CompletedOriginalEntry, index: number): Markup {
  const button = (action: string, label: string) =>
    html`<button type="button" class="button small" data-original-inspect="${action}" data-original-index="${index}">${label}</button>`;
  // Asks the neighbour only if it is loaded already, as drawing can't wait for it. Until then the
  // button offers to follow, even for a channel that is followed.
  const isFollowed = id && host.neighbours.ifLoaded('discovery')?.findFollowedChannelForRecord({ id });
  return html`
    <section class="inset stack">
      <h3 class="library-title">${title}</h3>
      ${id && html`<p class="hint">유튜브 ID: ${id}</p>`}
      ${button('play', '폰에 보관된 원본 전체 재생')}
      ${
        id &&
        html`
          <div class="button-line">
            ${button('youtube', '유튜브 원본 보기')}
            ${button('bookmark', sources.display.saved.has(id) ? '저장한 영상에서 보기' : '저장한 영상에 링크 보관')}
          </div>
          <div class="button-line">
            ${button('follow-channel', isFollowed ? '✓ 관심채널 등록됨 · 보기' : '⭐ 관심채널 등록')}
            ${button('similar-channels', '유사 채널 검색')}
          </div>`
      }
    </section>`;
}

export async function inspectOriginalAction(host: RoomHost, action: string, button: HTMLElement): Promise<void> {
  const list = button.closest('#completed-originals');
  const entries = (list && inspected.get(list)) ?? [];
  // A missing or odd index gives no entry, and the click then does nothing.
  const entry = entries[Number(button.dataset.originalIndex)];
  if (!list || !entry) return;
  const { youtubeId: id, title } = entry;
  // An error thrown inside brings its own sentence; the one given here serves for a failure that
  // has none.
  await whileBusy(button, { toast: host.toast, failure: '원본을 열지 못했어요.' }, async () => {
    // Playing comes first because it is the one action that works without a video id. An action
    // that the table doesn't know is passed over. A video that isn't among the saved sources goes
    // on with just its id and title.
    if (action === 'play') await playOriginal(host, entry, list);
    else if (id) await siteActions[action]?.(host, savedSource(host, id) ?? { id, title }, list);
  });
  // The entries are the same as before, so the indexes stay valid; what can change is the label
  // for a bookmark or a followed channel.
  if (isInOpenSheet(list)) patchMarkup(list, originalsMarkup(host, entries));
}

/**
 * Reading the file takes time, so the sheet is checked afterwards: if it was closed meanwhile, no
 * viewer opens and no failure is told. A missing file and one of zero bytes both count as not
 * found.
 */
async function playOriginal(host: RoomHost, entry: CompletedOriginalEntry, list: Element): Promise<void> {
  const source = await readOriginalFile(host, entry);
  if (!isInOpenSheet(list)) return;
  if (!source?.size) throw new Error('폰에 보관된 원본을 찾지 못했어요. 유튜브 원본 링크를 확인해주세요.');
  openVideoViewer({ source, title: `원본 · ${entry.title}`, icon, toast: host.toast });
}

/** What can be done with an original that is a video of the site. */
const siteActions: Record<string, (host: RoomHost, video: CatalogVideo, list: Element) => Promise<unknown>> = {
  youtube: (host, { id }) => watchOnSite(host, id),
  'follow-channel': async ({ neighbours }, video) =>
    (await neighbours.load('discovery')).followChannelFromVideoRecord(video, { allowNavigateIfFollowed: true }),
  'similar-channels': async ({ neighbours }, video) =>
    (await neighbours.load('discovery')).openSimilarChannelsSheet([video]),
  // The order matters: the storage is checked before the bookmark is written, and the saved links
  // open after it, so that they can show it. Closing the sheet meanwhile skips the move and the
  // toast, but the bookmark stays.
  async bookmark(host, { id, title }, list) {
    await usableSources('링크 저장 공간을 확인해주세요.');
    await withSources(() => ensureSourceBookmark({ id, title }), '원본을 열지 못했어요.');
    if (!isInOpenSheet(list)) return;
    await openSavedSources(host);
    host.toast('원본 링크를 저장한 영상에서 확인하세요.');
  },
};
