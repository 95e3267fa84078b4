/*
 * Presses the editor's speech, recommendation, translation and dubbing buttons while no model can
 * be loaded and no server answers, and expects a result or a message from each.
 */
import { expect, test } from 'vitest';
import { editVideo, newVisitor, openStudio, told } from './app';

test('without a server and a speech model every button works or says why not', async () => {
  const visitor = await newVisitor();
  await visitor.route('**/models/**', route => route.fulfill({ status: 404 }));
  const page = await openStudio(visitor);
  // Nothing is expected to listen on this port, so requests fail at the connection itself, before
  // there is any answer.
  await page.evaluate(() => localStorage.setItem('kovimbra-catalog-server-v1', 'http://127.0.0.1:1'));
  await editVideo(page, 'public/assets/sample.mp4');

  await page.click('#editor [data-tab="caption"]');
  await page.click('[data-edit="caption-asr"]');
  await told(page, '음성 인식 모델이 아직 설치되지 않았어요.');
  await page.click('[data-edit="recommend-reinterpretation"]');
  await told(page, '대사에서 추천문구를 찾지 못했어요.');
  // The recommendation above had no spoken words to work with. The typed caption supplies some, so
  // the headline can be recommended without a model or a server.
  await page.fill('#edit-caption', '묵은 김치로 끓이는 찌개');
  await page.click('[data-edit="recommend-headline"]');
  await told(page, '상단 제목을 추천 제목으로 바꿨어요.');
  expect(await page.inputValue('#edit-headline')).not.toBe('');

  await page.click('[data-fold="language"] > summary');
  await page.click('[data-quick-translate="en"]');
  await told(page, 'AI 서버에 연결하지 못했어요.');
  await page.click('[data-edit="dubbing"]');
  await page.click('[data-dub="generate"]');
  await page.waitForSelector('.dubbing-dialog [role="alert"]:text("AI 서버에 연결하지 못했어요.")');
});
