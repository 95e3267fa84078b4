import type { BlurBox, PictureArea } from '../../model/blur-box';
import type { Project } from '../../model/project';
import { captionPreset } from '../../model/templates';
import { layoutVideoBox } from '../../render/frame/layout-design';
import { recordingSize } from '../../render/recording/file-recorder';
import { videoScale } from '../core/stage-data';
import type { EditorState } from '../core/state';
import { commonPart, type PicturePart, partInWindow } from './blur-geometry';

// The blur boxes of the open project, and the picture that they lie on.

export interface ListedBlur {
  box: BlurBox;
  id: string;
  /** The name under which the box is listed: "블러 1". */
  name: string;
}

export function listedBlurs({ blurBoxes = [] }: Pick<Project, 'blurBoxes'>): ListedBlur[] {
  return blurBoxes.map((box, index) => ({ box, id: box.id || `blur-${index}`, name: `블러 ${index + 1}` }));
}

export const findBlur = ({ p }: EditorState, id: string | undefined): ListedBlur | undefined =>
  listedBlurs(p).find(blur => blur.id === id);

export function setBlurBoxes(p: Project, boxes: BlurBox[]): void {
  p.blurBoxes = boxes.length ? boxes : undefined;
}

/** The selected box; the last one when none was chosen, or when the chosen one is gone. */
export const selectedBlur = (editor: EditorState): ListedBlur | undefined =>
  findBlur(editor, editor.selectedBlurId) ?? listedBlurs(editor.p).at(-1);

/** What the finished file shows of the source. It depends on the project alone, never on how the stage is laid out. */
export function partInFile({ p, video }: EditorState): PicturePart {
  const picture = { width: video?.videoWidth || 16, height: video?.videoHeight || 9 };
  const frame = recordingSize(p.ratio);
  const template = captionPreset(p.style);
  const { w, h } = layoutVideoBox(template, frame.width, frame.height);
  return partInWindow(picture, template.layout ? { width: w, height: h } : frame, p.fit, videoScale(p));
}

/** Where the whole picture lies on the stage, as fractions of the stage's frame. */
export function pictureOnStage({ frame, video }: EditorState): PictureArea {
  const stage = frame.getBoundingClientRect();
  const picture = video?.getBoundingClientRect();
  if (!picture?.width || !stage.width) return { x: 0, y: 0, w: 1, h: 1 };
  return {
    x: (picture.left - stage.left) / stage.width,
    y: (picture.top - stage.top) / stage.height,
    w: picture.width / stage.width,
    h: picture.height / stage.height,
  };
}

/** What shows both in the file and on the stage, which in the trim tab is a strip. */
export function partInSight(editor: EditorState): PicturePart {
  const { x, y, w, h } = pictureOnStage(editor);
  const onStage = { x: { min: -x / w, max: (1 - x) / w }, y: { min: -y / h, max: (1 - y) / h } };
  return commonPart(partInFile(editor), onStage);
}
