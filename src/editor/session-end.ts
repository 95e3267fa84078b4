import { releaseVideoDecoders } from '../bridge/video-decoders';
import { html, setMarkup } from '../shared/html';
import { messageOf } from '../shared/text';
import { repaint } from './core/changed';
import type { EditorState } from './core/state';
import { endTyping } from './keyboard';
import { hasChanges, persist, storingAtRest } from './storing';

type HowClosed = NonNullable<Parameters<SessionEnd['close']>[0]>;

declare module './core/state' {
  interface EditorCalls extends SessionEnd {}
}

interface SessionEnd {
  /** Stores `p`; fails with the sentence of `save`. */
  persist(): Promise<void>;
  /** Stores the work after a moment without another call, as every touch and key makes one. For work that ends without. */
  storeSoon(): void;
  /** Asks the editor to close; only the dialog tells whether it did. With `spawningChild` a batch job takes over. */
  close(options?: { userBack?: boolean; spawningChild?: boolean }): Promise<void>;
}

/** The calls that store the project and leave the editor. */
export function sessionEnd(editor: EditorState): SessionEnd {
  return {
    persist: () => persist(editor),
    storeSoon: storingAtRest(editor),
    close: (how = {}) => close(editor, how),
  };
}

/** Saves in a row before a closing editor believes that somebody else changes its project. */
const MAX_SAVES = 5;

async function close(editor: EditorState, how: HowClosed): Promise<void> {
  if (editor.closing || editor.abort.signal.aborted) return;
  endTyping(editor);
  if (how.userBack && (backToTab(editor) || backToResult(editor))) return;
  if (editor.exporting) {
    editor.cancelExport();
    return;
  }
  editor.closing = true;
  editor.finishTrimEdit();
  try {
    for (let saves = 0; saves < MAX_SAVES && hasChanges(editor); saves += 1) await editor.persist();
  } catch (error) {
    editor.closing = false;
    editor.toast(messageOf(error, '작업을 보관하지 못했어요. 다시 시도해주세요.'));
    askToLeave(editor);
    return;
  }
  end(editor, how);
}

/** Goes back to the tab from which the creator had jumped to a text. False when there was no jump. */
export function backToTab(editor: EditorState): boolean {
  const { jumpedFromTab } = editor;
  if (!jumpedFromTab || jumpedFromTab === editor.tab) return false;
  editor.tab = jumpedFromTab;
  editor.jumpedFromTab = undefined;
  repaint(editor);
  return true;
}

function backToResult(editor: EditorState): boolean {
  const { recentExport } = editor;
  if (!editor.jumpedFromExportResult || !recentExport || editor.find('.export-overlay')) return false;
  editor.jumpedFromExportResult = false;
  editor.recoveryDismissed = false;
  editor.showExportResult(recentExport);
  return true;
}

/**
 * Asks whether to leave without storing. Space can only be freed outside of the editor, so a project that can't be
 * stored must not lock the creator in.
 */
function askToLeave(editor: EditorState): void {
  if (editor.find('.leave-question')) return;
  const question = document.createElement('dialog');
  question.className = 'sheet leave-question';
  question.ariaLabel = '저장하지 않고 나갈까요?';
  setMarkup(
    question,
    html`
      <form method="dialog">
        <h2>저장하지 않고 나갈까요?</h2>
        <p class="lead">마지막으로 보관한 뒤에 바꾼 내용이 사라져요.</p>
        <div class="pair">
          <button class="button">계속 편집</button>
          <button class="button danger" value="leave">나가기</button>
        </div>
      </form>`,
  );
  editor.on(question, 'close', () => {
    question.remove();
    if (question.returnValue === 'leave') end(editor, { userBack: true });
  });
  editor.dialog.append(question);
  question.showModal();
}

function end(editor: EditorState, { userBack = false, spawningChild = false }: HowClosed): void {
  const { dialog, context } = editor;
  releaseEditor(editor);
  dialog.close();
  setMarkup(dialog, html``);
  if (spawningChild) return;
  context.onClose?.({ userBack });
  if (userBack) context.onBackClose?.();
}

/** Gives back all that an editor holds: players, readers, listeners, addresses. */
export function releaseEditor(editor: EditorState): void {
  const { video, abort, objectURL, exportURL } = editor;
  editor.previewInspector?.close();
  editor.subtitleEditor?.close();
  editor.rangePreview?.destroy();
  editor.trimmer?.destroy();
  editor.transcriptView?.destroy();
  editor.waveform?.close();
  editor.bgmPreview.dispose();
  editor.cancelExport();
  editor.stopExportPreview();
  editor.captionController?.abort();
  abort.abort();
  cancelAnimationFrame(editor.previewFrame ?? 0);
  for (const address of [objectURL, exportURL]) if (address) URL.revokeObjectURL(address);
  editor.audio?.ctx.close().catch(() => undefined);
  if (video) releaseVideoDecoders([video]);
}
