/*
 * Shows the finished video with its texts and the buttons that save it, and answers the clicks on
 * them. The handlers ask workflowOutput for the video when they run, since another one may have
 * become current after the page was painted. A save goes through whileBusy and ends in a toast
 * with its message. followOutputLength works beside this: it corrects the duration on the output
 * itself and has the page rendered again, from which outputCard takes the new badge.
 */
import { findLength } from '../../bridge/video-length';
import { withoutStamp } from '../../model/export-media';
import type { WorkflowOutput } from '../../model/workflow';
import { formatUploadDurationLabel } from '../../shared/durations';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { onAction, outlastDoubleTap, type Rows, whileBusy } from '../../shared/room';
import { workflowDraft } from '../core/draft';
import { accent } from '../core/flow';
import { inlinePlayer, watchLarge } from '../core/player-ui';
import { outputPreview } from '../core/previews';
import type { WorkflowHost } from '../core/workflow-host';
import { uploadCopyPanel } from './copy-ui';
import { savedName, workflowOutput } from './output';

// The download step: the finished video, its texts, and the two ways to save it.

export function uploadRows(host: WorkflowHost): Rows {
  async function copyToFolder(): Promise<string> {
    // Read before the import is awaited, so that the video saved is the one that was current at
    // the click.
    const output = workflowOutput();
    const { saveOutputToFolder } = await import('../../bridge/output');
    return output ? saveOutputToFolder(output.blob, savedName(output)) : '';
  }
  /** A save that the creator has called off has nothing to tell. */
  async function tell(save: Promise<string>): Promise<void> {
    // A failure isn't caught here: it passes on to whileBusy, which holds the toast and the
    // failure text.
    const message = await save;
    if (message) host.toast(message);
  }
  // `save` comes as a function, so that it starts inside whileBusy and not while the rows are
  // being built.
  const onSave = (action: string, save: () => Promise<string>, failure?: string) =>
    onAction(action, button => whileBusy(button, { toast: host.toast, failure }, () => outlastDoubleTap(tell(save()))));
  return {
    clicks: [
      onAction('workflow-watch-output', () => watchOutput(host)),
      onSave('workflow-save-output', async () => (await import('./save')).saveCurrentOutput(host)),
      onSave('workflow-save-folder', copyToFolder, '폴더에 저장하지 못했어요.'),
    ],
  };
}

async function watchOutput(host: WorkflowHost): Promise<void> {
  const output = workflowOutput();
  const address = outputPreview.addressOf(output?.id);
  if (output && address) await watchLarge(host, 'output', address, withoutStamp(output.name));
}

const DAY_SECONDS = 86_400;

/** Makes the badge tell the file's own length, once its player knows it: an export may have broken off. */
export function followOutputLength(host: WorkflowHost, main: HTMLElement, signal: AbortSignal): void {
  // The `await` below lets time pass, so the output is looked up after it and compared with the
  // player's source. A length found for a replaced video is thereby dropped. `src` reads as a full
  // address, which addressOf has to match exactly.
  const follow = async ({ target: player, type }: Event) => {
    if (!(player instanceof HTMLVideoElement && player.matches('[data-workflow-output-preview]'))) return;
    // The search for an unstated length waits for a change of it, and must not be started by one.
    const seconds = type === 'loadedmetadata' ? await findLength(player) : player.duration;
    const output = workflowOutput();
    const isShown = output && player.src === outputPreview.addressOf(output.id);
    // NaN, 0 and a missing length count as unknown, and the day's limit also keeps out Infinity,
    // which a player gives for an unstated length. The last comparison stops a loop: 30 corrected
    // to 12.4 renders once, and the next event with 12.4 does nothing.
    if (!isShown || !seconds || seconds >= DAY_SECONDS || seconds === output.duration) return;
    output.duration = seconds;
    host.render();
  };
  // Media events don't bubble, so `main` hears those of its players only in the capture phase.
  // Listening there also outlasts a render that replaces the player.
  for (const type of ['loadedmetadata', 'durationchange'])
    main.addEventListener(type, follow, { capture: true, signal });
}

export function workflowUploadContent(host: WorkflowHost): Markup {
  const output = workflowOutput();
  // The panel of texts stands here without an output too, because texts can be written for a link;
  // only the save buttons need the file.
  return html`
    <div class="button-line" id="workflow-output-choice">
      <button type="button" class="button small" data-action="upload-pick-saved">${icon('folder')}저장영상에서 가져오기</button>
      <button type="button" class="button small" data-home-saved-tab="finished">${icon('video-library')}완성 영상 보기</button>
    </div>
    ${output ? outputCard(output) : withoutOutput()}
    ${uploadCopyPanel(host)}
    <div class="button-line ${accent(host, Boolean(output)) && 'floating'}">
      <button type="button" class="button ${accent(host, Boolean(output))}" data-action="workflow-save-output" ${!output && 'disabled'}>다운로드 폴더 저장</button>
      <button type="button" class="button" data-action="workflow-save-folder" ${!output && 'disabled'}>폰 폴더 선택 저장</button>
    </div>`;
}

function outputCard(output: WorkflowOutput): Markup {
  const { id, blob, duration, createdAt } = output;
  // Counted in units of 1,048,576 bytes: 5,767,168 bytes show as 5.5 MB. An empty blob gives false
  // in place of a size.
  const size = blob.size > 0 && `${(blob.size / 2 ** 20).toFixed(1)} MB · `;
  return html`
    <div class="panel workflow-output">
      ${inlinePlayer('output', outputPreview.addressOf(id) ?? '')}
      <div>
        <b>${withoutStamp(output.name)}</b>
        <p data-workflow-output-duration>⏱ ${duration ? formatUploadDurationLabel(duration) : '재생 길이 확인 중…'}</p>
        <p class="hint">${size}${new Date(createdAt).toLocaleString('ko-KR', { dateStyle: 'medium', timeStyle: 'short' })}</p>
      </div>
      <button type="button" class="button" data-action="workflow-watch-output">${icon('zoom')}크게 보기 · 글자 확대 재생</button>
    </div>`;
}

function withoutOutput(): Markup {
  const { id, title } = workflowDraft();
  // Choosing a link clears the output but leaves a draft, so either an id or a title is enough to
  // show the selection instead of the empty notice.
  if (!id && !title) {
    return html`<div class="empty">${icon('download')}<p>4단계에서 완성한 영상이나, 위 [저장영상에서 가져오기]로 선택한 영상이 여기에 표시됩니다.</p></div>`;
  }
  return html`
    <div class="panel">
      <b>선택된 영상: ${title}</b>
      <p class="hint">선택한 영상 정보를 바탕으로 제목·설명을 작성합니다. 완성 영상을 저장하려면 위 [저장영상에서 가져오기]를 누르세요.</p>
    </div>`;
}
