/*
 * Drives the editor's dubbing dialog against a local server with the studio's routes. A voice is
 * made twice for one unchanged caption, and the server's record of started jobs must still hold a
 * single dub.
 */
import { expect, onTestFinished, test } from 'vitest';
import { startServer } from '../simulator/server/server';
import { studioServer } from '../simulator/server/studio';
import { editVideo, newVisitor, openStudio } from './app';

test('the studio server speaks a caption, and what it said once is not asked again', async () => {
  const studio = studioServer();
  const server = await startServer({ root: 'public', routes: studio.routes });
  onTestFinished(() => server.close());
  const page = await openStudio(await newVisitor());
  await page.evaluate(address => localStorage.setItem('kovimbra-catalog-server-v1', address), server.url);

  await editVideo(page, 'public/assets/sample.mp4');
  await page.click('#editor [data-tab="caption"]');
  await page.fill('#edit-caption', '오늘의 가장 멋진 장면을 함께 봐요');
  const voice = page.locator('#editor [data-edit="dubbing"]');
  const makeVoice = async () => {
    await voice.click();
    await page.click('[data-dub="generate"]');
    // An enabled apply button is taken as the sign that the voice is ready, for the click that
    // follows as well as for the count of jobs.
    await page.waitForSelector('[data-dub="apply"]:enabled');
  };
  await makeVoice();
  await page.click('[data-dub="apply"]');
  await page.waitForSelector('.dubbing-dialog', { state: 'detached' });
  expect(await voice.textContent()).toBe('더빙 음성 사용 중 · 목소리 변경');

  await makeVoice();
  // makeVoice has run twice by now, so a second 'dub' here would mean that the same words were
  // sent again.
  expect(studio.started.map(({ path }) => path)).toEqual(['dub']);
});
