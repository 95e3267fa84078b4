/*
 * Answers the controls of the upload copy panel: copying, pasting, typing, choosing a language,
 * and starting or stopping the AI. The handlers ask `currentUploadCopy` for the state when they
 * run and don't keep it, since another video, channel or language brings another state.
 */
import { readClipboardText, writeClipboardText } from '../../bridge/native-platform';
import { isNative } from '../../bridge/plugins';
import type { UploadCopy } from '../../model/planning';
import { onAction, onHook, type Rows, tellFailure } from '../../shared/room';
import { cutText } from '../../shared/text';
import { changeDraft } from '../core/draft';
import type { WorkflowHost } from '../core/workflow-host';
import { currentUploadCopy, dropUploadCopy } from './copy-state';
import { COPY_FIELDS, copyFieldId, syncUploadCopyUI, UPLOAD_LANGUAGES } from './copy-ui';
import { ensureAutoUploadCopy, refineUploadCopy } from './copy-writer';
import { COPY_LIMITS } from './upload-copy-data';

/** What the controls of the copy panel do. */
export function copyRows(host: WorkflowHost): Rows {
  const onField = (hook: `data-${string}`, run: (host: WorkflowHost, field: keyof UploadCopy) => unknown) =>
    onHook(hook, name => {
      // The name comes from the markup. One that isn't a known field runs nothing.
      const field = COPY_FIELDS.find(known => known === name);
      const failure = '입력창을 길게 눌러 복사·붙여넣기해주세요.';
      return field && tellFailure({ toast: host.toast, failure }, () => run(host, field));
    });
  return {
    clicks: [
      onField('data-upload-copy', copyText),
      onField('data-upload-paste', pasteText),
      onHook('data-upload-lang', id => chooseLanguage(host, id)),
      onAction('upload-copy-ai', () => refineUploadCopy(host)),
      onAction('upload-copy-cancel', () => cancelWriting(host)),
    ],
    inputs: COPY_FIELDS.map(field => ({
      field: `#${copyFieldId(field)}`,
      async run({ value }) {
        // `type` changes the texts at once and resolves when storing has ended. The first sync
        // shows the change without that wait; the second shows the status line again, where a
        // refusal by the store is told.
        const kept = currentUploadCopy(host).type(field, value);
        syncUploadCopyUI(host);
        await kept;
        syncUploadCopyUI(host);
      },
    })),
  };
}

async function copyText(host: WorkflowHost, field: keyof UploadCopy): Promise<void> {
  const text = currentUploadCopy(host).copy[field];
  if (!text.trim()) throw new Error('복사할 문구를 입력해주세요.');
  await writeClipboardText(text);
  host.toast(`${field === 'title' ? '제목을' : '설명을'} 복사했어요. 유튜브 입력창에 붙여넣으세요.`);
}

async function pasteText(host: WorkflowHost, field: keyof UploadCopy): Promise<void> {
  const state = currentUploadCopy(host);
  const text = await readClipboardText();
  // Reading the clipboard takes time. If the video, channel or language changed meanwhile, the
  // text belongs to a state that has been left, so it is dropped.
  if (state !== currentUploadCopy(host)) return;
  // A title has one line, so a run of line breaks becomes a single space: "a\r\n\r\nb" turns into
  // "a b".
  const line = field === 'title' ? text.replace(/[\r\n]+/g, ' ') : text;
  await state.type(field, cutText(line, COPY_LIMITS[field]));
  // Pasting bypasses the input, so the field has to be given its new value too. While typing it
  // already has it.
  syncUploadCopyUI(host, { values: true });
}

async function chooseLanguage(host: WorkflowHost, id: string): Promise<void> {
  const language = UPLOAD_LANGUAGES.find(known => known.id === id)?.id;
  if (!language) return;
  // The language is part of the key of the texts, so the draft changes before the old state is
  // dropped and the page is rendered for the new one.
  changeDraft({ uploadLanguage: language });
  dropUploadCopy();
  host.render();
  // Outside the native app only Korean texts are written without being asked for.
  if (isNative() || language === 'ko') await ensureAutoUploadCopy(host);
}

function cancelWriting(host: WorkflowHost): void {
  currentUploadCopy(host).cancelWriting();
  // The pressed button is about to go.
  document.querySelector<HTMLElement>('[data-action="upload-copy-ai"]')?.focus();
}
