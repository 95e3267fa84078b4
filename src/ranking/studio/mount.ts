/*
 * Builds the ranking studio in a host element and takes it down when the caller's signal aborts.
 * Mounting waits for the previous studio to be gone, claims the window lock and opens a project;
 * then `startStudio` creates the one `Studio` object that the handlers, the player and the
 * painting share. The first paint comes before the slower reads, which repaint as they arrive.
 * Taking it down settles when the saves have, and the lock is released after that, so the next
 * studio can't start on work that is still being stored.
 */
import { isBgmCollapsed } from '../../audio/music/bgm-actions';
import { createBgmPreviewPlayer } from '../../audio/music/bgm-player';
import { listCustomBgm } from '../../audio/music/bgm-store';
import { isNative } from '../../bridge/plugins';
import { createEditorPreview } from '../../editor/widgets/zoom-viewer';
import { onAbort } from '../../shared/abort';
import { partOf, setMarkup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { claim } from '../../shared/window-lock';
import { flushSaves, readDrafts, SAVING, saveWithHistory } from '../core/autosave';
import { noticeDeletion, observeOutputSave } from '../core/output-save';
import { type OpenedProject, openProject } from '../core/recovery';
import {
  closeViewers,
  leavePreviewFocus,
  markPlayingRank,
  paintWithStill,
  showHeading,
  showPosition,
  stop,
  syncPreviewFocus,
} from '../core/stage';
import { inBackground, isBusy, isOnProject, type RankingContext, type Studio } from '../core/state';
import { FRAME_HEIGHT, FRAME_WIDTH } from '../model/cards-data';
import { createRankingPlayer } from '../player/player';
import { rankingLoadOutput, rankingLoadSource } from '../store/ranking-store';
import { onLargeViewClosed } from './clock-designer';
import { listenToControls } from './events';
import { frameMarkup } from './frame-ui';
import { paint } from './paint';

/** Settles when the studio that this window had last has stored its work and let the window lock go. */
let lastStudioGone: Promise<unknown> = Promise.resolve();

/**
 * Builds the studio in its host, until the signal aborts. One window at a time has it, since the pending copies have one
 * key each: in a second one this fails with a sentence.
 */
export async function mountRankingStudio(
  host: HTMLElement,
  context: RankingContext,
  signal: AbortSignal,
): Promise<void> {
  // The old promise is taken and the new one put in place before the first `await`. Mounts in
  // quick succession therefore queue up: a third waits for the second, not for the first.
  const previous = lastStudioGone;
  let markGone = () => {};
  lastStudioGone = new Promise<void>(resolve => {
    markGone = resolve;
  });
  let release: (() => void) | undefined;
  // Every way out has to come through here, or the next mount waits forever on `previous`.
  // `release` is still undefined when the claim itself failed.
  const leave = () => {
    release?.();
    markGone();
  };
  try {
    // This can't throw because of an earlier studio: the promise is resolved by `markGone` and has
    // no path that rejects it.
    await previous;
    release = await claim('ranking-studio');
    const opened = await openProject(context);
    // The page may have moved on during the waits above. Nothing is built yet, so giving the lock
    // back is enough.
    if (signal.aborted || !host.isConnected) return leave();
    const dispose = startStudio(host, context, opened);
    if (opened.isReplacement) context.toast('열던 초안이 손상되어 그대로 두고 다른 초안을 열었어요.');
    // `finally` lets the lock go even when the last save fails.
    onAbort(signal, () => dispose().finally(leave));
  } catch (error) {
    leave();
    throw error;
  }
}

/** Answers how to end the studio. That settles when its saves have. */
function startStudio(host: HTMLElement, context: RankingContext, opened: OpenedProject): () => Promise<void> {
  // The studio has its own controller, apart from the caller's signal, so that the end can still
  // take a last edit and start the saves before `studio.signal` aborts.
  const end = new AbortController();
  // The markup has to be in the host before `newStudio` runs, since that looks up the canvas and
  // the frame in it.
  setMarkup(host, frameMarkup());
  const studio = newStudio(host, context, opened, end.signal);
  listenToControls(studio);
  listenToPage(studio);
  void saveWithHistory(studio);
  paintWithStill(studio);
  syncPreviewFocus(studio);
  readLater(studio);

  return async () => {
    studio.bgmPreview.dispose();
    // The editor applies its last edit at once, while the studio still takes one.
    void studio.sceneEditor?.close();
    // The saves start after the editor has closed, so they include its last edit, and before the
    // abort. They are awaited at the very end, so that the player and the viewers don't stay open
    // while storage is slow.
    const saved = flushSaves(studio);
    end.abort();
    leavePreviewFocus();
    closeViewers(studio);
    studio.picker?.close();
    studio.player.dispose();
    await saved;
  };
}

function newStudio(
  host: HTMLElement,
  context: RankingContext,
  { isReplacement: _, ...opened }: OpenedProject,
  signal: AbortSignal,
): Studio {
  // The callbacks below refer to `studio` while it is still being built. That works as long as the
  // player and the preview don't call them during their own creation, when the constant isn't set
  // yet and reading it would throw.
  const studio: Studio = {
    ...opened,
    host,
    context,
    signal,
    toast: context.toast,
    paint: () => paint(studio),
    player: createRankingPlayer(partOf(host, '.rank-frame canvas'), rankingLoadSource, ({ row, kind, time, total }) => {
      // A frame may still be reported after the end, when the host can belong to something else.
      if (signal.aborted) return;
      showHeading(studio, kind, row.rank);
      showPosition(studio, time, total);
      markPlayingRank(studio, row.rank);
    }),
    liveInspector: createEditorPreview({
      editor: host,
      frame: partOf(host, '.rank-frame'),
      playback: partOf(host, '.rank-live'),
      icon,
      getRatio: () => FRAME_WIDTH / FRAME_HEIGHT,
      title: '쇼츠 베스트 컷 전체 크게 재생',
      fullscreen: !isNative(),
      shorts: true,
      // The clock preview also counts as playing for the studio, but the large viewer is to follow
      // the ranking itself.
      isPlaying: () => studio.playing && !studio.clockPreview,
      fillViewport: () => studio.largeViewMode === 'video',
      onPause: () => stop(studio),
      // Going through the page's own button keeps one path for play and pause, and a disabled
      // button ignores the click.
      onToggle: () => partOf(host, '[data-rank-action="preview"]').click(),
      onClose: () => onLargeViewClosed(studio),
    }),
    bgmPreview: createBgmPreviewPlayer({ onStateChange: () => studio.paint() }),
    customBgmList: [],
    bgmCategory: 'all',
    bgmCollapsed: isBgmCollapsed(),
    drafts: new Map(),
    catalogDurations: new Map(),
    persist: Promise.resolve(),
    saveStatus: SAVING,
    loadEpoch: 0,
    holders: new Set(),
    importing: false,
    error: '',
    isErrorFresh: false,
    playing: false,
    playbackEpoch: 0,
    previewKind: 'scene',
    currentTime: 0,
    largeViewMode: 'video',
    sourceViewEpoch: 0,
  };
  return studio;
}

function listenToPage(studio: Studio): void {
  const { signal } = studio;
  window.addEventListener('scroll', () => syncPreviewFocus(studio), { passive: true, signal });
  window.addEventListener('pagehide', () => flushSaves(studio), { signal });
  document.addEventListener(
    'visibilitychange',
    () => {
      if (!document.hidden) return void noticeDeletion(studio);
      // A hidden page stops its preview, but work that keeps the studio busy goes on. The saves
      // are flushed in both cases, as a hidden page may not come back.
      if (!isBusy(studio)) stop(studio);
      void flushSaves(studio);
    },
    { signal },
  );
}

/** Reads what the screen can do without for a moment. It also works without the music and the catalog. */
function readLater(studio: Studio): void {
  // The id is kept from the start, to tell later whether the studio is still on the same project.
  // The reads below run side by side, and none waits for another.
  const { id, outputId } = studio.project;
  inBackground(studio, readDrafts(studio));
  void listCustomBgm().then(tracks => {
    studio.customBgmList = tracks;
    studio.paint();
  });
  studio.context.allCatalog().then(
    videos => {
      // A video without a known duration is entered as 0.
      studio.catalogDurations = new Map(videos.map(video => [video.id, video.duration ?? 0]));
      studio.paint();
    },
    () => undefined,
  );
  if (!outputId) return;
  const read = rankingLoadOutput(outputId).then(output => {
    // By the time the file is read, another draft may be open or a new video may have been made.
    // The late answer must not replace either.
    if (!isOnProject(studio, id) || studio.output) return;
    studio.output = output;
    observeOutputSave(studio);
    studio.paint();
  });
  inBackground(studio, read);
}
