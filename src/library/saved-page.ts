/*
 * Draws the frame of the saved page: heading, import button, tab bar and the panel of the chosen
 * tab. `tabViews` describes each tab from the current `sources`, and `savedPage` picks one by the
 * host's `savedLibraryTab`. Only the links panel is drawn here in full.
 */
import { type PageTabs, SAVED_TABS } from '../model/navigation';
import { html, type Markup } from '../shared/html';
import { icon } from '../shared/icons';
import type { RoomHost } from '../shared/room';
import { sources } from './core/sources';
import { importButton } from './finished/list-ui';
import { savedLinkCards } from './links/saved-links-ui';

type SavedTab = PageTabs['savedLibraryTab'];

interface SavedTabView {
  label: Markup;
  /** What the head of the page says while the tab is shown. */
  line: string;
  panel(host: RoomHost): Markup;
}

/**
 * The number of links is shown only once the status is "usable"; before that a length of 0 would
 * read as an empty library. The `Record` type demands an entry for each tab.
 */
const tabViews = ({ bookmarks: { length }, status }: typeof sources): Record<SavedTab, SavedTabView> => ({
  links: {
    label: html`${icon('bookmark')}저장한 영상${status === 'usable' && ` ${length}`}`,
    line: status === 'usable' ? `저장한 영상 ${length}개 · 유튜브 링크` : '유튜브 링크',
    panel: savedLinkCards,
  },
  finished: {
    label: html`${icon('play')}완성된 영상 보기`,
    line: '제작 후 기기에 저장한 완성 영상을 재생하거나 내 폰 폴더에서 영상을 불러오세요.',
    // An empty container. The page's `mount` in `screens.ts` finds it by this id and has the list
    // of finished videos put into it.
    panel: () => html`<div id="finished-videos" data-own></div>`,
  },
});

/** The saved page. The finished videos are mounted into their tab. */
export function savedPage(host: RoomHost): Markup {
  const current = host.tabs().savedLibraryTab;
  const views = tabViews(sources);
  const { line, panel } = views[current];
  // The labels of all tabs are drawn, but only the current tab's panel is, so every button names
  // the same `saved-tab-panel`.
  const tabs = SAVED_TABS.map(
    id =>
      html`<button type="button" role="tab" id="saved-tab-${id}" data-saved-library-tab="${id}" aria-selected="${String(id === current)}" aria-controls="saved-tab-panel">${views[id].label}</button>`,
  );
  return html`
    <header class="page-head">
      <h1>저장영상보기</h1>
      ${importButton('small')}
      <p>${line}</p>
    </header>
    <div class="tabs" role="tablist" aria-label="저장 영상 종류">${tabs}</div>
    <div id="saved-tab-panel" role="tabpanel" aria-labelledby="saved-tab-${current}">${panel(host)}</div>`;
}
