import { writeClipboardText } from '../../bridge/native-platform';
import { openYouTube } from '../../bridge/sites';
import { watchLink, youtubeVideoId } from '../../bridge/video-links';
import { type CatalogVideo, refuseExample } from '../../model/catalog-video';
import type { SourceDisplayPolicy } from '../../model/sources';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { type ClickRow, onHook, type RoomHost, whileBusy } from '../../shared/room';
import type { DiscoveryHost } from './discovery-host';
import { find } from './find-state';

// What the cards of search results, feeds and similar channels have in common.

const NO_SOURCES: SourceDisplayPolicy = { saved: new Set(), hidden: new Set() };

/** The saved and the hidden videos; none until the library is there. */
export const sourceDisplay = ({ neighbours }: RoomHost): SourceDisplayPolicy =>
  neighbours.ifLoaded('library')?.sourceDisplay() ?? NO_SOURCES;

/** The library, once it has read its lists. */
export async function readyLibrary({ neighbours }: RoomHost) {
  const library = await neighbours.load('library');
  await library.sourceReady;
  return library;
}

const compactNumber = new Intl.NumberFormat('ko-KR', { notation: 'compact', maximumFractionDigits: 1 });

/** A count as "1.2만". */
export const compactCount = (count: number): string => compactNumber.format(count);

/** The attribute of a button that must wait. It keeps the focus, which a disabled one would lose. */
export const waitsIf = (isBusy: boolean) => isBusy && html`aria-disabled="true"`;

/** A video's picture as the button that opens it on the site. */
export function thumbnailButton({ id, thumbnail }: CatalogVideo, label: string, overlay: Markup): Markup {
  return html`
    <button type="button" class="card-picture landscape" data-feed-watch="${id}">
      <span class="unseen">${label}</span>${icon('play')}${thumbnail && html`<img src="${thumbnail}" alt="" loading="lazy" data-thumbnail>`}${overlay}
    </button>`;
}

export function linkButtons(videoId: string): Markup {
  return html`
    <button type="button" data-feed-watch="${videoId}">유튜브로 ↗</button>
    <button type="button" data-app-copy="${videoId}">링크 복사</button>`;
}

export async function toggleSaved(host: RoomHost, video: CatalogVideo, button: HTMLElement): Promise<void> {
  await (await host.neighbours.load('library')).toggleSavedSource(video, button);
}

export async function excludeVideo(host: RoomHost, video: CatalogVideo): Promise<void> {
  await (await host.neighbours.load('library')).excludeSource(video);
  host.render();
}

export async function pickSource(host: RoomHost, video: CatalogVideo): Promise<void> {
  const workflow = await host.neighbours.load('workflow');
  host.closeSheet();
  workflow.workflowPickSource(video);
}

/** Makes a video the source and, if its original is kept, opens the editor's recommendations, from which back leads here. */
export function launchRecommendFromRecord(
  host: DiscoveryHost,
  video: CatalogVideo,
  button: HTMLElement,
): Promise<void> {
  return whileBusy(button, { toast: host.toast, failure: '추천구간 화면을 준비하지 못했어요.' }, async () => {
    const workflow = await host.neighbours.load('workflow');
    const goBack = host.rememberView();
    host.closeSheet({ discardChain: true });
    workflow.workflowPickSource(video);
    if (!(await workflow.linkedWorkflowSource())) {
      return host.toast('영상을 선택했어요. 원본 영상을 연결하면 추천구간 3개를 미리볼 수 있어요.');
    }
    await workflow.openWorkflowEditor({
      recommendMode: true,
      initialTab: 'trim',
      onBackClose: goBack,
      onPanelClose: ({ navigatedAway }) => navigatedAway || goBack(),
    });
  });
}

/** Makes rows whose hook names a record. One that has gone meanwhile does nothing. */
export function rowsOn<Item>(lookUp: (value: string) => Item | undefined) {
  return (attribute: ClickRow['attribute'], run: (item: Item, button: HTMLElement) => unknown): ClickRow =>
    onHook(attribute, (value, button) => {
      const item = lookUp(value);
      return item && run(item, button);
    });
}

export function videoLinkRows({ toast }: RoomHost): ClickRow[] {
  const onVideoId = rowsOn(youtubeVideoId);
  return [
    onVideoId('data-feed-watch', id => {
      refuseExample(id);
      return openYouTube('video', find.settings.country, id);
    }),
    onVideoId('data-app-copy', async id => {
      refuseExample(id);
      await writeClipboardText(watchLink(id)).then(
        () => toast('영상 링크를 복사했어요.'),
        () => toast('링크를 복사하지 못했어요.'),
      );
    }),
  ];
}
