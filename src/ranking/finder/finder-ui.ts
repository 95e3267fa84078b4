/*
 * Runs the dialog in which short catalog videos are searched, previewed and linked to ranks. The
 * catalog is read into `items`, `updateResults` makes `list` from it and the text of the field,
 * and `syncSelected` repaints whatever depends on the project and the active rank. Presses reach
 * their handlers through data attributes in the markup. The ranking itself stays in `studio`, so a
 * pick changes that first and the dialog is painted from it afterwards.
 */
import { openYouTube } from '../../bridge/sites';
import { shortLink, youtubeVideoId } from '../../bridge/video-links';
import type { CatalogVideo } from '../../model/catalog-video';
import { onAbort } from '../../shared/abort';
import { html, type Markup, partOf } from '../../shared/html';
import { icon } from '../../shared/icons';
import { patchMarkup } from '../../shared/patch';
import { readSettingText, writeSettingText } from '../../shared/settings';
import { cutText } from '../../shared/text';
import { historyGroup, oneDecimal } from '../core/controls';
import { openStudioDialog } from '../core/dialog';
import { changed, clearRowVideo, HISTORY_EVENT, selectRank } from '../core/edits';
import { tryFitPlan } from '../core/fit';
import { paintWithStill, stop } from '../core/stage';
import { activeRow, isOnProject, type Studio, showProduction } from '../core/state';
import { beginTexts } from '../model/copy-data';
import { cancelRankingSelection, LONGEST_LABEL, rankingAddRow, selectedRankingRows } from '../model/project-data';
import { rankingTime } from '../model/timeline-data';
import { type FinderList, type FinderVideo, plainFinderList, refreshedFinderList } from './finder-data';
import './finder-ui.css';

const LAST_QUERY_KEY = 'kovimbra-ranking-last-query';

const grouped = new Intl.NumberFormat('ko-KR');

/** Opens the finder, in which the creator links short videos of the catalog to one rank after another. */
export async function findClip(studio: Studio, startRank = studio.active): Promise<void> {
  stop(studio);
  selectRank(studio, startRank);
  // Kept for the life of the dialog: the project may be replaced while it is open, and handlers
  // compare against this id before they paint or link.
  const projectId = studio.project.id;
  const content = finderMarkup(readSettingText(LAST_QUERY_KEY) ?? '');
  const { dialog, signal, close, onPress } = openStudioDialog(
    studio,
    'rank-finder',
    '쇼츠 베스트 컷 소재 검색 및 추가',
    content,
  );
  const field = partOf<HTMLInputElement>(dialog, 'input');
  const status = partOf(dialog, '[role="status"]');
  const problem = partOf(dialog, '[role="alert"]');
  const results = partOf(dialog, '.rank-finder-results');
  // Stays undefined until a catalog read succeeds, which is how an unread catalog differs from an
  // empty one.
  let items: readonly CatalogVideo[] | undefined;
  let list: FinderList | undefined;

  // Repaints from the list at hand without searching again, so a pick or a removal keeps the order
  // of the results, shuffled or not.
  function syncSelected(): void {
    if (!isOnProject(studio, projectId)) return;
    partOf(dialog, '.rank-finder-target').textContent = `${studio.active}위 선택 중`;
    partOf(dialog, '.lead b').textContent = `${studio.active}위`;
    patchMarkup(partOf(dialog, '.rank-finder-chosen'), chosenMarkup(studio));
    if (list) patchMarkup(results, resultsMarkup(list.videos, studio));
  }

  function updateResults({ doRefresh = false } = {}): void {
    const query = field.value.trim();
    // Stored even before the catalog has arrived, so the next opening starts with this text.
    // `readCatalog` calls this function again later and then reads the field afresh.
    writeSettingText(LAST_QUERY_KEY, query);
    problem.textContent = '';
    if (!items) return;
    // A refresh of the same text builds on the last list, whose seed and seen ids it needs. If the
    // text has changed, or there is no list yet, a plain list is made first and the refresh
    // shuffles that one.
    if (!doRefresh || list?.query !== query) list = plainFinderList(items, query);
    if (doRefresh) list = refreshedFinderList(items, list);
    const { length } = list.videos;
    const found = `30초 이하 ${query ? '검색 결과' : '최근 영상'} ${length}개`;
    status.textContent = length ? found : '30초 이하 검색 결과가 없어요.';
    patchMarkup(results, resultsMarkup(list.videos, studio));
  }

  async function readCatalog(options?: { doRefresh: boolean }): Promise<void> {
    // A failed read falls back to the catalog read before, so a refresh still works on the old
    // records; after a failed first read `items` remains undefined.
    items = await studio.context.allCatalog().catch(() => items);
    // The dialog may have closed during the read; nothing is painted then.
    if (signal.aborted) return;
    updateResults(options);
    if (items) return;
    // These messages have to come after `updateResults`, which empties the problem line.
    status.textContent = '자료를 불러오지 못했어요.';
    problem.textContent = '다시 열거나 영상 링크를 직접 입력해 주세요.';
  }

  function search(): void {
    field.blur();
    updateResults();
  }

  async function preview(id: string, button: HTMLElement): Promise<void> {
    button.ariaDisabled = 'true';
    problem.textContent = '';
    // The failure is turned into a message here, so the line below still runs and the button does
    // not stay disabled.
    await openYouTube('video', undefined, id).catch(() => {
      problem.textContent = '미리보기를 열지 못했어요. 다시 눌러 주세요.';
    });
    button.ariaDisabled = null;
  }

  // The keys are data attributes as `dataset` spells them: `data-finder-id="abc"` calls
  // `finderId('abc', button)`. A new button needs the attribute in the markup and an entry here.
  const presses: Record<string, (value: string, button: HTMLElement) => unknown> = {
    finderClose: close,
    finderProduce() {
      close();
      showProduction(studio);
    },
    finderRemove(rank) {
      studio.project = cancelRankingSelection(studio.project, Number(rank));
      changed(studio);
      syncSelected();
      // The repaint takes the removed entry away together with its pressed button, so the focus
      // goes to the undo button, which the toast speaks of.
      partOf(dialog, '[data-rank-action="undo"]').focus();
      studio.context.toast('이 순위의 선택을 취소했어요. 되돌리기로 복구할 수 있어요.');
    },
    async finderRefresh() {
      await readCatalog({ doRefresh: true });
      results.firstElementChild?.scrollIntoView({ block: 'nearest' });
    },
    finderRecent() {
      // Emptied first, because the search takes its text from the field.
      field.value = '';
      search();
    },
    finderPreview: preview,
    finderId(id) {
      // With another project open, a pick would land in the wrong ranking, so the dialog closes
      // instead.
      if (!isOnProject(studio, projectId)) return close();
      const video = list?.videos.find(candidate => candidate.id === id);
      if (video) linkVideo(studio, video);
      syncSelected();
    },
  };
  onPress(button => {
    // Attributes without an entry in `presses` are passed over.
    for (const [hook, value = ''] of Object.entries(button.dataset)) presses[hook]?.(value, button);
  });
  // Typing searches at once and without a refresh, so it also brings a shuffled list back to the
  // plain order.
  field.addEventListener('input', () => updateResults(), { signal });
  dialog.addEventListener(
    'submit',
    event => {
      // Without this the browser would submit the form and leave the page.
      event.preventDefault();
      search();
    },
    { signal },
  );
  // The host belongs to the studio and not to the dialog, so the listener has to end with the
  // signal.
  studio.host.addEventListener(HISTORY_EVENT, syncSelected, { signal });
  onAbort(signal, () => paintWithStill(studio));
  studio.paint();
  // Shows the chosen videos and the active rank while the catalog is still loading.
  syncSelected();
  await readCatalog();
}

/** Links a video to the active rank and goes on to the next one, which is added where there is none. */
function linkVideo(studio: Studio, { id, title, duration }: FinderVideo): void {
  const row = activeRow(studio);
  // Remembered because `selectRank` moves `studio.active` on, and the toast names both ranks.
  const filled = studio.active;
  // Picking the video that the row already holds keeps what the row stores for it; another one
  // clears that before the new values go in.
  if (youtubeVideoId(row.youtubeUrl) !== id) clearRowVideo(row);
  // A picked video brings its title, also in place of a typed one.
  row.label = '';
  beginTexts(row, title, cutText(title, LONGEST_LABEL));
  Object.assign(row, { catalogDuration: duration ?? 0, youtubeUrl: shortLink(id) });
  // With rank 5 of 5 filled, 5 >= 5 asks for a further row before rank 6 is selected; at rank 3 of
  // 5 none is added. The row is filled before this, since the project is replaced here.
  if (filled >= studio.project.count) studio.project = rankingAddRow(studio.project);
  selectRank(studio, filled + 1);
  changed(studio);
  studio.context.toast(`✓ ${filled}위에 추가 완료! 이어서 ${studio.active}위 영상을 선택하세요.`);
}

/**
 * The target pill, the rank in the lead, the chosen videos and the results are empty here;
 * `syncSelected` and `updateResults` fill them by their class names.
 */
function finderMarkup(query: string): Markup {
  return html`
    <header class="sheet-head">
      <h2 tabindex="-1" autofocus>이 순위의 소재 찾기</h2>
      <span class="pill rank-finder-target"></span>
      <button type="button" class="icon-button" data-finder-close aria-label="영상 찾기 닫기">${icon('x')}</button>
    </header>
    <p class="hint lead">영상을 먼저 확인하고 <b></b>에 추가하세요. 30초 이하만 표시하며 최소 2개를 골라주세요. 같은 검색어로 다음 순위도 이어서 고를 수 있어요.</p>
    <section class="rank-finder-chosen" aria-label="이미 선택한 순위 영상"></section>
    ${historyGroup}
    <form class="rank-beside">
      <label class="field">제목·채널 검색 · 30초 이하만<input type="search" value="${query}" enterkeyhint="search"
        placeholder="검색어 없이 최근 영상 보기" aria-label="쇼츠 베스트 컷 소재 검색"></label>
      <button class="button small">${icon('search')}검색</button>
    </form>
    <div class="rank-finder-tools">
      <p class="status" role="status">자료를 불러오는 중…</p>
      <button type="button" class="text-link" data-finder-refresh>목록 새로고침</button>
      <button type="button" class="text-link" data-finder-recent>최근 영상</button>
    </div>
    <p class="status error" role="alert"></p>
    <ul class="rank-finder-results"></ul>
    <p class="hint rank-finder-note">미리보기는 유튜브 앱에서 재생해요. 돌아와서 추가하면 선택한 순위에 반영됩니다.</p>
    <footer>
      <button type="button" class="button next" data-finder-produce>선택 완료 · 제작하기</button>
    </footer>`;
}

function chosenMarkup(studio: Studio): Markup {
  const rows = selectedRankingRows(studio.project);
  // A string in place of a plan means that there are no figures to show, and the line about the
  // fit is left out.
  const plan = tryFitPlan(studio);
  const fit =
    typeof plan !== 'string' &&
    html`<p class="hint">${plan.budget}초 한 편에 ${plan.count}개 가능${plan.estimated && ' · 예상'} · 랭킹 포함 ${oneDecimal(plan.total)}초</p>`;
  const entries = rows.map(({ rank, label, sourceName }) => {
    const title = label || sourceName;
    return html`<li><b>${rank}위</b><span title="${title}">${title}</span>
      <button type="button" class="icon-button" data-finder-remove="${rank}" aria-label="${rank}위 영상 선택 취소">×</button></li>`;
  });
  return html`<h3>선택한 영상 ${rows.length}개</h3>${fit}
    ${rows.length ? html`<ul>${entries}</ul>` : html`<p class="hint">아직 선택한 영상이 없어요.</p>`}`;
}

function resultsMarkup(videos: readonly FinderVideo[], { project, active }: Studio): Markup {
  if (!videos.length) {
    return html`<li class="empty">일치하는 영상이 없어요. 검색어를 바꾸거나 최근 영상을 확인해 주세요.</li>`;
  }
  // Maps video ids to ranks. If two ranks hold the same video, the later entry wins and the mark
  // names that rank.
  const chosen = new Map(
    selectedRankingRows(project).map(({ youtubeUrl, rank }) => [youtubeVideoId(youtubeUrl), rank]),
  );
  // The picture and the preview button carry the same attribute and so share one handler. A count
  // of 0 views is shown as a number; a missing one is reported as not provided.
  return html`${videos.map(
    ({ id, title, channel, duration, views, thumbnail }) => html`
      <li data-finder-video="${id}">
        <button type="button" class="card-picture" data-finder-preview="${id}" aria-label="${title} 유튜브 미리보기">
          <img src="${thumbnail}" alt="" loading="lazy" data-thumbnail>${icon('play')}
        </button>
        <b>${title}</b>
        <p class="hint">${chosen.has(id) && html`<b class="rank-finder-mark">✓ ${chosen.get(id)}위로 선택함</b> · `}${channel} · 원본 ${rankingTime(duration)} · ${typeof views === 'number' ? `조회수 ${grouped.format(views)}회` : '조회수 미제공'}</p>
        <div class="actions">
          <button type="button" class="button small" data-finder-preview="${id}">유튜브 미리보기</button>
          <button type="button" class="button small" data-finder-id="${id}"><span data-finder-add-label>${active}위에 추가</span></button>
        </div>
      </li>`,
  )}`;
}
