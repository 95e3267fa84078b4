import { messageOf } from '../../shared/text';
import { createFitRanking, type FitPlan, rankingFitPlan } from '../model/fit-data';
import { RANKING_MIN_MESSAGE, RANKING_MIN_SCENES } from '../model/summary-data';
import { loadDerived } from './edits';
import { whileLocked } from './lock';
import { catalogSeconds, isOnProject, rowWithId, type Studio } from './state';

/** Seconds by which a range may differ from the plan and still count as fitted. */
const SAME_SECONDS = 0.01;

/** The fit of the current project. Fails with a sentence when there is none. */
function fitPlan(studio: Studio): FitPlan {
  return rankingFitPlan(studio.project, { catalogDuration: row => catalogSeconds(studio, row) });
}

/** The fit, or the sentence that says why there is none. */
export function tryFitPlan(studio: Studio): FitPlan | string {
  try {
    return fitPlan(studio);
  } catch (error) {
    return messageOf(error, '다시 시도해주세요.');
  }
}

/** Tells whether production has to fit the ranking first. */
export function needsFit(studio: Studio): boolean {
  const { endingReview, autoFitEnabled, autoFit, count } = studio.project;
  if (endingReview || autoFitEnabled === false) return false;
  if (!autoFit?.applied) return true;
  const plan = tryFitPlan(studio);
  if (typeof plan === 'string' || plan.count !== count) return true;
  return plan.chosen.some(({ rowId, start, end }) => {
    const row = rowWithId(studio, rowId);
    return !row || Math.abs(row.start - start) > SAME_SECONDS || Math.abs(row.end - end) > SAME_SECONDS;
  });
}

type FittedRanking = ReturnType<typeof createFitRanking> & { plan: FitPlan };

/** The current project fitted, as a draft of its own. Fails with a sentence when too little fits. */
export function fittedRanking(studio: Studio): FittedRanking {
  const plan = fitPlan(studio);
  if (plan.count < RANKING_MIN_SCENES) throw new Error(RANKING_MIN_MESSAGE);
  return { ...createFitRanking(studio.project, plan), plan };
}

/** Opens a fitted draft. The project that it was made from stays stored. */
export function openFitted(studio: Studio, { draft, base, plan: { count, total } }: FittedRanking): Promise<void> {
  return whileLocked(studio, async () => {
    await loadDerived(studio, draft, base);
    if (!isOnProject(studio, draft.id)) return;
    studio.context.toast(`${count}개 영상 · ${total.toFixed(1)}초로 조정했어요. 이전 초안과 나머지 후보는 보관돼요.`);
  });
}
