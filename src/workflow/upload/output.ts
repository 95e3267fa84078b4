import { loadWorkflowOutput, storeWorkflowOutput } from '../../bridge/workflow-store';
import { estimateProjectDuration } from '../../model/project';
import type { OutputProject } from '../../model/video-hand-over';
import type { WorkflowOutput } from '../../model/workflow';
import { outputPreview } from '../core/previews';
import type { WorkflowHost } from '../core/workflow-host';
import { uploadCopySource } from './upload-copy-data';

// The finished video that the download step works on.

let output: WorkflowOutput | undefined;

/** An output has come, or was cleared, since the app started: the stored one is out of date. */
let isSettled = false;

export const workflowOutput = (): WorkflowOutput | undefined => output;

export function setOutput(next: WorkflowOutput | undefined): void {
  output = next;
  isSettled = true;
  if (next) outputPreview.show(next.id, next.blob);
  else outputPreview.clear();
}

let restoring: Promise<void> | undefined;

/** Brings back the last output, once for the app's run. It settles when that is over, also after a failure. */
export function restoreOutput(host: WorkflowHost): Promise<void> {
  const restore = async () => {
    const stored = await loadWorkflowOutput().catch(() => undefined);
    if (!stored || isSettled) return;
    setOutput(stored);
    host.render();
  };
  restoring ??= restore();
  return restoring;
}

export const isVideoFile = (file: unknown): file is Blob => file instanceof Blob && file.type.startsWith('video/');

/** Makes a video the current output at once. The answer comes when it is stored; one that can't be lasts for this run. */
export async function takeOutput(blob: Blob, name: string, project: OutputProject): Promise<WorkflowOutput> {
  const taken: WorkflowOutput = {
    id: crypto.randomUUID(),
    blob,
    name,
    projectId: project.id ?? '',
    createdAt: Date.now(),
    uploadSource: uploadCopySource(project, name),
    exportId: project.exportId,
    record: project.record,
    shortId: project.shortId,
    duration: estimateProjectDuration(project) || undefined,
  };
  setOutput(taken);
  await storeWorkflowOutput(blob, name, taken.projectId, taken).catch(() => undefined);
  return taken;
}

const extensions: Partial<Record<string, string>> = { 'video/webm': '.webm', 'video/quicktime': '.mov' };

/** The name under which an output is saved: with the extension of its type, where it has none. */
export function savedName({ name, blob }: WorkflowOutput): string {
  if (/\.(?:mp4|webm|mov|mkv|m4v)$/i.test(name)) return name;
  return name + (extensions[blob.type.split(';')[0] ?? ''] ?? '.mp4');
}
