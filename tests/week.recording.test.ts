/*
 * Makes seven shorts in one long visit, each by another route, and then opens every one of them
 * from the finished list to compare its start, headline and title. The helpers stand for the
 * stages of a short: shape cuts and letters it, make exports it, entitle names it in the download
 * step, and save stores it. All steps share one page and its storage, and the cards are addressed
 * by position, so a step that is moved, added or dropped changes what the later indexes mean.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { editVideo, newVisitor, openStudio, setTime } from './app';
import { putIntoPhone } from './phone';
import { watchRoad } from './road';

const READY = '#editor [data-edit="export"]:enabled';
const HEADLINE = '#edit-headline';
const TITLE = '#youtube-upload-title';
const CARDS = '[data-card]';

async function write(page: Page, headline: string): Promise<void> {
  await page.click('#editor [data-tab="caption"]');
  await page.fill(HEADLINE, headline);
  // Leaving the field ends the keyboard mode of the editor. Waiting for that keeps the next click
  // from meeting a layout that is still changing.
  await page.locator(HEADLINE).blur();
  await page.waitForSelector('#editor:not(.keyboard-editing)');
}

/** Gives the short of the open editor a second of its source, and a headline. */
async function shape(page: Page, start: number, headline: string): Promise<void> {
  await page.waitForSelector(READY);
  await page.click('#editor [data-tab="trim"]');
  await setTime(page, 'start', String(start));
  // The range is one second long: a start of 8 gives an end of 9, and the closing loop reads this
  // start back as 0:08.0.
  await setTime(page, 'end', String(start + 1));
  await write(page, headline);
}

async function make(page: Page): Promise<void> {
  await page.click(READY);
  // The result appears only when the export is through, so this waits for up to a minute.
  await page.waitForSelector('.export-result', { timeout: 60_000 });
}

/** Goes on to the download step, and writes a title over the one of the earlier take, or of the phone's model. */
async function entitle(page: Page, way: string, title: string, earlier?: string): Promise<void> {
  await page.click(way, { timeout: 60_000 });
  await page.waitForSelector('body[data-page="upload"]');
  // A short made from an earlier one must bring that one's title along. Without an earlier title
  // the model writes one, and the test waits for it to finish, since a text that arrives late
  // could replace the typed title.
  if (earlier) expect(await page.inputValue(TITLE)).toBe(earlier);
  else await page.waitForSelector('#upload-copy-status:has-text("AI가 작성했어요")');
  await page.fill(TITLE, title);
}

const GO_ON = '[data-edit="workflow-export"]';

async function save(page: Page): Promise<void> {
  await page.click('[data-action="workflow-save-output"]');
  await page.waitForSelector('[data-action="workflow-save-output"]:enabled');
}

async function openProject(page: Page, name: string): Promise<void> {
  await page.click('[data-nav="projects"]:visible');
  // The text may match any part of a card, so the name has to single out one project.
  await page.click(`.card:has-text("${name}") .card-text`);
  await page.waitForSelector(READY);
}

async function closeEditor(page: Page): Promise<void> {
  await page.keyboard.press('Escape');
  // Waits until no dialog at all is open, because one that is left would lie over the page and
  // catch the next click.
  await page.waitForSelector('dialog[open]', { state: 'detached' });
}

/** Opens the finished videos, the newest first. */
async function openFinished(page: Page, count: number): Promise<void> {
  await page.click('.workflow-shortcuts [data-flow-jump="2"]');
  await page.click('[data-saved-library-tab="finished"]');
  // Cards are picked by their position afterwards. In a list that is still filling, the same index
  // could mean another video.
  await expect.poll(() => page.locator(CARDS).count()).toBe(count);
}

test('a week on a phone: seven shorts, each saved another way, lead back to their own work and texts', async () => {
  const visitor = await newVisitor();
  await watchRoad(visitor);
  await putIntoPhone(visitor);
  const page = await openStudio(visitor);

  // On the editor's result sheet.
  await editVideo(page, 'public/assets/sample.mp4');
  await shape(page, 2, '월요일');
  await make(page);
  await page.click('.export-result [data-edit="save-export"]');
  await page.waitForSelector('#export-save-status[data-state="saved"]');
  await entitle(page, GO_ON, '월요일 제목');

  // In the download step.
  await openProject(page, 'sample');
  await shape(page, 8, '화요일');
  await make(page);
  await entitle(page, GO_ON, '화요일 제목');
  await save(page);

  // Made again from the first file.
  await openFinished(page, 2);
  // With the newest first, index 0 is Tuesday's short and index 1 is Monday's. Only the headline
  // is changed here, which is why Wednesday is expected to start at 0:02.0 just like Monday.
  await page.click('[data-saved-video-edit] >> nth=1');
  await page.waitForSelector(READY);
  await write(page, '수요일');
  await make(page);
  await entitle(page, GO_ON, '수요일 제목', '월요일 제목');
  await save(page);

  // The latest short of the project is corrected, and not made again.
  await openProject(page, 'sample');
  // This changes the project after its export. Tuesday's card must later open with the corrected
  // headline, while its title stays the one that was typed before.
  await write(page, '화요일 저녁');
  await closeEditor(page);

  // From a film that another app has shared.
  const film = { videoUrl: '/assets/template-sample.mp4', videoName: '바다.mp4', videoMime: 'video/mp4' };
  // The editor was closed just before, so the enabled export button that shape waits for belongs
  // to the shared film. No project is opened by hand.
  await page.evaluate(video => window.phone?.share(video), film);
  await shape(page, 3, '목요일');
  await make(page);
  await entitle(page, GO_ON, '목요일 제목');
  await save(page);

  // Once more after its file was deleted.
  await openProject(page, '바다');
  await shape(page, 6, '금요일');
  await make(page);
  await entitle(page, GO_ON, '금요일 제목');
  await save(page);
  await openFinished(page, 5);
  // Five videos are saved by now, and index 0 is Friday's. Deleting it leaves four, and the save
  // from the download step below has to bring it back, or the seven at the end would not be
  // reached.
  await page.click('[data-saved-video-delete] >> nth=0');
  await page.click('[data-saved-video-confirm-delete]');
  await expect.poll(() => page.locator(CARDS).count()).toBe(4);
  await page.click('.workflow-shortcuts [data-flow-jump="6"]');
  await save(page);

  // By the batch maker.
  await openProject(page, '바다');
  await shape(page, 9, '토요일');
  await page.click('#editor [data-tab="trim"]');
  await page.click('[data-trim="add-range"]');
  await page.click('[data-trim="make-added-each"]');
  // The click in entitle waits for up to a minute for the enabled button, which covers the making
  // of the batch. Neither this short nor the ranking is saved by hand, yet both are counted among
  // the seven.
  await entitle(page, '[data-batch-upload]:enabled', '토요일 제목');

  // As a ranking.
  await page.click('.workflow-shortcuts [data-route="ranking-shorts"]');
  await page.fill('[data-rank-field="subtitle"]', '일요일');
  await page.uncheck('[data-rank-card="enabled"]');
  for (const name of ['red', 'blue']) {
    await page.setInputFiles('.rank-file', `simulator/site/clips/${name}.mp4`);
    // The editors of other places are inert and left out, so the end of one second goes to the
    // clip that was just added.
    await page.fill('.rank-editing:not([inert]) [data-rank-row="end"]', '1');
    if (name === 'red') await page.click('[data-rank-action="next"]');
  }
  await page.click('[data-rank-action="produce"]');
  await entitle(page, '[data-rank-action="upload"]', '일요일 제목');

  // Runs from the newest to the oldest, because each index is also the position of the card. An
  // empty start marks the ranking, which has no trim to compare, and a headline is given only
  // where it differs from the day, as on Tuesday.
  const week: [day: string, start: string, headline?: string][] = [
    ['일요일', ''],
    ['토요일', '0:09.0'],
    ['금요일', '0:06.0'],
    ['목요일', '0:03.0'],
    ['수요일', '0:02.0'],
    ['화요일', '0:08.0', '화요일 저녁'],
    ['월요일', '0:02.0'],
  ];
  for (const [index, [day, start, headline = day]] of week.entries()) {
    await openFinished(page, week.length);
    await page.click(`[data-saved-video-edit] >> nth=${index}`);
    if (!start) {
      await expect.poll(() => page.inputValue('[data-rank-field="subtitle"]')).toBe(day);
      // The ranking takes the place of the list, so the list is opened again before its upload
      // button is used. Closing the editor, in the other case, uncovers the list as it was.
      await openFinished(page, week.length);
    } else {
      await page.waitForSelector(READY);
      expect(await page.inputValue('[data-trim-time="start"]')).toBe(start);
      await page.click('#editor [data-tab="caption"]');
      expect(await page.inputValue(HEADLINE)).toBe(headline);
      await closeEditor(page);
    }
    await page.click(`[data-saved-video-upload] >> nth=${index}`);
    await page.waitForSelector('body[data-page="upload"]');
    expect(await page.inputValue(TITLE)).toBe(`${day} 제목`);
  }

  // The project of the first three stays where the work on it was left.
  await openProject(page, 'sample');
  // Monday's and Wednesday's shorts were opened after Tuesday's and start at 2 seconds. The
  // project must still show Tuesday's 8.
  expect(await page.inputValue('[data-trim-time="start"]')).toBe('0:08.0');
});
