import { dubbingControl } from '../../audio/voice/dubbing-control';
import { hasOtherSentences } from '../../audio/voice/dubbing-project';
import { editorRenderKey } from '../../model/render-key';
import type { Markup } from '../../shared/html';
import { isAtWork } from '../core/busy';
import { changed, settle } from '../core/changed';
import type { EditorState } from '../core/state';
import { translateHere } from '../widgets/device-translator';

/** The way to the voice-over. The scene of a ranking gets its voice there, and a link has no video to speak over. */
export function voiceRow({ p, context, isYoutube }: EditorState): Markup | false {
  return !isYoutube && !context.applyToScene && dubbingControl(p);
}

/** What is said of a line that was just hidden where the voice-over doesn't stay as it is. */
export const hiddenLineNotice = ({ p }: EditorState): string | undefined =>
  hasOtherSentences(p) ? '이 줄 자막만 숨겼어요. 문장이 달라져 더빙 음성은 다시 만들어야 해요.' : undefined;

/** Opens the voice-over of the open project. */
export async function openVoiceDialog(editor: EditorState): Promise<void> {
  const { p, dialog, abort } = editor;
  // The texts that it reads are about to change.
  if (isAtWork(editor, '음성을 넣어주세요.')) return;
  editor.video?.pause();
  const { openDubbing } = await import('../../audio/voice/dubbing-ui');
  if (abort.signal.aborted) return;
  openDubbing({
    parent: dialog,
    getProject: () => p,
    renderKey: editorRenderKey,
    translate: translateHere,
    dubWithServer: async (request, options) =>
      (await import('../../planning/server/studio-client')).dubWithServer(request, options),
    signal: abort.signal,
    async onApply(change) {
      const { dubbing, outputLanguage, aiLanguage, displayTranslation, bgm } = p;
      Object.assign(p, change);
      try {
        await editor.persist();
      } catch (error) {
        // The dialog stays open to try again: the project has to be the one that it was opened on.
        Object.assign(p, { dubbing, outputLanguage, aiLanguage, displayTranslation, bgm });
        settle(editor);
        throw error;
      }
      changed(editor, 'look', 'music');
    },
  });
}
