import { type PageTabs, SAVED_TABS } from '../../model/navigation';
import type { OutputProject } from '../../model/video-hand-over';
import { type RoomHost, tellFailure, whileBusy } from '../../shared/room';
import { refreshSources } from './sources';

// The ways to the saved links and the finished videos, and how much of them is shown.

/** So many links, or exclusions, are shown at first and added by "더 보기". */
export const LINK_PAGE = 50;

/** How a finished video was made: in the ranking studio, by a batch job, or neither or both. */
export type CompletedVideoType = 'ranking' | 'longform' | 'other';

export type CompletedVideoFilter = CompletedVideoType | 'all';

/** So many finished videos are read at a time, shown at first, and added by "더 보기". */
export const VIDEO_PAGE = 20;

export const savedView = {
  sourceListLimit: LINK_PAGE,
  savedVideoType: 'all' as CompletedVideoFilter,
  /** So many finished videos are shown. It outlives a visit, so that the way back finds the place in the list. */
  savedVideosVisibleLimit: VIDEO_PAGE,
};

/** Begins the list of the finished videos anew, for a creator who comes to it by a tab or a button. */
export function showAllVideos(): void {
  Object.assign(savedView, { savedVideoType: 'all', savedVideosVisibleLimit: VIDEO_PAGE });
}

type SavedTab = PageTabs['savedLibraryTab'];

const isSavedTab = (tab: string): tab is SavedTab => SAVED_TABS.some(known => known === tab);

/** Opens the saved page with the links as they are stored now, and tells of a failure itself. */
export function openSavedSources(
  host: RoomHost,
  tab = 'links',
  { fromBatchId }: Pick<OutputProject, 'fromBatchId'> = {},
): Promise<void> {
  return tellFailure(host, async () => {
    await refreshSources();
    const savedLibraryTab = isSavedTab(tab) ? tab : 'links';
    savedView.sourceListLimit = LINK_PAGE;
    if (tab === 'finished') showAllVideos();
    host.navigate('saved', { tabs: { savedLibraryTab }, returnTo: { returnBatchId: fromBatchId }, remount: true });
    requestAnimationFrame(() => window.scrollTo(0, 0));
  });
}

export async function switchSavedTab(host: RoomHost, tab: string, button: HTMLElement): Promise<void> {
  if (!isSavedTab(tab)) return;
  await whileBusy(button, host, async () => {
    if (tab === 'links') await refreshSources();
    if (tab === 'finished') showAllVideos();
    if (host.route() === 'saved') host.navigate('saved', { tabs: { savedLibraryTab: tab }, remount: true });
  });
}

export function switchWorkTab(host: RoomHost, tab: string): void {
  if (tab !== 'projects' && tab !== 'videos') return;
  if (tab === 'videos') showAllVideos();
  host.navigate('projects', { tabs: { workTab: tab }, remount: true });
}

export function showMoreLinks(host: RoomHost): void {
  savedView.sourceListLimit += LINK_PAGE;
  host.render();
}
