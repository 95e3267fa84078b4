import { onDeviceLlmBridge } from '../../bridge/native-platform';
import { isNative, type ModelInfo, type OnDeviceLlmPlugin } from '../../bridge/plugins';
import type { ModelDownloadProgress } from '../../model/planning';
import { abortError, raceAbort, throwIfAborted } from '../../shared/abort';
import { CodedError, codeOf } from '../../shared/coded-error';

export interface DownloadOptions {
  /** The plugin of the model, the phone's when absent; outside the phone app that fails with a sentence. */
  bridge?: OnDeviceLlmPlugin;
  signal?: AbortSignal;
  onProgress?(progress: ModelDownloadProgress): void;
}

type InstalledModel = Partial<ModelInfo> & { installed: boolean };

const GIB = 2 ** 30;
const MIB = 2 ** 20;
const MODEL_BYTES = 1_274_396_384;
const LEAST_FREE_BYTES = 1_500_000_000;
const STOPPED = '모델 준비를 중지했어요.';

export async function defaultBridge(): Promise<OnDeviceLlmPlugin> {
  if (!isNative()) throw new CodedError('폰 AI 실행은 Android 앱에서 사용할 수 있어요.', 'phone');
  return onDeviceLlmBridge;
}

/** A size as the user reads it: "1.19GB". */
export function formatModelBytes(bytes: number | undefined): string {
  const size = Math.max(0, Number(bytes) || 0);
  if (size >= GIB) return `${(size / GIB).toFixed(2)}GB`;
  return size >= MIB ? `${Math.round(size / MIB)}MB` : `${Math.round(size / 1024)}KB`;
}

/** The share of `total` that `bytes` are, in whole percent. */
export function percentOf(bytes: number | undefined, total: number | undefined): number {
  return bytes && total ? Math.min(100, Math.round((100 * bytes) / total)) : 0;
}

/** What the phone says of the model. Fails with a sentence when it can't run it, or has no room for it. */
export async function checkOnDeviceModel({ bridge, signal }: Omit<DownloadOptions, 'onProgress'>): Promise<ModelInfo> {
  throwIfAborted(signal, STOPPED);
  const info = await (bridge ?? (await defaultBridge())).modelInfo();
  throwIfAborted(signal, STOPPED);
  if (!info.supported) {
    throw new CodedError('이 기기(64비트 ARM 미지원)에서는 폰 AI 모델을 실행할 수 없어요.', 'device');
  }
  if (!info.installed) refuseWithoutSpace(info);
  return info;
}

/** Resolves once the model is on the phone, after a download when it has to be. */
export async function ensureOnDeviceModel(options: DownloadOptions = {}): Promise<InstalledModel> {
  const { signal, onProgress } = options;
  throwIfAborted(signal, STOPPED);
  const bridge = options.bridge ?? (await defaultBridge());
  const info = await checkOnDeviceModel({ bridge, signal });
  if (info.installed) return info;

  const { partialBytes, expectedBytes } = info;
  const report = (progress: Omit<ModelDownloadProgress, 'stage' | 'phase'>) => {
    if (!signal?.aborted) onProgress?.({ stage: 'model-download', phase: 'preparing', ...progress });
  };
  const listener = await bridge.addListener('downloadProgress', ({ downloadedBytes: loaded, totalBytes }) => {
    const total = totalBytes || expectedBytes || MODEL_BYTES;
    const download = percentOf(loaded, total);
    const sizes = `${formatModelBytes(loaded)} / ${formatModelBytes(total)}`;
    report({ download, loaded, total, message: `폰 AI 모델 준비 중 (최초 1회 · ${sizes} · ${download}%)` });
  });
  try {
    const message = partialBytes
      ? `이전에 받던 폰 AI 모델을 이어받는 중 (${formatModelBytes(partialBytes)}부터)…`
      : '폰 AI 모델을 준비하는 중 (최초 1회 약 1.19GB)…';
    report({ download: percentOf(partialBytes, expectedBytes), message });
    return await downloadModel(bridge, signal);
  } finally {
    listener.remove().catch(() => undefined);
  }
}

function refuseWithoutSpace({ requiredFreeBytes, partialBytes = 0, freeBytes = 0 }: ModelInfo): void {
  const needed = Math.max(LEAST_FREE_BYTES, (requiredFreeBytes || 3 * GIB) - partialBytes);
  if (freeBytes >= needed) return;
  const [least, free] = [needed, freeBytes].map(formatModelBytes);
  throw new CodedError(`폰 AI 모델 설치에 최소 ${least} 여유 저장 공간이 필요해요. (현재 여유 ${free})`, 'NO_SPACE');
}

interface Download {
  waiting: number;
  isCancelled: boolean;
  done: Promise<InstalledModel>;
}

/** The download that runs on each phone; there is one phone outside of tests. */
const downloads = new WeakMap<OnDeviceLlmPlugin, Download>();

/** Waits for the one download. A signal ends its own wait, and the download only when nobody else waits. */
export async function downloadModel(bridge: OnDeviceLlmPlugin, signal?: AbortSignal): Promise<InstalledModel> {
  throwIfAborted(signal, STOPPED);
  const running = downloads.get(bridge);
  const download = running && !running.isCancelled ? running : startDownload(bridge, running);
  download.waiting++;
  try {
    return await raceAbort(signal, download.done, STOPPED);
  } finally {
    download.waiting--;
    if (signal?.aborted && !download.waiting && downloads.get(bridge) === download) {
      cancelModelDownload(bridge).catch(() => undefined);
    }
  }
}

/** Stops the download for everyone who waits, and ends with it. What has arrived stays on the phone for the next one. */
export async function cancelModelDownload(bridge: OnDeviceLlmPlugin): Promise<void> {
  const download = downloads.get(bridge);
  const end = endOfDownload(bridge);
  if (download) download.isCancelled = true;
  await bridge.cancelDownload({});
  await end;
}

/** Settles when the download that runs now ends, however it does; nothing when there is none. */
export function endOfDownload(bridge: OnDeviceLlmPlugin): Promise<unknown> | undefined {
  return downloads.get(bridge)?.done.catch(() => undefined);
}

/**
 * Starts a download once the cancelled `previous` one has ended: until then the phone would take the new call for the
 * old one.
 */
function startDownload(bridge: OnDeviceLlmPlugin, previous: Download | undefined): Download {
  const download: Download = { waiting: 0, isCancelled: false, done: run() };
  downloads.set(bridge, download);
  return download;

  async function run(): Promise<InstalledModel> {
    await previous?.done.catch(() => undefined);
    try {
      if (download.isCancelled) throw abortError(STOPPED);
      const info = await bridge.downloadModel();
      if (info?.installed) return info;
      if (download.isCancelled) throw abortError(STOPPED);
      throw new Error('폰 AI 모델 설치를 확인하지 못했어요. 다시 시도해주세요.');
    } catch (error) {
      throw download.isCancelled || codeOf(error) === 'CANCELLED' ? abortError(STOPPED) : error;
    } finally {
      if (downloads.get(bridge) === download) downloads.delete(bridge);
    }
  }
}
