import { download } from '../bridge/output';
import { cutText } from '../shared/text';
import type { ParagraphType } from './document/schema';
import { openScriptDocument } from './document/script-document';
import {
  MAX_TITLE_LENGTH,
  markdownFile,
  type ScriptStats,
  type ScriptStatus,
  scriptStats,
  type TemplateName,
  writingTemplates,
} from './script-data';
import { forgetUnsavedScript, keepUnsavedScript, readScript, unsavedScript, writeScript } from './script-store';

export interface ScriptEditorOptions {
  /** The id of a project, or the key of the idea note. */
  key: string;
  /** The title of a new document, and the one that counts while the document's own is empty. */
  title: string;
  onStatus?(status: ScriptStatus): void;
  onStats?(stats: ScriptStats): void;
  /** Something could not be stored. */
  onError?(message: string): void;
  /** Told at the end of the mount, and when another window has changed it. */
  onTitle?(title: string): void;
  onSelection?(text: string): void;
  /** Takes the Markdown file in place of a download. */
  onExport?(file: Blob, name: string): unknown;
}

export interface ScriptEditorView {
  /** Appends a paragraph as an undo step of its own, and puts the caret into it. */
  addParagraph(type?: ParagraphType, text?: string): void;
  /** Appends a writing template as one undo step. */
  insertTemplate(name: TemplateName): void;
  /** Answers what `onExport` answers. */
  exportText(): unknown;
  /** The body as plain text, one line for each block. */
  content(): string;
  /** Writes at once what isn't stored yet, and settles with the last write. */
  save(): Promise<void>;
  rename(title: string): void;
  undo(): void;
  redo(): void;
  /** Writes what isn't stored yet, then removes the editor. It never fails. */
  dispose(): Promise<void>;
}

/** A pause in the typing that is long enough for a save. */
const AUTOSAVE_MS = 500;
/** A killed browser takes two seconds of typing at most, those of the write included. */
const LONGEST_WAIT_MS = 1500;
const INVITATION = '여기를 눌러 첫 문장을 써보세요. 막막하다면 대본 틀을 골라 시작해도 좋아요.';
const NOT_STORED = '대본을 저장할 수 없어요. 기기 저장 공간을 확인해주세요.';

/**
 * Shows the script of a key in the host, where it saves by itself. Answers nothing when the host has left the page
 * meanwhile. A mount that fails leaves nothing behind, and the record as it was.
 */
export async function mountScriptEditor(
  host: HTMLElement,
  options: ScriptEditorOptions,
): Promise<ScriptEditorView | undefined> {
  const { key, onStatus, onStats, onError, onTitle, onSelection, onExport = download } = options;
  const record = await readScript(key);
  if (!host.isConnected) return undefined;
  const unsaved = unsavedScript(key);

  /** How many edits there were, and how many of them are stored. A new document is one edit. */
  let edits = record && !unsaved ? 0 : 1;
  let storedEdits = 0;
  let autosave: ReturnType<typeof setTimeout> | undefined;
  let unsavedSince: number | undefined;
  let lastWrite = Promise.resolve();
  let disposal: Promise<void> | undefined;
  let isDisposed = false;
  const tracking = new AbortController();
  const { signal } = tracking;

  const script = openScriptDocument({
    stored: [record?.update, unsaved],
    title: options.title,
    placeholder: INVITATION,
    onAttachmentFailure: () => onError?.(NOT_STORED),
    onEdit() {
      if (signal.aborted) return;
      edits += 1;
      onStatus?.('editing');
      reportStats();
      clearTimeout(autosave);
      unsavedSince ??= performance.now();
      const longest = unsavedSince + LONGEST_WAIT_MS - performance.now();
      autosave = setTimeout(saveQuietly, Math.min(AUTOSAVE_MS, longest));
    },
  });
  const title = () => script.title() || options.title;
  const content = () => script.lines().join('\n');
  const reportStats = () => onStats?.(scriptStats(script.lines()));
  const saveQuietly = () => save().catch(() => undefined);

  function save(): Promise<void> {
    clearTimeout(autosave);
    unsavedSince = undefined;
    if (edits > storedEdits && !isDisposed) lastWrite = write(edits);
    return lastWrite;
  }

  /** The page may be about to go, and the write with it. */
  function saveBeforeLeaving(): void {
    if (edits > storedEdits) keepUnsavedScript(key, script.merge());
    saveQuietly();
  }

  async function write(covered: number): Promise<void> {
    onStatus?.('saving');
    const titleBefore = title();
    try {
      await writeScript(key, stored => ({
        update: script.merge(stored?.update),
        updatedAt: Date.now(),
        title: title(),
      }));
    } catch (error) {
      onStatus?.('error');
      onError?.(NOT_STORED);
      throw error;
    }
    storedEdits = covered;
    // Another window's title and lines may have come in with the write.
    if (title() !== titleBefore) onTitle?.(title());
    if (edits > covered) return;
    forgetUnsavedScript(key);
    reportStats();
    onStatus?.('saved');
  }

  function release(): void {
    tracking.abort();
    isDisposed = true;
    script.destroy();
  }

  async function dispose(): Promise<void> {
    tracking.abort();
    await saveQuietly();
    release();
  }

  host.replaceChildren(script.element);
  const reportSelection = () =>
    host.contains(getSelection()?.anchorNode ?? null) && onSelection?.(script.selectedText());
  document.addEventListener('selectionchange', reportSelection, { signal });
  document.addEventListener('visibilitychange', () => document.hidden && saveBeforeLeaving(), { signal });
  window.addEventListener('beforeunload', saveBeforeLeaving, { signal });
  reportStats();
  onTitle?.(title());
  onStatus?.(edits ? 'editing' : 'saved');
  await save().catch(error => {
    release();
    throw error;
  });

  return {
    addParagraph(type = 'text', text = '') {
      script.append([[type, text]]);
      script.focusEnd();
    },
    insertTemplate(name) {
      if (Object.hasOwn(writingTemplates, name)) script.append(writingTemplates[name]);
    },
    exportText() {
      const { file, name } = markdownFile(title(), content());
      return onExport(file, name);
    },
    content,
    save,
    rename: text => script.setTitle(cutText(text, MAX_TITLE_LENGTH)),
    undo: script.undo,
    redo: script.redo,
    dispose: () => (disposal ??= dispose()),
  };
}
