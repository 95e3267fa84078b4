import type { GenerateRequest, OnDeviceLlmPlugin } from '../../bridge/plugins';
import type { ModelDownloadProgress } from '../../model/planning';
import type { TranslationTarget } from '../../model/translation';
import { abortError, raceAbort, throwIfAborted } from '../../shared/abort';
import { CodedError, codeOf } from '../../shared/coded-error';
import { isRecord, messageOf } from '../../shared/text';
import { type DownloadOptions, defaultBridge, ensureOnDeviceModel } from './model-download';
import { parseRelaxedJsonObject } from './relaxed-json';

/** How far one generation is, as the phone tells. */
interface GenerationProgress {
  requestId: string;
  /** The phase of the generation: "loading" while the model is read into memory. */
  phase?: string;
  elapsedMs?: number;
  tokens?: number;
}

export interface DeviceTaskOptions<Progress = ModelDownloadProgress | GenerationProgress>
  extends Pick<DownloadOptions, 'bridge' | 'signal'> {
  onProgress?(progress: Progress): void;
}

/** The names of the languages in English prompts. */
export const TARGET_NAMES: Readonly<Record<TranslationTarget, string>> = {
  ko: 'Korean (한국어)',
  en: 'English',
  ja: 'Japanese (日本語)',
};

/** The sentence of a prompt that wants a text in one language only. */
export const SCRIPT_RULES: Readonly<Record<TranslationTarget, string>> = {
  ko: '반드시 순수 한국어(한글·숫자·기본 문장부호)로만 작성하고 영문·한자·일본어 가나·이모지를 섞지 마세요.',
  ja: '반드시 자연스러운 일본어로만 작성하고 한글·이모지를 섞지 마세요.',
  en: '반드시 자연스러운 영어(English)로만 작성하고 한글·한자·가나·이모지를 섞지 마세요.',
};

const STOPPED = '폰 AI 분석을 중지했어요.';

/** How many tasks use the model of each phone; there is one phone outside of tests. */
const runningTasks = new WeakMap<OnDeviceLlmPlugin, number>();

/** Runs a task once the model is on the phone. The model leaves the memory when the last task that runs has ended. */
export async function runTask<Result>(
  options: DownloadOptions,
  task: (bridge: OnDeviceLlmPlugin) => Promise<Result>,
): Promise<Result> {
  const bridge = options.bridge ?? (await defaultBridge());
  await ensureOnDeviceModel({ ...options, bridge });
  countTasks(bridge, 1);
  try {
    return await task(bridge);
  } finally {
    if (!countTasks(bridge, -1)) bridge.unload().catch(() => undefined);
  }
}

function countTasks(bridge: OnDeviceLlmPlugin, more: 1 | -1): number {
  const count = (runningTasks.get(bridge) ?? 0) + more;
  runningTasks.set(bridge, count);
  return count;
}

type Generation = GenerateRequest & Pick<DeviceTaskOptions<GenerationProgress>, 'signal' | 'onProgress'>;

/** The model's whole reply. Fails with the code "RESPONSE_MISMATCH" when it belongs to another request. */
export async function runNativeGenerate(
  bridge: OnDeviceLlmPlugin,
  { signal, onProgress, ...request }: Generation,
): Promise<{ requestId: string; content: string }> {
  const { requestId } = request;
  throwIfAborted(signal, STOPPED);
  const listener =
    onProgress &&
    (await bridge.addListener('generateProgress', progress => {
      if (progress.requestId === requestId && !signal?.aborted) onProgress(progress);
    }));
  try {
    throwIfAborted(signal, STOPPED);
    const reply: unknown = await cancellable(bridge.generate(request), signal, () =>
      bridge.cancelGenerate({ requestId }),
    );
    throwIfAborted(signal, STOPPED);
    if (!isRecord(reply) || reply.requestId !== requestId || typeof reply.content !== 'string') {
      throw new CodedError('다른 작업의 응답이 도착했어요.', 'RESPONSE_MISMATCH');
    }
    return { requestId, content: reply.content };
  } finally {
    listener?.remove().catch(() => undefined);
  }
}

async function cancellable<Result>(
  work: Promise<Result>,
  signal: AbortSignal | undefined,
  cancel: () => Promise<void>,
): Promise<Result> {
  try {
    return await raceAbort(signal, work, STOPPED);
  } catch (error) {
    if (signal?.aborted) cancel().catch(() => undefined);
    throw signal?.aborted || codeOf(error) === 'CANCELLED' ? abortError(STOPPED) : error;
  }
}

/** No reply to a prompt passed its check. The message says what was wrong with the last one. */
export class UnusableReply extends Error {}

/** What a check wants changed in a reply. The model reads the message, and the user the sentence. */
export class Correction extends Error {
  readonly sentence: string;
  constructor(message: string, sentence: string) {
    super(message);
    this.sentence = sentence;
  }
}

export interface Prompt extends Pick<DeviceTaskOptions<GenerationProgress>, 'signal' | 'onProgress'> {
  /** The id of the request; each attempt adds "a" and its number. */
  requestId: string;
  maxTokens: number;
  /** The system prompt; `correction` says what was wrong with the reply before. */
  system(correction: string | undefined): string;
  user: string | ((correction: string | undefined) => string);
  /** The correction where the check has no words of its own, as for a reply that can't be read. */
  wanted: string;
  /** The sentence for the user where the last correction isn't Korean; `wanted` when absent. */
  failure?: string;
  onAttempt?(attempt: number): void;
}

/** One paragraph of the parts that there are. */
export function promptOf(...parts: (string | number | undefined)[]): string {
  return parts.filter(Boolean).join(' ');
}

const ATTEMPTS = 2;

/**
 * Asks until `check` takes the reply, twice at most; whatever it throws becomes the correction. Then this fails with an
 * `UnusableReply`. A failure of the phone itself passes at once.
 */
export async function askModel<Result>(
  bridge: OnDeviceLlmPlugin,
  { requestId, maxTokens, system, user, wanted, failure = wanted, signal, onProgress, onAttempt }: Prompt,
  check: (reply: string, attempt: number) => Result,
): Promise<Result> {
  let correction: string | undefined;
  let sentence = failure;
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    onAttempt?.(attempt);
    const { content } = await runNativeGenerate(bridge, {
      requestId: `${requestId}a${attempt}`,
      systemPrompt: system(correction),
      userPrompt: typeof user === 'string' ? user : user(correction),
      maxTokens,
      // Other tasks may need the model: `runTask` knows.
      unloadAfter: false,
      signal,
      onProgress,
    });
    try {
      return check(content, attempt);
    } catch (error) {
      correction = (error instanceof Error && !(error instanceof SyntaxError) && error.message) || wanted;
      sentence = error instanceof Correction ? error.sentence : messageOf(new Error(correction), failure);
    }
  }
  throw new UnusableReply(sentence);
}

/** The record in a reply; an empty one when it holds something else. */
export function recordIn(reply: string): Record<string, unknown> {
  const value = parseRelaxedJsonObject(reply);
  return isRecord(value) ? value : {};
}
