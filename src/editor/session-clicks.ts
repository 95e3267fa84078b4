/*
 * Connects the buttons that seek, switch tabs, jump to a text, save and leave with the calls of
 * the editor. Tabs can change in two ways: a chosen tab forgets where the creator was, while a
 * jump to a text notes it in `jumpedFromTab` for `backToTab` to use.
 */
import { tenth } from '../timeline/times';
import { renderBlurBoxesSoon } from './blur/blur-overlay';
import { isAtWork } from './core/busy';
import type { EditorClick, EditorState } from './core/state';
import { endTyping } from './keyboard';
import { EDITOR_TABS } from './markup';
import { backToTab } from './session-end';

/** The buttons that move along the video, between the tabs, and in and out of the editor. */
export const sessionClicks: EditorClick[] = [
  {
    attribute: 'data-seek-step',
    // The step is signed text from the attribute: '-5' at 12.3 seconds asks for 7.3. Without a
    // video the count starts at 0.
    run: (editor, seconds) => editor.seekStage(tenth((editor.video?.currentTime ?? 0) + Number(seconds))),
  },
  { attribute: 'data-tab', run: openTab },
  { attribute: 'data-edit', word: 'edit-subtitle-srt', run: editor => editor.editTimedSubtitles() },
  {
    attribute: 'data-edit',
    word: 'return-prev-tab',
    run(editor) {
      endTyping(editor);
      backToTab(editor);
    },
  },
  { attribute: 'data-edit', word: 'finish-text-edit', run: finishTyping },
  { attribute: 'data-edit', word: 'focus-headline', run: editor => jumpToText(editor, '#edit-headline') },
  {
    attribute: 'data-edit',
    word: 'focus-reinterpretation',
    run: editor => jumpToText(editor, '#edit-reinterpretation'),
  },
  { attribute: 'data-edit', word: 'close', run: editor => editor.close({ userBack: true }) },
  { attribute: 'data-edit', word: 'script', run: goToScript },
  {
    attribute: 'data-edit',
    word: 'save',
    async run(editor) {
      // A failed save throws here, so the notice of success isn't shown.
      await editor.persist();
      editor.toast('편집 내용을 내 작업에 보관했어요.');
    },
  },
];

function openTab(editor: EditorState, id: string): void {
  const tab = EDITOR_TABS.find(entry => entry.id === id);
  if (!tab) return;
  editor.jumpedFromTab = undefined;
  editor.tab = tab.id;
  editor.renderControls();
  // The stage has another shape there.
  renderBlurBoxesSoon(editor);
}

function finishTyping(editor: EditorState): void {
  endTyping(editor);
  // False means that there was no jump to undo. The editor then stays on its tab and scrolls to
  // the top.
  if (backToTab(editor)) {
    editor.toast('수정한 문구를 반영하고 이전 화면으로 돌아왔어요.');
    return;
  }
  editor.dialog.scrollTop = 0;
  editor.toast('수정한 문구를 미리보기에 반영했어요.');
}

/** Takes the creator to a field of the caption tab. A step back leads to where they were. */
function jumpToText(editor: EditorState, field: string): void {
  editor.rangePreview?.stop();
  editor.video?.pause();
  // The origin is noted just when the tab really changes. From 'style' to the headline and on to
  // the reinterpretation, the way back still leads to 'style'.
  if (editor.tab !== 'caption') {
    editor.jumpedFromTab = editor.tab;
    editor.tab = 'caption';
    editor.renderControls();
  }
  editor.focusEditorField(field);
}

async function goToScript(editor: EditorState): Promise<void> {
  if (isAtWork(editor, '다시 눌러주세요.')) return;
  const { p, tab, context, dialog } = editor;
  await editor.close();
  // Closing can end with the editor still open, as when an export is cancelled instead or the
  // project can't be stored. Only a closed dialog lets the script take over.
  if (!dialog.open) context.onScript?.(p, tab);
}
