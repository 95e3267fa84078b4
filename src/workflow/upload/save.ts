import { storeWorkflowOutput } from '../../bridge/workflow-store';
import type { ExportMediaRef, SavedOutput, WriteFile } from '../../model/export-media';
import type { WorkflowOutput } from '../../model/workflow';
import type { WorkflowHost } from '../core/workflow-host';
import { keepUploadCopy, outputKey } from './copy-state';
import { savedName, workflowOutput } from './output';

/**
 * Saves the current video to the device, and answers what to tell of that; nothing without a video. The tool that made it
 * has it as saved then, and its texts stand under its file.
 */
export async function saveCurrentOutput(host: WorkflowHost): Promise<string> {
  const output = workflowOutput();
  const { saveOutput } = await import('../../bridge/output');
  if (!output) return '';
  let writing: Promise<SavedOutput> | undefined;
  const write: WriteFile = (file, name, options) => {
    writing = saveOutput(file, name, { ...options, exportId: output.exportId });
    return writing;
  };
  const recorded = await saveForMaker(host, output, write).catch(error => {
    if (writing) throw error;
    // A tool that can't record anything, as on a full device, must not keep the file back.
    return undefined;
  });
  const exportId = recorded?.id ?? output.exportId;
  // A save after another one has a new request: that of a file that was deleted since has been answered.
  const requestId = exportId ? `${output.id}-${exportId}` : output.id;
  const saved = await (writing ?? saveOutput(output.blob, savedName(output), { details: true, requestId, exportId }));
  if (saved.media) {
    await rememberFile(output, saved.media);
    if (!recorded) await noteForMaker(host, output, saved.media).catch(console.warn);
  }
  return saved.message;
}

/** Has the tool save the video that made it, and answers the file. Without its record nothing happens. */
async function saveForMaker(
  host: WorkflowHost,
  { record, blob }: WorkflowOutput,
  write: WriteFile,
): Promise<ExportMediaRef | undefined> {
  if (record?.tool === 'batch') return (await host.neighbours.load('batch')).saveStoredClip(record, write);
  if (record?.tool === 'ranking') {
    return (await host.neighbours.load('ranking')).saveStoredRanking(record.id, blob, write);
  }
  return record && (await import('../../editor/export/outputs')).saveStoredOutput(record.id, blob, write);
}

/** A clip that was changed since has not saved its earlier output itself, and knows of the file all the same. */
async function noteForMaker({ neighbours }: WorkflowHost, { record }: WorkflowOutput, file: ExportMediaRef) {
  if (record?.tool === 'batch') await (await neighbours.load('batch')).noteClipFile(record, file);
}

async function rememberFile(output: WorkflowOutput, { id }: ExportMediaRef): Promise<void> {
  if (output.exportId === id) return;
  const texts = outputKey(output);
  output.exportId = id;
  keepUploadCopy(texts, outputKey(output));
  if (output !== workflowOutput()) return;
  await storeWorkflowOutput(output.blob, output.name, output.projectId, output).catch(() => undefined);
}
