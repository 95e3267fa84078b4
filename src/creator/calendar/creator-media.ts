import type { VideoPage } from '../../bridge/exports-store';
import type { BatchClip, BatchOutput, BatchSession } from '../../model/batch-job';
import { type CreatorMediaRef, savedIdOf } from '../../model/creator';
import { exportIdOf, type SavedVideo, withoutStamp } from '../../model/export-media';
import type { WorkflowOutput } from '../../model/workflow';
import { parseJson } from '../../shared/settings';
import { isRecord } from '../../shared/text';

// The finished videos that a post can be linked to, and the way back from a link to its file.

/** A link as its source gives it; the store fills in the rest. */
export type MediaLink = Pick<CreatorMediaRef, 'kind' | 'id'> & Partial<CreatorMediaRef>;

export interface CreatorMediaChoice extends MediaLink {
  label: string;
}

export type ResolvedCreatorMedia =
  { kind: 'export'; video: SavedVideo } | { kind: 'blob'; output: WorkflowOutput | BatchOutput };

export interface MediaLoaders {
  listExports(page: { offset: number; limit: number }): Promise<VideoPage>;
  loadWorkflow(id: string): Promise<WorkflowOutput | undefined>;
  loadBatch(batchId: string): Promise<BatchSession | undefined>;
  loadOutput(clipId: string): Promise<BatchOutput | undefined>;
}

/** Two links with the same key name the same file. No link has the empty key. */
export function creatorMediaKey(link: MediaLink | null | undefined): string {
  if (!link) return '';
  const { kind, id, batchId = '', revision } = link;
  return JSON.stringify([kind, String(id), kind === 'batch' ? batchId : '', Number(revision) || 0]);
}

/**
 * Whether two links lead to the same short. Each time that one is handed to the calendar, it gets a copy of its own, made
 * from the same project and alike to the byte.
 */
export function isSameShort(one: MediaLink | null, other: MediaLink): boolean {
  if (!one) return false;
  if (creatorMediaKey(one) === creatorMediaKey(other)) return true;
  const savedId = savedIdOf(one);
  if (savedId && String(savedId) === String(savedIdOf(other))) return true;
  const isCopy = one.kind === 'workflow' && other.kind === 'workflow';
  return isCopy && Boolean(one.size) && one.size === other.size && one.projectId === other.projectId;
}

/** A link as the value of a form's field; empty for none. */
export const linkText = (link: MediaLink | null | undefined): string => (link ? JSON.stringify(link) : '');

export function linkOf(text = ''): MediaLink | null {
  const link = parseJson(text);
  return isRecord(link) && link.kind && link.id ? (link as unknown as MediaLink) : null;
}

/** The link of a finished clip: to its file on the device, else to this very version of its output. */
export function clipLink(clip: BatchClip, batchId: string): MediaLink | null {
  if (clip.status !== 'done') return null;
  return (
    clip.savedMedia ?? { kind: 'batch', id: clip.id, batchId, name: clip.title, revision: clip.outputCreatedAt ?? 0 }
  );
}

/** The link to a clip's output with the file that this was saved as, if there is one. One that knows its file keeps it. */
export function withSavedFile<Link extends MediaLink | null>(link: Link, batches: readonly BatchSession[]): Link {
  if (link?.kind !== 'batch' || link.exportId) return link;
  const clip = batches.find(({ id }) => id === link.batchId)?.clips.find(({ id }) => id === link.id);
  const isSame = clip?.status === 'done' && (!link.revision || link.revision === clip.outputCreatedAt);
  const exportId = isSame ? exportIdOf(clip.savedMedia) : undefined;
  return exportId ? { ...link, exportId } : link;
}

interface MediaSources {
  /** The video that was handed to the calendar. */
  seed?: MediaLink;
  batches?: readonly BatchSession[];
  exports?: readonly SavedVideo[];
}

/** Every file once, under the label of the first source that has it. */
export function creatorMediaChoices({ seed, batches = [], exports = [] }: MediaSources): CreatorMediaChoice[] {
  const choices = new Map<string, CreatorMediaChoice>();
  const offer = (link: MediaLink | null | undefined, label = link?.name ?? '') => {
    const key = creatorMediaKey(link);
    if (link && !choices.has(key)) choices.set(key, { ...link, label });
  };
  offer(seed);
  for (const batch of batches) {
    for (const clip of batch.clips) offer(clipLink(clip, batch.id), `${batch.name} / ${clip.title}`);
  }
  for (const { id, name } of exports) offer({ kind: 'export', id: String(id), name: withoutStamp(name) });
  return [...choices.values()];
}

/** Finds the file of a link, or fails with a sentence that says how to link it again. */
export async function resolveCreatorMedia(
  link: MediaLink | null | undefined,
  loaders: MediaLoaders,
): Promise<ResolvedCreatorMedia> {
  if (!link) throw new Error('연결한 완성 영상이 없어요.');
  const savedId = link.kind === 'workflow' ? undefined : savedIdOf(link);
  const video = savedId && (await findExport(savedId, loaders));
  if (video && video.size !== 0 && video.blob?.size !== 0) return { kind: 'export', video };
  if (link.kind === 'export') {
    throw new Error('연결한 파일을 찾지 못했어요. 일정 수정에서 완성 영상을 다시 연결해주세요.');
  }
  let output: WorkflowOutput | BatchOutput | undefined;
  if (link.kind === 'batch') output = await clipOutput(link, loaders);
  if (link.kind === 'workflow') output = await loaders.loadWorkflow(link.id);
  if (output?.blob instanceof Blob && output.blob.size) return { kind: 'blob', output };
  throw new Error('연결한 완성본이 없거나 변경됐어요. 일정 수정에서 다시 연결해주세요.');
}

async function findExport(id: string, { listExports }: MediaLoaders): Promise<SavedVideo | undefined> {
  for (let offset = 0; ; ) {
    const { videos, hasMore, nextOffset } = await listExports({ offset, limit: 50 });
    const video = videos.find(candidate => String(candidate.id) === String(id));
    if (video || !hasMore || !Number.isFinite(nextOffset) || nextOffset <= offset) return video;
    offset = nextOffset;
  }
}

async function clipOutput(link: MediaLink, { loadBatch, loadOutput }: MediaLoaders): Promise<BatchOutput | undefined> {
  const batch = await loadBatch(link.batchId ?? '');
  const isDone = batch?.clips.find(({ id }) => id === link.id)?.status === 'done';
  const output = isDone ? await loadOutput(link.id) : undefined;
  if (link.revision && output?.createdAt !== link.revision) {
    throw new Error('연결한 결과가 편집 후 변경됐어요. 일정 수정에서 새 완성본을 다시 연결해주세요.');
  }
  return output;
}
