import type { EditorContext } from '../../editor/core/context';
import type { EditorTab } from '../../model/navigation';
import type { Project } from '../../model/project';
import { isAbort, pause, raceAbort } from '../../shared/abort';
import { html } from '../../shared/html';
import type { FinishedShort } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { claim } from '../../shared/window-lock';
import { takeOverProject } from '../../workflow/core/draft';
import { neighbours } from '../frame/neighbours';
import { render } from '../frame/routes';
import { closeSheet, sheet } from '../frame/sheet';
import { state } from '../frame/state';
import { toast } from '../frame/toast';
import { newProject } from '../projects/new-project';
import { latestProject } from '../projects/project-list';
import { videoStore } from '../projects/video-store';

let isLaunching = false;

/**
 * Opens the editor on a project, and says itself what went wrong. Answers whether the editor is open: not when the
 * creator has left the page meanwhile.
 */
export async function launchEditor(
  project: Project,
  { short, ...extra }: Partial<EditorContext> & { short?: FinishedShort } = {},
): Promise<boolean> {
  // The second tap of a double tap.
  if (isLaunching) return false;
  isLaunching = true;
  closeSheet({ discardChain: true });
  const wait = announceEditor();
  let release: (() => void) | undefined;
  try {
    release = await claim(`editor-${project.id}`);
    const blob = project.kind === 'file' ? await readSource(project) : undefined;
    const code = Promise.all([import('./editor-opening'), neighbours.load('workflow')]);
    const [{ openOver, contextOf }] = await raceAbort(wait.left, code);
    wait.end();
    if (blob && !short?.isApart) takeOverProject(project);
    const isOpen = await openOver(project, { blob, ...(short && contextOf(short)), ...extra }, release);
    if (!isOpen) release();
    return isOpen;
  } catch (error) {
    release?.();
    if (!isAbort(error)) toast(messageOf(error, '편집기를 열 수 없어요.'));
    return false;
  } finally {
    wait.end();
    isLaunching = false;
    // The page shows the draft that was taken over, once the editor no longer covers it.
    render();
  }
}

/** Milliseconds in which an editor whose code is there is open: a sign would only flash. */
const AT_ONCE = 100;

/** Says that the editor is on its way. Whoever closes that, or goes to another page, aborts `left`. */
function announceEditor() {
  const over = new AbortController();
  const left = new AbortController();
  let isShown = false;
  const show = async () => {
    // The page may be changing as well, and would close the sheet.
    do await pause(AT_ONCE, over.signal);
    while (state.suppressHistoryPush);
    const element = sheet('편집기를 여는 중…', html`<p class="lead">창을 닫으면 열지 않아요.</p>`, {
      navPersist: false,
    });
    isShown = true;
    element.addEventListener('close', () => left.abort(), { signal: over.signal });
  };
  show().catch(() => undefined);
  return {
    left: left.signal,
    end() {
      if (over.signal.aborted) return;
      over.abort();
      if (isShown) closeSheet({ discardChain: true });
    },
  };
}

async function readSource({ id }: Project): Promise<Blob> {
  const source = await videoStore('get', id);
  if (!source) throw new Error('원본 파일을 찾을 수 없어요. 파일을 다시 가져와주세요.');
  return source;
}

/** Opens the editor on a project of the list. One that has been deleted meanwhile opens nothing. */
export async function openProject(id: string, initialTab?: EditorTab): Promise<void> {
  const project = await latestProject(id);
  if (project) await launchEditor(project, { initialTab });
}

/** The editor on the video that comes with the app. Its project joins the list when it is first stored. */
export function startSample(style?: string): Promise<boolean> {
  return launchEditor(newProject('sample', style));
}
