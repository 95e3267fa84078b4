/*
 * Runs speech recognition in page workers on synthetic recordings: from audio to subtitle lines,
 * through a stop and a resumption, with a stored transcript, and into failures. Tests that watch
 * workers call countWorkers before the run, because the global Worker is looked up when a run
 * starts one. They expect zero once the run has settled, whether it succeeded, failed or was
 * stopped.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { speak, wavFile } from '../../../simulator/phone/voice';
import { subtitleCues } from '../transcript/ai-highlights-data';
import { findAiHighlights, type HighlightOptions } from './ai-highlights';

/** The recogniser hears it in four windows of 25 s and one of 20. */
const duration = 120;
const talk = recording();

/** Two minutes with a sentence in each window of a run that begins at `from`, where the recogniser hears its words. */
function recording(from = 0): Blob {
  const lines = Array.from({ length: 5 }, (_, index) => ({
    text: '오늘은 조금 다른 이야기를 해 볼게요.',
    start: from + index * 25 + 0.5,
    end: from + index * 25 + 3,
  }));
  return new Blob([wavFile(speak(lines, duration, 'Sohee'))]);
}

/** The workers that the page has started and not ended. */
function countWorkers(): () => number {
  // A set, not a counter: a stopped run terminates its worker twice, on the abort and on the way
  // out, and the second deletion changes nothing.
  const running = new Set<Worker>();
  const Original = Worker;
  vi.stubGlobal(
    'Worker',
    class extends Original {
      constructor(...options: ConstructorParameters<typeof Worker>) {
        super(...options);
        running.add(this);
      }
      override terminate(): void {
        running.delete(this);
        super.terminate();
      }
    },
  );
  // Runs after a failed test as well, so the next one starts from the original Worker.
  onTestFinished(() => void vi.unstubAllGlobals());
  return () => running.size;
}

test('an audio file becomes subtitle lines, window by window', async () => {
  const workers = countWorkers();
  const progress: string[] = [];
  const heard: [seconds: number, words: number, complete: boolean][] = [];
  const { segments, engine } = await findAiHighlights(talk, {
    duration,
    transcriptOnly: true,
    onProgress: ({ message }) => progress.push(message),
    onTranscript: (segments, complete, until) => heard.push([until, segments.length, complete]),
  });
  expect(engine).toBe('whisper-tiny-word-fp32-q8-v2');
  expect(heard).toEqual([
    [25, 1, false],
    [50, 2, false],
    [75, 3, false],
    [100, 4, false],
    [120, 5, false],
    [120, 5, true],
  ]);
  expect([...new Set(progress)]).toEqual([
    '기기에서 음성을 읽는 중…',
    '음성 인식 모델을 준비합니다.',
    '음성을 자막으로 읽을 준비 중…',
    ...[0, 25, 50, 75, 100].map(start => `${start}초 / 120초 음성 분석 중`),
  ]);
  // These are the recogniser's words, not the spoken sentence, so what is tested is their number
  // and times.
  const text = '안녕하세요 여러분 hello';
  expect(subtitleCues(segments)).toMatchObject(
    [0, 25, 50, 75, 100].map(start => ({ text, start: start + 0.5, end: start + 3 })),
  );
  // Word times count from the start of the source: the second window begins at 25, and its first
  // word 0.5 s later.
  expect(segments[1]?.words?.map(({ start }) => start)).toEqual([25.5, 26.2, 27.4]);
  expect(workers()).toBe(0);
});

test('a run that was stopped goes on where it was, and ends with the same transcript', async () => {
  const workers = countWorkers();
  const talk = recording(4.5);
  // These 113 s make four windows of 25 and one of 13, with borders at 29.5, 54.5, 79.5 and 104.5.
  const options = { duration, range: { start: 4.5, end: 118 }, transcriptOnly: true as const };
  const whole = await findAiHighlights(talk, options);
  expect(whole.segments.map(({ start }) => start)).toEqual([5, 30, 55, 80, 105]);

  const stop = new AbortController();
  const kept: Partial<HighlightOptions> = {};
  const stopped = findAiHighlights(talk, {
    ...options,
    signal: stop.signal,
    // Stopping inside the callback drops the worker's later messages, so kept holds just the first
    // window: one segment, and 29.5 to go on from.
    onTranscript(transcript, _complete, resumeAt) {
      Object.assign(kept, { transcript, resumeAt });
      stop.abort();
    },
  });
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError', message: 'AI 분석을 중지했어요.' });
  expect(workers()).toBe(0);
  expect(kept).toMatchObject({ resumeAt: 29.5, transcript: { length: 1 } });

  const untils: number[] = [];
  // transcriptComplete has to be false: the kept segment isn't empty, so by default it would count
  // as the whole transcript and be returned at once.
  const resumed = await findAiHighlights(talk, {
    ...options,
    ...kept,
    transcriptComplete: false,
    onTranscript: (_segments, _complete, until) => untils.push(until),
  });
  expect(resumed).toEqual(whole);
  expect(untils).toEqual([54.5, 79.5, 104.5, 118, 118]);
});

test('what is known is not recognised again', async () => {
  const workers = countWorkers();
  const transcript = [{ start: 1, end: 2, text: '저장된 문장' }];
  // An empty blob can't be decoded, so success shows that the source was not read.
  const stored = await findAiHighlights(new Blob(), { duration, transcript, transcriptOnly: true });
  expect(stored.segments).toEqual(transcript);
  expect(stored.segments[0]).not.toBe(transcript[0]);
  expect(workers()).toBe(0);
});

test('clips are picked by what is said in them', async () => {
  const texts = [
    'Empty greetings, introductions, advertisements, thanks, repetitive filler, or routine unimportant details.',
    'A useful practical tip, an important lesson, or a clear explanation of how to solve a problem.',
  ];
  const transcript = texts.map((text, index) => ({ start: index * 30, end: index * 30 + 20, text }));
  const picked = await findAiHighlights(new Blob(), { duration, transcript, count: 3, length: 30 });
  // Three clips are asked for, but arrays must match in length, so the filler sentence at 0 must
  // not appear. The one clip begins 0.15 s before its sentence at 30.
  expect(picked).toMatchObject({
    engine: 'multilingual-e5-small-q8-v2',
    requested: 3,
    clips: [{ headline: texts[1], hookCandidates: [texts[1]], start: 29.85 }],
  });
});

// test.for hands over a row as one argument, hence the array pattern below. Sources are functions,
// so a large one is built only when its case runs.
test.for<[name: string, source: () => Blob | Promise<Blob>, options: Partial<HighlightOptions>, sentence: string]>([
  [
    'a silent',
    () => new Blob([wavFile(new Float32Array(16_000))]),
    {},
    '말소리를 인식하지 못했어요. 음성이 있는 원본으로 다시 시도해주세요.',
  ],
  [
    'a damaged',
    () => talk.slice(3000),
    {},
    '이 원본의 음성을 읽을 수 없어요. AAC 음성이 있는 MP4 파일로 시도해주세요.',
  ],
  ['an empty', () => new Blob(), {}, '이 원본의 음성을 읽을 수 없어요. AAC 음성이 있는 MP4 파일로 시도해주세요.'],
  ['a soundless', soundlessFilm, {}, '말소리를 인식하지 못했어요. 음성이 있는 원본으로 다시 시도해주세요.'],
  [
    'a long',
    () => talk,
    { duration: 700, range: { start: 0, end: 30 } },
    '10분을 넘는 원본의 분할 분석은 Android 앱에서 실행해주세요.',
  ],
  [
    'a short but large',
    () => new Blob([new Uint8Array(100 * 1024 ** 2 + 1)]),
    {},
    '100MB를 넘는 원본의 분할 분석은 Android 앱에서 실행해주세요.',
  ],
  [
    'a secretly long',
    () => new Blob([wavFile(new Float32Array(601 * 16_000))]),
    {},
    '10분을 넘는 원본은 Android 앱에서 분석해주세요.',
  ],
  ['an endless', () => talk, { duration: 21_601 }, '원본은 6시간 이하로 선택해주세요.'],
  ['a known but empty', () => talk, { transcriptComplete: true }, '저장된 자막이 없어요. 음성을 다시 읽어주세요.'],
])('%s source says what is wrong', async ([, source, options, sentence]) => {
  const workers = countWorkers();
  // The row's options come last so that they can replace the usual duration. The secretly long
  // source keeps 120, passes the first check and fails after decoding, at 601 s.
  const run = findAiHighlights(await source(), { duration, transcriptOnly: true, ...options });
  await expect(run).rejects.toThrow(sentence);
  expect(workers()).toBe(0);
});

/** A film with no track of sound. */
async function soundlessFilm(): Promise<Blob> {
  const address = new URL('../../render/recording/test-sources/no-sound.mp4', import.meta.url);
  return (await fetch(address)).blob();
}
