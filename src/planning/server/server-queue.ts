import type { QueuedReply } from '../../model/planning';
import { pause, throwIfAborted } from '../../shared/abort';
import { CodedError, codeOf } from '../../shared/coded-error';

/** A reply as a server sent it, not yet checked. */
export type ServerReply = Record<string, unknown>;

/** How a queued job stands; `reachable` is false while the server can't be asked. */
export type JobState = QueuedReply & { reachable?: boolean };

interface QueueOptions {
  requestId?: string;
  poll(): Promise<ServerReply>;
  /** Cancels the job; it is called once after every failure, and its own failure doesn't count. */
  cancel?(): unknown;
  signal?: AbortSignal;
  onProgress?(state: JobState): void;
  /** Milliseconds between two questions. */
  pollMs?: number;
  /** Milliseconds until the job is given up. */
  maxMs?: number;
}

const POLL_MS = 1500;
const MAX_MS = 18 * 60_000;
const MAX_FAILURES = 3;
/** After a poll that fails with one of these, asking again can't help. */
const FINAL_CODES = new Set<unknown>(['AUTH_EXPIRED', 'CANCELLED']);
const STOPPED = '요청을 중지했어요.';

/** The result of a job that a server has queued, or answered at once. */
export async function awaitQueuedResult(first: ServerReply, options: QueueOptions): Promise<ServerReply> {
  try {
    return await followJob(first, options);
  } catch (error) {
    Promise.resolve()
      .then(() => options.cancel?.())
      .catch(() => undefined);
    throw error;
  }
}

async function followJob(first: ServerReply, options: QueueOptions): Promise<ServerReply> {
  const { requestId, poll, signal, onProgress, pollMs = POLL_MS, maxMs = MAX_MS } = options;
  refuseOther(requestId, first);
  let state: JobState = stateOf(first);
  if (!state.accepted) return first;

  const began = performance.now();
  for (let failures = 0; ; ) {
    throwIfAborted(signal, STOPPED);
    if (state.result) {
      refuseOther(requestId, state.result);
      return state.result;
    }
    if (state.error) throw new CodedError(state.error, state.code);
    if (performance.now() - began >= maxMs) {
      throw new CodedError('서버 대기 시간이 길어졌어요. 같은 작업으로 다시 시도해주세요.', 'TIMEOUT');
    }
    onProgress?.(state);
    await pause(pollMs, signal, STOPPED);
    let reply: ServerReply;
    try {
      reply = await poll();
    } catch (error) {
      failures++;
      if (signal?.aborted || FINAL_CODES.has(codeOf(error)) || failures === MAX_FAILURES) throw error;
      state = { ...state, reachable: false };
      continue;
    }
    failures = 0;
    refuseOther(requestId, reply);
    state = stateOf(reply);
    if (!state.found) {
      throw new CodedError('서버 요청을 찾지 못했어요. 같은 작업으로 다시 시도해주세요.', 'JOB_NOT_FOUND');
    }
  }
}

function refuseOther(requestId: string | undefined, reply: ServerReply): void {
  if (!requestId || !reply.requestId || reply.requestId === requestId) return;
  throw new CodedError('다른 작업의 응답이 도착했어요. 현재 작업으로 다시 시도해주세요.', 'RESPONSE_MISMATCH');
}

const types: Readonly<Record<keyof QueuedReply, string>> = {
  accepted: 'boolean',
  found: 'boolean',
  requestId: 'string',
  result: 'object',
  error: 'string',
  code: 'string',
  phase: 'string',
  provider: 'string',
  queuePosition: 'number',
  elapsedSeconds: 'number',
  metrics: 'object',
};

/** What a reply tells about the job, as far as it has the right form. */
function stateOf(reply: ServerReply): QueuedReply {
  return Object.fromEntries(
    Object.entries(types).flatMap(([key, type]) => (typeof reply[key] === type ? [[key, reply[key]]] : [])),
  );
}

export function queueWaitMessage({ queuePosition }: Pick<QueuedReply, 'queuePosition'>): string {
  const position = Math.max(1, Math.floor(Number(queuePosition) || 1));
  return `서버 대기 중 · ${position}번째예요. 차례가 되면 자동으로 시작해요.`;
}
