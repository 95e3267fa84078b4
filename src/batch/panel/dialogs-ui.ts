/*
 * Opens the modal sheets and the full-screen viewer that lie over the batch panel. Sheets go
 * through `openSheet`, which is handed `state.closing` so that they end with the panel, and which
 * gives back the sheet's own signal. Callers hang their answer or their cleanup on that signal, so
 * it runs whichever way the sheet was closed. `watchResult` uses the shared viewer instead, and so
 * has to tie it to `state.closing` by itself.
 */
import { releaseVideoDecoders, suspendVideoPreviews } from '../../bridge/video-decoders';
import { openVideoViewer } from '../../dialogs/video-viewer';
import type { BatchClip } from '../../model/batch-job';
import type { TimeSpan } from '../../model/ranges';
import { onAbort } from '../../shared/abort';
import { type OwnSheet, openOwnSheet } from '../../shared/dialog';
import { formatDuration } from '../../shared/durations';
import { html, type Markup, partOf } from '../../shared/html';
import { icon } from '../../shared/icons';
import { type EditOptions, edit } from '../clips/editing';
import { perform } from '../core/panel-lock';
import { jobOf, type PanelState, sourceOf } from '../core/state';

// What opens over the panel, and closes with it at the latest.

/** Shows a modal sheet inside the panel, whose players it pauses. */
export function openSheet(state: PanelState, label: string, content: Markup): OwnSheet {
  // Runs before the new sheet is put into the same dialog, so a video inside that sheet is not
  // among the paused ones.
  for (const player of state.dialog.querySelectorAll('video')) player.pause();
  return openOwnSheet({ parent: state.dialog, className: 'batch-sheet', label, signal: state.closing }, content);
}

/** Asks whether the job is to be deleted. */
export function confirmDelete(state: PanelState, name: string): Promise<boolean> {
  const { dialog, signal } = openSheet(
    state,
    '이 작업 삭제',
    html`
      <form method="dialog">
        <div class="sheet-head"><h2>이 작업 삭제</h2></div>
        <p class="lead">‘${name}’ 작업과 이 작업의 원본 보관 사본·결과를 삭제할까요? 다운로드한 영상은 유지됩니다.</p>
        <div class="pair"><button class="button">취소</button><button class="button danger" value="delete">삭제하기</button></div>
      </form>`,
  );
  // The form's method is "dialog", so the pressed button's value becomes `returnValue`: "delete"
  // gives true. The cancel button has no value and Escape sets none, so both give false. Waiting
  // for the signal instead of a press means the promise settles on those ways out too.
  return new Promise(resolve => onAbort(signal, () => resolve(dialog.returnValue === 'delete')));
}

const CONTEXT_SECONDS = 5;

/** Plays a clip's range in the source, alone or with what comes before and after it. */
export function previewSource(state: PanelState, clip: BatchClip): void {
  const { start, end, title } = clip;
  // Clamped to the source: in a film of 22 seconds, a clip from 3 to 20 gets 0 to 22 and not -2 to
  // 25.
  const around = {
    start: Math.max(0, start - CONTEXT_SECONDS),
    end: Math.min(state.sourceDuration, end + CONTEXT_SECONDS),
  };
  // Both comparisons include equality, so a line that ends just where the context begins is still
  // listed.
  const lines = jobOf(state).transcript.filter(line => line.end >= around.start && line.start <= around.end);
  const address = URL.createObjectURL(sourceOf(state));
  const { dialog, signal, close } = openSheet(
    state,
    '원본 구간 미리보기',
    html`
      <div class="sheet-head"><h2>${title}</h2><button type="button" class="icon-button" data-source="close" aria-label="원본 구간 미리보기 닫기">${icon('x')}</button></div>
      <div class="stack">
        <video controls playsinline src="${address}" aria-label="원본 영상"></video>
        <p>원본 ${formatDuration(start)} → ${formatDuration(end)}</p>
        <div class="batch-pair">
          <button type="button" class="button small" data-source="context">앞뒤 5초 문맥 보기</button>
          <button type="button" class="button small" data-source="cut">선택 구간만 보기</button>
        </div>
        <div class="hint">${lines.length ? lines.map(line => html`<p>${formatDuration(line.start)} ${line.text}</p>`) : '직접 원본의 앞뒤 문맥을 확인하세요.'}</div>
      </div>`,
  );
  const video = partOf<HTMLVideoElement>(dialog, 'video');
  // Shared by `play`, which sets it, and the timeupdate listener, which pauses there. It starts at
  // the clip's end, so the limit also holds before a button was pressed.
  let stopAt = end;
  function play(range: TimeSpan): void {
    stopAt = range.end;
    video.currentTime = range.start;
    // The promise is rejected when the browser refuses to start by itself or a pause comes in
    // between. Neither matters here, as the controls remain.
    video.play().catch(() => undefined);
  }
  const presses = { close, context: () => play(around), cut: () => play(clip) };
  // The keys are the `data-source` words in the markup above; a new button needs its word in both
  // places.
  for (const [word, run] of Object.entries(presses))
    partOf(dialog, `[data-source="${word}"]`).addEventListener('click', run);
  // Waits for the metadata, before which the element has no timeline to seek in.
  video.addEventListener('loadedmetadata', presses.cut, { once: true });
  video.addEventListener('timeupdate', () => video.currentTime >= stopAt && video.pause());
  // The object URL keeps the source alive until it is revoked, so this must run on closing; the
  // player lets go of it first.
  onAbort(signal, () => {
    releaseVideoDecoders([video]);
    URL.revokeObjectURL(address);
  });
}

/** Shows a finished short on the whole screen, from where its card has played to. */
export function watchResult(state: PanelState, clipId: string): void {
  const output = state.outputs.get(clipId)?.output;
  if (!output) return;
  // Read before the previews are suspended below, while the card's player still has its position.
  const startTime = state.dialog.querySelector<HTMLVideoElement>(`[data-batch-player="${clipId}"] video`)?.currentTime;
  const editing = (label: string, options?: EditOptions) => ({
    label,
    run(viewer: HTMLDialogElement) {
      viewer.close();
      return perform(state, () => edit(state, clipId, options));
    },
  });
  const viewer = openVideoViewer({
    source: output.blob,
    title: output.name,
    icon,
    toast: state.host.toast,
    startTime,
    actions: [editing('편집·자르기'), editing('제목·자막 편집', { dialog: 'captions' })],
  });
  // The listener hangs on `state.closing`, so previews are not restored in a panel that is itself
  // going away.
  const restore = suspendVideoPreviews(state.dialog.querySelectorAll<HTMLVideoElement>('[data-batch-player] video'));
  viewer.addEventListener('close', restore, { signal: state.closing });
  onAbort(state.closing, () => viewer.close());
}
