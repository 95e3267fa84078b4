import { Capacitor } from '@capacitor/core';
import { beforeEach, expect, test, vi } from 'vitest';
import type { RankingCopyScene } from '../../model/planning';
import type { Recommendation } from '../../model/recommendation';
import { recommendCommentaryWithOnDevice } from '../../planning/ondevice/ondevice-headline';
import { recommendRankingCopyWithServer } from '../../planning/server/studio-client';
import { testCard } from '../../recommend/testing';
import { recommendations } from '../cards/card-state';
import type { Editable } from '../core/context';
import type { CopyTargetId, EditorState } from '../core/state';
import { testEditor } from '../testing';
import { aiCopy } from './ai-copy';
import { copyTargets } from './copy-targets';

vi.mock('../../planning/server/studio-client', () => ({ recommendRankingCopyWithServer: vi.fn() }));
vi.mock('../../planning/ondevice/ondevice-headline', async original => ({
  ...(await original<typeof import('../../planning/ondevice/ondevice-headline')>()),
  recommendCommentaryWithOnDevice: vi.fn(),
}));
const server = vi.mocked(recommendRankingCopyWithServer);
const phoneModel = vi.mocked(recommendCommentaryWithOnDevice);

const scene = (title: string, description = '비 오는 날 우산 고르는 법을 알려드려요'): RankingCopyScene[] => [
  { rank: 1, title, description },
];

const card = (start: number, more?: Partial<Recommendation>) =>
  testCard(start, start + 10, {
    id: `rec-${start}`,
    headline: `제목 ${start}`,
    reinterpretationNote: `해설 ${start}`,
    ...more,
  });

function open(
  project: Partial<Editable> = {},
  cards = [card(1), card(20)],
  state: Partial<EditorState> = {},
): EditorState {
  const editor = testEditor(
    { title: '우산 고르는 법', headline: '처음 제목', ...project },
    {
      editorTranscript: [
        { start: 2, end: 5, text: '튼튼한 우산은' },
        { start: 5, end: 8, text: '살이 여덟 개예요' },
      ],
      waveRecommendations: cards,
      selectedWaveRecs: [0],
      ...state,
    },
  );
  return Object.assign(editor, recommendations(editor), copyTargets(editor), aiCopy(editor), state);
}

beforeEach(() => {
  server.mockReset();
});

test('asking again for the headline of a card leaves out the one that it got', async () => {
  const editor = open();
  server.mockResolvedValueOnce(scene('튼튼한 우산 고르기')).mockResolvedValueOnce(scene('우산 살은 여덟 개'));
  await editor.runAiTitleRecommendation({ targetRecIndex: 0 });
  expect(editor.waveRecommendations[0]).toMatchObject({ headline: '튼튼한 우산 고르기', headlineEdited: true });
  expect(editor.p.headline).toBe('튼튼한 우산 고르기');
  expect(editor.subtitleStatus).toBe('추천 1 상단 제목을 추천 적용했어요.');

  await editor.runAiTitleRecommendation({ targetRecIndex: 0 });
  const [rows, language] = server.mock.lastCall ?? [];
  expect([rows, language]).toEqual([
    [
      {
        rank: 1,
        sourceTitle: '우산 고르는 법 (직전 제목 제외: 튼튼한 우산 고르기)',
        sourceText: '튼튼한 우산은 살이 여덟 개예요',
      },
    ],
    'ko',
  ]);
  expect(editor.waveRecommendations[0]).toMatchObject({ headline: '우산 살은 여덟 개', _headlineCycle: 1 });
  expect(editor.context.toast).toHaveBeenLastCalledWith('추천 1 상단 제목을 새 제목으로 재추천했어요.');
});

test('a file name in Latin letters makes no English headline', async () => {
  const editor = open({ title: 'IMG_4711', headline: '' }, [card(1, { headline: '' }), card(20)]);
  server.mockResolvedValue(scene('튼튼한 우산 고르기'));
  await editor.runAiTitleRecommendation({ targetRecIndex: 0 });
  editor.editorTranscript = [];
  await editor.runAiTitleRecommendation({ forceShared: true });
  expect(server.mock.calls.map(([, language]) => language)).toEqual(['ko', 'ko']);
});

test('without a server the rule writes, and nobody hears of it', async () => {
  const editor = open();
  server.mockRejectedValue(new Error('서버에 연결하지 못했어요.'));
  await editor.runAiTitleRecommendation({ forceShared: true });
  await editor.runRecommendReinterpretation({ targetRecIndex: 0 });
  expect(editor.p.headline).toContain('우산');
  expect(editor.p).toMatchObject({
    originalHeadline: '처음 제목',
    segmentCopyMode: 'shared',
    _headlineRecommended: true,
  });
  expect(editor.waveRecommendations[0]?.reinterpretationNote).toContain('우산');
  expect(editor.context.toast).toHaveBeenLastCalledWith('추천 1 하단 해설을 추천문구로 바꿨어요.');
});

test('where the phone’s model repeats itself, the rule writes another text', async () => {
  const native = vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true);
  const repeated = '비 오는 날 우산 고르는 법을 알려드려요';
  phoneModel.mockResolvedValue(repeated);
  const editor = open();
  const notes: (string | undefined)[] = [];
  for (let times = 0; times < 2; times += 1) {
    await editor.runRecommendReinterpretation({ targetRecIndex: 0 });
    notes.push(editor.waveRecommendations[0]?.reinterpretationNote);
  }
  native.mockRestore();
  expect(notes).toEqual([repeated, expect.stringContaining('살이 여덟 개')]);
});

test('a text for a card that is gone lands on no other one', async () => {
  const editor = open();
  server.mockImplementation(async () => {
    editor.waveRecommendations = [card(1), card(40)];
    return scene('튼튼한 우산 고르기');
  });
  await editor.runAiTitleRecommendation({ targetRecIndex: 1 });
  expect(editor.waveRecommendations.map(({ headline }) => headline)).toEqual(['제목 1', '제목 40']);
  const message = '그사이 추천 구간이 바뀌었어요. 다시 추천해주세요.';
  expect(editor.subtitleStatus).toBe(message);
  expect(editor.context.toast).toHaveBeenCalledWith(message);
});

test('what the creator writes while a text is on its way stays where it was written', async () => {
  const editor = open();
  const writeOn = (target: CopyTargetId) => async () => {
    editor.activeCopyTarget = target;
    editor.applyCopyPatchToActiveTarget({ headline: '직접 쓴 제목' });
    return scene('튼튼한 우산 고르기');
  };
  server.mockImplementationOnce(writeOn('rec:1'));
  await editor.runAiTitleRecommendation({ targetRecIndex: 0 });
  expect(editor.activeCopyTarget).toBe('rec:1');
  server.mockImplementationOnce(writeOn('rec:1'));
  editor.applyCopyPatchToActiveTarget({ headline: '처음 쓴 제목' });
  await editor.runAiTitleRecommendation({ targetRecIndex: 1 });
  expect(editor.waveRecommendations.map(({ headline }) => headline)).toEqual(['튼튼한 우산 고르기', '직접 쓴 제목']);
});

test('a headline that is asked for an open range is that of no card, and of no range that was opened meanwhile', async () => {
  const range = { selectionId: 'a', start: 0, end: 10, caption: '', style: '', ratio: '9:16', fit: 'cover' } as const;
  const ranges = { manualSelections: [range], activeManualIndex: 0, selectedWaveRecs: [0, 1] };
  const editor = open({ manualSelectionId: 'a' }, undefined, ranges);
  server.mockResolvedValueOnce(scene('튼튼한 우산 고르기'));
  await editor.runAiTitleRecommendation();
  server.mockImplementationOnce(async () => {
    editor.p.manualSelectionId = 'b';
    return scene('우산 살은 여덟 개');
  });
  await editor.runAiTitleRecommendation();
  const titles = [editor.p, ...editor.waveRecommendations].map(({ headline }) => headline);
  expect(titles).toEqual(['튼튼한 우산 고르기', '제목 1', '제목 20']);
});

test('each of several cards gets a headline of its own; one alone writes that of the clip', async () => {
  const editor = open({}, [card(1), card(20), card(40)]);
  server.mockResolvedValueOnce(scene('첫째 우산 이야기')).mockResolvedValueOnce(scene('둘째 우산 이야기'));
  await editor.runAiTitleRecommendation({ customIndices: [0, 2, 7], perSegment: true });
  expect(editor.waveRecommendations.map(({ headline }) => headline)).toEqual([
    '첫째 우산 이야기',
    '제목 20',
    '둘째 우산 이야기',
  ]);
  expect(editor.p.segmentCopy?.map(({ headline }) => headline)).toEqual(['첫째 우산 이야기', '둘째 우산 이야기']);
  expect(editor.p).toMatchObject({ headline: '첫째 우산 이야기', segmentCopyMode: 'per-segment' });

  server.mockResolvedValueOnce(scene('모두의 우산 이야기'));
  await editor.runAiTitleRecommendation({ customIndices: [1], perSegment: true });
  expect(editor.p.headline).toBe('모두의 우산 이야기');
  expect(editor.waveRecommendations[1]?.headline).toBe('제목 20');
});

test('the description becomes the caption only where there is neither caption nor subtitles', async () => {
  const captionAfter = async (project: Partial<Editable>) => {
    const editor = open(project, []);
    server.mockResolvedValueOnce(scene('튼튼한 우산 고르기', '긴 설명입니다'));
    await editor.runAiTitleRecommendation();
    return editor.p.caption;
  };
  expect(await captionAfter({})).toBe('긴 설명입니다');
  expect(await captionAfter({ caption: '내 자막' })).toBe('내 자막');
  expect(await captionAfter({ autoSubtitles: true })).toBe('');
});

test('nothing begins during other work, and nothing arrives in a closed editor', async () => {
  const busy = open({}, undefined, { startTextWork: () => undefined });
  await busy.runAiTitleRecommendation();
  expect(server).not.toHaveBeenCalled();

  const editor = open();
  server.mockImplementation(async () => {
    editor.abort.abort();
    return scene('튼튼한 우산 고르기');
  });
  await editor.runAiTitleRecommendation({ forceShared: true });
  expect(editor.p.headline).toBe('처음 제목');
  expect(editor.toast).toHaveBeenCalledExactlyOnceWith('상단 제목을 추천하는 중…');
});
