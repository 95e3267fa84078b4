import { applyChannelDesign, type CreatorChannel } from '../../model/creator';
import type { Project } from '../../model/project';
import type { WorkflowHost } from './workflow-host';

/** The channels in use. Fails when their store is damaged. */
export function activeChannels(host: WorkflowHost): CreatorChannel[] {
  const channels = host.neighbours.ifLoaded('creator')?.readCreatorData().channels ?? [];
  return channels.filter(({ archivedAt }) => !archivedAt);
}

/** The project in the look of a channel, unless it has that already or the channel can't be found. */
export function inChannelDesign(host: WorkflowHost, project: Project, channelId = ''): Project {
  if (!channelId || channelId === project.creatorChannelId) return project;
  try {
    const channel = activeChannels(host).find(({ id }) => id === channelId);
    return channel ? applyChannelDesign(project, channel) : project;
  } catch {
    return project;
  }
}
