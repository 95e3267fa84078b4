import type { Project } from '../../model/project';
import type { DubbingAsset } from '../../model/sound';
import { atEnd } from '../../shared/lifetime';
import { createMixBus, isVoiceSpeaking, mixLevels, type SoundMix } from './recording-recipe';
import type { RecordingSound } from './recording-sound';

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

export interface MixSource {
  player: HTMLVideoElement;
  sound: RecordingSound;
  voice: DubbingAsset | undefined;
  /** As it was before the voice became its subtitles. */
  project: Project;
  /** Seconds of kept time. */
  position(): number;
}

/** Where sounds are mixed. The sound of a player can be tapped only once, so a desk may outlive many recordings. */
export interface MixDesk {
  ctx: AudioContext;
  /** Sound of the source. */
  origGain: GainNode;
  /** Everything that is recorded enters here. */
  mixBus: AudioNode;
  destination: MediaStreamAudioDestinationNode;
}

export function openDesk(player: HTMLVideoElement): MixDesk {
  const ctx = new AudioContext();
  const { input: mixBus, destination } = createMixBus(ctx);
  const origGain = new GainNode(ctx);
  ctx.createMediaElementSource(player).connect(origGain).connect(mixBus);
  return { ctx, origGain, mixBus, destination };
}

/** A desk for one recording; nothing where the platform mixes no sound. */
export function openOwnDesk(player: HTMLVideoElement, life: AbortSignal): MixDesk | undefined {
  if (typeof AudioContext !== 'function') return undefined;
  const desk = openDesk(player);
  atEnd(life, () => desk.ctx.close());
  return desk;
}

const silence: RecordingMix = { tracks: [], startMusic() {}, stopMusic() {}, balance() {} };

/** Mixes the sound of the source with voice and music, and lets everything go at the end of `life`. */
export async function createRecordingMix(
  { player, sound, voice, project, position }: MixSource,
  desk: MixDesk | undefined,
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
  if (!desk) return silence;
  const { ctx, origGain, mixBus, destination } = desk;
  const music = await sound.createBgmController(ctx, project.bgm, { captureDest: mixBus, record: true });
  atEnd(life, () => music?.dispose());
  await ctx.resume();
  // Another recording may be on the desk by now.
  if (life.aborted) throw life.reason;

  const isSpeaking = () => !mix.keepsSpeech || isVoiceSpeaking(voice?.cues ?? [], player.currentTime);
  let wasSpeaking = isSpeaking();
  const levels = mixLevels(mix, wasSpeaking);
  setGain(origGain, levels.original);
  atEnd(life, () => setGain(origGain, 1));
  player.muted = !levels.original;
  music?.setVolume(levels.music);
  if (dubbing) {
    const voiceGain = new GainNode(ctx, { gain: levels.voice });
    ctx.createMediaStreamSource(dubbing.stream).connect(voiceGain).connect(mixBus);
    atEnd(life, () => voiceGain.disconnect());
    atEnd(life, sound.followDubbingPlayback(player, dubbing, position));
  }
  return {
    // Copies: the recording ends its tracks, and the desk may go on.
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

export function setGain({ gain, context }: GainNode, level: number): void {
  gain.cancelScheduledValues(context.currentTime);
  gain.setValueAtTime(level, context.currentTime);
}
