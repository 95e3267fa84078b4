/*
 * Drives the translation dialog and the language control through their DOM, with a small
 * dictionary in place of a translation service. The helper `open` mounts a dialog, gives each test
 * ways to select, type and press, and hands out spies for the two callbacks. The tests follow a
 * translation from request to apply, then the cases where it must be dropped: another language
 * chosen, changed source texts, a cancelled dialog or an ended host. Results that arrive later are
 * polled for.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Project } from '../../model/project';
import type { Translate, TranslateOptions } from '../../model/translation';
import { setMarkup } from '../../shared/html';
import { openTextTranslation, type TextTranslationOptions, translationControl } from './translation-ui';

/**
 * The caption is empty, and the tests expect two fields: the title and the headline.
 */
const project = {
  id: 'p1',
  start: 0,
  end: 10,
  title: '오늘의 날씨',
  headline: '비가 와요',
  caption: '',
  showReinterpretation: false,
} as Project;

const english: Record<string, string> = { '오늘의 날씨': 'Weather today', '비가 와요': 'It is raining' };
/**
 * A text that isn't in the dictionary comes back as it is.
 */
const translate: Translate = async cues => cues.map(({ text }) => english[text] ?? text);

/**
 * Options given here replace the defaults. A test that passes its own `onSelect` or `onApply`
 * would find the returned spies uncalled.
 */
function open(options: Partial<TextTranslationOptions<Project>> = {}) {
  const calls = { onSelect: vi.fn(), onApply: vi.fn() };
  const { dialog, close } = openTextTranslation({ parent: document.body, project, translate, ...calls, ...options });
  // Closes the dialog even when the test fails, so it can't stay in the body that the tests share.
  onTestFinished(close);
  const part = <Part extends HTMLElement>(selector: string): Part => {
    const found = dialog.querySelector<Part>(selector);
    if (!found) throw new Error(`The dialog has no ${selector}.`);
    return found;
  };
  const select = (language: string) => {
    const list = part<HTMLSelectElement>('select');
    list.value = language;
    // Setting a value from code fires no event, so it is sent by hand, here and in `type`.
    list.dispatchEvent(new Event('change', { bubbles: true }));
  };
  const type = (path: string, text: string) => {
    const field = part<HTMLTextAreaElement>(`[data-translation-path="${path}"]`);
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
  const preview = () => part('[data-translation-preview]').click();
  // Looked up once, so the tests rely on the dialog keeping this same button from opening to
  // closing.
  const apply = part<HTMLButtonElement>('[data-translation-apply]');
  const shown = () => [...dialog.querySelectorAll('textarea')].map(({ value }) => value);
  const problem = () => part('[role="alert"]').textContent;
  const status = () => part('[role="status"]').textContent;
  return { dialog, close, select, type, preview, apply, shown, problem, status, ...calls };
}

test('texts are translated, corrected and applied; opening alone changes nothing', async () => {
  const { dialog, select, type, preview, apply, shown, problem, onSelect, onApply } = open();
  expect(onSelect).not.toHaveBeenCalled();
  select('en');
  preview();
  await expect.poll(shown).toEqual(['Weather today', 'It is raining']);

  // Puts the Korean source text into the English translation, which must be refused on apply
  // without reaching `onApply`.
  type('headline', '비가 와요');
  apply.click();
  await expect.poll(problem).toBe('영어 대신 다른 언어가 반환됐어요. 다시 번역해주세요.');
  expect(onApply).not.toHaveBeenCalled();

  type('headline', 'Rain again');
  apply.click();
  await expect.poll(() => dialog.isConnected).toBe(false);
  expect(onSelect).toHaveBeenLastCalledWith('en');
  expect(onApply.mock.lastCall?.[0]).toMatchObject({
    target: 'en',
    texts: { title: 'Weather today', headline: 'Rain again' },
    bilingual: true,
    manualEditedPaths: ['headline'],
  });
});

test('the source texts can be shown again', async () => {
  const displayTranslation = { target: 'en', bilingual: true } as Project['displayTranslation'];
  const { dialog, select, preview, apply, shown, onApply } = open({ project: { ...project, displayTranslation } });
  select('original');
  preview();
  await expect.poll(shown).toEqual(['오늘의 날씨', '비가 와요']);
  // Source texts are shown for reading, not for correcting.
  expect(dialog.querySelectorAll('textarea:read-only')).toHaveLength(2);
  apply.click();
  // The project started out bilingual; with the original there is no second line, so this has to
  // become false.
  await expect.poll(() => onApply.mock.lastCall?.[0]).toEqual({ target: 'original', bilingual: false });
});

test('an answer for a language that is no longer wanted changes nothing', async () => {
  let answer = (_: string[]) => {};
  let options: TranslateOptions = {};
  // Keeps the options and the resolver of the request, so the test decides when progress and
  // answer arrive.
  const slow = vi.fn<Translate>((_, given) => {
    options = given;
    return new Promise(resolve => {
      answer = resolve;
    });
  });
  const { select, preview, apply, shown, status, problem } = open({ translate: slow });
  select('ja');
  preview();
  await expect.poll(() => slow.mock.calls.length).toBe(1);
  select('en');
  options.onProgress?.('번역 중');
  answer(['今日の天気', '雨が降っています']);
  // Nothing is expected to happen, so there is nothing to poll for: a check made at once would
  // pass before a late answer could do harm.
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(options.signal?.aborted).toBe(true);
  expect([shown(), apply.disabled, status(), problem()]).toEqual([[], true, '', '']);
});

test('a translation of texts that have changed is refused, when it arrives and when it is applied', async () => {
  // A copy that `getProject` returns, so the test can change the texts while the dialog is open.
  const now = { ...project };
  const { select, preview, apply, shown, problem, onApply } = open({ getProject: () => now });
  select('en');
  preview();
  // Runs in the same turn as the click, before the promised answer can be handled.
  now.headline = '눈이 와요';
  await expect.poll(problem).toBe('원문이 바뀌었어요. 다시 번역해주세요.');
  expect(shown()).toEqual([]);

  now.headline = '비가 와요';
  preview();
  // An enabled button shows that the second translation has arrived, so the next change tests the
  // check on apply.
  await expect.poll(() => apply.disabled).toBe(false);
  now.headline = '눈이 와요';
  apply.click();
  await expect.poll(problem).toBe('원문이 바뀌었어요. 다시 번역해주세요.');
  expect([shown(), onApply.mock.calls.length]).toEqual([[], 0]);
});

test('a step back closes only this dialog; the end of the host closes it too', () => {
  const host = new AbortController();
  const { dialog } = open({ signal: host.signal });
  const heard = vi.fn();
  document.body.addEventListener('cancel', heard, { signal: host.signal });
  dialog.dispatchEvent(new Event('cancel', { cancelable: true, bubbles: true }));
  // The event bubbles, yet the listener on the body must not hear it, or one step back would also
  // close what lies around the dialog.
  expect([dialog.isConnected, heard.mock.calls.length]).toEqual([false, 0]);

  const { dialog: second } = open({ signal: host.signal });
  host.abort();
  expect(second.isConnected).toBe(false);
});

test('the control names the language and says when its translation is stale', () => {
  // Renders the control and gives its heading, the language of the pressed button and the hint, to
  // compare in one go.
  const place = document.createElement('div');
  const show = (more: Partial<Project>) => {
    setMarkup(place, translationControl({ ...project, ...more }));
    const pressed = place.querySelector<HTMLElement>('[aria-pressed="true"]')?.dataset.quickTranslate;
    return [place.querySelector('h3')?.textContent, pressed, place.querySelector('p')?.textContent];
  };
  const ready = '버튼을 누르면 즉시 해당 언어로 제목·자막이 바뀝니다';
  expect(show({})).toEqual(['제목·자막 표시 언어 · 원문', 'original', ready]);
  const stale = { version: 1, target: 'ja', sourceKey: '', texts: {}, bilingual: true } as const;
  // A stale translation still counts as the chosen language: its button stays pressed and the hint
  // alone asks for a new one.
  expect(show({ displayTranslation: stale })).toEqual([
    '제목·자막 표시 언어 · 일본어 (원문+번역 2줄)',
    'ja',
    '원문이 바뀌어 번역을 다시 적용해야 합니다.',
  ]);
});
