/*
 * Runs the on-device text functions (translation, topics, ranking copy, upload copy, headlines,
 * commentary) against a simulated phone and checks what they accept, repair, ask for again or
 * refuse. Each test starts with a new phone. Its model either answers by itself or gives the
 * replies scripted with dictate(), and generations() reads back the requests that reached it. Many
 * tests script one reply that stays the same, so the corrected second request fails as well and
 * the final error shows.
 */
import { beforeEach, expect, test } from 'vitest';
import { spoil } from '../../../simulator/language/faults';
import { installPhone, type Phone } from '../../../simulator/phone/install';
import type { GenerateRequest } from '../../bridge/plugins';

/**
 * The phone has to be in place before the awaited imports below run their modules; static imports
 * would be hoisted above this line.
 */
let phone: Phone = installPhone();
const { translateTopicWithOnDevice, translateWithOnDevice } = await import('./ondevice-translate');
const { recommendRankingCopyWithOnDevice, uploadCopyWithOnDevice } = await import('./ondevice-copy');
const { recommendCommentaryWithOnDevice, recommendHeadlineWithOnDevice } = await import('./ondevice-headline');

beforeEach(() => {
  // The helpers read this variable when they are called, so reassigning it also gives them an
  // empty call log.
  phone = installPhone({ downloadSeconds: 0.01 });
});

/**
 * Requests in the order they were made, so index 1 is the second try of a single translation.
 */
const generations = () =>
  phone.calls.filter(({ operation }) => operation === 'generate').map(({ argument }) => argument as GenerateRequest);

/** The model writes these one after another, the last one again and again. */
function dictate(...replies: (object | string)[]): void {
  phone.script('OnDeviceLlm', 'generate', argument => {
    const { requestId } = argument as GenerateRequest;
    // The list is used up until one reply is left: dictate(a, b) gives a, b, b and so on.
    const reply = replies.length > 1 ? replies.shift() : replies[0];
    // Strings go out unchanged, which lets a test dictate broken JSON.
    return { requestId, content: typeof reply === 'string' ? reply : JSON.stringify(reply) };
  });
}

const cue = (text: string) => ({ start: 0, end: 1, text });

test('more cues than one request may hold are translated in their order', async () => {
  // Thirty cues do not fit one request of 24, so they are checked as 24 and 6. The number inside
  // each text shows afterwards whether the order survived.
  const cues = Array.from({ length: 30 }, (_, index) => cue(`영상 ${index} 이야기`));
  const progress: string[] = [];
  const texts = await translateWithOnDevice(cues, { target: 'en', onProgress: message => progress.push(message) });
  expect(texts.map(text => Number(/\d+/.exec(text)?.[0]))).toEqual(cues.map((_, index) => index));
  expect(progress.filter(message => message.startsWith('폰 AI 제목·자막 번역 중')).at(-1)).toBe(
    '폰 AI 제목·자막 번역 중 · 30 / 30',
  );

  // A text is not cut to fit, so this one reaches the input check whole and is refused before a
  // task starts.
  await expect(translateWithOnDevice([cue('가'.repeat(2001))])).rejects.toThrow('번역할 자막 시간표를 확인해주세요.');
});

// In the first row the model sees only the part after the dot, and the label and its number are
// put back by code. The second loses both Latin doubles and has its stray 后 repaired. The last two
// contain "don't" without forbidding anything, so a translation without a prohibition must pass.
test.each([
  ['AI 추천 3 · 여름 피부 관리', 'en', 'Summer skin care', 'AI recommendation 3 · Summer skin care'],
  ['Apply the serum', 'ko', 'Serum(세럼)을 3일后 바르기 (serum)', '세럼을 3일 후 바르기'],
  ["I don't know", 'ko', '잘 모르겠어요', '잘 모르겠어요'],
  ["Subscribe, and don't forget the bell", 'ko', '구독하고 알림도 켜주세요', '구독하고 알림도 켜주세요'],
] as const)('%j in %s', async (source, target, reply, translation) => {
  dictate({ text: reply });
  expect(await translateWithOnDevice([cue(source)], { target })).toEqual([translation]);
});

test('a translation that loses a prohibition is corrected once, then refused with its number', async () => {
  dictate({ text: '만지세요' }, { text: '만지지 마세요' });
  expect(await translateWithOnDevice([cue('Do not touch')])).toEqual(['만지지 마세요']);
  // The second request carries the reason for the refusal in its system prompt.
  expect(generations()[1]?.systemPrompt).toContain('Correction: 원문의 금지(~지 마세요 / ~않도록) 의미를');

  // With a single reply the correction gets the same answer, so the failure reaches the caller.
  dictate({ text: '만지세요' });
  await expect(translateWithOnDevice([cue('Do not touch')])).rejects.toThrow('1번 문구 번역 실패: 하지 말라는 뜻이');
  dictate('{"text":"만지');
  await expect(translateWithOnDevice([cue('touch')])).rejects.toThrow(/^1번 문구 번역 실패: 번역 JSON 형식을/);
});

const LOST_DONT = '하지 말라는 뜻이 번역에서 빠졌어요.';
const OTHER_LANGUAGE = '다른 언어가 섞인 번역이 왔어요.';

// Several rows are near misses. 必ず contains ず without negating, while 食べずに does negate. 마라톤 begins
// like the ending 마라, and 少ない ends in ない, yet neither source forbids anything, so their plain
// translations on the right must pass.
test.each([
  ['절대 만지지 마', 'en', 'Be sure to touch it', LOST_DONT, "Don't ever touch it"],
  ['절대 먹지 마', 'ja', '必ず食べてね', LOST_DONT, '食べずに捨ててね'],
  ['It is toxic, do not eat it.', 'ko', '독이 있으니 드세요', LOST_DONT, '독이 있으니 드시면 안 돼요'],
  ['넘치지 않도록 저어요', 'en', 'Stir so it overflows', LOST_DONT, "Stir so it won't overflow"],
  ['触らないで', 'ko', '만져 보세요', LOST_DONT, '만지지 마'],
  ['끝까지 마라톤', 'en', '끝까지 Marathon', OTHER_LANGUAGE, 'Marathon to the end'],
  ['少ないです', 'ko', '少ない', OTHER_LANGUAGE, '적어요'],
] as const)('%j in %s is not %j, and the failure says why', async (source, target, wrong, reason, right) => {
  dictate({ text: wrong });
  await expect(translateWithOnDevice([cue(source)], { target })).rejects.toThrow(`1번 문구 번역 실패: ${reason}`);
  dictate({ text: right });
  expect(await translateWithOnDevice([cue(source)], { target })).toEqual([right]);
});

test.each([{ en: 'summer' }, ['summer'], 7, null])('a reply with %j for a text holds none', async value => {
  // One reply carries the fields of all four functions. Topic and ranking copy have no substitute
  // and fail; headline and commentary fall back to text made by rules.
  dictate({ text: value, headline: value, commentary: value, scenes: [{ rank: 1, title: value, description: value }] });
  await expect(translateTopicWithOnDevice('여름 캠핑', 'en')).rejects.toThrow('주제 번역 결과를 확인하지 못했어요.');
  await expect(recommendRankingCopyWithOnDevice([{ rank: 1, sourceTitle: '여름' }], 'en')).rejects.toThrow('AI 제목');
  expect(await recommendHeadlineWithOnDevice(request, 'en')).toContain('세럼');
  expect(await recommendCommentaryWithOnDevice(request, 'en')).toContain('세럼');
});

test('a topic comes back as plain keywords', async () => {
  // Straight quotes would be stripped, but these curly ones stay; only the closing full stop goes.
  dictate({ text: '“여름 캠핑”.' });
  const translation = await translateTopicWithOnDevice('summer camping', 'ko');
  expect(translation).toMatchObject({ topic: 'summer camping', model: 'kvb-ondevice-v1', text: '“여름 캠핑”' });
  // Hangul is refused for an English target, also on the second try.
  dictate({ text: '캠핑' });
  await expect(translateTopicWithOnDevice('여름 캠핑', 'en')).rejects.toThrow('주제 번역 결과를 확인하지 못했어요.');
});

test('ranking copy has every rank, in the order of the rows', async () => {
  // The ranks are deliberately unsorted, so a result sorted by rank would fail.
  const rows = [7, 1, 3].map(rank => ({ rank, sourceTitle: `${rank}번째 강아지 영상` }));
  const scenes = await recommendRankingCopyWithOnDevice(rows, 'ja');
  expect(scenes.map(({ rank }) => rank)).toEqual([7, 1, 3]);

  dictate({ scenes: [{ rank: 1, title: '현관로에서 기다리는 강아지', description: '문 앞을 지켜요.' }] });
  const [scene] = await recommendRankingCopyWithOnDevice([{ rank: 1, sourceTitle: '강아지' }], 'ko');
  expect(scene?.title).toBe('현관에서 기다리는 강아지');
  // The dictated reply still holds one scene while three rows are asked for.
  await expect(recommendRankingCopyWithOnDevice(rows, 'ko')).rejects.toThrow('AI 제목·설명 개수를 확인하지 못했어요.');
});

const source = { headline: 'AI 추천 2 · 여름 피부 관리', segments: [{ start: 0, end: 4, text: '세럼을 바르세요.' }] };

test.each(['ko', 'en', 'ja'] as const)('upload copy in %s', async language => {
  const { copy, engine } = await uploadCopyWithOnDevice(source, { language });
  expect(engine).toBe('kvb-ondevice-v1');
  expect(copy.description.match(/#/g)).toHaveLength(3);
  // For English and Japanese the source is translated first, so the request for the copy is the
  // last one. Its headline has hangul only for Korean, and the "AI 추천 2" label is gone in every
  // language.
  const asked = JSON.parse(generations().at(-1)?.userPrompt ?? '');
  expect(/[가-힣]/.test(asked.headline)).toBe(language === 'ko');
  expect(asked.headline).not.toContain('AI');
});

test('upload copy with quotes and line breaks inside is read, and its hashtags are made whole', async () => {
  // The inner quotes are unescaped and the line break is raw, so strict JSON parsing would fail
  // here. The label is dropped from the title, and "#물 삶는법" is joined into one hashtag.
  dictate('{"title":"AI 추천: 피부 관리","description":"세럼을 "3일后"\n바르는 법 #물 삶는법 #여름 #피부관리"}');
  const { copy } = await uploadCopyWithOnDevice(source);
  expect(copy).toEqual({ title: '피부 관리', description: '세럼을 "3일 후" 바르는 법 #물삶는법 #여름 #피부관리' });
  dictate({ title: '세럼 발라법', description: '설명 #하나 #둘둘 #셋셋 #넷넷' });
  await expect(uploadCopyWithOnDevice(source)).rejects.toThrow('자연스러운 한국어 명사형');
});

test('a stop while the source is being translated frees the model', async () => {
  const stop = new AbortController();
  const onProgress = ({ message }: { message: string }) => {
    // This message belongs to the translation of a single cue, so the stop falls before the copy
    // itself is requested.
    if (message.startsWith('폰 AI 번역 중')) stop.abort();
  };
  const copy = uploadCopyWithOnDevice(source, { language: 'en', signal: stop.signal, onProgress });
  await expect(copy).rejects.toMatchObject({ name: 'AbortError' });
  // Polling allows the unload to come after the rejection; as the last call, it also shows that
  // nothing was generated later.
  await expect.poll(() => phone.calls.at(-1)?.operation).toBe('unload');
});

/**
 * The word 세럼 occurs only in the cue and not in the title, so a result containing it drew on the
 * spoken text.
 */
const request = {
  sourceTitle: '여름 피부 관리',
  cues: [{ start: 0, end: 5, text: '세럼은 세안 뒤에 바로 발라야 흡수가 잘 돼요.' }],
};

// The second text has 5 × 9 = 45 characters and is cut to 39 plus the ellipsis, 40 in all.
test.each([
  ['✨ AI 추천 2 · 여름 피부 관리 루틴.', '여름 피부 관리 루틴'],
  [`"${'여름 피부'.repeat(9)}"`, `${'여름 피부'.repeat(9).slice(0, 39)}…`],
])('a headline is cleaned: %s', async (written, headline) => {
  dictate({ headline: written });
  expect(await recommendHeadlineWithOnDevice(request)).toBe(headline);
});

test('the previous line is asked to change once; where the model finds nothing, the rules write', async () => {
  dictate({ headline: '세럼 바르는 순서' });
  // It differs from the dictated headline in punctuation alone and still counts as the same line.
  // After one more request the repeated headline is accepted.
  const again = { ...request, previousHeadline: '세럼, 바르는 순서!' };
  expect(await recommendHeadlineWithOnDevice(again)).toBe('세럼 바르는 순서');
  expect(generations()).toHaveLength(2);

  // The first reply has no JSON; the second has an English headline for Korean speech and an
  // unfinished commentary.
  for (const reply of ['JSON이 아니에요', { headline: 'Summer skin', commentary: '다음 아이템은' }]) {
    dictate(reply);
    expect(await recommendHeadlineWithOnDevice(request)).toContain('세럼');
    expect(await recommendCommentaryWithOnDevice(request)).toContain('세럼');
  }
  await expect(recommendCommentaryWithOnDevice({})).rejects.toThrow('추천문구를 만들 대사가 아직 없어요.');
});

test('two segments make one headline', async () => {
  const items = ['세럼', '크림'].map(headline => ({ headline, sourceText: `${headline}을 발라요.` }));
  expect(await recommendHeadlineWithOnDevice({ items })).toMatch(/[가-힣]/);
  const { segments, sourceText } = JSON.parse(generations()[0]?.userPrompt ?? '');
  expect(segments).toHaveLength(2);
  expect(sourceText).toBe('[추천1] 세럼 - 세럼을 발라요. / [추천2] 크림 - 크림을 발라요.');
});

test.each(['in prose', 'cut off', 'twice', 'wrong language', 'too long'] as const)(
  'a reply %s gives a translation or a sentence',
  async fault => {
    // The simulated model answers first and its reply is then damaged, on the second try too.
    phone.script('OnDeviceLlm', 'generate', async (_, real) => {
      const reply = (await real()) as { content: string };
      return { ...reply, content: spoil(reply.content, fault) };
    });
    // A failure becomes the string "Error: …" and a success stays an array, so one variable holds
    // either outcome.
    const outcome = await translateWithOnDevice([cue('여름 이야기')], { target: 'en' }).catch(String);
    if (fault === 'in prose') expect(outcome).toEqual([expect.stringMatching(/^[a-z ]+$/)]);
    else expect(outcome).toMatch(/^Error: 1번 문구 번역 실패: .*[가-힣]/);
  },
);
