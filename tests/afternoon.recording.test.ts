/*
 * Plays one long session in the studio, in the order in which the steps depend on each other:
 * transcribe, choose a section, correct and translate the texts, add music and a voice, export.
 * Speech recognition is replaced by the fixed sentences in heard, and a local server answers the
 * studio's requests. The result is judged twice: recordOf reads the settings kept with the export,
 * and examine measures the sound and picture of the downloaded file.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { startServer } from '../simulator/server/server';
import { studioServer } from '../simulator/server/studio';
import type { EditorOutput } from '../src/model/editor-output';
import { newVisitor, openStudio, pickVideo, setTime, told } from './app';
import { installSpeechModel, sentence } from './speech-model';

/** Whenever the film speaks: where it had no words, the studio would listen again. */
const heard = [
  ...sentence(1, '오늘은 김치찌개를 저와 함께 끓여볼게요.'),
  ...sentence(6, '김치는 미리 썰어 두면 편해요.'),
  ...sentence(11, '돼지고기를 먼저 볶아야 맛있어요.'),
  ...sentence(16, '국물은 쌀뜨물로 내면 훨씬 진해요.'),
  ...sentence(20.6, '마지막에 두부를 넣고 끓여요.'),
];

/** What the studio keeps of the newest finished video, without its file. */
const recordOf = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<Omit<EditorOutput, 'blob'>>((resolve, reject) => {
        const opening = indexedDB.open('kovimbra-editor-outputs');
        opening.onerror = reject;
        opening.onsuccess = () => {
          // getAll returns the records in the order of their keys, and the last one is taken as
          // the newest.
          const reading = opening.result.transaction('outputs').objectStore('outputs').getAll();
          reading.onsuccess = () => {
            // The blob is left out because the rest has to travel from the page to the test as
            // serialised data.
            const { blob: _, ...record } = reading.result.at(-1);
            resolve(record);
          };
        };
      }),
  );

/** The loudness of a finished file second by second, and how much of each band of its picture is as bright as text. */
const examine = (page: Page, file: Buffer, bands: [top: number, bottom: number][]) =>
  page.evaluate(
    async ({ base64, bands }) => {
      // The file arrives as base64 text for the same reason: arguments of evaluate are serialised.
      const blob = await (await fetch(`data:video/webm;base64,${base64}`)).blob();
      // Decoding converts the sound to the rate of the context, so 8000 samples are one second,
      // whatever rate the file has.
      const sound = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(await blob.arrayBuffer());
      const loudness = Array.from({ length: Math.ceil(sound.duration) }, (_, second) => {
        // Second 4 covers the samples 32,000 to 39,999. The last second may be shorter, which is
        // why the sum is divided by the number of samples really there.
        const samples = sound.getChannelData(0).subarray(8000 * second, 8000 * (second + 1));
        return Math.sqrt(samples.reduce((sum, level) => sum + level * level, 0) / samples.length);
      });

      const player = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(blob) });
      await new Promise(resolve => player.addEventListener('loadeddata', resolve, { once: true }));
      // The listener is set before the jump to second 2, so the event can't pass unnoticed, and
      // drawing waits until that picture is ready.
      await new Promise(resolve => {
        player.addEventListener('seeked', resolve, { once: true });
        player.currentTime = 2;
      });
      const { videoWidth: width, videoHeight: height } = player;
      const surface = new OffscreenCanvas(width, height).getContext('2d');
      surface?.drawImage(player, 0, 0);
      const texts = bands.map(([top, bottom]) => {
        const rows = Math.round((bottom - top) * height);
        const { data } = surface?.getImageData(0, Math.round(top * height), width, rows) ?? { data: [] };
        // Four values make a pixel, and every fourth index is its red one. Red and green must both
        // be above 120; blue isn't looked at, so yellow text counts as bright just as white text
        // does.
        const isBright = (_: number, at: number) => at % 4 === 0 && Math.min(data[at] ?? 0, data[at + 1] ?? 0) > 120;
        // The share of bright pixels in the band: 3,000 of 100,000 give 0.03, which passes the
        // limit of 0.02 used below.
        return Array.from(data).filter(isBright).length / (width * rows);
      });
      return { loudness, texts };
    },
    { base64: file.toString('base64'), bands },
  );

test('an afternoon: from what is said to a short with texts, translation, music and a voice', async () => {
  const studio = studioServer();
  const server = await startServer({ root: 'public', routes: studio.routes });
  onTestFinished(() => server.close());
  const visitor = await newVisitor();
  await installSpeechModel(visitor, heard);
  const page = await openStudio(visitor);
  // Points the studio at the local server before a step asks for texts or a voice.
  await page.evaluate(address => localStorage.setItem('kovimbra-catalog-server-v1', address), server.url);
  const openTab = (name: string) => page.tap(`#editor [data-tab="${name}"]`);
  // By key: the next fold can scroll to where the last one was, and a tap this soon would be taken for its second.
  const unfold = (name: string) => page.press(`[data-fold="${name}"] > summary`, 'Enter');

  await pickVideo(page, 'public/assets/sample.mp4');
  await page.waitForSelector('#editor :text("음성 쉼표 맞춤 구간 3개를 찾았어요")');

  // The end is moved to 0:29 before listening, so that the range reaches past the last sentence,
  // which starts at 20.6.
  await setTime(page, 'end', '0:29');
  await openTab('caption');
  await page.tap('[data-edit="caption-asr"]');
  await told(page, 'Whisper 단어 시간표와 색상 강조를 적용했어요.');

  await openTab('trim');
  await page.tap('.rec-play[data-rec-preview="1"]');
  await setTime(page, 'end', '0:15');

  await openTab('caption');
  await unfold('cues');
  await unfold('cue-0');
  // Replaces the first word of the first subtitle in the chosen section: '돼지고기를 먼저 볶아야 맛있어요.'
  // becomes '소고기를 먼저 볶아야 맛있어요.', which the record has to show later.
  await page.fill('[data-cue-index="0"][data-cue-word="0"]', '소고기를');
  await page.fill('#edit-headline', '엄마의 찌개 비법');
  await page.tap('[data-edit="recommend-reinterpretation"]');
  await told(page, '추천 2 하단 해설을 추천문구로 바꿨어요.');
  const first = await page.inputValue('#edit-reinterpretation');
  await page.tap('[data-edit="rerecommend-reinterpretation"]');
  await told(page, '추천 2 하단 해설을 새 문구로 재추천했어요.');
  const commentary = await page.inputValue('#edit-reinterpretation');
  // Asking again must give a different text. The second one is kept, to be found in the exported
  // record.
  expect(commentary).not.toBe(first);

  await unfold('language');
  // Translated after the corrections, so the English texts are made from the changed headline and
  // subtitle.
  await page.tap('[data-quick-translate="en"]');
  await told(page, '영어 제목·자막을 적용했어요.');

  await openTab('trim');
  await page.tap('[data-bgm-action="toggle-collapse"]');
  await page.tap('[data-bgm-preset="midnight-ambient"]');
  await page.tap('[data-bgm-mode="mix"]');
  await openTab('caption');
  await page.tap('[data-edit="dubbing"]');
  // Both come to lie where the last tap was.
  await page.press('[data-dub="generate"]', 'Enter');
  // The selector matches once the button is enabled, so this line also waits until the voice has
  // been made.
  await page.press('[data-dub="apply"]:enabled', 'Enter');
  await page.waitForSelector('.dubbing-dialog', { state: 'detached' });

  await page.tap('#editor [data-edit="export"]');
  // Starts to listen for the download before the tap that causes it, or a quick one could be
  // missed.
  const download = page.waitForEvent('download');
  await page.tap('.export-result [data-edit="save-export"]');
  const file = readFileSync(await (await download).path());

  const { snapshot } = await recordOf(page);
  expect(snapshot).toMatchObject({
    start: snapshot.recommendations?.[1]?.start,
    end: 15,
    headline: '엄마의 찌개 비법',
    reinterpretationNote: commentary,
    outputLanguage: 'en',
    bgm: { preset: 'midnight-ambient', mode: 'mix' },
    dubbing: { language: 'en' },
  });
  expect(snapshot.subtitleCues?.[0]?.text).toBe('소고기를 먼저 볶아야 맛있어요.');
  // The dots belong to the name: the translations are stored flat, under the path of the text they
  // replace.
  const { 'subtitleCues.0.text': subtitle, headline } = snapshot.displayTranslation?.texts ?? {};
  expect(`${headline} ${subtitle}`).toMatch(/^[a-z ]+$/);

  // Bands are given as shares of the height, from the top. In a picture 1,280 pixels high, the
  // first one runs from row 128 for 192 rows.
  const { loudness, texts } = await examine(page, file, [
    [0.1, 0.25],
    [0.66, 0.8],
    [0.82, 0.92],
    [0.95, 1],
  ]);
  // Headline, subtitle and commentary; below them is nothing.
  expect(texts.map(share => share > 0.02)).toEqual([true, true, true, false]);
  // The voice ends before the short does, and leaves the last second to the music.
  const [voice = 0, music = 0] = [loudness[1], loudness[4]];
  expect(voice).toBeGreaterThan(0.02);
  expect(music).toBeGreaterThan(0.001);
  // The voice is measured in second 1 and the music by itself in second 4. With a voice at 0.08
  // the music has to stay below 0.04, so it is heard but doesn't drown the words.
  expect(music).toBeLessThan(voice / 2);
});
