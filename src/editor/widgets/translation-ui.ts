/*
 * Lets a creator switch the language in which a project shows its texts, through quick buttons or
 * a dialog that previews a translation first. The markup functions only build HTML; the host
 * answers the buttons outside the dialog. Inside it, a translation is made from a snapshot of the
 * project, kept in `result`, corrected there in place and handed to `onApply`. The handlers share
 * `run` and `result`, and `reset` clears both before new work starts. A result carries the key of
 * its source, so one made from older texts is refused both on arrival and on applying.
 */
import { hasDisplayTranslation, isTranslated } from '../../language/display-projection';
import {
  type DisplayTextEntry,
  displayTextEntries,
  displayTranslationKey,
  type Translatable,
} from '../../language/display-texts';
import { translateDisplayText } from '../../language/display-translation';
import { DISPLAY_LANGUAGES, displayLanguageName, outputLanguage } from '../../language/language-policy';
import { isTranslationOf, validateTranslations } from '../../language/subtitle-translation-data';
import type { DisplayTranslation, OutputLanguage, Translate } from '../../model/translation';
import { isAbort } from '../../shared/abort';
import { closeAlone } from '../../shared/dialog';
import { html, type Markup, partOf, selectOptions, setMarkup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { stayAboveKeyboard } from './above-keyboard';
import { translateHere } from './device-translator';
import './translation-ui.css';

/**
 * `also` names a second language for which a button counts as pressed: a project in 'ko' lights
 * the third button, yet that button asks for 'original'.
 */
const quickLanguages: readonly { id: OutputLanguage; name: string; also?: OutputLanguage }[] = [
  { id: 'ja', name: '🇯🇵 일본어로 바꾸기' },
  { id: 'en', name: '🇺🇸 영어로 바꾸기' },
  { id: 'original', name: '🇰🇷 한국어(원문)', also: 'ko' },
];

/**
 * An explicit choice wins over the target of a stored translation: with `outputLanguage` 'en' and
 * a translation into 'ja', the answer is 'en'. With neither, it is 'original'.
 */
const shownLanguage = (project: Translatable) =>
  project.outputLanguage ?? project.displayTranslation?.target ?? 'original';

/** The three buttons that change the language at once. */
export function quickLanguageButtons(project: Translatable, disabled = false): Markup {
  const current = shownLanguage(project);
  return html`${quickLanguages.map(
    ({ id, name, also }) =>
      html`<button type="button" class="button small" data-quick-translate="${id}" aria-pressed="${String(current === id || current === also)}" ${disabled && 'disabled'}>${name}</button>`,
  )}`;
}

/**
 * The control for the language in which a project shows its texts. The host knows the button to the dialog by
 * `attribute`, and serves the buttons with `data-quick-translate` too.
 */
export function translationControl(project: Translatable, attribute = html`data-edit="translate-text"`): Markup {
  const { displayTranslation: stored } = project;
  const current = shownLanguage(project);
  // Depends on the stored record alone. A project with `outputLanguage` 'ja' and nothing stored is
  // labelled as Japanese, but gets neither the two-line note nor the stale warning.
  const isOn = stored !== undefined && stored.target !== 'original';
  const isStale = isOn && !hasDisplayTranslation(project);
  return html`
    <section class="text-translation-control">
      <h3>제목·자막 표시 언어 · ${displayLanguageName(current)}${isOn && stored.bilingual && ' (원문+번역 2줄)'}</h3>
      ${quickLanguageButtons(project)}
      <button type="button" class="button small" ${attribute}>상세 번역 설정</button>
      <p>${isStale ? '원문이 바뀌어 번역을 다시 적용해야 합니다.' : '버튼을 누르면 즉시 해당 언어로 제목·자막이 바뀝니다'}</p>
    </section>`;
}

export interface TextTranslationOptions<Shown extends Translatable & { id: string }> {
  parent: HTMLElement;
  project: Shown;
  /** The project as it is now. A translation of texts that have changed meanwhile is refused. */
  getProject?(): Shown;
  /** Is called when the creator has chosen a language. */
  onSelect?(language: OutputLanguage): unknown;
  /**
   * Gets the translation with its corrections, or undefined when the run yielded none. It is
   * awaited: the dialog closes once it succeeds, and stays open with a message when it fails.
   */
  onApply(translation: DisplayTranslation | undefined): unknown;
  /** The translator; that of the device when absent. */
  translate?: Translate;
  /**
   * Aborting it closes the dialog, just as the close button does.
   */
  signal?: AbortSignal;
}

export interface TextTranslationDialog {
  readonly dialog: HTMLDialogElement;
  close(): void;
}

/** A finished translation, and of what it was made. */
interface Result {
  projectId: string;
  /**
   * The `displayTranslationKey` of the snapshot that was translated, which `isStale` compares with
   * the key of the current project.
   */
  sourceKey: string;
  target: OutputLanguage;
  translation: DisplayTranslation | undefined;
  entries: DisplayTextEntry[];
}

const CHANGED = '원문이 바뀌었어요. 다시 번역해주세요.';

/** The dialog in which all texts are translated, checked and corrected before the project shows them. */
export function openTextTranslation<Shown extends Translatable & { id: string }>(
  options: TextTranslationOptions<Shown>,
): TextTranslationDialog {
  // Without `getProject`, the staleness check sees only changes made to the very object that was
  // passed in.
  const { parent, project, getProject = () => project, onSelect, onApply, translate = translateHere } = options;
  // Its signal has two uses: it removes the listeners, and once aborted it marks the dialog as
  // closed.
  const listeners = new AbortController();
  const { signal } = listeners;
  let run: AbortController | undefined;
  let result: Result | undefined;

  const dialog = document.createElement('dialog');
  dialog.className = 'sheet text-translation-dialog';
  dialog.ariaLabel = '제목·자막 상호 번역';
  // The markup has to be in place before the lookups below, which search the dialog for its parts.
  setMarkup(dialog, dialogMarkup(project));
  const part = <Part extends HTMLElement>(selector: string) => partOf<Part>(dialog, selector);
  const language = part<HTMLSelectElement>('select');
  const bilingual = part<HTMLInputElement>('[data-translation-bilingual]');
  const preview = part<HTMLButtonElement>('[data-translation-preview]');
  const apply = part<HTMLButtonElement>('[data-translation-apply]');
  const results = part('.text-translation-results');
  const status = part('[role="status"]');
  const problem = part('[role="alert"]');

  function fail(error: unknown): void {
    problem.textContent = messageOf(error, '제목·자막을 번역하지 못했어요. 다시 시도해주세요.');
  }

  /** Stops the translation under way and forgets the one that was found. */
  function reset(): void {
    run?.abort();
    run = undefined;
    result = undefined;
    apply.disabled = true;
    // An aborted run doesn't enable this button again, so it has to happen here.
    preview.disabled = false;
    status.textContent = '';
    problem.textContent = '';
    results.replaceChildren();
  }

  // The id is compared as well as the key, because another project could hold the same texts.
  function isStale({ projectId, sourceKey }: Pick<Result, 'projectId' | 'sourceKey'>): boolean {
    const now = getProject();
    return now.id !== projectId || displayTranslationKey(now) !== sourceKey;
  }

  async function select(): Promise<void> {
    // What was found belongs to the language chosen before, so it goes before the host hears of
    // the new one.
    reset();
    try {
      await onSelect?.(outputLanguage(language.value));
    } catch (error) {
      fail(error);
    }
  }

  async function translateAll(): Promise<void> {
    reset();
    // A constant of its own, since `run` may already point to a later run, or to none, when an
    // await below returns.
    const thisRun = new AbortController();
    run = thisRun;
    preview.disabled = true;
    status.textContent = '제목·자막을 번역하는 중…';
    // The texts and their key come from one frozen copy. Edits made during the wait then show up
    // as a different key instead of slipping into the translation.
    const source = structuredClone(getProject());
    const made = {
      projectId: source.id,
      sourceKey: displayTranslationKey(source),
      target: outputLanguage(language.value),
    };
    try {
      // The host learns the language before any text is translated; if it fails, the run ends in
      // the catch below.
      await onSelect?.(made.target);
      const translated = await translateDisplayText(source, made.target, {
        force: true,
        signal: thisRun.signal,
        translate,
        onProgress(message) {
          if (!thisRun.signal.aborted) status.textContent = message;
        },
      });
      // Comes before anything is written: after a `reset`, the dialog belongs to another run or to
      // none.
      if (thisRun.signal.aborted) return;
      // Thrown rather than shown directly, so that the catch also clears the progress message.
      if (isStale(made)) throw new Error(CHANGED);
      result = { ...made, translation: translated.displayTranslation, entries: displayTextEntries(translated) };
      setMarkup(results, html`${result.entries.map(entry => resultMarkup(entry, result))}`);
      apply.disabled = false;
      status.textContent = made.target === 'original' ? '원문으로 표시합니다.' : '번역문을 확인·수정한 뒤 적용하세요.';
    } catch (error) {
      if (thisRun.signal.aborted) return;
      status.textContent = '';
      if (!isAbort(error)) fail(error);
    } finally {
      // Only a run that is still current may enable the button. Suppose the creator picks another
      // language and starts again: the first run, ending late, would otherwise enable it in the
      // middle of the second.
      if (!thisRun.signal.aborted) preview.disabled = false;
    }
  }

  function correct(field: HTMLTextAreaElement): void {
    const path = field.dataset.translationPath;
    const translation = result?.translation;
    // Without a real translation the fields are read-only copies of the source, and there is
    // nothing to correct.
    if (!path || !isTranslated(translation)) return;
    translation.texts[path] = field.value;
    // Input events come with each keystroke; the set keeps a path once, however often its field
    // changes.
    translation.manualEditedPaths = [...new Set([...(translation.manualEditedPaths ?? []), path])];
    status.textContent = '번역문 교정을 반영했습니다. 이 언어 적용을 누르세요.';
    problem.textContent = '';
  }

  async function applyResult(): Promise<void> {
    // Remembered so that the catch can tell whether this result is still the current one after the
    // awaits.
    const accepted = result;
    if (!accepted) return;
    if (isStale(accepted)) {
      // `reset` empties the alert too, so the message has to be written after it.
      reset();
      problem.textContent = CHANGED;
      return;
    }
    // Keeps a second click from applying twice while the host is still busy.
    apply.disabled = true;
    const { target, translation } = accepted;
    try {
      // Inside the try, so a text that fails the check is reported like a host error and the
      // button comes back for another attempt.
      checkTexts(accepted);
      // Two lines make sense only with a translation, so 'original' stores false even when the box
      // is ticked.
      if (translation) translation.bilingual = target !== 'original' && bilingual.checked;
      await onSelect?.(target);
      await onApply(translation);
      close();
    } catch (error) {
      // The creator has chosen another language or started anew meanwhile; this error no longer
      // concerns what the dialog shows.
      if (result !== accepted) return;
      fail(error);
      apply.disabled = false;
    }
  }

  /**
   * Checks the translated texts. Fails with the sentence of the first that can't stand for its source, and leads to it.
   */
  function checkTexts({ translation, entries }: Result): void {
    if (!isTranslated(translation)) return;
    const { texts, target } = translation;
    // This search serves only to put the focus into the field; the call below raises the error.
    const wrong = entries.find(({ path, text }) => !isTranslationOf(text, texts[path], target));
    if (wrong) part(`[data-translation-path="${wrong.path}"]`).focus();
    // Positions in the list serve as ids on both sides, so the third translation is checked
    // against the third source text.
    validateTranslations(
      { translations: entries.map(({ path }, id) => ({ id, text: texts[path] })) },
      entries.map(({ text }, id) => ({ id, text })),
      target,
    );
  }

  function close(): void {
    // The button, the host and its signal can each ask for closing, so a repeated call has to do
    // nothing.
    if (signal.aborted) return;
    listeners.abort();
    run?.abort();
    dialog.close();
    dialog.remove();
  }

  // Everything is heard at the dialog itself, so fields that are rendered later need no listeners
  // of their own.
  const on = (type: string, listener: (event: Event) => unknown) => dialog.addEventListener(type, listener, { signal });
  on('click', ({ target }) => {
    const button = target instanceof Element && target.closest('button');
    if (button === preview) return translateAll();
    if (button === apply) return applyResult();
    // The attribute has no value, so its presence is tested; reading it would give a falsy empty
    // string.
    if (button && 'translationClose' in button.dataset) close();
  });
  // The checkbox and the text fields send change events through here too; only the select may
  // discard the results.
  on('change', ({ target }) => target === language && select());
  on('input', ({ target }) => target instanceof HTMLTextAreaElement && correct(target));
  closeAlone(dialog, close, signal);
  options.signal?.addEventListener('abort', close, { signal });
  // `showModal` throws for a dialog that isn't in the document.
  parent.append(dialog);
  dialog.showModal();
  stayAboveKeyboard(dialog, signal);
  return { dialog, close };
}

function dialogMarkup({ outputLanguage: chosen, displayTranslation: stored }: Translatable): Markup {
  // With no choice and nothing stored, the select starts at 'ko', while `shownLanguage` answers
  // 'original' for the same project.
  const selected = chosen ?? stored?.target ?? 'ko';
  return html`
    <div class="sheet-head">
      <h2>제목·자막 번역</h2>
      <button type="button" class="icon-button" data-translation-close aria-label="번역 설정 닫기">×</button>
    </div>
    <label class="text-translation-choice">번역해서 볼 언어<select aria-label="제목·자막 표시 언어">${selectOptions(DISPLAY_LANGUAGES, selected)}</select></label>
    <label class="text-translation-choice"><input type="checkbox" data-translation-bilingual ${stored?.bilingual !== false && 'checked'}
      ><span>원문(영어 등) 아래에 번역 자막 함께 추가 (2줄 동시 표시)</span></label>
    <p class="text-translation-help">원문 언어는 자동으로 구분합니다. 체크하면 위 줄에 원문(예: 영어), 아래 줄에 선택한 언어(한국어·일본어) 자막을 동시에 표시하고, 체크를 해제하면 번역된 언어만 표시합니다.</p>
    <button type="button" class="button wide" data-translation-preview>번역해서 보기</button>
    <p role="status"></p>
    <div class="text-translation-results"></div>
    <div class="text-translation-end">
      <p role="alert"></p>
      <button type="button" class="button next wide" data-translation-apply disabled>이 언어 적용</button>
      <p class="text-translation-help">적용 후 새 영상을 만들어 저장하세요. 이전 완성 파일은 유지됩니다.</p>
    </div>`;
}

function resultMarkup({ path, label, text }: DisplayTextEntry, result: Result | undefined): Markup {
  // Undefined when the texts stay as they are: the field then holds the source itself, read-only,
  // and the separate source line is left out.
  const translation = isTranslated(result?.translation) ? result.translation : undefined;
  return html`
    <section>
      <h3>${label}</h3>
      ${translation && html`<p><small>원문</small> ${text}</p>`}
      <label><small>${displayLanguageName(result?.target)}</small><textarea rows="2" maxlength="500" aria-label="${label} 번역문"
        data-translation-path="${path}" ${!translation && 'readonly'}>${translation?.texts[path] ?? text}</textarea></label>
    </section>`;
}
