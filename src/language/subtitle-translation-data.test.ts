/*
 * Pins which translations and requests pass the checks of the subtitle translation data. Both
 * tables send one source and one text through `validateTranslations` by way of `check`: pairs in
 * the first must come back unchanged, pairs in the second must throw a given message. The other
 * tests cover what a single pair can't show, namely matching by id and the limits of a request.
 */
import { expect, test } from 'vitest';
import type { TranslationTarget } from '../model/translation';
import { validateTranslationInput, validateTranslations } from './subtitle-translation-data';

/**
 * Reply and cue list hold one entry with id 0, so count and id match and the outcome depends on
 * the text and the target.
 */
const check = (source: string, text: string, target: TranslationTarget) =>
  validateTranslations({ translations: [{ id: 0, text }] }, [{ id: 0, text: source }], target)[0]?.text;

// Near misses of the rules. "2025" passes without Hangul because its source has no Latin or
// Japanese letters, and 世界的話題作 passes although it contains 的話, since 題 follows.
test.each<[TranslationTarget, string, string]>([
  ['ko', '2025', '2025'],
  ['ko', 'It is OK', 'OK 사인'],
  ['ko', '★ 추천', '★ 추천'],
  ['ko', 'The SpaceX show', 'SpaceX 쇼'],
  ['en', '아무도 알 수 없어요', 'No one knows'],
  ['ja', 'AI on YouTube', 'AIとYouTube'],
  ['ja', '진행 중', '進行中です'],
  ['ja', '화제작', '世界的話題作'],
  // Nothing is forbidden here, and no internet cafe is meant.
  ['ko', 'Never seen before', '처음 보는 장면'],
  ['ko', "Don't you love it?", '정말 좋지 않나요?'],
  ['ko', "Don't worry", '걱정 마세요'],
  ['ja', "Don't forget to subscribe", 'チャンネル登録をお忘れなく'],
  ['en', '끝까지 마라톤', 'Marathon to the end'],
  ['en', '밥까지 말아 먹기', 'Even adding rice'],
  ['en', 'PC 방송 장비', 'PC streaming gear'],
  ['en', 'PC 방화벽', 'PC firewall'],
])('%s: «%s» may be «%s»', (target, source, text) => {
  expect(check(source, text, target)).toBe(text);
});

// The last column is a part of the message. It shows which rule fails first, as they are checked
// in order: 我们 stops at the simplified characters although the list of Chinese words has it too,
// while 我們 gets as far as that list. 네 with 500 spaces has 501 characters and fails, so the limit
// of 500 counts them before trimming.
test.each<[TranslationTarget, string, string, string]>([
  ['ko', 'Hello', ' ', '자막 형식'],
  ['ko', 'Hello', `네${' '.repeat(500)}`, '자막 형식'],
  ['en', '브랜드', 'Brand™', '이모지'],
  ['ko', 'Hello', 'こんにちは', '한글 대신'],
  ['ko', 'Cute', '귀여워히', '맞춤법이 어색'],
  ['ko', 'Good', '좋습니다는 말', '문장 연결'],
  ['ko', 'Hello', '123', '한글 번역 자막'],
  ['en', '안녕', '123', '영어 대신'],
  ['ja', 'Hello', '안녕', '일본어 대신'],
  ['en', '망원경과 음악', 'A song', 'telescope → telescope.'],
  ['en', 'PC방에서 게임', 'Games at a PC', 'internet cafe / PC cafe / cybercafe'],
  ['ja', 'We', '我们', '간체자'],
  ['ja', 'We', '我們', '중국어 표현'],
  ['ja', 'On YouTube', "YouTube'sの話", '영어 단어'],
  ['ko', 'Hello', 'HELLO BIG WORLD 안녕', '영어 문장'],
  ['ko', 'Cafe', '카페 café', '발음 기호'],
  ['ko', 'Fine', '난 ok 좋아', '미번역 영어'],
  ['en', '먹지 마라고 했어요', 'I said avoid it', '금지 의미'],
  ['ko', "Please don't eat it", '먹어요', '금지 의미'],
  ['en', '아무도 알 수 없어요', 'You definitely know, no one knows', '알 수 없다'],
])('%s: «%s» must not be «%s»', (target, source, text, message) => {
  expect(() => check(source, text, target)).toThrow(message);
});

test('translations are matched by id and come back in the order of the cues', () => {
  const cues = [
    { id: 0, text: 'One' },
    { id: 1, text: 'Two' },
  ];
  const [one, two] = [
    { id: 0, text: ' 하나 ' },
    { id: 1, text: '둘' },
  ];
  expect(validateTranslations({ translations: [two, one] }, cues)).toEqual([{ id: 0, text: '하나' }, two]);
  expect(() => validateTranslations({ translations: [one] }, cues)).toThrow('번역 자막이 빠졌어요');
  // Two answers for two cues pass the count check; the repeated id is what fails.
  expect(() => validateTranslations({ translations: [one, one] }, cues)).toThrow('자막 형식');
});

test('a request holds up to 24 timed cues with 12000 characters', () => {
  const cue = (id: number, text = ' 안녕 ') => ({ id, start: id, end: id + 1, text });
  const cues = Array.from({ length: 24 }, (_, id) => cue(id));
  expect(validateTranslationInput({ cues, requestId: '' })).toEqual({ cues: cues.map(({ id }) => cue(id, '안녕')) });
  // Six cues of 2000 characters and one of 1 make 12001. No cue is too long by itself, so the sum
  // is what breaks the limit.
  const long = Array.from({ length: 7 }, (_, id) => cue(id, '가'.repeat(id < 6 ? 2000 : 1)));
  // Every request breaks one rule and keeps those checked before it. The 25th cue, for example,
  // has the right id and times, so its rejection is due to the count.
  const broken: [unknown, string][] = [
    [{ cues: [...cues, cue(24)] }, '번역할 자막을 확인해주세요.'],
    [{ cues, model: 'other' }, '번역할 자막을 확인해주세요.'],
    [{ cues, requestId: 'abcdefghijklmno_p' }, '번역 요청 ID를 확인해주세요.'],
    [{ cues, target: 'original' }, '번역할 언어를 확인해주세요.'],
    [{ cues: [{ ...cue(0), end: 0 }] }, '번역할 자막 시간표를 확인해주세요.'],
    [{ cues: [{ ...cue(0), end: 21600.5 }] }, '번역할 자막 시간표를 확인해주세요.'],
    [{ cues: long }, '번역할 자막이 너무 길어요.'],
  ];
  for (const [request, message] of broken) expect(() => validateTranslationInput(request)).toThrow(message);
});
