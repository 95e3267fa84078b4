import {
  type AutomaticSpeechRecognitionPipeline,
  env,
  ModelFileNotFoundError,
  pipeline,
  Tensor,
} from '@huggingface/transformers';
import runtimeScript from 'onnxruntime-web/ort-wasm-simd-threaded.mjs?url';
import runtimeCode from 'onnxruntime-web/ort-wasm-simd-threaded.wasm?url';
import { CodedError } from '../../shared/coded-error';
import { SPEECH_RATE } from '../sound/source-audio';
import type { RecognitionChunk } from '../transcript/ai-highlights-data';
import type { Embedder, FileProgress, Recogniser } from './transcribe-run';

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

/** Seconds of sound that the recogniser hears at a time. */
const WINDOW_SECONDS = 30;
/** Seconds of one column of what the recogniser hears. */
const FRAME_SECONDS = 0.02;
const MAX_TOKENS = 256;
/** What the recogniser answers begins with what it was given: the start, the language and the task. */
const PROMPT_TOKENS = 3;

type OnFile = (progress: FileProgress) => void;

/** The parts of the recogniser that the runtime's types leave open. */
interface Whisper {
  processor(samples: Float32Array): Promise<{ input_features: Tensor }>;
  tokenizer: {
    _decode_asr(
      heard: { tokens: bigint[]; token_timestamps: number[]; stride: [length: number, left: number, right: number] }[],
      how: { time_precision: number; return_timestamps: 'word'; force_full_sequences: boolean },
    ): [text: string, found: { chunks: RecognitionChunk[] }];
  };
  model: {
    (inputs: { input_features: Tensor; decoder_input_ids: Tensor }): Promise<{ logits: Tensor }>;
    generate(options: Record<string, unknown>): Promise<{ sequences: Tensor; token_timestamps: Tensor }>;
    generation_config: { decoder_start_token_id: number; lang_to_id: Record<string, number> };
  };
}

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
  const whisper = loaded as AutomaticSpeechRecognitionPipeline & Whisper;
  return {
    recognise: (samples, language) => recognise(whisper, samples, language),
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

async function recognise(
  { model, processor, tokenizer }: Whisper,
  samples: Float32Array,
  language: string,
): Promise<RecognitionChunk[]> {
  const seconds = samples.length / SPEECH_RATE;
  // The runtime would drop the rest without a word.
  if (seconds > WINDOW_SECONDS) throw new RangeError(`The recogniser hears ${WINDOW_SECONDS} s at a time.`);
  const { input_features } = await processor(samples);
  const said = await model.generate({
    inputs: input_features,
    language: language === 'auto' ? await detectLanguage(model, input_features) : language,
    task: 'transcribe',
    max_new_tokens: MAX_TOKENS,
    return_timestamps: true,
    return_token_timestamps: true,
    num_frames: Math.ceil(seconds / FRAME_SECONDS),
  });
  // Told the language, the tokenizer makes each Japanese token a word, and the subtitles would have a blank after each.
  const heard = {
    tokens: said.sequences.tolist()[0].slice(PROMPT_TOKENS),
    token_timestamps: said.token_timestamps.tolist()[0].slice(PROMPT_TOKENS),
    stride: [seconds, 0, 0] as [number, number, number],
  };
  const how = { time_precision: FRAME_SECONDS, return_timestamps: 'word', force_full_sequences: false } as const;
  const [, { chunks }] = tokenizer._decode_asr([heard], how);
  return chunks;
}

/** The likeliest language code by one step of the decoder: left to itself, the runtime takes everything for English. */
async function detectLanguage(model: Whisper['model'], input_features: Tensor): Promise<string> {
  const { decoder_start_token_id, lang_to_id } = model.generation_config;
  const decoder_input_ids = new Tensor('int64', [BigInt(decoder_start_token_id)], [1, 1]);
  const { logits } = await model({ input_features, decoder_input_ids });
  const likelihood = (token: number) => Number(logits.data[token]);
  const [name] = Object.entries(lang_to_id).reduce((best, next) =>
    likelihood(next[1]) > likelihood(best[1]) ? next : best,
  );
  return name.slice(2, -2);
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
