import type { PlannerPolicy, PlanRequest } from '../../model/planning';
import type { TranslationModel } from '../../model/translation';
import { isRecord } from '../../shared/text';

// Who may answer a request for a plan. An answer under another name is refused, never relabelled.

/** The studio server's own model. */
export const STUDIO_MODEL = 'qwen2.5:7b' satisfies TranslationModel;
/** The model name that stands in texts which the phone's model wrote. */
export const ONDEVICE_LLM_MODEL = 'kvb-ondevice-v1' satisfies TranslationModel;

/** The policy under which the studio server may pass a plan on to another model, and says why. */
export const HYBRID_PLANNER_POLICY = 'qwen-first-openai-v1' satisfies PlannerPolicy;
export const ONDEVICE_PLANNER_POLICY = 'ondevice-gguf-v1' satisfies PlannerPolicy;

const FALLBACK_MODEL = 'gpt-4o-mini-2024-07-18';
const fallbackReasons: readonly unknown[] = ['busy', 'timeout', 'unavailable', 'validation'];

/** Whether this model was allowed to answer this request. */
export function validPlannerIdentity(request: PlanRequest | undefined, reply: unknown): boolean {
  const { model, provider, routing } = isRecord(reply) ? reply : {};
  const policy = request?.plannerPolicy;
  if (model === STUDIO_MODEL) return !provider || provider === 'ollama' || provider === 'modal';
  if (model === ONDEVICE_LLM_MODEL) return policy === ONDEVICE_PLANNER_POLICY && provider === 'ondevice';
  return (
    policy === HYBRID_PLANNER_POLICY &&
    model === FALLBACK_MODEL &&
    provider === 'openai' &&
    isRecord(routing) &&
    routing.policy === HYBRID_PLANNER_POLICY &&
    fallbackReasons.includes(routing.reason)
  );
}
