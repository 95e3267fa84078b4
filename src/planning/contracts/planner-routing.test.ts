/*
 * The table checks which pairs of policy and reply `validPlannerIdentity` lets through. The
 * studio's model passes without a policy, while the phone's model and the fallback each need their
 * own.
 */
import { expect, test } from 'vitest';
import type { PlannerPolicy } from '../../model/planning';
import { validPlannerIdentity } from './planner-routing';

const hybrid = 'qwen-first-openai-v1';
const phone = 'ondevice-gguf-v1';
const fallback = (reason: string) => ({
  model: 'gpt-4o-mini-2024-07-18',
  provider: 'openai',
  routing: { policy: hybrid, reason },
});

// Each row holds the expected verdict, the policy asked for and the reply. 'error' fails because
// it isn't among the accepted reasons for a fallback.
test.each<[boolean, PlannerPolicy | undefined, object]>([
  [true, undefined, { model: 'qwen2.5:7b' }],
  [true, hybrid, { model: 'qwen2.5:7b', provider: 'ollama' }],
  [false, hybrid, { model: 'qwen2.5:7b', provider: 'openai' }],
  [true, hybrid, fallback('timeout')],
  [false, hybrid, fallback('error')],
  [false, hybrid, { ...fallback('timeout'), routing: undefined }],
  [false, undefined, fallback('timeout')],
  [true, phone, { model: 'kvb-ondevice-v1', provider: 'ondevice' }],
  [false, hybrid, { model: 'kvb-ondevice-v1', provider: 'ondevice' }],
  [false, phone, { model: 'gemma2:2b' }],
])('%s: asked for %s, answered by %j', (isValid, plannerPolicy, reply) => {
  expect(validPlannerIdentity({ duration: 1, count: 1, length: 1, segments: [], plannerPolicy }, reply)).toBe(isValid);
});
