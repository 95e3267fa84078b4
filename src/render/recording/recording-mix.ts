import type { Project } from '../../model/project';
import type { DubbingAsset } from '../../model/sound';
import { onAbort } from '../../shared/abort';
import { CodedError } from '../../shared/coded-error';
import { isMusicAlone, isVoiceSpeaking, mixLevels, type SoundMix } from './mix-levels';
import type { RecordingSound } from './recording-sound';
import { isSoundless } from './source-check';

/** The sound of a short while it is recorded. */
export interface RecordingMix {
  /** The audio tracks to record beside the picture. */
  readonly tracks: MediaStreamTrack[];
  /** Starts the music so many seconds into the short. The voice follows the player by itself. */
  startMusic(position: number): void;
  stopMusic(): void;
  /** Lets the source speak up where the voice is silent. */
  balance(): void;
}

/** What the sound of a recording is made from. */
export interface MixSource {
  player: HTMLVideoElement;
  /** The player's file, from a caller that holds it. */
  source?: Blob | string;
  sound: RecordingSound;
  voice: DubbingAsset | undefined;
  /** The project as it was before the voice became its subtitles. */
  project: Project;
  /** Seconds of kept time that have played. */
  position(): number;
}

/** Gives back what the gains of a mix and the compressor take, so that speech is recorded as loud as it was on the stage. */
const MASTER_GAIN = 1.12;

/** A compressor and a master gain that lead into a stream which can be recorded. */
function createMixBus(graph: AudioContext): { input: AudioNode; destination: MediaStreamAudioDestinationNode } {
  const input = new DynamicsCompressorNode(graph, { threshold: -24, knee: 14, ratio: 5, attack: 0.005, release: 0.25 });
  const destination = graph.createMediaStreamDestination();
  input.connect(new GainNode(graph, { gain: MASTER_GAIN })).connect(destination);
  return { input, destination };
}

/** The audio graph in which sounds are mixed. A player can be tapped only once, so a mixer may outlive many recordings. */
export interface Mixer {
  ctx: AudioContext;
  /** The gain of the source's own sound. */
  origGain: GainNode;
  /** Sounds that are recorded together enter here. */
  mixBus: AudioNode;
  destination: MediaStreamAudioDestinationNode;
}

export function createMixer(player: HTMLVideoElement): Mixer {
  const ctx = new AudioContext();
  const { input: mixBus, destination } = createMixBus(ctx);
  const origGain = new GainNode(ctx);
  ctx.createMediaElementSource(player).connect(origGain);
  return { ctx, origGain, mixBus, destination };
}

/** A mixer for one recording, closed when the signal aborts; nothing where the platform mixes no sound. */
export function createTemporaryMixer(player: HTMLVideoElement, signal: AbortSignal): Mixer | undefined {
  if (typeof AudioContext !== 'function') return undefined;
  const mixer = createMixer(player);
  onAbort(signal, () => mixer.ctx.close());
  return mixer;
}

/** Milliseconds that a device has to start its sound. */
const RESUME_TIMEOUT = 8000;
/** Milliseconds that a recording without sound waits for it: its file has a silent track where the device can make one. */
const SILENT_TIMEOUT = 1000;
const NO_SOUND_OUTPUT = '기기의 소리 출력을 시작하지 못했어요. 스피커나 이어폰 연결을 확인하고 다시 시도해주세요.';

/** Starts an audio graph, or fails with a sentence: on a device without a sound output, `resume` never answers. */
export function resumeSound(ctx: AudioContext, timeout = RESUME_TIMEOUT): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new CodedError(NO_SOUND_OUTPUT, 'speaker')), timeout);
    ctx
      .resume()
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

const silence: RecordingMix = { tracks: [], startMusic() {}, stopMusic() {}, balance() {} };

/** Mixes the sound of the source with voice and music, and lets everything go when the signal aborts. */
export async function createRecordingMix(
  { player, source, sound, voice, project, position }: MixSource,
  mixer: Mixer | undefined,
  signal: AbortSignal,
): Promise<RecordingMix> {
  const hasMusic = sound.hasActiveBgm(project);
  const hasOtherSound = Boolean(voice) || !(await isSoundless(player, source));
  const mix: SoundMix = {
    voice: Boolean(voice),
    keepsSpeech: Boolean(voice?.cues.length) && sound.keepsOriginalSpeech(project),
    music: hasMusic,
    // Music that is mixed with no sound has nothing to make room for.
    musicReplaces: sound.isOriginalMutedByBgm(project) || (hasMusic && !hasOtherSound),
    volume: project.bgm?.volume ?? 0,
    isSong: project.recommendKind === 'music',
  };
  const dubbing = voice && (await sound.createDubbingAudio(voice));
  onAbort(signal, () => dubbing?.close());
  if (!mixer) return silence;
  const { ctx, origGain, mixBus, destination } = mixer;
  const entry = isMusicAlone(mix) ? destination : mixBus;
  const music = await sound.createBgmController(ctx, project.bgm, { captureDest: entry, record: true });
  onAbort(signal, () => music?.dispose());
  const hasSound = hasMusic || hasOtherSound;
  try {
    await resumeSound(ctx, hasSound ? RESUME_TIMEOUT : SILENT_TIMEOUT);
  } catch (error) {
    if (hasSound) throw error;
    return silence;
  }
  // Another recording may be using the mixer by now.
  if (signal.aborted) throw signal.reason;

  const isSpeaking = () => !mix.keepsSpeech || isVoiceSpeaking(voice?.cues ?? [], player.currentTime);
  let wasSpeaking = isSpeaking();
  const levels = mixLevels(mix, wasSpeaking);
  setGain(origGain, levels.original);
  origGain.connect(entry);
  onAbort(signal, () => {
    origGain.disconnect(entry);
    setGain(origGain, 1);
  });
  player.muted = !levels.original;
  music?.setVolume(levels.music);
  if (dubbing) {
    const voiceGain = new GainNode(ctx, { gain: levels.voice });
    ctx.createMediaStreamSource(dubbing.stream).connect(voiceGain).connect(mixBus);
    onAbort(signal, () => voiceGain.disconnect());
    onAbort(signal, sound.followDubbingPlayback(player, dubbing, position));
  }
  return {
    // The tracks are copies: the recording ends them, and the mixer may go on.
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
