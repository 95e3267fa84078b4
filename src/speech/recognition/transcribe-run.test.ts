import { expect, test } from 'vitest';
import { SPEECH_RATE } from '../sound/source-audio';
import type { RecognitionChunk } from '../transcript/ai-highlights-data';
import type { Hearing } from './hear-window';
import { type RunTools, runHighlights } from './transcribe-run';
import type { WorkerReport, WorkerRequest } from './worker-protocol';

/**
 * A chunked run over the first 60 of 100 seconds, which asks for its sound through readAudio and
 * so needs none here. Tests with chunked set to false hand over the sound in audio instead.
 */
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

/**
 * A word in every second but the first, and pauses of 0.3 s between them. Each word is a little louder than the one before
 * it.
 */
const talk = Float32Array.from({ length: 100 * SPEECH_RATE }, (_, at) => {
  // The word of second 25 sounds from 25.2 to 25.9 at a level of 0.1025.
  const time = at / SPEECH_RATE;
  return time > 1 && time % 1 >= 0.2 && time % 1 < 0.9 ? 0.1 + Math.floor(time) / 10_000 : 0;
});
const soundOf = async (start: number, end: number) => talk.slice(start * SPEECH_RATE, end * SPEECH_RATE);

/**
 * Hears the number of each word, which its loudness tells, a little earlier or later each time. It makes a dash of a word
 * that is cut off.
 */
function hearNumbers(samples: Float32Array, hearing: number): RecognitionChunk[] {
  // Finds where sound follows silence. The sample before the first counts as loud, so a word that
  // the start of the sound cuts through is skipped rather than taken for a whole one.
  const voiceAt = samples.findIndex((level, at) => level > 0.01 && (samples[at - 1] ?? 1) < 0.01);
  // A level of 0.1025 gives 25; rounding takes away what 32-bit samples lose.
  const first = Math.round(((samples[voiceAt] ?? 0) - 0.1) * 10_000);
  const seconds = (samples.length - voiceAt) / SPEECH_RATE;
  // Hearings are counted from 1, so odd ones are 0.1 s late and even ones 0.1 s early: the same
  // word never has quite the same time in two successive hearings.
  const shift = voiceAt / SPEECH_RATE + (hearing % 2 ? 0.1 : -0.1);
  // A sound from 25 to 27.5 has its first voice at 25.2 and 2.3 s left from there: that gives 25,
  // 26 and a dash, as the third word would need 2.69 s.
  return Array.from({ length: Math.ceil(seconds) }, (_, index) => ({
    text: index + 0.69 < seconds ? ` ${first + index}` : ' -',
    timestamp: [index + shift, Math.min(index + 0.7, seconds) + shift],
  }));
}

/**
 * A word without an end, as when an answer reaches its longest. hearWindow drops it, so it has to
 * be found in another hearing.
 */
const brokenOff = ({ timestamp: [start] }: RecognitionChunk): RecognitionChunk => ({
  text: ' -',
  timestamp: [start, null],
});

/**
 * Gets the words that were heard and the count of the hearing, from 1, and returns what shall
 * replace them; an empty object leaves all as it is.
 */
type Listen = (words: RecognitionChunk[], hearing: number) => Partial<Hearing>;

async function run(changes: Partial<WorkerRequest>, readAudio: RunTools['readAudio'] = soundOf, listen?: Listen) {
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
          async recognise(samples, language) {
            // push returns the new length, which serves as the count of this hearing.
            const words = hearNumbers(samples, languages.push(language));
            return { words, isStuck: false, ...listen?.(words, languages.length) };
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
  // Holds for runs that end in an error too, since those tests also come through here.
  expect(open).toBe(0);
  return { reports, windows, languages, last: reports.at(-1) };
}

/**
 * The upper number is left out: from 1 to 26 gives 1 to 25.
 */
const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => `${from + index}`);
const transcriptOf = (report?: WorkerReport) => (report && 'segments' in report ? report.segments : []);
const heardIn = (report?: WorkerReport) => transcriptOf(report).flatMap(({ text }) => text.split(' '));

test.for<[recogniser: string, listen?: Listen]>([
  ['hears everything'],
  ['leaves out the last sentence', (words, hearing) => (hearing % 2 ? { words: words.slice(0, -6) } : {})],
  ['stops after a few words', words => ({ words: words.slice(0, 4) })],
  ['leaves out what is said in the middle', words => ({ words: words.filter((_, at) => at < 5 || at > 11) })],
  [
    'breaks off in a word',
    words => ({ words: words.slice(0, 9).map((word, at) => (at < 8 ? word : brokenOff(word))) }),
  ],
  ['gets stuck at every first try', (_, hearing) => (hearing % 2 ? { words: [], isStuck: true } : {})],
])('a recogniser that %s: every word comes once, also one that a border cuts through', async ([, listen]) => {
  // Windows begin in the middle of a word: at 0.5, 25.5 and 50.5.
  const inPage = { chunked: false, audio: talk.slice(0.5 * SPEECH_RATE, 60 * SPEECH_RATE) };
  // The sound comes once through readAudio and once as a whole; both ways have to give the same
  // words.
  for (const place of [{ chunked: true }, inPage]) {
    const { reports, last } = await run({ ...place, offset: 0.5 }, soundOf, listen);
    expect(heardIn(last)).toEqual(numbers(1, 60));

    // The first transcript ends with the first window, at 25.5. A second run that goes on from
    // there must join its words to the stored ones without a gap or a repeat.
    const transcript = transcriptOf(reports.find(({ type }) => type === 'transcript'));
    const { last: resumed } = await run({ ...place, offset: 0.5, transcript, resumeAt: 25.5 }, soundOf, listen);
    expect(heardIn(resumed)).toEqual(numbers(1, 60));
  }
});

test('the word at a border is heard whole, also where windows are read one at a time', async () => {
  for (const place of [{}, { chunked: false, audio: talk.slice(0.5 * SPEECH_RATE, 60 * SPEECH_RATE) }]) {
    const { reports } = await run({ ...place, offset: 0.5 });
    // Word 25 sounds from 25.2 to 25.9, across the border at 25.5. It begins before the border, so
    // the first window already holds it whole, and 26 is left to the next.
    expect(heardIn(reports.find(({ type }) => type === 'transcript'))).toEqual(numbers(1, 26));
  }
});

test('a word after a pause begins where its sound does, and one inside a sentence where the recogniser heard it', async () => {
  // The sound begins 0.2 s into the second, but the first word is timed at 0.45. The next one
  // follows without a pause, so its time has to stay.
  const timed = (second: number): RecognitionChunk[] => [
    { text: ' first', timestamp: [second + 0.45, second + 0.6] },
    { text: ' next', timestamp: [second + 0.6, second + 1.1] },
  ];
  const { last } = await run({ rangeEnd: 10 }, soundOf, () => ({ words: numbers(2, 9).flatMap(text => timed(+text)) }));
  const words = transcriptOf(last).flatMap(({ words = [] }) => words);
  expect(words).toHaveLength(14);
  for (const [at, { start }] of words.entries()) {
    const second = Math.floor(start);
    // Words at odd places are those inside a sentence.
    if (at % 2) expect(start - second).toBeCloseTo(0.6);
    else expect(Math.abs(start - second - 0.2)).toBeLessThan(0.05);
  }
});

test('a greeting after a long pause begins where its sound does, even if it is heard in its middle', async () => {
  // Only the words of seconds 1 and 4 keep their sound. The greeting is timed at 4.82, which is
  // 0.62 s late: more than LATEST_TIME allows, but within LATEST_OPENING, which applies as the
  // word before is over at 3.2.
  const greeting = talk.map((level, at) => ([1, 4].includes(Math.floor(at / SPEECH_RATE)) ? level : 0));
  const { last } = await run(
    { rangeEnd: 6 },
    async (start, end) => greeting.slice(start * SPEECH_RATE, end * SPEECH_RATE),
    () => ({
      words: [
        { text: ' 끝났습니다.', timestamp: [1.2, 3.2] },
        { text: ' 안녕하세요.', timestamp: [4.82, 5.4] },
      ],
    }),
  );
  const starts = transcriptOf(last).map(({ start }) => start);
  expect(starts).toEqual([1.2, expect.closeTo(4.2, 1)]);
});

test('a range that ends before a word after a pause holds none of its sound, though ranges are kept in tenths', async () => {
  // Everything comes 0.06 s later, so words begin at 0.26. Rounded down to 0.2 a start lies before
  // the sound; rounded up to 0.3 it would leave 0.04 s of the word to a range that ends there.
  const later = talk.map((_, at) => talk[at - 0.06 * SPEECH_RATE] ?? 0);
  const readLater = async (start: number, end: number) => later.slice(start * SPEECH_RATE, end * SPEECH_RATE);
  const timed = (second: number): RecognitionChunk => ({ text: ' word', timestamp: [second + 0.45, second + 0.9] });
  const { last } = await run({ rangeEnd: 10 }, readLater, () => ({ words: numbers(2, 9).map(text => timed(+text)) }));
  const starts = transcriptOf(last).flatMap(({ words = [] }) => words.map(({ start }) => start % 1));
  expect(starts).toHaveLength(7);
  for (const start of starts) expect(start).toBeCloseTo(0.2);
});

test('a script without blanks and marks becomes short words, and none comes twice', async () => {
  // Each part lasts until the next begins, so neither a blank, a mark nor a pause parts them, and
  // only the length of a phrase can.
  const { last } = await run({ offset: 0.5 }, soundOf, words => ({
    words: words.map(({ text, timestamp: [start] }) => ({ text: text.trim(), timestamp: [start, start + 1] })),
  }));
  // Phrases may break anywhere, so the digits are compared in one string.
  expect(heardIn(last).join('')).toBe(numbers(1, 60).join(''));
  const words = transcriptOf(last).flatMap(({ words = [] }) => words);
  expect(Math.max(...words.map(({ start, end }) => end - start))).toBeLessThan(3.1);
});

test('a window with music as loud as its speech is heard three times at most, and one with nothing else twice', async () => {
  // It lasts 0.04 s, far less than LOUD_SECONDS, so a hearing that finds nothing else counts as in
  // vain. After the first hearing two such are allowed, which makes three.
  const madeUp: RecognitionChunk = { text: ' Yeah!', timestamp: [1.1, 1.14] };
  const { languages, last } = await run({ rangeEnd: 25 }, soundOf, (words, hearing) =>
    hearing > 1 ? { words: [madeUp], isStuck: true } : { words: words.filter((_, at) => at % 6 < 3) },
  );
  expect(heardIn(last)).toHaveLength(12);
  expect(languages).toHaveLength(3);

  // Without a single word, a sound longer than SHORT_SOUND is not worth the third start, and no
  // gaps are looked for.
  const music = await run({ rangeEnd: 25 }, soundOf, () => ({ words: [], isStuck: true }));
  expect(music.languages).toHaveLength(2);
});

test('a word or two alone are heard, even if only the third start finds them', async () => {
  // Three seconds are less than SHORT_SOUND, so all of NEW_STARTS are tried.
  const { last } = await run({ rangeEnd: 3 }, soundOf, (_, hearing) =>
    hearing < 3 ? { words: [], isStuck: true } : {},
  );
  expect(heardIn(last)).toEqual(numbers(1, 3));
});

test('the last word before a pause is kept, however long the recogniser takes it to be', async () => {
  // The windows end in pauses, at 25 and 50.
  const { last } = await run({}, soundOf, words => ({
    words: words.map(({ text, timestamp: [start, end] }, index) => ({
      text,
      timestamp: [start, index === words.length - 1 ? start + 2 : end],
    })),
  }));
  expect(heardIn(last)).toEqual(numbers(1, 60));
});

// Each pair is one call of readAudio. A window is followed by the LOOK_AHEAD of 2.5 s after its
// border, except where the range ends. A run resumed at 30 first reads back by CONTEXT_SECONDS, to
// 24.5; one resumed beyond its range reads nothing, and a source shorter than the range ends it
// early.
test.for<[Partial<WorkerRequest>, [number, number][]]>([
  [
    {},
    [
      // Each before what follows its border.
      [0, 25],
      [25, 27.5],
      [25, 50],
      [50, 52.5],
      [50, 60],
    ],
  ],
  [
    { resumeAt: 30 },
    [
      // The sentence that was cut off is heard whole.
      [24.5, 30],
      [30, 55],
      [55, 57.5],
      [55, 60],
    ],
  ],
  [
    { offset: 10 },
    [
      [10, 35],
      [35, 37.5],
      [35, 60],
    ],
  ],
  [{ offset: 10, resumeAt: 80, transcript: [{ start: 11, end: 12, text: '네' }] }, []],
  [{ rangeEnd: 20, duration: 12.5 }, [[0, 12.5]]],
])('%j is heard in windows of 25 seconds', async ([changes, expected]) => {
  const { reports, windows, languages, last } = await run(changes);
  expect(windows).toEqual(expected);
  const heard = reports.filter(({ type }) => type === 'transcript');
  // This recogniser leaves nothing out, so each window takes one hearing and one report; the last
  // report closes the transcript.
  expect(heard).toHaveLength(languages.length + 1);
  expect(last).toMatchObject({ type: 'done', engine: 'whisper-tiny-word-fp32-q8-v2' });
});

test('silent windows are passed over, and a window that fails leaves what came before it', async () => {
  const { reports, last, languages } = await run({}, async start => {
    // Whatever is read from 50 on fails, even the sound after the second window's border, and
    // still the words up to 50 have to be reported.
    if (start === 50) throw new Error('음성을 읽지 못했어요.');
    return start ? soundOf(start, 50) : new Float32Array(25 * SPEECH_RATE).fill(0.0009);
  });
  expect(languages).toEqual(['auto']);
  expect(reports.filter(({ type }) => type === 'transcript')).toMatchObject([
    { processedUntil: 25, segments: [] },
    { processedUntil: 50, segments: expect.any(Array) },
  ]);
  expect(heardIn(reports.findLast(({ type }) => type === 'transcript'))).toEqual(numbers(25, 50));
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
  // Three seconds hold just two words, 1 and 2.
  const { last } = await run({ transcriptOnly: false, count: 2, rangeEnd: 3 });
  expect(last).toMatchObject({
    type: 'error',
    message: expect.stringContaining('추천할 만큼의 대본을 얻지 못했어요.'),
  });
});

test('a sample that is left over after the last whole window is not recognised', async () => {
  // The only whole window reaches from 7.2 to 32.2, and the range ends one sample later.
  const { languages, reports } = await run({ offset: 7.2, rangeEnd: 32.2 + 1 / 16_000 });
  expect(languages).toHaveLength(1);
  expect(reports.at(-2)).toMatchObject({ complete: true, processedUntil: expect.closeTo(32.2) });
});
