import { FLOAT, floats, INT64, integers, model, node, value } from './onnx-file.ts';

const letters = 'abcdefghijklmnopqrstuvwxyz'.split('');
const pieces = ['[UNK]', ...letters, ...letters.flatMap(first => letters.map(second => first + second))];

/**
 * The files of a model for the meaning of texts that only counts their pairs of Latin letters: texts with the same words
 * are near each other, and that is all it knows.
 */
export function tinyEmbedder(): Record<string, string | Uint8Array> {
  const size = pieces.length;
  const tokenizer = {
    added_tokens: [{ id: 0, content: '[UNK]', special: true }],
    normalizer: { type: 'Lowercase' },
    pre_tokenizer: { type: 'Split', pattern: { Regex: '[a-z]+' }, behavior: 'Removed', invert: true },
    post_processor: null,
    decoder: null,
    model: {
      type: 'WordPiece',
      unk_token: '[UNK]',
      continuing_subword_prefix: '',
      max_input_chars_per_word: 100,
      vocab: Object.fromEntries(pieces.map((piece, id) => [piece, id])),
    },
  };
  const network = model({
    inputs: ['input_ids', 'attention_mask'].map(name => value(name, INT64, ['batch', 'length'])),
    outputs: [value('last_hidden_state', FLOAT, ['batch', 'length', size])],
    constants: [integers('size', [size]), floats('off_on', [0, 1], [2])],
    nodes: [node('OneHot', ['input_ids', 'size', 'off_on'], ['last_hidden_state'])],
  });
  return {
    'config.json': JSON.stringify({ model_type: 'bert', architectures: ['BertModel'], hidden_size: size }),
    'tokenizer.json': JSON.stringify(tokenizer),
    'tokenizer_config.json': JSON.stringify({ tokenizer_class: 'BertTokenizer', model_max_length: 512 }),
    'onnx/model_quantized.onnx': network,
  };
}
