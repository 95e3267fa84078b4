import { frozenFrame } from '../../render/picture/canvas-renderer';
import type { Surface } from '../../render/picture/surface';
import { clamp } from '../../timeline/times';
import type { RankingProject, RankingRow } from '../model/project-data';
import { type Box, fillBox, frameSurface, WHOLE_FRAME } from './frame';
import { drawBackdrop, drawPictureIn, drawProgressBar, hasPicture } from './scene-picture';
import { type SceneView, scenePictureSettings, sceneView } from './scene-view';
import { drawOverlayLines, text, unitsOf } from './texts';

/** The video-centred layout: the picture fills the frame, under one panel for the titles and one for the rank. */
export function drawRankingShortsFrame(
  canvas: HTMLCanvasElement,
  project: RankingProject,
  row: RankingRow,
  decoder: HTMLVideoElement | undefined,
  progress = 0,
): void {
  const surface = frameSurface(canvas);
  const view = sceneView(project, row, decoder?.currentTime);
  fillBox(surface, WHOLE_FRAME, view.theme.background);
  if (hasPicture(decoder)) drawPicture(surface, decoder, view);
  drawTitles(surface, view);
  drawRank(surface, view);
  drawProgressBar(surface, [24, 1245, 672, 5], view.theme, progress);
}

const textMaskOf = ({ project, row }: SceneView) => row.textMask ?? project.textMask ?? 'none';

function drawPicture(surface: Surface, decoder: HTMLVideoElement, view: SceneView): void {
  const { project, row } = view;
  const settings = scenePictureSettings(project, row);
  const mask = textMaskOf(view);
  if (mask === 'none') {
    drawPictureIn(surface, decoder, WHOLE_FRAME, 0, { ...settings, fit: settings.fit ?? 'cover' });
    return;
  }
  const picture = mask === 'crop' ? decoder : frozenFrame(decoder);
  if (mask !== 'crop') drawBackdrop(surface, picture);
  const top = clamp(row.cropTop ?? project.cropTop ?? 0.14, 0, 0.35);
  const bottom = clamp(row.cropBottom ?? project.cropBottom ?? 0.18, 0, 0.35);
  const band = {
    top: Math.round(picture.videoHeight * top),
    height: Math.max(1, Math.round(picture.videoHeight * (1 - top - bottom))),
  };
  drawPictureIn(surface, picture, [20, 204, 680, 876], 20, { ...settings, fit: 'cover' }, band);
}

function drawPanel(surface: Surface, view: SceneView, box: Box): void {
  surface.globalAlpha = textMaskOf(view).includes('blur') ? 0.95 : 0.84;
  fillBox(surface, box, view.theme.surface, 16);
  surface.globalAlpha = 1;
}

function drawTitles(surface: Surface, view: SceneView): void {
  const { project, theme, title, subtitle, heading } = view;
  if (heading !== undefined) {
    drawPanel(surface, view, [20, 32, 680, subtitle ? 152 : 108]);
    drawOverlayLines(surface, heading, 36, 51, 648, 32, theme.ink, 2, 39);
    text(surface, subtitle, 36, 143, 648, 22, theme.accent, 700);
  } else if (title && subtitle) {
    drawPanel(surface, view, [20, 32, 680, 128]);
    text(surface, title, 36, 51, 648, 30, theme.ink, 700);
    text(surface, subtitle, 36, 96, 648, 30, theme.accent);
  } else {
    drawPanel(surface, view, [20, 32, 680, 88]);
    text(surface, title || subtitle || `TOP ${project.count}`, 36, 58, 648, 34, theme.ink);
  }
}

function drawRank(surface: Surface, view: SceneView): void {
  const { theme, label, note, heading, row } = view;
  // Where the model had nothing to go by, the title is all there is, and stands in the heading.
  const isBare = !note && heading !== undefined && row.originalLabel === undefined;
  drawPanel(surface, view, [20, 1100, isBare ? 104 : 680, note ? 126 : 96]);
  fillBox(surface, [36, 1118, 72, 72], theme.accent, 14);
  text(surface, unitsOf(view.project).rank(row.rank || 1), 43, 1136, 58, 30, theme.background, 900);
  if (isBare) return;
  if (!note) text(surface, label, 126, 1136, 548, 29, theme.ink);
  else if (heading !== undefined) drawOverlayLines(surface, note, 126, 1113, 548, 27, theme.ink, 3, 33);
  else {
    text(surface, label, 126, 1119, 548, 29, theme.ink);
    text(surface, note, 126, 1164, 548, 23, theme.accent, 600);
  }
}
