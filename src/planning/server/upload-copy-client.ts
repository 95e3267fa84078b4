import { type AccountAuthPlugin, isNative, pluginNames, registerNativePlugin } from '../../bridge/plugins';
import type { UploadCopyBridge } from '../../model/account';
import type { UploadCopy, UploadCopySource } from '../../model/planning';
import { abortError, raceAbort, throwIfAborted } from '../../shared/abort';
import { ACCOUNT_ORIGIN, ORACLE_UPLOAD_PATH, uploadCopyDeployment } from '../../shared/account-settings';
import { codeOf } from '../../shared/coded-error';
import { isRecord } from '../../shared/text';
import { UPLOAD_COPY_MODEL, validateUploadCopy, validateUploadCopyInput } from '../contracts/upload-copy-check';
import { awaitQueuedResult, type JobState } from './server-queue';

const account = registerNativePlugin<AccountAuthPlugin>(pluginNames.uploadCopy);
const STOPPED = '문구 생성을 중지했어요.';

interface UploadCopyServerOptions {
  signal?: AbortSignal;
  onProgress?(state: JobState): void;
  /** What asks for the account: needed in a browser; on the phone the app's own plugin when absent. */
  bridge?: UploadCopyBridge;
}

/** Has the server write the copy, for the account that is signed in. */
export async function uploadCopyWithServer(
  source: UploadCopySource,
  { signal, onProgress, bridge = isNative() ? account : undefined }: UploadCopyServerOptions = {},
): Promise<UploadCopy> {
  const requestId = crypto.randomUUID();
  const input = validateUploadCopyInput({ ...source, requestId });
  throwIfAborted(signal, STOPPED);
  if (!bridge) throw new Error('메뉴에서 Google 로그인 후 다시 작성해주세요.');

  const cancel = () => bridge.cancelUploadCopy({ requestId });
  const write = async () => {
    const poll = () => bridge.uploadCopyStatus({ requestId });
    return awaitQueuedResult(await bridge.uploadCopy({ input }), { requestId, poll, cancel, signal, onProgress });
  };
  try {
    const reply = await raceAbort(signal, write(), STOPPED);
    throwIfAborted(signal, STOPPED);
    return validateUploadCopy(oracleCopyResult(reply));
  } catch (error) {
    if (signal?.aborted) cancel().catch(() => undefined);
    throw signal?.aborted || codeOf(error) === 'CANCELLED' ? abortError(STOPPED) : error;
  }
}

/** The address of the server that writes the copy; empty in a build that names none. */
export function uploadCopyServerAddress(): string {
  return ACCOUNT_ORIGIN ? ACCOUNT_ORIGIN + ORACLE_UPLOAD_PATH.slice(0, -1) : '';
}

/** Title and description of a reply from the build's deployment. Fails with a sentence when it can't have come from there. */
function oracleCopyResult(reply: unknown): Record<'title' | 'description', unknown> {
  const { model, location, execution, title, description } = isRecord(reply) ? reply : {};
  const { cluster, namespace, podUid, instanceId } = isRecord(execution) ? execution : {};
  const { instancePrefix, ...expected } = uploadCopyDeployment;
  const isProven =
    model === UPLOAD_COPY_MODEL &&
    [location, cluster, namespace, podUid].every(field => typeof field === 'string' && field !== '') &&
    location === expected.location &&
    cluster === expected.cluster &&
    namespace === expected.namespace &&
    instancePrefix !== undefined &&
    typeof instanceId === 'string' &&
    instanceId.startsWith(instancePrefix);
  if (!isProven) throw new Error('오라클 AI 응답을 확인하지 못했어요. 기존 문구는 유지됩니다.');
  return { title, description };
}
