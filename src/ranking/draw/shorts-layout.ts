/*
 * Paints one frame of the layout from back to front: background, picture, title panel, rank panel
 * with its note, then the progress bar. One `SceneView` is built per frame and passed to each
 * painter, so texts, mask and time agree. The order matters because each step covers what was
 * painted before. Without a decoded picture, the panels stand on the plain theme background.
 */
import { frozenFrame } from '../../render/picture/canvas-renderer';
import type { Surface } from '../../render/picture/surface';
import { clamp } from '../../timeline/times';
import type { RankingProject, RankingRow } from '../model/project-data';
import { fillBox, frameSurface, WHOLE_FRAME } from './frame';
import { drawAdditions, styledNote, titleLook } from './own-texts';
import { drawBackdrop, drawPanel, drawPictureIn, drawProgressBar, hasPicture, textMaskOf } from './scene-picture';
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
  // Without a decoder the time is undefined, and `sceneView` then falls back to the start of the
  // row.
  const view = sceneView(project, row, decoder?.currentTime);
  fillBox(surface, WHOLE_FRAME, view.theme.background);
  if (hasPicture(decoder)) drawPicture(surface, decoder, view);
  drawTitles(surface, view);
  drawRank(surface, view);
  drawProgressBar(surface, [24, 1245, 672, 5], view.theme, progress);
}

/**
 * With mask 'none' the picture fills the frame. Otherwise only a band of its rows is shown in a
 * box between the panels, which cuts away texts at the upper and lower edges.
 */
function drawPicture(surface: Surface, decoder: HTMLVideoElement, view: SceneView): void {
  const { project, row } = view;
  const settings = scenePictureSettings(project, row);
  const mask = textMaskOf(view);
  if (mask === 'none') {
    drawPictureIn(surface, decoder, WHOLE_FRAME, 0, { ...settings, fit: settings.fit ?? 'cover' });
    return;
  }
  const picture = mask === 'crop' ? decoder : frozenFrame(decoder);
  // The backdrop and the band are painted from the same `picture`. With 'crop' there is no
  // backdrop, so the theme background shows around the box.
  if (mask !== 'crop') drawBackdrop(surface, picture);
  const top = clamp(row.cropTop ?? project.cropTop ?? 0.14, 0, 0.35);
  // Each cut is at most 0.35, so at least 0.3 of the height remains. With the defaults, a picture
  // 1920 pixels high gives a band from row 269 that is 1306 rows high.
  const bottom = clamp(row.cropBottom ?? project.cropBottom ?? 0.18, 0, 0.35);
  const band = {
    top: Math.round(picture.videoHeight * top),
    height: Math.max(1, Math.round(picture.videoHeight * (1 - top - bottom))),
  };
  drawPictureIn(surface, picture, [20, 204, 680, 876], 20, { ...settings, fit: 'cover' }, band);
}

function drawTitles(surface: Surface, view: SceneView): void {
  const { project, theme, title, subtitle, heading } = view;
  if (heading !== undefined) {
    const { scale, family, color } = titleLook(view);
    const lineHeight = 39 * scale;
    // Two title lines push the subtitle and the panel's lower edge down by what they gain. At
    // scale 1.5 a line is 58.5 high, so `more` is 39; a scale below 1 leaves the panel at its
    // usual height.
    const more = Math.max(0, 2 * (lineHeight - 39));
    drawPanel(surface, view, [20, 32, 680, (subtitle ? 152 : 108) + more]);
    const box = { x: 36, y: 51, width: 648, maxLines: 2, lineHeight };
    drawOverlayLines(surface, heading, { ...box, size: 32 * scale, scale, color, family });
    text(surface, subtitle, 36, 143 + more, 648, 22, theme.accent, 700);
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
  const { theme, label, note, heading, row, isSpoken } = view;
  // What is said comes and goes. The panel stays as it is meanwhile.
  const hasNote = isSpoken || note !== '';
  // Where the model had nothing to go by, the title is all there is, and stands in the heading.
  const isTold = heading === undefined || row.originalLabel !== undefined;
  const isAlone = heading !== undefined || !hasNote;
  const title = titleLook(view);
  // Without a heading the note stands below the label and moves down as that grows: at scale 1.5
  // it starts at 78.5. With a heading it takes the label's place.
  const noteTop = heading === undefined ? 64 + Math.max(0, 29 * (title.scale - 1)) : 13;
  const own = styledNote(surface, view, 548);
  // Texts that the creator has made larger lift the panel: the progress bar is below it.
  const lift = hasNote ? Math.max(0, noteTop + (own ? own.height : 33) - 114) : 0;
  // The lower edge of a panel with a note stays at 1226. A spoken note at 1.5 times the usual
  // size, without heading or background, is 89.7 high: 64 + 89.7 - 114 lifts the top by 39.7.
  const top = 1100 - lift;
  drawPanel(surface, view, [20, top, hasNote || isTold ? 680 : 104, (hasNote ? 126 : 96) + lift]);
  fillBox(surface, [36, top + 18, 72, 72], theme.accent, 14);
  text(surface, unitsOf(view.project).rank(row.rank || 1), 43, top + 36, 58, 30, theme.background, 900);
  // Under a heading, the label appears only while there is no note, since both would start in the
  // same place.
  if (isTold && !(note && heading !== undefined)) {
    text(surface, label, 126, top + (isAlone ? 36 : 19), 548, 29 * title.scale, title.color, 800, title.family);
  }
  if (own) own.draw(126, top + noteTop);
  else if (heading === undefined) text(surface, note, 126, top + noteTop, 548, 23, theme.accent, 600);
  else if (note) {
    const box = { x: 126, y: top + noteTop, width: 548, maxLines: 3, lineHeight: 33 };
    drawOverlayLines(surface, note, { ...box, size: 27, color: theme.ink });
  }
  // Passing the lifted `top` keeps the commentary and level labels above the panel, however tall
  // it has become.
  drawAdditions(surface, view, top - 12);
}
