import { expect, test, vi } from 'vitest';
import type { Project } from '../model/project';
import { editorRenderKey } from '../model/render-key';
import type { TimedText, Translate } from '../model/translation';
import { captionVisualAtTime } from './captions';
import { assertDisplayTranslation, displayTextProject, hasDisplayTranslation } from './display-projection';
import { displayTextEntries, type RankingTexts } from './display-texts';
import { translateDisplayText } from './display-translation';
import { quickTranslateProject } from './quick-translation';
import { shortOf } from './testing';

/** Forty lines of a second; the last two are one sentence. */
const talk = (more: Partial<Project> = {}): Project =>
  shortOf(
    Array.from({ length: 40 }, (_, index) => ({
      start: index,
      end: index + 1,
      text: index === 38 ? 'and the last' : `line ${index}.`,
    })),
    { outputLanguage: 'ko', ...more },
  );

/** Answers "line 7." with "번역 7", and remembers what it was asked. */
function translator() {
  const asked: string[] = [];
  const translate: Translate = async cues => {
    asked.push(...cues.map(({ text }) => text));
    return cues.map(({ text }) => `번역 ${text.replace(/\D/g, '')}`);
  };
  return { asked, translate };
}

const captionAt = (project: Project, time: number) => captionVisualAtTime(project, time).caption;
/**
 * Writes into the cue itself, so the stored translation isn't told of the change. An index without
 * a cue changes a throwaway object and fails silently.
 */
const change = (project: Project, index: number, to: object) => Object.assign(project.subtitleCues?.[index] ?? {}, to);

test('a translated short is edited and translated again', async () => {
  const { asked, translate } = translator();
  const source = talk();
  change(source, 5, { hidden: true });
  const short = await translateDisplayText(source, 'ko', { translate });
  expect(asked).toHaveLength(39);
  expect(asked.at(-1)).toBe('and the last line 39.');
  expect([4.5, 5.5, 6.5, 39.5].map(time => captionAt(short, time))).toEqual(['번역 4', '', '번역 6', '번역 39']);

  change(short, 7, { text: 'line 700.' });
  expect([6.5, 7.5, 5.5].map(time => captionAt(short, time))).toEqual(['line 6.', 'line 700.', '']);
  expect(() => assertDisplayTranslation(short)).toThrow('선택한 표시 언어로 번역한 뒤 제작해주세요.');

  // Empties the array in place, because the translator goes on pushing into this same one.
  asked.length = 0;
  const again = await translateDisplayText(short, 'ko', { translate });
  expect(asked).toEqual(['line 700.']);
  expect([6.5, 7.5, 5.5].map(time => captionAt(again, time))).toEqual(['번역 6', '번역 700', '']);
  expect(() => assertDisplayTranslation(again)).not.toThrow();
  // No translator is passed here: a translation that fits gives back the very same record, hence
  // `toBe`.
  expect(await translateDisplayText(again, 'ko')).toBe(again);
});

test('a translation that has lost a "do not" inside its sentence is asked for once more, alone', async () => {
  const source = shortOf([{ start: 0, end: 2, text: 'It is hot, do not eat it yet.' }], { title: '제목' });
  // The first answer says to eat it while hot and so loses the negation; the second restores it. A
  // further question would get the text "또 물었어요.", which the expected caption would expose.
  const answers = ['뜨거울 때 드세요.', '뜨거우니 아직 드시지 마세요.'];
  const translate = vi.fn<Translate>(async cues => cues.map(() => answers.shift() ?? '또 물었어요.'));
  expect(captionAt(await translateDisplayText(source, 'ko', { translate }), 1)).toBe('뜨거우니 아직 드시지 마세요.');

  const failing = async () => Promise.reject(new Error('서버가 답하지 않아요.'));
  // The second question may fail outright or come back in English. Either way the first answer
  // stands and the translation as a whole succeeds.
  for (const second of [failing, async () => ['Do not eat it yet.']]) {
    translate.mockResolvedValueOnce(['드세요.']).mockImplementationOnce(second);
    expect(captionAt(await translateDisplayText(source, 'ko', { translate }), 1)).toBe('드세요.');
  }
});

test('a change in place shows in the very next frame', async () => {
  const short = await translateDisplayText(talk(), 'ko', translator());
  // Drawing once before the change matters: it stores the finding about this translation, so the
  // following frames show whether that finding is dropped in time.
  expect(captionAt(short, 38.5)).toBe('번역 39');

  // What is hidden would show with the translation of the other half of its sentence.
  change(short, 38, { hidden: true });
  expect([38.5, 39.5].map(time => captionAt(short, time))).toEqual(['', 'line 39.']);
  const { asked, translate } = translator();
  expect(captionAt(await translateDisplayText(short, 'ko', { translate }), 39.5)).toBe('번역 39');
  expect(asked).toEqual(['and the last', 'line 39.']);
  // The new translation went into a copy, so `short` still has its first one. With the sentence
  // whole again, that one fits again.
  change(short, 38, { hidden: false });
  expect(captionAt(short, 38.5)).toBe('번역 39');

  // The sentence of the last two cues now crosses a cut, so its translation stands for no sentence any more.
  short.cuts = [
    { start: 0, end: 39 },
    { start: 39, end: 40 },
  ];
  // Cue 38 still has a stored text, but it speaks for both halves. Cue 39 has none of its own, and
  // one gap is enough to reject the translation.
  expect(captionAt(short, 38.5)).toBe('and the last');
  delete short.cuts;
  expect(captionAt(short, 38.5)).toBe('번역 39');

  change(short, 0, { end: 0.9 });
  expect(captionAt(short, 38.5)).toBe('and the last');
});

test('what the creator corrected in a translation stays as long as its original line does', async () => {
  const { translate } = translator();
  const inJapanese: Translate = async cues => cues.map(() => '機械の翻訳です。');
  let short = await translateDisplayText(talk(), 'ko', { translate });
  // Does what a correction by hand leaves behind: the new text under the path of the cue, and that
  // path in `manualEditedPaths`. It reads `short` at the time of the call, so it corrects
  // whichever language is current.
  const correct = (index: number, text: string) => {
    const stored = short.displayTranslation;
    const path = `subtitleCues.${index}.text`;
    Object.assign(stored?.texts ?? {}, { [path]: text });
    Object.assign(stored ?? {}, { manualEditedPaths: [...(stored?.manualEditedPaths ?? []), path] });
  };
  correct(7, '일곱째 줄');
  correct(3, '셋째 줄');
  const corrected = structuredClone(short);
  const shown = () => [3.5, 4.5, 7.5].map(time => captionAt(short, time));

  short = await quickTranslateProject(short, 'original');
  expect(shown()).toEqual(['line 3.', 'line 4.', 'line 7.']);
  short = await quickTranslateProject(short, 'ko', { translate });
  // A file that was made of it before is still the short as it is.
  expect(short).toEqual(corrected);

  change(short, 3, { text: 'line 300.' });
  short = await quickTranslateProject(short, 'ko', { translate });
  expect(shown()).toEqual(['번역 300', '번역 4', '일곱째 줄']);

  const renderKey = editorRenderKey(short);
  short = await quickTranslateProject(short, 'ja', { translate: inJapanese });
  correct(7, '七行目です。');
  short = await quickTranslateProject(short, 'ko', { translate });
  // A detour through Japanese must leave the render key as it was, or an unchanged short would
  // count as a different one.
  expect(editorRenderKey(short)).toBe(renderKey);
  expect(shown()).toEqual(['번역 300', '번역 4', '일곱째 줄']);
  short = await quickTranslateProject(short, 'ja', { translate: inJapanese });
  expect(shown()).toEqual(['機械の翻訳です。', '機械の翻訳です。', '七行目です。']);

  // A line that the short leaves out for a while, or hides half of, is still there.
  for (const [without, whole] of [
    [{ end: 5 }, { end: 40 }],
    [{ cuts: [{ start: 0, end: 7 }] }, { cuts: undefined }],
  ]) {
    short = await quickTranslateProject({ ...short, ...without }, 'ko', { translate });
    short = await quickTranslateProject({ ...short, ...whole }, 'ko', { translate });
    expect(shown()).toEqual(['번역 300', '번역 4', '일곱째 줄']);
  }
  // The correction is stored under cue 38, the first of its sentence. Hiding that cue parts the
  // sentence and makes a new translation necessary; showing it again must bring the corrected text
  // back.
  correct(38, '마지막 문장');
  change(short, 38, { hidden: true });
  short = await quickTranslateProject(short, 'ko', { translate });
  change(short, 38, { hidden: false });
  short = await quickTranslateProject(short, 'ko', { translate });
  expect(captionAt(short, 38.5)).toBe('마지막 문장');
});

test('a short without a visible subtitle never falls back on the fixed caption', async () => {
  // The range begins at 50, after the last cue ends at 40, so no subtitle is left to translate.
  // The short still counts as one with timed lines, which is why its caption is emptied instead of
  // showing "fixed".
  const short = await translateDisplayText(talk({ start: 50, caption: 'fixed' }), 'ko', translator());
  expect(displayTextProject(short).displayLanguage).toBe('ko');
  expect(captionAt(short, 55)).toBe('');
});

test('two languages stand above each other, and the source keeps its spoken word', async () => {
  const short = await translateDisplayText(talk({ captionEmphasis: 'spoken' }), 'ko', translator());
  Object.assign(short.displayTranslation ?? {}, { bilingual: true });
  const { caption, captionTranslation, captionActiveRange } = captionVisualAtTime(short, 3.1);
  expect([caption, captionTranslation, captionActiveRange]).toEqual(['line 3.\n번역 3', '번역 3', [0, 4]]);
  change(short, 3, { text: 'another 3.' });
  expect(captionAt(await translateDisplayText(short, 'ko', translator()), 3.1)).toMatch('another 3.\n');
  // In the language that was spoken, a sentence over two lines isn't said again.
  const english = await translateDisplayText({ ...short, title: 'Lines', outputLanguage: 'en' }, 'en');
  expect([english.displayTranslation?.bilingual, captionAt(english, 38.5)]).toEqual([true, 'and the last']);
  // Nor does a second line come back that the creator has taken away.
  Object.assign(short.displayTranslation ?? {}, { bilingual: false });
  const single = await translateDisplayText(short, 'ko', translator());
  expect(single.displayTranslation?.bilingual).toBe(false);
});

test('what the creator typed in brackets stays in the translation', async () => {
  const source = talk();
  change(source, 3, { text: '[Step 1] Pour.', timing: 'manual-srt', correctionSource: 'manual-srt' });
  const translate: Translate = async cues =>
    cues.map(({ text }) => (text.includes('Step') ? '[1단계] 붓기' : '[소음]'));
  const short = await translateDisplayText(source, 'ko', { translate });
  expect([3.5, 4.5].map(time => captionAt(short, time))).toEqual(['[1단계] 붓기', '']);
});

test('the older Korean lines that were translated one by one stay valid', () => {
  const short = talk({
    subtitleCues: [
      { start: 0, end: 1, text: 'no' },
      { start: 1, end: 2, text: 'yes' },
    ],
  });
  // Written out by hand to pin the form of stored keys: path, text, start and end of each text
  // that isn't blank. In any other form, translations already stored would no longer fit.
  const sourceKey = '[["title","제목",0,1],["subtitleCues.0.text","no",0,1],["subtitleCues.1.text","yes",1,2]]';
  const texts = { title: '제목', 'subtitleCues.0.text': '노 no', 'subtitleCues.1.text': '네' };
  // Without a `cueMode`, a Korean translation is checked line by line for its own wording and
  // isn't compared with its source, so "노 no" passes.
  short.displayTranslation = { version: 1, target: 'ko', sourceKey, texts };
  expect([0.5, 1.5].map(time => captionAt(short, time))).toEqual(['노 no', '네']);
  // `texts` is the object the stored translation holds, so this changes it in place, and one bad
  // line makes the whole translation unfit.
  texts['subtitleCues.1.text'] = '브루드독';
  expect(hasDisplayTranslation(short)).toBe(false);
});

test('what a video can be made with', async () => {
  const { displayTranslation } = await translateDisplayText(talk(), 'ko', translator());
  const stale = { ...talk({ title: '새 제목' }), displayTranslation };
  expect(() => assertDisplayTranslation({ ...talk(), outputLanguage: 'ja', displayTranslation })).toThrow(
    '선택한 표시',
  );
  // Without an output language the original is wanted, yet a Korean translation of the old title
  // is still stored. That gets the message to apply the translation again, not the one to
  // translate first.
  expect(() => assertDisplayTranslation({ ...stale, outputLanguage: undefined })).toThrow('다시 적용해주세요');
  const original = await translateDisplayText({ ...stale, outputLanguage: 'original' }, 'original');
  expect(() => assertDisplayTranslation(original)).not.toThrow();
  expect((await translateDisplayText(talk(), 'original')).displayTranslation).toEqual({ target: 'original' });
});

test('a translation fails with one sentence and changes nothing', async () => {
  const stop = new AbortController();
  const tooFew: Translate = async () => [];
  const stopped: Translate = async cues => {
    // The abort comes while the request is running and the answer still arrives. It must be thrown
    // away, not stored.
    stop.abort();
    return cues.map(() => '늦은 번역');
  };
  await expect(translateDisplayText(talk(), 'ko', { translate: tooFew })).rejects.toThrow('번역이 빠졌어요');
  await expect(translateDisplayText(talk(), 'ko')).rejects.toThrow('번역 엔진을 연결해주세요.');
  await expect(translateDisplayText(shortOf([], { title: ' ' }), 'ko')).rejects.toThrow('먼저 번역할');
  await expect(translateDisplayText(shortOf([], { title: '가'.repeat(2001) }), 'ko')).rejects.toThrow('너무 길어요');
  const stopping = translateDisplayText(talk(), 'ko', { translate: stopped, signal: stop.signal });
  await expect(stopping).rejects.toMatchObject({ name: 'AbortError' });
});

const ranking = (): RankingTexts => ({
  title: '끝까지 보고 고른',
  subtitle: '나만의 베스트',
  count: 2,
  rows: [
    { rank: 1, label: '간식 잡기에 도전', note: '', sourceId: 'a', sceneEdit: { ...talk(), sourceId: 'a' } },
    { rank: 2, label: '갑자기 신난 강아지', note: '남의 등이 편한 강아지', sourceId: 'b' },
    { rank: 3, label: 'not shown', note: '', sourceId: 'c' },
  ],
});

test('a ranking lists what it shows, and its own scenes have a translation of their own', async () => {
  // Row 1 has a scene made for its own source, so just its label is listed. Row 3 is left out
  // because its rank is above the count of 2, and the missing card label counts as "Ranking".
  expect(displayTextEntries(ranking()).map(({ path, label }) => `${path} ${label}`)).toEqual([
    'title 첫째 줄',
    'subtitle 둘째 줄',
    'rankCards.label 랭킹 문구',
    'rows.0.label 1위 제목',
    'rows.1.label 2위 제목',
    'rows.1.note 2위 자막',
  ]);
  const translate = vi.fn(async (cues: TimedText[]) => cues.map(({ text }) => `行${text.replace(/\D/g, '')}`));
  const shown = displayTextProject(await quickTranslateProject(ranking(), 'ja', { translate }));
  expect([shown.title, shown.rankCards?.label, shown.rows[1]?.note]).toEqual([
    '最後まで見て選んだ',
    'ランキング',
    '他の子の背中が楽な子犬',
  ]);
  const scene = shown.rows[0]?.sceneEdit;
  // The scene began with Korean as its output language. It can show "行3" because translating the
  // ranking also translated the scene and switched its language.
  expect(scene && captionAt(scene, 3.5)).toBe('行3');
  // The texts of the ranking itself were known by heart.
  expect(translate).toHaveBeenCalledOnce();
});
