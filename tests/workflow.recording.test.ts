import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { connectOriginal, newVisitor, openStudio } from './app';

/** A machine can be too busy for one recording. */
const SLOW = { retry: 1, timeout: 120_000 };

test('a first visit leads from a template to a saved short, whose texts outlive a restart', SLOW, async () => {
  const page = await openStudio(await newVisitor({ permissions: ['clipboard-read', 'clipboard-write'] }));
  const nextStep = () => page.locator('main .button.next').allInnerTexts();
  await page.tap('[data-workflow-template-set="layout-paper"]');
  await page.waitForURL(/#shorts-create$/);
  await expect.poll(nextStep).toEqual(['원본 영상 선택']);
  await connectOriginal(page, 'simulator/site/clips/red.mp4');
  expect(await page.innerText('#workflow-original-help')).toBe('연결됨 · red');
  expect(await nextStep()).toEqual(['🎯 추천구간 최대 5개 생성']);

  await page.tap('#workflow-waveform-recommend');
  await page.tap('#editor [data-edit="export"]:enabled');
  await page.getByRole('button', { name: '채널 선택·업로드로' }).tap({ timeout: 60_000 });
  await page.waitForSelector('#upload-copy-status:has-text("로그인")');
  const player = page.locator('[data-workflow-output-preview]');
  const seconds = await player.evaluate((video: HTMLVideoElement) => video.play().then(() => video.duration));
  const badge = () => page.innerText('[data-workflow-output-duration]');
  await expect.poll(badge).toContain(`재생 길이 ${Math.round(seconds)}초`);

  await page.fill('#youtube-upload-title', '첫 쇼츠');
  await page.fill('#youtube-upload-description', '\n설명 #쇼츠');
  await page.tap('[data-upload-copy="title"]');
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('첫 쇼츠');
  const download = page.waitForEvent('download');
  await page.tap('[data-action="workflow-save-output"]');
  const size = await player.evaluate(async ({ src }: HTMLVideoElement) => (await (await fetch(src)).blob()).size);
  expect(readFileSync(await (await download).path())).toHaveLength(size);

  await page.reload();
  await player.evaluate((video: HTMLVideoElement) => video.play());
  expect(await page.inputValue('#youtube-upload-title')).toBe('첫 쇼츠');
  expect(await page.inputValue('#youtube-upload-description')).toBe('\n설명 #쇼츠');
  expect(await page.textContent('#upload-copy-status')).toBe('');
});
