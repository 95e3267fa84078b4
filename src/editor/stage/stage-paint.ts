import type { CaptionVisual } from '../../language/captions';
import { displayTextProject } from '../../language/display-projection';
import { captionPreset } from '../../model/caption-presets';
import { APP_FONT, type CaptionPreset } from '../../model/look';
import { channelText, headingText, shownNote } from '../../render/frame/frame-scene';
import { commentAuthor } from '../../render/frame/frame-texts';
import { graphicCardRows } from '../../render/frame/graphic-layout';
import { layoutDecorationMarkup, layoutDesign, layoutVariables } from '../../render/frame/layout-design';
import { composeFrame } from '../../render/frame/layout-renderer';
import { drawVideo } from '../../render/picture/canvas-renderer';
import { captionLinesMarkup } from '../../render/text/caption-emphasis';
import { wrapText } from '../../render/text/text-layout';
import { html, type Markup, setMarkup } from '../../shared/html';
import type { Editable } from '../core/context';
import { shownProject, stageTime, stageView, videoScale } from '../core/stage-data';
import type { EditorState } from '../core/state';
import { paintLabels } from './stage-labels';

type StagePainters = Pick<EditorState, 'updateVisual' | 'updateVisualSoon' | 'updateCaptionPreview' | 'makePoster'>;

/** The painters of the stage. The frame is drawn by the painter of the finished file, over the playing video. */
export function stagePainters(editor: EditorState): StagePainters {
  let isAwaited = false;
  return {
    updateVisual: () => updateVisual(editor),
    updateVisualSoon() {
      if (isAwaited) return;
      isAwaited = true;
      requestAnimationFrame(() => {
        isAwaited = false;
        if (!editor.abort.signal.aborted) editor.updateVisual();
      });
    },
    updateCaptionPreview: () => paintTexts(editor),
    makePoster: () => makePoster(editor),
  };
}

function updateVisual(editor: EditorState): void {
  const shown = displayTextProject(shownProject(editor));
  paintFrame(editor, shown);
  editor.updateCaptionPreview();
  editor.renderBlurBoxes();
  // Another template or tab gives the stage its new size with the next frame.
  requestAnimationFrame(() => {
    if (!editor.abort.signal.aborted) editor.renderBlurBoxes();
  });
  paintLabels(editor, shown);
  editor.previewInspector?.refresh();
}

const RATIO_CLASSES: Record<string, string | undefined> = { '16:9': 'landscape', '1:1': 'square' };

function paintFrame({ frame, video, find }: EditorState, shown: Editable): void {
  const template = captionPreset(shown.style);
  const { layout } = template;
  const design = layoutDesign(template);
  frame.className = [
    'video-frame',
    `style-${template.id}`,
    RATIO_CLASSES[shown.ratio],
    shown.fit === 'contain' && 'contain',
    layout && 'layout-template canvas-layout-preview',
    layout?.kind === 'graphic' && 'graphic-layout',
    layout?.kind === 'comment' && 'layout-comment',
  ]
    .filter(Boolean)
    .join(' ');
  Object.assign(frame.dataset, {
    graphicStyle: template.id,
    layoutVariant: design.variant,
    headingMark: design.headingMark,
    headingAlign: design.headingAlign,
  });
  for (const [name, value] of Object.entries(layoutVariables(template))) frame.style.setProperty(name, value);
  if (video) video.style.scale = String(videoScale(shown));
  const decoration = find('.layout-decoration');
  if (decoration) setMarkup(decoration, layout ? layoutDecorationMarkup(template) : html``);
}

/** The width of the canvas on which the stage's texts are drawn, in pixels. */
const FRAME_WIDTH = 720;

/**
 * Paints the texts of this moment. The canvas is their picture; the same texts in the page are for screen readers and
 * for the trim tab's strip.
 */
function paintTexts(editor: EditorState): void {
  const { frame, find } = editor;
  const time = stageTime(editor);
  const view = stageView(editor, time);
  const template = captionPreset(view.style);
  const caption = view.caption.trim() && view.caption;
  const note = shownNote(view);
  frame.classList.toggle('has-caption', Boolean(caption));
  frame.classList.toggle('has-reinterp', Boolean(note));

  const texts: Record<string, Markup | string | undefined> = {
    '.template-headline': headingMarkup(editor.headingContext, view, template),
    '.template-channel': channelText(view, false),
    '.template-comment-author': commentAuthor(view) || channelText(view, false),
    '.caption-kicker': caption && template.kicker,
    '.caption-detail': caption && template.detail,
    '.video-caption': caption && captionLinesMarkup(captionRows(editor.headingContext, view, template), view),
    '.video-reinterp-chip': note,
  };
  for (const [selector, text] of Object.entries(texts)) {
    const element = find(selector);
    if (element) showMarkup(element, html`${text}`);
  }

  const canvas = find<HTMLCanvasElement>('.editor-text-canvas');
  const surface = canvas?.getContext('2d');
  if (surface) composeFrame(surface, { view, overPlayer: true, time });
}

const written = new WeakMap<Element, string>();

/**
 * Writes markup only when it has changed, because the texts are painted with every frame. An empty element is hidden.
 */
function showMarkup(element: HTMLElement, markup: Markup): void {
  const text = markup.toString();
  if (written.get(element) === text) return;
  written.set(element, text);
  setMarkup(element, markup);
  element.hidden = !text;
}

function headingMarkup(surface: CanvasRenderingContext2D, view: CaptionVisual, template: CaptionPreset): Markup {
  surface.font = `800 ${FRAME_WIDTH * layoutDesign(template).headingSize}px ${APP_FONT}`;
  const rows = wrapText(surface, headingText(view, template), 0.85 * FRAME_WIDTH, 3);
  const last = rows.length - 1;
  return html`${rows.map((row, index) => html`<span class="layout-heading-line${index === last && ' is-last'}">${row}</span>`)}`;
}

function captionRows(
  surface: CanvasRenderingContext2D,
  view: CaptionVisual,
  template: CaptionPreset,
): readonly string[] {
  const { caption } = view;
  const kind = template.layout?.kind;
  if (!kind) return caption.split('\n');
  if (kind === 'graphic') return graphicCardRows(surface, template, caption, FRAME_WIDTH, view);
  surface.font = `700 ${0.048 * FRAME_WIDTH}px ${APP_FONT}`;
  const [width, most] = kind === 'comment' ? [0.8, 4] : [0.85, 5];
  return wrapText(surface, caption, width * FRAME_WIDTH, most);
}

/** Takes the picture for the list of projects, which does without it where it can't be drawn. */
function makePoster({ video, p }: EditorState): void {
  const canvas = document.createElement('canvas');
  canvas.width = 160;
  canvas.height = 90;
  const surface = canvas.getContext('2d');
  if (!surface) return;
  try {
    drawVideo(surface, video, canvas.width, canvas.height, 'cover');
    p.poster = canvas.toDataURL('image/jpeg', 0.65);
  } catch {}
}
