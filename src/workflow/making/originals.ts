import { watchLink } from '../../bridge/video-links';
import type { Project } from '../../model/project';
import { savedTemplate } from '../../model/templates';
import { isAbort } from '../../shared/abort';
import { untilPageCanBeLeft } from '../../shared/leaving';
import { tellFailure } from '../../shared/room';
import { nextTemplate } from '../core/channel-design';
import { changeDraft, workflowDraft } from '../core/draft';
import { knownTitle } from '../core/draft-data';
import { goFlowStep, savedLinks } from '../core/flow';
import { chooseVideo, linkedWorkflowSource, linkOriginal, watchVideo, workflowProject } from '../core/original';
import { cleared, withDraft, writtenTexts } from '../core/shared-fields';
import type { WorkflowHost } from '../core/workflow-host';
import { openWorkflowEditor } from './open-editor';

// The ways in which the creator connects an original: a picked file, a kept one, that of a saved link, a shared one.

/** What ties a file to the draft's video. */
function sourceOfDraft(): Partial<Project> {
  const { id } = workflowDraft();
  return {
    sourceYoutubeId: id,
    sourceYoutubeTitle: id && knownTitle(workflowDraft()),
    sourceYoutubeUrl: id && watchLink(id),
  };
}

/** The fields of step 4 that an original keeps. */
const FIELDS = '#workflow-headline, #workflow-caption, #workflow-output-language, #workflow-music-custom-phrase';

/**
 * Keeps these fields disabled from the call of `rest` until `work` ends or the draft goes on to another video. While a new
 * original is stored, what is typed would still go to the linked one. Home is painted without this code, so every patch of
 * the page is followed.
 */
async function whileFieldsRest<Result>(
  host: WorkflowHost,
  work: (rest: () => void) => Promise<Result>,
): Promise<Result> {
  const { id } = workflowDraft();
  const disable = (isDisabled: boolean) => {
    for (const field of document.querySelectorAll<HTMLInputElement>(FIELDS))
      if (field.disabled !== isDisabled) field.disabled = isDisabled;
  };
  const release = () => {
    painted.disconnect();
    disable(false);
  };
  const follow = () => {
    if (workflowDraft().id !== id) release();
    else if (workflowProject(host)) disable(true);
  };
  const painted = new MutationObserver(follow);
  try {
    return await work(() => {
      painted.observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled'] });
      follow();
    });
  } finally {
    release();
  }
}

/** Shows step 4 with its new original. Whoever has gone to another page or dialog since the press of `button` stays there. */
function showConnected(host: WorkflowHost, button: HTMLElement): void {
  const isOnPage = ['home', 'shorts-create'].includes(host.route());
  const isInDialog = Array.from(document.querySelectorAll('dialog[open]')).some(dialog => !dialog.contains(button));
  if (isOnPage && !isInDialog) goFlowStep(host, 4);
  else host.render();
}

export async function connectPickedFile(host: WorkflowHost, button: HTMLElement): Promise<void> {
  const { id } = workflowDraft();
  const source = sourceOfDraft();
  const draft = {
    ...workflowDraft(),
    ...nextTemplate(host, workflowDraft()),
    ...(workflowProject(host) && cleared('text', 'effect')),
  };
  const project = await whileFieldsRest(host, rest =>
    host.importPickedFile(draft.style, file => {
      rest();
      return withDraft({ ...file, ...source, channelName: file.channelName ?? '내 채널' }, draft);
    }),
  );
  if (!project) return;
  const failure = '원본은 보관했지만 제작 화면을 열지 못했어요. 다시 시도해주세요.';
  await tellFailure({ toast: host.toast, failure }, async () => {
    if (workflowDraft().id === id) await linkOriginal(host, project);
    showConnected(host, button);
    host.toast('원본이 연결됐어요. ‘쇼츠 만들기 · 결과 확인’을 눌러주세요.');
  });
}

/** Connects an original that the app keeps. One of another video than the draft's is copied, and stays as it is. */
export async function connectKeptOriginal(host: WorkflowHost, projectId: string, button: HTMLElement): Promise<void> {
  const isCurrent = watchVideo(host);
  const kept = host.projects().find(({ id, kind }) => id === projectId && kind === 'file');
  if (!kept) throw new Error('원본 작업을 찾지 못했어요.');
  const file = await host.readVideo(kept.id);
  if (!file?.size) throw new Error('원본 파일이 없어요. 폰에서 다시 가져와주세요.');
  if (!isCurrent()) return;

  const { id } = workflowDraft();
  const isForeign = id && kept.sourceYoutubeId !== id;
  const copy = (rest: () => void) => {
    rest();
    return host.saveProjectWithVideo(copyForDraft(kept), file);
  };
  const project = isForeign ? await whileFieldsRest(host, copy) : kept;
  if (!isCurrent()) return;

  // What was written for the chosen video goes before the texts of the copied one.
  if (isForeign && !workflowProject(host)) void changeDraft(writtenTexts(workflowDraft()));
  await linkOriginal(host, project, file);
  showConnected(host, button);
  host.toast('선택한 영상에 원본 파일을 연결했어요.');
}

function copyForDraft(kept: Project): Project {
  const title = knownTitle(workflowDraft()) || kept.title;
  return { ...kept, ...sourceOfDraft(), id: crypto.randomUUID(), title, createdAt: Date.now() };
}

/** Goes to step 4 with a saved link, and then looks for an original that is kept for it. */
export async function prepareSavedShorts(host: WorkflowHost, videoId: string): Promise<void> {
  const link = savedLinks(host).find(({ id }) => id === videoId);
  if (!link) throw new Error('저장한 영상을 찾지 못했어요.');
  const template = savedTemplate(link);
  const memo = host.projects().find(({ id }) => id === link.projectId);
  void chooseVideo(host, link.id, link.title, {
    style: template.id,
    chosenStyle: link.templateId ?? '',
    headline: memo?.headline || template.headline,
    caption: link.caption ?? '',
  });
  goFlowStep(host, 4);
  try {
    await linkedWorkflowSource(host);
    host.render();
  } catch (error) {
    if (!isAbort(error)) host.toast('영상 링크를 가져왔어요. 원본 확인이 안 되어 원본 영상 선택에서 연결해주세요.');
  }
}

/**
 * Opens a video that another app has shared, through step 4 and on its best segment. Answers whether it is open. It comes
 * unasked, so work on the page goes first, for as long as the creator wants that.
 */
export async function openSharedVideo(host: WorkflowHost, project: Project, file: Blob): Promise<boolean> {
  await untilPageCanBeLeft();
  void linkOriginal(host, project, file);
  goFlowStep(host, 4);
  return openWorkflowEditor(host, { recommendMode: true, initialTab: 'trim' });
}
