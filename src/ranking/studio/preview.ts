/*
 * Handles the preview controls: play and pause, start over, one scene alone, seeking, jumping to a
 * rank, and the large view. The ways to play the ranking meet in `startRun`, which stops what is
 * running and hands the player a copy of the project. `playableTotal` is asked beforehand and
 * throws when there is a problem. Places where nothing should run go through `standAt`, which
 * stops and shows a still. The position in `studio.currentTime` links these paths, as `playOn` and
 * `seek` start from it.
 */
import { partOf } from '../../shared/html';
import { clamp, tenth } from '../../timeline/times';
import { actionButton, elementOf } from '../core/controls';
import { selectRank } from '../core/edits';
import { restoreLargeFrame, runPlayback, showPosition, stop, syncPreviewFocus, viewModeOf } from '../core/stage';
import { activeRow, onRankAction, type Studio, type StudioClick, type StudioField } from '../core/state';
import type { RankingProject } from '../model/project-data';
import { rankingSummary } from '../model/summary-data';
import type { PlayOptions } from '../player/player';
import { runClockPreview } from './clock-designer';

// Playing the ranking: whole, from a place in it, one scene alone, and large.

/** Seconds at either end of the video from which a preview starts over. */
const EDGE = 0.05;

/** Fails with the ranking's first problem when it can't be played. */
function playableTotal(project: RankingProject, rowId?: string): number {
  // Without a `rowId` the summary covers the whole ranking; with one it is asked for that row, so
  // problems elsewhere needn't keep a single scene from playing.
  const { errors, total } = rankingSummary(project, { rowId });
  if (errors[0]) throw new Error(errors[0]);
  return total;
}

interface RunOptions extends Pick<PlayOptions, 'startTime' | 'rowId'> {
  scroll?: boolean;
}

/**
 * The player gets a deep copy, so edits made during playback don't reach the run in progress. The
 * view mode is passed as a function instead, so flipping the large view takes effect without a
 * restart.
 */
function startRun(studio: Studio, { scroll = true, ...where }: RunOptions): Promise<void> {
  stop(studio);
  return runPlayback(studio, 'Ⅱ 미리보기 정지', () => {
    syncPreviewFocus(studio, { scroll });
    return studio.player.play(structuredClone(studio.project), { ...where, viewMode: () => viewModeOf(studio) });
  });
}

/** Goes on where the preview stands. */
function playOn(studio: Studio): Promise<void> {
  const { project, currentTime } = studio;
  const total = playableTotal(project);
  // With a total of 30, a preview standing at 12 goes on from there, while one at 29.97 starts
  // over from 0.
  const isInside = currentTime > EDGE && currentTime < total - EDGE;
  return startRun(studio, { startTime: isInside ? currentTime : 0 });
}

function togglePreview(studio: Studio): unknown {
  if (studio.playing) return stop(studio);
  return studio.clockPreview ? runClockPreview(studio) : playOn(studio);
}

function playFromStart(studio: Studio): Promise<void> {
  // `playOn` goes by the current position, so that has to be set back first.
  showPosition(studio, 0);
  return playOn(studio);
}

function playScene(studio: Studio): unknown {
  if (studio.playing) return stop(studio);
  const { id: rowId } = activeRow(studio);
  // Called for the error it throws; the total isn't needed here.
  playableTotal(studio.project, rowId);
  return startRun(studio, { rowId });
}

function playLarge(studio: Studio): Promise<void> {
  studio.largeViewMode = 'video';
  const tools = partOf(studio.liveInspector.open(), '.editor-preview-tools');
  // The button is added on the first opening and found again on later ones. It has to be there
  // before `setLargeView`, which looks it up and fills in its empty label.
  if (!tools.querySelector('[data-rank-action="view-mode"]')) tools.append(elementOf(actionButton('view-mode', '')));
  setLargeView(studio);
  return playOn(studio);
}

/**
 * `other` is the label of the button that leads to the other view, so it repeats that view's
 * heading.
 */
const largeViews = {
  design: { heading: '완성 화면 보기', other: '영상 크게 보기', hint: '저장되는 제목·순위 배치 그대로 확인' },
  video: {
    heading: '영상 크게 보기',
    other: '완성 화면 보기',
    hint: '영상 중심 확대 · 좌우 일부 잘림 · 저장 형태는 완성 화면 보기',
  },
};

function setLargeView({ liveInspector, largeViewMode }: Studio): void {
  const dialog = liveInspector.open();
  const { heading, other, hint } = largeViews[largeViewMode];
  dialog.classList.toggle('rank-design-view', largeViewMode === 'design');
  partOf(dialog, 'h2').textContent = heading;
  partOf(dialog, '[data-rank-action="view-mode"]').textContent = other;
  partOf(dialog, '.editor-preview-hint').textContent = hint;
  liveInspector.reset();
}

function flipLargeView(studio: Studio): void {
  studio.largeViewMode = studio.largeViewMode === 'video' ? 'design' : 'video';
  setLargeView(studio);
  // A running preview asks for the view mode by itself; a still picture has to be drawn again.
  if (!studio.playing) restoreLargeFrame(studio);
}

/** Stops at a second of the video, and shows its picture. */
function standAt(studio: Studio, time: number): void {
  stop(studio);
  showPosition(studio, time);
  // When no frame kind comes back, the previous kind stays.
  studio.previewKind = restoreLargeFrame(studio) ?? studio.previewKind;
}

function seek(studio: Studio, step: string): unknown {
  const { total, valid } = rankingSummary(studio.project);
  // The target is rounded to tenths and kept inside the video. From 29.8 with a step of 5 and a
  // total of 30, 34.8 becomes 29.95.
  const time = clamp(tenth(studio.currentTime + Number(step)), 0, total - EDGE);
  // Playback goes on from the new place just when the ranking itself was playing and is valid.
  // Otherwise, also during a clock preview, the studio stops there with a still.
  if (!studio.playing || studio.clockPreview || !valid) return standAt(studio, time);
  showPosition(studio, time);
  return startRun(studio, { startTime: time, scroll: false });
}

function jump(studio: Studio, offset: string, button: HTMLElement): Promise<void> {
  // An offset that is missing or unreadable becomes 0, and below an unreadable rank keeps the
  // current selection.
  const time = Math.max(0, Number(offset) || 0);
  selectRank(studio, Number(button.dataset.rankJumpNum) || studio.active);
  studio.paint();
  showPosition(studio, time);
  // The total is worked out before `startRun` is entered, so a ranking with a problem throws here
  // without starting a run. An offset at the very end plays from 0.
  return startRun(studio, { startTime: time < playableTotal(studio.project) - EDGE ? time : 0 });
}

/**
 * One handler serves both stop and cancel: it ends an import if there is one, and playback in any
 * case.
 */
function cancel(studio: Studio): void {
  studio.importController?.abort();
  stop(studio);
}

export const previewClicks: StudioClick[] = [
  onRankAction('stop', cancel),
  onRankAction('cancel', cancel),
  onRankAction('preview', togglePreview),
  onRankAction('preview-start', playFromStart),
  onRankAction('scene-preview', playScene),
  onRankAction('enlarge-all', playLarge),
  onRankAction('view-mode', flipLargeView),
  { attribute: 'data-rank-seek', run: seek },
  { attribute: 'data-rank-jump', run: jump },
];

export const scrubField: StudioField = {
  field: '.rank-scrub',
  // Dragging the slider stops playback and leaves a still at the chosen second.
  run: (studio, slider) => standAt(studio, slider.valueAsNumber),
};
