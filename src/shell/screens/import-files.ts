import { MAX_SOURCE_BYTES } from '../../bridge/media-limits';
import type { SharedVideo } from '../../bridge/native-platform';
import { linksIn, parseYoutube } from '../../bridge/video-links';
import type { Project } from '../../model/project';
import type { WorkflowSource } from '../../model/workflow';
import { chooseFiles } from '../../shared/choose-files';
import { tellFailure } from '../../shared/room';
import { cutText, messageOf, withoutExtension } from '../../shared/text';
import { workflowDraft } from '../../workflow/core/draft';
import { cleared, withDraft } from '../../workflow/core/shared-fields';
import { neighbours } from '../frame/neighbours';
import { closeSheet } from '../frame/sheet';
import { toast } from '../frame/toast';
import { newProject } from '../projects/new-project';
import { saveProjectWithVideo } from '../projects/projects';
import { launchEditor } from './editor-launch';

const MAX_TITLE = 80;
const titleOf = (fileName: string) => cutText(withoutExtension(fileName), MAX_TITLE);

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

/** Takes in what another app shared: a video becomes a project and opens in the editor, through step 4. */
export async function receiveShared(text: string, subject: string, video?: SharedVideo): Promise<void> {
  if (!video)
    return tellFailure({ toast, failure: '공유한 항목을 열 수 없어요.' }, () => openSharedLink(text, subject));
  toast('공유된 영상을 불러오는 중…');
  try {
    const { project, blob } = await importSharedVideo(video);
    const isOpen = await (await neighbours.load('workflow')).openSharedVideo(project, blob);
    if (isOpen) toast(`‘${project.title}’ 영상을 바로 열었어요.`);
  } catch (error) {
    toast(messageOf(error, '공유된 영상 파일을 열지 못했어요.'));
  }
}

async function importSharedVideo({ videoUrl, videoName }: SharedVideo): Promise<WorkflowSource> {
  const reply = await fetch(videoUrl);
  if (!reply.ok) throw new Error('공유된 영상 파일을 읽지 못했어요.');
  const title = titleOf(videoName) || '공유 영상';
  const blob = await reply.blob();
  // A share can start the app, and the new project takes the design of the draft's channel.
  if (workflowDraft().creatorChannelId) await neighbours.load('creator').catch(() => undefined);
  const look = { ...workflowDraft(), ...cleared('text', 'effect') };
  const project = withDraft({ ...newProject('file', look.style), title, headline: title, caption: '' }, look);
  return { project: await saveProjectWithVideo(project, blob), blob };
}

/** A video's link gets its memo, and goes before a channel's, which is offered for following. */
async function openSharedLink(text: string, subject: string): Promise<void> {
  const links = linksIn(text);
  const videoId = links.map(parseYoutube).find(Boolean);
  if (videoId) return (await neighbours.load('library')).createYoutube(videoId, subject);
  const { isChannelReference } = await import('../../catalog/channels/channel-data');
  const channel = links.find(isChannelReference);
  if (channel) return (await neighbours.load('discovery')).channelAddSheet(channel);
  toast('유튜브 영상 또는 채널 주소를 공유해주세요.');
}
