/*
 * Checks that exchanging a row's file for a larger copy keeps the work that was done on the old
 * file. The project is built with a scene edit, ending reviews, scene texts and a complete speech
 * cache, all tied to the old source by id or key. After the exchange each must still count as
 * valid, while a review that was outdated before must not become valid by it.
 */
import { expect, test } from 'vitest';
import { applyRankingCopy, needsRankingCopy } from '../model/copy-data';
import { createEndingRanking } from '../model/ending-data';
import { playingRows } from '../model/project-data';
import { ownScene } from '../model/scene-edit-data';
import { hasRankingSpeech, RANKING_SPEECH_ENGINE, rankingSpeechKey } from '../model/speech-data';
import { rankingEndingErrors, rankingEndingKey } from '../model/summary-data';
import { editScene, rankingOf, rowOf } from '../model/testing';
import { withBetterCopies } from './upgrade';

test('a better copy takes along the scene edit, the speech, the review and the AI copy of the old one', () => {
  const first = rankingOf([{ sourceName: '하나' }, { sourceName: '둘' }]);
  editScene(first, 1, { caption: '직접 쓴 자막' });
  const reviews = playingRows(first).map(row => ({
    rowId: row.id,
    key: rankingEndingKey(row),
    status: 'complete' as const,
  }));
  const scenes = [1, 2].map(rank => ({ rank, title: '제목', description: '설명' }));
  const project = applyRankingCopy(createEndingRanking(first, reviews), scenes, 'ko');
  const row = rowOf(project, 1);
  const cache = { language: 'english', engine: RANKING_SPEECH_ENGINE, complete: true, processedUntil: 10 } as const;
  Object.assign(row, { spokenCues: [], speechEmpty: true });
  // The key is made from the row as it stands, so the cache belongs to the old source.
  row.speechCache = { ...cache, segments: [], key: rankingSpeechKey(row, 'english') };
  const copy = {
    rowId: row.id,
    oldSourceId: row.sourceId,
    sourceId: 'larger',
    duration: 100,
    width: 720,
    height: 1280,
  };

  const next = withBetterCopies(project, [copy]);
  // The copy lasts 100 seconds, but the scene still ends at 10: the length of the file changes,
  // the chosen part doesn't.
  expect(rowOf(next, 1)).toMatchObject({ sourceId: 'larger', sourceHeight: 1280, end: 10 });
  expect(ownScene(rowOf(next, 1))?.caption).toBe('직접 쓴 자막');
  expect(hasRankingSpeech(rowOf(next, 1), 'english')).toBe(true);
  expect([rankingEndingErrors(next), needsRankingCopy(next)]).toEqual([[], false]);

  // The first call worked on a clone, so the project is still on the old file. The new end makes
  // the review of this row outdated, and the exchange must leave it so.
  row.end = 9;
  expect(rankingEndingErrors(withBetterCopies(project, [copy]))).toHaveLength(1);
  // This project is on the larger file already, so the old source id no longer matches.
  expect(() => withBetterCopies(next, [copy])).toThrow('연결 원본이 바뀌어 고화질 적용을 멈췄어요.');
});
