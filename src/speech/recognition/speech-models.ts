import { env, ModelFileNotFoundError, pipeline } from '@huggingface/transformers';
import runtimeScript from 'onnxruntime-web/ort-wasm-simd-threaded.mjs?url';
import runtimeCode from 'onnxruntime-web/ort-wasm-simd-threaded.wasm?url';
import { CodedError } from '../../shared/coded-error';
import type { Embedder, FileProgress, Recogniser } from './transcribe-run';
import { hear, prepare, type WhisperPipeline } from './whisper';

// The models of the speech worker, in the runtime that runs them. Their files come with the app.

/** The address of the app: a build keeps workers one folder below it. */
const app = new URL(import.meta.env.DEV ? '/' : '../', location.href);

env.allowRemoteModels = false;
env.allowLocalModels = true;
env.localModelPath = new URL('models/', app).pathname;
env.useBrowserCache = false;
env.useWasmCache = false;
Object.assign(env.backends.onnx.wasm ?? {}, {
  wasmPaths: { mjs: new URL(runtimeScript, location.href).href, wasm: new URL(runtimeCode, location.href).href },
  numThreads: 1,
  proxy: false,
});

type OnFile = (progress: FileProgress) => void;

/** Loads the recogniser. `model` is the folder of a Whisper model that gives the times of its words. */
export async function openRecogniser(
  onFile: OnFile = () => {},
  model = 'onnx-community/whisper-tiny_timestamped',
): Promise<Recogniser> {
  const loaded = await load('음성 인식', onFile, () =>
    pipeline('automatic-speech-recognition', model, {
      device: 'wasm',
      // The runtime looks files up under one name of the encoder and reads them under the other.
      dtype: { model: 'fp32', encoder_model: 'fp32', decoder_model_merged: 'q8' },
    }),
  );
  const whisper = loaded as WhisperPipeline;
  prepare(whisper);
  return {
    recognise: (samples, language) => hear(whisper, samples, language),
    dispose: async () => void (await loaded.dispose()),
  };
}

export async function openEmbedder(
  onFile: OnFile = () => {},
  model = 'Xenova/multilingual-e5-small',
): Promise<Embedder> {
  const extract = await load('대본 의미 분석', onFile, () =>
    pipeline('feature-extraction', model, { device: 'wasm', dtype: 'q8' }),
  );
  return {
    async embed(text) {
      const { data } = await extract(text, { pooling: 'mean', normalize: true });
      return data as Float32Array;
    },
    dispose: async () => void (await extract.dispose()),
  };
}

async function load<Pipeline>(name: string, onFile: OnFile, open: () => Promise<Pipeline>): Promise<Pipeline> {
  env.fetch = (resource, init) => fetchCounted(resource, init, onFile);
  try {
    return await open();
  } catch (error) {
    if (!(error instanceof ModelFileNotFoundError)) throw error;
    throw new CodedError(`${name} 모델이 아직 설치되지 않았어요. 모델을 모두 내려받은 뒤 다시 시도해주세요.`, 'model', {
      cause: error,
    });
  }
}

/**
 * Fetches a file and reports its progress. Asked for progress, the runtime itself would begin to read every file twice.
 */
async function fetchCounted(resource: string | URL, init: RequestInit | undefined, onFile: OnFile): Promise<Response> {
  onFile({});
  const response = await fetch(resource, init);
  const total = Number(response.headers.get('content-length'));
  if (!response.ok || !response.body || !total) return response;
  let loaded = 0;
  const count = new TransformStream<Uint8Array, Uint8Array>({
    transform(part, stream) {
      loaded += part.length;
      onFile({ download: Math.min(100, (100 * loaded) / total), loaded, total });
      stream.enqueue(part);
    },
  });
  return new Response(response.body.pipeThrough(count), response);
}

const dropped = /\/(Qwen2\.5-0\.5B-Instruct|whisper-tiny|multilingual-e5-small)/;

/**
 * Deletes the models of the public hub that earlier releases kept in the browser's cache, where they only take room.
 */
export async function dropDownloadedModels(): Promise<void> {
  if (!('caches' in globalThis)) return;
  for (const name of await caches.keys()) {
    const cache = await caches.open(name);
    for (const request of await cache.keys()) {
      const { host, pathname } = new URL(request.url);
      if (host === new URL(env.remoteHost).host && dropped.test(pathname)) await cache.delete(request);
    }
  }
}
