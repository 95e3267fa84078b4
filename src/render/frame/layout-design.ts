import type { CaptionPreset, LayoutDesign, TemplateDesign } from '../../model/look';
import { html, type Markup } from '../../shared/html';
import { fittedTextBoxes } from '../text/text-boxes';
import { textFont } from '../text/text-settings';
import { graphicCardVariables } from './graphic-layout';

type StyleVariables = Record<`--${string}`, string>;

/** Height of a 16:9 video box that is as wide as a 9:16 frame, in fractions of the frame's height. */
const VIDEO_HEIGHT = 81 / 256;

const base: Omit<LayoutDesign, 'variant'> = {
  inset: 0,
  videoTop: 0.25,
  radius: 0,
  videoBorder: 'transparent',
  headingAlign: 'center',
  headingSize: 0.067,
  headingMark: 'accent',
  captionAlign: 'center',
  captionY: 0.65,
  captionSize: 0.048,
  channelY: 0.91,
  tag: '',
};

/** What redesigned templates have in common. */
const redesigned: Partial<LayoutDesign> = {
  headlineY: 14,
  headingSize: 0.084,
  captionSize: 0.06,
  captionY: 0.675,
  channelY: 0.93,
  balancedHeading: true,
  fitHeading: true,
  captionWeight: 750,
};

const left = { headingAlign: 'left', captionAlign: 'left' } as const;

const designs: Record<TemplateDesign, Partial<LayoutDesign>> = {
  graphic: { inset: 0.03, videoTop: 0.34, radius: 0.012, ...left, captionSize: 0.058, channelY: 0.94 },
  white: {
    videoTop: 0.335,
    captionY: 0.675,
    headingSize: 0.086,
    captionSize: 0.062,
    headlineWeight: 800,
    captionWeight: 750,
    captionAnchor: 'top',
    balancedHeading: true,
    boxDefaults: {
      headlineX: 7,
      headlineY: 11.5,
      headlineWidth: 86,
      headlineHeight: 19.5,
      captionX: 7,
      captionY: 67.5,
      captionWidth: 86,
      captionHeight: 15.5,
      headlineColor: '#172033',
      captionColor: '#172033',
    },
  },
  spark: { inset: 0.03, videoTop: 0.34, radius: 0.018, ...left, headingSize: 0.086 },
  zoom: { inset: 0.035, videoTop: 0.34, radius: 0.012, headingMark: 'block', videoBorder: '#a58c54' },
  reaction: {
    inset: 0.03,
    videoTop: 0.34,
    radius: 0.018,
    ...left,
    captionY: 0.67,
    captionSize: 0.058,
    channelY: 0.94,
  },
  night: { inset: 0.03, videoTop: 0.34, radius: 0.012, ...left, headingSize: 0.086 },
  sun: { inset: 0.04, videoTop: 0.34, radius: 0.02, ...left, headingMark: 'underline', videoBorder: '#dfcfb2' },
  air: { inset: 0.04, videoTop: 0.34, radius: 0.02, headingSize: 0.082, videoBorder: '#496158' },
  paper: { inset: 0.04, videoTop: 0.34, ...left, headingSize: 0.082 },
};

/** The geometry of a template; that of the creator's own templates when it names no design. */
export function layoutDesign(template: CaptionPreset | undefined): LayoutDesign {
  const { design, redesigned: isRedesigned, typography } = template?.layout ?? {};
  const variant = design && Object.hasOwn(designs, design) ? design : 'legacy';
  return {
    variant,
    ...base,
    ...(isRedesigned && { ...redesigned, headlineWeight: typography?.headlineWeight ?? 800 }),
    ...(variant !== 'legacy' && designs[variant]),
  };
}

/** Where a template shows the video, in pixels; `r` is the corner radius. */
export function layoutVideoBox(
  template: CaptionPreset,
  width: number,
  height: number,
): Record<'x' | 'y' | 'w' | 'h' | 'r', number> {
  const { inset, videoTop, radius } = layoutDesign(template);
  const w = width * (1 - 2 * inset);
  return { x: width * inset, y: height * videoTop, w, h: (w * 9) / 16, r: width * radius };
}

/** Style variables that place a preview's parts where the frame has them. */
export function layoutVariables(template: CaptionPreset): StyleVariables {
  const { layout } = template;
  const design = layoutDesign(template);
  const videoWidth = 1 - 2 * design.inset;
  const isLeft = design.captionAlign === 'left';
  return {
    '--layout-bg': layout?.background ?? '#111',
    '--layout-fg': layout?.foreground ?? '#fff',
    '--layout-accent': layout?.accent ?? '#b8f17f',
    '--layout-video-left': percent(design.inset),
    '--layout-video-top': percent(design.videoTop),
    '--layout-video-width': percent(videoWidth),
    '--layout-video-height': percent(videoWidth * VIDEO_HEIGHT),
    '--layout-video-radius': ofWidth(design.radius),
    '--layout-video-border': design.videoBorder,
    '--layout-heading-top': percent((design.headlineY ?? 7) / 100),
    '--layout-heading-font': textFont(layout?.typography?.headlineFont),
    '--layout-heading-weight': String(design.headlineWeight ?? 800),
    '--layout-heading-size': ofWidth(design.headingSize),
    '--layout-heading-align': design.headingAlign,
    '--layout-caption-top': percent(design.captionY),
    '--layout-caption-font': textFont(layout?.typography?.captionFont),
    '--layout-caption-weight': String(design.captionWeight ?? 750),
    '--layout-caption-size': ofWidth(design.captionSize),
    '--layout-caption-align': design.captionAlign,
    '--layout-channel-top': percent(design.channelY),
    '--layout-channel-left': isLeft ? '7.5%' : '5%',
    '--layout-channel-width': isLeft ? '85%' : '90%',
    ...(layout?.kind === 'graphic' && graphicCardVariables(template)),
    ...(layout?.textBoxes && boxVariables(design)),
  };
}

/** The style variables of a design's text boxes: `--box-headline-x` and the like. */
function boxVariables(design: LayoutDesign): StyleVariables {
  const boxes = Object.entries(fittedTextBoxes(undefined, design));
  return Object.fromEntries(
    boxes.map(([field, value]) => [
      `--box-${field.replace(/[A-Z]/, letter => `-${letter}`).toLowerCase()}`,
      typeof value === 'number' ? percent(value / 100) : value,
    ]),
  );
}

const percent = (fraction: number) => `${Number((fraction * 100).toFixed(6))}%`;

/** A fraction of the preview's width. */
const ofWidth = (fraction: number) => `${Number((fraction * 100).toFixed(6))}cqw`;

/** The ornaments of a preview, drawn by its style sheet. */
export function layoutDecorationMarkup(template: CaptionPreset): Markup {
  const { variant, tag } = layoutDesign(template);
  if (variant === 'legacy') return html``;
  return html`<i class="layout-signature"></i>${tag && html`<span class="layout-variant-tag">${tag}</span>`}`;
}
