/*
 * Checks the ranking as plain data: card settings and geometry, rows and play order, timeline,
 * summary, drafts of saved videos, and undo. Most tests build a ranking with rankingOf, where a
 * row without fields plays seconds 0 to 10 and a 1.5-second card precedes each scene; the expected
 * offsets and totals follow from these two lengths. The ranking functions leave the project they
 * are given as it was, so one project serves several expectations, while editScene and direct
 * assignments change it in place.
 */
import { expect, test } from 'vitest';
import { changeRankCards, rankCardClock, rankCardGeometry, rankCardSettings } from './cards-data';
import { createRankingHistory, moveRankingHistory, recordRankingEdit, syncRankingSelection } from './history-data';
import {
  draftBehindOutput,
  isMadeOf,
  rankingDraftForExport,
  rankingExportTarget,
  rankingOutputProject,
} from './output-data';
import {
  cancelRankingSelection,
  derivedDraft,
  newRanking,
  type RankingProject,
  rankingAddRow,
  rankingRemoveRow,
} from './project-data';
import { RANKING_EMPTY_MESSAGE, RANKING_MIN_MESSAGE, rankingSummary } from './summary-data';
import { editScene, outputOf, rankingOf, rowOf, translate } from './testing';
import { rankingAtTime, rankingMove, rankingSequence, rankingTime, rankingTimeline } from './timeline-data';

test('card settings are held in their bounds, and colours fall back one to another', () => {
  expect(rankCardSettings({})).toMatchObject({
    enabled: false,
    duration: 1.5,
    label: 'Ranking',
    clockLayout: 'bottom',
  });
  // An empty duration falls back to 1.5, yet an empty label stays empty. Numbers are clamped, 50
  // to 100 and 80 to 65, and 'red' is no usable colour, so the accent takes the number's colour.
  const rankCards = { duration: '', numberSize: 50, y: 80, label: '', numberColor: '#AA0000', clockAccentColor: 'red' };
  expect(rankCardSettings({ rankCards })).toMatchObject({
    ...{ duration: 1.5, numberSize: 100, y: 65, label: '' },
    ...{ clockAccentColor: '#AA0000', clockHandColor: '#AA0000' },
  });
  // The stored 'red' must not block the chain: the accent and the hand follow the new number
  // colour, and the clock follows the text.
  const changed = changeRankCards({ rankCards }, { numberColor: '#00bb00', textColor: '#0000cc' });
  expect(changed).toMatchObject({ clockColor: '#0000cc', clockAccentColor: '#00bb00', clockHandColor: '#00bb00' });
  // The fallback runs one way only: an accent of its own leaves the number's colour alone.
  expect(changeRankCards({ rankCards: changed }, { clockAccentColor: '#111111' }).numberColor).toBe('#00bb00');
  // Time before the card counts as its start and time after it as its end, so the clock shows
  // neither more than 1.5 nor less than 0.
  expect([-1, 9].map(elapsed => rankCardClock({}, elapsed).remaining)).toEqual([1.5, 0]);
});

test.each([
  [{ clockLayout: 'above' }, { labelY: 394.4, clockY: 234.4, timeY: 320.4 }],
  [{ clockLayout: 'around' }, { labelY: 494.8, labelSize: 57.5, numberY: 637.4, titleY: 914.4, timeY: 786.9 }],
  [
    { y: 65, clockScale: 125 },
    { clockY: 1130, radius: 45, titleY: 1049 },
  ],
])('geometry of the card %o', (rankCards, positions) => {
  // Positions come from fractions, so each is compared to within 0.005 instead of exactly.
  const near = Object.entries(positions).map(([key, value]) => [key, expect.closeTo(value)]);
  expect(rankCardGeometry({ rankCards })).toMatchObject(Object.fromEntries(near));
});

test('ranks stay in a row when one is removed, added or cleared', () => {
  // Four rows are filled but only three count; the ranking holds ten rows in all.
  const project = rankingOf([{}, {}, {}, {}], { count: 3 });
  project.sequence = [rowOf(project, 2).id, rowOf(project, 1).id];
  // The rank may come as text. Removing it closes the gap in the ranks, lowers the count to 2 and
  // takes the row's id out of the sequence.
  const fewer = rankingRemoveRow(project, '2');
  expect(fewer.rows.map(({ rank }) => rank)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9]);
  expect(fewer).toMatchObject({ count: 2, sequence: [rowOf(project, 1).id] });
  // Rows behind the count are kept: after the removal the former fourth row has rank 3, and
  // raising the count from 2 to 3 shows it again.
  expect(rowOf(rankingAddRow(fewer), 3).label).toBe('장면 4');
  expect(rankingAddRow({ ...project, count: 10 }).rows).toHaveLength(11);
  // The last counted row can't be removed, so all ten stay.
  expect(rankingRemoveRow({ ...project, count: 1 }, 1).rows).toHaveLength(10);
  expect(rowOf(cancelRankingSelection(project, '1'), 1)).toMatchObject({ sourceId: '', label: '', end: 0 });
  // Rank 4 lies beyond the count of 3, so nothing is cleared, though its row is filled.
  expect(cancelRankingSelection(project, 4)).toEqual(project);
});

test('play orders', () => {
  const project = rankingOf([{}, {}, { sourceId: '' }, {}]);
  const ranks = (ranking: typeof project) => rankingSequence(ranking).map(({ rank }) => rank);
  expect(ranks(project)).toEqual([4, 2, 1]);
  // Rows that a custom sequence doesn't name follow it by rising rank; the row without a source
  // stays out of every order.
  expect(ranks({ ...project, order: 'custom', sequence: [rowOf(project, 2).id] })).toEqual([2, 1, 4]);
  expect(ranks(rankingMove(project, rowOf(project, 4).id, 1))).toEqual([2, 4, 1]);
  // The first scene can't go further forward. The same object comes back, which tells that nothing
  // changed.
  expect(rankingMove(project, rowOf(project, 4).id, -1)).toBe(project);
});

test('the timeline has a card and every cut of each rank', () => {
  const project = rankingOf([{}, { start: 3 }]);
  const cuts = [
    { start: 2, end: 6 },
    { start: 8, end: 12 },
  ];
  // The range of 3 to 10 clips the cuts to 3–6 and 8–10. They last 3 + 2 = 5 seconds, so the next
  // card starts at 1.5 + 5 = 6.5.
  editScene(project, 2, { cuts });
  expect(rankingTimeline(project)).toMatchObject([
    { kind: 'card', offset: 0 },
    { offset: 1.5, sourceStart: 3, sourceEnd: 6, sceneOffset: 0, sceneDuration: 5 },
    { offset: 4.5, sourceStart: 8, sourceEnd: 10, sceneOffset: 3 },
    { kind: 'card', offset: 6.5, row: { rank: 1 } },
    { offset: 8, duration: 10 },
  ]);
  // A time 5 milliseconds before a boundary already belongs to the next part, so rounding can't
  // show the end of the last one.
  for (const time of [4.495, 4.5]) expect(rankingAtTime(project, time)).toMatchObject({ index: 2, local: 0 });
  expect(rankingAtTime(project, 99)).toMatchObject({ index: 4, local: 10 });
  // Rounding comes before the split into minutes: 59.96 becomes 1:00.0 and not 0:60.0.
  expect([0, 75.3, 59.96, -1].map(rankingTime)).toEqual(['0:00.0', '1:15.3', '1:00.0', '0:00.0']);
});

test('the summary tells what is wrong, in order', () => {
  expect(rankingSummary(newRanking()).errors).toEqual([RANKING_EMPTY_MESSAGE]);
  // A title of spaces counts as none. The scene's 14.7 seconds and its card of 1.5 make the 16.2
  // that exceed the budget of 15.
  const blank = { title: ' ', subtitle: '', shortSourcesOnly: true, budget: 15 };
  expect(rankingSummary(rankingOf([{ label: '', start: 90, end: 104.7 }], blank)).errors).toEqual([
    RANKING_MIN_MESSAGE,
    '1위는 30초 이하 원본으로 바꿔주세요.',
    '제목을 한 줄 이상 입력해주세요.',
    '1위 구간을 확인해주세요. 한 장면은 최대 60초예요.',
    '1위 이름을 입력해주세요.',
    '전체 16.2초예요. 15초 안으로 구간을 줄여주세요.',
  ]);
  // 13.505 + 1.5 is 15.005 seconds: 5 milliseconds over the budget are let pass. The option lifts
  // the minimum of scenes.
  expect(rankingSummary(rankingOf([{ end: 13.505 }], { budget: 15 }), { allowSinglePreview: true }).valid).toBe(true);
});

test('a saved video leads to its texts and back to a draft', () => {
  const project = translate(rankingOf([{}, {}]));
  const output = outputOf(project, '123');
  // The id is a number here and text in the output; both must lead to the same video.
  expect(rankingExportTarget({ id: 123 }, [outputOf(project), output])).toBe(output);
  const upload = rankingOutputProject(output);
  expect(upload).toMatchObject({ exportId: '123', title: 'Text of title Text of subtitle', end: 23 });
  // Rank 2 plays first, after its card, hence 1.5 to 11.5. Two cards and two scenes give the end
  // of 23.
  expect(upload.subtitleCues[1]).toEqual({ start: 1.5, end: 11.5, text: '2위 Text of rows.1.label' });
  const current = { ...project, outputId: output.id };
  expect(rankingDraftForExport(output, current)).toEqual(current);
  // Once the ranking differs from the video, the video's state opens as a draft with its own id,
  // and the edited ranking isn't overwritten.
  const draft = rankingDraftForExport(output, { ...current, title: '고침', revision: 1 });
  expect(draft).toMatchObject({ revision: 0, parentProjectId: project.id, parentExportId: '123' });
  expect(draft.id).not.toBe(project.id);
});

test('the work on a saved video goes on in its own draft, in one that was reopened from it, or in a new one', () => {
  const made = rankingOf([{}, {}]);
  const output = outputOf(made, '123');
  const own = { ...made, outputId: output.id, updatedAt: 1 };
  const edited = { ...own, title: '고침', revision: 1, updatedAt: 3 };
  const copy = { ...rankingDraftForExport(output), updatedAt: 2 };
  const corrected = { ...copy, revision: 1 };
  const autoFit = { applied: true, candidateCount: 2, minimum: 15, total: 23, excluded: 0 };
  const fitted = { ...derivedDraft(made, copy.id), autoFit, outputId: 'other' };
  // Asked for afresh, a draft is made even though the ranking still matches the video.
  const anew = { ...rankingDraftForExport(output, own, { fresh: true }), revision: 1 };
  // Undefined stands for a new draft, whose id is none of those given. The fourth case shows that
  // content decides: a draft at revision 3 that still equals the video wins over an untouched
  // copy.
  const cases: [drafts: RankingProject[], opened: RankingProject | undefined][] = [
    [[own], own],
    [[anew, own], own],
    [[edited], undefined],
    [[{ ...own, revision: 3, updatedAt: 5 }, copy], { ...own, revision: 3, updatedAt: 5 }],
    // An untouched copy is used again, and never in place of the draft that is still as the video.
    [[edited, copy], copy],
    [[copy, own], own],
    [[corrected, own], corrected],
    [[edited, copy, corrected], corrected],
    // What has become another video is the work on that one.
    [[{ ...corrected, outputId: 'other' }, own], own],
    [[{ ...corrected, outputId: 'other' }, edited], undefined],
    [[fitted, corrected, own], own],
  ];
  for (const [drafts, opened] of cases) {
    const draft = draftBehindOutput(output, drafts);
    if (opened) expect(draft).toEqual(opened);
    else expect(drafts.map(({ id }) => id)).not.toContain(draft.id);
  }
});

test('a video is still that of its ranking when a translation into another language was corrected', () => {
  const made = translate(rankingOf([{}, {}]));
  const stored = made.displayTranslation;
  // The correction is for Japanese, which the video doesn't show, so neither it nor the higher
  // revision makes the ranking differ.
  const corrected = { ...stored, corrections: { ja: { '장면 1': '場面' } } } as typeof stored;
  expect(isMadeOf(outputOf(made), { ...made, revision: 2, displayTranslation: corrected })).toBe(true);
  expect(isMadeOf(outputOf(made), { ...made, revision: 2, outputLanguage: 'original' })).toBe(false);
});

test('a run of edits is one step; undo keeps the video and raises the revision', () => {
  let project = newRanking();
  let history = createRankingHistory(project);
  // The edits at 0, 700 and 1400 merge into one step; the one at 2200 begins another, so undo
  // leads back to '1400'.
  for (const now of [0, 700, 1400, 2200]) {
    project = { ...project, title: `${now}`, revision: project.revision + 1, outputId: 'video' };
    history = recordRankingEdit(history, project, 2, { group: 'title', now });
  }
  // A change of updatedAt alone is no step, and a selection only moves the active rank.
  history = syncRankingSelection(recordRankingEdit(history, { ...project, updatedAt: 1 }, 3), project, 4);
  expect([history.past.length, history.current.active]).toEqual([2, 4]);

  // History survives being stored and reopened with the same project. Undo takes the texts back
  // but counts the revision on, from 4 to 5.
  const undone = moveRankingHistory(createRankingHistory(project, 1, structuredClone(history)), project, 'undo');
  expect(undone?.project).toMatchObject({ title: '1400', revision: 5, outputId: 'video', activeRank: 2 });
  if (!undone) return;
  expect(createRankingHistory(undone.project, 1, undone.history).future).toHaveLength(1);
  expect(moveRankingHistory(undone.history, undone.project, 'redo')?.project.title).toBe('2200');
  expect(recordRankingEdit(undone.history, { ...project, title: '새' }).future).toEqual([]);
  // A project that differs from the stored history was changed elsewhere: that becomes a step of
  // its own, so '2200' can still be undone.
  const edited = createRankingHistory({ ...project, title: '다른' }, 1, history);
  expect([edited.past.length, edited.past.at(-1)?.value.title, edited.future]).toEqual([3, '2200', []]);

  // Two steps and 31 more make 33. The oldest three are dropped, which leaves the states with
  // budgets 0 to 29.
  for (let step = 0; step < 31; step++) history = recordRankingEdit(history, { ...project, budget: step });
  expect([history.past.length, history.past[0]?.value.budget]).toEqual([30, 0]);
});
