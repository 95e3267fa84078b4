import { recordingSound } from '../audio/recording-sound';
import type { Project } from '../model/project';
import type { DubbingAsset } from '../model/sound';
import { atEnd } from '../render/lifetime';
import { createMixBus, isVoiceSpeaking, mixLevels, type SoundMix } from '../render/recording-recipe';
import type { EditorAudioGraph, EditorState } from './state';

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
  const ctx = new AudioContext();
  const { input: mixBus, destination } = createMixBus(ctx);
  const origGain = new GainNode(ctx);
  const monitorGain = new GainNode(ctx);
  ctx.createMediaElementSource(video).connect(origGain);
  origGain.connect(mixBus);
  origGain.connect(monitorGain).connect(ctx.destination);
  return { ctx, origGain, monitorGain, mixBus, destination };
}

export interface ExportSound {
  /** To be recorded beside the picture. */
  readonly tracks: MediaStreamTrack[];
  /** `position`: seconds into the short. The voice follows the stage by itself. */
  startMusic(position: number): void;
  stopMusic(): void;
  /** Lets the source speak up where the voice is silent. */
  balance(): void;
}

interface ExportSoundSource {
  video: HTMLVideoElement;
  graph: EditorAudioGraph;
  voice: DubbingAsset | undefined;
  /** As it was before the voice became its subtitles. */
  project: Project;
  /** Seconds of kept time. */
  position(): number;
}

/** Takes the stage's sound away from the speakers and records it with voice and music, until the end of `life`. */
export async function createExportSound(
  { video, graph, voice, project, position }: ExportSoundSource,
  life: AbortSignal,
): Promise<ExportSound> {
  const { ctx, origGain, monitorGain, mixBus, destination } = graph;
  const mix: SoundMix = {
    voice: Boolean(voice),
    keepsSpeech: Boolean(voice?.cues.length) && recordingSound.keepsOriginalSpeech(project),
    music: recordingSound.hasActiveBgm(project),
    musicReplaces: recordingSound.isOriginalMutedByBgm(project),
    volume: project.bgm?.volume ?? 0,
  };
  const dubbing = voice && (await recordingSound.createDubbingAudio(voice));
  atEnd(life, () => dubbing?.close());
  const music = await recordingSound.createBgmController(ctx, project.bgm, { captureDest: mixBus, record: true });
  atEnd(life, () => music?.dispose());
  await ctx.resume();
  if (life.aborted) throw life.reason;

  const isSpeaking = () => !mix.keepsSpeech || isVoiceSpeaking(voice?.cues ?? [], video.currentTime);
  let wasSpeaking = isSpeaking();
  const levels = mixLevels(mix, wasSpeaking);
  setGain(origGain, levels.original);
  setGain(monitorGain, 0);
  atEnd(life, () => {
    setGain(origGain, 1);
    setGain(monitorGain, 1);
  });
  video.muted = !levels.original;
  music?.setVolume(levels.music);
  if (dubbing) {
    const voiceGain = new GainNode(ctx, { gain: levels.voice });
    ctx.createMediaStreamSource(dubbing.stream).connect(voiceGain).connect(mixBus);
    atEnd(life, () => voiceGain.disconnect());
    atEnd(life, recordingSound.followDubbingPlayback(video, dubbing, position));
  }
  return {
    // Copies: the recording ends its tracks, and the graph goes on.
    tracks: destination.stream.getAudioTracks().map(track => track.clone()),
    startMusic: position => music?.start(position),
    stopMusic: () => music?.stop(),
    balance() {
      if (wasSpeaking === isSpeaking()) return;
      wasSpeaking = !wasSpeaking;
      const now = mixLevels(mix, wasSpeaking);
      origGain.gain.setTargetAtTime(now.original, ctx.currentTime, 0.35);
      music?.setVolumeSmooth(now.music, 0.4);
    },
  };
}

function setGain({ gain, context }: GainNode, level: number): void {
  gain.cancelScheduledValues(context.currentTime);
  gain.setValueAtTime(level, context.currentTime);
}
