import type { Plugin } from 'vite';
import { tinyEmbedder } from './tiny-embedder.ts';
import { LESSON, tinyWhisper } from './tiny-whisper.ts';

/** One token for each character, as the real model has for much of Japanese. */
const japanese = {
  language: 'ja',
  words: [...'今日はいい天気'].map((text, index) => ({ text, start: (index + 1) / 2, end: (index + 2) / 2 })),
};

/** The tiny models, by their folder. The first two stand in for the app's own. */
const models = {
  'onnx-community/whisper-tiny_timestamped': tinyWhisper(),
  'Xenova/multilingual-e5-small': tinyEmbedder(),
  'hears-sentences': tinyWhisper(LESSON),
  'hears-japanese': tinyWhisper(japanese),
  'hears-nothing': tinyWhisper({ language: 'ko', words: [] }),
};

const files = new Map(
  Object.entries(models).flatMap(([folder, content]) =>
    Object.entries(content).map(([path, file]) => [`/${folder}/${path}`, file]),
  ),
);

/** Answers for the app's models folder with small models, whatever is installed there. */
export function tinyModelsPlugin(): Plugin {
  return {
    name: 'tiny-speech-models',
    configureServer({ middlewares }) {
      middlewares.use('/models', ({ url = '' }, response) => {
        const file = files.get(url.split('?')[0] ?? '');
        response.statusCode = file === undefined ? 404 : 200;
        response.end(file);
      });
    },
  };
}
