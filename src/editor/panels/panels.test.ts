/*
 * Drives the editor's panels through their DOM: a test opens an editor with a given project and
 * state, presses or types into what was painted, and checks the project, the markup or the spies.
 * The current editor is shared in one variable that `open` replaces, and the helpers look into
 * whichever was opened last. Clicks, input and changes reach the real handlers through listeners
 * on the dialog, so an event has to bubble to have an effect.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { captionPresets } from '../../model/templates';
import { testCard } from '../../recommend/testing';
import { matches } from '../../shared/hooks';
import { cardToClip } from '../cards/apply-card';
import { clickRows, handleClick } from '../click-actions';
import type { Editable, EditorContext } from '../core/context';
import { stageView } from '../core/stage-data';
import type { EditorState } from '../core/state';
import { copyTargets } from '../headlines/copy-targets';
import { handleChange, handleInput } from '../input-actions';
import { sessionCalls } from '../session-calls';
import { timedSubtitles } from '../subtitles/timed-subtitles';
import { testEditor } from '../testing';
import { controls } from './panels-ui';

let editor: EditorState;

afterEach(() => {
  // This is the signal that renderControls passes to afterPaint when the trimmer is filled later.
  editor.abort.abort();
  editor.dialog.remove();
});

/**
 * Two adjoining lines, 1 to 3 and 3 to 6. Only the first has words, so it is corrected through
 * [data-cue-word], while [data-cue-field="text"] leads to the second. Tests that correct a line
 * take a clone, since this array is shared.
 */
const cues = [
  { start: 1, end: 3, text: '로션이 마르기 전에 발랐어요', words: [{ start: 1, end: 3, text: '로션이', offset: 0 }] },
  { start: 3, end: 6, text: '삼 분만 기다리면 안 밀려요' },
];

/**
 * The real copyTargets and controls are laid over the test editor after `state`, so a test can't
 * replace them through that argument. They must be in place before renderControls is called. The
 * other calls stay as testEditor made them, which is why many can be checked as spies. A style in
 * `project` overrides 'kinetic'.
 */
function open(project: Partial<Editable> = {}, state: Partial<EditorState> = {}): EditorState {
  editor = testEditor({ style: 'kinetic', ...project }, state);
  Object.assign(editor, copyTargets(editor), controls(editor));
  editor.dialog.addEventListener('click', event => void handleClick(editor, event));
  editor.dialog.addEventListener('input', event => handleInput(editor, event));
  editor.dialog.addEventListener('change', event => void handleChange(editor, event));
  editor.renderControls();
  return editor;
}

/**
 * Throws where editor.find would give null, so a hook that is gone fails with its selector. The
 * default type is an input because most callers read `value`, `checked` or `disabled`.
 */
function find<Found extends HTMLElement = HTMLInputElement>(selector: string): Found {
  const found = editor.find<Found>(selector);
  if (!found) throw new Error(`There is no ${selector}.`);
  return found;
}

/**
 * Setting `value` from a script fires nothing, so the event is sent by hand. 'input' ends in
 * handleInput and 'change' in handleChange. The field is looked up at each call, as a repaint may
 * have put another in its place.
 */
function type(selector: string, value: string, event = 'input'): void {
  const field = find(selector);
  field.value = value;
  field.dispatchEvent(new Event(event, { bubbles: true }));
}

/**
 * A click toggles, so it is left out when the box already stands as wanted. Unlike setting
 * `checked`, it also fires the events that the handlers wait for.
 */
function tick(selector: string, isOn: boolean): void {
  const box = find(selector);
  if (box.checked !== isOn) box.click();
}

/**
 * card(0) runs from 0 to 8 and card(1) from 10 to 18, so neighbours never touch.
 */
const card = (index: number) =>
  testCard(10 * index, 10 * index + 8, { id: `card-${index}`, index, label: `추천 ${index + 1}` });

test('every button of every tab does something', () => {
  open(
    { subtitleCues: cues, autoSubtitles: true, subtitleLanguage: 'en-ko', segmentLevelStyle: 'custom' },
    { jumpedFromTab: 'trim', waveRecommendations: [card(0), card(1)] },
  );
  for (const tab of ['trim', 'caption', 'style', 'ratio', 'text'] as const) {
    editor.tab = tab;
    editor.renderControls();
    // The whole dialog is searched, not just the panel. A button counts as served when at least
    // one of the click rows matches it.
    const buttons = [...editor.dialog.querySelectorAll<HTMLElement>('button, [data-edit]')];
    // The trimmer serves its own buttons.
    const idle = buttons.filter(
      button => !button.closest('.editor-audio-trim') && !clickRows.some(row => matches(row, button)),
    );
    // Comparing the markup rather than a count makes a failure print the buttons that nothing
    // answers to.
    expect(idle.map(({ outerHTML }) => outerHTML)).toEqual([]);
  }
});

test('a strip leads to its text, its buttons act for themselves, and a disabled one keeps the press', () => {
  open({}, { subtitleTranslating: false });
  find('[data-edit="recommend-headline"]').click();
  expect(editor.runAiTitleRecommendation).toHaveBeenCalledOnce();
  expect(editor.tab).toBe('trim');

  editor.subtitleTranslating = true;
  editor.renderControls();
  const again = find('.copy-strip [data-edit="rerecommend-headline"]');
  // click() does nothing on a disabled button, so the events are sent by hand, once from a node
  // inside the button and once from the button itself. Neither may pass for a press on the strip
  // around it, which would open the caption tab.
  again.firstChild?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  again.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(editor.tab).toBe('trim');

  find('.copy-strip').click();
  expect(editor.tab).toBe('caption');
  expect(editor.focusEditorField).toHaveBeenCalledWith('#edit-headline');
});

test('what is typed, unfolded and scrolled to stays when the panel is painted again', () => {
  open({ headline: '첫 제목' }, { tab: 'caption' });
  // A field in a closed dialog can't take the focus, and the test depends on it.
  editor.dialog.showModal();
  const field = find<HTMLTextAreaElement>('#edit-headline');
  const fold = find<HTMLDetailsElement>('[data-fold="caption-style"]');
  fold.open = true;
  field.focus();
  type('#edit-headline', '새 제모');
  // The text has four characters, so 2 is not its end. Writing the value anew would move the caret
  // there, and the check below would notice.
  field.setSelectionRange(2, 2);
  editor.subtitleTranslating = true;
  editor.renderControls();
  expect(document.activeElement).toBe(field);
  expect([field.value, field.selectionStart]).toEqual(['새 제모', 2]);
  expect(fold.isConnected && fold.open).toBe(true);
  // Proves that the panel really was painted again with the new state, and that the field did not
  // survive merely because nothing happened.
  expect(find('[data-edit="recommend-headline"]').disabled).toBe(true);
});

test('a link, a scene and a fixed shape offer only what they can have', () => {
  open({ kind: 'youtube', subtitleCues: cues }, { tab: 'caption' });
  // One query for three hooks: null means that none of them is there.
  expect(editor.find('[data-edit="caption-asr"], [data-edit="dubbing"], [data-edit="script"]')).toBeNull();
  editor.tab = 'trim';
  editor.renderControls();
  expect(editor.find('.trim-scale-tool, .trim-bgm-tool, .trim-blur-tool')).toBeNull();

  // The context is spread from the editor opened above, because the arguments are evaluated before
  // `open` replaces it.
  open({ ratio: '1:1' }, { tab: 'ratio', context: { ...editor.context, fixedRatio: '1:1', applyToScene: true } });
  const enabled = [...editor.dialog.querySelectorAll<HTMLElement>('[data-ratio]:enabled')];
  expect(enabled.map(({ dataset }) => dataset.ratio)).toEqual(['1:1']);
});

test('another template brings its own colour for spoken words, but not in place of a chosen one', () => {
  const { p } = open({ style: 'layout-dark', captionEmphasisColor: '#ffb397' }, { tab: 'style' });
  // Each press starts from the colour that the one before left in `p`, so the order inside the
  // arrays below matters.
  const colorIn = (style: string) => {
    find(`[data-style="${style}"]`).click();
    return p.captionEmphasisColor;
  };
  // '#ffb397' gives way to the colour of layout-white and returns with layout-dark: a template's
  // own colour is exchanged along with the template.
  expect([colorIn('layout-white'), colorIn('layout-dark')]).toEqual(['#986315', '#ffb397']);
  p.captionEmphasisColor = '#53d9e9';
  // '#53d9e9' counts as chosen by hand, so it outlives both changes of template.
  expect([colorIn('layout-white'), colorIn('ticket')]).toEqual(['#53d9e9', '#53d9e9']);

  // The list shows what is drawn while none is chosen.
  Object.assign(p, { style: 'layout-white', captionEmphasisColor: undefined });
  editor.tab = 'caption';
  editor.renderControls();
  expect(find('#edit-caption-color').value).toBe('#986315');
});

test('a scene of a ranking is offered what its ranking draws', () => {
  // Gives one boolean for each hook, in the order of the list. A hook counts as offered if either
  // of the two tabs contains it, and each tab is painted in an editor of its own.
  const offered = (style: string, context: Partial<EditorContext>) => {
    const hooks = [
      'data-clock-mode="between"',
      'data-caption-valign',
      'data-text-adjust="captionY"',
      'id="edit-channel"',
    ];
    const tabs = (['caption', 'text'] as const).map(tab => {
      open({ style, cuts: [] }, { tab, context: context as EditorContext });
      return editor.dialog.innerHTML;
    });
    return hooks.map(hook => tabs.some(markup => markup.includes(hook)));
  };
  expect(offered('layout-pop', {})).toEqual([true, true, true, true]);
  const scene = { applyToScene: true, replacedStyle: 'layout-pop' };
  // The scene's own style is layout-dark, but it stands in for one of layout-pop. Only the clock
  // mode is missing.
  expect(offered('layout-dark', scene)).toEqual([false, true, true, true]);
  // With the ranking's own style in the scene, none of the four is offered, though the same style
  // outside a scene has them all.
  expect(offered('layout-pop', scene)).toEqual([false, false, false, false]);
});

test('the reader of the waveform closes with the waveform', () => {
  const close = vi.fn();
  open();
  editor.waveform = { read: vi.fn(), close } as unknown as EditorState['waveform'];
  // A repaint in the same view must not close the reader; only leaving the view does.
  editor.renderControls();
  expect(close).not.toHaveBeenCalled();
  find('[data-trim-view="transcript"]').click();
  expect(close).toHaveBeenCalledOnce();
  expect(editor.waveform).toBeUndefined();
  find('[data-trim-view="waveform"]').click();
});

test('a typed caption takes the place of the timed subtitles', () => {
  // The card carries the hiding flag as well as the project, and typing has to clear both.
  const waveRecommendations = [{ ...card(0), hideSubtitles: true }];
  open({ subtitleCues: cues, autoSubtitles: true, hideSubtitles: true }, { tab: 'caption', waveRecommendations });
  type('#edit-caption', '안녕');
  expect(editor.waveRecommendations[0]?.hideSubtitles).toBe(false);
  expect(editor.p).toMatchObject({ caption: '안녕', autoSubtitles: false, hideSubtitles: false });
  expect(find('#edit-auto-subtitles').checked).toBe(false);
  expect(find('#caption-count').textContent).toBe('2/120');
  // Hiding comes first on purpose: switching the timed subtitles on afterwards must undo it, or
  // they would be on and still unseen.
  tick('#edit-hide-subtitles', true);
  tick('#edit-auto-subtitles', true);
  expect(editor.p).toMatchObject({ autoSubtitles: true, hideSubtitles: false });
});

// The rows are the states in which typing can begin. The first entry only completes the name of
// the test.
test.each<[string, Partial<Editable>]>([
  ['lines', { subtitleCues: cues, autoSubtitles: true }],
  ['hidden lines', { subtitleCues: cues, autoSubtitles: true, hideSubtitles: true }],
  ['lines that are off', { subtitleCues: cues, autoSubtitles: false }],
  ['nothing', {}],
])('an emptied caption gives back what stood there before it: %s', (_, project) => {
  open(project, { tab: 'caption' });
  // Time 2 lies within the first line, which runs from 1 to 3.
  const before = stageView(editor, 2).caption;
  // The caption grows, shrinks and empties, one input event at a time. What is restored must date
  // from before the first character: by the second, the project already holds a typed caption. For
  // '' the expected text is therefore `before`.
  for (const text of ['안', '안녕', '안', '']) {
    type('#edit-caption', text);
    expect(stageView(editor, 2).caption).toBe(text || before);
  }
  expect(editor.p).toMatchObject({ hideSubtitles: project.hideSubtitles });
  if (project.subtitleCues) expect(find('#edit-auto-subtitles').checked).toBe(project.autoSubtitles);
});

test('lines that were turned off stay off when the caption in their place is emptied', () => {
  open({ subtitleCues: cues, autoSubtitles: true }, { tab: 'caption' });
  type('#edit-caption', '안녕');
  // Switching the lines on and off again is a choice made after the caption was typed. It
  // outweighs the state from before, which was on and which the test above would get back.
  tick('#edit-auto-subtitles', true);
  tick('#edit-auto-subtitles', false);
  type('#edit-caption', '');
  expect(editor.p.autoSubtitles).toBe(false);
});

test('the trim tab says whether subtitles show, and its chip brings them back', () => {
  // Paints first, since the project may have been changed directly, then reads the summary of the
  // fold and the chip as a pair.
  const said = () => {
    editor.renderControls();
    return [find('[data-fold="copy"] > summary > span'), find('.trim-subhide-chip')].map(part => part.textContent);
  };
  open({ subtitleCues: cues, autoSubtitles: false });
  expect(said()).toEqual([expect.stringContaining('자막 꺼짐'), expect.stringContaining('다시 표시')]);
  // The lines were off through autoSubtitles, so the chip has to set that flag as well as clear
  // hideSubtitles. The second press only hides: autoSubtitles stays true.
  find('.trim-subhide-chip').click();
  expect(editor.p).toMatchObject({ hideSubtitles: false, autoSubtitles: true });
  expect(said()).toEqual([expect.stringContaining('자막 켜짐'), expect.stringContaining('자막 표시 중')]);
  find('.trim-subhide-chip').click();
  expect(editor.p).toMatchObject({ hideSubtitles: true, autoSubtitles: true });

  // With a fixed caption present, showing again clears hideSubtitles alone. Switching
  // autoSubtitles on would put the lines in place of the caption.
  open({ subtitleCues: cues, autoSubtitles: false, hideSubtitles: true, caption: '고정 자막' });
  find('.trim-subhide-chip').click();
  expect(editor.p).toMatchObject({ hideSubtitles: false, autoSubtitles: false });
  // The lines of another part don't show in one that nobody has listened to.
  for (const project of [{}, { subtitleCues: cues, autoSubtitles: true, start: 7, end: 9 }]) {
    // In the second case the last line ends at 6 and the clip begins at 7, so there are lines but
    // none falls into it.
    open(project);
    expect(said()).toEqual([expect.stringContaining('자막 꺼짐'), expect.stringContaining('자막 없음')]);
  }
});

test('a corrected word keeps its time, and one that cannot be taken comes back', () => {
  open({ subtitleCues: structuredClone(cues), autoSubtitles: true }, { tab: 'caption' });
  // The line's text is put together from its words. It has a single word here, so the whole text
  // becomes '선크림이', while the times 1 and 3 stay.
  type('[data-cue-word="0"]', '선크림이', 'change');
  expect(editor.p.subtitleCues?.[0]).toMatchObject({ text: '선크림이', words: [{ start: 1, end: 3 }] });
  expect(editor.keepCuesInCard).toHaveBeenCalledOnce();
  expect(editor.beginTrimEdit).toHaveBeenCalledOnce();

  // A blank word is refused, and the field shows the last accepted one again.
  type('[data-cue-word="0"]', ' ', 'change');
  expect(find('[data-cue-word="0"]').value).toBe('선크림이');
  // While an analysis runs, the correction is turned down with a notice and the second line keeps
  // its text.
  editor.analyzing = true;
  type('[data-cue-field="text"]', '다른 말', 'change');
  expect(editor.toast).toHaveBeenLastCalledWith('진행 중인 작업이 끝난 뒤 자막을 수정해주세요.');
  expect(editor.p.subtitleCues?.[1]?.text).toBe('삼 분만 기다리면 안 밀려요');
});

test('a typed caption stays when a subtitle line is hidden or corrected, and the lines stay in reach', () => {
  open({ subtitleCues: structuredClone(cues), autoSubtitles: true }, { tab: 'caption' });
  type('#edit-caption', '고정 자막');
  find('[data-hide-cue-index="0"]').click();
  type('[data-cue-field="text"]', '다른 말', 'change');
  expect(editor.p).toMatchObject({ caption: '고정 자막', autoSubtitles: false });
  // The array must have exactly these two entries: a hidden line is marked, not removed.
  expect(editor.p.subtitleCues).toMatchObject([{ hidden: true }, { text: '다른 말' }]);
});

test.each([
  ['caption', '[data-hide-cue-index="1"]'],
  ['trim', '[data-rec-cue-hide="0:1"]'],
] as const)('hiding half of a translated sentence in the %s tab promises no voice that is gone', (tab, button) => {
  // One sentence spread over two lines. Hiding the second, from 4 to 10, cuts the sentence in
  // half.
  const lines = [
    { start: 0, end: 4, text: '저는 매일 아침' },
    { start: 4, end: 10, text: '운동을 하고 있어요.' },
  ];
  // The voice has one cut from 0 to 10 for the whole sentence, so no part of it matches the
  // remaining half alone.
  const voice = { cuts: [{ start: 0, end: 10, texts: ['I exercise every morning.'] }] };
  for (const [mode, notice] of [
    ['original', '영상·목소리는'],
    ['translated', '더빙 음성은 다시'],
  ] as const) {
    // The lines are cloned for the project and again for the card, because hiding marks them and
    // the loop uses them twice. The card is expanded so that the button of its line is painted in
    // the trim tab.
    open(
      {
        subtitleCues: structuredClone(lines),
        autoSubtitles: true,
        displayTranslation: { version: 1, target: 'en', sourceKey: '', cueMode: 'sentences-v2', texts: {} },
        dubbing: { mode, key: JSON.stringify(voice) },
      },
      { tab, waveRecommendations: [testCard(0, 10, { cues: structuredClone(lines) })], expandedWaveRecs: new Set([0]) },
    );
    // Makes the project the clip of the card, so that the buttons of both tabs hide the same line.
    Object.assign(editor, cardToClip(editor));
    find(button).click();
    expect(editor.p.subtitleCues?.[1]?.hidden).toBe(true);
    expect(editor.toast).toHaveBeenLastCalledWith(expect.stringContaining(notice));
  }
});

test('a text from the dialogue never gives way to nothing', () => {
  // There is neither a title nor a subtitle line to draw a new text from, so the existing note has
  // to stay.
  open({ headline: '내 제목', reinterpretationNote: '내 해설', title: '' }, { tab: 'caption' });
  find('[data-edit="regen-reinterpretation"]').click();
  expect(editor.p.reinterpretationNote).toBe('내 해설');
  expect(editor.toast).toHaveBeenLastCalledWith(expect.stringContaining('그대로 두었어요'));
});

test('switching on the commentary of a segment writes its own, and leaves the shared one', () => {
  // Both segments begin with an empty commentary that is switched off. 'seg:1' counts from zero
  // and means the second.
  const segment = { recIndex: 0, headline: '제목', reinterpretationNote: '', showReinterpretation: false };
  const segmentCopy = [
    { ...segment, label: '추천 1', start: 0, end: 3 },
    { ...segment, label: '추천 2', start: 3, end: 6 },
  ];
  open(
    { subtitleCues: cues, segmentCopy, reinterpretationNote: '함께 쓰는 해설' },
    { tab: 'caption', activeCopyTarget: 'seg:1' },
  );
  tick('#edit-show-reinterpretation', true);
  expect(editor.p.segmentCopy?.[1]?.reinterpretationNote).not.toBe('');
  expect(editor.p.reinterpretationNote).toBe('함께 쓰는 해설');
  // The field shows the segment's text, not the shared one.
  expect(find('#edit-reinterpretation').value).toBe(editor.p.segmentCopy?.[1]?.reinterpretationNote);
});

test('text styles are bounded, and an empty colour is the own one of the template', () => {
  open({}, { tab: 'text' });
  // The default template's card has neither a background nor a place to choose.
  expect(find('[data-caption-bg="pill"]').disabled).toBe(true);
  expect(find('[data-caption-valign="center"]').disabled).toBe(true);
  // Picks a template by what it can do instead of by id: it has a layout without text boxes, and
  // is neither of the two excluded kinds.
  const style = captionPresets.find(
    ({ layout }) => layout && !layout.textBoxes && !['graphic', 'comment'].includes(layout.kind),
  )?.id;
  open({ style, textStyle: { captionColor: '#ffffff' } }, { tab: 'text' });
  // The empty value removes the stored colour instead of storing an empty string.
  find('[data-caption-color=""]').click();
  expect(editor.p.textStyle?.captionColor).toBeUndefined();
  find('[data-caption-bg="pill"]').click();
  find('[data-caption-scale-chip="1.18"]').click();
  expect(editor.p.textStyle).toMatchObject({ captionBgStyle: 'pill', captionScale: 1.18 });
  type('[data-text-adjust="headlineX"]', '-12');
  expect(find('[data-text-value="headlineX"]').textContent).toBe('-12%');

  open({ style: 'split-white' }, { tab: 'text' });
  expect(find('[data-caption-valign="center"]').disabled).toBe(false);
  // A box of full width leaves no room to move sideways, so the slider's upper limit drops to 0
  // and the stored position with it. `max` is read as a string, the position as a number.
  type('[data-box-adjust="headlineWidth"]', '100');
  expect([find('[data-box-adjust="headlineX"]').max, editor.p.textStyle?.boxes?.headlineX]).toEqual(['0', 0]);
});

test('a quick translation keeps the second line, and a failed one changes nothing', async () => {
  const displayTranslation = { version: 1, target: 'en', sourceKey: '', texts: {}, bilingual: true } as const;
  open(
    { title: '귀여운 동물 TOP 3', headline: '나만의 베스트', outputLanguage: 'en', displayTranslation },
    { tab: 'caption' },
  );
  editor.p.showReinterpretation = false;
  find('[data-quick-translate="ja"]').click();
  await vi.waitFor(() => expect(editor.p.outputLanguage).toBe('ja'), 30_000);
  expect(editor.p.displayTranslation).toMatchObject({ target: 'ja', bilingual: true });

  // The headline is changed before fetch is made to fail, so the translation from the step above
  // doesn't cover it.
  editor.p.headline = '아무도 모르는 문장';
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')));
  find('[data-quick-translate="en"]').click();
  const said = expect.stringContaining('다시 시도해주세요.');
  await vi.waitFor(() => expect(editor.toast).toHaveBeenLastCalledWith(said), 30_000);
  vi.unstubAllGlobals();
  expect(editor.p.outputLanguage).toBe('ja');
  // The button is free again, so the translation can be retried.
  expect(find('[data-quick-translate="en"]').disabled).toBe(false);
});

test('the first music replaces the sound, the next one keeps how it is mixed', () => {
  open();
  const section = find('.trim-bgm-tool');
  // The handlers go by the attribute of what was pressed, so a button made here and put inside the
  // dialog is enough. The test doesn't depend on which presets the picker lists.
  const press = (hook: string, value: string) => {
    const button = document.createElement('button');
    button.setAttribute(hook, value);
    section.append(button);
    button.click();
  };
  // Without music there is nothing to mix, and the press must not create an entry.
  press('data-bgm-mode', 'mix');
  expect(editor.p.bgm).toBeUndefined();
  press('data-bgm-preset', 'warm-lofi');
  expect(editor.p.bgm).toMatchObject({ preset: 'warm-lofi', mode: 'replace', volume: 0.75 });
  press('data-bgm-mode', 'mix');
  // The new preset keeps 'mix' instead of falling back to the 'replace' that the first one began
  // with.
  press('data-bgm-preset', 'rank-beat');
  expect(editor.p.bgm).toMatchObject({ preset: 'rank-beat', mode: 'mix' });
  press('data-bgm-preset', 'none');
  expect(editor.p.bgm).toBeUndefined();
  expect(editor.bgmPreview.stop).toHaveBeenCalled();
});

test('music that is tried out ends with the tab in which it can be stopped, and plays on with the stage', () => {
  open();
  editor.tab = 'caption';
  editor.renderControls();
  expect(editor.bgmPreview.stop).toHaveBeenCalledOnce();
  // While the stage plays the music, leaving the trim tab must not stop it, so the count stays at
  // the one call from before.
  editor.bgmStagePlaying = true;
  editor.renderControls();
  expect(editor.bgmPreview.stop).toHaveBeenCalledOnce();
});

test('whoever presses something that has to wait is told so', () => {
  const state: Partial<EditorState> = { tab: 'caption', subtitleTranslating: true };
  open({ subtitleCues: cues, autoSubtitles: true }, state);
  // The real calls take the place of the test editor's, so that their own refusals are what is
  // tested.
  Object.assign(editor, sessionCalls(editor), timedSubtitles(editor));
  for (const hook of ['edit="edit-subtitle-srt"', 'edit="caption-asr"', 'edit="dubbing"', 'quick-translate="ja"']) {
    // Cleared for each button, or the notices of the earlier ones would spoil the count of exactly
    // one.
    vi.mocked(editor.toast).mockClear();
    find(`[data-${hook}]`).click();
    expect(editor.toast, hook).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^진행 중인 .+ 끝난 뒤 /));
  }
});

test('the trimmer stays while the texts around it are written, and a new one comes when it must', () => {
  open({}, { tab: 'trim' });
  // Present at once: a fresh editor had no panel before, so renderControls fills this one without
  // waiting for a paint.
  const { trimmer } = editor;
  const fold = find<HTMLDetailsElement>('[data-fold="copy"]');
  fold.open = true;
  editor.subtitleTranslating = true;
  editor.p.start = 4;
  editor.renderControls();
  expect(editor.trimmer).toBe(trimmer);
  expect(fold.isConnected && fold.open).toBe(true);
  // The same trimmer has taken over the new start of 4, so staying doesn't mean being out of date.
  expect(find('[data-trim-time="start"]').value).toBe('0:04.0');

  editor.analyzing = true;
  editor.renderControls();
  expect(editor.trimmer).not.toBe(trimmer);
  // Matching :disabled also covers a field that is disabled through a fieldset around it, which
  // its own `disabled` property wouldn't show.
  expect(find('[data-trim-time="start"]').matches(':disabled')).toBe(true);
});
