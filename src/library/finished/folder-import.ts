import { cleanFileName } from '../../bridge/file-names';
import { MAX_SOURCE_BYTES } from '../../bridge/media-limits';
import { addSavedVideo } from '../../bridge/output';
import { withoutStamp } from '../../model/export-media';
import { playableSeconds } from '../../render/recording/source-player';
import { chooseFiles } from '../../shared/choose-files';
import { codeOf } from '../../shared/coded-error';
import type { RoomHost } from '../../shared/room';
import { composed, cutText, messageOf, withoutExtension } from '../../shared/text';
import { showAllVideos } from '../core/saved-view';
import { reloadSavedVideos } from './list';
import { typedVideo } from './video-file';

const MAX_TITLE = 80;
const VIDEO_NAME = /\.(mp4|mov|webm|mkv|m4v)$/i;

/** Takes several videos from the device into the finished videos, and each as a project too. */
export async function importFolderVideosToSaved(host: RoomHost): Promise<void> {
  const files = await chooseFiles('video/*,.mp4,.mov,.webm,.mkv,.m4v', true);
  if (!files.length) return;
  host.toast(`폴더 영상 ${files.length}개를 저장영상 목록에 불러오는 중…`);
  let imported = 0;
  let refusal = '';
  for (const file of files) {
    try {
      await importFinishedVideo(host, file);
      imported += 1;
    } catch (error) {
      refusal = messageOf(error, '폴더 영상을 저장하지 못했어요.');
    }
  }
  if (!imported) return host.toast(refusal);
  await showImported(host);
  host.toast(
    imported > 1
      ? `내 폴더 영상 ${imported}개를 저장영상 목록에 불러왔어요.`
      : '내 폴더 영상을 저장영상 목록에 불러왔어요.',
  );
  const refused = files.length - imported;
  if (refused) host.toast(`${refused}개는 불러오지 못했어요. ${refusal}`, { waits: true });
}

async function importFinishedVideo(host: RoomHost, file: File): Promise<void> {
  if (!file.size || file.size > MAX_SOURCE_BYTES) throw new Error('2GB 이하의 동영상 파일을 선택해주세요.');
  if (!file.type.startsWith('video/') && !VIDEO_NAME.test(file.name)) {
    throw new Error('MP4, MOV, WebM 등 동영상 파일을 선택해주세요.');
  }
  // A project needs more of a file than to be played, and is an extra here.
  await playableSeconds(file).catch(error => {
    if (codeOf(error) !== 'start') throw error;
  });
  const name = finishedName(file.name);
  const importedAs = await addSavedVideo(typedVideo(file, name), name);
  const style = host.neighbours.ifLoaded('workflow')?.workflowDraft().style || 'layout-dark';
  const title = cutText(withoutExtension(withoutStamp(name)), MAX_TITLE);
  const project = { ...host.newProject('file', style), title, caption: '', importedAs };
  // The video is among the finished ones by now; a project of its own is an extra.
  await host.saveProjectWithVideo(project, file).catch(() => undefined);
}

/** A name that every file system takes, with the extension of a video. */
function finishedName(name: string): string {
  const clean = cleanFileName(composed(name)).trim() || `folder-video-${Date.now()}.mp4`;
  return VIDEO_NAME.test(clean) ? clean : `${clean}.mp4`;
}

async function showImported(host: RoomHost): Promise<void> {
  if (host.route() === 'saved') {
    showAllVideos();
    if (host.tabs().savedLibraryTab !== 'finished')
      return host.navigate('saved', { tabs: { savedLibraryTab: 'finished' } });
  }
  await reloadSavedVideos();
}
