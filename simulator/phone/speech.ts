import type { OnDeviceTtsPlugin, SpeechReply, SpeechRequest, SupertonicTtsPlugin } from '../../src/bridge/plugins';
import { base64Of } from '../../src/shared/base64';
import { download, type Inside, type Native, PhoneError } from './plugin';
import { speak, wavFile } from './voice';

const plugin = 'SupertonicTts';
const totalFiles = 9;

/** The phone's own voice: always there. */
export function onDeviceTts(): Native<OnDeviceTtsPlugin> {
  return { synthesize: async request => synthesize(request) };
}

/** The studio voice: its model is fetched on first use. */
export function supertonicTts(inside: Inside): Native<SupertonicTtsPlugin> {
  const downloaded = async () => (await inside.memory.read(plugin)) === true;

  async function downloadModel(): Promise<void> {
    if (await downloaded()) return;
    await download(inside, new AbortController().signal, fraction => {
      const doneFiles = Math.floor(fraction * totalFiles);
      const percent = Math.round(fraction * 100);
      inside.emit(plugin, 'supertonicDownloadProgress', { percent, doneFiles, totalFiles });
    });
    await inside.memory.write(plugin, true);
  }

  return {
    status: async () => ({ downloaded: await downloaded() }),
    downloadModel,
    deleteModel: () => inside.memory.write(plugin, false),
    async synthesize(request) {
      await downloadModel();
      return synthesize(request);
    },
  };
}

/** One sound track of all kept segments joined end to end; the cues are in seconds of the source. */
export function synthesize({ speaker, cuts }: SpeechRequest): SpeechReply {
  if (!cuts.some(({ texts }) => texts.length > 0)) throw new PhoneError('읽을 대본이 없어요.', 'NO_TEXT');
  const cues: SpeechReply['cues'] = [];
  const spoken: SpeechReply['cues'] = [];
  let joined = 0;
  for (const { start, end, texts } of cuts) {
    for (const line of linesIn(end - start, texts)) {
      cues.push({ text: line.text, start: start + line.start, end: start + line.end });
      spoken.push({ text: line.text, start: joined + line.start, end: joined + line.end });
    }
    joined += end - start;
  }
  return { duration: joined, cues, audioBase64: base64Of(wavFile(speak(spoken, joined, speaker))) };
}

const secondsPerLetter = 0.13;
const breath = 0.3;

/** The sentences one after another in a natural pace, faster when the time is short, with a breath after each. */
function linesIn(seconds: number, texts: string[]): SpeechReply['cues'] {
  const natural = texts.map(text => Math.max(0.4, text.length * secondsPerLetter));
  const needed = natural.reduce((sum, length) => sum + length + breath, 0);
  const pace = Math.min(1, seconds / needed);
  let at = 0;
  return texts.map((text, index) => {
    const start = at;
    const end = start + (natural[index] ?? 0) * pace;
    at = end + breath * pace;
    return { text, start, end };
  });
}
