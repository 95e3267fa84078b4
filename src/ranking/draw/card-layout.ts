/*
 * Paints a ranking scene in its card layout, from the background up, so later boxes and texts lie
 * on earlier ones. A single scene view, taken at the decoder's current time, supplies the theme
 * and texts to the helpers for titles, rank and tabs. The picture takes its own settings from the
 * row, and two lines of help stand in its box while there is no picture.
 */
import type { Surface } from '../../render/picture/surface';
import { twoDigits } from '../../shared/durations';
import { type RankingProject, type RankingRow, rankingRows } from '../model/project-data';
import { type Box, fillBox, frameSurface, WHOLE_FRAME } from './frame';
import { drawPictureIn, drawProgressBar, hasPicture } from './scene-picture';
import { type SceneView, scenePictureSettings, sceneView } from './scene-view';
import { drawOverlayLines, text } from './texts';

const PICTURE: Box = [32, 252, 656, 560];

/** Titles on top, the picture in a box, then the rank with its texts, and a tab for every rank. */
export function drawRankingCardFrame(
  canvas: HTMLCanvasElement,
  project: RankingProject,
  row: RankingRow,
  decoder: HTMLVideoElement | undefined,
  progress = 0,
): void {
  const surface = frameSurface(canvas);
  const view = sceneView(project, row, decoder?.currentTime);
  const { theme } = view;
  fillBox(surface, WHOLE_FRAME, theme.background);
  drawTitles(surface, view);
  fillBox(surface, PICTURE, theme.surface, 20);
  if (hasPicture(decoder)) {
    // A fit that the settings name wins. Only a missing one becomes `contain`, which shows the
    // picture whole.
    const settings = scenePictureSettings(project, row);
    drawPictureIn(surface, decoder, PICTURE, 20, { ...settings, fit: settings.fit ?? 'contain' });
  } else {
    text(surface, '장면을 연결하면', 125, 450, 500, 34, theme.ink);
    text(surface, '여기에 바로 보여요', 125, 500, 500, 29, theme.accent, 500);
  }
  drawRank(surface, view);
  drawTabs(surface, view);
  drawProgressBar(surface, [44, 1140, 632, 5], theme, progress);
}

function drawTitles(surface: Surface, { project, theme, title, subtitle, heading }: SceneView): void {
  const top = `TOP ${project.count}`;
  fillBox(surface, [44, 48, 44, 5], theme.accent);
  text(surface, top, 104, 37, 560, 22, theme.accent, 700);
  if (heading !== undefined) {
    // Two lines of 44 from 94 end at 182, just above the subtitle at 188.
    const box = { x: 44, y: 94, width: 632, maxLines: 2, lineHeight: 44 };
    drawOverlayLines(surface, heading, { ...box, size: 36, color: theme.ink });
    text(surface, subtitle, 44, 188, 632, 24, theme.accent);
  } else if (title && subtitle) {
    text(surface, title, 44, 100, 632, 43, theme.ink);
    text(surface, subtitle, 44, 156, 632, 46, theme.accent);
  } else text(surface, subtitle || title || top, 44, 120, 632, 46, theme.accent);
}

function drawRank(surface: Surface, { row, theme, title, label, note, heading }: SceneView): void {
  fillBox(surface, [44, 842, 100, 100], theme.accent, 22);
  // A rank of 0 is shown as 01.
  text(surface, twoDigits(row.rank || 1), 60, 860, 70, 57, theme.background);
  if (heading !== undefined) {
    // With a heading the title already stands on top, so the note gets the room: four lines of 36
    // from 856 end at 1000, above the tabs at 1026.
    const box = { x: 170, y: 856, width: 500, maxLines: 4, lineHeight: 36 };
    drawOverlayLines(surface, note, { ...box, size: 30, color: theme.ink });
  } else if (title || note) {
    text(surface, label, 170, 856, 500, 36, theme.ink);
    text(surface, note, 170, 911, 500, 25, theme.accent, 500);
  }
}

function drawTabs(surface: Surface, { project, row, theme }: SceneView): void {
  const rows = rankingRows(project);
  const gap = 8;
  // The tabs share 632 pixels less their gaps. Ten get (632 - 72) / 10 = 56 each; five would get
  // 120 and stop at 110.
  const width = Math.min(110, (632 - gap * (rows.length - 1)) / rows.length);
  for (const [index, { id, rank }] of rows.entries()) {
    const x = 44 + index * (width + gap);
    const isPlaying = id === row.id;
    fillBox(surface, [x, 1026, width, 58], isPlaying ? theme.accent : theme.surface, 12);
    text(surface, String(rank), x + 13, 1040, width - 20, 24, isPlaying ? theme.background : theme.ink);
  }
}
