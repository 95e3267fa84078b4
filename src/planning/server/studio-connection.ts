import { nativeHttpRequest } from '../../bridge/native-platform';
import { isNative } from '../../bridge/plugins';
import type { PlannerPolicy } from '../../model/planning';
import { abortError, followAbort, raceAbort, throwIfAborted } from '../../shared/abort';
import { CodedError, codeOf } from '../../shared/coded-error';
import { NEARBY_SERVERS, SERVER_PORT, serverAddress, storedServerAddress } from '../../shared/server-address';
import { parseJson } from '../../shared/settings';
import { isRecord } from '../../shared/text';
import { HYBRID_PLANNER_POLICY } from '../contracts/planner-routing';
import type { ServerReply } from './server-queue';

// The studio server: a computer of the creator's own that runs the larger models.

const LOOPBACK = `http://127.0.0.1:${SERVER_PORT}`;

/** What this page has learnt of the server. */
const studio: { address: string; asked?: string; policy?: PlannerPolicy } = { address: NEARBY_SERVERS[0] ?? LOOPBACK };

const STOPPED = '분석을 중지했어요.';

/**
 * The address of the studio server. Fails with a sentence when the creator has entered something else than an address.
 */
export function studioServerAddress(): string {
  const own = location.port === SERVER_PORT ? location.origin : studio.address;
  return serverAddress(storedServerAddress() || own);
}

interface StudioRequest {
  /** What is posted; a request without a body is a GET. */
  body?: unknown;
  /** Milliseconds to wait for the answer. */
  timeout?: number;
  /** The server's address. */
  base?: string;
  signal?: AbortSignal;
  /** The server may queue the work and answer at once. */
  queued?: boolean;
}

const again = '같은 작업을 다시 시도해주세요.';
const checkServer = `서버 연결을 확인한 뒤 ${again}`;
const failures = {
  late: () => new CodedError(`AI 서버 응답 시간이 초과됐어요. ${checkServer}`, 'TIMEOUT'),
  unreachable: () => new CodedError(`AI 서버에 연결하지 못했어요. ${checkServer}`, 'NETWORK_ERROR'),
  unreadable: () => new CodedError(`AI 서버 응답을 읽지 못했어요. ${checkServer}`, 'INVALID_RESPONSE'),
  malformed: () => new CodedError(`AI 서버 응답 형식을 확인하지 못했어요. ${again}`, 'INVALID_RESPONSE'),
};

/** One question to the server. Fails with a sentence and a code, which can be the server's own. */
export async function studioRequest(path: string, options: StudioRequest = {}): Promise<ServerReply> {
  const { timeout = 10_000, base = studioServerAddress(), signal } = options;
  throwIfAborted(signal, STOPPED);
  const end = followAbort(signal);
  let isLate = false;
  const timer = setTimeout(() => {
    isLate = true;
    end.abort();
  }, timeout);
  try {
    const request = send(`${base}/api/studio/${path}`, { ...options, timeout, signal: end.signal });
    return acceptReply(await raceAbort(end.signal, request, STOPPED));
  } catch (error) {
    if (signal?.aborted) throw abortError(STOPPED);
    if (isLate) throw failures.late();
    throw error instanceof CodedError ? error : failures.unreachable();
  } finally {
    clearTimeout(timer);
    end.abort();
  }
}

type Sent = Pick<StudioRequest, 'body' | 'queued'> & { timeout: number; signal: AbortSignal };

async function send(url: string, { body, queued, timeout, signal }: Sent): Promise<{ status: number; data: unknown }> {
  const method = body === undefined ? 'GET' : 'POST';
  const headers = { 'Content-Type': 'application/json', ...(queued && { Prefer: 'respond-async' }) };
  if (isNative()) {
    const connectTimeout = Math.min(timeout, 10_000);
    const waits = { connectTimeout, readTimeout: timeout };
    return nativeHttpRequest({
      url,
      method,
      headers,
      data: body,
      ...waits,
      responseType: 'json',
      disableRedirects: true,
    });
  }
  const response = await fetch(url, { method, headers, body: JSON.stringify(body), redirect: 'error', signal });
  const data = parseJson(await response.text());
  if (data === undefined) throw failures.unreadable();
  return { status: response.status, data };
}

function acceptReply({ status, data }: { status: number; data: unknown }): ServerReply {
  if (!Number.isInteger(status) || !isRecord(data)) throw failures.malformed();
  if (status >= 200 && status < 300) return data;
  const { error, code } = data;
  const message = typeof error === 'string' && error ? error : `AI 서버 요청이 실패했어요. ${again}`;
  throw new CodedError(message, code ? String(code) : 'HTTP_ERROR');
}

export interface StudioStatus {
  available?: boolean;
  model?: string;
  routingPolicy?: string;
}

/**
 * Asks for the server's status, right before a plan: that settles how the plan may be answered. Where no address was
 * entered, the other addresses of the build are tried too, and the first that answers is the server from then on.
 */
export async function serverAiStatus({ signal }: Pick<StudioRequest, 'signal'> = {}): Promise<StudioStatus> {
  const first = studioServerAddress();
  let base = first;
  const status = await studioRequest('status', { base, signal }).catch(async (error: unknown) => {
    const isSilent = ['NETWORK_ERROR', 'TIMEOUT'].includes(String(codeOf(error)));
    if (!isSilent || storedServerAddress() || location.port === SERVER_PORT) throw error;
    for (base of [LOOPBACK, ...NEARBY_SERVERS]) {
      if (base === first) continue;
      const answer = await studioRequest('status', { base, timeout: 4000, signal }).catch(() => undefined);
      throwIfAborted(signal, STOPPED);
      if (!answer) continue;
      studio.address = base;
      return answer;
    }
    throw error;
  });
  if (studioServerAddress() === base) {
    studio.asked = base;
    studio.policy = status.routingPolicy === HYBRID_PLANNER_POLICY ? HYBRID_PLANNER_POLICY : undefined;
  }
  return status;
}

/** Who may answer a plan, as the server said that would make it now. */
export function agreedPlannerPolicy(): PlannerPolicy | undefined {
  return studio.asked === studioServerAddress() ? studio.policy : undefined;
}
