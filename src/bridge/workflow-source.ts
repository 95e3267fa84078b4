import type { Project } from '../model/project';
import type { WorkflowDraft, WorkflowSource } from '../model/workflow';

type WorkflowSelection = Partial<Pick<WorkflowDraft, 'id' | 'projectId' | 'title'>>;

/**
 * The stored source file of what is selected. A selected video accepts every file project of that video;
 * without one, only the selected project counts. A link alone is never a source.
 */
export async function resolveWorkflowSource(
  projects: readonly Project[],
  selection: WorkflowSelection,
  readFile: (projectId: string) => Promise<Blob | undefined>,
): Promise<WorkflowSource | undefined> {
  const videoId = selection.id ?? '';
  const title = selection.title?.trim();
  const isSelected = (project: Project) => project.id === selection.projectId;
  const hasTitle = (project: Project) => Boolean(title) && sourceTitle(project).trim() === title;

  const candidates = projects
    .filter(({ kind, sourceYoutubeId = '' }) => kind === 'file' && sourceYoutubeId === videoId)
    .filter(project => videoId || isSelected(project))
    .sort(
      (a, b) =>
        Number(isSelected(b)) - Number(isSelected(a)) ||
        Number(hasTitle(b)) - Number(hasTitle(a)) ||
        (b.updatedAt ?? 0) - (a.updatedAt ?? 0),
    );
  for (const project of candidates) {
    const blob = await readFile(project.id);
    if (blob?.size) return { project, blob };
  }
  return undefined;
}

const sourceTitle = (project: Project) => project.sourceYoutubeTitle || project.title || '';

/** The draft with this project as its selection. */
export function draftFromProject(draft: WorkflowDraft, project: Project): WorkflowDraft {
  return {
    ...draft,
    projectId: project.id,
    id: project.sourceYoutubeId ?? '',
    url: project.sourceYoutubeUrl ?? '',
    title: sourceTitle(project),
    style: project.style,
    headline: project.headline ?? '',
    caption: project.caption ?? '',
    outputLanguage: project.outputLanguage ?? project.displayTranslation?.target ?? draft.outputLanguage ?? 'original',
  };
}
