/*
 * Checks how a stored text style becomes usable settings, how template and creator share in them,
 * where text boxes may stand, which fonts get loaded and what the controls show. It needs a real
 * browser, since it asks `document.fonts` and measures on a canvas. Loaded fonts stay in the
 * document for the tests that follow, so the order matters: the test that expects missing pieces
 * must run before anything loads them.
 */
import { expect, test } from 'vitest';
import { AI_SAMPLE_COMMENT_BADGE } from '../../model/planning';
import type { Project } from '../../model/project';
import { captionPreset } from '../../model/templates';
import { setMarkup } from '../../shared/html';
import { layoutDesign } from '../frame/layout-design';
import { projectWithTemplate } from '../preview/template-state';
import { fittedTextBoxes, textBoxes } from './text-boxes';
import { captionStyleQuickControls, textSettingsControls } from './text-controls';
import { ensureTextFonts, projectTextSettings, textSettings } from './text-settings';

/**
 * What comes out when nothing valid is stored. Colour, background, weight, vertical placement and
 * boxes are missing on purpose: without a choice they are left out.
 */
const defaults = {
  headlineX: 0,
  headlineY: 7,
  headlineScale: 1,
  headlineFont: 'gothic',
  captionX: 0,
  captionY: 65,
  captionScale: 1,
  captionFont: 'gothic',
};

test('a stored style is read within its bounds, and what is no choice is left out', () => {
  expect(textSettings(undefined)).toEqual(defaults);
  // Each field fails in its own way: no number, a colour of three digits, a background that means
  // no choice, a weight between the steps, and boxes that are null.
  const broken = {
    headlineScale: 'big',
    captionColor: '#fff',
    captionBgStyle: 'default',
    captionWeight: 750,
    boxes: null,
  };
  expect(textSettings({ ...broken, extra: 1 })).toEqual(defaults);
  // Usable values in need of repair. Numbers beyond their range move to its edge, so -40 becomes
  // -30 and -4 becomes 0; numbers in text are converted, and the colour is trimmed and lowered.
  // Empty boxes are filled with the standard ones.
  const chosen = {
    headlineScale: 5,
    captionScale: '0.7',
    captionY: -4,
    captionX: -40,
    captionColor: ' #ABCDEF ',
    captionWeight: '800',
    captionVAlign: 'auto',
    boxes: {},
  };
  expect(textSettings(chosen)).toEqual({
    ...defaults,
    headlineScale: 1.6,
    captionScale: 0.7,
    captionY: 0,
    captionX: -30,
    captionColor: '#abcdef',
    captionWeight: 800,
    captionVAlign: 'auto',
    boxes: textBoxes(undefined),
  });
});

test('the template says what the creator has not chosen', () => {
  // The creator chose just the caption's font. It must win over the template, while the heading's
  // font and both heights come from the design.
  const project = { style: 'fieldnote', textStyle: { captionFont: 'hand' } } as const;
  expect(projectTextSettings(project, layoutDesign(captionPreset(project.style)))).toEqual({
    ...defaults,
    headlineY: 14,
    captionY: 67.5,
    headlineFont: 'serif',
    captionFont: 'hand',
  });
});

test('another template brings its sample heading, unless the creator wrote one', () => {
  const next = captionPreset('layout-dark');
  // The heading is a preset's own sample text, so it counts as not written by the creator and may
  // be replaced. The square ratio gives way to 9:16 as well.
  const sample = { style: 'impact', ratio: '1:1', headline: captionPreset('kinetic').headline } as Project;
  expect(projectWithTemplate(sample, next)).toEqual({ style: next.id, ratio: '9:16', headline: next.headline });
  expect(projectWithTemplate({ ...sample, headline: '내 제목' }, next).headline).toBe('내 제목');
});

test('text boxes keep clear of the video and inside the frame', () => {
  const white = layoutDesign(captionPreset('split-white'));
  const graphic = layoutDesign(captionPreset('kinetic'));
  const boxes = (value: object, design: object) => fittedTextBoxes(value, design);
  expect(boxes({}, white)).toMatchObject({
    headlineY: 11.5,
    headlineHeight: 19.5,
    captionY: 67.5,
    captionHeight: 15.5,
  });
  // From a top of 11.5, a height of 31.5 ends at 43, where 35 would reach 46.5. A caption 15.5
  // high that starts at 76.5 ends at 92.
  expect(boxes({ captionY: 90, headlineHeight: 35 }, white)).toMatchObject({ captionY: 76.5, headlineHeight: 31.5 });
  expect(boxes({ captionY: 60 }, graphic).captionY).toBeCloseTo(65.742, 3);
  // A box 90 wide has room for a left edge of at most 10 in a frame of 100.
  expect(boxes({ headlineX: 20, headlineWidth: 90 }, graphic).headlineX).toBe(10);
});

test('the fonts of the picture are there, one file for every weight', async () => {
  await ensureTextFonts({ textStyle: { headlineFont: 'serif', captionFont: 'hand' } });
  expect(document.fonts.check('800 24px TrevaskSerif', '한글 제목 자막')).toBe(true);
  expect(document.fonts.check('700 24px TrevaskHand', '한글 제목 자막')).toBe(true);
});

test('the pieces of the app’s font that a project needs are there, and no others', async () => {
  // The cue holds rare syllables, so their pieces of the font are unlikely to be there for another
  // reason.
  const project = { style: 'layout-dark', subtitleCues: [{ start: 0, end: 1, text: '똠얌꿍 뷁' }] };
  // Shows that the check can fail at all; without it the later success would prove nothing.
  expect(document.fonts.check('700 24px Pretendard', '똠뷁')).toBe(false);
  await ensureTextFonts(project);
  // The badge is not part of the project's text, yet its characters have to be loaded too.
  expect(document.fonts.check('700 24px Pretendard', `똠뷁 ${AI_SAMPLE_COMMENT_BADGE}`)).toBe(true);
  // This syllable occurs nowhere in the project, so its piece must still be missing.
  expect(document.fonts.check('700 24px Pretendard', '쀍')).toBe(false);
});

test('letters with accents come from the font of their text, and so are as wide as those without', async () => {
  const surface = new OffscreenCanvas(1, 1).getContext('2d');
  // The second argument names further characters to load, here ones that the project itself
  // doesn't contain.
  await ensureTextFonts({ textStyle: { headlineFont: 'serif', captionFont: 'hand' } }, 'Á ã ç é Í ñ õ ü');
  for (const family of ['Pretendard', 'TrevaskSerif', 'TrevaskHand']) {
    if (surface) surface.font = `700 100px ${family}`;
    // Both strings have the same letters apart from the accents, so a glyph from a fallback font
    // would show as a difference in width. Without a canvas context the result is NaN, which fails
    // the comparison below instead of passing unnoticed.
    const difference =
      Number(surface?.measureText('Á ã ç é Í ñ õ ü').width) - Number(surface?.measureText('A a c e I n o u').width);
    expect(Math.abs(difference), family).toBeLessThan(5);
  }
});

test('controls show what is chosen and carry it to the editor', () => {
  const panel = document.createElement('div');
  // A function, so that it reads the panel as it is after the latest markup was set.
  const chosen = () => [...panel.querySelectorAll('[aria-pressed="true"]')].map(chip => chip.textContent);
  setMarkup(panel, captionStyleQuickControls({ textStyle: { captionScale: 1.2, captionColor: '#ffe45e' } }));
  // One active chip per group, in the order of the groups. The scale of 1.2 counts as the 118%
  // preset, and the groups without a stored choice show their fallbacks.
  expect(chosen()).toEqual(['고딕', '크게 118%', '기본 깔끔', '노랑', '보통', '자동']);
  expect(panel.querySelector('[data-caption-color="#ffe45e"]')?.classList.contains('is-active')).toBe(true);

  // The colour is not among the listed ones, which is why the select below must offer an entry for
  // a colour picked by hand.
  const project = { style: 'split-white', textStyle: { boxes: textBoxes({ headlineColor: '#123456' }) } };
  const template = captionPreset(project.style);
  setMarkup(panel, captionStyleQuickControls(project, 67.5, template, layoutDesign(template)));
  // None of its chips can be pressed in a box, and on a phone the line still scrolls.
  expect(panel.querySelector<HTMLElement>('[aria-label="자막 배경 스타일"] > div')?.tabIndex).toBe(0);

  setMarkup(panel, textSettingsControls(project, 67.5, template, layoutDesign(template)));
  const fields = [...panel.querySelectorAll<HTMLInputElement>('[data-box-adjust]')].map(
    input => input.dataset.boxAdjust,
  );
  // The fields are compared in page order: the four of the heading, then the four of the caption.
  expect(fields).toEqual(
    ['X', 'Y', 'Width', 'Height']
      .flatMap(side => `headline${side}`)
      .concat(['X', 'Y', 'Width', 'Height'].map(side => `caption${side}`)),
  );
  const color = panel.querySelector<HTMLSelectElement>('select[data-box-color="headlineColor"]');
  expect(color?.selectedOptions[0]?.text).toBe('직접 선택한 색');
  expect(panel.querySelectorAll('select[data-box-color="headlineAccentColor"]')).toHaveLength(1);
  expect(panel.querySelector('[data-box-value="captionHeight"]')?.textContent).toBe('20%');
});
