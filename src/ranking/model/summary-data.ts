import { HAIR, LONGEST_SECONDS } from '../../timeline/times';
import { rankCardSeconds } from './cards-data';
import { playingRows, type RankingProject, type RankingRow } from './project-data';
import { rankingDuration, rankingSequence } from './timeline-data';

export const RANKING_MIN_SCENES = 2;
/** The longest source that counts as a short. */
export const RANKING_SHORT_MAX_SECONDS = 30;
export const RANKING_MIN_MESSAGE = '랭킹은 영상이 최소 2개 필요해요. 30초 이하의 짧은 영상을 더 골라주세요.';
export const RANKING_EMPTY_MESSAGE = '한 순위 이상에 원본 영상을 연결해주세요.';

/** Whether a row, or a video of the catalog, is known to be short enough to play whole. */
export function isShortRankingCandidate(item: { duration?: unknown }): boolean {
  const seconds = Number(item.duration);
  return seconds > 0 && seconds <= RANKING_SHORT_MAX_SECONDS;
}

/** A key that changes with the row's source, range and cuts. */
export function rankingEndingKey({ sourceId, start, end, sceneEdit }: RankingRow): string {
  return JSON.stringify([sourceId, start, end, ...(sceneEdit?.cuts?.length ? [sceneEdit.cuts] : [])]);
}

/** One sentence for each scene of a reviewed draft that is no longer as it was reviewed. */
export function rankingEndingErrors(project: RankingProject): string[] {
  const accepted = project.endingReview?.accepted;
  if (!accepted) return [];
  return playingRows(project)
    .filter(row => !accepted.some(({ rowId, key }) => rowId === row.id && key === rankingEndingKey(row)))
    .map(({ rank }) => `${rank}위 구간이 바뀌었어요. 장면 마무리를 다시 확인해주세요.`);
}

export interface RankingSummary {
  /** The rows with a source, in play order. */
  rows: RankingRow[];
  /** Seconds of the video: those of its scenes and of its cards. */
  total: number;
  videoTotal: number;
  cardTotal: number;
  /** How many active ranks have a source. */
  ready: number;
  /** How many active ranks have none. */
  empty: number;
  /** What stands in the way of the video; screens show the first. */
  errors: string[];
  valid: boolean;
}

interface SummaryOptions {
  allowSinglePreview?: boolean;
  /** Only this row is to play. */
  rowId?: string;
}

export function rankingSummary(
  project: RankingProject,
  { allowSinglePreview = false, rowId }: SummaryOptions = {},
): RankingSummary {
  if (rowId) return rankingSummary(sceneAlone(project, rowId), { allowSinglePreview: true });
  const { title, subtitle, budget, count, shortSourcesOnly } = project;
  const rows = rankingSequence(project);
  const videoTotal = rows.reduce((sum, row) => sum + rankingDuration(row), 0);
  const cardTotal = rows.length * rankCardSeconds(project);
  const total = videoTotal + cardTotal;
  const tooLong = shortSourcesOnly ? rows.filter(row => !isShortRankingCandidate(row)) : [];
  const errors = [
    ...rankingEndingErrors(project),
    !rows.length && RANKING_EMPTY_MESSAGE,
    rows.length > 0 && rows.length < RANKING_MIN_SCENES && !allowSinglePreview && RANKING_MIN_MESSAGE,
    ...tooLong.map(({ rank }) => `${rank}위는 30초 이하 원본으로 바꿔주세요.`),
    !title.trim() && !subtitle.trim() && '제목을 한 줄 이상 입력해주세요.',
    ...rows.flatMap(row => [
      !hasValidRange(row) && `${row.rank}위 구간을 확인해주세요. 한 장면은 최대 ${LONGEST_SECONDS}초예요.`,
      !row.label.trim() && `${row.rank}위 이름을 입력해주세요.`,
    ]),
    total > budget + 0.01 && `전체 ${total.toFixed(1)}초예요. ${budget}초 안으로 구간을 줄여주세요.`,
  ].filter(error => error !== false);
  const ready = rows.length;
  return { rows, total, videoTotal, cardTotal, ready, empty: count - ready, errors, valid: !errors.length };
}

function sceneAlone(project: RankingProject, rowId: string): RankingProject {
  const rows = project.rows.map(row => (row.id === rowId ? row : { ...row, sourceId: '' }));
  return { ...project, rows, rankCards: { enabled: false } };
}

function hasValidRange(row: RankingRow): boolean {
  const kept = rankingDuration(row);
  const isInside = Number.isFinite(row.end) && row.start >= 0 && row.end <= row.duration + 0.05;
  return isInside && kept > 0 && kept <= LONGEST_SECONDS + HAIR;
}
