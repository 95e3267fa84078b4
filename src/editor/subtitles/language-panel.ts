/*
 * Lets the creator choose the language in which the short shows its texts, and translates them.
 * There are two ways: a chip that translates at once, and a dialog that reports a choice or a
 * finished translation through callbacks. Both write to the same project object and then report a
 * change of its look. `subtitleStatus` holds the latest notice and has to be set before that
 * report, so that a redraw can show it.
 */
import { hasDisplayTranslation } from '../../language/display-projection';
import { displayLanguageName, isOutputLanguage } from '../../language/language-policy';
import { quickTranslateProject } from '../../language/quick-translation';
import type { OutputLanguage } from '../../model/translation';
import { isAbort } from '../../shared/abort';
import { html, type Markup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { changed } from '../core/changed';
import { fold } from '../core/panel-parts';
import type { EditorClick, EditorState } from '../core/state';
import { tellProgress } from '../core/status-line';
import { translateHere } from '../widgets/device-translator';
import { openTextTranslation, translationControl } from '../widgets/translation-ui';

// The language in which the short shows its texts.

export function languageFold({ p }: EditorState): Markup {
  return fold('language', '표시 언어', translationControl(p), { value: displayLanguageName(p.outputLanguage) });
}

export function languageStatus({ subtitleStatus, p }: EditorState): Markup {
  // Names the translation's own target and not the chosen output language, because without a
  // usable translation the original is what is shown.
  const language = hasDisplayTranslation(p) ? displayLanguageName(p.displayTranslation?.target) : '원본 언어';
  return html`
    <p id="subtitle-translation-status" class="help" role="status">${subtitleStatus || `${language} 자막을 사용합니다.`}</p>
    ${
      p.subtitleLanguage === 'en-ko' &&
      html`<button type="button" class="row" data-edit="original-subtitles">원문 자막으로 만들기</button>`
    }`;
}

/**
 * The record type demands a text for each output language, so a new language fails to compile
 * until it has one.
 */
const DONE: Record<OutputLanguage, string> = {
  ja: '🇯🇵 일본어 제목·자막을 적용했어요.',
  en: '🇺🇸 영어 제목·자막을 적용했어요.',
  ko: '🇰🇷 한국어(원문) 표시로 바꿨어요.',
  original: '🇰🇷 한국어(원문) 표시로 바꿨어요.',
};

async function translateQuickly(editor: EditorState, target: string, chip: HTMLElement): Promise<void> {
  const { p, abort } = editor;
  // The target comes from an attribute as plain text. The check narrows it to a known language and
  // ignores anything else.
  if (!isOutputLanguage(target) || editor.exporting) return;
  // Answers the function that ends the work, or nothing when it can't begin. Once begun, it has to
  // be ended on every path, hence the `finally`.
  const finish = editor.startTextWork();
  if (!finish) return;
  editor.video?.pause();
  chip.toggleAttribute('disabled', true);
  // Assumes success. A failure replaces the text, and both are shown by the same lines at the end.
  let notice = DONE[target];
  try {
    const translated = await quickTranslateProject(p, target, {
      signal: abort.signal,
      translate: translateHere,
      onProgress: message => tellProgress(editor, message),
    });
    // The editor may have closed during the wait, and then the project mustn't be touched. The
    // `finally` still runs.
    if (abort.signal.aborted) return;
    // Only the two translated fields are taken over, so edits made to other fields in the meantime
    // aren't overwritten.
    p.outputLanguage = translated.outputLanguage;
    p.displayTranslation = translated.displayTranslation;
  } catch (error) {
    // An abort ends without a notice, because nothing went wrong.
    if (abort.signal.aborted || isAbort(error)) return;
    notice = messageOf(error, '제목·자막을 번역하지 못했어요.');
  } finally {
    finish();
    chip.toggleAttribute('disabled', false);
  }
  editor.subtitleStatus = notice;
  changed(editor, 'look');
  editor.toast(notice);
}

function translateInDetail(editor: EditorState): void {
  const { p, dialog, abort } = editor;
  editor.video?.pause();
  openTextTranslation({
    parent: dialog,
    project: p,
    // Answers the same object that the callbacks below change, so the dialog can read its present
    // state.
    getProject: () => p,
    signal: abort.signal,
    // Choosing a language and applying a translation arrive separately, and each changes only its
    // own field.
    onSelect(language: OutputLanguage) {
      p.outputLanguage = language;
      changed(editor, 'look');
    },
    onApply(translation: typeof p.displayTranslation) {
      p.displayTranslation = translation;
      editor.subtitleStatus = '제목·자막 번역을 적용했어요. 새 영상에 반영됩니다.';
      changed(editor, 'look');
    },
  });
}

/**
 * This entry has no `word`, since the attribute's value differs from chip to chip and is handed to
 * `translateQuickly` as the target.
 */
export const languageClicks: EditorClick[] = [
  { attribute: 'data-quick-translate', run: translateQuickly },
  { attribute: 'data-edit', word: 'translate-text', run: translateInDetail },
  {
    attribute: 'data-edit',
    word: 'original-subtitles',
    run(editor) {
      // Only the choice is changed. The translation stays in the project, as the notice promises.
      editor.p.subtitleLanguage = 'original';
      editor.subtitleStatus = '원본 언어 자막을 사용합니다. 기존 번역 데이터는 보존됩니다.';
      changed(editor, 'look');
    },
  },
];
