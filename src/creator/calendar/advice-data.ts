import type { CreatorMetric } from '../../model/creator';

export interface ExperimentAdvice {
  text: string;
  /** The ids of the records that the advice rests on. */
  ids: string[];
  /** The caveat is there only when a comparison was made. */
  caveat?: string;
}

/** The fewest videos that are worth comparing. */
const MIN_POSTS = 3;

const idsOf = (metrics: CreatorMetric[]) => metrics.map(({ id }) => id);

/** Proposes the next experiment from the largest group of records of like length and age. */
export function experimentAdvice(metrics: readonly CreatorMetric[]): ExperimentAdvice {
  const [group] = alikeGroups(metrics)
    .filter(alike => new Set(alike.map(({ postId }) => postId)).size >= MIN_POSTS)
    .sort((a, b) => b.length - a.length);
  if (!group) {
    return {
      text: '비슷한 길이·게시 경과 시간의 서로 다른 영상 3편 이상을 기록하면 비교할 실험을 제안합니다.',
      ids: [],
    };
  }
  const complete = group.filter(({ stayed, viewed }) => stayed !== null && viewed !== null);
  // A map keeps a post's last record, in the place of its first.
  const compared = [...new Map(complete.map(metric => [metric.postId, metric])).values()];
  if (compared.length < MIN_POSTS) {
    return {
      text: '서로 다른 영상 3편의 기록에 초기 시청 선택과 평균 시청 비율을 함께 적어주세요.',
      ids: idsOf(group),
    };
  }
  const differs = new Set(compared.map(({ stayed }) => stayed)).size > 1;
  return {
    text: differs
      ? '초기 시청 선택이 다른 영상들을 골랐습니다. 다음 편은 주제·길이를 비슷하게 두고 첫 화면 또는 첫 문장 하나를 바꿔보세요.'
      : '초기 시청 선택이 비슷합니다. 시청 비율과 댓글을 함께 보고 반복 설명 또는 결론 위치 하나를 바꿔보세요.',
    ids: idsOf(compared),
    caveat:
      '대략적인 길이·경과 시간 묶음입니다. 주제·유입 차이를 직접 확인하세요. 원인이나 성과 향상을 보장하지 않습니다.',
  };
}

/** Groups the records by their age to the nearest day and their length to the nearest 15 seconds. */
function alikeGroups(metrics: readonly CreatorMetric[]): CreatorMetric[][] {
  const groups = new Map<string, CreatorMetric[]>();
  for (const metric of metrics) {
    if (metric.lengthSeconds === null) continue;
    const key = `${Math.round(metric.elapsedHours / 24)} ${Math.round(metric.lengthSeconds / 15)}`;
    groups.set(key, [...(groups.get(key) ?? []), metric]);
  }
  return [...groups.values()];
}
