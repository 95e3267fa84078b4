/*
 * Builds the text tab and applies what its chips, sliders, colour fields and font selectors
 * change. Nearly every change goes through `setTextStyle`, which lays it over the stored style and
 * has the result bounded by the template's design; changes to the boxes are fitted by `setBoxes`
 * before that. The slider handlers then write the bounded values back to the page, because the
 * fitted number can differ from the one under the finger. A change of font also starts loading it,
 * and the picture is painted again when it has arrived.
 */
import { type TextBoxes, type TextStyle, validColor } from '../../model/look';
import { captionPreset } from '../../model/templates';
import { layoutDesign } from '../../render/frame/layout-design';
import { fittedTextBoxes } from '../../render/text/text-boxes';
import { captionStyleQuickControls, textSettingsControls } from '../../render/text/text-controls';
import { ensureTextFonts, projectTextSettings } from '../../render/text/text-settings';
import { html, type Markup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { changed, changedInPlace } from '../core/changed';
import { fold, hasFixedPlaces } from '../core/panel-parts';
import type { EditorClick, EditorField, EditorState } from '../core/state';
import { voiceRow } from '../sound/voice-dialog';
import { languageFold } from '../subtitles/language-panel';
import { segmentLabelBox } from './segment-label-box';

const templateOf = ({ p }: EditorState) => {
  const template = captionPreset(p.style);
  return { template, design: layoutDesign(template) };
};

/** The text tab: how the texts look, and behind that the ways to other texts. */
export function textPanel(editor: EditorState): Markup {
  const { template, design } = templateOf(editor);
  const isFixed = hasFixedPlaces(editor);
  // Both groups of controls get the same arguments, so they can't disagree about the template or
  // its bounds. The design holds the caption's place as a fraction, the controls take percent: 0.7
  // becomes 70.
  const look = [editor.p, 100 * design.captionY, template, design, { hasFixedPlaces: isFixed }] as const;
  return html`
    ${captionStyleQuickControls(...look)}
    <div class="pair">
      <button type="button" class="button small" data-edit="recommend-headline">✨ 상단 제목 추천</button>
      <button type="button" class="button small" data-edit="rerecommend-headline">🔄 제목 재추천</button>
    </div>
    <div class="folds">
      ${fold('placement', isFixed ? '제목·자막 크기와 글꼴' : '제목·자막 위치와 글꼴 세부 조정', textSettingsControls(...look))}
      ${voiceRow(editor)}
      ${languageFold(editor)}
      ${segmentLabelBox(editor)}
    </div>`;
}

/** Changes the style of the texts. It takes only what the text settings know, within their bounds. */
function setTextStyle(editor: EditorState, change: Record<string, unknown>): void {
  const { p } = editor;
  // Keys in `change` win over the stored ones, and the others stay. A project without a text style
  // starts from an empty one.
  const textStyle = { ...p.textStyle, ...change } as TextStyle;
  p.textStyle = projectTextSettings({ style: p.style, textStyle }, templateOf(editor).design);
}

/** Loads the project's fonts and paints again. Until they have arrived, the texts stand in a substitute. */
function loadFonts(editor: EditorState): void {
  // The failure handler is the second argument of `then`, so it answers for the loading alone and
  // not for an error in the repaint.
  ensureTextFonts(editor.p).then(
    () => {
      // Fonts can arrive after the editor has closed. The aborted signal tells, and then nothing
      // is painted.
      if (!editor.abort.signal.aborted) editor.updateVisualSoon();
    },
    error => editor.toast(messageOf(error, '글꼴을 불러오지 못했어요.')),
  );
}

// Chips

const CHIPS = {
  'data-caption-font-chip': 'captionFont',
  'data-caption-scale-chip': 'captionScale',
  'data-caption-bg': 'captionBgStyle',
  'data-caption-color': 'captionColor',
  'data-caption-weight': 'captionWeight',
  'data-caption-valign': 'captionVAlign',
} as const;

/**
 * One click row for each entry of CHIPS. The chip's value is passed on as the text it is in the
 * attribute, so 'data-caption-weight' sets `captionWeight` to a string that the text settings have
 * to read.
 */
const chipClicks = Object.entries(CHIPS).map(
  ([attribute, field]): EditorClick => ({
    attribute: attribute as keyof typeof CHIPS,
    // No colour is the template's own.
    allowEmpty: field === 'captionColor',
    run(editor, value) {
      setTextStyle(editor, { [field]: value });
      changed(editor, 'look');
      if (field === 'captionFont') loadFonts(editor);
    },
  }),
);

export const textClicks: EditorClick[] = [
  ...chipClicks,
  {
    attribute: 'data-edit',
    word: 'reset-text-style',
    run(editor) {
      // The emphasis colour is stored on the project itself and not in the text style, so dropping
      // the style would leave it behind. A template without such a colour leaves the project's as
      // it is.
      const { emphasisColor } = templateOf(editor).template.layout ?? {};
      editor.p.textStyle = undefined;
      if (emphasisColor) editor.p.captionEmphasisColor = emphasisColor;
      changed(editor, 'look');
    },
  },
];

// Sliders

const isBoxSide = (key = ''): key is keyof TextBoxes => /^(headline|caption)(X|Y|Width|Height)$/.test(key);
const isBoxColor = (key = '') => /^(headline|caption)(Background|Color)$|^headlineAccentColor$/.test(key);

function setBoxes(editor: EditorState, change: Partial<TextBoxes>): TextBoxes {
  const { design } = templateOf(editor);
  // The stored boxes may be missing, so they are fitted to the design first to get a base. The
  // change is laid over that and fitted again, and the caller gets the fitted boxes, not the raw
  // input.
  const boxes = fittedTextBoxes({ ...fittedTextBoxes(editor.p.textStyle?.boxes, design), ...change }, design);
  setTextStyle(editor, { boxes });
  return boxes;
}

/** Moves one side of a text box, and sets the limits that follow for the sliders of its other sides. */
function moveBox(editor: EditorState, slider: HTMLInputElement): void {
  const key = slider.dataset.boxAdjust;
  if (!isBoxSide(key)) return;
  const boxes = setBoxes(editor, { [key]: slider.valueAsNumber });
  const { videoTop } = templateOf(editor).design;
  // Places are percent of the frame, and each limit keeps the box inside its area. A headline 80
  // wide may start at 20 at most. With `videoTop` 0.25 and a height of 10, its top may reach 25 -
  // 2 - 10 = 13; where the sum would fall below zero, 0 stands. A caption 12 high may start at 80.
  // Widths and heights have no entry and keep the limit of their slider.
  const most: Partial<Record<keyof TextBoxes, number>> = {
    headlineX: 100 - boxes.headlineWidth,
    captionX: 100 - boxes.captionWidth,
    headlineY: Math.max(0, 100 * videoTop - 2 - boxes.headlineHeight),
    captionY: 92 - boxes.captionHeight,
  };
  for (const other of editor.dialog.querySelectorAll<HTMLInputElement>('[data-box-adjust]')) {
    const side = other.dataset.boxAdjust;
    if (!isBoxSide(side)) continue;
    const bound = most[side];
    // The limit has to be set before the value: a range input cuts its value to the current
    // maximum, so a raised limit would come too late for it.
    if (bound !== undefined) other.max = String(bound);
    other.value = String(boxes[side]);
    const output = editor.find(`[data-box-value="${side}"]`);
    // Shows one decimal at most: 12.34 becomes 123.4, then 123, then 12.3%.
    if (output) output.textContent = `${Math.round(10 * Number(boxes[side])) / 10}%`;
  }
  changedInPlace(editor, 'look');
}

type TextPlace = 'headlineX' | 'headlineY' | 'headlineScale' | 'captionX' | 'captionY' | 'captionScale';

function moveText(editor: EditorState, slider: HTMLInputElement): void {
  const key = slider.dataset.textAdjust as TextPlace;
  setTextStyle(editor, { [key]: slider.valueAsNumber });
  // Reads the value back from the project, since the text settings may have bounded what the
  // slider gave.
  const value = editor.p.textStyle?.[key] ?? 0;
  const output = editor.find(`[data-text-value="${key}"]`);
  // Scales are factors and places are percent already: a scale of 1.15 reads 115%, a place of 12.6
  // reads 13%.
  if (output) output.textContent = `${Math.round(key.endsWith('Scale') ? 100 * value : value)}%`;
  changedInPlace(editor, 'look');
}

export const textInputs: EditorField<HTMLInputElement>[] = [
  { field: '[data-box-adjust]', run: moveBox },
  {
    field: '[data-caption-color-input]',
    run(editor, { value }) {
      if (!validColor(value)) return;
      setTextStyle(editor, { captionColor: value });
      changedInPlace(editor, 'look');
      editor.applyExportQuickEdits();
    },
  },
  { field: '[data-text-adjust]', run: moveText },
  {
    field: '[data-text-font]',
    run(editor, { dataset, value }) {
      setTextStyle(editor, { [dataset.textFont ?? '']: value });
      changedInPlace(editor, 'look');
      loadFonts(editor);
    },
  },
];

export const boxColorField: EditorField<HTMLInputElement> = {
  field: '[data-box-color]',
  run(editor, { dataset, value }) {
    const key = dataset.boxColor ?? '';
    // The key comes from the markup, so it has to match the pattern: 'captionBackground' passes,
    // 'captionX' doesn't. An invalid colour changes nothing either.
    if (!isBoxColor(key) || !validColor(value)) return;
    setBoxes(editor, { [key]: value });
    // A selector and a colour field show the same colour.
    changed(editor, 'look');
  },
};
