import { applyNewProjectChannel, type CreatorChannel } from '../../model/creator';
import { type Project, type ProjectKind, SAMPLE_CAPTION } from '../../model/project';
import { workflowDraft } from '../../workflow/core/draft';
import { neighbours } from '../frame/neighbours';

const titles: Partial<Record<ProjectKind, string>> = { sample: '작은 장면, 나의 리듬' };

/** A new project with its defaults, in the look of the draft's channel. Nothing is saved yet. */
export function newProject(kind: ProjectKind, style?: string): Project {
  const now = Date.now();
  const project: Project = {
    id: crypto.randomUUID(),
    kind,
    title: titles[kind] ?? '새로운 쇼츠',
    caption: SAMPLE_CAPTION,
    style: style ?? 'kinetic',
    ratio: '9:16',
    fit: 'cover',
    start: 0,
    end: 10,
    createdAt: now,
    updatedAt: now,
  };
  // The draft's own template was the channel's once, unless the creator has chosen it.
  const { style: drafted, chosenStyle } = workflowDraft();
  const isAskedFor = style !== drafted || style === chosenStyle;
  return applyNewProjectChannel(project, draftChannel(), isAskedFor ? style : undefined);
}

/** The channel whose design the draft asks for, while it is in use and its store can be read. */
function draftChannel(): CreatorChannel | undefined {
  const { creatorChannelId } = workflowDraft();
  if (!creatorChannelId) return undefined;
  try {
    const channels = neighbours.ifLoaded('creator')?.readCreatorData().channels;
    return channels?.find(({ id, archivedAt }) => id === creatorChannelId && !archivedAt);
  } catch {
    return undefined;
  }
}
