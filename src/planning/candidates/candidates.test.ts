/*
 * Runs the candidate builders over made-up Korean cues and checks which windows of the source they
 * propose. `speech` lays cues end to end from 0, so a cue starts at its index times its length,
 * and the expected times follow from that. Two tests send every builder through the `builders`
 * table for the rules they share; the others pin down single builders and the quote taken from a
 * candidate. The wording of the cues decides the cuts.
 */
import { expect, test } from 'vitest';
import type { TranscriptSegment } from '../../model/transcript';
import {
  buildContentCandidates,
  buildDiverseContentCandidates,
  buildSpeechContentCandidates,
  buildVerifiedContentCandidates,
} from './content-candidates';
import { candidateEvidenceQuote } from './prompt-candidates';
import { buildStoryCandidates } from './story-candidates';

/** One cue after another, each of so many seconds. */
const speech = (seconds: number, ...texts: string[]): TranscriptSegment[] =>
  texts.map((text, index) => ({ start: index * seconds, end: (index + 1) * seconds, text }));

const builders = {
  buildStoryCandidates,
  buildContentCandidates,
  buildVerifiedContentCandidates,
  buildSpeechContentCandidates,
  buildDiverseContentCandidates,
};

test.each(Object.entries(builders))('%s keeps to its limits and numbers by start', (_, build) => {
  const long = '세럼을 바르는 방법은 세안 직후에 손바닥으로 감싸는 것입니다.';
  // 400 cues of 6 s fill the 2400 s. At 46 to 48 characters each they hold 19,090, more than the
  // 18,000 allowed, so a builder can't pass by returning the whole source.
  const segments = speech(6, ...Array.from({ length: 400 }, (_, index) => `${long} ${index}번째로 확인하세요.`));
  const candidates = build(segments, 2400, 60);
  const characters = candidates.flatMap(({ text, before = '', after = '' }) => [text, before, after]).join('').length;
  expect(candidates.length).toBeGreaterThan(10);
  expect(candidates.length).toBeLessThanOrEqual(64);
  expect(characters).toBeLessThanOrEqual(18_000);
  expect(candidates.every(({ start, end }) => end - start <= 60)).toBe(true);
  expect(candidates.map(({ start }) => start)).toEqual(candidates.map(({ start }) => start).toSorted((a, b) => a - b));
  expect(candidates.map(({ id }) => id)).toEqual(candidates.map((_, index) => index + 1));
  // Every part of the source is there.
  expect(candidates[0]?.start).toBeLessThan(240);
  expect(candidates.at(-1)?.end).toBeGreaterThan(2160);
});

test('times and numbers of candidates do not depend on words', () => {
  const plain = speech(5, '세럼은 언제 바르나요?', '세안 직후에 바르는 방법이 좋습니다.', '크림은 그 다음입니다.');
  // The leading space must be trimmed away, and an empty word list must neither move a boundary
  // nor be lost from the cues.
  const timed = plain.map(segment => ({ ...segment, text: ` ${segment.text}`, words: [], timing: 'word' as const }));
  for (const build of Object.values(builders)) {
    const candidates = build(timed, 15, 60);
    const places = candidates.map(({ id, start, end, text }) => ({ id, start, end, text }));
    expect(places).toEqual(build(plain, 15, 60).map(({ id, start, end, text }) => ({ id, start, end, text })));
    expect(candidates[0]?.cues[0]).toHaveProperty('words');
  }
});

test('a story begins with a sentence, ends with one and never opens with a greeting', () => {
  const lines = [
    '안녕하세요 여러분',
    '세럼이 왜 비쌀까요?',
    '성분이 다르기',
    '때문입니다.',
    '그리고 다음에는',
    '크림을',
  ];
  const [first] = buildStoryCandidates(speech(4, ...lines, '바르고'), 28, 16);
  // The greeting fills 0 to 4. From 4 the limit of 16 s would allow an end at 20, but the last
  // sentence closes at 16.
  expect(first).toMatchObject({ id: 1, start: 4, end: 16, text: '세럼이 왜 비쌀까요? 성분이 다르기 때문입니다.' });
  // The only complete sentence ends too early: the window goes on.
  const early = [
    { start: 0, end: 2, text: '바르세요.' },
    { start: 2, end: 20, text: '세안을 마친 다음 손바닥에 덜어서' },
    { start: 20, end: 40, text: '얼굴에' },
  ];
  // Going on to 40 would break the limit of 30, so the window stops at 20, in mid-sentence.
  expect(buildStoryCandidates(early, 40, 30)[0]).toMatchObject({ start: 0, end: 20 });
  expect(buildStoryCandidates(speech(31, '너무 길게 이어지는 한마디 말입니다.'), 31, 30)).toEqual([]);
});

test('dense speech without marks opens a story every few seconds', () => {
  const segments = speech(1, ...Array.from({ length: 60 }, () => '세럼을 계속 바르고'));
  const starts = buildStoryCandidates(segments, 60, 30).map(({ start }) => start);
  expect(starts.slice(0, 4)).toEqual([0, 5, 10, 15]);
});

test('pieces of recognised speech become whole sentences', () => {
  const spoken = speech(
    5,
    '세럼은 세안 직후에 발라야',
    '흡수가 정말 좋습니다',
    '예를 들어 이거.',
    '크림을 먼저 바르면 막힙니다.',
    '그다음은',
  );
  const texts = (build: typeof buildContentCandidates) => build(spoken, 25).map(({ text }) => text);
  // A spoken ending without a mark closes a sentence only for the later builders.
  expect(texts(buildContentCandidates)[0]).toBe('세럼은 세안 직후에 발라야 흡수가 정말 좋습니다 예를 들어 이거.');
  // `좋습니다` closes the sentence at 10 s though it has no full stop; for the builder above it ran on
  // to 15 s.
  expect(texts(buildSpeechContentCandidates)[0]).toBe('세럼은 세안 직후에 발라야 흡수가 정말 좋습니다');
});

test('a question is answered within its candidate', () => {
  const segments = speech(
    5,
    '세럼은 언제 바르나요?',
    '세안 직후에 바르는 방법이 좋습니다.',
    '왜 그럴까요?',
    '흡수가 빠릅니다.',
  );
  const candidates = buildContentCandidates(segments, 20);
  // Ends at 5 and 15 are missing because each would stop on a question whose answer follows.
  expect(candidates.filter(({ start }) => start === 0).map(({ end }) => end)).toEqual([10, 20]);
  expect(candidates[0]).toMatchObject({ before: '', after: '왜 그럴까요?' });
});

test('a candidate lasts at most 59.5 seconds', () => {
  const ends = (seconds: number) => {
    const last = { start: 30, end: seconds, text: '손바닥으로 감싸면 됩니다.' };
    const candidates = buildContentCandidates([...speech(30, '세럼은 세안 직후에 바릅니다.'), last], 90);
    return candidates.filter(({ start }) => start === 0).map(({ end }) => end);
  };
  expect(ends(59.5)).toEqual([30, 59.5]);
  // The second cue ends a tenth of a second too late, which costs only the longer candidate.
  expect(ends(59.6)).toEqual([30]);
});

test('each start offers complete endings only, up to four', () => {
  const answers = Array.from({ length: 8 }, (_, index) => `세럼 ${index + 1}호는 세안 직후에 바르면 됩니다.`);
  const segments = speech(5, ...answers.slice(0, 4), '다음 영상에서 크림을 알려 드릴게요.', ...answers.slice(4));
  const first = buildDiverseContentCandidates(segments, 45).filter(({ start }) => start === 0);
  expect(first).toHaveLength(4);
  // The fifth cue, a teaser for another video, ends at 25 s; it is no complete ending though it
  // closes with a full stop.
  expect(first.map(({ end }) => end)).not.toContain(25);
  expect(first[0]?.end).toBe(5);
});

test('an answer that no line gives alone is quoted whole', () => {
  const cues = speech(1, ...Array.from({ length: 48 }, () => '바릅니다.'));
  const text = cues.map(cue => cue.text).join(' ');
  expect(candidateEvidenceQuote({ id: 1, start: 0, end: 48, text, cues })).toBe(text);
});

test('a numbered guide keeps its chapters apart and leaves out its introduction', () => {
  const guide = (second: string) =>
    speech(
      6,
      '세럼을 고르는 비용 차이를 설명합니다.',
      '1번 준비물은 깨끗한 수건입니다.',
      '수건은 비용이 적게 듭니다.',
      `${second} 세안 직후에 바르면 됩니다.`,
      '흡수가 빠르기 때문입니다.',
    );
  const chapters = buildVerifiedContentCandidates(guide('2번 방법은'), 30);
  expect(chapters.length).toBeGreaterThan(1);
  // The second number falls at 18 s, so a candidate lies wholly within 6 to 18 or starts at 18 or
  // later.
  expect(chapters.every(({ start, end }) => start >= 6 && (end <= 18 || start >= 18))).toBe(true);
  // Leaving out the introduction doesn't renumber the rest, so an id isn't a position in the list.
  expect(chapters[0]?.id).toBeGreaterThan(1);
  // With only one numbered line the chapters don't apply, and the introduction at 0 stays.
  expect(buildVerifiedContentCandidates(guide('방법은'), 30)[0]?.start).toBe(0);
});
