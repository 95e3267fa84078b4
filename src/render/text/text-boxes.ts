/*
 * Turns stored settings of unknown shape into boxes for heading and caption that keep clear of the
 * video between them. `textBoxes` bounds each value by itself; `fittedTextBoxes` then fits heights
 * and places to the frame and the design's video. The controls start from the fitted boxes and
 * give their sliders matching limits. Values pass through without being stored, so the same input
 * gives the same boxes.
 */
import { type CaptionPreset, type LayoutDesign, type TextBoxes, type TextSettings, validColor } from '../../model/look';
import { html, type Markup } from '../../shared/html';
import { isRecord } from '../../shared/text';
import { type Choice, choiceOptions, sliderRow, withCurrentColor } from './control-parts';

// Boxes for heading and caption, which the creator places and colours. Places and sizes are percent of the frame.

type Design = Partial<LayoutDesign>;
/**
 * Part and side are joined into field names such as `captionWidth`, so their spelling must match
 * the keys of `TextBoxes`.
 */
type Part = 'headline' | 'caption';
type Side = 'X' | 'Y' | 'Width' | 'Height';
type ColorField = Extract<keyof TextBoxes, `${string}Background` | `${string}Color`>;

/** The lowest that a caption box may reach, and what stays free between a box and the video; in percent of the height. */
const LOWEST = 92;
const GAP = 2;
/**
 * Serves as the lower bound for stored heights, for fitting and for the height sliders alike.
 */
const SMALLEST_HEIGHT = 8;

/** The number that a value stands for, within bounds; the default, as it comes, when it stands for none. */
export function bounded(value: unknown, fallback: number, min: number, max: number): number {
  // `Number` would turn null and blank text into 0, which is a real place at the edge; here they
  // count as missing.
  const number = value === null || String(value ?? '').trim() === '' ? Number.NaN : Number(value);
  // The text "12" gives 12, and 140 with a maximum of 100 gives 100. Infinity takes the fallback,
  // which isn't held to the bounds.
  return Number.isFinite(number) ? Math.min(max, Math.max(min, number)) : fallback;
}

/**
 * Accepts whatever was stored: without a record, each field takes its default. Fields are bounded
 * separately, so a box may still reach beyond the frame or over the video.
 */
export function textBoxes(value: unknown): TextBoxes {
  const given = isRecord(value) ? value : {};
  const place = (field: keyof TextBoxes, fallback: number) => bounded(given[field], fallback, 0, 100);
  const width = (field: keyof TextBoxes) => bounded(given[field], 87, 30, 100);
  const height = (field: keyof TextBoxes, fallback: number) => bounded(given[field], fallback, SMALLEST_HEIGHT, 35);
  const color = (field: ColorField, fallback: string) => {
    const chosen = given[field];
    return validColor(chosen) ? chosen : fallback;
  };
  return {
    headlineX: place('headlineX', 6.5),
    headlineY: place('headlineY', 7),
    headlineWidth: width('headlineWidth'),
    headlineHeight: height('headlineHeight', 18),
    captionX: place('captionX', 6.5),
    captionY: place('captionY', 68),
    captionWidth: width('captionWidth'),
    captionHeight: height('captionHeight', 20),
    headlineBackground: color('headlineBackground', '#ffffff'),
    headlineColor: color('headlineColor', '#254bf4'),
    headlineAccentColor: color('headlineAccentColor', '#2458d3'),
    captionBackground: color('captionBackground', '#ffffff'),
    captionColor: color('captionColor', '#254bf4'),
  };
}

/** Upper and lower edge of the video box in percent of a 9:16 frame. */
function videoEdges({ inset = 0.035, videoTop = 0.34 }: Design): [top: number, bottom: number] {
  const top = videoTop * 100;
  // 81/256 is 9/16 squared: the share of a 9:16 frame's height that a 16:9 picture of full width
  // takes. The inset narrows it on both sides. The defaults give edges at 34 and about 63.43.
  return [top, top + (1 - 2 * inset) * (81 / 256) * 100];
}

/** The boxes above and below the design's video box, inside the frame. */
export function fittedTextBoxes(value: unknown, design: Design = {}): TextBoxes {
  // Given fields win over the design's defaults; a value that is no record adds nothing. Fields
  // absent from both get the defaults of `textBoxes`.
  const boxes = textBoxes({ ...design.boxDefaults, ...(isRecord(value) && value) });
  const [videoTop, videoBottom] = videoEdges(design);
  // Heights are settled first, since the limits for the upper edges depend on them.
  const headlineHeight = Math.min(boxes.headlineHeight, tallest(videoTop - GAP));
  const captionHeight = Math.min(boxes.captionHeight, tallest(LOWEST - videoBottom - GAP));
  // With the default design, a caption 35 high at 68 shrinks to about 26.57 and moves up to about
  // 65.43. A box 87 wide can begin at 13 at most. For the caption the edge below the video is
  // applied last, so it wins where the room is too small.
  return {
    ...boxes,
    headlineHeight,
    captionHeight,
    headlineX: Math.min(boxes.headlineX, 100 - boxes.headlineWidth),
    captionX: Math.min(boxes.captionX, 100 - boxes.captionWidth),
    headlineY: Math.min(boxes.headlineY, Math.max(0, videoTop - GAP - headlineHeight)),
    captionY: Math.max(videoBottom + GAP, Math.min(boxes.captionY, LOWEST - captionHeight)),
  };
}

/**
 * Even with little or negative room a box keeps the smallest height.
 */
const tallest = (room: number) => Math.max(SMALLEST_HEIGHT, room);

/** Heading and caption stand in boxes. */
export function textBoxMode(template: CaptionPreset, settings: Partial<TextSettings>): boolean {
  return Boolean(template.layout?.textBoxes || settings.boxes);
}

/**
 * Values are in lower case, as `colorRow` looks for the current colour in that form.
 */
const boxColors: readonly Choice[] = [
  { value: '#ffffff', name: '흰색' },
  { value: '#f7f3e9', name: '크림' },
  { value: '#111b34', name: '남색' },
  { value: '#111111', name: '검정' },
  { value: '#172033', name: '먹색 남색' },
  { value: '#2458d3', name: '선명한 파랑' },
  { value: '#17251e', name: '먹색' },
  { value: '#20392b', name: '짙은 녹색' },
  { value: '#293b31', name: '차분한 녹회색' },
  { value: '#2d3c33', name: '짙은 회녹색' },
  { value: '#467258', name: '녹색' },
  { value: '#254bf4', name: '파랑' },
  { value: '#ff785e', name: '코랄' },
  { value: '#b8f17f', name: '연두' },
  { value: '#bfa8ef', name: '보라' },
];

/** Sliders and colours of one box. */
export function textBoxSectionControls(value: unknown, part: Part, design: Design = {}): Markup {
  // Fitted first, so that the sliders show the boxes as they are placed, not as they were stored.
  const boxes = fittedTextBoxes(value, design);
  const [videoTop, videoBottom] = videoEdges(design);
  const height = boxes[`${part}Height`];
  // Repeats the limits of `fittedTextBoxes`, so the two must change together. By default the
  // heading's upper edge runs from 0 to 14, the caption's from about 65.43 to 72.
  const [lowestY, highestY, highestHeight] =
    part === 'headline'
      ? [0, Math.max(0, videoTop - GAP - height), tallest(videoTop - GAP)]
      : [videoBottom + GAP, LOWEST - height, tallest(LOWEST - videoBottom - GAP)];
  // The width may go up to 100 whatever the place: fitting then moves the box to the left, and the
  // range of X shrinks.
  const sides: [side: Side, label: string, min: number, max: number][] = [
    ['X', '좌우', 0, 100 - boxes[`${part}Width`]],
    ['Y', '위아래', lowestY, highestY],
    ['Width', '너비', 30, 100],
    ['Height', '높이', SMALLEST_HEIGHT, highestHeight],
  ];
  const colors: [field: ColorField, label: string][] = [
    [`${part}Background`, '상자 색'],
    [`${part}Color`, '글자 색'],
  ];
  if (part === 'headline' && design.variant === 'white') colors.push(['headlineAccentColor', '강조 글자 색']);

  const partName = part === 'headline' ? '제목' : '자막';
  const sliders = sides.map(([side, label, min, max]) => {
    // `as const` keeps the exact field name in the type, so the lookup below gives a number and
    // not a colour.
    const field = `${part}${side}` as const;
    const value = boxes[field];
    const texts = { label: `${partName} ${label}`, name: `${partName} 상자 ${label}` };
    // The shown percentage is rounded to a tenth, 65.4258 to 65.4, while the slider gets the exact
    // value.
    return sliderRow('box', { field, ...texts, value, min, max, step: 0.5, percent: Math.round(value * 10) / 10 });
  });
  return html`${sliders}${colors.map(([field, label]) => colorRow(field, `${partName} ${label}`, boxes[field]))}`;
}

/**
 * List and colour picker carry the same field name, as both set one colour. A colour outside the
 * list is put first in it, so the list has an entry to select.
 */
function colorRow(field: ColorField, label: string, color: string): Markup {
  const current = color.toLowerCase();
  const options = choiceOptions(withCurrentColor(boxColors, current, '직접 선택한 색'), current);
  return html`<div class="box-color-row"><span>${label}</span>
    <select data-box-color="${field}" aria-label="${label}">${options}</select>
    <input type="color" data-box-color="${field}" aria-label="${label} 직접 선택" value="${color}"></div>`;
}
