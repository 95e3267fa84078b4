/*
 * Turns the design that a template names into one full set of layout values, and derives from it
 * where the video stands. layoutDesign merges the tables below, from general to specific.
 * layoutVideoBox scales the result to pixels for drawing, and layoutVariables states the same
 * place in percent for a player laid over the frame. The last two have to agree, or the player
 * slips out of the hole that the frame leaves for it.
 */
import type { CaptionPreset, LayoutDesign, TemplateDesign } from '../../model/look';

/** Height of a 16:9 video box that is as wide as a 9:16 frame, in fractions of the frame's height. */
const VIDEO_HEIGHT = 81 / 256;

/**
 * Holds a value for each field that must not be missing, so a design lists only its departures.
 * Inset and radius are fractions of the frame's width, videoTop and channelY of its height.
 */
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

/**
 * An entry beats both the shared values and the base. The numbers in boxDefaults are percentages,
 * not fractions: captionY 67.5 there is the same line as captionY 0.675.
 */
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
  // An own-key check, so that an unknown name, or an inherited one such as "toString", falls back
  // to the plain geometry.
  const variant = design && Object.hasOwn(designs, design) ? design : 'legacy';
  // Later spreads win. A redesigned template without a known design still gets the shared values,
  // but keeps the variant "legacy".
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
  // The height follows from the box's width, not from the frame's height, so the video stays 16:9
  // in a frame of any shape.
  return { x: width * inset, y: height * videoTop, w, h: (w * 9) / 16, r: width * radius };
}

/** Style variables that lay a player where the frame has its video. */
export function layoutVariables(template: CaptionPreset): Record<`--${string}`, string> {
  const { inset, videoTop } = layoutDesign(template);
  // With an inset of 0.03 the width is 0.94 and the height 0.94 × 81/256, about 29.74%, which
  // matches 380.7 of 1280 pixels. This holds for 9:16 frames only.
  const videoWidth = 1 - 2 * inset;
  return {
    '--layout-video-left': percent(inset),
    '--layout-video-top': percent(videoTop),
    '--layout-video-width': percent(videoWidth),
    '--layout-video-height': percent(videoWidth * VIDEO_HEIGHT),
  };
}

/**
 * Rounding removes floating-point noise, and Number drops the trailing zeros: 0.335 becomes
 * "33.5%".
 */
const percent = (fraction: number) => `${Number((fraction * 100).toFixed(6))}%`;
