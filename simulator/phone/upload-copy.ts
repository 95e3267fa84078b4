import type { AccountAuthPlugin } from '../../src/bridge/plugins';
import { uploadQueue, writtenCopy } from '../account/upload-queue';
import { signedInUser } from './account';
import { type Inside, type Native, PhoneError } from './plugin';

const OWNER = 'phone';

/** Titles and descriptions for the signed-in account: a job waits for one question and is done at the second. */
export function uploadCopy({ memory }: Inside): Native<AccountAuthPlugin> {
  const queue = uploadQueue(['queued']);
  return {
    async uploadCopy({ input }) {
      if (!(await signedInUser(memory))) throw new PhoneError('Google 로그인이 필요해요.', 'AUTH_EXPIRED');
      return queue.submit(OWNER, String(input.requestId), writtenCopy(input));
    },
    uploadCopyStatus: async ({ requestId }) => queue.status(OWNER, requestId),
    cancelUploadCopy: async ({ requestId }) => void queue.cancel(OWNER, requestId),
  };
}
