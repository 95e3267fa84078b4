/*
 * Simulates a language model that must be downloaded before it answers. The number of stored bytes
 * is the one lasting fact: it tells whether the model is installed and where a download resumes.
 * Answers, unloading and deletion pass through one queue, while downloads run beside it and are
 * stopped by their own signal.
 */
import type { OnDeviceLlmPlugin } from '../../src/bridge/plugins';
import { answer } from '../language/device-model';
import { download, type Inside, type Native, PhoneError } from './plugin';

const plugin = 'OnDeviceLlm';
const expectedBytes = 1_274_396_384;
const gibibyte = 2 ** 30;

/** The phone's language model: a download that can be interrupted and resumed, and one answer at a time. */
export function languageModel(inside: Inside): Native<OnDeviceLlmPlugin> {
  let downloading: { stop: AbortController; done: Promise<void> } | undefined;
  const answers = new Map<string, AbortController>();
  let inMemory = false;

  /** The model does one thing at a time: what frees or deletes it waits for the answer that it writes. */
  let last: Promise<unknown> = Promise.resolve();
  // Starts `work` once the previous turn has ended. The caller sees a failure, but the queue keeps
  // a version that swallows it, so one failed answer doesn't block the next.
  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = last.then(work);
    last = turn.catch(() => undefined);
    return turn;
  }

  /** Bytes of the model on the phone; a restart finds them again. */
  const storedBytes = async () => Number((await inside.memory.read(plugin)) ?? 0);

  async function info() {
    const stored = await storedBytes();
    const installed = stored === expectedBytes;
    return {
      supported: true,
      installed,
      partialBytes: installed ? 0 : stored,
      requiredFreeBytes: 3 * gibibyte,
      freeBytes: inside.storageFull ? 0 : 24 * gibibyte,
      expectedBytes,
      downloading: Boolean(downloading),
      installedBytes: installed ? expectedBytes : 0,
      totalRamBytes: 8 * gibibyte,
      lowRamDevice: false,
    };
  }

  async function fetchModel(signal: AbortSignal): Promise<void> {
    const stored = await storedBytes();
    if (stored === expectedBytes) return;
    await download(
      inside,
      signal,
      async fraction => {
        const downloadedBytes = Math.round(fraction * expectedBytes);
        // Half of the download is stored as 637,198,192 bytes; divided by the full size, that
        // gives 0.5 again, and the next run goes on with step 11 of 20. Storing comes before the
        // event, so a count that a listener sees is already kept.
        await inside.memory.write(plugin, downloadedBytes);
        inside.emit(plugin, 'downloadProgress', { downloadedBytes, totalBytes: expectedBytes });
      },
      stored / expectedBytes,
    );
  }

  return {
    modelInfo: info,
    async downloadModel() {
      // A second caller joins the running download and shares its outcome.
      if (!downloading) {
        const stop = new AbortController();
        const done = fetchModel(stop.signal).finally(() => {
          downloading = undefined;
        });
        downloading = { stop, done };
      }
      await downloading.done;
      return info();
    },
    async cancelDownload() {
      downloading?.stop.abort();
    },
    async deleteModel() {
      downloading?.stop.abort();
      // Waits until the stopped download has ended; a step still writing its count could otherwise
      // overwrite the 0 below.
      await downloading?.done.catch(() => undefined);
      await inTurn(async () => {
        inMemory = false;
        await inside.memory.write(plugin, 0);
      });
    },

    async generate(request) {
      const { requestId } = request;
      const stop = new AbortController();
      const begun = performance.now();
      answers.set(requestId, stop);
      const refuseCancelled = () => {
        if (stop.signal.aborted) throw new PhoneError('생성을 취소했어요.', 'CANCELLED');
      };
      const write = async () => {
        // Checked when the turn comes, as the request may have been cancelled while it waited in
        // the queue.
        refuseCancelled();
        if ((await storedBytes()) !== expectedBytes) throw new PhoneError('폰 AI 모델이 없어요.', 'MODEL_MISSING');
        // Loading is reported only when the previous answer or an unload left the model out of
        // memory.
        for (const phase of inMemory ? ['generating'] : ['loading', 'generating']) {
          const elapsedMs = Math.round(performance.now() - begun);
          inside.emit(plugin, 'generateProgress', { requestId, phase, elapsedMs, tokens: 0 });
          await new Promise(resolve => setTimeout(resolve, inside.downloadSeconds * 100));
          refuseCancelled();
        }
        inMemory = !request.unloadAfter;
        return { requestId, content: answer(request) };
      };
      return inTurn(write).finally(() => answers.delete(requestId));
    },
    async cancelGenerate({ requestId }) {
      answers.get(requestId)?.abort();
    },
    unload: () =>
      inTurn(async () => {
        inMemory = false;
      }),
  };
}
