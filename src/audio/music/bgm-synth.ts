import type { BgmTrackId } from '../../model/sound';
import type { BgmOrder, BgmSamples } from './bgm-worker';

/** The loops that were made, by sample rate and track. Every graph of a rate shares them. */
const buffers = new Map<string, Promise<AudioBuffer>>();

/** The loop of a track, made once for each sample rate without holding up the page. */
export function synthesizePresetBuffer({ sampleRate }: BaseAudioContext, track: BgmTrackId): Promise<AudioBuffer> {
  const key = `${sampleRate}:${track}`;
  const known = buffers.get(key);
  if (known) return known;
  const made = synthesize({ track, sampleRate });
  buffers.set(key, made);
  made.catch(() => buffers.delete(key));
  return made;
}

async function synthesize(order: BgmOrder): Promise<AudioBuffer> {
  const [left, right] = await orderSamples(order);
  const buffer = new AudioBuffer({ length: left.length, numberOfChannels: 2, sampleRate: order.sampleRate });
  buffer.copyToChannel(left, 0);
  buffer.copyToChannel(right, 1);
  return buffer;
}

function orderSamples(order: BgmOrder): Promise<BgmSamples> {
  const worker = new Worker(new URL('./bgm-worker.ts', import.meta.url), { type: 'module' });
  const samples = new Promise<BgmSamples>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<BgmSamples>) => resolve(data);
    worker.onerror = () => reject(new Error('배경음악을 만들지 못했어요. 다시 시도해주세요.'));
  });
  worker.postMessage(order);
  return samples.finally(() => worker.terminate());
}
