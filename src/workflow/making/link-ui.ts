/*
 * Turns a pasted, typed or saved link into the draft's video. Pasted and typed texts both pass
 * through confirmLink, which applies the link and goes on to step 4; saved ones are found by id
 * and handed to workflowPickSource. The same row builder fills the sheet when it opens and at each
 * change of the search.
 */
import { readClipboardText } from '../../bridge/native-platform';
import { shortLink } from '../../bridge/video-links';
import type { SavedSource } from '../../model/sources';
import { html, type Markup, partOf } from '../../shared/html';
import { icon } from '../../shared/icons';
import { patchMarkup } from '../../shared/patch';
import { onAction, onHook, type Rows } from '../../shared/room';
import { workflowDraft } from '../core/draft';
import { applyWorkflowLink, goFlowStep, savedLinks, workflowPickSource } from '../core/flow';
import type { WorkflowHost } from '../core/workflow-host';

// Choosing the video by its link: a pasted one, a typed one, or a saved one.

const linkField = () => document.querySelector<HTMLInputElement>('#workflow-url');

export function linkRows(host: WorkflowHost): Rows {
  // An id that is no longer among the saved links is passed on as an empty object.
  const pick = (id: string) => workflowPickSource(host, savedLinks(host).find(link => link.id === id) ?? {});
  // Replaces the result list alone. The search field lies outside it and keeps its text and cursor
  // while the user types.
  const search = (query: string) =>
    patchMarkup(partOf(document, '#workflow-source-results'), workflowSourceRows(host, query));
  return {
    clicks: [
      onAction('workflow-paste', () => pasteLink(host)),
      onAction('workflow-confirm-link', () => confirmLink(host, linkField()?.value ?? '')),
      onHook('data-workflow-source', pick),
    ],
    inputs: [{ field: '#workflow-source-search', run: field => search(field.value) }],
  };
}

/** Fails at once for a text that names no video. */
function confirmLink(host: WorkflowHost, text: string): Promise<void> {
  // The function is not async, so a throw for a bad text leaves it here, before the step changes.
  // What is returned is the promise of the keeping, which is still open when step 4 is shown.
  const kept = applyWorkflowLink(host, text);
  goFlowStep(host, 4);
  // The toast waits for the keeping, so a link that could not be stored is not reported as
  // applied.
  return kept.then(() => host.toast('링크를 쇼츠 만들기에 적용했어요.'));
}

async function pasteLink(host: WorkflowHost): Promise<void> {
  // Held outside the try, so that the two kinds of failure can be told apart.
  let confirming: Promise<void>;
  try {
    // Not awaited here on purpose. The catch covers an unreadable clipboard and a text that names
    // no video; for both, the hint to paste by hand fits.
    confirming = confirmLink(host, await readClipboardText());
  } catch {
    host.toast('입력창을 길게 눌러 유튜브 링크를 붙여넣어주세요.');
    linkField()?.focus();
    return;
  }
  // A failure to store the link comes out here and goes on to the caller, without the hint about
  // pasting.
  await confirming;
}

export function linkBox(): Markup {
  const { id, url, title } = workflowDraft();
  // The field shows the url kept in the draft. The line below names the video by its title, or by
  // its id as long as there is no title.
  return html`
    <section class="panel" aria-label="링크 붙여넣기">
      <h3>링크 붙여넣기</h3>
      <label class="field">유튜브 영상 링크<input id="workflow-url" value="${url}" placeholder="${shortLink('')}…" inputmode="url" autocomplete="off" autocapitalize="off" spellcheck="false"></label>
      <div class="button-line">
        <button type="button" class="button" data-action="workflow-paste">${icon('clipboard')}붙여넣기</button>
        <button type="button" class="button" data-action="workflow-confirm-link">${icon('link')}링크 적용</button>
      </div>
      <p class="hint">${id ? `✓ ${title || id}` : '유튜브 링크를 붙여넣거나 폰의 원본 영상으로 시작하세요.'}</p>
    </section>`;
}

/** The sheet that picks one of the saved links as the draft's video. */
export function workflowSourcesSheet(host: WorkflowHost): void {
  // The list starts with an empty query, which each title contains, so the saved links show at
  // once up to the limit of rows.
  host.sheet(
    '가져온 링크 선택',
    html`
      <div class="stack flow-stack">
        <label class="search-field">
          ${icon('search')}
          <input type="search" id="workflow-source-search" placeholder="제목·영상 ID 검색" aria-label="가져온 링크 검색" autocomplete="off">
        </label>
        <div id="workflow-source-results">${workflowSourceRows(host, '')}</div>
      </div>`,
  );
}

/**
 * Applied after the search: with 250 saved links the 101st isn't listed at first, but a query that
 * narrows the matches brings it up.
 */
const MOST_ROWS = 100;

function workflowSourceRows(host: WorkflowHost, query: string): Markup {
  // Query, id and title are all lowered, so an id can be found without regard to its capitals.
  const wanted = query.toLocaleLowerCase();
  const found = savedLinks(host).filter(({ id, title }) =>
    [id, title].some(text => text.toLocaleLowerCase().includes(wanted)),
  );
  // The same note stands for an empty library and for a search without a match.
  if (!found.length) return html`<p class="note">먼저 저장 목록이나 개별 영상 링크를 가져와주세요.</p>`;
  // The button carries the id, which the row for data-workflow-source in linkRows takes to find
  // the link again.
  const row = ({ id, title }: SavedSource) =>
    html`<li><button type="button" class="row flow-row" data-workflow-source="${id}"><b>${title}</b>${icon('chevron')}</button></li>`;
  return html`<ul class="rows">${found.slice(0, MOST_ROWS).map(row)}</ul>`;
}
