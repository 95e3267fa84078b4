/*
 * Draws the template library page and answers its search field, filter chips and favourite
 * buttons. `templatesPage` builds the markup from two pieces of module state, the durable
 * favourites and the choices in `wanted`. The handlers from `libraryRows` change one of the two
 * and then ask the host to render, which is how a change reaches the screen. The buttons that open
 * a template or start a new one carry hooks that are answered by the rows of the sheets, not here.
 */
import type { CaptionPreset } from '../../model/look';
import { orderedTemplates } from '../../model/templates';
import { durableSetting } from '../../shared/durable-setting';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { onHook, type Rows } from '../../shared/room';
import type { WorkflowHost } from '../core/workflow-host';
import { demoButtons } from './choice-ui';
import { templatePreview } from './miniature';
import { type Arrangement, arrangementOf, isGraphic } from './template-data';

// The page of all templates, with search, filters and favourites.

const templateFavorites = durableSetting<readonly unknown[]>('kovimbra-template-favorites-v1', {
  empty: [],
  // Just the outer shape is checked. The entries stay `unknown`, which is enough because they are
  // merely compared with ids.
  read: stored => (Array.isArray(stored) ? stored : undefined),
});

/**
 * Needs no more than an id, so `toggleFavorite` can ask with a bare one while the filter and the
 * card pass a whole template.
 */
const isFavorite = ({ id }: Pick<CaptionPreset, 'id'>) => templateFavorites.read().includes(id);

/** Hears of templates that became favourites, or ceased to be, in another window. */
export const followFavorites = templateFavorites.follow;

/**
 * The ids end up in `data-filter` and are compared with `wanted.filter`. `favorites` is also
 * spelled out in the selector of `toggleFavorite`, so the two must change together. `layout` and
 * `graphic` are opposites: a template passes exactly one of them.
 */
const filters: { id: string; name: string; keeps(template: CaptionPreset): boolean }[] = [
  { id: 'all', name: '전체', keeps: () => true },
  { id: 'layout', name: '배치형', keeps: template => !isGraphic(template) },
  { id: 'graphic', name: '그래픽 자막', keeps: isGraphic },
  { id: 'favorites', name: '즐겨찾기', keeps: isFavorite },
];

/**
 * Kept outside the page, so the search and the filter survive a new render and a visit elsewhere,
 * until the app is loaded again.
 */
const wanted = { filter: 'all', query: '' };

export function libraryRows(host: WorkflowHost): Rows {
  const show = (change: Partial<typeof wanted>) => {
    // Merging leaves the other choice alone: with the query "a", a press on `graphic` shows
    // graphic templates whose name contains "a".
    Object.assign(wanted, change);
    host.render();
  };
  return {
    clicks: [
      onHook('data-filter', filter => show({ filter })),
      onHook('data-template-favorite', (id, button) => toggleFavorite(host, id, button)),
    ],
    inputs: [{ field: '#template-search', run: field => show({ query: field.value }) }],
  };
}

async function toggleFavorite(host: WorkflowHost, id: string, button: HTMLElement): Promise<void> {
  // Whether to add or remove is settled before the change, by the state the button showed. The
  // callback takes the id out first and then appends it or not, so it can't stand there twice:
  // with [a, b] stored, a press on b leaves [a], and one on c gives [a, b, c].
  const added = isFavorite({ id }) ? [] : [id];
  const kept = templateFavorites.change(stored => [...stored.filter(other => other !== id), ...added]);
  host.render();
  // Among the favourites the card has gone, and its button with it.
  if (!button.isConnected)
    document.querySelector<HTMLElement>('[data-filter="favorites"]')?.focus({ preventScroll: true });
  // The page was rendered without waiting for the store. When storing fails it is rendered once
  // more, and the error goes on to the caller with a text for the user and the first error as its
  // cause.
  await kept.catch(cause => {
    host.render();
    throw new Error('즐겨찾기를 저장하지 못했어요.', { cause });
  });
}

export function templatesPage(): Markup {
  const pill = ({ id, name }: (typeof filters)[number]) =>
    html`<button type="button" class="chip" data-filter="${id}" aria-pressed="${String(id === wanted.filter)}">${name}</button>`;
  return html`
    <header class="page-head">
      <h1>템플릿 라이브러리</h1>
      <p>제목·영상·자막의 배치를 보고 선택하세요.</p>
    </header>
    <div class="stack flow-stack">
      <label class="search-field">
        ${icon('search')}
        <input type="search" id="template-search" value="${wanted.query}" placeholder="템플릿 검색" aria-label="템플릿 검색" autocomplete="off" enterkeyhint="search">
      </label>
      <div class="chips" role="group" aria-label="템플릿 종류">${filters.map(pill)}</div>
      <ul class="template-grid" id="template-library">${libraryCards()}</ul>
    </div>`;
}

function libraryCards(): Markup {
  // A filter id that isn't in the table finds nothing, and the `?? true` below then keeps every
  // template.
  const filter = filters.find(({ id }) => id === wanted.filter);
  const query = wanted.query.toLocaleLowerCase();
  // A template must pass both the filter and the search. Both sides are lowercased, so case
  // doesn't count, and an empty query is part of any name.
  const found = orderedTemplates().filter(
    template => (filter?.keeps(template) ?? true) && template.name.toLocaleLowerCase().includes(query),
  );
  // The card for a new template stands outside the search, so the list is never empty even when
  // nothing was found.
  return html`
    <li class="template-card">
      <button type="button" class="template-new" data-action="template-new">${icon('plus')}<b>새 템플릿</b><span>제목·영상·자막 배치 만들기</span></button>
    </li>
    ${found.map(libraryCard)}`;
}

/**
 * The `Record` type makes the compiler ask for a text here as soon as `Arrangement` gains a
 * member.
 */
const descriptions: Record<Arrangement, string> = {
  boxed: '위·아래 흰 상자 · 색·위치·크기 조절',
  graphic: '가운데 영상과 아래쪽 그래픽 자막',
  split: '제목과 영상, 자막 자리를 나눈 세로 배치',
};

function libraryCard(template: CaptionPreset): Markup {
  const { id, name } = template;
  return html`
    <li class="template-card" data-card="${id}">
      <button type="button" class="template-pick" data-template="${id}" aria-label="${name} 템플릿 보기">${templatePreview(template)}</button>
      <button type="button" class="template-favorite" data-template-favorite="${id}" aria-pressed="${String(isFavorite(template))}" aria-label="즐겨찾기">${icon('bookmark')}</button>
      ${demoButtons(template)}
      <div class="template-about">
        <h2>${name}</h2>
        <p class="hint">${descriptions[arrangementOf(template)]}</p>
        <small>${isGraphic(template) ? '중앙 영상 · 그래픽 자막' : '배치형 템플릿'}</small>
      </div>
    </li>`;
}
