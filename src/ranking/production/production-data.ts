import { cleanFileName } from '../../bridge/file-names';
import { youtubeVideoId } from '../../bridge/video-links';
import { displayTextProject } from '../../language/display-projection';
import { tenthBelow } from '../../timeline/times';
import { rankCardSeconds } from '../model/cards-data';
import { type RankingProject, type RankingRow, selectedRankingRows } from '../model/project-data';
import {
  RANKING_EMPTY_MESSAGE,
  RANKING_MIN_MESSAGE,
  RANKING_MIN_SCENES,
  type RankingSummary,
  rankingSummary,
} from '../model/summary-data';
import { rankingDuration } from '../model/timeline-data';
import type { SiteTarget } from '../sources/site-originals';

export interface ProductionState {
  summary: RankingSummary;
  /** The number of shown rows that have an original or a link. */
  selected: number;
  /** The number of those that still lack their original. */
  pending: number;
  /** The first row that lacks its original. */
  next?: RankingRow;
  nextVideoId?: string;
  canRender: boolean;
  message: string;
}

export function rankingProductionState(project: RankingProject): ProductionState {
  const summary = rankingSummary(project);
  const selected = selectedRankingRows(project);
  const pending = selected.filter(({ sourceId }) => !sourceId);
  const [next] = pending;
  const readiness = selected.length
    ? (summary.errors[0] ?? '선택한 영상으로 제작할 준비가 됐어요.')
    : '영상을 검색해서 순위에 추가해주세요.';
  return {
    summary,
    selected: selected.length,
    pending: pending.length,
    next,
    nextVideoId: youtubeVideoId(next?.youtubeUrl),
    canRender: summary.valid && !next,
    message: next ? `선택한 ${pending.length}개 영상의 원본을 연결해주세요. ${next.rank}위부터 연결합니다.` : readiness,
  };
}

export interface SourcePreparation {
  /** The rows whose originals are to be fetched. Only those of a fitted draft have an `endLimit` of their own. */
  pending: (SiteTarget & { rank: number })[];
  /** Seconds that each of the others may take. */
  endLimit: number;
}

/** Seconds that an original gets at most when nothing has been fitted. */
const LONGEST_SHARE = 10;

/** What the summary says of every ranking whose originals are still to come. */
const EXPECTED_ERRORS = [RANKING_EMPTY_MESSAGE, RANKING_MIN_MESSAGE];

/** Plans the fetching of the missing originals. Fails with the first thing that would stop production after it. */
export function rankingSourcePreparation(project: RankingProject): SourcePreparation {
  const selected = selectedRankingRows(project);
  if (!selected.length) throw new Error('제작할 영상을 먼저 순위에 추가해주세요.');
  if (selected.length < RANKING_MIN_SCENES) throw new Error(RANKING_MIN_MESSAGE);
  const summary = rankingSummary(project);
  const problem = summary.errors.find(error => !EXPECTED_ERRORS.includes(error));
  if (problem) throw new Error(problem);

  const isFitted = project.autoFit?.applied;
  const pending = selected
    .filter(({ sourceId }) => !sourceId)
    .map(row => {
      const { id: rowId, rank, sourceName, label } = row;
      const videoId = youtubeVideoId(row.youtubeUrl);
      if (!videoId) throw new Error(`${rank}위 영상 링크를 확인해주세요.`);
      // A row that was linked anew after the fit has no range, and takes its share as in any other draft.
      const endLimit = (isFitted && rankingDuration(row)) || undefined;
      return { rowId, rank, videoId, title: sourceName || label, start: isFitted ? row.start : 0, endLimit };
    });
  if (!pending.length) return { pending, endLimit: 0 };

  const available = project.budget - rankCardSeconds(project) * selected.length - summary.videoTotal;
  const endLimit = tenthBelow(Math.min(LONGEST_SHARE, available / pending.length));
  if (endLimit < 0.1) throw new Error('전체 길이 예산에 여유가 없어요. 연결된 장면의 구간을 줄여주세요.');
  return { pending, endLimit };
}

/** Names the file after the ranking's second line as the video shows it, else after its first. */
export function rankingFileName(snapshot: RankingProject, fileType: string): string {
  const { subtitle, title } = displayTextProject(snapshot);
  const stem = cleanFileName(subtitle.trim() || title.trim()).replace(/\.(mp4|webm)$/i, '');
  return `${stem}.${fileType.includes('mp4') ? 'mp4' : 'webm'}`;
}
