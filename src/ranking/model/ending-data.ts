/*
 * Turns the creator's reviews of scene endings into a new draft that plays the complete scenes
 * alone. `sortScenes` matches the reviews with the selected rows, and `keepScene` copies each
 * complete one with its new end and the speech that still fits. `createEndingRanking` then builds
 * the draft and brings ids, ranks, copy key and translation into line with the new positions. A
 * failing step throws before a draft is returned.
 */
import { hasDisplayTranslation, isTranslated } from '../../language/display-projection';
import { displayTextEntries, displayTranslationKey } from '../../language/display-texts';
import type { TranslatedTexts } from '../../model/translation';
import { cutText } from '../../shared/text';
import { rankingCopyKey } from './copy-data';
import {
  copiedRow,
  derivedDraft,
  type EndingReview,
  paddedRows,
  type RankingProject,
  type RankingRow,
  selectedRankingRows,
} from './project-data';
import { hasRankingSpeech, rankingSpeechKey, rankingSpeechLanguage } from './speech-data';
import { RANKING_MIN_MESSAGE, RANKING_MIN_SCENES, rankingEndingKey } from './summary-data';

/** What the creator says about the ending of one scene. */
export interface SceneReview {
  rowId: string;
  /** The row's `rankingEndingKey` when it was looked at. */
  key: string;
  /**
   * A scene without a status counts as not reviewed and stops the whole draft.
   */
  status?: 'complete' | 'incomplete';
  /** The second of the source at which a complete scene is to end. */
  end?: number;
  reason?: string;
}

/**
 * In characters; a longer reason is cut, not refused.
 */
export const LONGEST_REASON = 300;

/**
 * Ties a copied row to its origin, through which the play order, the former rank and the
 * translations are found again.
 */
interface KeptScene {
  row: RankingRow;
  /** The reviewed row that it was made from. */
  from: RankingRow;
  /** Where each of its spoken cues stood in the reviewed row, when some may have been dropped. */
  cuePositions?: number[];
}

/** A new draft of the complete scenes alone. Fails with a sentence when the reviews make none. */
export function createEndingRanking(project: RankingProject, reviews: readonly SceneReview[]): RankingProject {
  const { kept, excluded } = sortScenes(project, reviews);
  // Comes before the check of the minimum, which would otherwise answer for an empty list too.
  if (!kept.length) throw new Error('완결된 장면이 없어요. 원본에서 마무리가 보이는 구간을 먼저 골라주세요.');
  if (kept.length < RANKING_MIN_SCENES) throw new Error(RANKING_MIN_MESSAGE);
  // Rows beyond the count weren't reviewed. They follow the kept scenes as hidden candidates.
  const hidden = project.rows.filter(({ rank }) => rank > project.count).map(copiedRow);
  // The figures of an earlier fit don't hold for these scenes, and a translation goes by position,
  // so neither is inherited as it is.
  const { autoFit: _, displayTranslation, ...inherited } = derivedDraft(project);
  const draft: RankingProject = {
    ...inherited,
    activeRank: 1,
    count: kept.length,
    autoFitEnabled: false,
    transitionFade: false,
    rows: paddedRows([...kept.map(({ row }) => row), ...hidden]),
    sequence: project.sequence.flatMap(id => kept.find(({ from }) => from.id === id)?.row.id ?? []),
    endingReview: {
      version: 1,
      method: 'manual-story-action-review',
      reviewedAt: inherited.createdAt,
      parentProjectId: project.id,
      accepted: kept.map(({ row, from }) => ({ rowId: row.id, key: rankingEndingKey(row), originalRank: from.rank })),
      excluded,
    },
  };
  // The key contains ranks, which close up when a scene is left out. With the old key the written
  // copy would count as out of date.
  if (draft.sceneCopy) draft.sceneCopy.sourceKey = rankingCopyKey(draft);
  if (isTranslated(displayTranslation) && hasDisplayTranslation(project)) {
    draft.displayTranslation = carriedTranslation(displayTranslation, project, draft, kept);
  }
  return draft;
}

function sortScenes(project: RankingProject, reviews: readonly SceneReview[]) {
  const rows = selectedRankingRows(project);
  if (!rows.length) throw new Error('먼저 장면을 연결해주세요.');
  // Equal numbers and distinct ids rule out missing and doubled reviews. A review of some other
  // row passes here, but then a selected row finds none below and fails.
  if (reviews.length !== rows.length || new Set(reviews.map(({ rowId }) => rowId)).size !== rows.length) {
    throw new Error('모든 장면의 마무리를 확인해주세요.');
  }
  const kept: KeptScene[] = [];
  const excluded: EndingReview['excluded'] = [];
  for (const row of rows) {
    // The key must match as well: a row that has changed since it was looked at needs a new
    // review.
    const review = reviews.find(({ rowId, key }) => rowId === row.id && key === rankingEndingKey(row));
    if (review?.status === 'complete') kept.push(keepScene(project, row, review.end ?? row.end));
    else if (review?.status === 'incomplete') {
      const reason = cutText(review.reason || '이야기·동작이 마무리되지 않음', LONGEST_REASON);
      excluded.push({ row: structuredClone(row), reason });
    } else throw new Error(`${row.rank}위 장면의 마무리를 확인해주세요.`);
  }
  return { kept, excluded };
}

function keepScene(project: RankingProject, from: RankingRow, end: number): KeptScene {
  // The end may only move forward within the selected range; the 0.001 allows for rounding.
  if (!(from.sourceId && end > from.start && end <= from.end + 0.001)) {
    throw new Error(`${from.rank}위 마무리 시각은 현재 선택 구간 안에서 정해주세요.`);
  }
  const row = { ...copiedRow(from), end };
  const { speechCache, spokenCues = [], speechEmpty: _, ...unheard } = row;
  const language = rankingSpeechLanguage(project);
  // Asks about `from`, since the speech key contains the range and the copy may already have
  // another end. Without valid speech, a shortened scene in speech mode loses its cues and cache;
  // otherwise the row keeps what it has.
  if (!speechCache || !hasRankingSpeech(from, language)) {
    return { from, row: project.rankingCaptionMode === 'speech' && end !== from.end ? unheard : row };
  }
  // Cues that begin at the new end or later go. One that begins before it must also finish: a cue
  // from 7 to 9 is dropped at 6, but makes an end of 8 fail.
  const cues = spokenCues.filter(({ start }) => start < end);
  if (cues.some(cue => cue.end > end + 0.001)) {
    throw new Error(`${from.rank}위 대사가 끝난 뒤로 마무리 시각을 옮겨주세요.`);
  }
  const key = rankingSpeechKey(row, language);
  // `row` holds this same cache, so the returned row gets the new key and end, and its speech
  // still counts as heard.
  Object.assign(speechCache, { key, segments: structuredClone(cues), processedUntil: end });
  return {
    from,
    row: { ...row, spokenCues: cues, speechEmpty: !cues.length },
    cuePositions: cues.map(cue => spokenCues.indexOf(cue)),
  };
}

/** Translations go by position, so each text fetches its own from where it stood in the reviewed project. */
function carriedTranslation(
  translation: TranslatedTexts,
  project: RankingProject,
  draft: RankingProject,
  kept: readonly KeptScene[],
): TranslatedTexts {
  // Leads from a path in the draft to the one in the reviewed project. If the second kept scene
  // was at index 2 and its first cue at 1, `rows.1.spokenCues.0.text` becomes
  // `rows.2.spokenCues.1.text`. Paths outside the rows stay.
  const formerPath = (path: string) =>
    path.replace(/^rows\.(\d+)(?:\.spokenCues\.(\d+))?/, (_, index: string, cue: string | undefined) => {
      const scene = kept[Number(index)];
      const row = `rows.${scene && project.rows.indexOf(scene.from)}`;
      return cue ? `${row}.spokenCues.${scene?.cuePositions?.[Number(cue)] ?? cue}` : row;
    });
  const before = new Map(displayTextEntries(project).map(entry => [entry.path, entry]));
  const texts: TranslatedTexts['texts'] = {};
  const manualEditedPaths: string[] = [];
  for (const { path, text, start, end } of displayTextEntries(draft)) {
    const former = before.get(formerPath(path));
    const translated = former && translation.texts[former.path];
    // One text without a translation, or with other words or times than before, fails the whole
    // draft rather than showing a wrong line.
    if (!translated || former.text !== text || former.start !== start || former.end !== end) {
      throw new Error('번역 자막의 연결을 확인하지 못했어요. 기존 초안은 유지됩니다.');
    }
    texts[path] = translated;
    if (translation.manualEditedPaths?.includes(former.path)) manualEditedPaths.push(path);
  }
  return { ...translation, texts, manualEditedPaths, sourceKey: displayTranslationKey(draft) };
}
