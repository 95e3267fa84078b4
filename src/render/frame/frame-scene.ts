import { bilingualCaptionRows, type CaptionRows } from '../../language/subtitle-language';
import type { CaptionPreset, LayoutDesign, TemplateLayout, TextSettings } from '../../model/look';
import { hangulSyllable } from '../../shared/script-classes';
import type { FrameView } from '../picture/picture';
import type { Surface } from '../picture/surface';
import { balancedHeadingLines, evenLines, fittedTextRows } from '../text/text-layout';
import { projectTextSettings, textFont } from '../text/text-settings';
import { layoutDesign, layoutVideoBox } from './layout-design';

/** What all painters of one frame share. Sizes are pixels. */
export interface Scene {
  readonly surface: Surface;
  readonly width: number;
  readonly height: number;
  /** What the frame shows, with the template's colour for emphasised words when the project sets none. */
  readonly view: FrameView;
  readonly template: CaptionPreset;
  readonly layout: TemplateLayout;
  readonly design: LayoutDesign;
  readonly settings: TextSettings;
  readonly video: ReturnType<typeof layoutVideoBox>;
  readonly heading: string;
  /** The commentary; empty when there is none to show. */
  readonly note: string;
}

export function frameScene(surface: Surface, view: FrameView, template: CaptionPreset, layout: TemplateLayout): Scene {
  const { width, height } = surface.canvas;
  const design = layoutDesign(template);
  return {
    surface,
    width,
    height,
    view: { ...view, captionEmphasisColor: view.captionEmphasisColor || layout.emphasisColor },
    template,
    layout,
    design,
    settings: projectTextSettings(view, design),
    video: layoutVideoBox(template, width, height),
    heading: headingText(view, template),
    note: shownNote(view),
  };
}

const headingText = (view: FrameView, template: CaptionPreset): string =>
  view.headline || template.headline || '핵심 장면을 한눈에';

/** The commentary that a frame shows; empty when there is none. */
export function shownNote({ reinterpretationNote, showReinterpretation }: FrameView): string {
  return showReinterpretation === false ? '' : (reinterpretationNote ?? '').trim();
}

/** The space left and right of all texts, as a share of the frame's width. */
export const SIDE_MARGIN = 0.075;

/** What projects are given as their channel until the creator names one. */
const NAMELESS = '내 채널';

/** The text of the channel line; empty for a channel that has no name yet. */
export const channelText = ({ channelName }: FrameView): string =>
  channelName && channelName !== NAMELESS ? channelName : '';

/** Where captions must end when level labels or commentary stand below them, by the frame's height. */
export function captionCeiling({ view, design }: Scene, channel: string): number {
  if (view.showSegmentLevel) return 0.802;
  return channel ? Math.min(0.82, design.channelY - 0.095) : 0.822;
}

export const sharesBottom = ({ view, note }: Scene): boolean => Boolean(note || view.showSegmentLevel);

interface CaptionFit {
  width: number;
  height: number;
  size: number;
  lineHeight: number;
  weight: number;
  maxLines: number;
  /** The caption never gets smaller than usual, and ends in "…" when it is too long for that. */
  fixedSize?: boolean;
  /** The width within which two short rows are evened out; `width` when absent. */
  evenWidth?: number;
  /** The height that a caption in two languages may take; `height` when absent. */
  bilingualHeight?: number;
}

/** The caption in the rows and the size in which it fits. Leaves their font set on the surface. */
export function captionRows({ surface, view, settings }: Scene, fit: CaptionFit): CaptionRows {
  const family = textFont(settings.captionFont);
  const { width, height, size, lineHeight, weight, maxLines } = fit;
  const caption = view.caption ?? '';
  if (view.captionTranslation) {
    const maxHeight = fit.bilingualHeight ?? height;
    return bilingualCaptionRows(surface, view, width, { size, weight, font: family, maxHeight, wrapText: evenLines });
  }
  const fitted = fittedTextRows(surface, caption, width, height, {
    size,
    scale: settings.captionScale,
    weight,
    family,
    maxLines,
    lineRatio: lineHeight / size,
    minScale: fit.fixedSize ? 1 : undefined,
  });
  return { ...fitted, rows: evenRows(surface, caption, fitted.rows, fit.evenWidth ?? width) };
}

/**
 * A short text in two rows of about the same width, which read better, as long as no word is lost. Only Korean goes
 * from one row to two for that.
 */
function evenRows(surface: Surface, text: string, rows: readonly string[], width: number): readonly string[] {
  if (rows.length > 2 || text.includes('\n')) return rows;
  if (rows.length < 2 && !(hangulSyllable.test(text) && text.trim().length >= 13)) return rows;
  const even = balancedHeadingLines(surface, text, width, 2);
  return letters(even) === letters(rows) ? even : rows;
}

const letters = (rows: readonly string[]): string => rows.join('').replace(/\s/g, '');
