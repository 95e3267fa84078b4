import type { EditorContext } from '../../editor/core/context';
import type { Project } from '../../model/project';
import { formatDuration } from '../../shared/durations';
import { messageOf } from '../../shared/text';
import { icon } from '../frame/icons';
import { closeSheet } from '../frame/sheet';
import { state } from '../frame/state';
import { toast } from '../frame/toast';
import { newProject, saveProject, videoStore } from './projects';

let isLaunching = false;

/** Opens the editor on a project, and says itself what went wrong. Answers whether the editor is open. */
export async function launchEditor(project: Project, extra: Partial<EditorContext> = {}): Promise<boolean> {
  // The second tap of a double tap.
  if (isLaunching) return false;
  isLaunching = true;
  closeSheet({ discardChain: true });
  let release: (() => void) | undefined;
  try {
    release = await claim(project);
    const blob = project.kind === 'file' ? await readSource(project) : undefined;
    const [{ openEditor }, { rightsCheck }] = await Promise.all([
      import('../../editor/session'),
      import('../../rights/apply-rights'),
    ]);
    const session = await openEditor(project, {
      icon,
      toast,
      formatDuration,
      blob,
      saved: state.projects.some(({ id }) => id === project.id),
      save: async edited => saveProject(edited),
      rights: rightsCheck,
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
    return session !== undefined;
  } catch (error) {
    release?.();
    toast(messageOf(error, '편집기를 열 수 없어요.'));
    return false;
  } finally {
    isLaunching = false;
  }
}

/** Two windows with one project would store over each other's work. Answers how to let it go. */
function claim({ id }: Project): Promise<() => void> {
  if (!('locks' in navigator)) return Promise.resolve(() => undefined);
  return new Promise((resolve, reject) => {
    const hold = (lock: Lock | null) => {
      if (lock) return new Promise<void>(release => resolve(release));
      throw new Error('다른 창에서 편집하고 있는 작업이에요. 그 창에서 편집을 마친 뒤 열어주세요.');
    };
    navigator.locks.request(`kovimbra-editor-${id}`, { ifAvailable: true }, hold).catch(reject);
  });
}

async function readSource({ id }: Project): Promise<Blob> {
  const source = await videoStore('get', id);
  if (!source) throw new Error('원본 파일을 찾을 수 없어요. 파일을 다시 가져와주세요.');
  return source;
}

/** The editor on the video that comes with the app. Its project joins the list when it is first stored. */
export function startSample(style?: string): Promise<boolean> {
  return launchEditor(newProject('sample', style));
}
