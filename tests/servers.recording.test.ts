import { expect, onTestFinished, test } from 'vitest';
import { startStandIns } from '../simulator/server/stand-ins';
import { featured } from '../simulator/site/featured';
import { publicPage } from '../simulator/site/public-pages';
import { videoSite } from '../simulator/site/site';
import { connectOriginal, newVisitor } from './app';
import { watchRoad } from './road';
import { allowSignIn, passOn, SIGN_IN_STUDIO, signIn } from './sign-in';
import { installSpeechModel, sentence } from './speech-model';

/** A guide in three chapters, of which no short tells more than one. It lasts as long as the film speaks. */
const heard = [
  ...sentence(0.8, '1번 김치는 볶아야 국물이 진해집니다.'),
  ...sentence(4.6, '2번 신맛은 설탕으로 줄여야 맛있습니다.'),
  ...sentence(8.4, '3번 두부는 맨 마지막에 넣어야 국물이 훨씬 부드럽습니다.'),
];

test('with servers a found video becomes three shorts, a written upload text and a series in the calendar', async () => {
  const site = videoSite({ size: 0 });
  const { catalog, account, close } = await startStandIns({ site });
  onTestFinished(close);
  const visitor = await newVisitor();
  await watchRoad(visitor);
  await visitor.route('https://www.youtube.com/**', route => route.fulfill(publicPage(site, route.request().url())));
  await allowSignIn(visitor, account.url);
  await passOn(visitor, `${catalog.url}/`);
  // At 0.6 s a word the sentences end at 3.8, 7.6 and 13.2 s, which leaves 0.8 s of silence
  // between one and the next.
  await installSpeechModel(visitor, heard);
  const page = await visitor.newPage();
  const downloads: string[] = [];
  page.on('download', file => downloads.push(file.suggestedFilename()));
  await page.goto(SIGN_IN_STUDIO);

  await page.click('.workflow-shortcuts [data-flow-jump="1"]');
  await page.waitForSelector('#app-youtube-query');
  await page.click('[data-action="youtube-api-config"]');
  await page.click('#sheet summary');
  await page.fill('[name="server"]', catalog.url);
  await page.press('[name="server"]', 'Enter');
  await page.click(`[data-app-save="${featured.talk}"]`);
  await page.waitForSelector('[data-app-save][aria-pressed="true"]');
  await page.click('.workflow-shortcuts [data-flow-jump="2"]');
  await page.click(`[data-source-shorts="${featured.talk}"]`);
  await connectOriginal(page, 'simulator/site/clips/purple.mp4');

  await page.click('[data-action="workflow-batch"]');
  await page.click('#batch-submit');
  await page.waitForSelector('[data-batch-action="open-saved"]:enabled', { timeout: 90_000 });
  expect(await page.textContent('#batch-summary-count')).toMatch(/^3 \/ 3개 완성/);
  // The names are joined in the order in which the downloads began, so this also checks that the
  // shorts come out in the order of the chapters.
  expect(downloads.join()).toMatch(/김치.*신맛.*두부/);

  // Counting starts at 0, so this is the second short, the one about 신맛 that the written title
  // must name.
  await page.click('[data-batch-upload] >> nth=1');
  await page.waitForSelector('#upload-copy-status:has-text("로그인")');
  await signIn(page);
  await page.click('#sheet [data-action="close-sheet"]');
  await page.click('[data-action="upload-copy-ai"]');
  await page.waitForSelector('#upload-copy-status:has-text("AI가 작성했어요.")');
  expect(await page.inputValue('#youtube-upload-title')).toContain('신맛');

  await page.click('#app-nav-back');
  await page.click('[data-batch-action="plan-series"]');
  await page.click('#creator-series-form [type="submit"]');
  // It lies where the last press was, and a click this soon would be taken for its second tap.
  await page.press('#creator-series-confirm [type="submit"]', 'Enter');
  // The form lies screens below the posts that it has made.
  const topOfPost = async () => (await page.locator('#creator-day-box [data-record]').boundingBox())?.y;
  await expect.poll(topOfPost).toBeGreaterThan(0);
  await page.click('[data-creator-play] >> nth=0');
  await page.locator('.video-viewer video').evaluate((video: HTMLVideoElement) => video.play());
  await page.keyboard.press('Escape');
  await page.click('[data-target-uploaded="true"] >> nth=0');
  await page.waitForSelector('[data-target-uploaded="false"]');
  await page.click('.brand');
  // One of the three posts was marked as uploaded, which leaves two to upload.
  await page.waitForSelector('.home-entry:has-text("올릴 것 2편"):has-text("올린 것 1편")');
});
