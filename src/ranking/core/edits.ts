import { partOf } from '../../shared/html';
import { writeSettingText } from '../../shared/settings';
import { isTextFieldElement } from '../../shared/text-field';
import { givenTexts, linkedTitle } from '../model/copy-data';
import {
  createRankingHistory,
  moveRankingHistory,
  type RankingHistory,
  recordRankingEdit,
  syncRankingSelection,
} from '../model/history-data';
import type { RankingProject, RankingRow } from '../model/project-data';
import { rankingSummary } from '../model/summary-data';
import { rankingLoadOutput } from '../store/ranking-store';
import { flushSaves, queueSave, SAVING, saveWithHistory, untilSaved } from './autosave';
import { observeOutputSave } from './output-save';
import { ACTIVE_RANK_KEY, rankWithin, readEditHistory } from './recovery';
import { closeViewers, drawActiveRow, paintWithStill, showPosition, stop, stopPicture } from './stage';
import { isDisposed, type Studio } from './state';

// How the project of the studio changes: an edit, a step back or forth, another draft.

export const HISTORY_EVENT = 'ranking-history-change';

/**
 * Commits what has been changed in the project as an undo step, saves it and patches the panels. Edits of one `group`
 * that follow quickly are one step.
 */
export function changed(studio: Studio, group = '', { keepsMusic = false } = {}): void {
  studio.history = recordRankingEdit(studio.history, studio.project, studio.active, { group });
  studio.project.revision += 1;
  studio.project.updatedAt = Date.now();
  if (!keepsMusic) studio.bgmPreview.stop();
  leaveOldPicture(studio);
  void queueSave(studio);
  studio.paint();
}

/** Commits an edit, and draws the active row as it looks now. */
export function changedVisibly(studio: Studio, group = ''): void {
  changed(studio, group);
  drawActiveRow(studio);
}

/** The stop comes first: a viewer that closes draws a still, which a later stop would cut off. */
function leaveOldPicture(studio: Studio): void {
  stopPicture(studio);
  closeViewers(studio);
  const { total } = rankingSummary(studio.project);
  showPosition(studio, Math.min(studio.currentTime, total), total);
  studio.error = '';
}

/** Makes a rank the one that is being edited, which is no edit. Call it before an edit that belongs to the new rank. */
export function selectRank(studio: Studio, rank: number): void {
  studio.active = rankWithin(studio.project, rank);
  studio.project.activeRank = studio.active;
  writeSettingText(ACTIVE_RANK_KEY, String(studio.active));
  studio.history = syncRankingSelection(studio.history, studio.project, studio.active);
}

/** Takes the attached file from a row. Its link and its texts stay, with what is known of where they came from. */
export function clearRowVideo(row: RankingRow): void {
  const given = { ...givenTexts(row), ofFile: !linkedTitle(row) };
  Object.assign(row, { given, sourceId: '', sourceName: '', duration: 0, start: 0, end: 0 });
}

/** A patch leaves a field alone while it is typed in, and some phones keep the focus there over a tap on a button. */
function endTyping({ host }: Studio): void {
  const field = document.activeElement;
  if (isTextFieldElement(field) && partOf(host, '.rank-editing').contains(field)) field.blur();
}

export function restoreEdit(studio: Studio, direction: 'undo' | 'redo'): void {
  const moved = moveRankingHistory(studio.history, studio.project, direction);
  if (!moved) return;
  endTyping(studio);
  Object.assign(studio, moved);
  studio.previewKind = 'scene';
  studio.bgmPreview.stop();
  leaveOldPicture(studio);
  void queueSave(studio);
  paintWithStill(studio);
  studio.host.dispatchEvent(new Event(HISTORY_EVENT));
  studio.context.toast(direction === 'undo' ? '마지막 편집을 되돌렸어요.' : '취소한 편집을 다시 적용했어요.');
}

/** Opens another project. While the last save of this one has failed, it fails too. Only the newest load arrives. */
export async function loadProject(studio: Studio, next: RankingProject, editHistory?: RankingHistory): Promise<void> {
  stop(studio);
  studio.liveInspector.close();
  const epoch = ++studio.loadEpoch;
  const isOvertaken = () => isDisposed(studio) || studio.loadEpoch !== epoch;
  // Space may have been freed since a save failed.
  void (studio.saveError ? saveWithHistory(studio) : flushSaves(studio));
  await untilSaved(studio);
  if (isOvertaken()) return;
  const active = rankWithin(next, next.activeRank);
  const history = editHistory ?? (await readEditHistory(next, active));
  const output = next.outputId ? await rankingLoadOutput(next.outputId) : undefined;
  if (isOvertaken()) return;

  endTyping(studio);
  Object.assign(studio, { project: next, active, history, output });
  studio.previewKind = 'scene';
  leaveOldPicture(studio);
  observeOutputSave(studio);
  studio.saveStatus = SAVING;
  const saved = saveWithHistory(studio);
  paintWithStill(studio);
  showPosition(studio, 0);
  await saved;
}

/** Opens a draft that was made from another, with one undo step back to how it began. */
export function loadDerived(studio: Studio, draft: RankingProject, base: RankingProject): Promise<void> {
  return loadProject(studio, draft, recordRankingEdit(createRankingHistory(base, 1), draft, 1));
}
