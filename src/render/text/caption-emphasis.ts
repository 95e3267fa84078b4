/*
 * Finds the emphasised parts of a caption and shows them, either painted on a canvas or as markup.
 * Both ways use `captionLineRuns`, which takes ranges of the whole caption from `emphasisRanges`
 * and cuts the wrapped lines at their edges, so they agree on what is emphasised. Painting lays
 * the ground first, then the lines, then the emphasised runs over them. The editor's controls
 * offer the settings that these steps read. Nothing is kept between calls.
 */
import { type CaptionBgStyle, EMPHASIS_COLOR, validColor } from '../../model/look';
import type { Project } from '../../model/project';
import { html, type Markup } from '../../shared/html';
import type { FrameView } from '../picture/picture';
import { inOwnState, isLight, rectanglePath, type Surface } from '../picture/surface';
import { type Choice, choiceOptions, withCurrentColor } from './control-parts';
import { textSettings } from './text-settings';

/** A part of the caption, from and to in UTF-16 code units. */
type Span = readonly [start: number, end: number];

/**
 * Colours written out here are in lower case, because `emphasisControls` looks for the current one
 * by its lower-case form.
 */
const emphasisChoices: readonly Choice[] = [
  { value: '#2458d3', name: '파랑' },
  { value: EMPHASIS_COLOR, name: '코랄' },
  { value: '#f7df58', name: '노랑' },
  { value: '#53d9e9', name: '하늘' },
  { value: '#bd92ff', name: '보라' },
];

/**
 * Canvas, markup and controls take the colour from here, so a missing or invalid one gives the
 * same fallback in each.
 */
const emphasisColor = (view: FrameView) =>
  validColor(view.captionEmphasisColor) ? view.captionEmphasisColor : EMPHASIS_COLOR;

/** The emphasised parts of the caption, in their order. */
function emphasisRanges({ caption = '', captionEmphasis, captionActiveRange, captionKeywords }: FrameView): Span[] {
  if (captionEmphasis === 'spoken') return captionActiveRange ? [captionActiveRange] : [];
  if (captionEmphasis !== 'keywords') return [];
  // Commas and line breaks separate keywords; spaces within one belong to it.
  const terms = (captionKeywords ?? '').split(/[,\r\n]/).map(term => term.trim());
  // At each place the first that matches wins, so the longest stands first.
  const longestFirst = [...new Set(terms)].filter(Boolean).sort((a, b) => b.length - a.length);
  // An empty pattern would match at every place of the caption.
  if (!longestFirst.length) return [];
  // The limit follows the sorting, so beyond 30 the shortest are dropped. The backslash makes
  // "1+1" match itself and not "11". With the `u` flag a needless escape is a syntax error, so
  // other characters can't simply be added to the list.
  const literally = longestFirst.slice(0, 30).map(term => term.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'));
  // `matchAll` throws without the `g` flag. Matches come in order and don't overlap.
  const matches = caption.matchAll(new RegExp(literally.join('|'), 'giu'));
  return Array.from(matches, ({ index, 0: { length } }) => [index, index + length]);
}

/**
 * The runs of a line follow each other without gaps and together give its text.
 */
interface CaptionRun {
  text: string;
  /** Where the run begins in its line. */
  start: number;
  isEmphasised: boolean;
}

/** The lines in pieces that are emphasised or not. The "…" of a cut line never is. */
function captionLineRuns(lines: readonly string[], view: FrameView): CaptionRun[][] {
  const { caption = '' } = view;
  const ranges = emphasisRanges(view);
  // Where the search for the next line begins. It moves past each line, so words that occur twice
  // are found at their own place.
  let cursor = 0;
  return lines.map(line => {
    const body = line.replace(/…$/, '');
    const found = caption.indexOf(body, cursor);
    // A line that isn't found literally is taken to begin where the last one ended.
    const offset = found < 0 ? cursor : found;
    cursor = offset + body.length;
    // Moves the ranges into the line and clips them. In "red blue" the range 4 to 8 becomes 0 to 4
    // in the line "blue"; in "red" it becomes 4 to 3 and is filtered out.
    const inLine = ranges
      .map(([start, end]): Span => [Math.max(0, start - offset), Math.min(body.length, end - offset)])
      .filter(([start, end]) => start < end);
    // Ends at the length of the line, not of the body, so the "…" is kept in an unemphasised run.
    // The set prevents empty runs where edges coincide.
    const cuts = [...new Set([0, ...inLine.flat(), line.length])].sort((a, b) => a - b);
    // Since the line is cut at each edge of a range, the start of a run decides for the whole run.
    return cuts.slice(0, -1).map((start, index) => ({
      text: line.slice(start, cuts[index + 1]),
      start,
      isEmphasised: inLine.some(([from, to]) => from <= start && start < to),
    }));
  });
}

type BackgroundStyle = Exclude<CaptionBgStyle, 'outline'>;

/**
 * Fill and text colour belong together; a project's own ground colour replaces the fill alone.
 */
const backgrounds: Record<BackgroundStyle, { fill: string; text: string }> = {
  pill: { fill: 'rgba(10, 14, 22, 0.82)', text: '#ffffff' },
  'highlight-bar': { fill: '#254bf4', text: '#ffffff' },
  'card-light': { fill: '#fffdf8', text: '#172033' },
};

/**
 * A line with its place worked out. `left` is its true left edge, whatever the alignment on the
 * surface.
 */
interface CaptionLine {
  text: string;
  runs: CaptionRun[];
  left: number;
  top: number;
  width: number;
}

/**
 * Draws in the font, alignment, baseline and fill colour that are set on the surface. `insideBox`: the lines stand on a
 * ground of their own and get none from the text style.
 */
export function drawCaptionLines(
  surface: Surface,
  lines: readonly string[],
  x: number,
  y: number,
  lineHeight: number,
  view: FrameView,
  { insideBox = false } = {},
): void {
  const { captionColor, captionBgStyle, captionBgColor } = textSettings(view.textStyle);
  const style = insideBox ? undefined : captionBgStyle;
  // Reads 40 from "700 40px Pretendard". Without a size in pixels, a line height of 52 gives
  // 39.52.
  const size = Number.parseFloat(/[\d.]+(?=px)/.exec(surface.font)?.[0] ?? '') || 0.76 * lineHeight;
  // Alignments missing from the table, such as `left` and `start`, have nothing before the anchor.
  const share = widthBefore[surface.textAlign] ?? 0;
  const rows = captionLineRuns(lines, view).map((runs, index): CaptionLine => {
    const text = lines[index] ?? '';
    const { width } = surface.measureText(text);
    return { text, runs, width, left: x - share * width, top: y + index * lineHeight };
  });
  const written = rows.filter(({ text }) => text.trim());
  // Without a written line, the card's smallest left and greatest width would be infinite.
  if (!written.length) return;

  inOwnState(surface, () => {
    // Has to be read before the ground sets its own fill.
    let textColor = surface.fillStyle;
    if (style && style !== 'outline') {
      surface.fillStyle = captionBgColor ?? backgrounds[style].fill;
      if (style === 'card-light') drawCard(surface, written, y, lines.length * lineHeight, size);
      else drawBars(surface, written, style, lineHeight, size);
      textColor = backgrounds[style].text;
    }
    // The outline is dark, and so are the texts of light templates. A vivid colour stays legible in it.
    if (style === 'outline' && !isLight(String(textColor), 127)) textColor = '#ffffff';
    // Comes last so that a chosen colour wins over the ground's and the outline's.
    textColor = captionColor ?? textColor;

    // The left edges already include the alignment, and runs are placed from there.
    surface.textAlign = 'left';
    surface.lineJoin = 'round';
    surface.miterLimit = 2;
    surface.lineWidth = Math.max(4, 0.18 * size);
    surface.strokeStyle = '#090b10';
    // The stroke goes first; drawn later it would cover the inner edges of the letters.
    const write = (text: string, left: number, top: number) => {
      if (style === 'outline') surface.strokeText(text, left, top);
      surface.fillText(text, left, top);
    };
    for (const { text, runs, left, top } of written) {
      surface.fillStyle = textColor;
      write(text, left, top);
      surface.fillStyle = emphasisColor(view);
      for (const run of runs.filter(({ isEmphasised }) => isEmphasised)) {
        // The width of the text before the run gives its place on the line painted just before.
        write(run.text, left + surface.measureText(text.slice(0, run.start)).width, top);
      }
    }
  });
}

/** How much of a line stands left of its anchor. */
const widthBefore: Partial<Record<CanvasTextAlign, number>> = { center: 0.5, right: 1, end: 1 };

/**
 * The lines share one anchor and alignment, so the widest also reaches furthest left; its edges
 * hold the others. The height includes blank lines.
 */
function drawCard(surface: Surface, lines: CaptionLine[], top: number, height: number, size: number): void {
  const left = Math.min(...lines.map(line => line.left));
  const width = Math.max(...lines.map(line => line.width));
  const side = Math.max(14, 0.42 * size);
  const edge = Math.max(9, 0.24 * size);
  const radius = Math.max(10, 0.32 * size);
  // At size 40 the card reaches 16.8 beyond the text on both sides, 9.12 above and 6.24 below.
  rectanglePath(surface, left - side, top - 0.95 * edge, width + 2 * side, height + 1.6 * edge, radius);
  surface.fill();
}

function drawBars(
  surface: Surface,
  lines: CaptionLine[],
  style: 'pill' | 'highlight-bar',
  lineHeight: number,
  size: number,
): void {
  const side = Math.max(12, 0.35 * size);
  // Stays under the line height so that bars of neighbouring lines don't touch: size 40 asks for
  // 56, but a line height of 52 allows 49.92.
  const height = Math.min(0.96 * lineHeight, 1.28 * size + Math.max(4, 0.12 * size));
  const radius = style === 'pill' ? Math.max(8, 0.26 * size) : Math.max(4, 0.12 * size);
  for (const { left, top, width } of lines) {
    rectanglePath(surface, left - side, top - 0.13 * size, width + 2 * side, height, radius);
    surface.fill();
  }
}

/** The markup of the lines with their emphasised words, joined by line feeds. */
export function captionLinesMarkup(lines: readonly string[], view: FrameView): Markup {
  const color = emphasisColor(view);
  const run = ({ text, isEmphasised }: CaptionRun) =>
    isEmphasised ? html`<span class="caption-emphasis-word" style="color: ${color}">${text}</span>` : text;
  // The line feed goes before a line and not after it, so the first has none and the text doesn't
  // end in one.
  return html`${captionLineRuns(lines, view).map((runs, index) => [index > 0 && '\n', runs.map(run)])}`;
}

/** The editor's settings for emphasised words. */
export function emphasisControls(project: Partial<Project>): Markup {
  // `emphasisRanges` compares with these values; one it doesn't know emphasises nothing, as `off`
  // does.
  const modes: readonly Choice[] = [
    { value: 'off', name: '강조 안 함' },
    { value: 'spoken', name: '말하는 단어에 색 입히기' },
    { value: 'keywords', name: '지정한 단어에 색 입히기' },
  ];
  // In lower case, a listed colour typed in capitals is found in the list and not added again.
  const color = emphasisColor(project).toLowerCase();
  const colors = withCurrentColor(emphasisChoices, color, `채널 색상 · ${color.toUpperCase()}`);
  return html`<section class="caption-emphasis-controls">
    <label class="sheet-label" for="edit-caption-emphasis">자막 단어 강조</label>
    <select class="sheet-input" id="edit-caption-emphasis">${choiceOptions(modes, project.captionEmphasis ?? 'off')}</select>
    <label class="sheet-label" for="edit-caption-color">강조 색상</label>
    <select class="sheet-input" id="edit-caption-color">${choiceOptions(colors, color)}</select>
    <label class="sheet-label" for="edit-caption-keywords">강조할 단어 · 쉼표로 구분</label>
    <input class="sheet-input" id="edit-caption-keywords" maxlength="300" value="${project.captionKeywords}"
      placeholder="핵심, 크루드래곤, 중요한 방법">
    <p class="caption-help">말하는 단어 강조는 음성 시간 자막에 적용됩니다. 기존 문장 자막은 단어 시간을 추정하며, ‘말소리로 자막 만들기’로 단어 시간표를 새로 만들 수 있어요.</p>
  </section>`;
}
