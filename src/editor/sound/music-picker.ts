import { musicRows } from '../../audio/music/bgm-actions';
import { changed, changedInPlace } from '../core/changed';
import type { EditorState } from '../core/state';

// The music picker of the trim tab, and how it gets along with the stage.

/** Ends music that is heard from the picker alone. What plays along with the stage ends with it. */
export function endMusicPreview({ bgmPreview, bgmStagePlaying }: EditorState): void {
  if (!bgmStagePlaying) bgmPreview.stop();
}

export const {
  clicks: musicClicks,
  volume: musicVolume,
  file: musicFile,
} = musicRows<EditorState>({
  project: editor => editor.p,
  setMusic(editor, bgm, change) {
    editor.p.bgm = bgm;
    // The picker isn't drawn anew under the finger.
    if (change === 'vol') return changedInPlace(editor, 'music');
    if (!bgm) editor.bgmStagePlaying = false;
    else if (change !== 'mode') editor.stageMuted = false;
    changed(editor, 'music');
  },
  pickers: editor => [editor.find('.trim-bgm-tool')].filter(picker => picker instanceof Element),
  paintPickers: editor => editor.renderBgmTool(),
  pause(editor) {
    editor.video?.pause();
    editor.bgmStagePlaying = false;
  },
  // A stage that plays takes the new music along by itself.
  listensToChoice(editor) {
    if (editor.video && !editor.video.paused) return false;
    editor.bgmStagePlaying = false;
    return true;
  },
  isClosed: editor => editor.abort.signal.aborted,
  tell: (editor, sentence) => editor.toast(sentence),
});
