/*
 * Runs one editor session on one page-wide dialog, from opening it to leaving the page. Opening
 * closes the earlier session first, then writes the markup, builds the shared editor state around
 * the elements found in it, fills in texts, mounts the stage and attaches listeners before the
 * dialog is shown. Fonts, music and the last finished file arrive afterwards and are dropped once
 * the session's abort signal has fired. That signal also clears the module's note of the open
 * session.
 */
import { isBgmCollapsed } from '../audio/music/bgm-actions';
import { createBgmPreviewPlayer } from '../audio/music/bgm-player';
import { listCustomBgm } from '../audio/music/bgm-store';
import { ensureTextFonts } from '../render/text/text-settings';
import { partOf, setMarkup } from '../shared/html';
import { tellFailure } from '../shared/room';
import { messageOf } from '../shared/text';
import { isSameShort } from '../timeline/kept-time';
import { trimHistory } from '../timeline/trim-history';
import { assembleEditor } from './assemble';
import { ensureAllWaveRecCopies, syncAutoReinterpretation } from './cards/card-copy';
import { hasSavedTrimEdits, isStandIn } from './cards/card-list';
import { isPlannedClip } from './cards/fill-in';
import { handleClick } from './click-actions';
import type { Editable, EditorContext, EditorSession } from './core/context';
import type { EditorState } from './core/state';
import { latestEditorOutput } from './export/outputs';
import { handleChange, handleInput } from './input-actions';
import { endTyping, listenToKeyboard } from './keyboard';
import { editorMarkup } from './markup';
import { idleState, openedProject, openedRanges, openedRecommending, openedTab } from './session-data';
import { releaseEditor } from './session-end';
import { endMusicPreview } from './sound/music-picker';
import { mountStage } from './stage/stage-mount';
import { mountStageTools } from './stage/stage-tools';
import { storeUnasked } from './storing';
import './editor.css';

/**
 * At most one session is noted here. The music preview's callback reads it too, because its player
 * is created before the editor object exists.
 */
let openNow: EditorState | undefined;

/** Opens the editor over the page. Answers nothing when another project is open and doesn't close. */
export async function openEditor(project: Editable, context: EditorContext): Promise<EditorSession | undefined> {
  await openNow?.close();
  const dialog = editorDialog();
  // Closing can leave the dialog open, and then the earlier session keeps it. This has to be
  // checked before `newEditor`, which overwrites the dialog's markup.
  if (dialog.open) return undefined;
  const editor = newEditor(project, context, dialog);
  try {
    openNow = editor;
    editor.abort.signal.addEventListener('abort', () => {
      openNow = undefined;
    });
    // Texts come before the stage is mounted and painted, so the first picture already has them.
    fillTexts(editor);
    mountStageTools(editor);
    mountStage(editor);
    listenToDialog(editor);
    listenToKeyboard(editor);
    dialog.showModal();
    editor.renderControls();
    editor.updateVisual();
    dialog.scrollTop = 0;
  } catch (error) {
    // The session is released before its dialog closes, as a close listener that is still attached
    // would show the dialog again and ask the session to close.
    releaseEditor(editor);
    dialog.close();
    throw error;
  }
  readLater(editor);
  // This click bubbles to the dialog's own listener, so it works only after `listenToDialog` has
  // run.
  if (context.openTextTranslation) editor.find('[data-edit="translate-text"]')?.click();
  if (context.openSubtitleEditor) editor.editTimedSubtitles();
  return { close: () => editor.close() };
}

function editorDialog(): HTMLDialogElement {
  const present = document.getElementById('editor');
  if (present instanceof HTMLDialogElement) return present;
  const dialog = document.createElement('dialog');
  dialog.id = 'editor';
  dialog.className = 'full-screen';
  dialog.ariaLabel = '쇼츠 편집기';
  document.body.append(dialog);
  return dialog;
}

function newEditor(project: Editable, context: EditorContext, dialog: HTMLDialogElement): EditorState {
  const { icon, toast, formatDuration, save, blob } = context;
  const p = openedProject(project, context);
  const isYoutube = p.kind === 'youtube';
  const tab = openedTab(p, context);
  // The markup has to stand before the state is assembled: the frame and the blur parts are looked
  // up in it.
  setMarkup(dialog, editorMarkup({ icon, p, isYoutube, tab, context }));
  // Without a blob this stays undefined, and `source` falls back to the sample video.
  const objectURL = blob && URL.createObjectURL(blob);
  return assembleEditor({
    ...idleState(),
    context,
    openEditor,
    icon,
    toast,
    formatDuration,
    save,
    p,
    openedAs: '',
    exportOwner: context.exportOwner ?? { kind: 'project', projectId: p.id },
    isYoutube,
    objectURL,
    source: objectURL ?? 'assets/sample.mp4',
    abort: new AbortController(),
    dialog,
    frame: partOf(dialog, '.video-frame'),

    tab,
    pendingControlsScroll: finite(context.initialControlsScroll),
    pendingDialogScroll: finite(context.initialDialogScroll),

    duration: 0,
    ready: false,
    wasReady: false,

    bgmPreview: createBgmPreviewPlayer({ onStateChange: () => openNow?.renderBgmTool() }),
    bgmCollapsed: isBgmCollapsed(),
    blurLayer: partOf(dialog, '.video-blur-layer'),
    blurDock: partOf(dialog, '.video-blur-dock'),
    blurToolCollapsed: false,

    waveView: context.initialWaveView,
    history: trimHistory(p.trimHistory),
    ...openedRanges(p),
    ...openedRecommending(p, context),
  });
}

/**
 * Turns NaN and the infinities into undefined, while 0 stays a valid scroll position.
 */
const finite = (value: number | undefined) => (Number.isFinite(value) ? value : undefined);

/** Fills in the texts that are written by rule, and notes what counts as stored after that. */
function fillTexts(editor: EditorState): void {
  const { p, context, manualSelections, activeManualIndex } = editor;
  ensureAllWaveRecCopies(editor);
  if (!isPlannedClip(editor)) {
    // `every` is true for an empty list, so a project without recommendations counts as new too,
    // unless it has saved trim edits.
    const isNew = editor.waveRecommendations.every(isStandIn) && !hasSavedTrimEdits(editor);
    editor.storesFillings = isNew || Boolean(context.recommendMode);
    syncAutoReinterpretation(editor);
  }
  editor.syncProjectRecState();
  const active = manualSelections[activeManualIndex];
  if (active) p.manualSelectionId = active.selectionId;
  // A deep copy, so later changes to the editor's selections don't reach the project unnoticed.
  if (manualSelections.length) p.manualSelections = structuredClone(manualSelections);
  // Taken after all the filling above, so texts written by rule don't look like the creator's
  // edits. The save label compares the project's JSON with `lastSaved` in the same way, which
  // makes the order of keys count.
  editor.openedAs = JSON.stringify(p);
  if (context.saved) editor.lastSaved = editor.openedAs;
}

function listenToDialog(editor: EditorState): void {
  const { dialog, on, abort } = editor;
  on(dialog, 'click', event => tellFailure(editor, () => handleClick(editor, event)));
  on(dialog, 'input', event => handleInput(editor, event));
  on(dialog, 'change', event => tellFailure(editor, () => handleChange(editor, event)));
  on(dialog, 'cancel', event => {
    // A file chooser in the editor that is dismissed sends a cancel too, which bubbles up to here.
    if (event.target !== dialog) return;
    // Keeps the dialog up while `close` runs, since that is asynchronous and may leave the session
    // open.
    event.preventDefault();
    void editor.close({ userBack: true });
  });
  // The close event comes a moment after the dialog has closed. If it is open again by then, there
  // is nothing to restore.
  on(dialog, 'close', event => {
    // The browser lets a page refuse only one dismissal in a row: the next one closes the dialog under the session.
    if (event.target !== dialog || dialog.open) return;
    dialog.showModal();
    void editor.close({ userBack: true });
  });
  on(document, 'visibilitychange', () => {
    if (document.hidden) leavePage(editor);
  });
  // Some of the editor's dialogs stand beside it on the page.
  for (const act of ['pointerup', 'click', 'input', 'keyup'] as const) {
    // Listening on the document in the capture phase also hears those dialogs, and events whose
    // spreading is stopped further down. The signal takes the listeners off with the session.
    document.addEventListener(act, editor.storeSoon, { capture: true, signal: abort.signal });
  }
}

/** Stops and stores everything when the page is hidden: the app may never come back. */
function leavePage(editor: EditorState): void {
  // A line that is being corrected is taken when its field is left.
  endTyping(editor);
  editor.rangePreview?.stop();
  editor.video?.pause();
  endMusicPreview(editor);
  editor.find<HTMLVideoElement>('.export-result-video')?.pause();
  if (editor.exporting) {
    editor.cancelExport();
    editor.toast('내보내기가 중단됐어요. 앱을 화면에 열어둔 상태에서 다시 시작해주세요.');
  }
  // The next touch or the close tries again, and tells of it.
  storeUnasked(editor).catch(() => undefined);
}

/** Loads what the creator can do without for a moment: fonts, their own music, the latest finished file. */
function readLater(editor: EditorState): void {
  const { p, abort, context, isYoutube } = editor;
  // Wraps a handler so that a late result or failure can't touch an editor that has ended.
  const arrive =
    <Found>(run: (found: Found) => void) =>
    (found: Found) => {
      if (!abort.signal.aborted) run(found);
    };
  ensureTextFonts(p).then(
    arrive(() => editor.updateVisualSoon()),
    arrive(error => editor.toast(messageOf(error, '글꼴을 불러오지 못했어요.'))),
  );
  // A failure stays silent here: the list is left as it was.
  listCustomBgm().then(
    arrive(tracks => {
      editor.customBgmList = tracks;
      editor.renderBgmTool();
    }),
    () => undefined,
  );
  if (isYoutube || context.applyToScene) return;
  latestEditorOutput(editor.exportOwner, p).then(
    arrive(output => {
      // An export that finished while this was being read is newer, so it isn't overwritten.
      if (!output || editor.recentExport) return;
      editor.recentExport = output;
      // A dismissal that was already made stays. Otherwise the offer is dismissed only when a
      // finished short was opened and the output shows a different one.
      editor.recoveryDismissed ||= Boolean(context.isFinishedShort) && !isSameShort(output.snapshot, p);
      editor.paintRecovery();
    }),
    arrive(() => editor.toast('이전 완성본을 읽지 못했어요. 저장 공간을 확인해주세요.')),
  );
}
