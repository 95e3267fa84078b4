import type { SharedVideo } from '../../bridge/native-platform';
import { linksIn, parseYoutube } from '../../bridge/video-links';
import type { WorkflowSource } from '../../model/workflow';
import { tellingTitle } from '../../shared/device-names';
import { tellFailure } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { nextTemplate } from '../../workflow/core/channel-design';
import { workflowDraft } from '../../workflow/core/draft';
import { cleared, withDraft } from '../../workflow/core/shared-fields';
import { neighbours } from '../frame/neighbours';
import { toast } from '../frame/toast';
import { newProject } from '../projects/new-project';
import { saveProjectWithVideo } from '../projects/projects';
import { titleOf } from './import-files';

/** Takes in what another app shared: a video becomes a project and opens in the editor, through step 4. */
export async function receiveShared(text: string, subject: string, video?: SharedVideo): Promise<void> {
  if (!video)
    return tellFailure({ toast, failure: '공유한 항목을 열 수 없어요.' }, () => openSharedLink(text, subject));
  toast('공유된 영상을 불러오는 중…');
  try {
    const { project, blob } = await importSharedVideo(video);
    // Work on the page may keep it from opening.
    toast(`‘${project.title}’ 영상을 내 프로젝트에 담았어요.`);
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
  const draft = workflowDraft();
  const look = { ...draft, ...nextTemplate({ neighbours }, draft), ...cleared('text', 'effect') };
  const texts = { title, headline: tellingTitle(title), caption: '' };
  const project = withDraft({ ...newProject('file', look.style), ...texts }, look);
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
