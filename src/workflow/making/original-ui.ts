/*
 * Shows the chosen video and whether an original is linked to it, and opens the sheet from which
 * one gets linked. The functions for markup only read the draft, the linked original and its
 * preview address. The linking itself is done by the code behind loadOriginals, which the sheet
 * starts to load as it opens, so that it is ready for the press that follows.
 */
import { thumbnailAddress } from '../../bridge/video-links';
import type { Project } from '../../model/project';
import { isSiteImage } from '../../model/video-site';
import { html, type Markup, type MarkupValue } from '../../shared/html';
import { icon } from '../../shared/icons';
import { onAction, onHook, type Rows, whileBusy } from '../../shared/room';
import { workflowDraft } from '../core/draft';
import { accent, applyTypedLink, savedLinks } from '../core/flow';
import { workflowProject } from '../core/original';
import { inlinePlayer, watchLarge } from '../core/player-ui';
import { originalPreview } from '../core/previews';
import type { WorkflowHost } from '../core/workflow-host';

// The chosen video and its original in step 4, and the sheet that connects one.

/** The code that connects an original, which home is painted without. */
export const loadOriginals = () => import('./originals');

/**
 * Both linking rows call loadOriginals at each press. A dynamic import that has succeeded answers
 * later calls with the same module, so this costs a load only once.
 */
export function originalRows(host: WorkflowHost): Rows {
  return {
    clicks: [
      onAction('workflow-select-original', () => workflowOriginalSheet(host)),
      onAction('workflow-original-file', async button => (await loadOriginals()).connectPickedFile(host, button)),
      onHook('data-workflow-original', (id, button) =>
        whileBusy(button, host, async () => (await loadOriginals()).connectKeptOriginal(host, id, button)),
      ),
      onAction('workflow-watch-source', () => watchOriginal(host)),
    ],
  };
}

/**
 * A failure of the early load is swallowed, because the press that needs the code calls
 * loadOriginals again and meets the failure itself.
 */
function workflowOriginalSheet(host: WorkflowHost): void {
  // The browser lets a press open the file chooser only for a moment, which isn't for loading code.
  void loadOriginals().catch(() => undefined);
  // The typed link has to be applied before anything is linked, because an original is tied to the
  // video that the draft names at that time.
  applyTypedLink(host);
  host.render();
  // The same condition as in connectKeptOriginal, which throws for a project of another kind. The
  // two have to stay alike, or the sheet would offer rows that fail.
  const kept = host.projects().filter(({ kind }) => kind === 'file');
  const row = ({ id, title }: Project) =>
    html`<li><button type="button" class="row flow-row" data-workflow-original="${id}"><b>${title}</b><span class="badge">이 원본 연결하기</span></button></li>`;
  host.sheet(
    '원본 영상 선택',
    html`
      <p class="lead">이미 가져온 원본을 선택하거나 폰에서 영상을 가져오세요. 연결 후 ‘쇼츠 만들기 · 결과 확인’을 누릅니다.</p>
      <button type="button" class="button next wide" data-action="workflow-original-file">${icon('phone-video')}폰 폴더에서 원본 가져오기</button>
      ${
        kept.length
          ? html`<section class="group"><h2>앱에 보관된 원본</h2><ul class="rows">${kept.map(row)}</ul></section>`
          : html`<p class="note">아직 가져온 원본이 없어요. 위 버튼으로 영상 파일을 선택하세요.</p>`
      }`,
  );
}

async function watchOriginal(host: WorkflowHost): Promise<void> {
  const original = workflowProject(host);
  // Without an original or a preview of it there is no address, and the press does nothing.
  const address = originalPreview.addressOf(original?.id);
  if (address) await watchLarge(host, 'source', address, workflowDraft().title || original?.title || '원본 영상');
}

/** The picture of the chosen video, over an icon that stands in for it while it can't be loaded. */
function thumbnail(host: WorkflowHost, videoId: string): Markup {
  // The picture of the saved link is taken only if isSiteImage accepts it. Otherwise, as for a
  // video that isn't among the saved links, the address is made from the video's id.
  const own = savedLinks(host).find(({ id }) => id === videoId)?.thumbnail;
  const address = own && isSiteImage(own) ? own : thumbnailAddress(videoId);
  return html`<span class="card-picture flow-thumbnail">${icon('play')}<img src="${address}" alt="" loading="lazy" data-thumbnail></span>`;
}

export function originalControls(host: WorkflowHost): Markup {
  const { id, title } = workflowDraft();
  const original = workflowProject(host);
  const address = originalPreview.addressOf(original?.id);
  // The order decides: a linked original comes first, even if no video is chosen, then a video
  // that still lacks its file, then neither.
  const [help, action] = original
    ? [`연결됨 · ${original.title}`, '원본 영상 바꾸기']
    : id
      ? ['선택한 영상의 원본 파일을 가져와 연결하세요.', '기기 원본 파일 연결']
      : ['아직 원본이 연결되지 않았어요. 먼저 영상을 선택하세요.', '원본 영상 선택'];
  // Each part has its own condition. A linked original without a preview address shows as
  // connected but has no player, and one without a chosen video has no picture.
  return html`
    <div class="panel">
      <h3>1. 원본 영상</h3>
      ${id && html`<div class="flow-video">${thumbnail(host, id)}<div><p class="hint">선택한 영상</p><b>${title || id}</b></div></div>`}
      <p class="status ${original && 'flow-connected'}" id="workflow-original-help" role="status">${help}</p>
      ${
        address &&
        html`
          ${inlinePlayer('source', address)}
          <button type="button" class="button" data-action="workflow-watch-source">${icon('zoom')}원본 크게 재생 · 확대</button>`
      }
      <button type="button" class="button ${accent(host, !original)}" id="workflow-original-select" data-action="workflow-select-original" aria-describedby="workflow-original-help">${icon('phone-video')}${action}</button>
    </div>`;
}

/** What is going to be edited; nothing while neither a video nor an original is chosen. */
export function workflowReadySource(host: WorkflowHost): MarkupValue {
  const { id, title } = workflowDraft();
  const original = workflowProject(host);
  // Either one is enough. An original without a video id gives a panel with its title and no
  // picture, as a picture needs the id.
  if (!id && !original) return undefined;
  return html`
    <section class="panel" aria-label="선택 영상과 편집 준비">
      <div class="flow-video">
        ${id && thumbnail(host, id)}
        <div>
          <b>${title || original?.title || '선택한 영상'}</b>
          <p class="hint">${original ? `원본 연결됨 · ${original.title}` : '유튜브 링크 선택됨 · 원본 파일은 아직 연결되지 않았어요.'}</p>
        </div>
      </div>
    </section>`;
}
