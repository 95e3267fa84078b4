import type { GenerateRequest, OnDeviceLlmPlugin } from '../../src/bridge/plugins';
import { download, type Inside, type Native, PhoneError } from './plugin';

const plugin = 'OnDeviceLlm';
const expectedBytes = 1_274_396_384;
const gibibyte = 2 ** 30;

/** The phone's language model: a download that can be interrupted and resumed, and one answer at a time. */
export function languageModel(inside: Inside): Native<OnDeviceLlmPlugin> {
  let downloading: { stop: AbortController; done: Promise<void> } | undefined;
  const answers = new Map<string, AbortController>();
  let inMemory = false;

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
        await inside.memory.write(plugin, downloadedBytes);
        inside.emit(plugin, 'downloadProgress', { downloadedBytes, totalBytes: expectedBytes });
      },
      stored / expectedBytes,
    );
  }

  return {
    modelInfo: info,
    async downloadModel() {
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
      await downloading?.done.catch(() => undefined);
      inMemory = false;
      await inside.memory.write(plugin, 0);
    },

    async generate(request) {
      const { requestId } = request;
      if ((await storedBytes()) !== expectedBytes) throw new PhoneError('폰 AI 모델이 없어요.', 'MODEL_MISSING');
      const stop = new AbortController();
      const begun = performance.now();
      answers.set(requestId, stop);
      try {
        for (const phase of inMemory ? ['generating'] : ['loading', 'generating']) {
          const elapsedMs = Math.round(performance.now() - begun);
          inside.emit(plugin, 'generateProgress', { requestId, phase, elapsedMs, tokens: 0 });
          await new Promise(resolve => setTimeout(resolve, inside.downloadSeconds * 100));
          if (stop.signal.aborted) throw new PhoneError('생성을 취소했어요.', 'CANCELLED');
        }
        inMemory = !request.unloadAfter;
        return { requestId, content: answer(request) };
      } finally {
        answers.delete(requestId);
      }
    },
    async cancelGenerate({ requestId }) {
      answers.get(requestId)?.abort();
    },
    async unload() {
      inMemory = false;
    },
  };
}

/** No thinking happens here: the last sentence of the prompt comes back, at most `maxTokens` words of it. */
function answer({ userPrompt, maxTokens }: GenerateRequest): string {
  const sentence =
    userPrompt
      .trim()
      .split(/\n+|(?<=[.!?])\s+/)
      .at(-1) ?? '';
  return sentence.split(/\s+/).slice(0, maxTokens).join(' ');
}
