/*
 * Draws the whole search tab from the state in `find`: the search box with quick chips, the
 * topics, the folded orders and filters, a note on the state, and the results. It changes nothing
 * itself. The controls carry ids and data attributes, by which `searchRows` finds them, and their
 * setting's name comes from the same table that the drawing uses. While a search runs, the
 * controls that could start or alter one are held back.
 */
import type { SearchSettings } from '../../catalog/search-settings';
import { SEARCH_CATEGORIES } from '../../catalog/words';
import { settled } from '../../shared/folds';
import { html, type Markup, selectOptions } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { RoomHost } from '../../shared/room';
import { find } from '../core/find-state';
import { followedChannels, followedKeywords } from '../core/followed-store';
import { waitsIf } from '../core/video-actions';
import { appYoutubeResults } from './results-ui';

// The search tab: box, topics, orders and filters above the results.

type Choices = readonly { id: string; name: string }[];

/**
 * Object keys that are whole numbers come out in ascending order, whatever order they were written
 * in, and other keys keep theirs. So 0 and the empty key both end up first, where `filterState`
 * expects the choice that limits nothing.
 */
const choicesOf = (names: Record<string, string>): Choices => Object.entries(names).map(([id, name]) => ({ id, name }));

/**
 * These ids become the value of `settings.order`, and the names also appear in the summary on the
 * fold.
 */
const ORDERS = choicesOf({ collected: '최근 수집', views: '조회수 상위', recent: '최신 업로드', relevance: '관련성' });

/**
 * One entry serves three uses: the select that is drawn, the handler that stores its value, and
 * the count of filters in use.
 */
interface SearchFilter {
  /** The id of its select. */
  id: string;
  label: string;
  /**
   * The change handler writes to this key and looks at the type of its present value to choose
   * between number and text.
   */
  setting: keyof SearchSettings;
  /**
   * The first choice must be the one that leaves nothing out, because any other is counted as a
   * filter in use.
   */
  choices: Choices;
}

/** The filters that wait for the creator to apply them. */
export const SEARCH_FILTERS: readonly SearchFilter[] = [
  {
    id: 'app-search-country',
    label: '수집 지역',
    setting: 'country',
    choices: choicesOf({
      '': '전체 지역',
      KR: '한국',
      US: '미국',
      JP: '일본',
      GB: '영국',
      CA: '캐나다',
      AU: '호주',
      DE: '독일',
      FR: '프랑스',
      IN: '인도',
      BR: '브라질',
    }),
  },
  {
    id: 'app-search-days',
    label: '업로드 기간',
    setting: 'days',
    choices: choicesOf({ 0: '전체 기간', 7: '최근 7일', 30: '최근 30일', 90: '최근 90일', 365: '최근 1년' }),
  },
  {
    id: 'app-search-duration',
    label: '영상 길이',
    setting: 'duration',
    choices: choicesOf({ all: '전체 길이', short: '쇼츠 후보 · 3분 이하', long: '롱폼 · 3분 초과' }),
  },
  {
    id: 'app-search-min-views',
    label: '최소 조회수',
    setting: 'minViews',
    choices: choicesOf({ 0: '제한 없음', 10000: '1만 이상', 100000: '10만 이상', 1000000: '100만 이상' }),
  },
];

/**
 * Kept out of `SEARCH_FILTERS` because a change of topic searches at once, and because the summary
 * names the topic instead of counting it.
 */
const TOPIC_FILTER: SearchFilter = {
  id: 'app-search-topic',
  label: '주제',
  setting: 'topic',
  choices: SEARCH_CATEGORIES,
};

/**
 * Ids are text while some settings are numbers, so the setting is turned into text before it is
 * matched: 30 finds the choice '30'.
 */
function apiSelect({ id, label, setting, choices }: SearchFilter): Markup {
  return html`
    <label class="field">
      <span>${label}</span>
      <select id="${id}" ${find.busy && 'disabled'}>${selectOptions(choices, String(find.settings[setting]))}</select>
    </label>`;
}

/**
 * The hook is passed as markup because it stands as the name of an attribute, not as a value. The
 * pressed state compares ids as text, so the current setting has to be text as well.
 */
function chips(hook: Markup, choices: Choices, current: string): Markup[] {
  return choices.map(
    ({ id, name }) =>
      html`<button type="button" class="chip" ${hook}="${id}" aria-pressed="${String(id === current)}" ${waitsIf(find.busy)}>${name}</button>`,
  );
}

function manualSearchForm(): Markup {
  // The box takes its value from the settings, which follow each input, so a redraw doesn't lose a
  // half-typed query.
  const { busy, settings } = find;
  const quickChip = (sign: string, text: string) =>
    html`<button type="button" class="chip" data-interest-search="${text}" ${waitsIf(busy)}><span>${sign} ${text}</span></button>`;
  // Followed channels come before keywords. With neither, the whole strip is left out.
  const quickChips = [
    ...followedChannels().map(({ title }) => quickChip('📺', title)),
    ...followedKeywords().map(({ label }) => quickChip('#', label)),
  ];
  return html`
    <form id="app-youtube-search-form" class="find-search" role="search">
      <label class="eyebrow find-label roomy" for="app-youtube-query">직접 검색</label>
      <div class="search-field">
        ${icon('search')}
        <input type="search" id="app-youtube-query" name="query" value="${settings.query}" maxlength="120" enterkeyhint="search" autocomplete="off" aria-label="유튜브 영상 검색어" placeholder="제목·채널명·키워드 검색" ${busy && 'disabled'}>
      </div>
      <button type="submit" class="button small next" ${waitsIf(busy)}>${busy ? '검색 중…' : '검색'}</button>
    </form>
    ${quickChips.length > 0 && html`<div id="app-search-interests" class="chips find-strip" role="group" aria-label="내 관심 채널·키워드 빠른 검색">${quickChips}</div>`}`;
}

function applyNote(): string {
  // Tested before the connection, since a creator who has changed a filter must first learn that
  // the list doesn't reflect it yet.
  if (find.hasUnappliedFilters) {
    return '조건을 바꿨어요. 아래 조건으로 검색을 눌러 적용하세요. 검색어 없이도 검색할 수 있어요. 현재 목록은 이전 검색 결과입니다.';
  }
  return find.connection === 'connected' ? '서버 누적 자료 실시간 연결됨' : '기기에 보관된 누적 자료 검색 중';
}

/** The topic, the order, and how many filters leave videos out, as "전체 · 최근 수집 · 필터 2". */
function filterState(): string {
  const { settings } = find;
  // An id that isn't among the choices gives undefined, and its part then drops out of the
  // summary.
  const nameIn = (choices: Choices, current: string) => choices.find(({ id }) => id === current)?.name;
  const isSet = ({ setting, choices }: SearchFilter) => String(settings[setting]) !== choices[0]?.id;
  // The checkbox adds one when it is on. With 30 days, no minimum of views, the other selects on
  // their first choice and CC only, the sum is 1 + 1 = 2.
  const filters = SEARCH_FILTERS.filter(isSet).length + Number(settings.ccOnly);
  const parts = [
    nameIn(SEARCH_CATEGORIES, settings.topic),
    nameIn(ORDERS, settings.order),
    filters && `필터 ${filters}`,
  ];
  // A count of 0 is falsy and is dropped here, so without filters the summary ends with the order.
  return parts.filter(Boolean).join(' · ');
}

export function catalogSearchPage(host: RoomHost): Markup {
  const { busy, settings } = find;
  // Built ahead of the page because it goes inside the fold. The box for excluded videos stays
  // usable during a search, as it only sifts what is already loaded.
  const filters = html`
    <div class="button-line" role="group" aria-label="정렬">${chips(html`data-app-search-order`, ORDERS, settings.order)}</div>
    <div class="find-filters">
      ${[...SEARCH_FILTERS, TOPIC_FILTER].map(apiSelect)}
      <label class="check"><input type="checkbox" id="app-search-cc" ${settings.ccOnly && 'checked'} ${busy && 'disabled'}>CC 라이선스만</label>
    </div>
    <div class="actions">
      <button type="button" class="button small ${find.hasUnappliedFilters && 'soft'}" data-action="app-search-apply" ${waitsIf(busy)}>${busy ? '검색 중…' : '조건 적용'}</button>
      <button type="button" class="button small" data-action="app-search-refresh" ${waitsIf(busy)}>${busy ? '새로고침 중…' : '목록 새로고침'}</button>
      <label class="check"><input type="checkbox" id="app-search-show-excluded" ${find.showsExcluded && 'checked'}>제외 영상 표시</label>
    </div>`;
  // The topic can be chosen twice, by these chips and by the select among the filters. Both show
  // `settings.topic` and both search at once. The fold carries the summary, so the choices can be
  // read while it is closed.
  return html`
    ${manualSearchForm()}
    <div class="spread find-title">
      <h2>누적 자료 검색</h2>
      <button type="button" class="text-link" data-action="youtube-api-config">연결 상태</button>
    </div>
    <div class="chips find-strip" role="group" aria-label="카테고리별 보기">${chips(html`data-app-topic`, SEARCH_CATEGORIES, settings.topic)}</div>
    ${settled('find-filters', '정렬·필터', filterState(), filters)}
    <p id="app-search-apply-note" class="status" role="status">${applyNote()}</p>
    <section id="app-youtube-results" class="stack find-stack" aria-label="검색 결과" tabindex="-1">${appYoutubeResults(host)}</section>`;
}
