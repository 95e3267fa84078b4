import type { DubbingAsset } from '../../model/sound';
import { resumeSound } from '../../render/recording/recording-mix';
import type { DubbingAudio } from '../../render/recording/recording-sound';
import { CodedError } from '../../shared/coded-error';
import { isAtMost } from './dubbing-data';

/** The voice as a stream that can be recorded. Nothing of it reaches the speakers. */
export async function createDubbingAudio({ blob, duration }: DubbingAsset): Promise<DubbingAudio> {
  if (typeof AudioContext !== 'function') throw new CodedError('번역 음성을 재생할 수 없는 기기예요.', 'voice');
  const graph = new AudioContext();
  try {
    const sound = await graph.decodeAudioData(await blob.arrayBuffer());
    if (!isAtMost(Math.abs(sound.duration - duration), 0.03)) {
      throw new CodedError('번역 음성 파일 길이가 올바르지 않아요.', 'voice');
    }
    const destination = graph.createMediaStreamDestination();
    await resumeSound(graph);
    return dubbingAudio(sound, destination, graph);
  } catch (error) {
    // A graph that never started may never answer this either.
    graph.close().catch(() => undefined);
    throw error;
  }
}

function dubbingAudio(
  sound: AudioBuffer,
  destination: MediaStreamAudioDestinationNode,
  graph: AudioContext,
): DubbingAudio {
  const { stream } = destination;
  let playing: AudioBufferSourceNode | undefined;
  const stop = () => {
    playing?.stop();
    playing?.disconnect();
    playing = undefined;
  };
  return {
    stream,
    start(offset = 0) {
      stop();
      playing = new AudioBufferSourceNode(graph, { buffer: sound });
      playing.connect(destination);
      playing.start(0, offset);
    },
    stop,
    async close() {
      stop();
      for (const track of stream.getTracks()) track.stop();
      await graph.close();
    },
  };
}

/**
 * Stops the voice whenever the player stands still and starts it again at `position`, in seconds of kept time. Answers
 * how to let go.
 */
export function followDubbingPlayback(
  player: HTMLMediaElement,
  voice: DubbingAudio | undefined,
  position: () => number,
): () => void {
  const following = new AbortController();
  const listen = { signal: following.signal };
  if (voice) {
    for (const event of ['waiting', 'pause', 'seeking']) player.addEventListener(event, () => voice.stop(), listen);
    player.addEventListener('playing', () => voice.start(position()), listen);
  }
  return () => following.abort();
}
