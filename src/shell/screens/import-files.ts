import { cleanFileName } from '../../bridge/file-names';
import { MAX_SOURCE_BYTES } from '../../bridge/media-limits';
import type { SharedVideo } from '../../bridge/native-platform';
import { saveOutput } from '../../bridge/output';
import { linksIn, parseYoutube } from '../../bridge/video-links';
import type { Project } from '../../model/project';
import { chooseFiles } from '../../shared/choose-files';
import { messageOf, withoutExtension } from '../../shared/text';
import { closeSheet } from '../frame/sheet';
import { toast } from '../frame/toast';
import { launchEditor } from './editor-launch';
import { newProject, saveProjectWithVideo } from './projects';

const MAX_TITLE = 80;
const titleOf = (fileName: string) => withoutExtension(fileName).slice(0, MAX_TITLE);

const isVideo = (file: File, names: RegExp) =>
  file.size > 0 && (file.type.startsWith('video/') || names.test(file.name));

/** Lets the creator pick one video, which becomes a new project with the given template and opens in the editor. */
export async function pickFile(style?: string): Promise<void> {
  const [file] = await chooseFiles('video/mp4,video/quicktime,video/webm,.mov,.mp4,.webm');
  if (!file) return;
  if (file.size > MAX_SOURCE_BYTES) return toast('2GB 이하의 영상을 선택해주세요.');
  if (!isVideo(file, /\.(mp4|mov|webm)$/i)) return toast('MP4, MOV 또는 WebM 영상 파일을 선택해주세요.');
  closeSheet();
  toast('영상을 내 기기에 준비하고 있어요…');
  let project: Project;
  try {
    project = await saveProjectWithVideo(
      { ...newProject('file', style), title: titleOf(file.name), caption: '' },
      file,
    );
  } catch (error) {
    return toast(messageOf(error, '파일을 저장할 수 없어요. 브라우저 저장 공간을 확인해주세요.'));
  }
  await launchEditor(project);
}

const manyNames = /\.(mp4|mov|webm|mkv|m4v)$/i;

/** Takes several videos from the device into the finished videos, and each as a project too. */
export async function importFolderVideosToSaved(): Promise<void> {
  const files = await chooseFiles('video/*,.mp4,.mov,.webm,.mkv,.m4v', true);
  if (!files.length) return;
  toast(`폴더 영상 ${files.length}개를 저장영상 목록에 불러오는 중…`);
  let imported = 0;
  let refusal = '';
  for (const file of files) {
    try {
      await importFinishedVideo(file);
      imported += 1;
    } catch (error) {
      refusal = messageOf(error, '폴더 영상을 저장하지 못했어요.');
    }
  }
  if (!imported) return toast(refusal);
  const videos = imported > 1 ? `내 폴더 영상 ${imported}개를` : '내 폴더 영상을';
  toast(`${videos} 저장영상 목록에 불러왔어요.`);
}

async function importFinishedVideo(file: File): Promise<void> {
  if (!file.size || file.size > MAX_SOURCE_BYTES) throw new Error('2GB 이하의 동영상 파일을 선택해주세요.');
  if (!isVideo(file, manyNames)) throw new Error('MP4, MOV, WebM 등 동영상 파일을 선택해주세요.');
  const name = finishedName(file.name);
  const { persisted, message } = await saveOutput(typed(file), name, { details: true, titleOnly: true });
  if (!persisted) throw new Error(message);
  // The video is among the finished ones by now; a project of its own is an extra.
  await saveProjectWithVideo({ ...newProject('file', 'layout-dark'), title: titleOf(name) }, file).catch(
    () => undefined,
  );
}

/** Some systems don't know the type of a video; without one it would not count among the finished videos. */
function typed(file: File): Blob {
  if (file.type.startsWith('video/')) return file;
  return file.slice(0, file.size, /\.webm$/i.test(file.name) ? 'video/webm' : 'video/mp4');
}

/** A name that every file system takes, with the extension of a video. */
function finishedName(name: string): string {
  const clean = cleanFileName(name).trim() || `folder-video-${Date.now()}.mp4`;
  return manyNames.test(clean) ? clean : `${clean}.mp4`;
}

/** Takes in what another app shared: a video becomes a project and opens in the editor. */
export async function receiveShared(text: string, _subject: string, video?: SharedVideo): Promise<void> {
  if (!video) return explainSharedText(text);
  toast('공유된 영상을 불러오는 중…');
  try {
    const project = await importSharedVideo(video);
    const isOpen = await launchEditor(project, { initialTab: 'trim', recommendMode: true });
    if (isOpen) toast(`‘${project.title}’ 영상을 바로 열었어요.`);
  } catch (error) {
    toast(messageOf(error, '공유된 영상 파일을 열지 못했어요.'));
  }
}

async function importSharedVideo({ videoUrl, videoName }: SharedVideo): Promise<Project> {
  const reply = await fetch(videoUrl);
  if (!reply.ok) throw new Error('공유된 영상 파일을 읽지 못했어요.');
  const title = titleOf(videoName) || '공유 영상';
  return saveProjectWithVideo({ ...newProject('file', 'layout-dark'), title, headline: title }, await reply.blob());
}

function explainSharedText(text: string): void {
  const isVideoLink = linksIn(text).some(link => parseYoutube(link));
  toast(isVideoLink ? '링크 대신 영상 파일을 공유해주세요.' : '유튜브 영상 또는 채널 주소를 공유해주세요.');
}
