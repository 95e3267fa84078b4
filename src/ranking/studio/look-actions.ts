/*
 * Turns clicks, typing and settled choices in the ranking-wide settings into changes of
 * `studio.project`. Three exported tables pair an attribute or selector with its handler: clicks,
 * fields that act on input, and fields that act once a choice is made. Most handlers build a
 * partial project and hand it to `setFields`, which merges it and reports the change through
 * `changedVisibly`. `chooseSetting` writes to the project itself, because one choice can pull
 * other fields along with it. The music controls come from shared rows that are bound here to the
 * studio.
 */
import { musicRows } from '../../audio/music/bgm-actions';
import { controlValue } from '../core/controls';
import { changed, changedVisibly, selectRank } from '../core/edits';
import { stop } from '../core/stage';
import { fail, isDisposed, onRankAction, type Studio, type StudioClick, type StudioField } from '../core/state';
import { changeRankCards, rankCardSettings } from '../model/cards-data';
import { paddedRows, type RankingProject } from '../model/project-data';
import { rankingMove, rankingSequence } from '../model/timeline-data';
import { keepCount } from './scene-actions';

// The settings of the whole ranking: its texts and look, its order, its cards and its music.

function setFields(studio: Studio, fields: Partial<RankingProject>, group = ''): void {
  // The merge is shallow: a nested value such as `rankCards` is replaced whole, so a caller has to
  // hand it over complete.
  Object.assign(studio.project, fields);
  changedVisibly(studio, group);
}

function chooseOrder(studio: Studio, order: string): void {
  // A custom order begins as the one that is playing.
  if (order === 'custom') studio.project.sequence = rankingSequence(studio.project).map(({ id }) => id);
  // The order changes after the list of ids is taken. The other way round, `rankingSequence` would
  // already read a project whose order is `custom`.
  setFields(studio, { order: order as RankingProject['order'] });
}

function moveRow(studio: Studio, rowId: string, button: HTMLElement): void {
  setFields(studio, rankingMove(studio.project, rowId, Number(button.dataset.direction)));
}

function useVideoLayout(studio: Studio): void {
  setFields(studio, { sceneLayout: 'shorts', fit: 'cover' });
  studio.context.toast('영상 중심 배치를 적용했어요. 새 영상을 만들면 반영돼요.');
}

function resetCards(studio: Studio): void {
  // Just these two settings go into the new object. Since `setFields` replaces `rankCards` whole,
  // the others disappear from the project.
  const { enabled, placement } = rankCardSettings(studio.project);
  studio.previewKind = 'card';
  setFields(studio, { rankCards: { enabled, placement } });
}

function updateCard(studio: Studio, control: HTMLInputElement): void {
  const key = control.dataset.rankCard ?? '';
  // The control's data attribute names the setting, and the same name goes into the edit group, so
  // edits of two different settings don't share a group.
  const rankCards = changeRankCards(studio.project, { [key]: controlValue(control) });
  studio.previewKind = 'card';
  setFields(studio, { rankCards }, `card:${key}`);
  // A patch leaves the field alone while it has the focus, and it may hold more than a card takes.
  if (control.type === 'number') control.value = String(rankCardSettings(studio.project).duration);
}

function typeTitle(studio: Studio, { dataset: { rankField = '' }, value }: HTMLInputElement): void {
  setFields(studio, { [rankField]: value }, `field:${rankField}`);
}

/**
 * A select answers with text, so these fields are converted before they are stored: "30" becomes
 * 30.
 */
const NUMBER_FIELDS = ['count', 'budget', 'fitMinSeconds'];

function chooseSetting(studio: Studio, control: HTMLInputElement): void {
  const { project } = studio;
  const name = control.dataset.rankField ?? '';
  Object.assign(project, { [name]: NUMBER_FIELDS.includes(name) ? Number(control.value) : controlValue(control) });
  // Choosing this layout by hand brings the same `fit` as the button behind `useVideoLayout`.
  if (name === 'sceneLayout' && project.sceneLayout === 'shorts') project.fit = 'cover';
  // An earlier fit was worked out for the old limits, so it no longer counts as applied.
  if (project.autoFit && (name === 'budget' || name === 'fitMinSeconds')) project.autoFit.applied = false;
  if (name === 'count') {
    // `paddedRows` reads the count after `keepCount` has had the project, so the rows follow the
    // count it leaves.
    keepCount(project);
    project.rows = paddedRows(project.rows, project.count);
  }
  // A lower count can leave the selection outside the ranking: with rank 7 active and a count of
  // 5, rank 1 is selected.
  if (studio.active > project.count) selectRank(studio, 1);
  changedVisibly(studio);
}

const music = musicRows<Studio>({
  project: studio => studio.project,
  setMusic(studio, bgm, change) {
    if (bgm) studio.project.bgm = bgm;
    else delete studio.project.bgm;
    // The volume is set by ear.
    changed(studio, `bgm:${change}`, { keepsMusic: change === 'vol' });
  },
  pickers: ({ host }) => [...host.querySelectorAll('.rank-music')],
  paintPickers: studio => studio.paint(),
  pause: studio => studio.playing && stop(studio),
  listensToChoice: () => true,
  isClosed: isDisposed,
  tell(studio, sentence, what) {
    fail(studio, new Error(sentence));
    if (what === 'import') studio.toast(sentence);
  },
});

export const lookClicks: StudioClick[] = [
  { attribute: 'data-rank-theme', run: (studio, theme) => setFields(studio, { theme }) },
  { attribute: 'data-rank-order', run: chooseOrder },
  { attribute: 'data-rank-move', run: moveRow },
  onRankAction('video-layout', useVideoLayout),
  onRankAction('card-reset', resetCards),
  ...music.clicks,
];

/** The controls that act when their choice is made, not while it is under way. */
const SETTLED = 'select, [type="checkbox"], [type="number"]';

/**
 * `SETTLED` splits the fields between this table and `lookChanges`, so a field is handled by one
 * of them, not both. A number box on a card goes to `updateCard` through the other table, where
 * writing the accepted value back can't interrupt typing.
 */
export const lookInputs: StudioField[] = [
  music.volume,
  { field: `[data-rank-card]:not(${SETTLED})`, run: updateCard },
  { field: `[data-rank-field]:not(${SETTLED})`, run: typeTitle },
];

export const lookChanges: StudioField[] = [
  music.file,
  { field: `[data-rank-card]:is(${SETTLED})`, run: updateCard },
  { field: `[data-rank-field]:is(${SETTLED})`, run: chooseSetting },
];
