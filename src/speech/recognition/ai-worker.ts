// Recognises speech and picks clips, in a thread of its own that lives as long as one run.
import './local-fetch';
import { dropDownloadedModels, openEmbedder, openRecogniser } from './speech-models';
import { runHighlights } from './transcribe-run';
import type { AudioAnswer, WorkerReport, WorkerRequest } from './worker-protocol';

const post = (report: WorkerReport) => postMessage(report);

/** Takes the window of sound that the run waits for; there is never more than one. */
let answer: ((reply: AudioAnswer) => void) | undefined;

async function readAudio(start: number, end: number): Promise<Float32Array> {
  const reply = await new Promise<AudioAnswer>(resolve => {
    answer = resolve;
    post({ type: 'audio-request', start, end });
  });
  if (reply.type === 'audio-error') throw new Error(reply.message);
  return reply.audio;
}

addEventListener('message', ({ data }: MessageEvent<AudioAnswer | WorkerRequest>) => {
  if ('type' in data) answer?.(data);
  else void runHighlights(data, { post, readAudio, openRecogniser, openEmbedder, dropDownloadedModels });
});
