import type { BrowserContext } from 'playwright';
import { type Speech, tinyWhisper } from '../simulator/speech/tiny-whisper';

/** A sentence that begins at a second and takes 0.6 s for each word. */
export const sentence = (second: number, text: string): Speech['words'] =>
  text.split(' ').map((word, index) => {
    const at = (words: number) => (10 * second + 6 * words) / 10;
    return { text: ` ${word}`, start: at(index), end: at(index + 1) };
  });

/** The app's speech model is too large for a test: a small one that hears these words answers in its place. */
export async function installSpeechModel(visitor: BrowserContext, heard: Speech['words']): Promise<void> {
  const files = new Map(Object.entries(tinyWhisper({ language: 'ko', words: heard })));
  await visitor.route('**/models/**', (route, request) => {
    const [, path = ''] = request.url().split('/whisper-tiny_timestamped/');
    const body = files.get(path);
    return body === undefined
      ? route.fulfill({ status: 404 })
      : route.fulfill({ body: typeof body === 'string' ? body : Buffer.from(body) });
  });
}
