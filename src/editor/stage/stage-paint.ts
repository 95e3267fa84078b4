import { displayTextProject } from '../../language/display-projection';
import { captionPreset } from '../../model/templates';
import { shownNote } from '../../render/frame/frame-scene';
import { layoutVariables } from '../../render/frame/layout-design';
import { composeFrame } from '../../render/frame/layout-renderer';
import { drawVideo } from '../../render/picture/canvas-renderer';
import { captionLinesMarkup } from '../../render/text/caption-emphasis';
import { afterPaint } from '../../shared/after-paint';
import { html, type Markup, setMarkup } from '../../shared/html';
import { renderBlurBoxesSoon } from '../blur/blur-overlay';
import type { Editable } from '../core/context';
import { shownProject, stageTime, stageView, videoScale } from '../core/stage-data';
import type { EditorState } from '../core/state';
import { paintLabels } from './stage-labels';

declare module '../core/state' {
  interface EditorCalls extends StagePainters {}
}

interface StagePainters {
  /** Paints the stage and its labels. */
  updateVisual(): void;
  /** Runs `updateVisual` once after the next paint, however often it is asked for: the control that was used answers first. */
  updateVisualSoon(): void;
  updateCaptionPreview(): void;
}

/** The painters of the stage. The frame is drawn by the painter of the finished file, over the playing video. */
export function stagePainters(editor: EditorState): StagePainters {
  let isAwaited = false;
  return {
    updateVisual: () => updateVisual(editor),
    updateVisualSoon() {
      if (isAwaited) return;
      isAwaited = true;
      afterPaint(editor.abort.signal, () => {
        isAwaited = false;
        editor.updateVisual();
      });
    },
    updateCaptionPreview: () => paintTexts(editor),
  };
}

function updateVisual(editor: EditorState): void {
  const shown = displayTextProject(shownProject(editor));
  paintFrame(editor, shown);
  editor.updateCaptionPreview();
  editor.renderBlurBoxes();
  // Another template or tab gives the stage its new size with the next frame.
  renderBlurBoxesSoon(editor);
  paintLabels(editor, shown);
  editor.previewInspector?.refresh();
}

/** The frame while it is the trim tab's strip, which hides the canvas. */
const STRIP = '.trim-adjusting:not(.trim-show-template, .range-previewing) .editor-stage > *';

const RATIO_CLASSES: Record<string, string | undefined> = { '16:9': 'landscape', '1:1': 'square' };

function paintFrame({ frame, video }: EditorState, shown: Editable): void {
  const template = captionPreset(shown.style);
  frame.className = [
    'video-frame',
    `style-${template.id}`,
    RATIO_CLASSES[shown.ratio],
    shown.fit === 'contain' && 'contain',
    template.layout && 'layout-template',
  ]
    .filter(Boolean)
    .join(' ');
  for (const [name, value] of Object.entries(layoutVariables(template))) frame.style.setProperty(name, value);
  if (video) video.style.scale = String(videoScale(shown));
}

/** Paints the texts of this moment. The canvas is their picture; those in the page are for the trim tab's strip. */
function paintTexts(editor: EditorState): void {
  const { frame, find } = editor;
  const time = stageTime(editor);
  const view = stageView(editor, time);
  const caption = view.caption.trim() && view.caption;
  const note = shownNote(view);
  frame.classList.toggle('has-caption', Boolean(caption));
  frame.classList.toggle('has-reinterp', Boolean(note));

  const texts: Record<string, Markup | string | undefined> = {
    '.video-caption': caption && captionLinesMarkup(caption.split('\n'), view),
    '.video-reinterp-chip': note,
  };
  for (const [selector, text] of Object.entries(texts)) {
    const element = find(selector);
    if (element) showMarkup(element, html`${text}`);
  }

  const canvas = find<HTMLCanvasElement>('.editor-text-canvas');
  const surface = canvas?.getContext('2d');
  if (!surface || editor.awaitsReshaping) return;
  const compose = () => editor.abort.signal.aborted || composeFrame(surface, { view, overPlayer: true, time });
  clearTimeout(hiddenPaints.get(surface));
  if (frame.matches(STRIP)) hiddenPaints.set(surface, setTimeout(compose, HIDDEN_PAINT_MS));
  else compose();
}

/**
 * Milliseconds of rest after which a hidden canvas is painted all the same. The first frame in its fonts is slow, and
 * the tap that brings the canvas into sight shouldn't have to wait for that.
 */
const HIDDEN_PAINT_MS = 200;
const hiddenPaints = new WeakMap<CanvasRenderingContext2D, ReturnType<typeof setTimeout>>();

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

/**
 * Takes the picture for the list of projects, which does without it where it can't be drawn. That of an upright source
 * stands upright, as it does in the list: lying, it would show a chin.
 */
export function makePoster({ video, p }: EditorState): void {
  const canvas = document.createElement('canvas');
  const isUpright = video && video.videoHeight > video.videoWidth;
  [canvas.width, canvas.height] = isUpright ? [90, 160] : [160, 90];
  const surface = canvas.getContext('2d');
  if (!surface) return;
  try {
    drawVideo(surface, video, canvas.width, canvas.height, 'cover');
    p.poster = canvas.toDataURL('image/jpeg', 0.65);
  } catch {}
}
