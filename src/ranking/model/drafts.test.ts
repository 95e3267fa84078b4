/*
 * Runs the automatic fit and the ending review on small rankings and checks the drafts that come
 * out. A fit test plans lengths with `rankingFitPlan` and mostly hands that plan to
 * `createFitRanking`; the review tests go through `reviewed`. The expected lengths follow from a
 * budget of 60 seconds, of which 0.5 stays free, and a rank card of 1.5 seconds per scene.
 */
import { expect, test } from 'vitest';
import { hasDisplayTranslation } from '../../language/display-projection';
import { createEndingRanking, type SceneReview } from './ending-data';
import { createFitRanking, rankingAudioGain, rankingFitPlan } from './fit-data';
import { type RankingProject, selectedRankingRows } from './project-data';
import { hasRankingSpeech, RANKING_SPEECH_ENGINE, rankingSpeechKey } from './speech-data';
import { RANKING_MIN_MESSAGE, rankingEndingErrors, rankingEndingKey } from './summary-data';
import { rankingOf, rowOf, translate } from './testing';
import { rankingDuration, rankingSequence } from './timeline-data';

/**
 * With no file and no duration its length is unknown unless a catalog answers, so a fit takes what
 * it has as infinite and calls the plan estimated.
 */
const link = { sourceId: '', duration: 0, end: 0, youtubeUrl: 'https://example.test/video' };

// Three scenes take 15 + 1.5 seconds each, 49.5 of the usable 59.5, and the fourth no longer fits.
// The 10 left over add 3.33 to each, which is rounded down to 18.3, hence 54.9 + 4.5 = 59.4. The
// fourth row keeps its 10 seconds and stays a candidate, so a minimum of 10 brings it back.
test('cut scenes share the spare time, and hidden candidates take part in the next fit', () => {
  const project = rankingOf([{}, {}, link, {}]);
  const plan = rankingFitPlan(project);
  expect(plan).toMatchObject({ count: 3, excluded: 1, total: 59.4, estimated: true });
  const { draft, base } = createFitRanking(project, plan);
  expect(draft.rows.slice(0, 4).map(rankingDuration)).toEqual([18.3, 18.3, 18.3, 10]);
  expect([draft.count, base.count, base.id, rowOf(base, 1).end]).toEqual([3, 4, draft.id, 10]);
  expect(draft).toMatchObject({ parentProjectId: project.id, transitionFade: true });
  expect(rankingFitPlan(draft, { minimum: 10 }).count).toBe(4);

  // The 16-second source takes only 1 of its 13.25 spare seconds. The next round gives the other
  // 12.25 to the second scene: 15 + 13.25 + 12.25 = 40.5.
  const lengths = (ranking: RankingProject) => rankingFitPlan(ranking).chosen.map(({ length }) => length);
  expect(lengths(rankingOf([{ duration: 16 }, {}]))).toEqual([16, 40.5]);
  // A first scene is shortened rather than left out: 15 - 0.5 - 1.5 = 13.
  expect(lengths(rankingOf([link], { budget: 15 }))).toEqual([13]);
  expect(() => lengths(rankingOf([{ start: 100 }]))).toThrow('1위 시작 구간');
  expect(() => rankingFitPlan(project, { minimum: 4 })).toThrow('시간 기준');
});

test('a fit keeps the play order that was chosen', () => {
  const project = rankingOf([{}, { sourceId: '' }, { duration: 12 }, {}], { order: 'custom' });
  // A sequence holds row ids, so the fit has to exchange them for those of the copied rows; the
  // labels show that the order survived.
  project.sequence = [3, 1, 4].map(rank => rowOf(project, rank).id);
  const { draft } = createFitRanking(project, rankingFitPlan(project));
  expect(rankingSequence(draft).map(({ label }) => label)).toEqual(['장면 3', '장면 1', '장면 4']);
  expect(createFitRanking({ ...project, order: 'ascending' }, rankingFitPlan(project)).draft.order).toBe('ascending');
});

// With the catalog's 20 seconds, 12 + 14 + 20 and 4.5 of cards make 50.5. A budget of 30 ends
// before the third video, so its catalog length doesn't make that plan estimated. At 15 only one
// short fits, and the plan fails for that before it reaches the video of unknown length.
test('whole shorts are never cut', () => {
  const project = rankingOf([{ duration: 12 }, { duration: 14 }, link], { shortSourcesOnly: true });
  const catalogDuration = () => 20;
  expect(rankingFitPlan(project, { catalogDuration })).toMatchObject({ count: 3, total: 50.5, estimated: true });
  expect(rankingFitPlan(project, { catalogDuration, budget: 30 })).toMatchObject({ count: 2, estimated: false });
  expect(() => rankingFitPlan(project)).toThrow('3위는 30초 이하');
  expect(() => rankingFitPlan(project, { budget: 15 })).toThrow('끝부분은 자르지 않아요');
});

test('a fit keeps a translation only while the texts keep their places', () => {
  const fitted = (project: RankingProject) => createFitRanking(project, rankingFitPlan(project)).draft;
  const empty = { sourceId: '', label: '' };
  expect(hasDisplayTranslation(fitted(translate(rankingOf([{}, {}, {}, {}]))))).toBe(true);
  // Without the empty row the third scene moves up to second place. Its text no longer stands at
  // its old path, so the translation isn't renewed.
  expect(hasDisplayTranslation(fitted(translate(rankingOf([{}, empty, {}]))))).toBe(false);
});

// In a scene of 2 seconds the sound rises over 0.15 and falls over 0.3, so 0.075 and 1.85 are both
// halfway.
test("a scene's sound fades at its edges", () => {
  const project = rankingOf([], { transitionFade: true });
  const gains = [0, 0.075, 1, 1.85, 2].map(local => rankingAudioGain(project, 'scene', local, 2));
  expect(gains).toEqual([0, 0.5, 1, 0.5, 0].map(gain => expect.closeTo(gain)));
  expect(rankingAudioGain({ ...project, bgm: { preset: 'cute-pop', mode: 'replace', volume: 1 } }, 'scene', 1, 2)).toBe(
    0,
  );
});

/**
 * Reviews each selected scene as complete with its current key; `changes`, by rank, overrides
 * parts of that.
 */
function reviewed(project: RankingProject, changes: Record<number, Partial<SceneReview>>): RankingProject {
  const reviews = selectedRankingRows(project).map(
    (row): SceneReview => ({ rowId: row.id, key: rankingEndingKey(row), status: 'complete', ...changes[row.rank] }),
  );
  return createEndingRanking(project, reviews);
}

test('a review carries speech, order and translation over to the complete scenes', () => {
  // The later cue stands first. Once the cut at 6 drops it, the other moves from position 1 to 0,
  // and its translation has to follow.
  const spokenCues = [7, 1].map(start => ({ start, end: start + 2, text: `말 ${start}` }));
  const project = rankingOf([{}, {}, { spokenCues }, {}, {}], { count: 4, rankingCaptionMode: 'speech' });
  const spoken = rowOf(project, 3);
  spoken.speechCache = {
    ...{ key: rankingSpeechKey(spoken, 'english'), language: 'english', engine: RANKING_SPEECH_ENGINE },
    ...{ segments: spokenCues, complete: true, processedUntil: 10 },
  };
  // Rank 2 is left out by the review, so ranks 3 and 1 remain, which are 2 and 1 in the draft.
  project.sequence = [3, 2, 1].map(rank => rowOf(project, rank).id);
  Object.assign(translate(project).displayTranslation ?? {}, { manualEditedPaths: ['rows.2.label'] });

  const draft = reviewed(project, { 2: { status: 'incomplete' }, 3: { end: 6 } });
  expect(draft.rows.slice(0, 5).map(({ label }) => label)).toEqual(['장면 1', '장면 3', '장면 4', '장면 5', '']);
  expect(draft.sequence).toEqual([2, 1].map(rank => rowOf(draft, rank).id));
  expect(draft.endingReview?.excluded).toMatchObject([{ row: { rank: 2 }, reason: '이야기·동작이 마무리되지 않음' }]);
  expect([hasRankingSpeech(rowOf(draft, 2), 'english'), hasDisplayTranslation(draft)]).toEqual([true, true]);
  expect(draft.displayTranslation).toMatchObject({
    texts: { 'rows.1.label': 'Text of rows.2.label', 'rows.1.spokenCues.0.text': 'Text of rows.2.spokenCues.1.text' },
    manualEditedPaths: ['rows.1.label'],
  });
  // The cue from 7 to 9 would be cut in the middle at 8.
  expect(() => reviewed(project, { 3: { end: 8 } })).toThrow('3위 대사가 끝난 뒤로');

  const plan = rankingFitPlan(draft);
  expect(plan.chosen.map(({ end }) => end)).toEqual([10, 6, 10]);
  expect(() => createFitRanking(draft, plan)).toThrow('늘리지 않아요');
  // A range that changes after the review no longer matches the key that was accepted.
  rowOf(draft, 2).start = 1;
  expect(rankingEndingErrors(draft)).toEqual(['2위 구간이 바뀌었어요. 장면 마무리를 다시 확인해주세요.']);
});

// A missing status and an outdated key both count as not reviewed. With one scene left the minimum
// is missed; with none, a sentence of its own comes first.
test.each<[Record<number, Partial<SceneReview>>, string]>([
  [{ 2: { status: undefined } }, '2위 장면의 마무리'],
  [{ 2: { key: 'stale' } }, '2위 장면의 마무리'],
  [{ 1: { end: 11 } }, '1위 마무리 시각'],
  [{ 1: { status: 'incomplete' } }, RANKING_MIN_MESSAGE],
  [{ 1: { status: 'incomplete' }, 2: { status: 'incomplete' } }, '완결된 장면이 없어요'],
])('the reviews %j make no draft', (changes, sentence) => {
  expect(() => reviewed(rankingOf([{}, {}]), changes)).toThrow(sentence);
});
