import { captionVisualAtTime } from '../../language/captions';
import { displayTextProject } from '../../language/display-projection';
import { composeFrame } from '../../render/frame/layout-renderer';
import { drawVideo } from '../../render/picture/canvas-renderer';
import type { Picture } from '../../render/picture/picture';
import { FRAME_HEIGHT, FRAME_WIDTH } from '../model/cards-data';
import type { RankingProject, RankingRow } from '../model/project-data';
import { ownScene } from '../model/scene-edit-data';
import { drawRankingCardFrame } from './card-layout';
import { frameSurface } from './frame';
import { resolveSceneBlurBoxes } from './scene-view';
import { drawRankingShortsFrame } from './shorts-layout';
import { cleanNote, cleanTitle } from './texts';

/** "design" is the frame as it is saved, "video" the enlarged picture alone. A function is asked at every frame. */
export type ViewMode = 'design' | 'video' | (() => 'design' | 'video');

/** One frame of a scene. `progress` is the part of the whole video that has played. */
export function drawScene(
  canvas: HTMLCanvasElement,
  project: RankingProject,
  row: RankingRow,
  decoder: HTMLVideoElement | undefined,
  progress: number,
  viewMode: ViewMode,
  picture: Picture | undefined = decoder,
): void {
  const mode = typeof viewMode === 'function' ? viewMode() : viewMode;
  if (mode === 'video') drawRankingVideoFrame(canvas, project, row, decoder);
  else drawRankingFrame(canvas, project, row, decoder, progress, picture);
}

/** The frame as it is saved: in the template of the row's scene edit, or in the ranking's layout. Only a template draws `picture`. */
export function drawRankingFrame(
  canvas: HTMLCanvasElement,
  project: RankingProject,
  row: RankingRow,
  decoder: HTMLVideoElement | undefined,
  progress = 0,
  picture: Picture | undefined = decoder,
): void {
  const edit = ownScene(row);
  const isVideoCentred = project.sceneLayout === 'shorts';
  if (!edit || (isVideoCentred && (edit.style || 'layout-pop') === 'layout-pop')) {
    (isVideoCentred ? drawRankingShortsFrame : drawRankingCardFrame)(canvas, project, row, decoder, progress);
    return;
  }
  // Translated before anything changes: a translation fits only the texts and the range that it was made from.
  const shown = displayTextProject(edit);
  const scene = {
    ...shown,
    headline: cleanTitle(shown.headline),
    caption: cleanNote(shown.caption, shown.headline),
    start: row.start,
    end: row.end,
    blurBoxes: resolveSceneBlurBoxes(project, row),
  };
  composeFrame(frameSurface(canvas), { view: captionVisualAtTime(scene, decoder?.currentTime ?? row.start), picture });
}

/** The picture over the whole frame, with its blur boxes and nothing else. */
function drawRankingVideoFrame(
  canvas: HTMLCanvasElement,
  project: RankingProject,
  row: RankingRow,
  decoder: HTMLVideoElement | undefined,
): void {
  drawVideo(frameSurface(canvas), decoder, FRAME_WIDTH, FRAME_HEIGHT, 'cover', resolveSceneBlurBoxes(project, row));
}
