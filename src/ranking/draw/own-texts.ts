import { bilingualCaptionRows } from '../../language/subtitle-language';
import { drawCenterClock } from '../../render/frame/clocks';
import { shownNote } from '../../render/frame/frame-scene';
import { drawSegmentLevel } from '../../render/frame/segment-levels';
import { inOwnState, type Surface } from '../../render/picture/surface';
import { drawCaptionLines } from '../../render/text/caption-emphasis';
import { fittedTextRows, wrapText } from '../../render/text/text-layout';
import { textFont, textSettings } from '../../render/text/text-settings';
import { fillBox } from './frame';
import { drawPanel } from './scene-picture';
import type { SceneView } from './scene-view';

// What the creator has set for the texts of a scene in its editor, as the video-centred layout shows it.

/** How a scene's title is written. */
export function titleLook({ edited, theme }: SceneView): { scale: number; family: string; color: string } {
  const { headlineScale, headlineFont, headlineColor } = textSettings(edited?.textStyle);
  return { scale: headlineScale, family: textFont(headlineFont), color: headlineColor ?? theme.ink };
}

interface StyledNote {
  /** Pixels from the upper edge of the first row to the lower one of the last, with what lies behind them. */
  height: number;
  draw(x: number, y: number): void;
}

/**
 * The lower line in a style of its own or in two languages; nothing when the creator has left it as it was. What is said
 * takes two rows, whatever that is at the moment; another line takes up to three. Two languages share the height of three.
 */
export function styledNote(surface: Surface, view: SceneView, width: number): StyledNote | undefined {
  const { edited, note, theme, heading, isSpoken } = view;
  if (!edited || !(note || isSpoken)) return undefined;
  const { captionScale, captionFont, captionWeight, captionColor, captionBgStyle } = textSettings(edited.textStyle);
  const isEmphasised = edited.captionEmphasis === 'spoken' || edited.captionEmphasis === 'keywords';
  const isChanged = captionScale !== 1 || captionFont !== 'gothic' || captionWeight || captionColor || captionBgStyle;
  const isBilingual = Boolean(edited.captionTranslation || (isSpoken && edited.translatedDisplayCues?.length));
  if (!isChanged && !isEmphasised && !isBilingual) return undefined;

  const [usualSize, usualWeight, color] = heading === undefined ? [23, 600, theme.accent] : [27, 800, theme.ink];
  const size = usualSize * captionScale;
  const margin = captionBgStyle && captionBgStyle !== 'outline' ? Math.max(14, 0.45 * size) : 0;
  const maxLines = isSpoken && !isBilingual ? 2 : 3;
  const room = maxLines * size * LINE_RATIO;
  const weight = captionWeight ?? usualWeight;
  const family = textFont(captionFont);
  const { font, lineHeight, rows } = inOwnState(surface, () => {
    if (edited.captionTranslation) {
      const fit = { size, weight, font: family, maxHeight: room, wrapText };
      return { ...bilingualCaptionRows(surface, edited, width - 2 * margin, fit), font: surface.font };
    }
    const fit = { size, scale: captionScale, weight, family, maxLines, lineRatio: LINE_RATIO };
    return fittedTextRows(surface, note, width - 2 * margin, room, fit);
  });
  const taken = rows.length * lineHeight;
  const rowsHeight = isSpoken ? room : taken;
  return {
    height: rowsHeight + margin,
    draw(x, y) {
      inOwnState(surface, () => {
        Object.assign(surface, { font, fillStyle: color, textAlign: 'left', textBaseline: 'top' });
        drawCaptionLines(surface, rows, x + margin, y + (rowsHeight - taken + margin) / 2, lineHeight, {
          ...edited,
          caption: note,
        });
      });
    },
  };
}

/** Line height of the lower line by its font size. */
const LINE_RATIO = 1.3;

/** Draws the scene's commentary and level labels, one above the other from `bottom` upwards, and its clock. */
export function drawAdditions(surface: Surface, view: SceneView, bottom: number): void {
  const { edited, time } = view;
  if (!edited) return;
  const { width, height } = surface.canvas;
  const top = drawCommentary(surface, view, bottom);
  drawSegmentLevel(surface, edited, width, height, time, top - 42);
  drawCenterClock(surface, edited, width, height, time);
}

/** Answers the upper edge of the commentary; `bottom` when there is none. */
function drawCommentary(surface: Surface, view: SceneView, bottom: number): number {
  const { edited, theme } = view;
  // The editor writes one by itself whenever the range changes, and nobody has asked for that here.
  const commentary = edited?.reinterpretationEdited && shownNote(edited);
  if (!commentary) return bottom;
  return inOwnState(surface, () => {
    surface.font = `700 25px ${textFont(textSettings(edited.textStyle).captionFont)}`;
    const rows = wrapText(surface, commentary, 620, 2);
    const boxHeight = rows.length * 34 + 24;
    const top = bottom - boxHeight;
    drawPanel(surface, view, [20, top, 680, boxHeight]);
    fillBox(surface, [36, top + 14, 6, boxHeight - 28], theme.accent, 3);
    Object.assign(surface, { fillStyle: theme.ink, textAlign: 'left', textBaseline: 'top' });
    for (const [index, row] of rows.entries()) surface.fillText(row, 56, top + 16 + index * 34);
    return top - 12;
  });
}
