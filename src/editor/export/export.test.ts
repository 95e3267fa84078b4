/*
 * Covers the decisions around a recording rather than the recording itself: when an export is
 * refused, and which kind of video the main button makes. Refusals run the real export on a test
 * editor and look for one notice, no stored project and no overlay. For the main button the
 * editor's calls stay mocks, so that only the choice and its arguments are checked.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Recommendation } from '../../model/recommendation';
import type { Editable } from '../core/context';
import type { EditorState } from '../core/state';
import { testEditor } from '../testing';
import { exportClicks, exporting } from './export';

afterEach(() => vi.restoreAllMocks());

function editorWith(project: Partial<Editable>, state: Partial<EditorState> = {}): EditorState {
  const editor = testEditor(project, { video: document.createElement('video'), ...state });
  return Object.assign(editor, exporting(editor));
}

// Each row gives the notice, then the project and the state that cause it. The last row exceeds
// the limit of 60 seconds by 3.8.
test.each<[string, Partial<Editable>, Partial<EditorState>]>([
  ['만들 구간을 먼저 추가해주세요.', { manualRangesEmpty: true }, {}],
  ['영상이 준비될 때까지 잠시 기다려주세요.', {}, { ready: false }],
  ['영상이 준비될 때까지 잠시 기다려주세요.', {}, { exporting: true }],
  ['한글 자막 번역이 끝난 뒤 영상을 만들어주세요.', {}, { subtitleTranslating: true }],
  ['내보낼 영상 구간을 다시 선택해주세요.', { cuts: [{ start: 20, end: 30 }] }, {}],
  ['영상 길이가 63.8초예요. 최대 60초까지 만들 수 있으니 구간을 줄여주세요.', { end: 63.8 }, {}],
])('a refused export changes nothing: %s', async (sentence, project, state) => {
  const editor = editorWith(project, state);
  await editor.exportVideo();
  expect(editor.toast).toHaveBeenCalledExactlyOnceWith(sentence);
  expect(editor.persist).not.toHaveBeenCalled();
  expect(editor.find('.export-overlay')).toBeNull();
});

test('a page that is hidden records nothing', async () => {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const editor = editorWith({});
  await editor.exportVideo();
  expect(editor.toast).toHaveBeenCalledWith('영상을 내보내려면 이 앱 또는 탭을 화면에 열어주세요.');
});

test('a language without its translation stops before the recording', async () => {
  const finish = vi.fn();
  // The finish function is handed in to show that a failed translation gives the text work back.
  const editor = editorWith({ outputLanguage: 'en', title: '바다' }, { startTextWork: () => finish });
  vi.spyOn(window, 'fetch').mockRejectedValue(new Error('offline'));
  await editor.exportVideo();
  expect(editor.toast).toHaveBeenLastCalledWith(expect.stringContaining('다시 시도해주세요.'));
  expect(finish).toHaveBeenCalled();
  expect(editor.persist).not.toHaveBeenCalled();
});

test('the main button makes one short of what fits into a minute, else several', async () => {
  const press = async (project: Partial<Editable>, state: Partial<EditorState>) => {
    const editor = testEditor(project, state);
    // Runs the entry of the click table directly, with no real tap.
    await exportClicks.find(({ word }) => word === 'export')?.run(editor, 'export', editor.dialog);
    return editor;
  };
  const range = (start: number, end: number) => ({ ...testEditor().p, selectionId: `${start}`, start, end });
  const card = (start: number, end: number) => ({ start, end }) as Recommendation;

  // The second range is being edited: its stored record is old.
  const ranges = { manualSelections: [range(0, 30), range(100, 150)], activeManualIndex: 1 };
  // With the stored record the ranges would last 30 + 50 = 80 seconds. The project's live end of
  // 130 makes it 30 + 30 = 60, which just fits into one short.
  const fitting = await press({ start: 100, end: 130 }, ranges);
  expect(fitting.generateFromManualSelections).toHaveBeenCalledExactlyOnceWith({ combine: true });
  // The doubled 2 counts once and 9 has no card. Cards 0 and 2 last 40 + 30 = 70 seconds, too long
  // for one short, so they are made separately and in card order.
  const cards = { waveRecommendations: [card(0, 40), card(50, 60), card(70, 100)], selectedWaveRecs: [2, 0, 2, 9] };
  const long = await press({}, cards);
  expect(long.runRecommendedGeneration).toHaveBeenCalledExactlyOnceWith([0, 2], { combine: false });
  // One ticked card is no batch: the open clip itself is exported.
  const single = await press({}, { ...cards, selectedWaveRecs: [1] });
  expect(single.exportVideo).toHaveBeenCalledOnce();
});
