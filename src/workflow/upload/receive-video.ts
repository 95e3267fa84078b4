import type { UploadTarget } from '../../model/neighbours';
import type { SavedSource } from '../../model/sources';
import type { OutputProject } from '../../model/video-hand-over';
import type { WorkflowOutput } from '../../model/workflow';
import { changeDraft } from '../core/draft';
import { goFlowStep } from '../core/flow';
import { chooseVideo, linkOriginal, workflowProject } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';
import { currentUploadCopy, dropUploadCopy, takeTextsOfVideo } from './copy-state';
import { refineUploadCopy } from './copy-writer';
import { isVideoFile, setOutput, takeOutput } from './output';

// How a video reaches the download step.

const NO_VIDEO = '완성한 영상 파일이 필요해요.';

/** Makes a video the current output without leaving the page. For any other file it does and answers nothing. */
export async function syncWorkflowOutput(
  host: WorkflowHost,
  file: Blob,
  name: string,
  project: OutputProject = {},
): Promise<WorkflowOutput | undefined> {
  if (!isVideoFile(file)) return undefined;
  const stored = takeVideo(host, file, name, project);
  // A write for the former output ends here.
  currentUploadCopy(host);
  host.render();
  return stored;
}

/** Takes the video of a tool to the download step. From a batch job, the way back leads to its results. */
export async function receiveWorkflowOutput(
  host: WorkflowHost,
  file: Blob,
  name: string,
  project: OutputProject = {},
): Promise<void> {
  if (!(await syncWorkflowOutput(host, file, name, project))) throw new Error(NO_VIDEO);
  goFlowStep(host, 6, { returnTo: { returnBatchId: project.fromBatchId } });
}

/**
 * Goes to the download step with a saved video or link, whose texts are written anew unless the creator has typed them.
 * All of that is settled before the page is painted, which would ask for a write of its own.
 */
export async function sendToUpload(host: WorkflowHost, target: UploadTarget): Promise<void> {
  if (target.kind === 'video' && !isVideoFile(target.file)) throw new Error(NO_VIDEO);
  const stored =
    target.kind === 'video' ? takeVideo(host, target.file, target.name, target.project) : takeLink(host, target.link);
  dropUploadCopy();
  const state = currentUploadCopy(host);
  if (!state.isTyped) {
    state.clear();
    void refineUploadCopy(host);
  }
  goFlowStep(host, 6);
  await stored;
}

function takeVideo(host: WorkflowHost, file: Blob, name: string, project: OutputProject): Promise<WorkflowOutput> {
  takeTextsOfVideo(host, project);
  return takeOutput(file, name, project);
}

function takeLink(host: WorkflowHost, { id, title }: Pick<SavedSource, 'id' | 'title'>): void {
  void chooseVideo(host, id, title);
  const projects = host.projects();
  const original = projects.find(({ kind, sourceYoutubeId }) => kind === 'file' && sourceYoutubeId === id);
  const memo = projects.find(({ kind, youtubeId }) => kind === 'youtube' && youtubeId === id);
  if (!workflowProject(host))
    void (original ? linkOriginal(host, original) : changeDraft({ projectId: memo?.id ?? '' }));
  setOutput(undefined);
}
