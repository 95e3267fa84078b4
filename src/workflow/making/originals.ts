import { resolveWorkflowSource } from '../../bridge/workflow-source';
import { savedTemplate } from '../../model/caption-presets';
import type { Project } from '../../model/project';
import { tellFailure } from '../../shared/room';
import { changeDraft, draftOn, replaceDraft, watchDraft, workflowDraft } from '../core/draft';
import { unclaimedTexts, withVideo } from '../core/draft-data';
import { goFlowStep, savedLinks } from '../core/flow';
import { workflowProject } from '../core/original';
import { originalPreview } from '../core/previews';
import type { WorkflowHost } from '../core/workflow-host';
import { openWorkflowEditor } from './open-editor';

// The four ways in which the draft gets an original: a picked file, a kept one, that of a saved link, a shared one.

export async function connectPickedFile(host: WorkflowHost): Promise<void> {
  const { id, url, title, style, headline, caption } = workflowDraft();
  const project = await host.importPickedFile(style, {
    headline,
    caption,
    sourceYoutubeId: id,
    sourceYoutubeTitle: title,
    sourceYoutubeUrl: url,
    channelName: '내 채널',
  });
  if (!project) return;
  const failure = '원본은 보관했지만 제작 화면을 열지 못했어요. 다시 시도해주세요.';
  await tellFailure({ toast: host.toast, failure }, async () => {
    if (workflowDraft().id === id) await changeDraft({ projectId: project.id });
    goFlowStep(host, 4);
    host.toast('원본이 연결됐어요. 자동 쇼츠 생성을 눌러주세요.');
  });
}

/** Connects an original that the app keeps. One of another video than the draft's is copied, and stays as it is. */
export async function connectKeptOriginal(host: WorkflowHost, projectId: string): Promise<void> {
  const isCurrent = watchDraft();
  const kept = host.projects().find(({ id, kind }) => id === projectId && kind === 'file');
  if (!kept) throw new Error('원본 작업을 찾지 못했어요.');
  const file = await host.readVideo(kept.id);
  if (!file?.size) throw new Error('원본 파일이 없어요. 폰에서 다시 가져와주세요.');
  if (!isCurrent()) return;

  const draft = workflowDraft();
  const isForeign = draft.id && kept.sourceYoutubeId !== draft.id;
  const project = isForeign ? await host.saveProjectWithVideo(copyForDraft(kept), file) : kept;
  if (!isCurrent()) return;

  const next = draftOn(project);
  const { headline, caption } = unclaimedTexts(draft, workflowProject(host));
  await replaceDraft({
    ...next,
    style: draft.style,
    headline: headline || next.headline,
    caption: caption || next.caption,
  });
  originalPreview.show(project.id, file);
  goFlowStep(host, 4);
  host.toast('선택한 영상에 원본 파일을 연결했어요.');
}

function copyForDraft(kept: Project): Project {
  const { id, url, title } = workflowDraft();
  return {
    ...kept,
    id: crypto.randomUUID(),
    title: title || kept.title,
    sourceYoutubeId: id,
    sourceYoutubeTitle: title,
    sourceYoutubeUrl: url,
    createdAt: Date.now(),
  };
}

/** Goes to step 4 with a saved link, and then looks for an original that is kept for it. */
export async function prepareSavedShorts(host: WorkflowHost, videoId: string): Promise<void> {
  const link = savedLinks(host).find(({ id }) => id === videoId);
  if (!link) throw new Error('저장한 영상을 찾지 못했어요.');
  const template = savedTemplate(link);
  const before = workflowDraft();
  const selection = { id: link.id, title: link.title, projectId: before.id === link.id ? before.projectId : '' };
  const memo = host.projects().find(({ id }) => id === link.projectId);
  const texts = { headline: memo?.headline || template.headline, caption: link.caption ?? '' };
  replaceDraft({ ...before, ...withVideo(before, link.id, link.title), ...texts, style: template.id, projectId: '' });
  const isCurrent = watchDraft();
  goFlowStep(host, 4);

  try {
    const found = await resolveWorkflowSource(host.projects(), selection, host.readVideo);
    if (!found || !isCurrent()) return;
    const { project, blob } = found;
    // What the creator has typed meanwhile stays.
    const text = (field: keyof typeof texts) =>
      (workflowDraft()[field] === texts[field] && project[field]) || workflowDraft()[field];
    changeDraft({ projectId: project.id, headline: text('headline'), caption: text('caption') });
    originalPreview.show(project.id, blob);
    host.render();
  } catch {
    if (isCurrent()) host.toast('영상 링크를 가져왔어요. 원본 확인이 안 되어 원본 영상 선택에서 연결해주세요.');
  }
}

/** Opens a video that another app has shared, through step 4 and on its best segment. Answers whether it is open. */
export function openSharedVideo(host: WorkflowHost, project: Project, file: Blob): Promise<boolean> {
  const draft = workflowDraft();
  const texts = unclaimedTexts(draft, workflowProject(host));
  replaceDraft({ ...draft, ...texts, ...withVideo(draft, ''), title: project.title, projectId: project.id });
  originalPreview.show(project.id, file);
  goFlowStep(host, 4);
  return openWorkflowEditor(host, { recommendMode: true, initialTab: 'trim' });
}
