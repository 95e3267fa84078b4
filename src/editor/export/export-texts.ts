/*
 * Brings the project's display translation in line with its output language before an export. For
 * the original language an existing translation is switched off; for another one a new translation
 * is made unless one for that target is there already. The result is checked in either case, and
 * an error thrown on the way ends as a notice and false.
 */
import { assertDisplayTranslation, hasDisplayTranslation } from '../../language/display-projection';
import { switchedOff, translateDisplayText } from '../../language/display-translation';
import type { TranslationTarget } from '../../model/translation';
import { messageOf } from '../../shared/text';
import { changed } from '../core/changed';
import type { EditorState } from '../core/state';
import { tellProgress } from '../core/status-line';
import { translateHere } from '../widgets/device-translator';

/** Translates what the video shows, if it has to be. False when that failed, which the creator has been told. */
export async function translateForExport(editor: EditorState): Promise<boolean> {
  const { p } = editor;
  const { outputLanguage, displayTranslation } = p;
  try {
    if (outputLanguage === 'original') {
      if (displayTranslation) p.displayTranslation = switchedOff(displayTranslation);
    } else if (outputLanguage && !(displayTranslation?.target === outputLanguage && hasDisplayTranslation(p))) {
      await translateInto(editor, outputLanguage);
    }
    assertDisplayTranslation(p);
    return !editor.abort.signal.aborted;
  } catch (error) {
    if (!editor.abort.signal.aborted) editor.toast(messageOf(error, '제목·자막을 번역하지 못했어요.'));
    return false;
  }
}

async function translateInto(editor: EditorState, target: TranslationTarget): Promise<void> {
  const { p, abort } = editor;
  const finish = editor.startTextWork();
  // Without a finish function the editor's text work can't begin. The throw reaches the caller's
  // catch, which shows this sentence.
  if (!finish) throw new Error('한글 자막 번역이 끝난 뒤 영상을 만들어주세요.');
  const tell = (message: string) => tellProgress(editor, message);
  tell('선택한 언어로 제목·자막 번역 중…');
  editor.renderControls();
  try {
    const translated = await translateDisplayText(p, target, {
      signal: abort.signal,
      translate: translateHere,
      onProgress: tell,
    });
    // An aborted translation must not reach the project; the caller then returns false without a
    // notice, even if its check throws.
    if (abort.signal.aborted) return;
    p.displayTranslation = translated.displayTranslation;
  } finally {
    finish();
    editor.subtitleStatus = '';
    if (!abort.signal.aborted) changed(editor, 'look');
  }
}
