import { defaultVideoTitle } from '../../bridge/video-links';
import type { UploadCopy, UploadCopySource } from '../../model/planning';
import { loadSelectableYoutubeChannels } from '../channels/connected-channels';
import { workflowDraft } from '../core/draft';
import { workflowProject } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';
import { workflowOutput } from './output';
import {
  acceptGeneratedCopy,
  type StoredCopy,
  storedUploadCopy,
  type UploadCopyTarget,
  uploadCopySource,
  uploadCopyTarget,
} from './upload-copy-data';

/** What a model has written, and its name. */
export interface WrittenCopy {
  copy: UploadCopy;
  engine: string;
}

/** The title and description of one video for one target, and the write that may be running for them. */
export class UploadCopyState {
  readonly key: string;
  readonly target: UploadCopyTarget;
  readonly source: UploadCopySource;
  copy: UploadCopy;
  /** Who wrote the copy; empty while there is none. */
  engine: string;
  /** Counts the changes of the copy, so that a write can tell whether the creator was quicker. */
  revision = 0;
  /** The status line. */
  message = '';
  /** Cancels the running write; absent while there is none. */
  writing?: AbortController;
  readonly #stored;
  readonly #left = new AbortController();
  /** The one automatic write is still to be made. */
  #isUnwritten: boolean;
  /** The store has refused a text, which is written again with the next one. */
  #isRefused = false;

  constructor(key: string, target: UploadCopyTarget, source: UploadCopySource, repaint: () => void) {
    this.key = key;
    this.target = target;
    this.source = source;
    this.#stored = storedUploadCopy(key);
    const { title, description, engine } = this.#stored.read();
    this.copy = { title, description };
    this.engine = engine;
    this.#isUnwritten = engine === '' || engine === 'legacy';
    this.#stored.follow(theirs => {
      this.#follow(theirs);
      repaint();
    }, this.#left.signal);
  }

  /** The creator has typed the texts, or one of them. */
  get isTyped(): boolean {
    return this.engine === 'manual' && Object.values(this.copy).some(text => text.trim());
  }

  /** Takes a text that the creator has typed or pasted. It wins over a write that is running. */
  type(field: keyof UploadCopy, text: string): Promise<void> {
    Object.assign(this, { copy: { ...this.copy, [field]: text }, engine: 'manual', message: '' });
    this.revision += 1;
    return this.#keep({ [field]: text });
  }

  /** Answers whether the texts are to be written without being asked for, which is so once. */
  takeAutomaticWrite(): boolean {
    const isDue = this.#isUnwritten;
    this.#isUnwritten = false;
    return isDue;
  }

  /** Empties the texts for a write that follows. */
  clear(): void {
    this.copy = { title: '', description: '' };
    this.revision += 1;
    this.#isUnwritten = false;
  }

  /** Takes what a model has written since `revision`, and answers whether it did: the creator's own texts stay. */
  async accept(revision: number, { copy, engine }: WrittenCopy): Promise<boolean> {
    if (!acceptGeneratedCopy(this, revision, copy)) return false;
    this.engine = engine;
    await this.#keep(this.copy);
    return true;
  }

  /** Ends all that is under way for these texts. */
  leave(): void {
    this.writing?.abort();
    this.#left.abort();
  }

  #follow({ title, description, engine }: StoredCopy): void {
    if (this.#isRefused || (title === this.copy.title && description === this.copy.description)) return;
    Object.assign(this, { copy: { title, description }, engine });
    this.revision += 1;
  }

  /** Stores the texts that have changed. A refusal is told in the status line. */
  async #keep(texts: Partial<UploadCopy>): Promise<void> {
    const { engine } = this;
    const changed = this.#isRefused ? this.copy : texts;
    try {
      await this.#stored.change(stored => ({ ...stored, ...changed, engine }));
      if (changed === this.copy) this.#isRefused = false;
    } catch {
      this.#isRefused = true;
      this.message = '문구를 기기에 보관하지 못했어요. 닫기 전에 복사해주세요.';
    }
  }
}

let state: UploadCopyState | undefined;

/** The state for the present video, channel and language. When one of them has changed, the old one's write ends. */
export function currentUploadCopy(host: WorkflowHost): UploadCopyState {
  const target = uploadCopyTarget(workflowDraft(), loadSelectableYoutubeChannels());
  const key = `${videoKey()}:channel-v2:${target.scope}`;
  if (state?.key === key) return state;
  dropUploadCopy();
  state = new UploadCopyState(key, target, copySource(host), host.render);
  return state;
}

export function dropUploadCopy(): void {
  state?.leave();
  state = undefined;
}

function videoKey(): string {
  const output = workflowOutput();
  if (output) return output.exportId ? `export:${output.exportId}` : `output:${output.id || output.createdAt}`;
  const { id, projectId } = workflowDraft();
  return `draft:${id ? `source:${id}` : projectId || 'active-draft'}`;
}

function copySource(host: WorkflowHost): UploadCopySource {
  const output = workflowOutput();
  if (output) return output.uploadSource ?? uploadCopySource({}, output.name);
  const draft = workflowDraft();
  const original = workflowProject(host);
  const isPlaceholder = draft.title.startsWith(defaultVideoTitle(''));
  const title = (!isPlaceholder && draft.title) || original?.sourceYoutubeTitle || original?.title;
  return uploadCopySource({ ...original, headline: title || original?.headline }, title || draft.id || '쇼츠 영상');
}
