import { recordingSound } from '../../audio/music-and-voice';
import {
  createMixer,
  createRecordingMix,
  type MixSource,
  type RecordingMix,
  setGain,
} from '../../render/recording/recording-mix';
import { onAbort } from '../../shared/abort';
import type { EditorAudioGraph, EditorState } from '../core/state';

/**
 * The graph through which the stage is heard from the first export on. Phones give sound only to a graph that was woken
 * in a tap, so this is called before anything is awaited.
 */
export function wakeStageSound(editor: EditorState, video: HTMLVideoElement): EditorAudioGraph {
  const graph = editor.audio ?? stageGraph(video);
  void graph.ctx.resume();
  if (editor.audio) return graph;
  // It falls asleep when the app is hidden, and with it the stage.
  editor.on(video, 'play', () => graph.ctx.resume());
  editor.audio = graph;
  return graph;
}

function stageGraph(video: HTMLVideoElement): EditorAudioGraph {
  const mixer = createMixer(video);
  const monitorGain = new GainNode(mixer.ctx);
  mixer.origGain.connect(monitorGain).connect(mixer.ctx.destination);
  return { ...mixer, monitorGain };
}

/** Takes the stage's sound away from the speakers and records it with voice and music, until the signal aborts. */
export async function createExportSound(
  source: Omit<MixSource, 'sound'>,
  graph: EditorAudioGraph,
  signal: AbortSignal,
): Promise<RecordingMix> {
  const mix = await createRecordingMix({ ...source, sound: recordingSound }, graph, signal);
  if (signal.aborted) throw signal.reason;
  setGain(graph.monitorGain, 0);
  onAbort(signal, () => setGain(graph.monitorGain, 1));
  return mix;
}
