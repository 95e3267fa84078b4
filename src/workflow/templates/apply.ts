import { resolveWorkflowSource } from '../../bridge/workflow-source';
import { applyChannelDesign, type CreatorChannel } from '../../model/creator';
import type { CaptionPreset } from '../../model/look';
import type { Project } from '../../model/project';
import { captionPreset, captionPresets } from '../../model/templates';
import { projectWithTemplate, templateHeadline } from '../../render/preview/template-state';
import { changeDraft, workflowDraft } from '../core/draft';
import { goFlowStep } from '../core/flow';
import { changeProject, changeWithOriginal } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';

/** A former name of a template doesn't count here. */
const templateWithId = (id: string | undefined) => captionPresets.find(preset => preset.id === id);

/** Gives a template to the draft's saved link, the draft and its original; that of a channel comes with its whole `design`. */
export async function applyWorkflowTemplate(
  host: WorkflowHost,
  id: string,
  design?: (original: Project) => Project,
): Promise<CaptionPreset> {
  const template = templateWithId(id);
  if (!template) throw new Error('템플릿을 확인해주세요.');
  await storeOnSavedLink(host, id);
  await changeWithOriginal(host, original => {
    const draft = workflowDraft();
    // A sample in an empty draft would replace the original's own headline at the next opening.
    const { headline, style } = draft.headline || !original ? draft : original;
    return {
      draft: {
        style: id,
        chosenStyle: design ? '' : id,
        headline: templateHeadline(headline, captionPreset(style), template),
      },
      original: original && (design ?? (same => same))(projectWithTemplate(original, template)),
    };
  });
  return template;
}

/** Gives a template to the short of a video: to the draft that shows it, else to the original that is kept of it. */
export async function applyTemplateToVideo(host: WorkflowHost, videoId: string, templateId: string): Promise<void> {
  if (workflowDraft().id === videoId) return void (await applyWorkflowTemplate(host, templateId));
  const found = await resolveWorkflowSource(host.projects(), { id: videoId }, host.readVideo);
  const change = (original: Project) => projectWithTemplate(original, captionPreset(templateId));
  if (found) await changeProject(host, found.project.id, change);
  await host.projectsKept();
}

async function storeOnSavedLink(host: WorkflowHost, templateId: string): Promise<void> {
  const { id } = workflowDraft();
  if (!id) return;
  const library = await host.neighbours.load('library');
  await library.sourceReady;
  const link = library.savedSources().find(saved => saved.id === id);
  if (link && link.templateId !== templateId) await library.setSourceTemplate(id, templateId);
}

/** Gives a channel's design to the draft, its original and every new project, and goes to step 4. */
export async function useCreatorChannel(host: WorkflowHost, channel: CreatorChannel | undefined): Promise<void> {
  if (!channel || channel.archivedAt || !templateWithId(channel.style)) {
    throw new Error('채널 설정의 템플릿을 확인해주세요.');
  }
  await applyWorkflowTemplate(host, channel.style, original => applyChannelDesign(original, channel));
  await changeDraft({ creatorChannelId: channel.id });
  host.toast(`${channel.name} 디자인을 제작 초안에 적용했어요.`);
  goFlowStep(host, 4);
}
