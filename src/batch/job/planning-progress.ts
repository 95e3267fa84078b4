/*
 * Turns a planner's report into a count of finished steps, a message and a label. Waiting phases
 * are answered first, then the fallback, and the rest is looked up in `steps`, so a queued report
 * reads as queued whichever provider it names.
 */
import type { PlanningProgress } from '../../model/planning';
import { queueWaitMessage } from '../../planning/server/server-queue';
import { twoDigits } from '../../shared/durations';

export interface PlanningProgressView {
  /** The steps that are done, 0 to 3. */
  completed: number;
  total: 3;
  message: string;
  label: string;
}

type Step = [completed: number, message: string];

const WAITING: Step = [0, '스크립트를 보내는 중…'];
const steps = new Map<string, Step>([
  ['preparing', [0, '스크립트를 확인하는 중…']],
  ['selecting', [1, '쇼츠 구성을 만드는 중…']],
  ['checking', [2, '편집 결과를 확인하는 중…']],
  ['done', [3, '편집안이 준비됐어요.']],
]);

const view = ([completed, message]: Step, label: string): PlanningProgressView => ({
  completed,
  total: 3,
  message,
  label,
});

/** What a planner's report looks like in three steps, from the server and from the phone alike. */
export function planningProgressView(progress: PlanningProgress = {}): PlanningProgressView {
  const { phase = '', provider, queuePosition, elapsedSeconds, reachable } = progress;
  if (phase === 'queued') {
    // A missing, zero, negative or unreadable position counts as 1.
    const position = Math.max(1, Number(queuePosition) || 1);
    return view([0, queueWaitMessage(progress)], `대기 ${position}번째 · 취소할 수 있어요`);
  }
  if (phase === 'resource-wait') {
    return view([0, '서버가 준비되기를 기다리는 중…'], '준비되면 자동으로 시작해요 · 취소할 수 있어요');
  }
  if (provider === 'openai' || phase === 'fallback') {
    const step: Step =
      phase === 'checking' ? [2, '보조 AI의 편집 결과를 확인하는 중…'] : [1, '보조 AI로 쇼츠 구성을 만드는 중…'];
    return view(step, '기본 AI의 혼잡·실패로 전환했어요 · 취소할 수 있어요');
  }
  // An unknown or missing phase reads as not started.
  const step = steps.get(phase) ?? WAITING;
  // A report that leaves `reachable` out raises no doubt.
  const doubt = reachable === false ? ' · 진행 상태 확인 중' : '';
  // Counts the step under way, one past those done: `selecting` gives 2/3, and `done` stays at
  // 3/3.
  return view(step, `${Math.min(3, step[0] + 1)}/3단계 · ${elapsedText(Number(elapsedSeconds) || 0)}${doubt}`);
}

/** How long some work has taken. */
export function elapsedText(elapsedSeconds: number): string {
  // Negative times become 0. Minutes run on past the hour: 3725 seconds are 62 minutes and 5
  // seconds.
  const seconds = Math.max(0, Math.floor(elapsedSeconds));
  return `${Math.floor(seconds / 60)}분 ${twoDigits(seconds % 60)}초 경과`;
}
