import type { Plugin } from 'vite';
import { tinyEmbedder } from './tiny-embedder.ts';
import { tinyWhisper } from './tiny-whisper.ts';

const japanese = {
  language: 'ja',
  words: [
    { text: '今日は', start: 0.5, end: 1.1 },
    { text: 'いい天気', start: 1.1, end: 2 },
  ],
};

/** The tiny models, by their folder. The first two stand in for the app's own. */
const models = {
  'onnx-community/whisper-tiny_timestamped': tinyWhisper(),
  'Xenova/multilingual-e5-small': tinyEmbedder(),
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
