// Colours are "#" and six hexadecimal digits, unless a comment allows more.

export function validColor(value: unknown): value is string {
  return typeof value === 'string' && /^#[\da-f]{6}$/i.test(value);
}

/** The app's own font, as canvases name it. */
export const APP_FONT = 'Pretendard,sans-serif';

/** The colour of emphasised words in a caption, until the creator chooses another. */
export const EMPHASIS_COLOR = '#ff785e';

export type TextFontId = 'gothic' | 'serif' | 'hand';
export type CaptionBgStyle = 'pill' | 'outline' | 'card-light' | 'highlight-bar';

/** Boxes for heading and caption, in percent of the frame; `…Y` is the top edge. */
export interface TextBoxes {
  headlineX: number;
  headlineY: number;
  headlineWidth: number;
  headlineHeight: number;
  captionX: number;
  captionY: number;
  captionWidth: number;
  captionHeight: number;
  headlineBackground: string;
  headlineColor: string;
  /** The colour of the heading's last row in the white design. */
  headlineAccentColor: string;
  captionBackground: string;
  captionColor: string;
}

/** How the creator wants heading and caption, with every default filled in. An absent colour or weight is the template's. */
export interface TextSettings {
  /** The heading's sideways shift, in percent of the frame's width. */
  headlineX: number;
  /** The heading's top edge, in percent of the frame's height. */
  headlineY: number;
  headlineScale: number;
  headlineFont: TextFontId;
  headlineColor?: string;
  /** The caption's sideways shift, in percent of the frame's width. */
  captionX: number;
  /** The caption's top edge, in percent of the frame's height. */
  captionY: number;
  captionScale: number;
  captionFont: TextFontId;
  captionColor?: string;
  captionBgStyle?: CaptionBgStyle;
  captionBgColor?: string;
  captionWeight?: 600 | 700 | 800 | 900;
  /** Where the caption stands vertically; absent and "auto" both mean automatic placement. */
  captionVAlign?: 'auto' | 'top' | 'center';
  /** The text boxes, once the creator has adjusted one; they then replace the four positions. */
  boxes?: TextBoxes;
}

/** The text style as projects and channels store it: only what was chosen needs to be there. */
export type TextStyle = Partial<TextSettings>;

/** How a template shows the caption: "graphic" on a card, "comment" in a speech bubble, the others as plain lines. */
export type TemplateKind = 'graphic' | 'comment' | 'pop' | 'highlight' | 'plain' | 'paper';

export type TemplateDesign = 'graphic' | 'white' | 'spark' | 'zoom' | 'reaction' | 'night' | 'sun' | 'air' | 'paper';

export interface CaptionCardStyle {
  background: string;
  foreground: string;
  label: string;
  /** The colour of the card's border, or "transparent". */
  border: string;
  /** The colour of the card's stripe, or "transparent". */
  stripe: string;
  weight: number;
}

export interface TemplateTypography {
  headlineFont: TextFontId;
  captionFont: TextFontId;
  headlineWeight: number;
}

export interface TemplateLayout {
  kind: TemplateKind;
  /** Names the template's geometry. The creator's own templates have none and take the "legacy" one. */
  design?: TemplateDesign;
  background: string;
  foreground: string;
  accent: string;
  /** Colour of emphasised words when the project sets none. */
  emphasisColor?: string;
  /** Heading and caption stand in boxes. */
  textBoxes?: true;
  /** The template has its own geometry, typography and, for kind "graphic", card. */
  redesigned?: true;
  typography?: TemplateTypography;
  captionCard?: CaptionCardStyle;
}

/** A template. Its `id` is the `style` of the projects that use it. */
export interface CaptionPreset {
  id: string;
  name: string;
  /** Short mark before the name in pickers. */
  sample: string;
  /** Sample heading, lines joined by a line feed. A project with this very heading has none of its own. */
  headline: string;
  kicker?: string;
  detail?: string;
  /**
   * The template's look; all in the catalogue have one. Without it the picture fills the frame, with the caption on a
   * card over it.
   */
  layout?: TemplateLayout;
}

/** Geometry of a template. Without another unit, numbers are fractions: `…Y` and `…Top` of the frame's height, the others of its width. */
export interface LayoutDesign {
  variant: TemplateDesign | 'legacy';
  /** Free space left and right of the video box. */
  inset: number;
  videoTop: number;
  /** Corner radius of the video box. */
  radius: number;
  /** The colour of the video box's border, or "transparent". */
  videoBorder: string;
  headingAlign: 'left' | 'center';
  headingSize: number;
  /** How the last row of the heading stands out. */
  headingMark: 'accent' | 'block' | 'underline';
  /** How the caption and the channel line are aligned. */
  captionAlign: 'left' | 'center';
  captionY: number;
  captionSize: number;
  channelY: number;
  /** Label at the top left; empty for none. */
  tag: string;
  /** The heading's top edge, in percent of the frame's height. */
  headlineY?: number;
  headlineWeight?: number;
  captionWeight?: number;
  /** Shrinks the heading until it ends above the video box. */
  fitHeading?: boolean;
  /** Evens out the rows of a heading in a text box. */
  balancedHeading?: boolean;
  /** A caption starts at the top of a box that the creator has set. */
  captionAnchor?: 'top';
  boxDefaults?: Partial<TextBoxes>;
}
