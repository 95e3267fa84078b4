import type { UploadCopy, UploadCopySource } from '../../model/planning';
import type { OutputProject } from '../../model/video-hand-over';
import type { WorkflowOutput } from '../../model/workflow';
import { isAbort } from '../../shared/abort';
import { tellingTitle } from '../../shared/device-names';
import type { DurableSetting } from '../../shared/durable-setting';
import { messageOf } from '../../shared/text';
import { loadSelectableYoutubeChannels } from '../channels/connected-channels';
import { workflowDraft } from '../core/draft';
import { knownTitle } from '../core/draft-data';
import { workflowProject } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';
import { workflowOutput } from './output';
import {
  acceptGeneratedCopy,
  copyKeys,
  copyUploadCopies,
  isTypedCopy,
  type StoredCopy,
  storedUploadCopy,
  typedUploadCopy,
  type UploadCopyTarget,
  uploadCopySource,
  uploadCopyTarget,
} from './upload-copy-data';

/** Writes the texts for a video and its target, and answers them with its name. */
export type Model = (
  subject: Pick<UploadCopyState, 'source' | 'target'>,
  signal: AbortSignal,
  report: (message: string) => void,
) => Promise<{ copy: UploadCopy; engine: string }>;

/** What is to be described, and for whom. */
interface CopySubject {
  /** The key under which the texts are stored. */
  key: string;
  /** The key of what the creator typed for an earlier take of the same short, if it can have one. */
  earlierKey?: string;
  /** What the creator typed for this short and another channel. */
  typed?: StoredCopy;
  source: UploadCopySource;
  target: UploadCopyTarget;
}

/** The title and description of one video for one target, and the write that may be running for them. */
export class UploadCopyState {
  /** The key under which the texts are stored. It changes once the video is saved. */
  key: string;
  /** The key of the fields, which stay the same while somebody types in them. */
  readonly fields: string;
  readonly target: UploadCopyTarget;
  readonly source: UploadCopySource;
  copy: UploadCopy;
  /** Who wrote the copy; empty while there is none. */
  engine: string;
  /** Counts the changes of the copy, so that a write can tell whether the creator was quicker. */
  revision = 0;
  /** The status line. */
  message = '';
  #writing?: AbortController;
  #stored: DurableSetting<StoredCopy>;
  /** What the creator typed last for any take of the same short. */
  readonly #earlier?: DurableSetting<StoredCopy>;
  readonly #left = new AbortController();
  /** The one automatic write is still to be made. */
  #isUnwritten: boolean;
  /** The store has other texts than these, so that the next change stores both of them. */
  #differs = false;
  readonly #repaint: () => void;

  constructor({ key, earlierKey, typed, target, source }: CopySubject, repaint: () => void) {
    this.key = key;
    this.fields = key;
    this.#repaint = repaint;
    this.target = target;
    this.source = source;
    this.#stored = storedUploadCopy(key);
    this.#earlier = earlierKey === undefined ? undefined : storedUploadCopy(earlierKey);
    const own = this.#stored.read();
    const begun = [own, this.#earlier?.read(), typed].find(copy => copy?.engine) ?? own;
    const { title, description, engine } = begun;
    this.copy = { title, description };
    this.engine = engine;
    this.#isUnwritten = engine === '' || engine === 'legacy';
    if (begun !== own) void this.#keep(this.copy);
    this.#followStored();
  }

  get isWriting(): boolean {
    return this.#writing !== undefined;
  }

  /** The creator has typed the texts, or one of them. */
  get isTyped(): boolean {
    return this.engine === 'manual' && Object.values(this.copy).some(text => text.trim());
  }

  /** Takes a text that the creator has typed or pasted. It wins over a write that is running. */
  type(field: keyof UploadCopy, text: string): Promise<void> {
    Object.assign(this, { copy: { ...this.copy, [field]: text }, engine: 'manual', message: '' });
    this.revision += 1;
    const { copy, engine } = this;
    void this.#earlier?.change(() => ({ ...copy, engine }));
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
    this.#differs = true;
    this.#isUnwritten = false;
  }

  /**
   * Has a model write the texts anew, unless that is under way. It never fails: the status line tells how it went. Texts
   * that the creator typed meanwhile stay. `repaint` is told when the fields have changed too.
   */
  async write(model: Model, repaint: (options?: { values: boolean }) => void): Promise<void> {
    if (this.#writing) return;
    const { revision } = this;
    this.#writing = new AbortController();
    const { signal } = this.#writing;
    const report = (message: string) => {
      if (signal.aborted) return;
      this.message = message;
      repaint();
    };
    report('기존 문구를 유지하며 AI 초안을 만드는 중이에요.');

    let isAccepted = false;
    try {
      const { copy, engine } = await model(this, signal, report);
      // A state that was left has been cancelled too.
      signal.throwIfAborted();
      isAccepted = acceptGeneratedCopy(this, revision, copy);
      this.message = isAccepted
        ? 'AI가 작성했어요. 이름·숫자와 내용을 확인한 뒤 복사하세요.'
        : '작성 중 직접 수정한 문구를 유지했어요. 필요하면 다시 작성해주세요.';
      if (isAccepted) {
        this.engine = engine;
        await this.#keep(this.copy);
      }
    } catch (error) {
      this.message =
        signal.aborted || isAbort(error)
          ? '문구 생성을 중지했어요. 기존 문구는 유지됩니다.'
          : messageOf(error, 'AI 작성에 실패했어요. 기존 문구는 유지됩니다.');
    }
    this.#writing = undefined;
    repaint({ values: isAccepted });
  }

  cancelWriting(): void {
    this.#writing?.abort();
  }

  /** Goes on under another key, with all that has been written. */
  moveTo(key: string): void {
    if (key === this.key) return;
    this.key = key;
    this.#stored = storedUploadCopy(key);
    this.#followStored();
    if (this.engine) void this.#keep(this.copy);
  }

  /** Ends all that is under way for these texts. */
  leave(): void {
    this.cancelWriting();
    this.#left.abort();
  }

  #followStored(): void {
    const stored = this.#stored;
    stored.follow(theirs => {
      if (stored !== this.#stored) return;
      this.#follow(theirs);
      this.#repaint();
    }, this.#left.signal);
  }

  #follow({ title, description, engine }: StoredCopy): void {
    if (this.#differs || (title === this.copy.title && description === this.copy.description)) return;
    Object.assign(this, { copy: { title, description }, engine });
    this.revision += 1;
  }

  /** Stores the texts that have changed. A refusal is told in the status line. */
  async #keep(texts: Partial<UploadCopy>): Promise<void> {
    const { engine } = this;
    const changed = this.#differs ? this.copy : texts;
    try {
      await this.#stored.change(stored => ({ ...stored, ...changed, engine }));
      if (changed === this.copy) this.#differs = false;
    } catch {
      this.#differs = true;
      this.message = '문구를 기기에 보관하지 못했어요. 닫기 전에 복사해주세요.';
    }
  }
}

let state: UploadCopyState | undefined;

const keyOf = (video: string, { scope }: UploadCopyTarget) => `${video}:channel-v2:${scope}`;

/** The state for the present video, channel and language. When one of them has changed, the old one's write ends. */
export function currentUploadCopy(host: WorkflowHost): UploadCopyState {
  const target = uploadCopyTarget(workflowDraft(), loadSelectableYoutubeChannels());
  const video = videoKey();
  const key = keyOf(video, target);
  if (state?.key === key) return state;
  dropUploadCopy();
  const shortId = workflowOutput()?.shortId ?? (workflowOutput() ?? workflowDraft()).projectId;
  const earlier = shortId && `project:${shortId}`;
  const earlierKey = earlier ? keyOf(earlier, target) : undefined;
  const typed = typedUploadCopy(video, target) ?? (earlier ? typedUploadCopy(earlier, target) : undefined);
  state = new UploadCopyState({ key, earlierKey, typed, target, source: copySource(host) }, host.render);
  return state;
}

/**
 * Gives a short what the creator typed for its video before that had an original, if it is the first of that. For the next
 * ones the video's own id stands among those of the projects with texts.
 */
export function takeTextsOfVideo(host: WorkflowHost, { id = '', shortId, sourceProjectId = id }: OutputProject): void {
  const projects = host.projects();
  const videoId = projects.find(project => project.id === sourceProjectId)?.sourceYoutubeId;
  if (!videoId || shortId) return;
  const ofVideo = projects.filter(({ sourceYoutubeId }) => sourceYoutubeId === videoId).map(project => project.id);
  if ([id, videoId, ...ofVideo].some(owner => copyKeys(`project:${owner}`).length)) return;
  for (const owner of [id, videoId]) copyUploadCopies(`draft:source:${videoId}`, `project:${owner}`, isTypedCopy);
}

/** Whether there is anything to describe: a finished video, or a chosen one. */
export const hasVideo = (host: WorkflowHost) =>
  Boolean(workflowOutput() || workflowDraft().id || workflowProject(host));

export function dropUploadCopy(): void {
  state?.leave();
  state = undefined;
}

/** Takes the texts of a video along, which has become another file of the library. */
export function keepUploadCopy(from: string, to: string): void {
  copyUploadCopies(from, to);
  if (state && state.key === keyOf(from, state.target)) state.moveTo(keyOf(to, state.target));
}

/** What the keys of an output's texts begin with. */
export const outputKey = ({ id, exportId, createdAt }: WorkflowOutput) =>
  exportId ? `export:${exportId}` : `output:${id || createdAt}`;

function videoKey(): string {
  const output = workflowOutput();
  if (output) return outputKey(output);
  const { id, projectId } = workflowDraft();
  return `draft:${id ? `source:${id}` : projectId || 'active-draft'}`;
}

function copySource(host: WorkflowHost): UploadCopySource {
  const output = workflowOutput();
  if (output) return output.uploadSource ?? uploadCopySource({}, output.name);
  const draft = workflowDraft();
  const original = workflowProject(host);
  const title = knownTitle(draft) || original?.sourceYoutubeTitle || original?.title;
  return uploadCopySource(
    { ...original, headline: tellingTitle(title) || original?.headline },
    title || draft.id || '쇼츠 영상',
  );
}
