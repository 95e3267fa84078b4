import { listSavedVideos, saveOutput } from '../bridge/output';
import { loadWorkflowOutput, storeWorkflowOutput } from '../bridge/workflow-store';
import type { SavedOutput, WriteFile } from '../model/export-media';
import type { WorkflowOutput } from '../model/workflow';
import { icon } from '../shared/icons';
import { type RoomHost, tellFailure } from '../shared/room';
import { type MediaLink, resolveCreatorMedia } from './calendar/creator-media';
import { mountCreatorStudio } from './studio/creator-studio';
import type { CreatorStudioContext } from './studio/state';

type Visit = Pick<CreatorStudioContext, 'seed' | 'signal'>;

/** Mounts the studio with the app behind its context, until the signal ends the visit. */
export function hostCreatorStudio(element: HTMLElement, host: RoomHost, visit: Visit): Promise<void> {
  const { signal } = visit;
  const batch = () => host.neighbours.load('batch');
  return mountCreatorStudio(element, {
    ...visit,
    toast: host.toast,
    listExports: listSavedVideos,
    listBatches: async () => (await batch()).listBatches(),
    markClipReview: async (...mark) => (await batch()).markClipReview(...mark),
    playMedia: link => playCreatorMedia(host, link, signal),
    useChannel: async channel => (await host.neighbours.load('workflow')).useCreatorChannel(channel),
    sample: () => host.launchEditor(host.newProject('sample')),
    onTabChange: creatorTab => host.navigate('creator', { tabs: { creatorTab }, remount: false }),
    saveGuide: () => saveGuide(host),
    editClip: async (batchId, editClipId, onBatchChange) =>
      (await batch()).openShortsBatch({
        batchId,
        editClipId,
        directEditOnly: true,
        onBatchChange,
        // The panel doesn't tell of a clip that it renders or saves, and a post must be able to link that file.
        onPanelClose: () => void tellFailure(host, onBatchChange),
        onCalendar: undefined,
      }),
  });
}

async function playCreatorMedia({ neighbours, toast }: RoomHost, link: MediaLink, signal: AbortSignal): Promise<void> {
  const media = await resolveCreatorMedia(link, {
    listExports: listSavedVideos,
    loadWorkflow: loadWorkflowOutput,
    loadBatch: async id => (await neighbours.load('batch')).loadBatch(id),
    loadOutput: async id => (await neighbours.load('batch')).loadBatchOutput(id),
  });
  // No viewer opens over a page that the creator has gone to meanwhile.
  if (media.kind === 'export') {
    const library = await neighbours.load('library');
    if (!signal.aborted) await library.showSavedVideo(media.video);
    return;
  }
  const { openVideoViewer } = await import('../dialogs/video-viewer');
  if (signal.aborted) return;
  const { output } = media;
  // A clip is saved by its job.
  const save = 'projectId' in output && { label: '파일 저장', run: async () => toast(await saveCopy(output, link)) };
  openVideoViewer({ source: output.blob, title: output.name || link.name, icon, toast, actions: save ? [save] : [] });
}

/** Saves the calendar's own copy of a short, which can be all that is left of one that was planned unsaved. */
async function saveCopy(output: WorkflowOutput, link: MediaLink): Promise<string> {
  const { id, blob, name, projectId, record } = output;
  let { exportId = link.exportId } = output;
  let writing: Promise<SavedOutput> | undefined;
  if (record?.tool === 'editor') {
    // The editor may have saved it meanwhile, or from another post. A file leads back to its work once the editor knows it.
    const { saveStoredOutput } = await import('../editor/export/outputs');
    const write: WriteFile = (file, fileName, options) => {
      writing = saveOutput(file, fileName, { ...options, exportId });
      return writing;
    };
    const recorded = await saveStoredOutput(record.id, blob, write).catch(console.warn);
    exportId = recorded?.id ?? exportId;
  }
  // A save after another one has a new request: that of a file that was deleted since has been answered.
  const requestId = exportId ? `${id}-${exportId}` : id;
  const { message, media } = await (writing ?? saveOutput(blob, name, { details: true, requestId, exportId }));
  if (media && media.id !== output.exportId) {
    output.exportId = media.id;
    await storeWorkflowOutput(blob, name, projectId, { ...output, isCurrent: false }).catch(console.warn);
  }
  return message;
}

async function saveGuide({ toast }: RoomHost): Promise<void> {
  const bytes = await fetch('assets/shortform-guide.pdf')
    .then(reply => (reply.ok ? reply.blob() : undefined))
    .catch(() => undefined);
  // A server may answer a missing file with the app's own page.
  const isGuide = bytes && (await bytes.slice(0, 5).text()) === '%PDF-';
  if (!isGuide) throw new Error('전략 가이드 파일을 읽지 못했어요.');
  // The phone files it by its type, whatever the server called it.
  await saveOutput(new Blob([bytes], { type: 'application/pdf' }), 'kovimbra-숏폼전략가이드.pdf');
  toast('전략 가이드 PDF 저장을 시작했어요.');
}
