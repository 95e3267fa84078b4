import { composeFrame } from '../../render/frame/layout-renderer';
import { drawVideo } from '../../render/picture/canvas-renderer';
import type { Picture } from '../../render/picture/picture';
import { FRAME_HEIGHT, FRAME_WIDTH } from '../model/cards-data';
import type { RankingProject, RankingRow } from '../model/project-data';
import { FIRST_STYLE, ownScene } from '../model/scene-edit-data';
import { drawRankingCardFrame } from './card-layout';
import { frameSurface } from './frame';
import { editedVisual, resolveSceneBlurBoxes } from './scene-view';
import { drawRankingShortsFrame } from './shorts-layout';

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
  if (!edit || (isVideoCentred && (edit.style || FIRST_STYLE) === FIRST_STYLE)) {
    (isVideoCentred ? drawRankingShortsFrame : drawRankingCardFrame)(canvas, project, row, decoder, progress);
    return;
  }
  const time = decoder?.currentTime ?? row.start;
  composeFrame(frameSurface(canvas), { view: editedVisual(project, row, edit, time), picture, time });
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
