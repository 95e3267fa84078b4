import { MAX_SOURCE_BYTES } from '../../bridge/media-limits';
import type { Project } from '../../model/project';
import { chooseFiles } from '../../shared/choose-files';
import { cutText, messageOf, withoutExtension } from '../../shared/text';
import { closeSheet } from '../frame/sheet';
import { toast } from '../frame/toast';
import { newProject } from '../projects/new-project';
import { saveProjectWithVideo } from '../projects/projects';
import { launchEditor } from './editor-launch';

const MAX_TITLE = 80;
/** The title of a project that is made from a file. */
export const titleOf = (fileName: string) => cutText(withoutExtension(fileName), MAX_TITLE);

const isVideo = ({ size, type, name }: File) =>
  size > 0 && (type.startsWith('video/') || /\.(mp4|mov|webm)$/i.test(name));

/** Lets the creator pick one video, which becomes a new project with the given template and opens in the editor. */
export async function pickFile(style?: string): Promise<void> {
  const project = await importPickedFile(style);
  if (project) await launchEditor(project);
}

/** Lets the creator pick one video and keeps it as a new project, as `complete` makes it. Says itself what went wrong. */
export async function importPickedFile(
  style?: string,
  complete = (project: Project) => project,
): Promise<Project | undefined> {
  const [file] = await chooseFiles('video/mp4,video/quicktime,video/webm,.mov,.mp4,.webm');
  if (!file) return undefined;
  try {
    if (file.size > MAX_SOURCE_BYTES) throw new Error('2GB 이하의 영상을 선택해주세요.');
    if (!isVideo(file)) throw new Error('MP4, MOV 또는 WebM 영상 파일을 선택해주세요.');
    closeSheet();
    toast('영상을 내 기기에 준비하고 있어요…');
    const project = { ...newProject('file', style), title: titleOf(file.name), caption: '' };
    return await saveProjectWithVideo(complete(project), file);
  } catch (error) {
    toast(messageOf(error, '파일을 저장할 수 없어요. 브라우저 저장 공간을 확인해주세요.'));
    return undefined;
  }
}
