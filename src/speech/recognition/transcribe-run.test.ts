import { expect, test } from 'vitest';
import { type RunTools, runHighlights } from './transcribe-run';
import type { WorkerReport, WorkerRequest } from './worker-protocol';

const loud = new Float32Array(1600).fill(0.1);
const request: WorkerRequest = {
  audio: new Float32Array(),
  chunked: true,
  rangeEnd: 60,
  duration: 100,
  language: 'auto',
  transcript: [],
  transcriptComplete: false,
  transcriptOnly: true,
  offset: 0,
  resumeAt: 0,
};

/** Runs on a recogniser that hears "네" at the start of every window. */
async function run(changes: Partial<WorkerRequest>, readAudio: RunTools['readAudio'] = async () => loud) {
  const reports: WorkerReport[] = [];
  const windows: [number, number][] = [];
  const languages: string[] = [];
  let open = 0;
  const dispose = async () => void open--;
  await runHighlights(
    { ...request, ...changes },
    {
      // Messages are copies, as between threads.
      post: report => reports.push(structuredClone(report)),
      async readAudio(start, end) {
        windows.push([start, end]);
        return readAudio(start, end);
      },
      async openRecogniser() {
        open++;
        return {
          async recognise(_samples, language) {
            languages.push(language);
            return [{ text: ' 네', timestamp: [0, null] }];
          },
          dispose,
        };
      },
      async openEmbedder() {
        open++;
        return { embed: async text => (text.startsWith('query: A ') ? [1, 0] : [text.length % 7, 1]), dispose };
      },
      async dropDownloadedModels() {},
    },
  );
  expect(open).toBe(0);
  return { reports, windows, languages, last: reports.at(-1) };
}

test.for<[Partial<WorkerRequest>, [number, number][]]>([
  [
    {},
    [
      [0, 25],
      [25, 50],
      [50, 60],
    ],
  ],
  [
    { resumeAt: 30 },
    [
      [30, 55],
      [55, 60],
    ],
  ],
  [
    { offset: 10 },
    [
      [10, 35],
      [35, 60],
    ],
  ],
  [{ offset: 10, resumeAt: 80, transcript: [{ start: 11, end: 12, text: '네' }] }, []],
  [{ rangeEnd: 20, duration: 12.5 }, [[0, 12.5]]],
])('%j is heard in windows of 25 seconds', async ([changes, expected]) => {
  const { reports, windows, languages, last } = await run(changes);
  expect(windows).toEqual(expected);
  expect(languages).toEqual(expected.map(() => 'auto'));
  const heard = reports.filter(({ type }) => type === 'transcript');
  expect(heard).toHaveLength(expected.length + 1);
  expect(last).toMatchObject({ type: 'done', engine: 'whisper-tiny-word-fp32-q8-v2' });
});

test('silent windows are passed over, and a window that fails leaves what came before it', async () => {
  const { reports, last, languages } = await run({}, async start => {
    if (start === 50) throw new Error('음성을 읽지 못했어요.');
    return start ? loud : new Float32Array(1600).fill(0.0009);
  });
  expect(languages).toHaveLength(1);
  expect(reports.filter(({ type }) => type === 'transcript')).toMatchObject([
    { processedUntil: 25, segments: [] },
    { processedUntil: 50, segments: [{ start: 25, end: 50, text: '네' }] },
  ]);
  expect(last).toEqual({ type: 'error', message: '음성을 읽지 못했어요.' });
});

test('silence from start to end is stored as a complete transcript before the run fails', async () => {
  const { reports, last } = await run({}, async () => new Float32Array(1600));
  expect(reports.at(-2)).toEqual({ type: 'transcript', segments: [], complete: true, processedUntil: 60 });
  expect(last).toMatchObject({
    type: 'error',
    message: expect.stringContaining('말소리를 인식하지 못했어요.'),
    code: 'speech',
  });
});

test('too little to choose from is said in a sentence', async () => {
  const { last } = await run({ transcriptOnly: false, count: 2 });
  expect(last).toMatchObject({
    type: 'error',
    message: expect.stringContaining('추천할 만큼의 대본을 얻지 못했어요.'),
  });
});

test('a sample that is left over after the last whole window is not recognised', async () => {
  const { windows, reports } = await run({ offset: 7.2, rangeEnd: 32.2 + 1 / 16_000 });
  expect(windows).toEqual([[7.2, 32.2]]);
  expect(reports.at(-2)).toMatchObject({ complete: true, processedUntil: expect.closeTo(32.2) });
});
