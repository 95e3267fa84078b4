import type { Plugin } from 'vite';
import { tinyEmbedder } from './tiny-embedder.ts';
import { LESSON, type Speech, tinyWhisper } from './tiny-whisper.ts';

/** One token for each character, as the real model has for much of Japanese. */
const japanese = {
  language: 'ja',
  words: [...'今日は、いい天気'].map((text, index) => ({ text, start: (index + 1) / 2, end: (index + 2) / 2 })),
};

/** The same word over and over. */
const repeated = (text: string, times: number, start: number, length: number) =>
  Array.from({ length: times }, (_, index) => ({
    text,
    start: (100 * start + 100 * length * index) / 100,
    end: (100 * start + 100 * length * (index + 1)) / 100,
  }));
const korean = (...words: Speech['words']) => tinyWhisper({ language: 'ko', words });

/** The tiny models, by their folder. The first two stand in for the app's own. */
const models = {
  'onnx-community/whisper-tiny_timestamped': tinyWhisper(),
  'Xenova/multilingual-e5-small': tinyEmbedder(),
  'hears-sentences': tinyWhisper(LESSON),
  'hears-japanese': tinyWhisper(japanese),
  'goes-in-circles': korean(...repeated(' 하', 40, 1, 0.2)),
  'gets-stuck': korean({ text: ' 안녕하세요', start: 0.5, end: 1.5 }, ...repeated(' 네,', 100, 1.5, 0)),
  'makes-things-up': korean({ text: ' 구독과', start: 18, end: 22 }, ...repeated(' 좋아요', 2, 22, 0)),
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
