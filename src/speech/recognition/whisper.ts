import { type AutomaticSpeechRecognitionPipeline, Tensor } from '@huggingface/transformers';
import { SPEECH_RATE } from '../sound/source-audio';
import type { RecognitionChunk } from '../transcript/ai-highlights-data';
import { type Hearing, MOST_SECONDS } from './hear-window';

// What a Whisper model hears in a piece of sound. It always answers something: over music it makes sentences up, and now
// and then it says the same words over and over instead of listening on. The times of the words tell both from speech:
// nothing in the sound belongs to them.

/** Seconds of one column of what the model hears. */
const FRAME_SECONDS = 0.02;
/** Seconds that a spoken word takes. A made-up one mostly has no length, or all that is left of the sound. */
const SHORTEST_WORD = 0.03;
const LONGEST_WORD = 3;
const MAX_TOKENS = 256;
/**
 * Tokens that repeat what came before them until the answer counts as a loop, and how often they do at least. Nobody says
 * the same so often, and laughter is no subtitle.
 */
const LOOP_TOKENS = 30;
const LOOP_ROUNDS = 6;
/** The longest sentence that a loop repeats, in tokens. */
const LOOP_PERIOD = 32;
/** Unspoken words in a row with which the made-up part of an answer begins. Speech has two at most. */
const MADE_UP_RUN = 4;
/**
 * Over mere noise the model says a word or two and is far from sure of them: the mean logarithm of how likely it finds its
 * tokens is below this. For the shortest spoken sentences it is above -1.3.
 */
const GUESSED = -2;
const MOST_GUESSED_WORDS = 4;

/** The parts of the runtime's pipeline that its types leave open. */
interface Whisper {
  processor(samples: Float32Array): Promise<{ input_features: Tensor }>;
  tokenizer: {
    _decode_asr(
      heard: { tokens: bigint[]; token_timestamps: number[]; stride: [length: number, left: number, right: number] }[],
      how: { time_precision: number; return_timestamps: 'word'; force_full_sequences: boolean },
    ): [text: string, found: { chunks: RecognitionChunk[] }];
  };
  model: {
    /** The inputs that `generate` hands on. */
    forward_params: string[];
    sessions: { decoder_model_merged: DecoderSession };
    (inputs: { encoder_outputs: Tensor; decoder_input_ids: Tensor }): Promise<{ logits: Tensor }>;
    generate(options: Record<string, unknown>): Promise<{ sequences: Tensor; token_timestamps: Tensor }>;
    _prepare_encoder_decoder_kwargs_for_generation(options: {
      model_inputs: { input_features: Tensor };
      generation_config: { guidance_scale: null };
    }): Promise<{ encoder_outputs: Tensor }>;
    generation_config: {
      decoder_start_token_id: number;
      eos_token_id: number;
      lang_to_id: Record<string, number>;
    };
  };
}

interface DecoderSession {
  outputNames: readonly string[];
  run(inputs: { use_cache_branch: { data: ArrayLike<number> } }, outputs?: readonly string[]): Promise<unknown>;
}

export type WhisperPipeline = AutomaticSpeechRecognitionPipeline & Whisper;

/** Prepares a loaded model for `hear`. */
export function prepare({ model }: Whisper): void {
  model.forward_params.push('encoder_outputs');
  // With every token the decoder hands back what it keeps of the sound, although that never changes after the first. Not
  // to ask for it spares a copy of many megabytes each time.
  const decoder = model.sessions.decoder_model_merged;
  const run = decoder.run.bind(decoder);
  const changing = decoder.outputNames.filter(name => !/^present\..*\.encoder\./.test(name));
  decoder.run = inputs => run(inputs, inputs.use_cache_branch.data[0] ? changing : decoder.outputNames);
}

/** A piece of sound as the encoder hands it to the decoder. */
interface EncodedSound {
  inputs: Tensor;
  encoder_outputs: Tensor;
  seconds: number;
}

/** What is said in at most 30 s of sound; with "auto", in the language that it sounds like. */
export async function hear(whisper: Whisper, samples: Float32Array, language: string): Promise<Hearing> {
  const { model, processor } = whisper;
  const seconds = samples.length / SPEECH_RATE;
  // The runtime would drop the rest without a word.
  if (seconds > MOST_SECONDS) throw new RangeError(`The recogniser hears ${MOST_SECONDS} s at a time.`);
  const { input_features } = await processor(samples);
  // The encoder takes the most time, so it runs once for all that follows.
  const { encoder_outputs } = await model._prepare_encoder_decoder_kwargs_for_generation({
    model_inputs: { input_features },
    generation_config: { guidance_scale: null },
  });
  const sound = { inputs: input_features, encoder_outputs, seconds };
  const spoken = language === 'auto' ? await detectLanguage(model, encoder_outputs) : language;

  const { words, certainty, isStuck } = await answer(whisper, sound, spoken);
  const timed = words.slice(0, madeUpFrom(words));
  const said = isMadeUp(timed) ? [] : timed;
  // Also over speech that begins inside a word the model may make a few words up: only then is it that unsure of them.
  const isGuessed = said.length <= MOST_GUESSED_WORDS && certainty < GUESSED;
  return isGuessed ? { words: [], isStuck: true } : { words: said, isStuck };
}

/** An answer, word by word. It ends where it begins to go round in circles. */
async function answer(
  { model, tokenizer }: Whisper,
  { seconds, ...sound }: EncodedSound,
  language: string,
): Promise<{ words: RecognitionChunk[]; certainty: number; isStuck: boolean }> {
  const { eos_token_id } = model.generation_config;
  const likelihoods: number[] = [];
  let scoresBefore: Float32Array | undefined;
  let loop = 0;
  const said = await model.generate({
    ...sound,
    language,
    task: 'transcribe',
    max_new_tokens: MAX_TOKENS,
    return_timestamps: true,
    return_token_timestamps: true,
    num_frames: Math.ceil(seconds / FRAME_SECONDS),
    logits_processor: [
      ([said = []]: bigint[][], scores: Tensor) => {
        const next = scores.data as Float32Array;
        if (scoresBefore) likelihoods.push(logLikelihood(scoresBefore, Number(said.at(-1))));
        scoresBefore = next.slice();
        loop = loopLength(said.filter(token => token < eos_token_id));
        if (loop) {
          next.fill(-Infinity);
          next[eos_token_id] = 0;
        }
        return scores;
      },
    ],
  });
  const tokens = said.sequences.tolist()[0] as bigint[];
  const texts = tokens.flatMap((token, at) => (token < eos_token_id ? at : []));
  const kept = loop ? tokens.slice(0, texts.at(-loop)) : tokens;
  // The model grows sure of what it repeats.
  likelihoods.splice(Math.max(1, likelihoods.length - (tokens.length - kept.length) + 1));
  const heard = {
    tokens: kept,
    token_timestamps: said.token_timestamps.tolist()[0],
    stride: [seconds, 0, 0] as [number, number, number],
  };
  const how = { time_precision: FRAME_SECONDS, return_timestamps: 'word', force_full_sequences: false } as const;
  const [, { chunks }] = tokenizer._decode_asr([heard], how);
  const certainty = likelihoods.reduce((sum, one) => sum + one, 0) / likelihoods.length;
  return { words: chunks, certainty, isStuck: loop > 0 };
}

/** The logarithm of how likely the model found a token among all others. */
function logLikelihood(scores: Float32Array, token: number): number {
  const score = scores[token] ?? 0;
  return -Math.log(scores.reduce((sum, other) => sum + Math.exp(other - score), 0));
}

/** The likeliest language code by one step of the decoder: left to itself, the runtime takes everything for English. */
async function detectLanguage(model: Whisper['model'], encoder_outputs: Tensor): Promise<string> {
  const { decoder_start_token_id, lang_to_id } = model.generation_config;
  const decoder_input_ids = new Tensor('int64', [BigInt(decoder_start_token_id)], [1, 1]);
  const { logits } = await model({ encoder_outputs, decoder_input_ids });
  const likelihood = (token: number) => Number(logits.data[token]);
  const [name] = Object.entries(lang_to_id).reduce((best, next) =>
    likelihood(next[1]) > likelihood(best[1]) ? next : best,
  );
  return name.slice(2, -2);
}

/** How many tokens at the end of an answer say the same few over and over. */
function loopLength(tokens: bigint[]): number {
  for (let period = 1; period <= LOOP_PERIOD; period++) {
    const length = Math.max(LOOP_TOKENS, LOOP_ROUNDS * period);
    const end = tokens.slice(-length);
    if (end.length === length && end.every((token, at) => at < period || token === end[at - period])) return length;
  }
  return 0;
}

function isSpoken({ timestamp: [start, end] }: RecognitionChunk): boolean {
  return end !== null && end - start > SHORTEST_WORD && end - start < LONGEST_WORD;
}

const isMadeUp = (words: RecognitionChunk[]) => words.filter(isSpoken).length < words.length / 2;

/** Where an answer goes on without sound that belongs to it. */
function madeUpFrom(words: RecognitionChunk[]): number {
  const from = words.findIndex((_, at) => {
    const run = words.slice(at, at + MADE_UP_RUN);
    return run.length === MADE_UP_RUN && !run.some(isSpoken);
  });
  return from < 0 ? words.length : from;
}
