import type { EditorContext } from '../../editor/core/context';
import { storeWork } from '../../editor/export/outputs';
import { openEditor } from '../../editor/session';
import type { EditorTab } from '../../model/navigation';
import type { Project } from '../../model/project';
import { captionPreset, isTemplateMissing } from '../../model/templates';
import type { SourceMeta } from '../../rights/source-meta';
import { formatDuration } from '../../shared/durations';
import { icon } from '../../shared/icons';
import type { FinishedShort } from '../../shared/room';
import { takeOverEdits } from '../../workflow/core/draft';
import { navigate } from '../frame/history';
import { neighbours } from '../frame/neighbours';
import { state } from '../frame/state';
import { toast } from '../frame/toast';
import { projectsKept, saveProject } from '../projects/project-list';

// What the shell gives the editor. It comes together with the editor's own code.

/** Opens the editor and answers whether it is open. `release` is called when it closes. */
export async function openOver(project: Project, extra: Partial<EditorContext>, release: () => void): Promise<boolean> {
  const { callbacks } = await neighbours.load('workflow');
  // The catalog is read by the time that the finished short asks for its source.
  sourceMetaOf(project);
  const session = await openEditor(project, {
    ...callbacks,
    sourceMeta: () => sourceMetaOf(project),
    icon,
    toast,
    formatDuration,
    saved: state.projects.some(({ id }) => id === project.id),
    save,
    onScript,
    openShortsBatch: async job => (await neighbours.load('batch')).openShortsBatch(job),
    ...extra,
    onClose(how) {
      release();
      extra.onClose?.(how);
    },
    onPanelClose(how) {
      release();
      extra.onPanelClose?.(how);
    },
  });
  if (session && isTemplateMissing(project.style)) {
    toast(`이 작업의 템플릿이 이 기기에 없어 ‘${captionPreset(project.style).name}’ 템플릿으로 열었어요.`);
  }
  return session !== undefined;
}

/** How a finished short is edited. One whose project has gone on has no part in the project's script either. */
export function contextOf({ isApart, store, follow }: FinishedShort): Partial<EditorContext> {
  const common = { isFinishedShort: true, onExportSaved: follow };
  if (isApart) return { ...common, save: store, onScript: undefined };
  return {
    ...common,
    async save(edited) {
      await save(edited);
      await store(edited);
    },
  };
}

async function save(edited: Project): Promise<Project> {
  const before = state.projects.find(({ id }) => id === edited.id);
  // The page waits beneath the editor, so it is painted only with the draft that has followed.
  const saved = saveProject(edited);
  takeOverEdits(saved, before);
  await projectsKept();
  // A full device must not keep the project from being stored.
  await storeWork(saved).catch(() => undefined);
  return saved;
}

/** What the app knows of the site's video that a project is made from, for the rights check. */
function sourceMetaOf({ sourceYoutubeId, youtubeId, sourceYoutubeTitle, title }: Project): SourceMeta | undefined {
  const id = sourceYoutubeId || youtubeId;
  if (!id) return undefined;
  return neighbours.ifLoaded('library')?.describeSource(id, sourceYoutubeTitle || title);
}

/** Leads from a closed editor to its project's script. A step back from there opens the editor again. */
function onScript({ id }: Project, tab: EditorTab): void {
  state.selectedScriptProject = id;
  navigate('script', { returnTo: { returnEditorProjectId: id, returnEditorTab: tab }, remount: true });
}
