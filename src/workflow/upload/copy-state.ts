import { defaultVideoTitle } from '../../bridge/video-links';
import type { UploadCopy, UploadCopySource } from '../../model/planning';
import { loadSelectableYoutubeChannels } from '../channels/connected-channels';
import { workflowDraft } from '../core/draft';
import { workflowProject } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';
import { workflowOutput } from './output';
import {
  loadUploadCopy,
  saveUploadCopy,
  type UploadCopyTarget,
  uploadCopySource,
  uploadCopyTarget,
} from './upload-copy-data';

/** The title and description of one video for one target, and the write that may be running for them. */
export interface UploadCopyState {
  readonly key: string;
  readonly source: UploadCopySource;
  readonly target: UploadCopyTarget;
  copy: UploadCopy;
  /** Who wrote the copy; empty while there is none. */
  engine: string;
  /** The one automatic write has been made, or isn't needed. */
  autoRequested: boolean;
  /** Counts the changes of the copy, so that a write can tell whether the creator was quicker. */
  revision: number;
  /** Cancels the running write; absent while there is none. */
  writing?: AbortController;
  /** The status line. */
  message: string;
}

let state: UploadCopyState | undefined;

/** The state for the present video, channel and language. When one of them has changed, the old one's write ends. */
export function currentUploadCopy(host: WorkflowHost): UploadCopyState {
  const target = uploadCopyTarget(workflowDraft(), loadSelectableYoutubeChannels());
  const key = `${videoKey()}:channel-v2:${target.scope}`;
  if (state?.key === key) return state;
  dropUploadCopy();
  const { copy = { title: '', description: '' }, engine = '' } = loadUploadCopy(key) ?? {};
  const autoRequested = engine !== '' && engine !== 'legacy';
  state = { key, source: copySource(host), target, copy, engine, autoRequested, revision: 0, message: '' };
  return state;
}

export function dropUploadCopy(): void {
  state?.writing?.abort();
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

export function persistUploadCopy(changed: UploadCopyState): void {
  if (!saveUploadCopy(changed.key, changed.copy, changed.engine)) {
    changed.message = '문구를 기기에 보관하지 못했어요. 닫기 전에 복사해주세요.';
  }
}

/** Takes a text that the creator has typed or pasted. It wins over a write that is running. */
export function editUploadCopy(edited: UploadCopyState, field: keyof UploadCopy, text: string): void {
  Object.assign(edited, { copy: { ...edited.copy, [field]: text }, engine: 'manual', message: '' });
  edited.revision += 1;
  persistUploadCopy(edited);
}
