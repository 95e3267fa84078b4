/*
 * Walks one long way through the studio in a simulated phone: from a shared link to a ranking, its
 * finished video, the video's originals, its draft and its calendar entry, and then back to the
 * home page. `reach` checks the page and what lies over it, and `back` takes one step back and
 * then does the same check. The watch and the phone are set up before openStudio, since their
 * scripts act on pages opened afterwards.
 */
import { expect, test } from 'vitest';
import { newVisitor, openStudio } from './app';
import { putIntoPhone } from './phone';
import { watchRoad } from './road';

const LINK = '[data-card="sim4-short1"]:has-text("마당의 강아지")';
const VIEWER = '.video-viewer video';

test('on a phone a shared link, a ranking and its day in the calendar lie on one way, which leads back home', async () => {
  const visitor = await newVisitor();
  await watchRoad(visitor);
  await putIntoPhone(visitor);
  const page = await openStudio(visitor);
  /** Waits for a page, and for what is open over it; without that, until nothing is. */
  async function reach(route: string, over?: string): Promise<void> {
    await page.waitForSelector(`body[data-page="${route}"]`);
    await (over ? page.waitForSelector(over) : page.waitForSelector('dialog[open]', { state: 'detached' }));
  }
  async function back(route: string, over?: string): Promise<void> {
    // True means that the studio has used the step itself. The last line of the test expects
    // false, as nothing is left to go back to at home.
    expect(await page.evaluate(() => window.phone?.back())).toBe(true);
    await reach(route, over);
  }

  await page.waitForSelector('main h1');
  await page.evaluate(() => window.phone?.share({ text: '이거 봐 https://youtu.be/sim4-short1' }));
  await page.fill('#youtube-project-form [name="title"]', '마당의 강아지');
  await page.fill('#youtube-project-form [name="caption"]', '순위 영상에 쓰기');
  await page.click('#youtube-project-form button');
  await page.waitForSelector(LINK);

  await page.click('.workflow-shortcuts [data-route="ranking-shorts"]');
  await page.click('[data-rank-action="short-ranking"]');
  await page.fill('.rank-finder input', '강아지');
  await page.click('[data-finder-id="sim4-short1"]');
  await page.click('[data-finder-id="sim4-short2"]');
  // The page asked for is the one already open: this step leaves only the finder.
  await back('ranking-shorts');
  await page.fill('[data-rank-field="subtitle"]', '강아지 둘');
  await page.click('[data-rank-action="produce"]');
  // The video is produced in the meantime, hence the two minutes.
  await page.click('text=완성된 영상 목록 보기', { timeout: 120_000 });

  await page.click('[data-saved-video-original]');
  await page.click('[data-original-inspect="play"] >> nth=0');
  await reach('saved', VIEWER);
  // Two layers lie over the page, and each step takes off one: first the viewer, then the list of
  // originals.
  await back('saved', '#completed-originals');
  expect(await page.innerText('#completed-originals')).toMatch(/sim4-short1.*sim4-short2/s);
  await back('saved');

  await page.click('[data-saved-video-edit]');
  await page.waitForSelector('text=✓ 완성된 영상');
  expect(await page.inputValue('[data-rank-field="subtitle"]')).toBe('강아지 둘');
  await page.click('.rank-quick [data-rank-edit] >> nth=0');
  await reach('ranking-shorts', '#editor [data-edit="export"]:enabled');
  // The first step closes the editor over the draft, the second returns from the draft to the
  // saved videos.
  await back('ranking-shorts');
  await back('saved');

  await page.click('[data-saved-video-calendar]');
  await page.click('#creator-post-form [type="submit"]');
  await page.click('[data-creator-play]');
  await reach('creator', VIEWER);
  await back('creator');
  await back('saved');
  await page.waitForSelector('[data-saved-video-calendar]:has-text("확인·수정")');
  // From here the steps undo the way in, through the ranking and the saved videos to the home
  // page.
  await back('ranking-shorts');
  await back('saved');
  await page.waitForSelector(LINK);
  await back('home');
  expect(await page.evaluate(() => window.phone?.back())).toBe(false);
});
