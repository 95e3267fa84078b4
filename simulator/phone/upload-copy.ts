import type { AccountAuthPlugin } from '../../src/bridge/plugins';
import { describeUpload } from '../language/writer';
import { signedInUser } from './account';
import { type Inside, type Native, PhoneError } from './plugin';

/** Where the copy is written, as the app expects it. */
const execution = {
  cluster: 'kovimbra',
  namespace: 'upload-copy',
  podUid: '7a0c1f52-3c1e-4f5b-9a51-5d1f0c7e2b11',
  instanceId: 'upload-copy-1',
};

/** Titles and descriptions for the signed-in account: a job waits for one question and is done at the second. */
export function uploadCopy({ memory }: Inside): Native<AccountAuthPlugin> {
  const jobs = new Map<string, { asked: number; result: Record<string, unknown> }>();
  return {
    async uploadCopy({ input }) {
      if (!(await signedInUser(memory))) throw new PhoneError('Google 로그인이 필요해요.', 'AUTH_EXPIRED');
      const requestId = String(input.requestId);
      const transcript = input.segments.map(({ text }) => text).join(' ');
      const copy = describeUpload({ headline: input.headline, transcript }, 'ko');
      const result = { ...copy, model: 'gemma2:2b', location: 'cloud', execution };
      jobs.set(requestId, { asked: 0, result });
      return { accepted: true, requestId, phase: 'queued', queuePosition: 1 };
    },
    async uploadCopyStatus({ requestId }) {
      const job = jobs.get(requestId);
      if (!job) return { found: false, requestId };
      job.asked += 1;
      if (job.asked === 1) return { found: true, requestId, phase: 'queued', queuePosition: 1 };
      jobs.delete(requestId);
      return { found: true, requestId, result: job.result };
    },
    async cancelUploadCopy({ requestId }) {
      jobs.delete(requestId);
    },
  };
}
