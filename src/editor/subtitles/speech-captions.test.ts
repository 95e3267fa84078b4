/*
 * Tests how recognised speech becomes the subtitles, headline and commentary of a project.
 * Recognition itself is mocked, so each test decides what is heard and presses the button through
 * the same click table as the editor. The checks fall into three groups: what is written, what the
 * creator made and therefore has to stay, and what happens when the work is interrupted.
 */
import { expect, test, vi } from 'vitest';
import type { Project } from '../../model/project';
import { captionPreset } from '../../model/templates';
import { testCard } from '../../recommend/testing';
import { abortError } from '../../shared/abort';
import { findAiHighlights, type Transcription } from '../../speech/recognition/ai-highlights';
import { cardToClip } from '../cards/apply-card';
import type { EditorState } from '../core/state';
import { copyTargets } from '../headlines/copy-targets';
import { testEditor } from '../testing';
import { speechCaptionClicks } from './speech-captions';

// Vitest moves this call above the imports, so the module under test gets the mock too.
vi.mock('../../speech/recognition/ai-highlights', () => ({ findAiHighlights: vi.fn() }));

/**
 * Runs the click with this word and passes on its result, so that a test can await the work. The
 * dialog stands in for the button.
 */
const press = (editor: EditorState, word: string) =>
  speechCaptionClicks.find(click => click.word === word)?.run(editor, word, editor.dialog);

/**
 * Offsets count characters in the joined line: the first word has 5, and with the space the second
 * begins at 6.
 */
const words = [
  { start: 2, end: 2.5, text: '안녕하세요', offset: 0 },
  { start: 2.6, end: 3, text: '여러분', offset: 6 },
];
const heard: Transcription = {
  segments: [
    { start: 2, end: 3, text: '안녕하세요 여러분', words },
    // The range ends within this word, and nothing is left of it.
    { start: 9.98, end: 10, text: '오', words: [{ start: 9.98, end: 10, text: '오', offset: 0 }] },
  ],
  engine: 'whisper-tiny-word-fp32-q8-v2',
};

test('what is said in the range becomes its subtitles, word by word', async () => {
  vi.mocked(findAiHighlights).mockResolvedValue(heard);
  const card = testCard(0, 10, { headline: '안녕하세요 여러분' });
  const editor = testEditor({ captionEmphasisColor: '#ffffff' }, { waveRecommendations: [card] });
  const run = press(editor, 'caption-asr');
  // Checked before the await: the mark has to be set as soon as the button is pressed, not only
  // when recognition answers.
  expect(editor.analyzing).toBe(true);
  await run;
  // Arrays are compared with their length, so this also shows that the second segment left no cue.
  expect(editor.p).toMatchObject({
    subtitleCues: [{ text: '안녕하세요 여러분', words: [{ start: 2 }, { start: 2.6 }] }],
    headline: card.headline,
    captionEmphasis: 'spoken',
    captionEmphasisColor: '#ffffff',
    asrEngine: heard.engine,
    subtitleLanguage: 'original',
  });
  expect(editor.keepCuesInCard).toHaveBeenCalled();
  // Slightly after the first cue begins at 2 s, so that the stage shows it.
  expect(editor.seekStage).toHaveBeenCalledWith(2.05);
  expect(editor.analyzing).toBe(false);
  // Nobody may touch the screen any more.
  expect(editor.storeSoon).toHaveBeenCalled();

  // Until a colour is chosen, spoken words have that of the template.
  const plain = testEditor();
  await press(plain, 'caption-asr');
  expect(plain.p.captionEmphasisColor).toBeUndefined();
});

test('lines that were typed, hidden or added stay when a longer range is recognised, and the rest is heard anew', async () => {
  // Six words of one second each, beginning at 0, 2, 4 and so on up to 10 s.
  const said = ['하나', '둘', '셋', '넷', '다섯', '여섯'].map((text, index) => {
    return { start: 2 * index, end: 2 * index + 1, text, offset: 0 };
  });
  vi.mocked(findAiHighlights).mockResolvedValue({ ...heard, segments: [{ start: 0, end: 11, text: '', words: said }] });
  // The first line has no mark of the creator and is replaced. The others were corrected, added by
  // hand or hidden, and each of these is a reason to stay.
  const editor = testEditor({
    end: 12,
    subtitleCues: [
      { start: 0, end: 2, text: '잘못' },
      { start: 2, end: 3.2, text: '두울', spellingCorrected: true },
      { start: 3.2, end: 4, text: '덧붙인 말', correctionSource: 'manual-srt' },
      { start: 6, end: 8, text: '넷', hidden: true },
    ],
  });
  await press(editor, 'caption-asr');
  const lines = editor.p.subtitleCues?.map(({ start, end, text }) => `${start}-${end} ${text}`);
  // "둘" at 2 s and "넷" at 6 s are heard again but fall under lines that stay, so they don't appear
  // twice. What is new fills the gaps: 0–2, 4–6 and 8–12 s.
  expect(lines).toEqual(['0-2 하나', '2-3.2 두울', '3.2-4 덧붙인 말', '4-6 셋', '6-8 넷', '8-12 다섯 여섯']);
  expect(editor.p.subtitleCues?.[4]?.hidden).toBe(true);

  // The range begins within a line that stays.
  editor.p.start = 2.6;
  const segments = [{ start: 4, end: 11, text: '', words: said.slice(2) }];
  vi.mocked(findAiHighlights).mockResolvedValue({ ...heard, segments });
  await press(editor, 'caption-asr');
  expect(editor.seekStage).toHaveBeenLastCalledWith(2.6);
});

test('the sample of a template gives way to the headline from the speech, one that was written doesn’t', async () => {
  vi.mocked(findAiHighlights).mockResolvedValue(heard);
  const headlineAfter = async (clip: Partial<Project>) => {
    const card = testCard(0, 10, { headline: '안녕하세요 여러분' });
    const editor = testEditor({ style: 'layout-pop', ...clip }, { waveRecommendations: [card] });
    await press(editor, 'caption-asr');
    return editor.p.headline;
  };
  // The template's own sample text. Unmarked it counts as not written by anyone; the last case has
  // the same text with the mark of an edit, and there it stays.
  const { headline } = captionPreset('layout-pop');
  expect(await headlineAfter({ headline })).toBe('안녕하세요 여러분');
  expect(await headlineAfter({ headline: '내가 쓴 제목' })).toBe('내가 쓴 제목');
  expect(await headlineAfter({ headline, _globalHeadlineEdited: true })).toBe(headline);
});

test('a headline that was written before the range moved to another card stays', async () => {
  vi.mocked(findAiHighlights).mockResolvedValue(heard);
  // The mark of the edit is on this card, while the range has moved on to the other one. The
  // project's headline has to be recognised as this card's, or it would be taken for one that may
  // be replaced.
  const written = testCard(20, 30, { headline: '내가 쓴 제목', headlineEdited: true });
  const card = testCard(0, 10, { headline: '안녕하세요 여러분' });
  const editor = testEditor(
    { headline: written.headline },
    { waveRecommendations: [written, card], previewedCard: card },
  );
  await press(editor, 'caption-asr');
  expect(editor.p.headline).toBe('내가 쓴 제목');
});

test('headline and commentary that are made from the speech say two things, for the clip and for its card', async () => {
  const said = ['배터리는 하루 종일 충분히 갑니다.', '카메라는 밤에도 선명하게 찍힙니다.'];
  const segments = said.map((text, index) => ({ start: 5 * index, end: 5 * index + 4, text, words: [] }));
  vi.mocked(findAiHighlights).mockResolvedValue({ ...heard, segments });
  const card = testCard(0, 10, { headline: '', reinterpretationNote: '' });
  const editor = testEditor({}, { waveRecommendations: [card] });
  // Adds the real functions for cards and copy targets to the test editor, so that the texts can
  // reach the card as well as the clip.
  await press(Object.assign(editor, cardToClip(editor), copyTargets(editor)), 'caption-asr');
  const { headline, reinterpretationNote } = editor.p;
  // Which sentence becomes the headline is left open. The sets are equal only if both sentences
  // are used once. The full stop is put back because the texts come without it.
  expect(new Set([`${headline}.`, `${reinterpretationNote}.`])).toEqual(new Set(said));
  expect(card).toMatchObject({ headline, reinterpretationNote });
});

test.each<[what: string, meanwhile: (editor: EditorState) => unknown, notice: string | undefined]>([
  ['it is stopped', editor => press(editor, 'stop-caption-asr'), '음성 자막 분석을 중지했어요.'],
  ['the range moves', ({ p }) => (p.end = 9), '선택 구간이 바뀌었어요. 자막 만들기를 다시 눌러주세요.'],
  ['the editor closes', ({ abort }) => abort.abort(), undefined],
])('the project stays as it is when %s', async (_, meanwhile, notice) => {
  // A cue that was there before, so a result written in spite of the interruption would show.
  const editor = testEditor({ subtitleCues: [{ start: 0, end: 1, text: '있던 자막' }] });
  // Interrupts while recognition is under way. A stop or a closed editor aborts the signal, and
  // the mock throws; a moved range doesn't, so the result arrives and has to be discarded.
  vi.mocked(findAiHighlights).mockImplementation(async (_, { signal }) => {
    meanwhile(editor);
    if (signal?.aborted) throw abortError('AI 분석을 중지했어요.');
    return heard;
  });
  await press(editor, 'caption-asr');
  expect(editor.p.subtitleCues).toEqual([{ start: 0, end: 1, text: '있던 자막' }]);
  // Compares all calls, so there is exactly one notice, or none for an editor that has closed.
  expect(vi.mocked(editor.toast).mock.calls).toEqual(notice ? [[notice]] : []);
  expect(editor.analyzing).toBe(false);
});
