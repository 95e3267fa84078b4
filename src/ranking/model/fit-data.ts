import { isOriginalMutedByBgm } from '../../audio/music/bgm-data';
import { hasDisplayTranslation, isTranslated } from '../../language/display-projection';
import { displayTextEntries, displayTranslationKey } from '../../language/display-texts';
import { totalSeconds } from '../../timeline/kept-time';
import { clamp, LONGEST_SECONDS, tenthBelow } from '../../timeline/times';
import { rankCardSeconds } from './cards-data';
import {
  copiedRow,
  derivedDraft,
  newRanking,
  paddedRows,
  playingRows,
  type RankingProject,
  type RankingRow,
  rankingCandidates,
} from './project-data';
import { rankingSourceCapacity } from './source-capacity';
import { isShortRankingCandidate, RANKING_MIN_MESSAGE, RANKING_MIN_SCENES, rankingEndingErrors } from './summary-data';
import type { RankingSegment } from './timeline-data';

// How many of the chosen videos fit into the budget, and what plays of each. All times are seconds.

interface FitScene {
  rowId: string;
  rank: number;
  start: number;
  end: number;
  length: number;
  /** What the source has from `start` on; infinite when its length is unknown. */
  available: number;
}

export interface FitPlan {
  /** The length that each scene was to have at least; 0 for whole shorts. */
  minimum: number;
  budget: number;
  /** How many candidates there were. */
  selected: number;
  /** How many of them play. */
  count: number;
  /** How many of them are kept without playing. */
  excluded: number;
  /** Some length is unknown, or known only from the catalog. */
  estimated: boolean;
  chosen: FitScene[];
  videoSeconds: number;
  cardSeconds: number;
  total: number;
  wholeSources?: true;
}

interface FitOptions {
  minimum?: number;
  budget?: number;
  /** Answers the catalog's length of a row's video; 0 or nothing when it is unknown. */
  catalogDuration?(row: RankingRow): number | undefined;
}

/** The part of the budget that a fit leaves free. */
const MARGIN = 0.5;
const ALLOWANCE = 0.001;
/** Spare time below which nothing is shared out. */
const CRUMB = 0.05;

/** Fails with a sentence when nothing can be fitted. A reviewed draft's plan only reports its ranges. */
export function rankingFitPlan(
  project: RankingProject,
  {
    minimum = project.fitMinSeconds || 15,
    budget = project.budget || LONGEST_SECONDS,
    catalogDuration,
  }: FitOptions = {},
): FitPlan {
  if (!(minimum >= 5 && minimum <= 30 && budget >= 1 && budget <= LONGEST_SECONDS)) {
    throw new Error('자동 조정 시간 기준을 확인해주세요.');
  }
  const [endingError] = rankingEndingErrors(project);
  if (endingError) throw new Error(endingError);
  const card = rankCardSeconds(project);
  if (project.endingReview) {
    const chosen = playingRows(project).map(row => sceneOf(row, row.start, row.end));
    return { minimum, budget, estimated: false, ...figures(chosen, chosen.length, card, 2) };
  }
  if (project.shortSourcesOnly) return wholeShortRankingPlan(project, { budget, cardSeconds: card, catalogDuration });
  const pool = rankingCandidates(project);
  if (!pool.length) throw new Error('먼저 후보 영상을 선택해주세요.');

  const chosen: FitScene[] = [];
  let spare = budget - MARGIN;
  let estimated = false;
  for (const row of pool) {
    const source = rankingSourceCapacity(row, catalogDuration?.(row));
    const start = Math.max(0, row.start || 0);
    const available = source.known ? source.duration - start : Infinity;
    if (available <= 0) throw new Error(`${row.rank}위 시작 구간을 확인해주세요.`);
    // The first scene is shortened to fit, a later one left out.
    const length = Math.min(minimum, available, chosen.length ? Infinity : spare - card);
    if (length < 0.1 || length + card > spare + ALLOWANCE) break;
    chosen.push({ ...sceneOf(row, start, start + length), length, available });
    spare -= length + card;
    estimated ||= source.estimated || !source.known;
  }
  if (!chosen.length) throw new Error('랭킹 표시 시간을 줄이거나 영상 구간을 확인해주세요.');
  shareOut(spare, chosen);
  for (const scene of chosen) {
    scene.length = tenthBelow(scene.length);
    scene.end = tenthBelow(scene.start + scene.length);
  }
  return { minimum, budget, estimated, ...figures(chosen, pool.length, card, 1) };
}

/** Lengthens the scenes by equal shares; what one can't take goes to the others in the next round. */
function shareOut(spare: number, scenes: FitScene[]): void {
  const growing = scenes.filter(({ available, length }) => available - length > CRUMB);
  if (spare <= CRUMB || !growing.length) return;
  let left = spare;
  for (const scene of growing) {
    const share = Math.min(spare / growing.length, scene.available - scene.length);
    scene.length += share;
    left -= share;
  }
  shareOut(left, growing);
}

/** As many whole shorts as fit, by rank: nothing is cut or stretched. */
function wholeShortRankingPlan(
  project: RankingProject,
  {
    budget = project.budget || LONGEST_SECONDS,
    cardSeconds = 0,
    catalogDuration,
  }: Omit<FitOptions, 'minimum'> & { cardSeconds?: number } = {},
): FitPlan {
  const pool = rankingCandidates(project);
  if (pool.length < RANKING_MIN_SCENES) throw new Error(RANKING_MIN_MESSAGE);
  const chosen: FitScene[] = [];
  let spare = budget - MARGIN;
  let estimated = false;
  for (const row of pool) {
    const source = rankingSourceCapacity(row, catalogDuration?.(row));
    if (!source.known || !isShortRankingCandidate(row.sourceId ? row : source)) {
      throw new Error(
        `${row.rank}위는 30초 이하로 길이가 확인된 원본을 골라주세요. 긴 영상의 앞부분으로 대신하지 않아요.`,
      );
    }
    if (source.duration + cardSeconds > spare + ALLOWANCE) break;
    chosen.push(sceneOf(row, 0, source.duration));
    spare -= source.duration + cardSeconds;
    estimated ||= source.estimated;
  }
  if (chosen.length < RANKING_MIN_SCENES) {
    throw new Error(
      '짧은 원본 2개와 순위 화면이 시간 안에 들어가지 않아요. 더 짧은 영상 2개를 골라주세요. 끝부분은 자르지 않아요.',
    );
  }
  return { minimum: 0, budget, estimated, ...figures(chosen, pool.length, cardSeconds, 3), wholeSources: true };
}

function sceneOf({ id, rank }: RankingRow, start: number, end: number): FitScene {
  return { rowId: id, rank, start, end, length: end - start, available: end - start };
}

function figures(chosen: FitScene[], selected: number, card: number, decimals: number) {
  const count = chosen.length;
  const videoSeconds = totalSeconds(chosen);
  const cardSeconds = count * card;
  const total = Number((videoSeconds + cardSeconds).toFixed(decimals));
  return { selected, count, excluded: selected - count, chosen, videoSeconds, cardSeconds, total };
}

/** What a fitted draft takes over from its project. */
const INHERITED = [
  ...(['shortSourcesOnly', 'title', 'subtitle', 'order', 'theme', 'sceneLayout', 'fit', 'sound'] as const),
  ...(['bgm', 'rankCards'] as const),
  ...(['autoTopic', 'autoSearchTopic', 'autoSearchLanguage', 'autoTopicTranslation'] as const),
  ...(['displayTranslation', 'outputLanguage', 'aiSceneCopy', 'sceneCopy', 'rankingCaptionMode'] as const),
  ...(['speechLanguage', 'textMask', 'cropTop', 'cropBottom'] as const),
];

/** The fitted draft, and as `base` the same draft with all its candidates as they were: the step that undo leads to. */
export function createFitRanking(
  project: RankingProject,
  plan: FitPlan,
): { draft: RankingProject; base: RankingProject } {
  if (project.endingReview) {
    throw new Error('완결 확인한 구간은 늘리지 않아요. 장면 마무리 확인에서 새 초안을 만드세요.');
  }
  const pool = rankingCandidates(project);
  const inherited = INHERITED.filter(key => project[key] !== undefined).map(key => [key, project[key]]);
  const rows = paddedRows(pool.map(copiedRow));
  const base: RankingProject = {
    ...derivedDraft({ ...newRanking(), ...Object.fromEntries(inherited) }, project.id),
    rows,
    sequence: project.sequence.flatMap(id => rows[pool.findIndex(row => row.id === id)]?.id ?? []),
    count: pool.length,
    budget: plan.budget,
    activeRank: 1,
    autoFitEnabled: false,
  };
  const { count, minimum, total, excluded } = plan;
  const draft: RankingProject = {
    ...structuredClone(base),
    count,
    fitMinSeconds: minimum,
    autoFitEnabled: true,
    transitionFade: !plan.wholeSources,
    autoFit: { applied: true, candidateCount: pool.length, minimum, total, excluded },
  };
  for (const { rowId, start, end } of plan.chosen) {
    const row = draft.rows[pool.findIndex(({ id }) => id === rowId)];
    if (row) Object.assign(row, { start, end });
  }
  renewTranslation(draft, project);
  return { draft, base };
}

/** Translations go by position: the copied one holds only while every text of the draft stands where it stood. */
function renewTranslation(draft: RankingProject, project: RankingProject): void {
  const translation = draft.displayTranslation;
  if (!isTranslated(translation) || !hasDisplayTranslation(project)) return;
  const before = new Map(displayTextEntries(project).map(({ path, text }) => [path, text]));
  if (displayTextEntries(draft).every(({ path, text }) => before.get(path) === text && translation.texts[path])) {
    translation.sourceKey = displayTranslationKey(draft);
  }
}

/** Whether the sources are heard at all. */
export function playsSourceSound(project: RankingProject): boolean {
  return project.sound && !isOriginalMutedByBgm(project);
}

/** The gain of the source's sound, `local` seconds into a row's whole scene of `duration` seconds. */
export function rankingAudioGain(
  project: RankingProject,
  kind: RankingSegment['kind'],
  local: number,
  duration: number,
): number {
  if (kind === 'card' || !playsSourceSound(project)) return 0;
  if (!project.transitionFade) return 1;
  const fadeIn = local / Math.min(0.15, duration / 4);
  const fadeOut = (duration - local) / Math.min(0.3, duration / 4);
  return clamp(Math.min(fadeIn, fadeOut) || 0, 0, 1);
}
