/*
 * Opens the dialog in which subtitle lines are corrected and carries its results back into the
 * editor. The dialog talks back through callbacks that close over the editor: playing a row,
 * applying and closing all end up here. `editor.subtitleEditor` holds the open dialog and is
 * cleared when it closes.
 */
import type { SubtitleCue } from '../../model/transcript';
import { setCorrectedLines } from '../cards/apply-card';
import { isAtWork } from '../core/busy';
import type { EditorState } from '../core/state';
import { openSubtitleEditor } from '../widgets/subtitle-dialog-ui';

declare module '../core/state' {
  interface EditorCalls extends TimedSubtitles {}
}

interface TimedSubtitles {
  /** Opens the dialog in which all lines of the clip are corrected. */
  editTimedSubtitles(): void;
}

/** The way to the dialog in which all subtitle lines are corrected. */
export function timedSubtitles(editor: EditorState): TimedSubtitles {
  return { editTimedSubtitles: () => editTimedSubtitles(editor) };
}

function editTimedSubtitles(editor: EditorState): void {
  const { p, context } = editor;
  if (isAtWork(editor)) return;
  if (!p.subtitleCues?.length) {
    editor.toast('먼저 말소리로 자막을 만들어주세요.');
    return;
  }
  editor.video?.pause();
  // An earlier dialog closes before the new one is assigned, because `onClose` clears the same
  // field.
  editor.subtitleEditor?.close();
  editor.subtitleEditor = openSubtitleEditor(p, {
    initialMode: context.subtitleEditorMode,
    onPlayRow({ index, relStart, relEnd, text }) {
      // Rows count from the start of the clip, the player from the start of the source: with a
      // clip from 20 s, a row of 1.5 to 3 plays 21.5 to 23.
      const start = p.start || 0;
      editor.playSingleCueLine({
        key: `modal:${index}`,
        start: start + relStart,
        end: start + relEnd,
        text,
        modalRow: index,
      });
    },
    onStopRow: () => editor.stopSingleCuePlay(),
    onApply: ({ subtitleCues = [], asrSubtitleCues }) => takeCorrections(editor, subtitleCues, asrSubtitleCues),
    onClose() {
      editor.subtitleEditor = undefined;
      if (context.closeAfterSubtitleEditor) void editor.close();
    },
  });
}

/** Takes the lines from the subtitle dialog and notes how they were recognised. */
function takeCorrections(editor: EditorState, cues: SubtitleCue[], recognised: SubtitleCue[] | undefined): void {
  // Without recognised lines in the answer, those noted before stay.
  if (recognised) editor.p.asrSubtitleCues = recognised;
  editor.subtitleStatus = '대사 교정을 적용했어요. 새 영상으로 만들어 저장하세요.';
  setCorrectedLines(editor, cues, { autoSubtitles: true });
  editor.toast('자막 교정을 적용했어요. 기존 완성 파일은 유지됩니다.');
}
