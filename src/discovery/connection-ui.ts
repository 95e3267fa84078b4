/*
 * Draws the connection sheet with waiting texts, then replaces them once the server's status
 * arrives or the wait ends. The text builders turn a status and its schedule into sentences and
 * tolerate missing or malformed schedule fields. A submitted address reports its progress in the
 * same status line, and a mark on that element decides which of the two writers wins. After a
 * successful change the sheet closes and a new search starts.
 */
import { type CatalogSchedule, NOT_STORED } from '../catalog/catalog-store';
import { type CatalogApiStatus, configureYoutubeApi, youtubeApiStatus } from '../catalog/server/catalog-connection';
import { chosenCatalogAddress } from '../catalog/server/current-server';
import { raceAbort } from '../shared/abort';
import { html, type Markup, partOf } from '../shared/html';
import { type RoomHost, type SheetOptions, whileBusy } from '../shared/room';
import { DEFAULT_CATALOG_SERVER } from '../shared/server-address';
import { supersedeSearch } from './core/app-search';
import { find } from './core/find-state';

// The sheet that says how the connection to the catalog server stands, and takes another address.

const EDIT_PLANNING_NOTICE =
  '자동 편집은 원본 영상·음성을 폰에서 처리하고, 시간표 자막·제작 설정만 연결한 PC로 보냅니다. 연결에 실패해도 다른 AI로 자동 전환하지 않습니다.';

const DAY_MINUTES = 1440;

/**
 * Anything but an integer number counts as 0, as do negative ones: "4", 2.5 and -3 all give 0,
 * which callers read as not given.
 */
const countOf = (value: unknown) => (Number.isInteger(value) ? Math.max(0, Number(value)) : 0);

/**
 * Pass a pattern without the g flag; with it, test would carry its position from one value to the
 * next.
 */
function distinctTexts(values: unknown, pattern: RegExp): string[] {
  const list: unknown[] = Array.isArray(values) ? values : [];
  return [...new Set(list.flatMap(value => (typeof value === 'string' && pattern.test(value) ? [value] : [])))];
}

function rhythmText({ dailyTimes, dailyTime, runsPerDay }: CatalogSchedule): string {
  // An array wins over the single time even when it is empty. A missing single time is dropped by
  // the text check.
  const given = Array.isArray(dailyTimes) ? dailyTimes : [dailyTime];
  // Hours and minutes have two digits, so sorting as text is sorting by time.
  const times = distinctTexts(given, /^(?:[01]\d|2[0-3]):[0-5]\d$/).sort();
  const count = times.length || countOf(runsPerDay);
  if (!count) return '서버 수집 일정 확인 필요';
  const minutes = times.map(time => Number(time.slice(0, 2)) * 60 + Number(time.slice(3)));
  // Each time is measured from the one before it, and the first from the last across midnight. For
  // 06:00 and 18:00 that is (360 - 1080 + 1440) % 1440 = 720 and (1080 - 360 + 1440) % 1440 = 720,
  // one distinct gap. With 06:00, 09:00 and 18:00 the gaps are 720, 180 and 540.
  const gaps = new Set(
    minutes.map((minute, index) => (minute - (minutes.at(index - 1) ?? 0) + DAY_MINUTES) % DAY_MINUTES),
  );
  const runs = `하루 ${count}회 자동 수집`;
  // A single time has a gap of 0 to itself, hence the check for more than one.
  if (times.length > 1 && gaps.size === 1) return `${[...gaps][0]}분 간격 · ${runs}`;
  return times.length ? `${runs} · 한국시간 ${times.join(' · ')}` : runs;
}

/** When and how much the server collects, in sentences. */
export function catalogScheduleText(schedule: CatalogSchedule = {}): string {
  const regions = distinctTexts(schedule.regions, /^[A-Z]{2}$/).length;
  const perRun = countOf(schedule.maxItemsPerRun);
  // A limit per run takes precedence; the daily one counts only when that is 0, and the wording
  // below follows the same choice.
  const most = perRun || countOf(schedule.maxItemsPerDay);
  return [
    rhythmText(schedule),
    regions && `매회 ${regions}개 지역 함께 확인`,
    most && `${perRun ? '회차마다' : '하루'} 최대 ${most.toLocaleString('ko-KR')}개 영상 정보를 확인합니다(중복 포함)`,
    '같은 영상은 정보를 갱신하므로 확인한 수만큼 새 영상이 추가되는 것은 아닙니다. 앱 실행·복귀 시 새 자료를 받으며, 원본 영상·음성 파일은 수집하지 않습니다.',
  ]
    .filter(Boolean)
    .join('. ');
}

/**
 * A failure to store outranks the connection state, so a full device shows it even while online. A
 * sync time of 0 means none yet.
 */
function statusText({ total, online, isFull, syncedAt }: CatalogApiStatus): string {
  const connection = online ? '서버 자동 연결됨' : '자동 재연결 중 · 받은 자료 사용';
  return [
    `현재 저장 자료 ${total}개 · ${isFull ? NOT_STORED : connection}`,
    syncedAt ? `마지막 동기화 ${new Date(syncedAt).toLocaleString('ko-KR')}` : '아직 동기화하지 않았어요.',
    '앱 실행·복귀 시 자동으로 연결하고 새 자료를 받습니다.',
  ].join('\n');
}

/**
 * The data attributes, the error line and the submit button are looked up by the functions below,
 * so they must be renamed together.
 */
function connectionMarkup(address: string): Markup {
  return html`
    <div class="stack find-stack">
      <p class="lead">앱을 열거나 다시 돌아오면 자료 서버에 자동 연결합니다. 서버는 정해진 일정에 따라 공개 영상 정보를 수집해 DB에 누적합니다. 앱은 받은 자료 안에서 검색합니다.</p>
      <p class="hint">${EDIT_PLANNING_NOTICE}</p>
      <p class="notice" role="status" aria-live="polite" data-catalog-status>자료 서버에 자동 연결하고 있어요. 받은 자료는 기기에 보관됩니다.</p>
      <details>
        <summary class="unfold">서버 주소 변경</summary>
        <form id="youtube-api-config" class="stack find-stack">
          <p class="hint">주소가 바뀌었을 때 설정하세요. 앱 실행·복귀와 네트워크 연결 복구 시 자동으로 연결합니다.</p>
          <label class="field">
            <span>자료 서버 주소</span>
            <input type="url" name="server" value="${address}" required autocomplete="off" spellcheck="false" placeholder="${DEFAULT_CATALOG_SERVER}">
          </label>
          <p class="form-error status error" role="alert"></p>
          <button type="submit" class="button next">변경한 주소 확인하고 저장</button>
          <button type="button" class="button" data-action="app-search-refresh">자료 다시 확인</button>
        </form>
      </details>
      <p class="hint" data-catalog-schedule>서버 수집 일정을 확인하고 있어요. 이미 받은 자료는 계속 검색할 수 있습니다.</p>
    </div>`;
}

interface ConnectionSheet {
  showSheet(title: string, content: Markup): HTMLDialogElement;
  loadStatus(): Promise<CatalogApiStatus>;
  address: string;
  /** Milliseconds to wait for the status. */
  timeout?: number;
}

/** Opens the sheet at once. `shown` settles when its lines have been filled, or left alone. */
export function openCatalogConnection({ showSheet, loadStatus, address, timeout = 8000 }: ConnectionSheet) {
  // The content must be in the dialog when this returns, because its lines are looked up at once.
  const dialog = showSheet('자료 서버 자동 연결', connectionMarkup(address));
  const statusLine = partOf(dialog, '[data-catalog-status]');
  const scheduleLine = partOf(dialog, '[data-catalog-schedule]');
  // A missed deadline and a failed load both become undefined, so they share one message.
  const shown = raceAbort(AbortSignal.timeout(timeout), loadStatus())
    .catch(() => undefined)
    .then(status => {
      // The sheet may have been closed, redrawn or used to submit an address during the wait; in
      // each case the late answer is dropped.
      if (!dialog.open || !statusLine.isConnected || 'submitted' in statusLine.dataset) return;
      statusLine.textContent = status
        ? statusText(status)
        : '자동 연결을 다시 시도하고 있어요. 인터넷 연결 상태를 확인해주세요. 이미 받은 자료는 유지됩니다.';
      if (status) scheduleLine.textContent = catalogScheduleText(status.schedule);
    });
  return { dialog, shown };
}

/** Writes into the status line, which a late status then leaves alone. */
export function updateCatalogConnection(dialog: Element | null, message: string): void {
  const line = dialog?.querySelector<HTMLElement>('[data-catalog-status]');
  if (!line) return;
  line.textContent = message;
  // Only the presence of this key is tested. It lives on the element, so a redrawn sheet starts
  // unmarked.
  line.dataset.submitted = '';
}

export function youtubeApiSheet(host: RoomHost, options: SheetOptions = {}): void {
  const reopen = (again?: SheetOptions) => youtubeApiSheet(host, again);
  openCatalogConnection({
    // Reopening runs the whole function again, so the address and the status are read afresh.
    // Being last, this reopen overrides one in the options.
    showSheet: (title, content) => host.sheet(title, content, { ...options, reopen }),
    loadStatus: youtubeApiStatus,
    address: chosenCatalogAddress(),
  });
}

export function changeServerAddress(host: RoomHost, form: HTMLFormElement, fields: FormData): Promise<void> {
  const errorLine = partOf(form, '.form-error');
  // Looked up anew at each use, since the sheet can close while the server is being checked.
  const ownSheet = () => form.closest('dialog[open]');
  function showFailure(sentence: string): void {
    if (!ownSheet()) host.toast(sentence);
    errorLine.textContent = sentence;
    updateCatalogConnection(
      ownSheet(),
      `${sentence === NOT_STORED ? sentence : '입력한 주소 연결 실패'} · 기존 서버로 자동 연결을 유지합니다. 받은 자료는 보존됩니다.`,
    );
  }
  errorLine.textContent = '';
  // Marks the line before the request starts, so the status still loading from the opening can't
  // overwrite this message.
  updateCatalogConnection(ownSheet(), '입력한 주소로 서버 연결을 확인하고 있어요.');
  return whileBusy(partOf(form, '[type="submit"]'), { toast: showFailure }, async () => {
    // A rejection here skips everything below: the sheet stays open and no search starts.
    await configureYoutubeApi(String(fields.get('server')));
    find.connection = 'connected';
    if (ownSheet()) host.closeSheet();
    // Replaces a running search, which runAppSearch would leave alone. It isn't awaited, so the
    // button doesn't wait for the results.
    void supersedeSearch(host);
    host.toast('서버에 연결하고 자료를 받았어요.');
  });
}
