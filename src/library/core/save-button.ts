import type { CatalogVideo } from '../../model/catalog-video';
import { type RoomHost, whileBusy } from '../../shared/room';
import { toggleSourceBookmark } from './source-store';
import { withSources } from './sources';

/** The videos whose save button is at work. One video can have several buttons on a page. */
const savingSourceIds = new Set<string>();

/** Saves a link or takes it back, whichever the button offered, and tells the outcome. The render marks every save button of the video. */
export async function toggleSavedSource(host: RoomHost, video: CatalogVideo, button: HTMLElement): Promise<void> {
  if (savingSourceIds.has(video.id)) return;
  savingSourceIds.add(video.id);
  const wasSaved = button.ariaPressed === 'true';
  await whileBusy(button, host, async () => {
    const { saved } = await withSources(() => toggleSourceBookmark(video, wasSaved));
    host.render();
    host.toast(saved ? '저장했어요.' : '저장을 해제했어요.');
  });
  savingSourceIds.delete(video.id);
}
