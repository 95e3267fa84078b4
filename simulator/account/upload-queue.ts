import type { UploadCopyRequest } from '../../src/model/planning';
import { describeUpload } from '../language/writer';

/** What proves where a copy was written. The settings in `.env` expect these values. */
const proof = {
  model: 'gemma2:2b',
  location: 'cloud',
  execution: {
    cluster: 'kovimbra',
    namespace: 'upload-copy',
    podUid: '7a0c1f52-3c1e-4f5b-9a51-5d1f0c7e2b11',
    instanceId: 'upload-copy-1',
  },
};

type Reply = Record<string, unknown>;

export function writtenCopy({ headline, segments }: UploadCopyRequest): Reply {
  const transcript = segments.map(({ text }) => text).join(' ');
  return { ...describeUpload({ headline, transcript }, 'ko'), ...proof };
}

/** The jobs that write upload texts. A job belongs to an account, and takes one of the phases at each question. */
export function uploadQueue(phases: readonly string[]) {
  const jobs = new Map<string, { asked: number; result: Reply }>();
  const keyOf = (account: string, requestId: string) => `${account} ${requestId}`;
  const waiting = (phase: string) => ({ phase, ...(phase === 'queued' && { queuePosition: 1 }) });
  return {
    submit(account: string, requestId: string, result: Reply): Reply {
      jobs.set(keyOf(account, requestId), { asked: 0, result });
      return { accepted: true, requestId, ...waiting('queued') };
    },
    status(account: string, requestId: string): Reply {
      const job = jobs.get(keyOf(account, requestId));
      if (!job) return { found: false, requestId };
      const phase = phases[job.asked++];
      if (!phase) jobs.delete(keyOf(account, requestId));
      return { found: true, requestId, ...(phase ? waiting(phase) : { result: job.result }) };
    },
    cancel: (account: string, requestId: string) => jobs.delete(keyOf(account, requestId)),
  };
}
