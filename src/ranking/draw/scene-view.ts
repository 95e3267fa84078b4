import { type CaptionVisual, captionAtTime, captionVisualAtTime } from '../../language/captions';
import { displayTextProject } from '../../language/display-projection';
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
import { ownScene, rankingSceneCuts, rowPicture, shownRow } from '../model/scene-edit-data';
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
  /** The second of the source. */
  time: number;
  theme: RankingTheme;
  title: string;
  subtitle: string;
  label: string;
  /** The lower line. */
  note: string;
  /** The lower line is what is said: it is empty in every pause. */
  isSpoken: boolean;
  /** The scene's own heading, which takes the top of the frame in a ranking with AI copy; absent in others. */
  heading?: string;
  /** The scene as its editor shows it; absent in a scene that has no edit. */
  edited?: CaptionVisual;
}

/** A scene edit at a second of its source, with its texts cleaned. */
export function editedVisual(project: RankingProject, row: RankingRow, edit: SceneEdit, time: number): CaptionVisual {
  // Translated before anything changes: a translation fits only the texts and the range that it was made from.
  const shown = displayTextProject(edit);
  const scene = {
    ...shown,
    headline: cleanTitle(shown.headline),
    caption: cleanNote(shown.caption, shown.headline),
    start: row.start,
    end: row.end,
    ...(shown.cuts?.length && { cuts: rankingSceneCuts(row) }),
    blurBoxes: resolveSceneBlurBoxes(project, row),
  };
  return captionVisualAtTime(scene, time);
}

const hasTimedLines = ({ autoSubtitles, subtitleCues }: SceneEdit) => Boolean(autoSubtitles && subtitleCues?.length);

function editedCaption(edit: SceneEdit, time: number): SceneCaption {
  const line = captionAtTime(edit, time);
  return hasTimedLines(edit) ? { speech: line } : { description: line };
}

function isSpoken({ rankingCaptionMode }: RankingProject, { spokenCues = [] }: RankingRow, edit?: SceneEdit): boolean {
  if (edit) return hasTimedLines(edit) && !edit.hideSubtitles;
  return rankingCaptionMode === 'speech' && spokenCues.length > 0;
}

/** `time` is in seconds of the source. */
export function sceneView(stored: RankingProject, storedRow: RankingRow, time = storedRow.start): SceneView {
  const { project, row } = shownRow(stored, storedRow);
  const title = cleanTitle(project.title);
  const subtitle = cleanTitle(project.subtitle);
  // A scene edit brings its own captions: the row's are then neither recognised nor translated.
  const edit = ownScene(row);
  const edited = edit && editedVisual(stored, storedRow, edit, time);
  const { description, speech } = edit ? editedCaption(edit, time) : rankingSceneCaption(project, row, time);
  return {
    project,
    row,
    time,
    theme: rankingTheme(project.theme),
    title,
    subtitle,
    label: cleanTitle(row.label),
    // What is said is no comment: it may well name what the scene is called.
    note: speech ?? cleanNote(description, row.label),
    isSpoken: isSpoken(project, row, edit),
    heading: project.sceneCopy?.version === 1 ? cleanTitle(row.label || title || subtitle) : undefined,
    edited,
  };
}
