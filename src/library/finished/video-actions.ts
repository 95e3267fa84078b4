import { findCalendarPostForExport } from '../../model/creator';
import { type SavedVideo, titleOfVideoFile, withoutStamp } from '../../model/export-media';
import { tellingTitle } from '../../shared/device-names';
import { type RoomHost, whileBusy } from '../../shared/room';
import { askToDeleteVideo, deleteVideo } from './delete-ui';
import { openSavedVideoDownloadSheet, runSavedVideoDownload } from './download-ui';
import { type EditMode, editSavedVideo, showSavedVideo } from './edit';
import { loadedVideo } from './list';
import { calendarPosts } from './list-ui';
import { ORIGINALS_NOT_OPENED, showCompletedOriginal } from './originals-ui';
import { sendSavedVideoToUpload } from './upload-ui';
import { workBehind } from './work-behind';

// What the controls do whose hook names a finished video.

type VideoAction = (host: RoomHost, video: SavedVideo, button: HTMLElement) => unknown;

/** The action for the video of an id. For one that is no longer in the list it does nothing. */
const byId = (action: VideoAction) => (host: RoomHost, id: string, button: HTMLElement) => {
  const video = loadedVideo(id);
  return video && action(host, video, button);
};

/** The same, with the button disabled meanwhile, and a sentence for a failure that brings none. */
const busy = (work: (host: RoomHost, video: SavedVideo) => Promise<void>, failure?: string) =>
  byId((host, video, button) => whileBusy(button, { toast: host.toast, failure }, () => work(host, video)));

const reopen = (mode: EditMode, failure: string) => busy((host, video) => editSavedVideo(host, video, mode), failure);

export const play = byId(showSavedVideo);
export const showOriginals = busy(showCompletedOriginal, ORIGINALS_NOT_OPENED);
export const edit = reopen('edit', '원본 편집 작업을 열지 못했어요.');
export const editCaptions = reopen('captions', '자막 원본을 찾지 못했어요.');
export const replan = reopen('replan', '새 편집안을 준비하지 못했어요.');
export const upload = busy(sendSavedVideoToUpload);
export const askToDownload = byId(openSavedVideoDownloadSheet);
export const download = byId(runSavedVideoDownload);
export const askToDelete = byId(askToDeleteVideo);
export const remove = byId(deleteVideo);

/** Opens the calendar on the video's post, or on a new one that carries the video. */
export const schedule = busy(async (host, video) => {
  const { openCreator } = await host.neighbours.load('creator');
  const post = findCalendarPostForExport(calendarPosts(host), video);
  if (post) return openCreator({ tab: 'calendar', day: post.day, editPost: post.id });
  // Only where the file's name tells nothing is the headline needed.
  const isNamed = Boolean(tellingTitle(titleOfVideoFile(video.name)));
  const work = isNamed ? undefined : await workBehind(host, video).catch(() => undefined);
  const media = { kind: 'export', id: String(video.id), name: withoutStamp(video.name) } as const;
  openCreator({ tab: 'calendar', media: { ...media, headline: work?.headline } });
});
