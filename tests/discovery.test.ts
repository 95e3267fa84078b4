/*
 * Tests finding videos and channels against simulated public pages and a catalog server that can
 * push changes or go offline. Most tests start with a visitor who has both, then enter the
 * server's address by hand or have it stored before the page opens. The small helpers wait for
 * something visible, such as a count, a notice or a focused list, before the next step acts.
 */
import type { BrowserContext, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { startStandIns } from '../simulator/server/stand-ins';
import { publicPage } from '../simulator/site/public-pages';
import { videoSite } from '../simulator/site/site';
import { newVisitor, openStudio, told } from './app';
import { putIntoPhone } from './phone';

const site = videoSite({ size: 600 });

/** A visitor who reaches the site's public pages and one catalog server, whose address is not entered yet. */
async function visitorWithServer() {
  const { catalog, close } = await startStandIns({ site });
  const visitor = await newVisitor();
  // The pages are closed before their server, so that none is still connected to it when it stops.
  onTestFinished(async () => {
    await visitor.close();
    await close();
  });
  await visitor.route('https://www.youtube.com/**', route => route.fulfill(publicPage(site, route.request().url())));
  return { visitor, catalog };
}

/**
 * An init script runs before the page's own scripts on every load, so the studio finds the address
 * at its very start.
 */
const enterAddress = (visitor: BrowserContext, address: string) =>
  visitor.addInitScript(server => localStorage.setItem('kovimbra-catalog-server-v1', server), address);

const counted = (page: Page, text: string) => page.waitForSelector(`#app-search-counts:has-text("${text}")`);
const titles = (page: Page) => page.locator('.video-cards h3').allTextContents();
/**
 * This matches the button's whole text, so a button that shows anything else or more doesn't count
 * as idle.
 */
const idle = (page: Page) => page.waitForSelector('#app-youtube-search-form button:text-is("검색")');

const FILTERS = 'summary:has-text("정렬·필터")';

/**
 * Filling the field moves the focus there. Focused results are therefore those of this search and
 * not left over from the one before.
 */
async function search(page: Page, words: string): Promise<void> {
  await idle(page);
  await page.fill('#app-youtube-query', words);
  await page.press('#app-youtube-query', 'Enter');
  await page.waitForSelector('#app-youtube-results:focus');
}

async function add(page: Page, text: string, outcome: string): Promise<void> {
  await page.fill('#interest-quick-add-form input', text);
  await page.click('#interest-quick-add-form button');
  await told(page, outcome);
}

test('on a small screen a topic leaves its chip under the finger, and words bring their results to the top', async () => {
  const page = await openStudio(await newVisitor({ viewport: { width: 360, height: 640 } }), '#discover');
  const topOf = (selector: string) => page.locator(selector).evaluate(element => element.getBoundingClientRect().top);
  const chip = '[data-app-topic="26"]';
  await idle(page);
  const before = await topOf(chip);
  await page.click(chip);
  await page.waitForSelector('#app-youtube-results:focus');
  // The same distance from the top before and after means that the page didn't move under the
  // finger.
  expect(await topOf(chip)).toBe(before);
  await search(page, '빵');
  expect(await topOf('#app-youtube-results')).toBeLessThan(200);
});

test('from the examples of a first visit to a source from the server, also offline and in a second window', async () => {
  const { visitor, catalog } = await visitorWithServer();
  const page = await openStudio(visitor, '#discover');
  const second = await openStudio(visitor, '#discover');
  await counted(page, '표시 20개 / 불러온 결과 20개 · 누적 123개');
  await counted(second, '누적 123개');
  await page.waitForSelector('text=아직 받은 자료가 없어 예시를 보여드려요.');
  await page.click('[data-app-copy="example001x"]');
  await told(page, '예시 항목이라 실제 영상이 없어요.');

  await page.click('[data-action="youtube-api-config"]');
  await page.click('#sheet summary');
  // Nothing is expected to listen at this port, so the connection fails and the form has to say
  // so. The right address can then be entered in the same sheet.
  await page.fill('[name="server"]', 'http://127.0.0.1:1');
  await page.press('[name="server"]', 'Enter');
  await page.waitForSelector('[data-catalog-status]:has-text("입력한 주소 연결 실패")');
  await page.fill('[name="server"]', catalog.url);
  await page.press('[name="server"]', 'Enter');
  await told(page, '서버에 연결하고 자료를 받았어요.');
  // Only the first window was given the address. The second has to receive the videos without any
  // step of its own.
  for (const window of [page, second]) await window.waitForSelector('[data-catalog-metadata="sim1-video1"]');
  await second.close();

  await page.click('[data-action="app-search-more"]');
  await counted(page, '불러온 결과 40개');
  const before = await titles(page);
  // The fold stays open over the restart below.
  await page.click(FILTERS);
  await page.click('[data-action="app-search-refresh"]');
  await counted(page, '불러온 결과 20개');
  // The refresh goes back from 40 results to 20, and they have to be different ones: the title
  // that led the list before is gone.
  expect(await titles(page)).not.toContain(before[0]);

  // From here on the server doesn't answer, so after the reload the search and its filters have to
  // work with what was received before.
  catalog.faults.offline = true;
  await page.reload();
  await search(page, '부엌');
  await counted(page, '표시 8개');
  // Ticking the box only shows a note. The results go from eight to one when the conditions are
  // applied.
  await page.check('#app-search-cc');
  await page.waitForSelector('#app-search-apply-note:has-text("조건을 바꿨어요.")');
  await page.click('[data-action="app-search-apply"]');
  await counted(page, '표시 1개');
  await page.click('[data-app-save]');
  await page.waitForSelector('.find-kind:has-text("★ 저장됨")');
  await page.click('[data-app-detail]');
  await page.click('#sheet [data-app-use]');
  await page.waitForURL('**/#shorts-create');
  // Examples were shown, copied and searched beside real videos, but none of their ids may have
  // been asked of the server.
  expect(catalog.dataset.requests.join()).not.toContain('example');
});

test('pushed changes wait for a typed word and an open list of choices, and take no tap away', async () => {
  const { visitor, catalog } = await visitorWithServer();
  await enterAddress(visitor, catalog.url);
  const page = await openStudio(visitor, '#discover');
  await page.waitForSelector('[data-catalog-metadata="sim1-video1"]');
  // A first change with nothing open or typed shows that pushed changes arrive without a reload.
  catalog.dataset.setViews('sim1-video1', 4321);
  await page.waitForSelector('[data-video-metadata="sim1-video1"]:has-text("4,321회")');

  await idle(page);
  await page.click(FILTERS);
  await page.click('#app-search-country + button');
  catalog.dataset.add({ id: 'pushed-0001', title: '고르는 동안 온 영상', duration: 9 });
  await told(page, '영상 목록 1건을 업데이트했어요.');
  // The notice has proved that the video arrived, so its absence means that the list is waiting
  // for the open choices to close.
  expect(await titles(page)).not.toContain('고르는 동안 온 영상');
  await page.click('[data-themed-close]');
  await page.waitForSelector('[data-catalog-metadata="pushed-0001"]');

  await idle(page);
  // The word is left unfinished while two videos arrive. Typing its last syllable afterwards shows
  // that the field kept both its focus and its text.
  await page.locator('#app-youtube-query').pressSequentially('고양');
  catalog.dataset.add(...[2, 3].map(number => ({ id: `pushed-000${number}`, title: '새 고양이', duration: 9 })));
  await told(page, '영상 목록 2건을 업데이트했어요.');
  await page.keyboard.type('이');
  // The press takes the focus from the field, which gives the waiting list its chance. Holding for
  // 300 milliseconds leaves time for an update between press and release, and a card replaced in
  // between would get no click.
  await page.click('[data-app-detail="sim1-video1"]', { delay: 300 });
  await page.waitForSelector('#sheet[open] [data-video-detail="sim1-video1"]');
  await page.waitForSelector('[data-catalog-metadata="pushed-0002"]');
  expect(await page.inputValue('#app-youtube-query')).toBe('고양이');
});

test('channels are followed three ways, lead to similar ones, and back returns to the sheet', async () => {
  const { visitor, catalog } = await visitorWithServer();
  await enterAddress(visitor, catalog.url);
  const page = await openStudio(visitor, '#discover');
  await page.click('[data-app-follow-channel="sim2-video1"]');
  await told(page, '‘골목 산책자’ 채널을 관심채널로 등록했어요!');
  await page.click('[data-find-tab="channels"]');
  // The second and third way of following: a link to the channel, then a link to one of its
  // videos. The first was the button on a video's card.
  await add(page, 'youtube.com/channel/UCsimulated-channel-0001', '‘느린 부엌’ 채널을 추가했어요.');
  await add(page, 'https://youtu.be/sim4-short1', '‘마당의 네 발’ 채널을 추가했어요.');
  await page.click('[data-feed-exclude="sim1-video1"]');
  await page.waitForSelector('#channel-videos :text("표시 20개 / 전체 27개 영상 · 1개 제외")');

  await page.click('#feed-channel + button');
  await page.click('.themed-dialog button:has-text("마당의 네 발")');
  await page.click('[data-channel-similar]');
  await page.waitForSelector('#similar-channels-status:has-text("‘마당의 네 발’와 비슷한")');
  await page.click('[data-similar-follow="0"]');
  // Three channels were followed above, and this similar one makes four.
  await page.waitForSelector('#similar-open-followed-btn:has-text("(4개)")');
  await page.click('[data-similar-search-channel="1"]');
  await page.waitForSelector('#app-youtube-results .video-card');
  await page.click('#app-nav-back');
  // Back has to open the sheet with the new state of its first channel. Pressing that one again
  // leads to the feed.
  await page.click('[data-similar-follow="0"]:has-text("✓ 관심채널 등록됨")');
  await told(page, '관심 채널 영상 목록을 열었어요.');

  await page.click('[data-feed-save] >> nth=0');
  await told(page, '저장했어요.');
  await page.click('[data-flow-jump="2"]');
  await page.click('[data-action="saved-interest-search"]');
  await told(page, '관심영상 기준으로 검색했어요.');
  await page.click('[data-flow-jump="1"]');
  await expect.poll(() => page.inputValue('#app-youtube-query')).toBe('');
});

test('a phone searches live without its server, follows handles and shared links, and delivers its slot', async () => {
  const { visitor, catalog } = await visitorWithServer();
  // Offline before the page opens, so nothing can come from the server. The videos have to be
  // collected from the public pages.
  catalog.faults.offline = true;
  await enterAddress(visitor, catalog.url);
  await putIntoPhone(visitor);
  const page = await openStudio(visitor, '#discover');
  // What the phone collects by itself takes the place of the examples.
  await page.waitForSelector('[data-catalog-metadata^="sim"]');
  await search(page, '김치찌개');
  expect((await titles(page))[0]).toContain('김치찌개');

  await page.click('[data-find-tab="channels"]');
  await add(page, '@alley-walker', '‘골목 산책자’ 채널을 추가했어요.');
  // The shared text has words around its link and is never typed: sharing has to fill the form, so
  // that only its button is left to press.
  await page.evaluate(() => window.phone?.share({ text: '이 채널 봐 https://youtube.com/@yard-paws' }));
  await page.click('#channel-add-form button');
  await told(page, '‘마당의 네 발’ 채널을 추가했어요.');

  catalog.faults.offline = false;
  // Bringing the server back changes nothing about the browser's own connection, so the test sends
  // the event itself.
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await expect.poll(() => catalog.dataset.slots.length).toBeGreaterThan(0);
});
