/*
 * Runs the import sheet from reading a list to saving its links. The playlist form, the text form
 * and the file picker each hand a read function to one shared preview step, which clears the last
 * result, waits for the read and the library, and draws the counts with an import button. The
 * items behind a preview are kept by its element, so the button finds exactly what was shown above
 * it. Saving then sorts the items again, closes the sheet and moves on to the workflow or the list
 * of saved links, depending on where the sheet was opened.
 */
import { openYouTube } from '../../bridge/sites';
import { SITE_ORIGIN } from '../../bridge/video-links';
import { chooseFiles } from '../../shared/choose-files';
import { NO_SPACE } from '../../shared/durable-setting';
import { html, type Markup, partOf, setMarkup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { type RoomHost, tellFailure, whileBusy } from '../../shared/room';
import { composed, messageOf } from '../../shared/text';
import { finishSheet, isInOpenSheet, showError, typedText, whileBusyInSheet } from '../core/parts-ui';
import { LINK_PAGE, openSavedSources, savedView } from '../core/saved-view';
import { type ImportPlan, planSourceImport, type SourceCandidate } from '../core/source-data';
import { legacySourceIds, NOT_OPENED, saveSources, sources, usableSources } from '../core/sources';
import { parseSourceText, readLinkFile } from './link-list';
import { readPublicPlaylist } from './playlist-import';

// The sheet that brings in many links at once. Every read ends in a preview, and one button saves what is new.

interface Reading {
  /**
   * May still hold repeats: a playlist read passes its entries on as they came, and
   * planSourceImport counts the repeats among them.
   */
  items: SourceCandidate[];
  label: string;
  /** The number of repeats that the reader has already left out. */
  duplicates?: number;
  /**
   * A hint under the counts, which only the playlist read gives.
   */
  note?: string;
}

/** What the button of each preview would import. Every read makes a new preview, and all end with the sheet. */
const previewed = new WeakMap<Element, SourceCandidate[]>();

export const sourceImportSheet = (host: RoomHost) => showSheet(host, 'saved');

/** After this import the workflow goes on at its making step. */
export const workflowImportSheet = (host: RoomHost) => showSheet(host, 'workflow');

/**
 * The origin is written into the sheet's markup instead of being kept in a variable. commitImport
 * reads it back from there, so the attribute name and the value "workflow" must stay the same in
 * both places.
 */
function showSheet(host: RoomHost, origin: 'saved' | 'workflow'): void {
  host.sheet(
    '유튜브 저장 목록 가져오기',
    html`
      <div class="stack library-stack" data-import-origin="${origin}">
        <p class="lead">공개 재생목록은 주소로, 비공개 목록은 직접 내보낸 CSV·TXT 파일 또는 개별 영상 링크로 가져옵니다.</p>
        <form id="source-playlist-form" class="library-line-form">
          <label class="field">공개 재생목록 주소<input type="url" name="playlist" required placeholder="${SITE_ORIGIN}/playlist?list=…" autocomplete="off"></label>
          <button class="button small">목록 읽기</button>
        </form>
        <div class="button-line">
          <button type="button" class="button small" data-action="source-pick-file">${icon('folder')}CSV·TXT 파일 선택</button>
          <button type="button" class="button small" data-action="source-open-takeout">${icon('external')}Google 데이터 내보내기</button>
        </div>
        <p class="hint">내보낸 압축 파일을 풀고 재생목록 CSV를 선택하세요. 나중에 볼 동영상은 자동 동기화되지 않으며, 내보낸 파일에 항목이 있어야 가져올 수 있어요.</p>
        <form id="source-text-form" class="stack library-stack">
          <label class="field">또는 영상 링크 여러 개 붙여넣기<textarea name="text" rows="3" placeholder="한 줄에 하나씩 영상 링크 또는 영상 ID"></textarea></label>
          <button class="button">붙여넣은 목록 읽기</button>
        </form>
        <p id="source-import-error" class="status error form-error" role="status"></p>
        <div id="source-import-preview" aria-live="polite"></div>
      </div>`,
  );
}

export function openDataExport({ toast }: RoomHost): Promise<void> {
  return tellFailure({ toast, failure: '차트를 열 수 없어요.' }, () => openYouTube('takeout'));
}

export function readPlaylistForm(host: RoomHost, form: HTMLFormElement, fields: FormData): Promise<void> {
  // previewSourceItems catches what the read throws, so a failed read is told in the sheet itself,
  // not through whileBusy.
  return whileBusy(partOf(form, 'button'), host, () =>
    previewSourceItems(host, async () => {
      const { title, items } = await readPublicPlaylist(typedText(fields, 'playlist'));
      const note = '공개 피드가 제공하는 항목만 읽었습니다. 전체 목록은 내보낸 CSV 파일을 이용하세요.';
      return { items, label: title || '공개 재생목록', note };
    }),
  );
}

export function readTextForm(host: RoomHost, _form: HTMLFormElement, fields: FormData): Promise<void> {
  // Parsing happens inside the callback so that its errors, such as an unclosed quote or too many
  // links, reach the catch in previewSourceItems.
  return previewSourceItems(host, async () => {
    const list = parseSourceText(String(fields.get('text') ?? ''));
    if (!list.items.length) throw new Error('개별 영상 링크나 영상 ID를 한 줄씩 넣어주세요.');
    return { ...list, label: '붙여넣은 영상 목록' };
  });
}

export function pickSourceFile(host: RoomHost): Promise<void> {
  return previewSourceItems(host, async () => {
    // The last preview has already been cleared when the chooser opens. If no file comes back, the
    // callback answers undefined and the sheet keeps an empty preview.
    const [file] = await chooseFiles('.csv,.txt,text/csv,text/plain');
    return file && { ...(await readLinkFile(file)), label: composed(file.name) };
  });
}

/** Clears the error line and the preview, and answers the place of the new one. A read that began earlier loses its own. */
function beginSourceRead(): HTMLElement | undefined {
  const area = document.getElementById('source-import-preview');
  if (!area) return undefined;
  showError(area, '');
  area.replaceChildren();
  // Each read gets a section of its own. When a second read starts, replaceChildren takes the
  // first one's section out of the page, and that is how the slower read later finds out that it
  // is outdated.
  return area.appendChild(document.createElement('section'));
}

async function previewSourceItems(host: RoomHost, read: () => Promise<Reading | undefined>): Promise<void> {
  const preview = beginSourceRead();
  if (!preview) return;
  try {
    const reading = await read();
    if (!reading) return;
    // The saved and the excluded links must be there before the plan is made, or known videos
    // would be counted as new.
    await usableSources(NOT_OPENED);
    // The sheet may have been closed, or another read begun, during the waits above. The result is
    // then dropped without a word.
    if (!isInOpenSheet(preview)) return;
    const plan = planSourceImport(reading.items, sources.bookmarks, sources.exclusions, legacySourceIds(host));
    // Stores all the items read, not only the new ones, because saveSources does its own sorting
    // when the button is pressed.
    previewed.set(preview, reading.items);
    preview.className = 'inset stack';
    setMarkup(preview, previewMarkup(reading, plan));
    preview.scrollIntoView({ block: 'nearest' });
  } catch (error) {
    showError(preview, messageOf(error, '목록을 읽지 못했어요. 다시 시도해주세요.'));
  }
}

/**
 * Repeats are added up from two places: those the reader dropped and those the plan found. A
 * pasted list with 2 repeats has lost them before planning, so it shows 2 + 0; a playlist with 2
 * repeats shows 0 + 2. At most five new titles are listed, while the count above them covers all.
 */
function previewMarkup({ label, duplicates = 0, note }: Reading, { added, skipped, duplicate }: ImportPlan): Markup {
  const commit = added.length ? `새 링크 ${added.length}개 가져오기` : '새로 가져올 항목이 없어요';
  return html`
    <h3 class="library-title">${label}</h3>
    <p>새 링크 <b>${added.length}개</b> · 가져옴·제외 ${skipped}개 · 목록 안 중복 ${duplicates + duplicate}개</p>
    ${note && html`<small class="hint">${note}</small>`}
    ${added.length > 0 && html`<ul class="hint">${added.slice(0, 5).map(({ title }) => html`<li class="library-one-line">${title}</li>`)}</ul>`}
    <button type="button" class="button next" data-action="source-import-commit" ${!added.length && 'disabled'}>${commit}</button>`;
}

export async function commitImport(host: RoomHost, button: HTMLElement): Promise<void> {
  // The key is the button's direct parent, so the button has to stay a direct child of the preview
  // section. Without an entry nothing is imported.
  const items = button.parentElement && previewed.get(button.parentElement);
  if (!items) return;
  // Looked up before the sheet is finished, while the button still sits inside the element that
  // carries the origin.
  const isFromWorkflow = button.closest('[data-import-origin="workflow"]') !== null;
  await whileBusyInSheet(host, button, NO_SPACE, async () => {
    // These counts come from the save and can differ from the preview's if the library has changed
    // since.
    const { added, skipped, duplicate } = await saveSources(host, items);
    // Puts the list back to its first page length before it is opened.
    savedView.sourceListLimit = LINK_PAGE;
    finishSheet(host, button);
    if (isFromWorkflow) (await host.neighbours.load('workflow')).goFlowStep(4);
    else await openSavedSources(host);
    host.toast(`새 링크 ${added.length}개 가져옴 · 중복·제외 ${skipped + duplicate}개 건너뜀`);
  });
}
