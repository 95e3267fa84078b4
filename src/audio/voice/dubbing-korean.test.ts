/*
 * Exercises the path from a clip to its Korean voice: cues are fitted to the cuts, the script is
 * taken from subtitles, a transcript or recognition, translated where needed, and spoken by a test
 * engine. The first group checks the fitting alone with plain cues. The second runs the whole
 * preparation through `prepare`, which supplies a fixed translator and gathers the progress
 * messages, so a test can tell from them which steps ran.
 */
import { describe, expect, test, vi } from 'vitest';
import { captionAtTime } from '../../language/captions';
import { translateDisplayText } from '../../language/display-translation';
import { shortOf } from '../../language/testing';
import type { Translate } from '../../model/translation';
import type { HighlightOptions, Transcription } from '../../speech/recognition/ai-highlights';
import { alignCuesToCuts } from './dubbing-cues';
import { type KoreanDubbingOptions, type KoreanDubbingProgress, prepareKoreanDubbingClip } from './dubbing-korean';
import { dubbingProject } from './dubbing-project';
import { testEngine } from './testing';

const cue = (start: number, end: number, text: string, more: { hidden?: boolean } = {}) => ({
  start,
  end,
  text,
  ...more,
});

describe('cues on the cuts', () => {
  const cuts = [
    { start: 0, end: 10 },
    { start: 10, end: 20 },
  ];

  // Each row gives one cue and what is left of it. The cue from 19.96 keeps only 0.04 seconds
  // before the cut ends at 20 and is dropped. The one from 9 to 11 lies one second in each cut;
  // the earlier cut gets it, and it is not spoken twice.
  test.each([
    ['over the end', cue(19.5, 21, '끝'), [cue(19.5, 20, '끝')]],
    ['hardly inside', cue(19.96, 21, '끝'), []],
    ['half in each', cue(9, 11, '가운데'), [cue(9, 10, '가운데')]],
    ['a sound', cue(1, 2, '[음악]'), []],
    ['notes', cue(1, 2, '♪♪'), []],
    ['with marks', cue(1, 2, '>> 안녕하세요 [웃음] 🎉'), [cue(1, 2, '안녕하세요')]],
    ['hidden', cue(1, 2, '안녕', { hidden: true }), [cue(1, 2, '안녕', { hidden: true })]],
  ])('%s', (_, given, expected) => {
    expect(alignCuesToCuts([given], cuts)).toEqual(expected);
  });

  test('a cue inside another one keeps its text', () => {
    const aligned = alignCuesToCuts([cue(1, 5, '긴 말'), cue(2, 3, '짧은 말')], cuts);
    expect(aligned.map(({ text }) => text)).toEqual(['긴 말', '짧은 말']);
  });

  test('the shortest neighbours are joined, never past a cut or a length', () => {
    // Four cues must become three. The two one-character neighbours are joined, as that makes the
    // shortest text, and the result runs from 1 to 3. It is no longer hidden, because only one of
    // its halves was.
    const cues = [cue(0, 1, '가나다'), cue(1, 2, '라', { hidden: true }), cue(2, 3, '마'), cue(10, 11, '바')];
    expect(alignCuesToCuts(cues, cuts, { maxSegments: 3 })).toEqual([
      cue(0, 1, '가나다'),
      cue(1, 3, '라 마'),
      cue(10, 11, '바'),
    ]);
    // One segment is asked for but two remain: the cue at 10 belongs to the second cut, and
    // joining stops at that border.
    expect(alignCuesToCuts(cues, cuts, { maxSegments: 1 })).toHaveLength(2);
    // Joined with a space these would make 261 characters, so they stay apart although both lie in
    // the first cut.
    const long = [cue(0, 1, '가'.repeat(130)), cue(1, 2, '나'.repeat(130))];
    expect(alignCuesToCuts(long, cuts, { maxSegments: 1 })).toHaveLength(2);
  });
});

describe('the Korean clip', () => {
  // Gives the same sentence for every cue, so a different text in a result shows that the line was
  // kept or corrected, not machine translated.
  const translate = vi.fn(async (cues: { text: string }[]) => cues.map(() => '좋은 아침입니다.'));
  // The given options are spread last and may replace any default; an `onProgress` among them
  // would leave `steps` empty.
  const prepare = async (clip: ReturnType<typeof shortOf>, options: Partial<KoreanDubbingOptions> = {}) => {
    const steps: KoreanDubbingProgress[] = [];
    const onProgress = (progress: KoreanDubbingProgress) => steps.push(progress);
    const made = await prepareKoreanDubbingClip(clip, { translate, synthesize: testEngine(), onProgress, ...options });
    return { ...made, steps: steps.map(({ message }) => message) };
  };

  test('speaks Korean subtitles as they are', async () => {
    // The trimmed cut from 1 to 3 comes with `autoSilence`, so it is discarded and the voice
    // covers the full 60 seconds.
    const clip = shortOf([cue(1, 3, '한국어로 말해요')], { autoSilence: true, cuts: [{ start: 1, end: 3 }] });
    // A deep copy taken beforehand, as the preparation must leave the caller's clip untouched,
    // nested cuts included.
    const before = structuredClone(clip);
    const { clip: korean, asset, cuts, steps } = await prepare(clip);
    expect(clip).toEqual(before);
    expect(cuts).toEqual([{ start: 0, end: 60 }]);
    expect(korean).toMatchObject({ outputLanguage: 'original', aiLanguage: 'ko', caption: '한국어로 말해요' });
    expect(dubbingProject(korean, asset).subtitleCues).toHaveLength(1);
    expect(steps).toEqual(['2/4 한국어 대본이 준비되어 있어요.', '3/4 한국어 AI 더빙 음성을 만드는 중…']);
  });

  test('translates a transcript, also when a single line of it is foreign', async () => {
    // The line at 90 seconds lies behind the clip's end and is not spoken. The English line alone
    // sends the clip through translation, yet the Korean line beside it comes out unchanged.
    const batchTranscript = [cue(1, 3, '오늘은 좋은 날이에요.'), cue(4, 6, 'Good morning.'), cue(90, 92, '다른 구간')];
    const { clip, asset } = await prepare(shortOf([]), { batchTranscript });
    expect(clip).toMatchObject({ outputLanguage: 'ko', aiLanguage: 'auto', displayTranslation: { target: 'ko' } });
    expect(asset.cues.map(({ text }) => text)).toEqual(['오늘은 좋은 날이에요.', '좋은 아침입니다.']);
  });

  test('speaks and shows a translation as the creator corrected it, while its line stays and in no other language', async () => {
    const english = shortOf([cue(1, 3, 'Good morning.'), cue(4, 6, 'Good night.')], { outputLanguage: 'ko' });
    // Builds a translated clip with hand corrections. Writing the texts is not enough: their paths
    // must also stand in `manualEditedPaths`, which marks them as the creator's, so that they
    // outlive a new translation.
    const correctedTo = async (short: ReturnType<typeof shortOf>, target: 'ko' | 'en', texts: string[]) => {
      const machine: Translate = async cues => cues.map(() => texts[0] ?? '');
      const translated = await translateDisplayText(short, target, { translate: machine });
      const corrected = Object.fromEntries(texts.map((text, index) => [`subtitleCues.${index}.text`, text]));
      Object.assign(translated.displayTranslation?.texts ?? {}, corrected);
      Object.assign(translated.displayTranslation ?? {}, { manualEditedPaths: Object.keys(corrected) });
      return translated;
    };
    const corrected = await correctedTo(english, 'ko', ['잘 잤어요?', '잘 자요.']);
    // The second source line differs from the one that was corrected, so its correction no longer
    // applies and the translator's sentence takes its place. The first line is the same and keeps
    // its correction.
    const changed = { ...corrected, subtitleCues: [cue(1, 3, 'Good morning.'), cue(4, 6, 'Good day.')] };
    for (const [short, second] of [
      [corrected, '잘 자요.'],
      [changed, '좋은 아침입니다.'],
    ] as const) {
      const { clip, asset } = await prepare(short);
      expect(asset.cues.map(({ text }) => text)).toEqual(['잘 잤어요?', second]);
      // Seconds 2 and 5 fall inside the two cues; what is shown there must equal what is spoken.
      expect([2, 5].map(time => captionAtTime(clip, time))).toEqual(['잘 잤어요?', second]);
    }

    // The correction here is English, while the voice needs Korean. The clip's own line is spoken,
    // and the caption goes back to it too.
    const korean = shortOf([cue(1, 3, '안녕하세요.')], { outputLanguage: 'en' });
    const { clip, asset } = await prepare(await correctedTo(korean, 'en', ['Hi there.']));
    expect([asset.cues[0]?.text, captionAtTime(clip, 2)]).toEqual(['안녕하세요.', '안녕하세요.']);
  });

  test('recognises each cut of a clip without texts', async () => {
    const cuts = [
      { start: 0, end: 4 },
      { start: 8, end: 12 },
    ];
    const asked: HighlightOptions[] = [];
    // Answers with one line set in by a second on both sides of the asked range: 1 to 3 for the
    // first cut and 9 to 11 for the second. The start in its text shows which call it came from.
    const findAiHighlights = async (_: Blob, options: HighlightOptions): Promise<Transcription> => {
      const { start, end } = options.range ?? { start: 0, end: 0 };
      asked.push(options);
      options.onProgress?.({ stage: 'transcribe', message: '읽는 중', fraction: 0.5 });
      return { segments: [cue(start + 1, end - 1, `${start}초의 말`)], engine: 'whisper-tiny-word-fp32-q8-v2' };
    };
    const options = { source: new Blob(), sourceDuration: 60, findAiHighlights };
    const { asset, steps } = await prepare(shortOf([], { cuts, aiLanguage: 'en' }), options);
    // Recognition is asked once per cut, with the range in seconds of the source rather than of
    // kept time.
    expect(asked[1]).toMatchObject({ language: 'english', transcriptOnly: true, range: cuts[1] });
    expect(asset.cues.map(({ text }) => text)).toEqual(['0초의 말', '8초의 말']);
    expect(steps.slice(0, 3)).toEqual([
      '1/4 구간 1/2 음성 인식 중 (Whisper)…',
      '1/4 구간 1/2 · 읽는 중',
      '1/4 구간 2/2 음성 인식 중 (Whisper)…',
    ]);
  });

  // Eleven cuts of one second with gaps between them: 11 seconds in all, so only their number
  // breaks a rule.
  const eleven = Array.from({ length: 11 }, (_, at) => ({ start: at * 2, end: at * 2 + 1 }));
  // No row has a source file. The last three must therefore fail on their cuts first; if
  // recognition came before that check, they would get the first row's message instead.
  test.each([
    ['nothing to hear it with', {}, '음성 인식을 실행할 원본 영상이 필요해요.'],
    ['no range', { end: 0 }, '더빙할 영상 구간을 확인해주세요.'],
    ['61 seconds', { end: 61 }, '한국어 더빙은 60초 이내 구간에서 만들 수 있어요.'],
    ['11 cuts', { cuts: eleven }, '음성을 넣을 구간을 확인해주세요.'],
  ])('is refused at once with %s', async (_, clip, message) => {
    await expect(prepare(shortOf([], clip))).rejects.toThrow(message);
  });
});
