/*
 * Handles what the creator does to single ranks: selecting, adding and removing them, linking a
 * video, and typing texts and times. Clicks, input events and change events each have a table that
 * names the handler. Handlers work on the active row, so a button that belongs to another rank
 * first makes that one active. They then change the row or the project and report it through
 * changed or changedVisibly. Typing is applied at every keystroke, while work that needs a
 * finished value waits for the change event.
 */
import { youtubeVideoId } from '../../bridge/video-links';
import { typedCaption } from '../../language/display-texts';
import { switchedOff } from '../../language/display-translation';
import { composed } from '../../shared/text';
import { clamp } from '../../timeline/times';
import { controlValue } from '../core/controls';
import { changed, changedVisibly, clearRowVideo, selectRank } from '../core/edits';
import { whileLocked } from '../core/lock';
import { drawActiveRow, paintWithStill, stop } from '../core/stage';
import {
  activeRow,
  bringIntoView,
  isDisposed,
  onRankAction,
  type Studio,
  type StudioClick,
  type StudioField,
  showProduction,
} from '../core/state';
import { findClip } from '../finder/finder-ui';
import { handleAutoPopulate } from '../finder/topic-ui';
import { beginTexts, givenTexts } from '../model/copy-data';
import { type RankingProject, rankingAddRow, rankingRemoveRow, type SceneEdit } from '../model/project-data';
import { dropOutgrownCuts, ownScene } from '../model/scene-edit-data';
import { attach } from '../sources/attach';
import { pickOriginal } from '../sources/picker';
import { editScene } from '../sources/scene-editor';
import { importLinkedOriginal } from '../sources/site-originals';
import { viewAddedSource } from '../sources/source-viewer';
import { upgradeOriginals } from '../sources/upgrade';
import { nextRank } from './scenes-ui';

// The ranks, and the video and the texts of the active one.

function showRank(studio: Studio, rank: number): void {
  // Playback stops before the selection moves, and painting comes last because it has to see both
  // the new preview kind and the new active rank.
  stop(studio);
  studio.previewKind = 'scene';
  selectRank(studio, rank);
  paintWithStill(studio);
}

/** Shows the rank that was tapped. An empty one leads on to where its video is linked. */
export function chooseRank(studio: Studio, rank: number): void {
  showRank(studio, rank);
  if (!activeRow(studio).sourceId) bringIntoView(studio, '.rank-original', 'center');
}

/** The creator has chosen the number of ranks, which no fit is to change again. */
export function keepCount(project: RankingProject): void {
  // An earlier fit is deleted along with the switch, so its stored result does not outlive the
  // count it was made for.
  project.autoFitEnabled = false;
  delete project.autoFit;
}

/**
 * A button without data-rank gives Number(undefined), which is NaN, and falls back to the active
 * rank; "3" gives 3. Ranks start at 1, so the 0 that would also fall back is no rank.
 */
const rankOf = (studio: Studio, button: HTMLElement) => Number(button.dataset.rank) || studio.active;

/** A button that names a rank acts on that one. */
function followButton(studio: Studio, button: HTMLElement): void {
  // Without a rank of its own the button acts on the active row, and playback and preview are left
  // as they are.
  if (button.dataset.rank) showRank(studio, rankOf(studio, button));
}

function addRank(studio: Studio): void {
  // The new project has to be in place first: keepCount must mark that one, and its count is the
  // number of the added rank. Going from five ranks to six selects 6.
  studio.project = rankingAddRow(studio.project);
  keepCount(studio.project);
  selectRank(studio, studio.project.count);
  changedVisibly(studio);
  studio.context.toast(`${studio.project.count}위를 추가했어요.`);
}

function removeRank(studio: Studio, button: HTMLElement): void {
  const rank = rankOf(studio, button);
  studio.project = rankingRemoveRow(studio.project, rank);
  keepCount(studio.project);
  // The same number may now stand for another row or lie past the end. With five ranks and rank 5
  // active, removing one leaves four, so the selection is made again.
  selectRank(studio, studio.active);
  changedVisibly(studio);
  studio.context.toast(`${rank}위를 뺐어요. (현재 순위: ${studio.project.count}개)`);
}

async function importOriginal(studio: Studio, button: HTMLElement): Promise<void> {
  // Asked before followButton, which repaints: a button that has been taken out of the page no
  // longer has the ancestor that closest looks for.
  const isInProduction = button.closest('.rank-production') !== null;
  followButton(studio, button);
  try {
    // The finally block runs after a failure too, so the creator gets back to the production view
    // either way, and the error still reaches the caller.
    await importLinkedOriginal(studio);
  } finally {
    // The progress block has taken the view away.
    if (isInProduction && !isDisposed(studio)) showProduction(studio);
  }
}

/**
 * Buttons repeated in the list of ranks carry their rank and go through rankOf or followButton.
 * The others, such as find and disconnect, mean the active row.
 */
export const sceneClicks: StudioClick[] = [
  onRankAction('next', studio => showRank(studio, nextRank(studio.project, studio.active))),
  onRankAction('add-rank', addRank),
  onRankAction('remove-rank', removeRank),
  onRankAction('disconnect', studio => {
    clearRowVideo(activeRow(studio));
    changedVisibly(studio);
  }),
  onRankAction('source', (studio, button) => {
    followButton(studio, button);
    pickOriginal(studio);
  }),
  onRankAction('find', studio => findClip(studio)),
  onRankAction('search-add', (studio, button) => findClip(studio, rankOf(studio, button))),
  onRankAction('auto-populate', handleAutoPopulate),
  onRankAction('review-settings', studio => bringIntoView(studio, '.rank-scenes', 'start')),
  onRankAction('enlarge-source', studio => viewAddedSource(studio, activeRow(studio).id)),
  onRankAction('youtube', importOriginal),
  onRankAction('quality-all', upgradeOriginals),
  { attribute: 'data-rank-edit', run: editScene },
  { attribute: 'data-rank-view', run: viewAddedSource },
];

/**
 * Runs at every keystroke. A half-typed link yields no video id and leaves the row's video alone,
 * and so does another form of the link to the same video. Only a different id clears the video,
 * the texts and the catalog duration, which belonged to the previous one.
 */
function typeLink(studio: Studio, { value }: HTMLInputElement): void {
  const row = activeRow(studio);
  const videoId = youtubeVideoId(value);
  if (videoId && videoId !== youtubeVideoId(row.youtubeUrl)) {
    clearRowVideo(row);
    beginTexts(row, '', '');
    delete row.catalogDuration;
  }
  // Stored even when no id can be read from it, so the row keeps exactly what has been typed so
  // far.
  row.youtubeUrl = value;
  changed(studio, `link:${row.id}`);
}

/** What each field of a row is in the row's scene edit. */
const inSceneEdit = {
  // An emptied title also resets the flag: "" is stored with false, any other text with true.
  label: (headline: unknown) => ({ headline, _globalHeadlineEdited: Boolean(headline) }),
  note: (caption: unknown, scene: SceneEdit) => typedCaption(scene, String(caption)),
  start: (start: unknown) => ({ start }),
  end: (end: unknown) => ({ end }),
};

function typeRowField(studio: Studio, field: HTMLInputElement): void {
  // The cast is not checked at run time. A new data-rank-row field needs an entry in inSceneEdit,
  // or the call below throws for a row that has a scene edit.
  const name = field.dataset.rankRow as keyof typeof inSceneEdit;
  const value = controlValue(field);
  const row = activeRow(studio);
  // The object is built before Object.assign writes it, so givenTexts still sees the row without
  // the new value.
  Object.assign(row, { given: givenTexts(row), [name]: value });
  const scene = ownScene(row);
  if (scene) {
    const { displayTranslation: stored } = scene;
    // The second source wins over the first, so the stored translation goes through switchedOff
    // whichever field was typed. Without a stored one the value stays undefined.
    Object.assign(scene, inSceneEdit[name](value, scene), { displayTranslation: stored && switchedOff(stored) });
  }
  const isTime = typeof value === 'number';
  if (isTime) studio.project.autoFitEnabled = false;
  studio.previewKind = 'scene';
  changed(studio, `row:${row.id}:${name}`);
  // For a time, the preview jumps to the typed second: 15 in a video of 12 seconds shows second
  // 12. The clamp affects the preview alone, and the row keeps 15.
  drawActiveRow(studio, isTime ? clamp(value, 0, row.duration) : undefined);
}

/** While a number is typed, its first digits mean another second: only what it ends as can drop the editor's cuts. */
function settleRange(studio: Studio, { dataset }: HTMLInputElement): void {
  // The selector in sceneChanges lets through just these two names, so whatever is not start is
  // end.
  const bound = dataset.rankRow === 'start' ? 'start' : 'end';
  const row = activeRow(studio);
  // Reports an edit only if cuts were dropped, under the same group that typeRowField used for the
  // typing.
  if (dropOutgrownCuts(row, bound)) changedVisibly(studio, `row:${row.id}:${bound}`);
}

async function takeFile(studio: Studio, input: HTMLInputElement): Promise<void> {
  // Taken out before the input is emptied, as that clears its list of files. A cancelled choice
  // gives no file and ends here without taking the lock.
  const file = input.files?.[0];
  // The same file can be chosen again.
  input.value = '';
  if (file) await whileLocked(studio, () => attach(studio, file, composed(file.name)));
}

export const sceneInputs: StudioField[] = [
  { field: '.rank-link', run: typeLink },
  { field: '[data-rank-row]', run: typeRowField },
];

/**
 * The browser sends a change event when an edit is committed, not at each keystroke, so these
 * handlers see the finished value.
 */
export const sceneChanges: StudioField[] = [
  {
    field: '.rank-link',
    // typeLink has already stored the link without repainting; the scene is painted once the link
    // is complete.
    run(studio) {
      studio.previewKind = 'scene';
      paintWithStill(studio);
    },
  },
  { field: '[data-rank-row="start"], [data-rank-row="end"]', run: settleRange },
  { field: '.rank-file', run: takeFile },
];
