import { isNative } from '../../bridge/plugins';
import { UPLOAD_COPY_MODEL } from '../../planning/contracts/upload-copy-check';
import type { WorkflowHost } from '../core/workflow-host';
import { currentUploadCopy, hasVideo, type Model } from './copy-state';
import { syncUploadCopyUI } from './copy-ui';
import { restoreOutput } from './output';

// Has a model write the title and description: the phone's own, or in a browser the server's.

/** Writes the texts anew, unless that is under way. It never fails: the status line tells how it went. */
export function refineUploadCopy(host: WorkflowHost): Promise<void> {
  const model = isNative() ? writeOnPhone : serverOf(host);
  return currentUploadCopy(host).write(model, options => syncUploadCopyUI(host, options));
}

/** Starts the one automatic write of a state. It waits for the stored output, which may bring texts of its own. */
export async function ensureAutoUploadCopy(host: WorkflowHost): Promise<void> {
  await restoreOutput(host);
  if (hasVideo(host) && currentUploadCopy(host).takeAutomaticWrite()) await refineUploadCopy(host);
}

const writeOnPhone: Model = async ({ source, target }, signal, report) => {
  const { uploadCopyWithOnDevice } = await import('../../planning/ondevice/ondevice-copy');
  return uploadCopyWithOnDevice(source, {
    language: target.language,
    signal,
    onProgress: ({ message }) => report(message || '폰 AI가 문구를 작성하고 있어요.'),
  });
};

const serverOf =
  (host: WorkflowHost): Model =>
  async ({ source, target }, signal, report) => {
    if (target.language !== 'ko') throw new Error('선택한 채널 언어의 AI 작성은 Android 앱에서 사용해주세요.');
    const [{ uploadCopyWithServer }, account] = await Promise.all([
      import('../../planning/server/upload-copy-client'),
      host.neighbours.load('account'),
    ]);
    const copy = await uploadCopyWithServer(source, {
      signal,
      bridge: account.uploadCopyBridge,
      onProgress({ phase, queuePosition }) {
        const place = Math.max(1, Number(queuePosition) || 1);
        report(
          phase === 'queued'
            ? `서버 대기 중 · ${place}번째예요. 차례가 되면 자동으로 시작해요.`
            : 'AI가 문구를 작성하고 있어요.',
        );
      },
    });
    return { copy, engine: UPLOAD_COPY_MODEL };
  };
