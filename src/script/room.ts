/*
 * Runs the script page: it draws it, loads the editor on demand and connects the page's controls
 * with the editor, the projects and the video editor. Each mount makes one state object, which the
 * editor's callbacks keep current and which the click and input handlers share. Its view is
 * missing until the editor is ready, so handlers must check for it. A caption or a change to the
 * video editor goes ahead only after the script has been saved.
 */
import { saveOutput } from '../bridge/output';
import { typedCaption } from '../language/display-texts';
import type { EditorTab } from '../model/navigation';
import type { Project } from '../model/project';
import { onAbort } from '../shared/abort';
import { partOf } from '../shared/html';
import { patchMarkup } from '../shared/patch';
import {
  type ClickRow,
  onAction,
  onHook,
  outlastDoubleTap,
  type Room,
  type RoomHost,
  whileDisabled,
} from '../shared/room';
import { cutText } from '../shared/text';
import { claim } from '../shared/window-lock';
import { readAttachment } from './document/attachments-store';
import { MAX_CAPTION_LENGTH, SCRATCH, SCRATCH_TITLE } from './script-data';
import type { ScriptEditorView } from './script-editor';
import { paintSelection, paintStats, paintStatus, type ScriptPageState, scriptPage } from './script-page-ui';

interface ScriptHost extends RoomHost {
  /** The id of the project whose script is shown. The video editor chooses one too. */
  selectedScriptProject(): string;
  selectScriptProject(id: string): void;
  /** If the creator came from this project's editor, steps back to the view beneath it and answers the editor's tab. */
  stepBackToEditor(projectId: string): EditorTab | undefined;
}

/** The script page. */
export function scriptRoom(host: ScriptHost): Room {
  // The state of the mounted page, undefined once it is left. Handlers that have awaited something
  // must look at it again.
  let page: ScriptPageState | undefined;

  // Looked up afresh at each call, since projects and selection can change. An id that no project
  // has gives undefined, which stands for the idea note.
  const selectedProject = () => host.projects().find(({ id }) => id === host.selectedScriptProject());
  const reopen = () => host.navigate('script', { remount: true });

  /** A page whose script is still to be loaded. */
  function newPage(): ScriptPageState {
    const project = selectedProject();
    // An empty project title also falls back to the note's title, while the key remains the
    // project's id.
    return {
      key: project?.id ?? SCRATCH,
      title: project?.title || SCRATCH_TITLE,
      status: 'loading',
      stats: { characters: 0, blocks: 0 },
      selection: '',
    };
  }

  function mountScriptPage(main: HTMLElement, signal: AbortSignal): undefined {
    // The callbacks of this mount write to `own`, because `page` may belong to a later mount by
    // the time they run.
    const own = newPage();
    page = own;
    // Patches the whole page, where `paint` below touches a single part. Both update the state
    // even after the page is left, but then leave the DOM alone.
    const show = (change: Partial<ScriptPageState>) => {
      Object.assign(own, change);
      if (!signal.aborted) patchMarkup(main, scriptPage(own, host.projects()));
    };

    async function mountEditor(): Promise<void> {
      const { title } = own;
      const element = main.querySelector<HTMLElement>('#script-editor');
      const { mountScriptEditor } = await import('./script-editor');
      // The page may have been left during the import; then no editor is opened at all.
      if (signal.aborted || !element) return;
      const view = await mountScriptEditor(element, {
        key: own.key,
        title,
        onStatus: status => paint({ status }, () => paintStatus(main, status)),
        onStats: stats => paint({ stats }, () => paintStats(main, stats)),
        onTitle: showTitle,
        onSelection: selection => paint({ selection }, () => paintSelection(main, own)),
        // Also after the page is left: the last write must not fail without a word.
        onError: host.toast,
        onExport: async (file, name) => host.toast(await saveOutput(file, name)),
      });
      // If the page was left while the editor opened, the abort handler found no view in `own` to
      // dispose of, so it has to happen here.
      if (signal.aborted) await view?.dispose();
      else show({ view });
    }

    function paint(change: Partial<ScriptPageState>, painter: () => void): void {
      Object.assign(own, change);
      if (!signal.aborted) painter();
    }

    /** What was typed before the editor was ready counts for nothing, and neither does what another window replaced. */
    function showTitle(title: string): void {
      paint({ title }, () => {
        partOf<HTMLInputElement>(main, '#script-title').value = title;
      });
    }

    // The failed status also makes the next `refresh` try again with a new mount.
    mountEditor().catch(() => show({ status: 'failed' }));
    onAbort(signal, () => {
      page = undefined;
      void own.view?.dispose();
    });
  }

  async function returnToEditor(project: Project): Promise<void> {
    // The step back happens before the launch, as it is part of the argument. Without an editor to
    // return to, the initial tab is undefined.
    await host.launchEditor(project, { initialTab: host.stepBackToEditor(project.id) });
  }

  /** Answers false when the script could not be stored, which its editor has told already. */
  const isStored = (view: ScriptEditorView) =>
    view.save().then(
      () => true,
      () => false,
    );

  async function applyCaption(view: ScriptEditorView): Promise<void> {
    // Caption and project id are taken before the save, because selection and chosen project may
    // change while it runs.
    const caption = cutText(page?.selection.trim() ?? '', MAX_CAPTION_LENGTH);
    const id = selectedProject()?.id;
    if (!id || !caption || !(await isStored(view))) return;
    // The project is looked up only once the claim is held, since it may have changed or been
    // deleted during the wait.
    const release = await claim(`editor-${id}`);
    let stored: Project;
    try {
      const project = host.projects().find(entry => entry.id === id);
      if (!project) return;
      // As when a caption is typed: timed or hidden subtitles would keep the sentence out of every frame.
      stored = host.saveProject({ ...project, ...typedCaption(project, caption), hideSubtitles: false });
      // Waits inside the claim, so that it isn't released before the projects are kept. If this
      // fails, neither the message nor the editor follows.
      await host.projectsKept();
    } finally {
      // Runs after the early return and after a failure too, and in the good case before the video
      // editor is launched.
      release();
    }
    host.toast('선택한 문장을 자막에 적용했어요.');
    await returnToEditor(stored);
  }

  async function exportScript(view: ScriptEditorView): Promise<void> {
    // A failed save skips the export, so no file is made of a script that couldn't be stored.
    try {
      await view.save();
      await view.exportText();
    } catch {
      host.toast('대본을 내보낼 수 없어요. 기기 저장 공간을 확인해주세요.');
    }
  }

  async function saveAttachment(id: string, { dataset }: HTMLElement): Promise<void> {
    const file = await readAttachment(id);
    if (!file) throw new Error('첨부한 파일을 이 기기에서 찾을 수 없어요.');
    host.toast(await saveOutput(file, dataset.name || 'kovimbra-file'));
  }

  // Makes the click row of one `script-` button. The view is read a second time inside the
  // callback, so that an action never runs on a page that has gone in the meantime.
  const onScriptAction = (word: string, run: (view: ScriptEditorView) => unknown): ClickRow =>
    onAction(`script-${word}`, button =>
      page?.view
        ? whileDisabled(button, async () => page?.view && run(page.view))
        : host.toast('편집기가 준비될 때까지 잠시 기다려주세요.'),
    );

  return {
    pages: {
      script: {
        nav: 'script',
        // Without a mounted page this draws a passing loading state; mounting then creates the one
        // that is kept.
        view: () => scriptPage(page ?? newPage(), host.projects()),
        mount: mountScriptPage,
        refresh() {
          // If project `a` is shown and gets deleted, the page key is still `a` while the expected
          // key is now `scratch`, so the page reopens with the idea note.
          if (page?.status === 'failed' || page?.key !== (selectedProject()?.id ?? SCRATCH)) reopen();
        },
      },
    },
    clicks: [
      onScriptAction('heading', view => view.addParagraph('h2', '새로운 소제목')),
      onScriptAction('paragraph', view => view.addParagraph()),
      onScriptAction('hook', view => view.insertTemplate('hook')),
      onScriptAction('storyboard', view => view.insertTemplate('storyboard')),
      onScriptAction('undo', view => view.undo()),
      onScriptAction('redo', view => view.redo()),
      onScriptAction('export', view => outlastDoubleTap(exportScript(view))),
      onScriptAction('caption', applyCaption),
      onScriptAction('open-video', async view => {
        // The page may have been left or reopened during the save; only the view that was clicked
        // may lead on. The idea note has no project and goes nowhere.
        const project = (await isStored(view)) && page?.view === view && selectedProject();
        if (project) await returnToEditor(project);
      }),
      onHook('data-script-attachment', (id, button) =>
        whileDisabled(button, () => outlastDoubleTap(saveAttachment(id, button))),
      ),
    ],
    inputs: [
      {
        field: '#script-title',
        run({ value }) {
          if (!page?.view) return;
          // Set directly, without a repaint, because the field already shows what was typed.
          page.title = value;
          page.view.rename(value);
        },
      },
    ],
    changes: [
      {
        field: '#script-project',
        run({ value }) {
          // The choice must come before the reopening, as the new page reads its key and title
          // from it.
          host.selectScriptProject(value);
          reopen();
        },
      },
    ],
  };
}
