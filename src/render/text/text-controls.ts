/*
 * Builds the markup of the two panels for text settings: chips for the quick caption choices, and
 * sliders and selects for the heading and the caption. Both entry functions first merge the stored
 * style with the template's defaults through `textSettings`, then render from that result, so a
 * control shows the value in effect even where the creator chose nothing. Nothing is kept between
 * calls. What a press means travels in `data-` attributes, which must match what the listening
 * page looks for.
 */
import type { CaptionBgStyle } from '../../model/look';
import { captionPreset } from '../../model/templates';
import { html, type Markup, selectOptions } from '../../shared/html';
import { type Choice, sliderRow } from './control-parts';
import { textBoxMode, textBoxSectionControls } from './text-boxes';
import { type Design, type StyledText, templateDefaults, textFonts, textSettings } from './text-settings';

// The controls of the text settings. The page that shows them hears their hooks.

const backgroundStyles: readonly { value: CaptionBgStyle | 'default'; name: string }[] = [
  { value: 'default', name: '기본 깔끔' },
  { value: 'pill', name: '반투명 박스' },
  { value: 'outline', name: '진한 외곽선' },
  { value: 'card-light', name: '밝은 카드' },
  { value: 'highlight-bar', name: '형광 강조바' },
];

/**
 * The values are in lower case because the chosen colour is compared with `===` after
 * `textSettings` has lowered it. An entry in capitals would never show as chosen.
 */
const textColors: readonly Choice[] = [
  { value: '', name: '기본색' },
  { value: '#ffffff', name: '흰색' },
  { value: '#ffe45e', name: '노랑' },
  { value: '#c8ff2f', name: '연두' },
  { value: '#63e6ff', name: '하늘' },
  { value: '#ff8570', name: '코랄' },
  { value: '#172033', name: '진남색' },
];

/**
 * Neighbours lie at least 0.15 apart, far more than the tolerance of 0.04 used to find the active
 * chip, so two sizes can't be active at once.
 */
const sizes: readonly { value: number; name: string }[] = [
  { value: 0.85, name: '작게 85%' },
  { value: 1, name: '보통 100%' },
  { value: 1.18, name: '크게 118%' },
  { value: 1.35, name: '특대 135%' },
];

const weights: readonly { value: number; name: string }[] = [
  { value: 700, name: '보통' },
  { value: 800, name: '굵게' },
  { value: 900, name: '아주 굵게' },
];

const placements: readonly Choice[] = [
  { value: 'center', name: '균형 채움(빈공간 제거)' },
  { value: 'top', name: '영상 바로 아래' },
  { value: 'auto', name: '자동' },
];

/**
 * One line of chips as data. `chipGroup` turns it into markup and knows nothing of the settings
 * behind it.
 */
interface ChipGroup {
  label: string;
  /** The current choice, shown behind the label. */
  current?: string;
  /** The name of the group for screen readers. */
  name: string;
  /** The attribute that carries the chip's value to the page. */
  hook: `data-caption-${string}`;
  /**
   * The values end up in an attribute, so the page reads numbers back as text.
   */
  chips: readonly { value: string | number; name: string }[];
  /**
   * Gets the value as listed, before it becomes text. It may be true for no chip, as with a colour
   * picked by hand.
   */
  isChosen(value: string | number): boolean;
  /**
   * Stands behind the chips in the same line. `isDisabled` doesn't reach it.
   */
  more?: Markup;
  /**
   * Disables the chips but leaves the active one marked, so the stored choice stays visible.
   */
  isDisabled?: boolean;
}

function chipGroup({ label, current, name, hook, chips, isChosen, more, isDisabled }: ChipGroup): Markup {
  const buttons = chips.map(chip => {
    const isActive = isChosen(chip.value);
    // Colour chips alone have values that are valid as a background. A chip without a colour gets
    // no dot.
    const dot = hook === 'data-caption-color' && chip.value && html`<i style="background: ${chip.value}"></i>`;
    return html`<button type="button" class="chip ${isActive && 'is-active'}" ${hook}="${chip.value}"
      aria-pressed="${String(isActive)}" ${isDisabled && 'disabled'}>${dot}${chip.name}</button>`;
  });
  // The line may scroll sideways, and disabled chips can't take the keyboard there.
  return html`<div class="chip-group" role="group" aria-label="${name}">
    <span>${label} ${current && html`<b>${current}</b>`}</span>
    <div ${isDisabled && html`tabindex="0"`}>${buttons}${more}</div>
  </div>`;
}

/** `hasFixedPlaces`: the texts stand where the frame has them, whatever the settings say of places and boxes. */
interface ControlOptions {
  hasFixedPlaces?: boolean;
}

/** Chips for what creators change most about their captions. `compact`: without the weights. */
export function captionStyleQuickControls(
  project: StyledText,
  captionY = 65,
  template = captionPreset(project.style),
  design: Design = {},
  { compact = false, hasFixedPlaces = false }: ControlOptions & { compact?: boolean } = {},
): Markup {
  // The template's defaults go in here, so its font and scale mark their chips until the creator
  // picks others.
  const settings = textSettings(project.textStyle, captionY, templateDefaults(template, design));
  // `textSettings` leaves out what is no real choice, a stored background of `default` among them.
  // These fallbacks bring back the value whose chip must then be active.
  const { captionColor = '', captionBgStyle = 'default', captionVAlign = 'auto', captionScale } = settings;
  // The creator's weight comes first, then the design's, then 700. A stored 750 is dropped on
  // reading, so without a weight in the design the 700 chip is active.
  const weight = settings.captionWeight ?? design.captionWeight ?? 700;
  // A colour input can't be without a colour and would turn black, so white stands in until one is
  // chosen.
  const ownColor = html`<label class="own-color">직접<input type="color" data-caption-color-input title="직접 색상 선택"
    aria-label="자막 글자 색상 직접 선택" value="${captionColor || '#ffffff'}"></label>`;
  // The order here is the order on the page. A group that doesn't apply is `false` and is skipped
  // when the section is rendered.
  const groups: (ChipGroup | false)[] = [
    {
      label: '글자체',
      name: '자막 글자체',
      hook: 'data-caption-font-chip',
      chips: textFonts.map(({ id, name }) => ({ value: id, name })),
      isChosen: id => id === settings.captionFont,
    },
    {
      label: '글자 크기',
      current: `${Math.round(captionScale * 100)}%`,
      name: '자막 크기 프리셋',
      hook: 'data-caption-scale-chip',
      chips: sizes,
      // The slider moves in steps of 0.05 and seldom hits a preset exactly. A scale of 1.2 is 0.02
      // from 1.18 and marks that chip, while the label still says 120%; 1.1 marks none.
      isChosen: size => Math.abs(captionScale - Number(size)) < 0.04,
    },
    {
      label: '배경·외곽선',
      name: '자막 배경 스타일',
      hook: 'data-caption-bg',
      chips: backgroundStyles,
      isChosen: style => style === captionBgStyle,
      // A card or a box is the caption's background already.
      isDisabled:
        !hasFixedPlaces &&
        (textBoxMode(template, settings) || ['graphic', 'comment'].includes(template.layout?.kind ?? '')),
    },
    {
      label: '글자 색상',
      name: '자막 글자 색상',
      hook: 'data-caption-color',
      chips: textColors,
      isChosen: color => color === captionColor,
      more: ownColor,
    },
    !compact && {
      label: '글자 굵기',
      name: '자막 글자 굵기',
      hook: 'data-caption-weight',
      chips: weights,
      isChosen: value => value === weight,
    },
    !hasFixedPlaces && {
      label: '자막 영역 빈공간 정리',
      name: '자막 세로 배치',
      hook: 'data-caption-valign',
      chips: placements,
      isChosen: placement => placement === captionVAlign,
      // A card stands where its template has it, unlike a text box.
      isDisabled: template.layout?.kind === 'graphic' && !template.layout.textBoxes,
    },
  ];
  return html`<section class="caption-style-card ${compact && 'is-compact'}" aria-label="자막 글자 스타일 수정">
    <h3>🎨 자막 글자 스타일${!hasFixedPlaces && ' · 빈공간 조절'}</h3>
    <p>${hasFixedPlaces ? '글자 모양은 완성본에도 그대로, 위치는 완성본의 화면 구성을 따라요' : '미리보기·완성본 동일 적용'}</p>
    ${groups.map(group => group && chipGroup(group))}
  </section>`;
}

/** Position, size and font of heading and caption; for templates with text boxes, the boxes. */
export function textSettingsControls(
  project: StyledText,
  captionY = 65,
  template = captionPreset(project.style),
  design: Design = {},
  { hasFixedPlaces = false }: ControlOptions = {},
): Markup {
  const settings = textSettings(project.textStyle, captionY, templateDefaults(template, design));
  // Decides whether the parts offer boxes or plain positions, and takes part in the wording of the
  // title and the reset button.
  const hasBoxes = textBoxMode(template, settings);
  const isRedesigned = template.layout?.redesigned;
  // A slider for one coordinate. Coordinates are percentages already, so they are rounded for
  // display and not multiplied: 67.5 shows as 68.
  const position = (
    field: 'headlineX' | 'headlineY' | 'captionX' | 'captionY',
    label: string,
    min: number,
    max: number,
  ) =>
    sliderRow('text', {
      field,
      label,
      value: settings[field],
      min,
      max,
      step: 1,
      percent: Math.round(settings[field]),
    });

  // The controls of one text. Setting names are put together from `name`, so heading and caption
  // must keep parallel fields such as `headlineScale` and `captionScale`.
  const part = (name: 'headline' | 'caption', label: string, highestY: number) => {
    const scale = settings[`${name}Scale`];
    // The upper end is also where reading stops: a stored scale of 5 arrives as 1.6. Scales are
    // factors, so 1.18 becomes 118 percent.
    const size = { value: scale, min: 0.6, max: 1.6, step: 0.05, percent: Math.round(scale * 100) };
    const places = [
      position(`${name}X`, `${label} 좌우`, -30, 30),
      position(`${name}Y`, `${label} 위아래`, 0, highestY),
    ];
    // With fixed places neither boxes nor positions are offered, but size and font remain in all
    // three cases.
    return html`<div role="group" aria-label="${label}">
      <h4>${label}</h4>
      ${!hasFixedPlaces && (hasBoxes ? textBoxSectionControls(settings.boxes, name, design) : places)}
      ${sliderRow('text', { field: `${name}Scale`, label: `${label} 크기`, ...size })}
      <label class="text-adjust-row"><span>${label} 폰트</span>
        <select data-text-font="${name}Font" aria-label="${label} 폰트">${selectOptions(textFonts, settings[`${name}Font`])}</select></label>
    </div>`;
  };

  return html`
    <section class="text-adjust-controls" aria-label="제목·자막 배치">
      <h3>${hasFixedPlaces ? '제목·자막 크기와 글꼴' : hasBoxes ? '제목·자막 상자와 글꼴' : '제목·자막 위치와 글꼴 세부 조정'}</h3>
      <p>바를 움직이면 위 미리보기에 바로 반영돼요.</p>
      ${part('headline', '제목', 85)}
      ${part('caption', '자막', 90)}
      <button type="button" class="button small wide" data-edit="reset-text-style">${
        hasBoxes || isRedesigned ? '디자인 기본 글꼴·색·배치로 되돌리기' : '위치·크기·폰트 초기화'
      }</button>
    </section>`;
}
