import { isNative } from '../../bridge/plugins';
import { UPLOAD_COPY_MODEL } from '../../planning/contracts/upload-copy-check';
import { isAbort } from '../../shared/abort';
import { messageOf } from '../../shared/text';
import type { WorkflowHost } from '../core/workflow-host';
import { currentUploadCopy, type UploadCopyState, type WrittenCopy } from './copy-state';
import { syncUploadCopyUI } from './copy-ui';
import { restoreOutput } from './output';

// Has a model write the title and description: the phone's own, or in a browser the server's.

/** Writes the texts anew, unless that is under way. It never fails: the status line tells how it went. */
export async function refineUploadCopy(host: WorkflowHost): Promise<void> {
  const state = currentUploadCopy(host);
  if (state.writing) return;
  const { revision } = state;
  state.writing = new AbortController();
  const { signal } = state.writing;
  const report = (message: string) => {
    if (signal.aborted) return;
    state.message = message;
    syncUploadCopyUI(host);
  };
  report('기존 문구를 유지하며 AI 초안을 만드는 중이에요.');

  let isAccepted = false;
  try {
    const written = await (isNative() ? writeOnPhone : writeOnServer)(state, { host, signal, report });
    // A state that was left has been cancelled too.
    signal.throwIfAborted();
    state.message = 'AI가 작성했어요. 이름·숫자와 내용을 확인한 뒤 복사하세요.';
    isAccepted = await state.accept(revision, written);
    if (!isAccepted) state.message = '작성 중 직접 수정한 문구를 유지했어요. 필요하면 다시 작성해주세요.';
  } catch (error) {
    state.message =
      signal.aborted || isAbort(error)
        ? '문구 생성을 중지했어요. 기존 문구는 유지됩니다.'
        : messageOf(error, 'AI 작성에 실패했어요. 기존 문구는 유지됩니다.');
  }
  state.writing = undefined;
  syncUploadCopyUI(host, { values: isAccepted });
}

/** Starts the one automatic write of a state. It waits for the stored output, which may bring texts of its own. */
export async function ensureAutoUploadCopy(host: WorkflowHost): Promise<void> {
  await restoreOutput(host);
  if (currentUploadCopy(host).takeAutomaticWrite()) await refineUploadCopy(host);
}

interface Writing {
  host: WorkflowHost;
  signal: AbortSignal;
  report(message: string): void;
}

async function writeOnPhone({ source, target }: UploadCopyState, { signal, report }: Writing): Promise<WrittenCopy> {
  const { uploadCopyWithOnDevice } = await import('../../planning/ondevice/ondevice-copy');
  return uploadCopyWithOnDevice(source, {
    language: target.language,
    signal,
    onProgress: ({ message }) => report(message || '폰 AI가 문구를 작성하고 있어요.'),
  });
}

async function writeOnServer(
  { source, target }: UploadCopyState,
  { host, signal, report }: Writing,
): Promise<WrittenCopy> {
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
}
