import './creator.css';
import type { BatchSession } from '../../model/batch-job';
import { type CreatorData, isActivePost } from '../../model/creator';
import type { CreatorTab } from '../../model/navigation';
import { html, type Markup, setMarkup } from '../../shared/html';
import { listenTo } from '../../shared/listen';
import { patchMarkup } from '../../shared/patch';
import { onHook } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { isTextFieldElement } from '../../shared/text-field';
import { forgetMarkup } from '../../shared/written-markup';
import { activeChannels, byId } from '../calendar/creator-data';
import { CREATOR_KEY, storedCreator } from '../calendar/creator-document';
import { createCreatorStore } from '../calendar/creator-store';
import { withoutSaved } from '../calendar/forms-data';
import { isOwnKey, withoutReturned } from '../calendar/window-forms';
import { calendarRows, calendarView } from './calendar-ui';
import { channelRows, channelsView } from './channels-ui';
import { reveal } from './fields-ui';
import { guideRows, guideView } from './guide-ui';
import { metricRows, metricsView } from './metrics-ui';
import { dropPlannedVideos, postFormRows, proposeVideo } from './post-form-ui';
import { postRows } from './posts-ui';
import { productionRows, productionView } from './production-ui';
import { reviewRows, reviewView } from './review-ui';
import { proposeSeries, seriesRows } from './series-ui';
import {
  type CreatorStudioContext,
  changeForms,
  EXPORTS_PER_PAGE,
  initialState,
  type Studio,
  type StudioState,
  type SubjectRows,
  type View,
} from './state';

const tabs: readonly { id: CreatorTab; label: string; view: View }[] = [
  { id: 'calendar', label: '예약 달력 · 시리즈', view: calendarView },
  { id: 'channels', label: '채널 디자인', view: channelsView },
  { id: 'review', label: '일괄 검수', view: reviewView },
  { id: 'metrics', label: '성과 기록', view: metricsView },
  { id: 'production', label: '제작 기록', view: productionView },
  { id: 'guide', label: '전략 가이드', view: guideView },
];

const tabRows: SubjectRows = studio => ({
  clicks: [
    onHook('data-creator-tab', (id, { dataset }) => {
      studio.render(byId(tabs, id)?.id);
      if (dataset.form) reveal(studio.element, `#${dataset.form}`);
    }),
  ],
});

const subjects = [
  tabRows,
  calendarRows,
  postRows,
  postFormRows,
  seriesRows,
  channelRows,
  reviewRows,
  metricRows,
  productionRows,
  guideRows,
];

/** The change stands and only its lasting copy failed: asked to try again, the creator would add a post twice. */
const NOT_KEPT = '변경은 반영했지만 기기 저장 공간이 부족해 앱을 닫으면 사라질 수 있어요. 공간을 확보해주세요.';

/** Brings the studio to life in an element, and settles when its first load or the failure of that is shown. */
export async function mountCreatorStudio(element: HTMLElement, context: CreatorStudioContext): Promise<void> {
  const studio = createStudio(element, context);
  endSavedForms(studio);
  const { media, editPost, batchId } = context.seed ?? {};
  if (media) proposeVideo(studio.state, media);
  if (batchId) proposeSeries(studio.state, batchId);
  // Its rows belong to one visit, and load with it.
  const rows = subjects.map(rowsOf => rowsOf(studio));
  const { signal, toast } = context;
  listenTo(element, rows, { signal, toast, failure: '변경 내용을 확인해주세요.' });
  window.addEventListener('storage', event => followOtherWindow(studio, event), { signal });
  try {
    await studio.refresh();
    centreTab(element);
  } catch (error) {
    if (context.signal.aborted) return;
    const retry = html`<button type="button" class="button next" data-route="creator">다시 열기</button>`;
    setMarkup(element, failureCard('제작 관리', error, retry));
  }
  // What was handed over waits in a form below the month.
  const form = batchId ? '#creator-series-form' : (media || editPost) && '#creator-post-form';
  if (form) reveal(element, form);
}

/** A crash may have taken from the key-value store that a form was saved. Saved again, its record would be there twice. */
function endSavedForms({ state, store }: Studio): void {
  try {
    const { posts, channels, metrics } = store.read();
    const saved = new Set<string | undefined>([...posts, ...channels, ...metrics].map(({ id }) => id));
    changeForms(state, forms => withoutSaved(forms, id => saved.has(id)));
  } catch {
    // The page tells of a document that can't be read.
  }
}

/**
 * A video that has its post by now needs none here. And a channel that was archived in the other window can no longer be
 * saved here, so no form goes on showing it.
 */
function followOtherWindow({ state, store, render }: Studio, { key }: StorageEvent): void {
  if (key === CREATOR_KEY) dropPlannedVideos(state, store.read().posts.filter(isActivePost));
  else if (isOwnKey(key)) state.forms = withoutReturned(state.forms);
  else return;
  render();
}

function createStudio(element: HTMLElement, context: CreatorStudioContext): Studio {
  const { signal } = context;
  const state = initialState(context.seed);
  const store = createCreatorStore();
  /** The jobs that were written since the latest refresh began, which may have read them earlier. */
  let written = new Map<string, BatchSession>();
  const withWritten = (batches: BatchSession[]) => batches.map(batch => written.get(batch.id) ?? batch);

  function render(tab = state.tab): void {
    if (signal.aborted || !element.isConnected) return;
    let data: CreatorData;
    try {
      data = store.read();
    } catch (error) {
      setMarkup(element, failureCard('예약 달력 · 제작 관리', error));
      return;
    }
    if (!byId(activeChannels(data.channels), state.channelFilter)) state.channelFilter = '';
    // Fields and status lines change in place, so even the same markup has something to undo.
    forgetMarkup(element);
    patchMarkup(element, studioView(tab, state, data));
    showFocusedField(element);
    if (tab === state.tab) return;
    state.tab = tab;
    centreTab(element);
    context.onTabChange?.(tab);
  }

  return {
    element,
    context,
    store,
    state,
    render,
    async refresh() {
      if (signal.aborted) return;
      const own = new Map<string, BatchSession>();
      written = own;
      const [batches, page] = await Promise.all([
        readable(context.listBatches()),
        readable(context.listExports({ offset: 0, limit: EXPORTS_PER_PAGE })),
      ]);
      if (written !== own) return;
      // The calendar is right without the videos that a post can be linked to.
      if (!batches || !page) context.toast('완성 영상 목록을 불러오지 못했어요. 예약 일정은 그대로 볼 수 있어요.');
      state.batches = withWritten(batches ?? state.batches);
      state.exports = page?.videos ?? [];
      state.nextOffset = page?.nextOffset ?? 0;
      state.moreExports = page?.hasMore ?? false;
      render();
    },
    putBatch(batch) {
      written.set(batch.id, batch);
      state.batches = withWritten(state.batches);
    },
    async showSaved(notice) {
      render();
      await storedCreator.kept().catch(cause => {
        throw new Error(NOT_KEPT, { cause });
      });
      if (notice) context.toast(notice);
    },
  };
}

const readable = <Result>(reading: Promise<Result>): Promise<Result | undefined> =>
  reading.catch(error => {
    console.warn(error);
    return undefined;
  });

function studioView(shown: CreatorTab, state: StudioState, data: CreatorData): Markup {
  const [heading, line] =
    shown === 'calendar'
      ? ['예약 달력 · 제작 관리', '올릴 것(예약)과 올린 것(게시 완료)을 달력과 목록에서 한눈에 확인하세요.']
      : ['제작 관리', '한 편의 완성부터 다음 게시까지 이어가세요.'];
  return html`
    <header class="page-head">
      <p class="kicker roomy" lang="en">SCHEDULE · PLAN · REVIEW</p>
      <h1>${heading}</h1>
      <p>${line}</p>
    </header>
    <nav class="tabs" aria-label="제작 관리 메뉴">
      ${tabs.map(
        ({ id, label }) =>
          html`<button type="button" data-creator-tab="${id}" aria-pressed="${String(id === shown)}">${label}</button>`,
      )}
    </nav>
    <div id="creator-tab-${shown}" class="creator-tab">${byId(tabs, shown)?.view(state, data)}</div>`;
}

function failureCard(heading: string, error: unknown, retry?: Markup): Markup {
  const sentence = messageOf(error, '저장 공간을 읽지 못했어요.');
  return html`<div class="empty"><h1>${heading}</h1><p role="alert">${sentence}</p>${retry}</div>`;
}

/**
 * A patch leaves the field alone that is being typed in. Its form knows every letter, so it differs only when the form
 * has begun anew.
 */
function showFocusedField(element: HTMLElement): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
  const isInForm = field.form && element.contains(field);
  // The value of a tick box is no text, and setting it would take it away.
  if (isInForm && isTextFieldElement(field) && field.value !== field.defaultValue) field.value = field.defaultValue;
}

/** The tab bar is longer than a phone is wide. */
function centreTab(element: HTMLElement): void {
  const tab = element.querySelector<HTMLElement>('.tabs [aria-pressed="true"]');
  const bar = tab?.parentElement;
  if (bar) bar.scrollLeft = tab.offsetLeft - (bar.clientWidth - tab.offsetWidth) / 2;
}
