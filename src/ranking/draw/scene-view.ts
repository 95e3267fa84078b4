import { captionAtTime } from '../../language/captions';
import type { BlurBox } from '../../model/blur-box';
import type { DisplayProjection } from '../../model/translation';
import { clamp } from '../../timeline/times';
import {
  type RankingProject,
  type RankingRow,
  type RankingTheme,
  rankingTheme,
  type SceneEdit,
} from '../model/project-data';
import { ownScene, rowPicture, shownRow } from '../model/scene-edit-data';
import { rankingSceneCaption, type SceneCaption } from '../model/speech-data';
import { cleanNote, cleanTitle } from './texts';

// What a scene shows at one moment, whichever layout draws it.

export interface PictureSettings {
  blurBoxes: BlurBox[];
  zoom: number;
  fit?: RankingProject['fit'];
}

/** Each setting is the scene edit's, else the row's, else the ranking's. */
export function scenePictureSettings(project: RankingProject, row: RankingRow): PictureSettings {
  const edit = ownScene(row);
  const own = rowPicture(row);
  return {
    blurBoxes: edit?.blurBoxes ?? own.blurBoxes ?? project.blurBoxes ?? [],
    zoom: clamp(Number(edit?.videoScale ?? own.videoScale ?? project.videoScale) || 1, 0.5, 3),
    fit: edit?.fit ?? own.fit ?? project.fit,
  };
}

export function resolveSceneBlurBoxes(project: RankingProject, row: RankingRow): BlurBox[] {
  return scenePictureSettings(project, row).blurBoxes;
}

/** A scene in the display language, with its texts cleaned. */
export interface SceneView {
  project: RankingProject & DisplayProjection;
  row: RankingRow;
  theme: RankingTheme;
  title: string;
  subtitle: string;
  label: string;
  /** The lower line. */
  note: string;
  /** The scene's own heading, which takes the top of the frame in a ranking with AI copy; absent in others. */
  heading?: string;
}

function editedCaption(edit: SceneEdit, time: number): SceneCaption {
  const line = captionAtTime(edit, time);
  return edit.autoSubtitles && edit.subtitleCues?.length ? { speech: line } : { description: line };
}

/** `time` is in seconds of the source. */
export function sceneView(stored: RankingProject, storedRow: RankingRow, time = storedRow.start): SceneView {
  const { project, row } = shownRow(stored, storedRow);
  const title = cleanTitle(project.title);
  const subtitle = cleanTitle(project.subtitle);
  // A scene edit brings its own captions: the row's are then neither recognised nor translated.
  const edit = ownScene(row);
  const { description, speech } = edit ? editedCaption(edit, time) : rankingSceneCaption(project, row, time);
  return {
    project,
    row,
    theme: rankingTheme(project.theme),
    title,
    subtitle,
    label: cleanTitle(row.label),
    // What is said is no comment: it may well name what the scene is called.
    note: speech ?? cleanNote(description, row.label),
    heading: project.sceneCopy?.version === 1 ? cleanTitle(row.label || title || subtitle) : undefined,
  };
}
