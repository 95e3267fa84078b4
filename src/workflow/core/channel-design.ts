import { applyChannelDesign, type CreatorChannel } from '../../model/creator';
import type { Project } from '../../model/project';
import { captionPreset, isTemplateMissing } from '../../model/templates';
import type { WorkflowDraft } from '../../model/workflow';
import { templateHeadline } from '../../render/preview/template-state';
import type { DraftPatch } from './shared-fields';
import type { WorkflowHost } from './workflow-host';

type Neighbourhood = Pick<WorkflowHost, 'neighbours'>;

/** The channels in use. Fails when their store is damaged. */
export function activeChannels(host: Neighbourhood): CreatorChannel[] {
  const channels = host.neighbours.ifLoaded('creator')?.readCreatorData().channels ?? [];
  return channels.filter(({ archivedAt }) => !archivedAt);
}

function channelOf(host: Neighbourhood, channelId: string): CreatorChannel | undefined {
  try {
    return activeChannels(host).find(({ id }) => id === channelId);
  } catch {
    return undefined;
  }
}

/** The project in the look of a channel, unless it has that already or the channel can't be found. */
export function inChannelDesign(host: WorkflowHost, project: Project, channelId = ''): Project {
  const channel = channelId === project.creatorChannelId ? undefined : channelOf(host, channelId);
  return channel ? applyChannelDesign(project, channel) : project;
}

/**
 * The template with which the draft goes on to a new video: the one that its channel has by now, unless the creator has
 * chosen another.
 */
export function nextTemplate(host: Neighbourhood, draft: WorkflowDraft): DraftPatch {
  const { style, chosenStyle, creatorChannelId = '', headline } = draft;
  const channel = style === chosenStyle ? undefined : channelOf(host, creatorChannelId);
  if (!channel || isTemplateMissing(channel.style)) return {};
  const template = captionPreset(channel.style);
  return { style: template.id, headline: headline && templateHeadline(headline, captionPreset(style), template) };
}
