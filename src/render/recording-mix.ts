import type { Project } from '../model/project';
import type { DubbingAsset } from '../model/sound';
import { atEnd } from './lifetime';
import { createMixBus, isVoiceSpeaking, mixLevels, type SoundMix } from './recording-recipe';
import type { DubbingAudio, RecordingSound } from './recording-sound';

/** The sound of a short while it is recorded. */
export interface RecordingMix {
  /** To be recorded beside the picture. */
  readonly tracks: MediaStreamTrack[];
  /** `position`: seconds into the short. The voice follows the player by itself. */
  startMusic(position: number): void;
  stopMusic(): void;
  /** Lets the source speak up where the voice is silent. */
  balance(): void;
}

interface MixSource {
  player: HTMLVideoElement;
  sound: RecordingSound;
  voice: DubbingAsset | undefined;
  /** As it was before the voice became its subtitles. */
  project: Project;
  /** Seconds of kept time. */
  position(): number;
}

/** Lets everything go at the end of `life`. */
export async function createRecordingMix(
  { player, sound, voice, project, position }: MixSource,
  life: AbortSignal,
): Promise<RecordingMix> {
  const mix: SoundMix = {
    voice: Boolean(voice),
    keepsSpeech: Boolean(voice?.cues.length) && sound.keepsOriginalSpeech(project),
    music: sound.hasActiveBgm(project),
    musicReplaces: sound.isOriginalMutedByBgm(project),
    volume: project.bgm?.volume ?? 0,
  };
  const dubbing = voice && (await sound.createDubbingAudio(voice));
  atEnd(life, () => dubbing?.close());
  atEnd(life, sound.followDubbingPlayback(player, dubbing, position));
  if (typeof AudioContext !== 'function') return { ...silent, tracks: loneVoice(mix, dubbing) };

  const graph = new AudioContext();
  atEnd(life, () => graph.close());
  const bus = createMixBus(graph);
  const isSpeaking = () => !mix.keepsSpeech || isVoiceSpeaking(voice?.cues ?? [], player.currentTime);
  let wasSpeaking = isSpeaking();
  const levels = mixLevels(mix, wasSpeaking);
  if (dubbing) {
    const voiceGain = new GainNode(graph, { gain: levels.voice });
    graph.createMediaStreamSource(dubbing.stream).connect(voiceGain).connect(bus.input);
  }
  const original = new GainNode(graph, { gain: levels.original });
  if (levels.original) graph.createMediaElementSource(player).connect(original).connect(bus.input);
  player.muted = !levels.original;
  const music = await sound.createBgmController(graph, project.bgm, { captureDest: bus.input, record: true });
  atEnd(life, () => music?.dispose());
  music?.setVolume(levels.music);
  await graph.resume();
  return {
    tracks: bus.destination.stream.getAudioTracks(),
    startMusic: position => music?.start(position),
    stopMusic: () => music?.stop(),
    balance() {
      if (wasSpeaking === isSpeaking()) return;
      wasSpeaking = !wasSpeaking;
      const now = mixLevels(mix, wasSpeaking);
      original.gain.setTargetAtTime(now.original, graph.currentTime, 0.35);
      music?.setVolumeSmooth(now.music, 0.4);
    },
  };
}

const silent = { startMusic() {}, stopMusic() {}, balance() {} };

/** Without an audio graph nothing can be mixed: only a voice that is heard alone can be recorded. */
function loneVoice({ music, keepsSpeech }: SoundMix, dubbing: DubbingAudio | undefined): MediaStreamTrack[] {
  return dubbing && !music && !keepsSpeech ? dubbing.stream.getAudioTracks() : [];
}
