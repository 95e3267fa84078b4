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
 * Marks the page while the preview has the view to itself. Beside the panels it is always in view, and takes nothing from
 * whoever edits. On a phone its picture stays above them, and grows with the mark; `scroll` brings it to the top.
 */
export function syncPreviewFocus(studio: Studio, { scroll = false } = {}): void {
  if (isDisposed(studio)) return;
  const { host, liveInspector, playing } = studio;
  const preview = partOf(host, '.rank-preview');
  const scrolls = scroll && !liveInspector.isOpen;
  if (preview.getBoundingClientRect().left >= partOf(host, '.rank-editing').getBoundingClientRect().right) {
    leavePreviewFocus();
    if (scrolls) preview.scrollTop = 0;
    return;
  }
  document.body.classList.toggle(FOCUS_MARK, scrolls || playing);
  if (scrolls) showGrownPicture(host);
}

/** The picture must not cover the controls with which it is played. */
function showGrownPicture(host: HTMLElement): void {
  const scrollBy = (top: number) => window.scrollBy({ top, behavior: 'instant' });
  const frame = () => partOf(host, '.rank-frame').getBoundingClientRect();
  if (frame().top > 6) scrollBy(frame().top - 6);
  const { top, bottom } = partOf(host, '.rank-live').getBoundingClientRect();
  const edge = frame().bottom;
  if (top < edge && bottom > edge) scrollBy(top - edge - 6);
}

export function leavePreviewFocus(): void {
  document.body.classList.remove(FOCUS_MARK);
}
