import { partOf } from '../../shared/html';
import { rankingSummary } from '../model/summary-data';
import { rankingAtTime, rankingTime, segmentSourceTime } from '../model/timeline-data';
import { activeRow, inBackground, isDisposed, type Studio } from './state';

// The preview column: its picture, its position, and the end of everything that plays.

const FOCUS_MARK = 'rank-preview-focus';

/** Stops every playback. */
export function stop(studio: Studio): void {
  studio.bgmPreview.stop();
  stopPicture(studio);
}

/** Stops the ranking, and leaves music that is heard alone. */
export function stopPicture(studio: Studio): void {
  studio.playbackEpoch += 1;
  studio.player.stop();
  studio.playing = false;
  if (isDisposed(studio)) return;
  studio.liveInspector.sync();
  syncPreviewFocus(studio);
  labelPlayButton(studio, studio.clockPreview ? '▶ 시계 미리보기' : '▶ 전체 미리보기');
  markPlayingRank(studio, undefined);
}

/** Stops, and frees the decoder for another player: a phone has few. */
export function releasePlayer(studio: Studio): void {
  stop(studio);
  studio.player.release();
}

/** Closes the large viewer and the viewer of a source, also one that is still on its way. */
export function closeViewers(studio: Studio): void {
  studio.sourceViewEpoch += 1;
  studio.sourceViewer?.close();
  studio.liveInspector.close();
}

/** Runs a playback. When it ends the screen stops with it, unless a newer run or a stop came first. */
export async function runPlayback(studio: Studio, label: string, play: () => Promise<unknown>): Promise<void> {
  const epoch = ++studio.playbackEpoch;
  studio.playing = true;
  studio.liveInspector.sync();
  syncPreviewFocus(studio);
  labelPlayButton(studio, label);
  try {
    await play();
  } finally {
    if (studio.playbackEpoch === epoch) stop(studio);
  }
}

function labelPlayButton({ host }: Studio, label: string): void {
  partOf(host, '[data-rank-action="preview"]').textContent = label;
}

export function markPlayingRank({ host }: Studio, rank: number | undefined): void {
  for (const tab of host.querySelectorAll<HTMLElement>('[data-rank-tab]')) {
    tab.classList.toggle('is-playing', Number(tab.dataset.rankTab) === rank);
  }
}

export function showHeading({ host }: Studio, kind: Studio['previewKind'], rank: number): void {
  const heading = partOf(host, '.rank-preview-heading');
  const text = kind === 'card' ? `Ranking ${rank} 화면` : '완성 화면 미리보기';
  if (heading.textContent !== text) heading.textContent = text;
}

/** Moves the slider and the time display to a second of the ranking video. */
export function showPosition(studio: Studio, time: number, total = rankingSummary(studio.project).total): void {
  studio.currentTime = time;
  partOf<HTMLInputElement>(studio.host, '.rank-scrub').value = String(time);
  partOf(studio.host, '.rank-time').textContent = `${rankingTime(time)} / ${rankingTime(total)}`;
}

export const viewModeOf = (studio: Studio): Studio['largeViewMode'] =>
  studio.liveInspector.isOpen ? studio.largeViewMode : 'design';

/** Draws the active row as a scene or a card, at its start unless a second of its source is given. */
export function drawActiveRow(studio: Studio, time?: number): void {
  if (isDisposed(studio)) return;
  const row = activeRow(studio);
  const kind = studio.previewKind;
  showHeading(studio, kind, studio.active);
  inBackground(studio, studio.player.still(studio.project, row, time ?? row.start, { kind }));
}

/** Patches the panels and draws the active row. */
export function paintWithStill(studio: Studio): void {
  studio.paint();
  drawActiveRow(studio);
}

/** Draws what the video shows at the current time, and answers its kind; nothing for a ranking without scenes. */
export function restoreLargeFrame(studio: Studio): Studio['previewKind'] | undefined {
  const segment = rankingAtTime(studio.project, studio.currentTime);
  if (!segment || isDisposed(studio)) return undefined;
  const { row, kind, local } = segment;
  const time = segmentSourceTime(segment, local);
  showHeading(studio, kind, row.rank);
  inBackground(studio, studio.player.still(studio.project, row, time, { kind, viewMode: viewModeOf(studio) }));
  return kind;
}

/**
 * Marks the page while the preview has the view to itself. With `scroll` the preview is brought there. Beside the panels
 * it is always in view, and takes nothing from whoever edits.
 */
export function syncPreviewFocus(studio: Studio, { scroll = false } = {}): void {
  if (isDisposed(studio)) return;
  const preview = partOf(studio.host, '.rank-preview');
  const column = preview.getBoundingClientRect();
  const scrolls = scroll && !studio.liveInspector.isOpen;
  if (column.left >= partOf(studio.host, '.rank-editing').getBoundingClientRect().right) {
    leavePreviewFocus();
    if (scrolls) preview.scrollTop = 0;
    return;
  }
  const frame = partOf(studio.host, '.rank-frame').getBoundingClientRect();
  // On a phone the column has no box of its own: its picture stands above the panels, and stays there.
  const place = column.height ? column : frame;
  if (scrolls && place.height) {
    window.scrollTo({ top: Math.max(0, window.scrollY + place.top - 6), behavior: 'instant' });
  }
  const isInView = column.height > 0 && window.scrollY > 150 && column.top <= 240 && frame.bottom >= 160;
  document.body.classList.toggle(FOCUS_MARK, scrolls || studio.playing || isInView);
}

export function leavePreviewFocus(): void {
  document.body.classList.remove(FOCUS_MARK);
}
