/*
 * Takes one video through import, trimming, cutting, undo, export and saving, and closes the
 * browser between the steps. The variable for the page is shared: switching off replaces it with a
 * page on the same profile, and the helpers read it anew at each call. The length on the export
 * button is the thread through the test, compared before and after each closing and at last with
 * the saved file. That file is then measured inside the browser and used as a new source.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { drag, editVideo, hideForAMoment, newDevice, newProfile, openStudio } from './app';

/** Length of picture and sound in seconds, the loudest sample, and the colour of the picture near both ends. */
async function examine(page: Page, file: Buffer) {
  // Arguments to the page have to be serializable, so the file travels as base64 and becomes a
  // blob again there.
  return page.evaluate(async base64 => {
    const blob = await (await fetch(`data:video/webm;base64,${base64}`)).blob();
    // Decoding resamples to the rate of the context, so 8000 Hz keeps the samples few while the
    // duration stays the same.
    const sound = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(await blob.arrayBuffer());
    const loudest = sound.getChannelData(0).reduce((most, level) => Math.max(most, Math.abs(level)), 0);

    const player = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(blob) });
    const seek = (time: number) =>
      new Promise(resolve => {
        // Listening starts before the jump, so that its event cannot be missed.
        player.addEventListener('seeked', resolve, { once: true });
        player.currentTime = time;
      });
    await new Promise(resolve => player.addEventListener('loadeddata', resolve, { once: true }));
    const length = player.duration;
    const surface = new OffscreenCanvas(1, 1).getContext('2d');
    const colourAt = async (time: number) => {
      await seek(time);
      const { videoWidth: width, videoHeight: height } = player;
      // A flat band, from 10 to 90 percent of the width and from 36 to 41 percent of the height,
      // is squeezed into a single pixel. In a picture 1000 pixels high these are the rows 360 to
      // 410.
      surface?.drawImage(player, 0.1 * width, 0.36 * height, 0.8 * width, 0.05 * height, 0, 0, 1, 1);
      const [red = 0, green = 0] = surface?.getImageData(0, 0, 1, 1).data ?? [];
      return red > green ? 'red' : 'green';
    };
    // The two calls must run one after the other, because they share one player and one surface.
    // The distance of 0.2 seconds keeps both clear of the very first and last frames.
    const colours = [await colourAt(0.2), await colourAt(length - 0.2)];
    return { length, soundLength: sound.duration, loudest, colours };
  }, file.toString('base64'));
}

test('from a picked video to a saved short, on a device that is switched off at every step', async () => {
  const profile = newProfile();
  let page = await openStudio(await newDevice(profile));
  // The button reads like "00:00~00:10 영상 만들기 (총 10.0초)". What follows "총 " is "10.0초)", from
  // which parseFloat takes 10.
  const kept = async () =>
    Number.parseFloat((await page.innerText('#editor [data-edit="export"]')).split('총 ')[1] ?? '');
  /** Seconds of the short, which are the same after the browser has closed in the middle of its work. */
  const confirmed = async () => {
    // Closing before this mark appears could lose the latest change, and the comparison would then
    // fail for the wrong reason.
    await page.waitForSelector('.editor-save:text("보관됨")');
    const seconds = await kept();
    await switchOff();
    expect(await kept()).toBe(seconds);
    return seconds;
  };
  const play = () => page.locator('.export-result-video').evaluate((video: HTMLVideoElement) => video.play());
  // Only what the profile has stored survives this. The work is opened again from its card, and
  // the enabled export button tells that the editor is ready.
  const switchOff = async () => {
    await page.context().close();
    page = await openStudio(await newDevice(profile), '#projects');
    await page.tap('.card-text');
    await page.waitForSelector('#editor [data-edit="export"]:enabled');
  };

  await editVideo(page, 'public/assets/sample.mp4');
  await switchOff();
  expect(await kept()).toBe(10);

  await drag(page, '[data-trim-edge="end"]', -50);
  const dragged = await confirmed();
  expect(dragged).toBeLessThan(7);

  await page.tap('[data-rec-toggle-transcript="0"]');
  await page.tap('[data-rec-cue-split="0:1"]');
  await page.waitForSelector('[data-rec-cue-del="0:2"]');
  // Measured after the split and before the deletion, so that the difference is due to the deleted
  // cue alone.
  const whole = await kept();
  await page.tap('[data-rec-cue-del="0:1"]');
  await expect.poll(() => page.isVisible('.video-caption')).toBe(false);
  const cut = await confirmed();
  expect(cut).toBeLessThan(whole - 1);

  // A tap ends before the page has heard of it.
  await page.tap('[data-trim="undo"]');
  await expect.poll(kept).toBe(whole);
  expect(await confirmed()).toBe(whole);
  // The browser has closed after the cut and again after the undo, so the steps of undo and redo
  // must themselves have been stored, not just the current state.
  await page.tap('[data-trim="redo"]');
  await expect.poll(kept).toBe(cut);
  expect(await confirmed()).toBe(cut);

  await drag(page, '[data-trim-edge="start"]', 25);
  const seconds = await kept();
  expect(seconds).toBeLessThan(cut);

  const startExport = async () => {
    await page.tap('#editor [data-edit="export"]');
    // The pattern accepts 1% to 99% and neither 0% nor 100%, so the export is under way and
    // unfinished when the test interrupts it.
    await expect.poll(() => page.innerText('#export-percent')).toMatch(/^[1-9]\d?%/);
  };
  await startExport();
  await hideForAMoment(page);
  expect(await page.innerText('#toast')).toMatch(/^내보내기가 중단됐어요/);
  await startExport();
  await switchOff();
  expect(await kept()).toBe(seconds);
  // An export that was cut off halfway leaves no result to offer, while the edits remain.
  expect(await page.isVisible('.editor-recovery')).toBe(false);

  await page.tap('#editor [data-edit="export"]');
  await page.waitForSelector('.export-result', { timeout: 30_000 });
  await play();
  await switchOff();
  // This time the export had finished before the browser closed, so its result can be opened again
  // without a second export.
  await page.tap('[data-edit="resume-export"]');
  await play();
  await expect
    .poll(() => page.innerText('#export-preview-status'))
    .toBe('재생이 끝났어요. 다시 보거나 파일로 저장하세요.');

  // The wait is set up before the tap and awaited after it; the other way round, the event could
  // pass before anyone listens.
  const download = page.waitForEvent('download');
  await page.tap('.export-result [data-edit="save-export"]');
  const saved = join(profile, (await download).suggestedFilename());
  await (await download).saveAs(saved);
  const file = readFileSync(saved);
  await page.waitForSelector('#export-save-status[data-state="saved"]');
  // Examining needs a live page, so it comes before the next closing.
  const { length, soundLength, loudest, colours } = await examine(page, file);
  await switchOff();
  expect(await page.innerText('.editor-recovery span')).toMatch(/^저장됨 · sample\./);
  expect(Math.abs(length - seconds)).toBeLessThan(0.1);
  expect(Math.abs(soundLength - seconds)).toBeLessThan(0.1);
  expect(loudest).toBeGreaterThan(0.01);
  // Red near the start and green near the end show that the picture moves on through the recording
  // instead of standing still.
  expect(colours).toEqual(['red', 'green']);

  // The short serves as a source in turn.
  page = await openStudio(await newDevice());
  await editVideo(page, saved);
  // With its default of two digits, toBeCloseTo allows a difference of less than 0.005 seconds.
  expect(Number(await page.getAttribute('#video-scrub', 'max'))).toBeCloseTo(length);
});
