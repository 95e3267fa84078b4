/*
 * Shows the full original of a row, from the store or, for a row with only a link, on the video
 * site. Loading takes time, so the project and an epoch counter are noted first and compared
 * afterwards. An opening that was overtaken in between ends quietly.
 */
import { openYouTube } from '../../bridge/sites';
import { youtubeVideoId } from '../../bridge/video-links';
import { openVideoViewer } from '../../dialogs/video-viewer';
import { icon } from '../../shared/icons';
import { closeViewers, drawActiveRow, stop } from '../core/stage';
import { isOnProject, rowWithId, type Studio } from '../core/state';
import { rankingLoadSource } from '../store/ranking-store';

/** Plays the whole original of a row in the viewer. One that is only linked opens on the video site. */
export async function viewAddedSource(studio: Studio, rowId: string): Promise<void> {
  stop(studio);
  closeViewers(studio);
  // Read after the viewers are closed, so only what happens from here on can make this opening
  // unwanted.
  const { sourceViewEpoch: epoch, project } = studio;
  const isWanted = () => isOnProject(studio, project.id) && studio.sourceViewEpoch === epoch;
  const row = rowWithId(studio, rowId);
  if (!row?.sourceId) {
    const videoId = youtubeVideoId(row?.youtubeUrl);
    if (videoId) await openYouTube('video', undefined, videoId);
    return;
  }
  const source = await rankingLoadSource(row.sourceId);
  if (!isWanted()) return;
  if (!source?.size) throw new Error('보관한 원본을 찾지 못했어요. 다시 연결해주세요.');

  // The studio's player is given up only once there is a file to show.
  studio.player.release();
  const viewer = openVideoViewer({
    source,
    title: `${row.rank}위 추가 영상 · ${row.sourceName}`,
    icon,
    toast: studio.context.toast,
    startTime: row.start,
    initialZoom: 1,
    initialFill: true,
  });
  studio.sourceViewer = viewer;
  viewer.addEventListener('close', () => {
    // A newer viewer may have taken the field already, and the close of this one must not clear
    // it.
    if (studio.sourceViewer === viewer) studio.sourceViewer = undefined;
    if (isWanted()) drawActiveRow(studio);
  });
}
