/*
 * Records a short of two segments with a test voice, decodes the file and checks when it is loud
 * and when it is silent. The voice is prepared before the rendering, which takes no engine of its
 * own.
 */
import { expect, test } from 'vitest';
import { shortOf } from '../../language/testing';
import { renderVideo } from '../../render/recording/video-renderer';
import { recordingSound } from '../music-and-voice';
import { prepareDubbing } from './dubbing-store';
import { testEngine } from './testing';

/** Tenths of a second in which something is heard. */
async function loudTenths(file: Blob): Promise<number[]> {
  // Decoding resamples to the rate of the context, so at 8000 Hz a tenth of a second is 800
  // samples.
  const sound = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(await file.arrayBuffer());
  const samples = sound.getChannelData(0);
  return Array.from({ length: Math.floor(sound.duration * 10) }, (_, tenth) => tenth).filter(tenth =>
    samples.subarray(tenth * 800, tenth * 800 + 800).some(level => Math.abs(level) > 0.02),
  );
}

test('a recorded short speaks in each of its segments, and its source is silent', async () => {
  const project = shortOf(
    [
      { start: 0.2, end: 1.8, text: '안녕하세요 여러분' },
      { start: 3.2, end: 4.8, text: '반갑습니다 여러분' },
    ],
    {
      start: 0,
      end: 6,
      cuts: [
        { start: 0, end: 2 },
        { start: 3, end: 5 },
      ],
      aiLanguage: 'korean',
      ratio: '1:1',
      dubbing: { mode: 'translated', speaker: 'Sohee', language: 'ko' },
    },
  );
  await prepareDubbing(project, { generate: testEngine() });
  const source = await (await fetch(new URL('../../editor/export/fade-and-beep.webm', import.meta.url))).blob();
  const { blob } = await renderVideo(source, project, { sound: recordingSound });
  // Each segment begins with its sentence of 1.2 s; the source would beep half a second into each of its own.
  const loud = await loudTenths(blob);
  // The cuts 0–2 and 3–5 are joined, so the second sentence starts at 2.0 s and covers tenths 20
  // to 31.
  expect(loud).toEqual(expect.arrayContaining([3, 6, 9, 23, 26, 29]));
  // The tenths right after each sentence are left out as a margin.
  expect(loud.filter(tenth => (tenth > 14 && tenth < 19) || tenth > 34)).toEqual([]);
});
