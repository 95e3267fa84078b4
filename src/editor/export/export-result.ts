/*
 * Runs the sheet on which a finished video is watched, saved, shared, corrected or handed on.
 * `show` puts the output into `exportRecord` and its address into `exportURL`, and the player, the
 * save state and the actions work from these two. Clicks arrive through `exportResultClicks`,
 * which ties the attributes in the markup to functions here. A save may outlast its sheet, so its
 * outcome is matched by the id of the output before anything is painted. The ways out either
 * uncover the editor again or close it first and then hand the video over.
 */
import { BGM_COLLAPSED_KEY } from '../../audio/music/bgm-actions';
import { saveOutput, shareOutput } from '../../bridge/output';
import { isNative } from '../../bridge/plugins';
import { findLength } from '../../bridge/video-length';
import { openVideoViewer } from '../../dialogs/video-viewer';
import type { EditorOutput } from '../../model/editor-output';
import type { ReceiveVideo } from '../../model/video-hand-over';
import { isAbort } from '../../shared/abort';
import { patchMarkup } from '../../shared/patch';
import { writeSettingText } from '../../shared/settings';
import { messageOf } from '../../shared/text';
import { repaint } from '../core/changed';
import type { EditorTab } from '../core/context';
import type { EditorClick, EditorState } from '../core/state';
import { resultFacts, resultMarkup } from './export-result-markup';
import { rightsClicks, rightsPanel } from './export-rights';
import { outputProject } from './output-data';
import {
  type EditorSave,
  editorSaveNeedsRecording,
  pendingEditorSave,
  saveEditorOutput,
  storeEditorOutput,
} from './outputs';
import { coverEditor, uncoverEditor } from './overlay';
import { applyQuickEdits, isOutdated, paintStaleness, quickEditClicks, quickEditMarkup } from './quick-edit';
import './export-result.css';

/**
 * Makes the calls known to the editor's type. The functions themselves come from `exportResult`,
 * whose result has to be assigned to the editor.
 */
declare module '../core/state' {
  interface EditorCalls extends ExportResult {}
}

interface ExportResult {
  showExportResult(output: EditorOutput): void;
  /** Shows `p` as it is now in the fields and the rights panel of the result sheet. */
  refreshExportResult(): void;
  /** Writes the fields of the result sheet, if there is one, into `p`. False when the typed range can't be taken. */
  applyExportQuickEdits(options?: { notifyError?: boolean }): boolean;
  /**
   * Also gives back the address of the file, and may be called when no sheet is open.
   */
  stopExportPreview(): void;
  /** Paints the offer to open the latest finished file again. */
  paintRecovery(): void;
}

/**
 * The calls of the result sheet, on which the finished video is watched, saved and handed on, or corrected and made
 * anew.
 */
export function exportResult(editor: EditorState): ExportResult {
  return {
    showExportResult: output => show(editor, output),
    refreshExportResult: () => refresh(editor),
    applyExportQuickEdits: options => applyQuickEdits(editor, options),
    stopExportPreview: () => stopPlayer(editor),
    paintRecovery: () => paintRecovery(editor),
  };
}

/**
 * Does nothing once the editor has closed, as a recording may end after that.
 */
function show(editor: EditorState, output: EditorOutput): void {
  if (editor.abort.signal.aborted) return;
  editor.rangePreview?.stop();
  editor.video?.pause();
  // Has to come before the new address is set: it revokes whatever `exportURL` holds, which would
  // otherwise be the address of the new video.
  removeOverlay(editor);
  editor.exportRecord = output;
  editor.exportURL = URL.createObjectURL(output.blob);
  const sheet = coverEditor(editor, 'export-result', resultMarkup(editor, output));
  // Fills the empty places of the markup, so the sheet must already be in the page.
  refresh(editor);
  playIn(editor, sheet, output, editor.exportURL);
  paintSave(editor);
  editor.paintRecovery();
  // It may have begun before the editor was closed and opened again.
  const save = pendingEditorSave(output.id);
  // Joins the running save, so that this sheet gets its outcome too.
  if (save) void followSave(editor, save);
}

/**
 * A part that isn't on the page is skipped, so this may be called without a sheet.
 */
function refresh(editor: EditorState): void {
  const fields = editor.find('.export-quick-edit > div');
  if (fields) patchMarkup(fields, quickEditMarkup(editor));
  const panel = editor.find('#export-copyright-panel');
  if (panel) patchMarkup(panel, rightsPanel(editor));
  paintStaleness(editor);
}

/** Takes the sheet away, or whatever else lies over the editor. */
function removeOverlay(editor: EditorState): void {
  // The player is looked up in the page, so it has to be stopped before its sheet is gone.
  editor.stopExportPreview();
  uncoverEditor(editor);
}

// The player

const PLAYER_STATES = {
  play: '완성 영상을 재생 중이에요.',
  ended: '재생이 끝났어요. 다시 보거나 파일로 저장하세요.',
  error: '이 화면에서 재생할 수 없어요. 저장 후 동영상 앱에서 열어주세요.',
} as const;

/**
 * The listeners are set before `src`, so that no event of the loading is missed.
 */
function playIn(editor: EditorState, sheet: Element, output: EditorOutput, address: string): void {
  const player = sheet.querySelector('video');
  const status = sheet.querySelector('#export-preview-status');
  if (!player || !status) return;
  for (const event of ['play', 'ended', 'error'] as const) {
    editor.on(player, event, () => {
      status.textContent = PLAYER_STATES[event];
    });
  }
  // An output of an earlier release states no length, nor does one that had to be kept as it was recorded.
  editor.on(player, 'loadedmetadata', async () => {
    const seconds = await findLength(player);
    // Looked up in this sheet and not in the editor, because another sheet may be open by the time
    // the length is found. For a recorded 12.3 a found 12.6 changes nothing, while 20 rewrites the
    // line.
    const facts = sheet.querySelector('.export-facts');
    // A file misses its range by a few frames, which must not make 3 seconds read as 2.
    if (facts && seconds && Math.abs(seconds - output.duration) > 0.5) {
      facts.textContent = resultFacts(editor, output, seconds);
    }
  });
  player.src = address;
}

function stopPlayer(editor: EditorState): void {
  const player = editor.find<HTMLVideoElement>('.export-result-video');
  player?.pause();
  // Without `src`, `load` makes the element let go of the file; only then is its address revoked.
  // Clearing `exportURL` keeps a second call from revoking it again.
  player?.removeAttribute('src');
  player?.load();
  if (editor.exportURL) URL.revokeObjectURL(editor.exportURL);
  editor.exportURL = undefined;
}

// Saving

interface SaveState {
  label: string;
  state: '' | 'saving' | 'saved';
  message: string;
}

/**
 * The order matters. A running save hides all else, and a missing record comes before `saved`: an
 * output with `saved` true and `linked` false gets the retry label and an empty state, which
 * leaves its button enabled.
 */
function saveStateOf({ id, saved, linked, savedMessage }: EditorOutput): SaveState {
  if (pendingEditorSave(id)) {
    return { label: '저장 중…', state: 'saving', message: '화면을 닫아도 저장 기록을 이어서 보관해요.' };
  }
  if (editorSaveNeedsRecording(id) || (saved && !linked)) {
    const message = '파일은 저장됐어요. 기록 저장을 다시 시도해주세요.';
    return { label: '저장 기록 다시 저장', state: '', message };
  }
  if (saved) return { label: '저장 완료', state: 'saved', message: savedMessage || ALREADY_SAVED };
  return { label: isNative() ? '다운로드 폴더에 저장' : '영상 파일 저장', state: '', message: '' };
}

const ALREADY_SAVED = '파일이 저장되어 있어요.';

/**
 * Paints from `exportRecord`, so a new outcome has to be put there first.
 */
function paintSave({ find, exportRecord }: EditorState): void {
  if (!exportRecord) return;
  const { label, state, message } = saveStateOf(exportRecord);
  const button = find<HTMLButtonElement>('.export-result [data-edit="save-export"]');
  const saved = find('[data-edit="show-saved-videos"]');
  if (button) {
    button.textContent = label;
    // Blocked while saving and once all is saved. After a failure the state is empty again, so the
    // creator can retry.
    button.disabled = state !== '';
  }
  if (saved) saved.hidden = !exportRecord.saved;
  tellSave(find, message, state);
}

/**
 * 'error' is no state of an output: it is written after `paintSave`, and the next painting
 * replaces it.
 */
function tellSave(find: EditorState['find'], message: string, state: SaveState['state'] | 'error'): void {
  const status = find('#export-save-status');
  if (!status) return;
  status.textContent = message;
  status.dataset.state = state;
}

async function saveExport(editor: EditorState): Promise<void> {
  const { exportRecord: output, context } = editor;
  // Who pressed first gets the outcome, and tells of it.
  if (!output || pendingEditorSave(output.id)) return;
  // Not awaited yet: the save is pending from here on, which `paintSave` needs to show it as
  // running.
  const save = saveEditorOutput({
    output,
    persist: storeEditorOutput,
    write: saveOutput,
    link: context.recordEditorBatchOutput,
  });
  paintSave(editor);
  const result = await save;
  if (result.saved) {
    try {
      // Comes before the question whether the sheet is still there, so the host learns of a saved
      // file even if the sheet has gone. Its failure is only logged, as it doesn't undo the save.
      await context.onExportSaved?.(result.output);
    } catch (error) {
      console.error(error);
    }
  }
  // Waits for the same promise again and paints the outcome. The toast is left out when the sheet
  // has moved on, and after a failure, which stays on the sheet instead.
  if (!(await followSave(editor, save)) || !result.saved) return;
  editor.toast(result.output.savedMessage || ALREADY_SAVED);
}

/** Waits for a save and shows its outcome. False when the sheet has gone on to something else meanwhile. */
async function followSave(editor: EditorState, save: Promise<EditorSave>): Promise<boolean> {
  const result = await save;
  const { output } = result;
  // Compared by id, because a save results in an output that takes the place of the one it began
  // with.
  if (editor.abort.signal.aborted || editor.exportRecord?.id !== output.id) return false;
  editor.exportRecord = output;
  editor.recentExport = output;
  editor.paintRecovery();
  paintSave(editor);
  // Has to follow `paintSave`, which writes the same status line.
  if (!result.saved) tellSave(editor.find, result.message, 'error');
  return true;
}

async function share({ exportRecord: output, toast }: EditorState): Promise<void> {
  if (!output) return;
  try {
    await shareOutput(output.blob, output.name, output.snapshot.title);
  } catch (error) {
    // Closing the share dialog rejects with an abort, which is a choice and no failure.
    if (!isAbort(error)) toast('공유할 수 없어요. 다운로드를 이용해주세요.');
  }
}

// Going on from the sheet

interface EditPlace {
  tab: EditorTab;
  /** The selector of what the creator is taken to, once the tab is painted. */
  target?: string;
  /**
   * Where in the view the target ends up, the centre if nothing is said.
   */
  block?: ScrollLogicalPosition;
  /**
   * Runs before the editor is painted again, so what it sets is part of that painting.
   */
  prepare?(editor: EditorState): void;
  /**
   * Runs a frame after the painting, when the elements of the tab can be found.
   */
  arrive?(editor: EditorState): void;
}

const trimPlace: EditPlace = {
  tab: 'trim',
  target: '.editor-audio-trim',
  block: 'start',
  arrive: editor => editor.renderBlurBoxes(),
};

/**
 * The keys are the values of `data-export-jump`, and the modes that `openLarge` uses.
 */
const places: Record<string, EditPlace> = {
  trim: trimPlace,
  caption: { tab: 'caption', arrive: editor => editor.focusEditorField('#edit-headline') },
  text: { tab: 'text', target: '.caption-style-card, .text-adjust-controls', block: 'start' },
  style: { tab: 'style', target: '.style-picker' },
  ratio: { tab: 'ratio' },
  srt: { tab: 'caption', arrive: correctTimes },
  'bgm-upload': {
    ...trimPlace,
    target: '.trim-bgm-tool',
    block: 'center',
    // Opens the music tool on the creator's own files and folds the blur tool. The setting is
    // written too, so that it agrees with what is shown.
    prepare(editor) {
      editor.bgmCollapsed = false;
      editor.blurToolCollapsed = true;
      editor.bgmCategory = 'custom';
      writeSettingText(BGM_COLLAPSED_KEY, '0');
    },
  },
};

/**
 * Without timed lines there is nothing to correct, so the creator is led to the button that makes
 * them.
 */
function correctTimes(editor: EditorState): void {
  if (editor.p.subtitleCues?.length) {
    editor.editTimedSubtitles();
    return;
  }
  editor.find('[data-edit="caption-asr"]')?.scrollIntoView({ block: 'center' });
  editor.toast('Whisper로 대사 자막을 만들거나 아래 자막란에 직접 입력하세요.');
}

/** Leaves the result sheet for a place in the editor. A step back leads to the sheet again. */
function jumpTo(editor: EditorState, mode: string): void {
  // A mode without a place leads to trimming.
  const { tab, target, block = 'center', prepare, arrive } = places[mode] ?? trimPlace;
  editor.jumpedFromExportResult = true;
  editor.recoveryDismissed = false;
  // The recovery bar stays hidden as long as an overlay is on the page, so the sheet has to go
  // before the bar is painted.
  removeOverlay(editor);
  editor.paintRecovery();
  editor.tab = tab;
  prepare?.(editor);
  repaint(editor);
  // The editor may close before the frame comes. Scrolling is last, so the target decides where
  // the view ends up.
  requestAnimationFrame(() => {
    if (editor.abort.signal.aborted) return;
    arrive?.(editor);
    if (target) editor.find(target)?.scrollIntoView({ block });
  });
}

/** Hands the video on once the editor has closed; it stays open where its project can't be stored. */
async function leaveWith(editor: EditorState, receive: ReceiveVideo | undefined): Promise<void> {
  const { exportRecord: output, abort, toast } = editor;
  if (!output) return;
  await editor.close();
  // The aborted signal is the proof that the editor has closed. Without it nothing is handed over,
  // and the sheet remains with its video.
  if (!abort.signal.aborted) return;
  try {
    await receive?.(output.blob, output.name, outputProject(output));
  } catch (error) {
    toast(messageOf(error, '완성 영상을 넘기지 못했어요. 다시 시도해주세요.'));
  }
}

/**
 * A video that lacks the latest edits is held back before the editor begins to close.
 */
async function goOn(editor: EditorState): Promise<void> {
  if (isOutdated(editor)) editor.toast('현재 편집 내용을 새 영상으로 만든 뒤 이어가주세요.');
  else await leaveWith(editor, editor.context.onOutput);
}

async function makeAnew(editor: EditorState): Promise<void> {
  // The fields go away with the sheet, so they are read first. A range that can't be taken leaves
  // the sheet open with its message.
  if (!editor.applyExportQuickEdits({ notifyError: true })) return;
  backToEditor(editor);
  await editor.exportVideo();
}

/**
 * The bar is painted last, when the overlay that hides it is gone.
 */
function backToEditor(editor: EditorState): void {
  removeOverlay(editor);
  repaint(editor);
  editor.paintRecovery();
}

function openLarge(editor: EditorState): void {
  const { exportRecord: output, icon, toast, p } = editor;
  if (!output) return;
  // Otherwise the sheet's player could sound along with the large one.
  editor.find<HTMLVideoElement>('.export-result-video')?.pause();
  const edit = (label: string, mode: string) => ({
    label,
    run(viewer: HTMLDialogElement) {
      // The viewer closes before the jump, so that it doesn't lie over the place the creator is
      // taken to.
      viewer.close();
      jumpTo(editor, mode);
    },
  });
  openVideoViewer({
    source: output.blob,
    title: output.name,
    icon,
    toast,
    actions: [
      edit('편집·자르기', 'trim'),
      edit('제목·자막 편집', 'caption'),
      ...(p.subtitleCues?.length ? [edit('대사 시간표 교정', 'srt')] : []),
      edit('템플릿 디자인 변경', 'style'),
    ],
  });
}

// The bar in the footer that leads back to the latest video

function paintRecovery({ find, recentExport: output, recoveryDismissed }: EditorState): void {
  const bar = find('.editor-recovery');
  const text = bar?.querySelector('span');
  if (!bar || !text) return;
  // Shown only with a file to go back to, not dismissed, and with nothing lying over the editor.
  bar.hidden = !output || recoveryDismissed || find('.export-overlay') !== null;
  if (output) text.textContent = `${output.saved ? '저장됨' : '완성본 있음'} · ${output.name}`;
}

/**
 * The keys are the values of `data-edit`. What a function returns is handed on, so a caller can
 * wait for it.
 */
const actions: Record<string, (editor: EditorState) => unknown> = {
  'dismiss-recovery'(editor) {
    editor.recoveryDismissed = true;
    editor.jumpedFromExportResult = false;
    editor.paintRecovery();
  },
  'resume-export': editor => editor.recentExport && editor.showExportResult(editor.recentExport),
  'done-export'(editor) {
    // Set before the painting in `backToEditor`, so the bar doesn't appear for a sheet the creator
    // has just finished with.
    editor.recoveryDismissed = true;
    backToEditor(editor);
  },
  'rerender-export': makeAnew,
  'preview-export': openLarge,
  'show-saved-videos': editor => leaveWith(editor, async () => editor.context.onSavedVideos?.()),
  'share-export': share,
  'calendar-export': editor => leaveWith(editor, editor.context.onCalendar),
  'workflow-export': goOn,
  'save-export': saveExport,
};

/**
 * The row for jumps has no `word`, so it takes any value of its attribute and passes it on as the
 * mode. The actions are told apart by their word.
 */
export const exportResultClicks: EditorClick[] = [
  { attribute: 'data-export-jump', run: jumpTo },
  ...quickEditClicks,
  ...rightsClicks,
  ...Object.entries(actions).map(([word, run]): EditorClick => ({ attribute: 'data-edit', word, run })),
];
