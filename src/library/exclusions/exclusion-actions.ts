/*
 * Answers the controls of the exclusions sheet. A handler that changes stored exclusions goes
 * through `withSources`, which writes and then reloads the shared copy. Painting comes after that,
 * because the paint functions take no data: they read that copy, the options and the report cache.
 * The newest exclusions join the automatic queue, while a typed link or a row's button starts a
 * check outside it, with its state in `exclusionsView.check`. Deleting originals removes their
 * projects through the host.
 */
import { youtubeVideoId } from '../../bridge/video-links';
import type { Project } from '../../model/project';
import { readCopyrightOptions, saveCopyrightOptions } from '../../rights/copyright-check';
import { NO_SPACE } from '../../shared/durable-setting';
import { partOf } from '../../shared/html';
import { type RoomHost, whileBusy } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { whileHere } from '../../shared/while-here';
import { keptOriginals } from '../core/original-access';
import { showError, typedText, whileBusyInSheet } from '../core/parts-ui';
import { LINK_PAGE } from '../core/saved-view';
import { excludeSource, removeSourceExclusion } from '../core/source-store';
import { findKnownVideoRecord, sources, withSources } from '../core/sources';
import { fetchCopyrightReport, NO_VIDEO_ID, scheduleAutoCopyrightCheck } from './copyright-lookup';
import {
  exclusionsMarkup,
  exclusionsView,
  originalTitle,
  paintCheck,
  paintOptions,
  paintOriginals,
  paintRows,
} from './exclusions-ui';

// What the controls of the exclusions sheet do, and those of a copyright report wherever it stands.

/** So many of the newest exclusions are checked without being asked for. */
const AUTO_CHECKED = 15;
const TYPING_PAUSE_MS = 450;

export async function sourceExclusionsSheet(host: RoomHost): Promise<void> {
  // `ready` also resolves after a failed start-up, so the sheet can open with an empty list.
  await whileHere(sources.ready);
  exclusionsView.limit = LINK_PAGE;
  // Queued before the markup is built, so that the rows already carry the badge of a running
  // check.
  checkNewest(host);
  host.sheet('가져오기 제외 목록', exclusionsMarkup(host));
}

/**
 * The copy is sorted newest first, so the slice takes the latest ones, whatever the search shows.
 * Calling this again is cheap: the scheduler skips ids that are cached, waiting or running.
 */
function checkNewest(host: RoomHost): void {
  const ids = sources.exclusions.slice(0, AUTO_CHECKED).map(({ id }) => id);
  scheduleAutoCopyrightCheck(host, ids, () => paintRows(host));
}

/**
 * Call it after the copy is reloaded. The check's report is painted too, since it tells whether
 * its video is excluded.
 */
function showChange(host: RoomHost): void {
  paintRows(host);
  paintCheck();
  host.render();
}

// The list

export function searchExclusions(host: RoomHost, { value }: HTMLInputElement): void {
  // A new search starts again from the first page, however far the last one was unfolded.
  Object.assign(exclusionsView, { query: value, limit: LINK_PAGE });
  paintRows(host);
}

export function showMoreExclusions(host: RoomHost): void {
  exclusionsView.limit += LINK_PAGE;
  paintRows(host);
}

function refuseLink(form: HTMLFormElement, sentence: string): void {
  partOf(form, '[name="url"]').ariaInvalid = 'true';
  showError(form, sentence);
}

export function clearLinkError(_host: RoomHost, field: HTMLInputElement): void {
  field.removeAttribute('aria-invalid');
  showError(field, '');
}

export async function excludeTypedLink(host: RoomHost, form: HTMLFormElement, fields: FormData): Promise<void> {
  const id = youtubeVideoId(typedText(fields, 'url'));
  if (!id) return refuseLink(form, '올바른 유튜브 영상 주소를 넣어주세요.');
  await whileBusyInSheet(host, partOf(form, 'button'), NO_SPACE, async () => {
    // The record is keyed by the video id, so excluding a video again replaces its entry: an
    // imported one becomes manual and moves to the top with a new time.
    await withSources(() => excludeSource({ id, title: findKnownVideoRecord(host, id)?.title }));
    // Not reached when the write fails, so the typed link stays in the field.
    form.reset();
    checkNewest(host);
    showChange(host);
  });
}

export function excludeReportedVideo(host: RoomHost, id: string, button: HTMLElement): Promise<void> {
  return whileBusy(button, host, async () => {
    await withSources(
      () => excludeSource({ id, title: button.dataset.copyrightTitle }),
      '제외 목록에 추가하지 못했어요.',
    );
    // The same report may stand in a video's details. If discovery isn't loaded, there is nothing
    // to repaint.
    host.neighbours.ifLoaded('discovery')?.repaintCopyrightReport(id);
    showChange(host);
    host.toast('제외 목록에 추가했어요.');
  });
}

export function liftExclusion(host: RoomHost, id: string, button: HTMLElement): Promise<void> {
  return whileBusy(button, host, async () => {
    // Deletes the entry whatever its reason. A saved link of the same video is not touched.
    await withSources(() => removeSourceExclusion(id));
    showChange(host);
  });
}

// The copyright check

export async function switchCheck(host: RoomHost, { checked }: HTMLInputElement): Promise<void> {
  // Runs once at once and once when saving has settled. Each run reads the options anew, so after
  // a failed save the sheet shows what really holds.
  const show = () => {
    checkNewest(host);
    paintOptions();
    showChange(host);
  };
  const kept = saveCopyrightOptions({ enabled: checked });
  show();
  // `finally` passes a rejection on, so the toast appears only after a successful save.
  await kept.finally(show);
  host.toast(checked ? '저작권 검사 옵션을 켰어요.' : '저작권 검사 옵션을 껐어요.');
}

export async function switchHiding(host: RoomHost, { checked }: HTMLInputElement): Promise<void> {
  const kept = saveCopyrightOptions({ hideRiskyInDiscovery: checked });
  host.render();
  await kept.finally(host.render);
  host.toast(
    readCopyrightOptions().hideRiskyInDiscovery
      ? '금지 문구 감지 영상을 찾기 목록에서 숨깁니다.'
      : '금지 문구 감지 영상 자동 숨김을 해제했어요.',
  );
}

let typingTimer: ReturnType<typeof setTimeout> | undefined;

/** Checks a video and shows its report. Of checks that overlap, the one that began last is shown. */
async function runCopyrightCheckInSheet(host: RoomHost, text: string, refresh: boolean): Promise<void> {
  clearTimeout(typingTimer);
  // Each run writes to an object of its own, and the view points to the newest. If A starts, then
  // B, and A ends first, A's result lands in an object that is no longer painted, and B still
  // shows as busy.
  const check: typeof exclusionsView.check = { query: text, busy: true };
  exclusionsView.check = check;
  paintCheck();
  try {
    check.entry = await fetchCopyrightReport(host, text, { refresh });
  } catch (error) {
    check.error = messageOf(error, '저작권 검사를 완료하지 못했어요.');
  }
  check.busy = false;
  paintCheck();
  // The fetch has put its result into the cache, from which the rows take their badges.
  paintRows(host);
}

export async function checkTypedLink(host: RoomHost, form: HTMLFormElement, fields: FormData): Promise<void> {
  const text = typedText(fields, 'url');
  showError(form, '');
  if (!youtubeVideoId(text)) return refuseLink(form, NO_VIDEO_ID);
  // An explicit request passes over the cached check and asks the server again; the check after
  // typing is content with the cache.
  await runCopyrightCheckInSheet(host, text, true);
}

export function checkAfterTyping(host: RoomHost, field: HTMLInputElement): void {
  const text = field.value.trim();
  // Cleared before the test, so that text which is no longer a valid link also cancels the check
  // that was pending.
  clearTimeout(typingTimer);
  if (!readCopyrightOptions().enabled || !youtubeVideoId(text)) return;
  typingTimer = setTimeout(() => {
    // During the pause the field may have gone, as when the check is switched off, or hold another
    // text.
    if (field.isConnected && field.value.trim() === text) void runCopyrightCheckInSheet(host, text, false);
  }, TYPING_PAUSE_MS);
}

export async function checkRow(host: RoomHost, id: string): Promise<void> {
  const field = document.querySelector<HTMLInputElement>('#copyright-check-url');
  if (field) {
    // Setting the value from code fires no input event, so this starts no second, delayed check.
    field.value = id;
    clearLinkError(host, field);
  }
  await runCopyrightCheckInSheet(host, id, false);
  const behavior = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth';
  document.getElementById('copyright-check-result')?.scrollIntoView({ behavior, block: 'nearest' });
}

/** Asks the server anew, for the report in this sheet or for the one in a video's details. */
export function checkPrecisely(host: RoomHost, id: string, button: HTMLElement): Promise<void> {
  // In the sheet the check has its own busy state and result region. Elsewhere the button shows
  // the progress, and discovery repaints its report.
  if (button.closest('#copyright-check-result')) return runCopyrightCheckInSheet(host, id, true);
  const busy = { toast: host.toast, label: '정밀 확인 중…', failure: '서버 정밀 검사를 완료하지 못했어요.' };
  return whileBusy(button, busy, async () => {
    await fetchCopyrightReport(host, id, { refresh: true });
    host.neighbours.ifLoaded('discovery')?.repaintCopyrightReport(id);
  });
}

// The kept originals

export async function deleteOriginal(host: RoomHost, projectId: string, button: HTMLElement): Promise<void> {
  // `projectId` names the project, not the video. It is looked up at the click, as a painted
  // button can outlast its original.
  const original = keptOriginals(host).find(({ id }) => id === projectId);
  if (!original) return host.toast('삭제할 다운로드 영상을 찾지 못했어요.');
  await deleteOriginals(host, [original], button, {
    question: `'${originalTitle(original)}' 다운로드·보관 원본을 삭제할까요?`,
    done: '다운로드한 원본 영상을 삭제했어요.',
    failure: '영상을 삭제하지 못했어요.',
  });
}

export async function deleteAllOriginals(host: RoomHost, button: HTMLElement): Promise<void> {
  const originals = keptOriginals(host);
  if (!originals.length) return host.toast('삭제할 다운로드 원본 영상이 없어요.');
  await deleteOriginals(host, originals, button, {
    question: `앱에 다운로드·보관된 원본 영상 ${originals.length}개를 모두 삭제할까요?`,
    done: `다운로드한 원본 영상 ${originals.length}개를 모두 삭제했어요.`,
    failure: '원본 영상을 삭제하지 못했어요.',
  });
}

const CONSEQUENCES = '(다운로드 폴더에 저장한 완성 쇼츠는 유지됩니다.)\n이 원본으로 편집하던 프로젝트도 함께 삭제돼요.';

/** Removes originals with their projects, one after another. A failure stops there, and what is left is shown. */
async function deleteOriginals(
  host: RoomHost,
  originals: Project[],
  button: HTMLElement,
  { question, done, failure }: Record<'question' | 'done' | 'failure', string>,
): Promise<void> {
  // Declining leaves everything as it was, without a repaint.
  if (!window.confirm(`${question}\n${CONSEQUENCES}`)) return;
  await whileBusy(button, { toast: host.toast, failure }, async () => {
    for (const { id } of originals) await host.removeProject(id);
    host.toast(done);
  });
  paintOriginals(host);
  // The exclusion rows offer to delete a kept original as well, so they must lose that button too.
  showChange(host);
}
