import type { EditorContext } from '../../editor/core/context';
import { captionPreset, isTemplateMissing } from '../../model/caption-presets';
import type { EditorTab } from '../../model/navigation';
import type { Project } from '../../model/project';
import type { SourceMeta } from '../../rights/source-meta';
import { formatDuration } from '../../shared/durations';
import { icon } from '../../shared/icons';
import { messageOf } from '../../shared/text';
import { claim } from '../../shared/window-lock';
import { followProject, takeOverProject } from '../../workflow/core/draft';
import { navigate } from '../frame/history';
import { neighbours } from '../frame/neighbours';
import { render } from '../frame/routes';
import { closeSheet } from '../frame/sheet';
import { state } from '../frame/state';
import { toast } from '../frame/toast';
import { newProject } from '../projects/new-project';
import { projectsKept, saveProject } from '../projects/project-list';
import { videoStore } from '../projects/video-store';

let isLaunching = false;

/** Opens the editor on a project, and says itself what went wrong. Answers whether the editor is open. */
export async function launchEditor(project: Project, extra: Partial<EditorContext> = {}): Promise<boolean> {
  // The second tap of a double tap.
  if (isLaunching) return false;
  isLaunching = true;
  closeSheet({ discardChain: true });
  let release: (() => void) | undefined;
  try {
    release = await claim(`editor-${project.id}`);
    const blob = project.kind === 'file' ? await readSource(project) : undefined;
    const [{ openEditor }, { callbacks }] = await Promise.all([
      import('../../editor/session'),
      neighbours.load('workflow'),
    ]);
    if (blob) takeOverProject(project);
    const session = await openEditor(project, {
      ...callbacks,
      sourceMeta: sourceMetaOf(project),
      icon,
      toast,
      formatDuration,
      blob,
      saved: state.projects.some(({ id }) => id === project.id),
      save,
      onScript,
      openShortsBatch: async job => (await neighbours.load('batch')).openShortsBatch(job),
      ...extra,
      onClose(how) {
        release?.();
        extra.onClose?.(how);
      },
      onPanelClose(how) {
        release?.();
        extra.onPanelClose?.(how);
      },
    });
    if (!session) release();
    else if (isTemplateMissing(project.style)) {
      toast(`이 작업의 템플릿이 이 기기에 없어 ‘${captionPreset(project.style).name}’ 템플릿으로 열었어요.`);
    }
    return session !== undefined;
  } catch (error) {
    release?.();
    toast(messageOf(error, '편집기를 열 수 없어요.'));
    return false;
  } finally {
    isLaunching = false;
    // The page shows the draft that was taken over, once the editor no longer covers it.
    render();
  }
}

async function save(edited: Project): Promise<Project> {
  // The page waits beneath the editor, so it is painted only with the draft that has followed.
  const saved = saveProject(edited);
  followProject(saved);
  await projectsKept();
  return saved;
}

/** What the app knows of the site's video that a project is made from, for the rights check. */
function sourceMetaOf({ sourceYoutubeId, youtubeId, sourceYoutubeTitle, title }: Project): SourceMeta | undefined {
  const id = sourceYoutubeId || youtubeId;
  if (!id) return undefined;
  const known = neighbours.ifLoaded('library')?.findKnownVideoRecord(id);
  return { ...known, id, title: known?.title || sourceYoutubeTitle || title };
}

/** Leads from a closed editor to its project's script. A step back from there opens the editor again. */
function onScript({ id }: Project, tab: EditorTab): void {
  state.selectedScriptProject = id;
  navigate('script', { returnTo: { returnEditorProjectId: id, returnEditorTab: tab }, remount: true });
}

async function readSource({ id }: Project): Promise<Blob> {
  const source = await videoStore('get', id);
  if (!source) throw new Error('원본 파일을 찾을 수 없어요. 파일을 다시 가져와주세요.');
  return source;
}

/** Opens the editor on a project of the list. One that has been deleted meanwhile opens nothing. */
export async function openProject(id: string, initialTab?: EditorTab): Promise<void> {
  const project = state.projects.find(entry => entry.id === id);
  if (project) await launchEditor(project, { initialTab });
}

/** The editor on the video that comes with the app. Its project joins the list when it is first stored. */
export function startSample(style?: string): Promise<boolean> {
  return launchEditor(newProject('sample', style));
}
