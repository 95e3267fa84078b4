/*
 * Runs upload-copy jobs as a submission followed by polls, with a map from request id to job as
 * the shared state. Submitting registers the job first, so that a cancel can reach it while the
 * request is still under way. Each request goes through the account's `authenticated`, which may
 * renew the token and try again, and the job remembers the session last used. A job leaves the map
 * when its final answer arrives, when its submission fails or when it is cancelled.
 */
import type { UploadCopyBridge } from '../../model/account';
import { validateUploadCopyInput } from '../../planning/contracts/upload-copy-check';
import { ORACLE_UPLOAD_PATH } from '../../shared/account-settings';
import { BridgeError } from './account-connection';
import type { Reply, Requests, Sending } from './requests';
import type { SessionStore, WebAccountSession } from './session-store';

interface UploadCopyJob {
  /**
   * Ends this one job, whereas `generation` ends with the sign-in under which the job was begun.
   */
  readonly stop: AbortController;
  readonly generation: AbortSignal;
  /** The sign-in that its last request used; none until one is sent. */
  session?: WebAccountSession;
}

const SUBMIT_MS = 320_000;
const QUESTION_MS = 10_000;

interface UploadJobs extends UploadCopyBridge {
  /** Ends every job, also on the server. */
  cancelAll(): void;
}

/** The jobs in which the server writes an upload title and description for the signed-in account. */
export function createUploadJobs(requests: Requests, store: SessionStore, generation: () => AbortSignal): UploadJobs {
  const jobs = new Map<string, UploadCopyJob>();

  async function oracleRequest(job: UploadCopyJob, name: string, sending: Sending): Promise<Reply> {
    // This comes before the store is read: once the generation has ended, the caller gets its
    // reason and not the request to sign in, even if the store is already empty.
    job.generation.throwIfAborted();
    const stored = store.read();
    if (!stored) {
      const message = 'Google 로그인이 필요해요. 메뉴에서 로그인한 뒤 다시 작성해주세요.';
      throw new BridgeError('AUTH_EXPIRED', { message });
    }
    return requests.authenticated(stored, job.generation, async session => {
      const { signal } = job.stop;
      signal.throwIfAborted();
      // Noted before sending, so that a cancel during the request carries the same token. After a
      // renewal the second attempt overwrites it with the newer session.
      job.session = session;
      const headers = { 'Content-Type': 'application/json', ...sending.headers };
      const { ok, status, reply } = await requests.send(ORACLE_UPLOAD_PATH + name, {
        ...sending,
        headers,
        session,
        signal,
      });
      if (ok && reply) return reply;
      if (ok) throw new BridgeError('RESPONSE');
      const message =
        (typeof reply?.error === 'string' && reply.error) || '문구 생성에 실패했어요. 기존 문구는 유지됩니다.';
      // The status must go along, because `authenticated` recognises a refusal by its 401 and only
      // then renews the token and repeats the attempt.
      throw new BridgeError(status === 401 ? 'AUTH_EXPIRED' : 'NETWORK', { status, message });
    });
  }

  async function withdraw(requestId: string, job: UploadCopyJob): Promise<void> {
    const { session } = job;
    // Clearing the session before the abort keeps the cancel request from being sent twice: the
    // abort makes a pending submission fail, and its handler withdraws the same job again, finding
    // no session.
    job.session = undefined;
    job.stop.abort();
    if (!session) return;
    const sending = { body: { requestId }, session, timeout: QUESTION_MS };
    // Sent without the job's signal, which has just been aborted, and without a token renewal. A
    // failure is swallowed, since callers do not wait for an answer here or have nothing left to
    // undo.
    await requests.send(`${ORACLE_UPLOAD_PATH}cancel`, sending).catch(() => undefined);
  }

  async function cancelUploadCopy({ requestId }: { requestId: string }): Promise<void> {
    const job = jobs.get(requestId);
    jobs.delete(requestId);
    if (job) await withdraw(requestId, job);
  }

  return {
    async uploadCopy({ input }) {
      const body = validateUploadCopyInput(input);
      const requestId = String(body.requestId);
      const job: UploadCopyJob = { stop: new AbortController(), generation: generation() };
      jobs.set(requestId, job);
      try {
        const reply = await oracleRequest(job, 'upload-copy', {
          body,
          headers: { Prefer: 'respond-async' },
          timeout: SUBMIT_MS,
        });
        // A reply without `accepted` is already the final one, so no poll will follow. Otherwise
        // the job stays for `uploadCopyStatus`.
        if (!reply.accepted) jobs.delete(requestId);
        return reply;
      } catch (error) {
        // Not awaited, so the caller hears of the failure without waiting for the server to answer
        // the cancel.
        void cancelUploadCopy({ requestId });
        throw error;
      }
    },
    async uploadCopyStatus({ requestId }) {
      const job = jobs.get(requestId);
      if (!job) throw new BridgeError('RESPONSE');
      const reply = await oracleRequest(job, `status?requestId=${encodeURIComponent(requestId)}`, {
        timeout: QUESTION_MS,
      });
      // A job that is still being worked on stays for the next poll. So does one whose status
      // request threw, which allows the caller to ask again.
      if (!reply.found || reply.result || reply.error) jobs.delete(requestId);
      return reply;
    },
    cancelUploadCopy,
    // The jobs stay known, so that their next poll hears "CANCELLED"; the poller's own cancel then forgets them.
    cancelAll() {
      for (const [requestId, job] of jobs) void withdraw(requestId, job);
    },
  };
}
