import { BOOL, FLOAT, floats, graph, INT64, integers, model, node, value } from './onnx-file.ts';

// A stand-in for a Whisper model: the files, inputs and outputs of a real one in about 100 kB, saying a fixed sentence
// at fixed times whatever it hears. With it the tests drive the real speech runtime, from the waveform to the times of
// the words, and nothing has to be downloaded.

/**
 * Seconds, in steps of 0.02. Words that touch are one phrase; a gap starts a new one. A word without length is one that the
 * model makes up: nothing in the sound belongs to it.
 */
export interface Speech {
  /** The language, as a code of two letters. */
  language: string;
  words: { text: string; start: number; end: number }[];
}

type Ids = (token: string) => number;

const SPOKEN: Speech = {
  language: 'ko',
  words: [
    { text: ' 안녕하세요', start: 0.5, end: 1.2 },
    { text: ' 여러분', start: 1.2, end: 1.8 },
    { text: ' hello', start: 2.4, end: 3 },
  ],
};

/** Whole sentences that fill a window of 25 s: a problem, its cause and its cure, so that a planner finds a short in them. */
export const LESSON: Speech = {
  language: 'ko',
  words: [
    '국물이 밍밍한 이유는 김치를 볶지 않았기 때문입니다.',
    '냄비에 기름을 두르고 김치를 볶아 주세요.',
    '신맛은 설탕으로 줄일 수 있습니다.',
    '먼저 볶고 끓이면 밍밍한 국물은 해결됩니다.',
  ].flatMap((sentence, line) =>
    sentence.split(' ').map((word, index) => {
      const at = (words: number) => (50 + 550 * line + 70 * words) / 100;
      return { text: ` ${word}`, start: at(index), end: at(index + 1) };
    }),
  ),
};

/** Some of Whisper's hundred. A language that is missing here is left out of the prompt without a word. */
const LANGUAGES = 'en zh de es ru ko fr ja pt tr pl nl ar sv it id hi vi uk th'.split(' ');

// Whisper hears 30 seconds at a time: 3000 columns of 80 mel bands, halved to 1500 frames.
const BANDS = 80;
const FRAMES = 1500;
const FRAME_SECONDS = 0.02;

/** The runtime smooths the attention over 7 frames, so a token that holds it for less than 4 would vanish. */
const SHORTEST_SECONDS = 4 * FRAME_SECONDS;

/** The decoder is given the start, the language and the task; what it says begins after them. */
const PROMPT = 3;

/** The files of a model that says `words`, by their path in its folder. No words make it hear nothing. */
export function tinyWhisper({ language, words } = SPOKEN): Record<string, string | Uint8Array> {
  const { ids, size, tokenizer } = makeVocabulary(words);
  const steps = spokenSteps(words);
  const width = PROMPT + steps.length;
  const script = [`<|${language}|>`, '<|transcribe|>', ...steps.map(step => step.token), '<|endoftext|>'];
  const attended = Array.from({ length: FRAMES }, (_, frame) => {
    const middle = (frame + 0.5) * FRAME_SECONDS;
    return PROMPT + steps.findIndex(step => middle < step.until);
  });
  return {
    'config.json': JSON.stringify(modelConfig(width, size)),
    'generation_config.json': JSON.stringify(generationConfig(ids)),
    'preprocessor_config.json': JSON.stringify(featureConfig),
    'tokenizer.json': JSON.stringify(tokenizer),
    'tokenizer_config.json': JSON.stringify({ tokenizer_class: 'WhisperTokenizer', eos_token: '<|endoftext|>' }),
    'onnx/encoder_model.onnx': encoder(width, attended),
    'onnx/decoder_model_merged_quantized.onnx': decoder(width, size, script.map(ids)),
  };
}

/** The tokens to say, each with the second until which it holds the attention. */
function spokenSteps(words: Speech['words']) {
  const steps: { token: string; until: number }[] = [];
  const say = (token: string, until: number) => {
    const from = steps.at(-1)?.until ?? 0;
    if (until !== from && until - from < SHORTEST_SECONDS - 1e-9)
      throw new Error(`${token} has no time between ${from} and ${until} s`);
    steps.push({ token, until });
  };
  if (!words.length) say(stamp(0), FRAMES * FRAME_SECONDS);
  for (const [i, { text, start, end }] of words.entries()) {
    const next = words[i + 1]?.start;
    if (words[i - 1]?.end !== start) say(stamp(start), start);
    const pieces = cut(text);
    for (const [n, piece] of pieces.entries()) say(piece, start + ((end - start) * (n + 1)) / pieces.length);
    if (next !== end) say(stamp(end), next ? (end + next) / 2 : FRAMES * FRAME_SECONDS);
  }
  return steps;
}

// ---- Tokens ----------------------------------------------------------------------------------------

const stamp = (seconds: number) => `<|${seconds.toFixed(2)}|>`;

/** Byte-level tokens write every byte as one letter; a byte that doesn't print gets one from U+0100 on. */
const letters = (() => {
  let spare = 256;
  const prints = (byte: number) => (byte > 32 && byte < 127) || (byte > 160 && byte !== 173);
  return Array.from({ length: 256 }, (_, byte) => String.fromCharCode(prints(byte) ? byte : spare++));
})();

/** Tokens of four bytes: they cut through Korean letters now and then, as those of the real model do. */
function cut(text: string): string[] {
  const bytes = Array.from(new TextEncoder().encode(text), byte => letters[byte]);
  return bytes.join('').match(/.{1,4}/g) ?? [];
}

/** Words first, special tokens next, time stamps last: the runtime tells them apart by this order. */
function makeVocabulary(words: Speech['words']) {
  const pieces = [...new Set(words.flatMap(({ text }) => cut(text)))];
  const names = ['endoftext', 'startoftranscript', ...LANGUAGES, 'translate', 'transcribe', 'notimestamps'];
  const special = names.map(name => `<|${name}|>`);
  const stamps = Array.from({ length: FRAMES + 1 }, (_, frame) => stamp(frame * FRAME_SECONDS));
  const numbers = new Map([...pieces, ...special, ...stamps].map((token, id) => [token, id]));
  const ids: Ids = token => numbers.get(token) ?? fail(token);
  const added = (content: string) => ({ id: ids(content), content, special: special.includes(content) });
  return {
    ids,
    size: numbers.size,
    tokenizer: {
      added_tokens: [...special, ...stamps].map(added),
      normalizer: null,
      pre_tokenizer: { type: 'ByteLevel' },
      post_processor: null,
      decoder: { type: 'ByteLevel' },
      model: { type: 'BPE', vocab: Object.fromEntries(pieces.map(piece => [piece, ids(piece)])), merges: [] },
    },
  };
}

function fail(token: string): never {
  throw new Error(`This model doesn't know ${token}.`);
}

// ---- Settings --------------------------------------------------------------------------------------

const modelConfig = (width: number, vocabularySize: number) => ({
  model_type: 'whisper',
  architectures: ['WhisperForConditionalGeneration'],
  is_encoder_decoder: true,
  vocab_size: vocabularySize,
  d_model: width,
  encoder_layers: 1,
  encoder_attention_heads: 1,
  decoder_layers: 1,
  decoder_attention_heads: 1,
  max_source_positions: FRAMES,
  median_filter_width: 7,
});

const generationConfig = (ids: Ids) => ({
  decoder_start_token_id: ids('<|startoftranscript|>'),
  eos_token_id: ids('<|endoftext|>'),
  no_timestamps_token_id: ids('<|notimestamps|>'),
  is_multilingual: true,
  lang_to_id: Object.fromEntries(LANGUAGES.map(code => [`<|${code}|>`, ids(`<|${code}|>`)])),
  task_to_id: { transcribe: ids('<|transcribe|>'), translate: ids('<|translate|>') },
  alignment_heads: [[0, 0]],
  max_initial_timestamp_index: 50,
  max_length: 448,
});

const featureConfig = {
  feature_extractor_type: 'WhisperFeatureExtractor',
  processor_class: 'WhisperProcessor',
  sampling_rate: 16000,
  chunk_length: 30,
  n_samples: 480000,
  n_fft: 400,
  hop_length: 160,
  feature_size: BANDS,
  nb_max_frames: 2 * FRAMES,
};

// ---- Networks --------------------------------------------------------------------------------------

/** Marks each frame with the step that attends to it. The sound passes through, but weighs nothing. */
function encoder(width: number, attended: number[]) {
  return model({
    inputs: [value('input_features', FLOAT, ['batch', BANDS, 2 * FRAMES])],
    outputs: [value('last_hidden_state', FLOAT, ['batch', FRAMES, width])],
    constants: [
      floats('weights', new Array(width * BANDS * 3).fill(0), [width, BANDS, 3]),
      integers('attended', attended, [FRAMES]),
      integers('width', [width]),
      floats('off_on', [0, 12], [2]),
    ],
    nodes: [
      node('Conv', ['input_features', 'weights'], ['heard'], { strides: [2], pads: [1, 1] }),
      node('Transpose', ['heard'], ['heard_by_frame'], { perm: [0, 2, 1] }),
      node('OneHot', ['attended', 'width', 'off_on'], ['marks']),
      node('Add', ['heard_by_frame', 'marks'], ['last_hidden_state']),
    ],
  });
}

/** Says the script by position, which it knows from the length of its cache alone: a lost cache shows. */
function decoder(width: number, vocabularySize: number, script: number[]) {
  const encoderCache = ['batch', 1, 'frames', width];
  const cache = (when: string) =>
    ['key', 'value'].flatMap(part => [
      value(`${when}.0.decoder.${part}`, FLOAT, ['batch', 1, `${when}_length`, 1]),
      value(`${when}.0.encoder.${part}`, FLOAT, encoderCache),
    ]);
  const branch = (...step: Parameters<typeof node>) =>
    graph({ outputs: [value('kept', FLOAT, encoderCache)], nodes: [node(...step)] });
  const updateCache = (part: string) => [
    node('Concat', [`past_key_values.0.decoder.${part}`, 'new'], [`present.0.decoder.${part}`], { axis: 2 }),
    node('If', ['use_cache_branch'], [`present.0.encoder.${part}`], {
      then_branch: branch('Identity', [`past_key_values.0.encoder.${part}`], ['kept']),
      else_branch: branch('Unsqueeze', ['encoder_hidden_states', 'axis_1'], ['kept']),
    }),
  ];
  return model({
    inputs: [
      value('input_ids', INT64, ['batch', 'length']),
      value('encoder_hidden_states', FLOAT, ['batch', 'frames', width]),
      ...cache('past_key_values'),
      value('use_cache_branch', BOOL, [1]),
    ],
    outputs: [
      value('logits', FLOAT, ['batch', 'length', vocabularySize]),
      ...cache('present'),
      value('cross_attentions.0', FLOAT, ['batch', 1, 'length', 'frames']),
    ],
    constants: [
      integers('script', script, [script.length]),
      integers('vocabulary_size', [vocabularySize]),
      integers('width', [width]),
      integers('one', [1]),
      integers('two', [2]),
      integers('axis_0', [0], [1]),
      integers('axis_1', [1], [1]),
      integers('axes_1_3', [1, 3], [2]),
      floats('off_on', [0, 1], [2]),
      floats('unlikely_sure', [0, 20], [2]),
    ],
    nodes: [
      node('Cast', ['input_ids'], ['new_ids'], { to: FLOAT }),
      node('Unsqueeze', ['new_ids', 'axes_1_3'], ['new']),
      ...updateCache('key'),
      ...updateCache('value'),

      node('Shape', ['past_key_values.0.decoder.key'], ['past_shape']),
      node('Shape', ['present.0.decoder.key'], ['present_shape']),
      node('Gather', ['past_shape', 'two'], ['from']),
      node('Gather', ['present_shape', 'two'], ['to']),
      node('Range', ['from', 'to', 'one'], ['positions']),

      node('Gather', ['script', 'positions'], ['next']),
      node('OneHot', ['next', 'vocabulary_size', 'unlikely_sure'], ['scores']),
      node('Unsqueeze', ['scores', 'axis_0'], ['logits']),

      node('OneHot', ['positions', 'width', 'off_on'], ['queries']),
      node('Transpose', ['present.0.encoder.key'], ['keys'], { perm: [0, 1, 3, 2] }),
      node('MatMul', ['queries', 'keys'], ['matches']),
      node('Softmax', ['matches'], ['cross_attentions.0'], { axis: -1 }),
    ],
  });
}
