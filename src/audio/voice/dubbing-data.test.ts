/*
 * Tests the checks on both sides of a voice request: what may be sent, and which answer is
 * accepted for it. One valid request serves as the base, and each table row changes it, or the
 * answer made for it, in a single respect. The expected message shows which check refused the row.
 * The last test fixes the default voices and the exact text of the key.
 */
import { expect, test } from 'vitest';
import type { DubbingRequest, DubbingResult } from '../../model/sound';
import { defaultTtsVoice, dubbingKey, TTS_PROFILE, validateDubbingInput, validateDubbingResult } from './dubbing-data';
import { resultFor } from './testing';

const request: DubbingRequest = {
  language: 'ko',
  speaker: 'Sohee',
  profile: TTS_PROFILE,
  cuts: [
    { start: 10, end: 14, texts: ['안녕하세요', '반갑습니다'] },
    { start: 20, end: 22, texts: ['또 만나요'] },
  ],
};
const cut = (start: number, end: number, ...texts: string[]) => ({ start, end, texts });
const many = (count: number, text = '가') => Array.from({ length: count }, () => text);
/**
 * Each cut starts where the one before it ends, so these also show that cuts may touch.
 */
const manyCuts = (count: number) => Array.from({ length: count }, (_, at) => cut(at, at + 1, '가'));

const onlyScript = '음성 요청에는 대본과 설정만 보낼 수 있어요.';
const wrongSettings = '고정 음성과 언어 설정을 확인해주세요.';
const wrongCuts = '음성을 넣을 구간을 확인해주세요.';
const wrongCut = '음성 구간이 잘못되었어요.';
const wrongText = '읽을 대본을 확인해주세요.';
/**
 * One message covers three limits, so each row that expects it breaks just one of them. The row of
 * 3001 characters, for example, has 7 * 428 + 5 in eight texts, well below 32 texts and with none
 * near 1001 characters.
 */
const tooMuch = '번역 음성은 60초·32문장·3,000자 이내로 만들어주세요.';

test.each<[string, object, string]>([
  ['another key', { project: {} }, onlyScript],
  ['an unknown language', { language: 'fr' }, wrongSettings],
  ['an unknown voice', { speaker: 'Nobody' }, wrongSettings],
  ['a short id', { requestId: 'short' }, '음성 요청 ID를 확인해주세요.'],
  ['no cut', { cuts: [] }, wrongCuts],
  ['11 cuts', { cuts: manyCuts(11) }, wrongCuts],
  ['a cut with words', { cuts: [{ ...cut(0, 1, '가'), words: [] }] }, wrongCut],
  ['cuts that overlap', { cuts: [cut(0, 2, '가'), cut(1, 3, '나')] }, wrongCut],
  ['an endless cut', { cuts: [cut(0, Number.POSITIVE_INFINITY, '가')] }, wrongCut],
  ['a blank text', { cuts: [cut(0, 1, ' ')] }, wrongText],
  ['1001 characters', { cuts: [cut(0, 9, '가'.repeat(1001))] }, wrongText],
  ['a control character', { cuts: [cut(0, 9, '가\u0007')] }, wrongText],
  ['60.02 seconds', { cuts: [cut(10, 70.02, '가')] }, tooMuch],
  ['no text', { cuts: [cut(0, 1)] }, tooMuch],
  ['33 texts', { cuts: [cut(0, 9, ...many(33))] }, tooMuch],
  ['3001 characters', { cuts: [cut(0, 9, ...many(7, '가'.repeat(428)), '가'.repeat(5))] }, tooMuch],
  ['another script', { cuts: [cut(0, 9, 'Good morning')] }, '한글 번역 자막을 얻지 못했어요. 다시 시도해주세요.'],
])('a request with %s is refused', (_, change, message) => {
  expect(() => validateDubbingInput({ ...request, ...change })).toThrow(message);
});

test('a request may just reach its limits, and comes back trimmed', () => {
  // The cut lasts 60.01 seconds, which still passes while 60.02 is refused: the limit of 60 leaves
  // a little room. Its texts number 1 + 31 = 32, the most allowed.
  const cuts = [cut(10, 70.01, ' 가 ', ...many(31, '가'.repeat(90)))];
  expect(validateDubbingInput({ ...request, cuts }).cuts[0]?.texts[0]).toBe('가');
  expect(validateDubbingInput({ ...request, cuts: manyCuts(10) }).cuts).toHaveLength(10);
});

const late = '번역 음성 시간표를 확인하지 못했어요.';
const unknown = '번역 음성 응답을 확인하지 못했어요.';

// The change is a function because some rows derive it from the valid answer, such as its cues
// without the first.
test.each<[string, (reply: DubbingResult) => object, string]>([
  ['another model', () => ({ model: 'other' }), unknown],
  ['another voice', () => ({ speaker: 'Ryan' }), unknown],
  ['no sound', () => ({ audioBase64: '' }), unknown],
  ['a missing sentence', ({ cues }) => ({ cues: cues.slice(1) }), '번역 음성의 문장이 빠졌어요.'],
  ['another text', ({ cues }) => ({ cues: cues.map(cue => ({ ...cue, text: '다른 말' })) }), late],
  ['sentences that overlap', ({ cues }) => ({ cues: cues.map(cue => ({ ...cue, start: 10 })) }), late],
  ['a sentence between the cuts', ({ cues }) => ({ cues: cues.map(cue => ({ ...cue, end: cue.end + 4 })) }), late],
  ['another length', ({ duration }) => ({ duration: duration + 0.03 }), '번역 음성과 영상 길이가 달라요.'],
])('an answer with %s is refused', (_, change, message) => {
  const reply = resultFor(request);
  // The unchanged answer has to pass first; otherwise a refusal below could come from a faulty
  // base and prove nothing about the change.
  expect(validateDubbingResult(request, reply)).toEqual(reply);
  expect(() => validateDubbingResult(request, { ...reply, ...change(reply) })).toThrow(message);
});

test('each language has a voice, and stored voices keep their key', () => {
  // A language without a voice of its own, here `fr`, gets the same one as English.
  expect(['ko', 'ja', 'en', 'fr'].map(defaultTtsVoice)).toEqual(['Sohee', 'Ono_Anna', 'Aiden', 'Aiden']);
  // The request carries an id, yet the key has none, so the same script gives the same key on
  // every request. The text is compared literally: even another order of fields would make a
  // different key, and voices stored under the old one would no longer be found.
  expect(dubbingKey(validateDubbingInput({ ...request, requestId: crypto.randomUUID() }))).toBe(
    '{"model":"Qwen3-TTS-12Hz-1.7B-CustomVoice","revision":"0c0e3051f131929182e2c023b9537f8b1c68adfe",' +
      '"profile":"custom-voice-cpu-bf16-v1","language":"ko","speaker":"Sohee","cuts":[' +
      '{"start":10,"end":14,"texts":["안녕하세요","반갑습니다"]},{"start":20,"end":22,"texts":["또 만나요"]}]}',
  );
});
