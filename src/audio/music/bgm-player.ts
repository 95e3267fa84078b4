import type { BgmSettings } from '../../model/sound';
import type { BgmController, BgmOutputs } from '../../render/recording/recording-sound';
import { normalizeBgm } from './bgm-data';
import { decodeMusic, loadCustomBgm, UNREADABLE_MUSIC } from './bgm-store';
import { synthesizePresetBuffer } from './bgm-synth';

async function loadBgmBuffer(
  graph: BaseAudioContext,
  { preset, customId }: BgmSettings,
): Promise<AudioBuffer | undefined> {
  if (preset === 'none') return undefined;
  return preset === 'custom' ? decodeCustomBgm(graph, customId) : synthesizePresetBuffer(graph, preset);
}

async function decodeCustomBgm(graph: BaseAudioContext, id: string | undefined): Promise<AudioBuffer> {
  const track = await loadCustomBgm(id).catch(() => {
    throw new Error(UNREADABLE_MUSIC);
  });
  if (!track?.blob?.size) throw new Error('선택한 내 음악 파일을 찾지 못했어요. 음악 파일을 다시 선택해주세요.');
  return decodeMusic(graph, track.blob);
}

const QUIETEST = 0.02;
const clampLevel = (level: number) => Math.min(1, Math.max(QUIETEST, level));

/**
 * Music in a loop on the caller's graph, silent until it is started; nothing when there is no music. Fails with a
 * sentence when an imported track is gone or can't be read.
 */
export async function createBgmController(
  graph: BaseAudioContext | undefined,
  settings: BgmSettings | undefined,
  { captureDest, monitorDest, record = false }: BgmOutputs = {},
): Promise<BgmController | undefined> {
  const bgm = normalizeBgm(settings);
  const buffer = graph && (await loadBgmBuffer(graph, bgm));
  if (!graph || !buffer?.duration) return undefined;

  const music = new GainNode(graph, { gain: bgm.volume });
  const monitor = monitorDest && new GainNode(graph, { gain: record ? 0 : 1 });
  if (captureDest) music.connect(captureDest);
  if (monitorDest && monitor) music.connect(monitor).connect(monitorDest);
  let source: AudioBufferSourceNode | undefined;

  const stop = () => {
    source?.stop();
    source?.disconnect();
    source = undefined;
  };
  return {
    duration: buffer.duration,
    start(offset = 0) {
      stop();
      source = new AudioBufferSourceNode(graph, { buffer, loop: true });
      source.connect(music);
      source.start(0, loopOffset(offset, buffer.duration));
    },
    stop,
    setVolume(level) {
      if (!Number.isFinite(level)) return;
      music.gain.cancelScheduledValues(graph.currentTime);
      music.gain.setValueAtTime(clampLevel(level), graph.currentTime);
    },
    setVolumeSmooth(level, timeConstant) {
      if (!Number.isFinite(level)) return;
      music.gain.setTargetAtTime(clampLevel(level), graph.currentTime, Math.max(0.02, timeConstant || 0.18));
    },
    setMuted(muted) {
      if (monitor) monitor.gain.value = record || muted ? 0 : 1;
    },
    dispose() {
      stop();
      music.disconnect();
      monitor?.disconnect();
    },
  };
}

function loopOffset(offset: number, duration: number): number {
  return Number.isFinite(offset) ? ((offset % duration) + duration) % duration : 0;
}

/** Plays one track at a time. A load that ends after a later `play`, `stop` or `dispose` stays silent. */
export interface BgmPreviewPlayer {
  readonly isPlaying: boolean;
  /**
   * Plays this music, and answers whether it plays now. Fails with a sentence when an imported track is gone or can't
   * be read.
   */
  play(settings: BgmSettings | undefined, offset?: number): Promise<boolean>;
  /** Starts or stops this music, and answers whether it has started. */
  toggle(settings: BgmSettings | undefined): Promise<boolean>;
  setVolume(level: number): void;
  stop(): void;
  /** Ends the player for good: it never plays again. */
  dispose(): void;
}

/** Makes a player whose music is heard but never recorded, on a graph of its own. */
export function createBgmPreviewPlayer({
  onStateChange,
}: {
  onStateChange?(playing: boolean): void;
} = {}): BgmPreviewPlayer {
  let graph: AudioContext | undefined;
  let playing: { key: string; controller: BgmController } | undefined;
  let volume = 0;
  let disposed = false;
  /** Counts what the user asked for: what was loaded for an earlier wish is thrown away. */
  let wish = 0;

  const silence = () => {
    if (!playing) return;
    playing.controller.dispose();
    playing = undefined;
    onStateChange?.(false);
  };

  const start = async (bgm: BgmSettings, offset: number | undefined, isWanted: () => boolean): Promise<boolean> => {
    const key = keyOf(bgm);
    if (playing?.key !== key) silence();
    if (bgm.preset === 'none' || disposed || typeof AudioContext !== 'function') return false;
    volume = bgm.volume;
    graph ??= new AudioContext();
    // Phones wake a graph only within the tap, so this comes before the loading.
    if (graph.state !== 'running') await graph.resume();
    if (!isWanted()) return false;
    const isNew = !playing;
    const controller =
      playing?.controller ?? (await createBgmController(graph, bgm, { monitorDest: graph.destination }));
    if (!controller || !isWanted()) {
      controller?.dispose();
      return false;
    }
    playing = { key, controller };
    controller.setVolume(volume);
    controller.start(offset);
    if (isNew) onStateChange?.(true);
    return true;
  };

  const player: BgmPreviewPlayer = {
    get isPlaying() {
      return Boolean(playing);
    },
    async play(settings, offset) {
      const mine = ++wish;
      try {
        return await start(normalizeBgm(settings), offset, () => mine === wish);
      } catch (error) {
        if (mine !== wish) return false;
        throw error;
      }
    },
    async toggle(settings) {
      if (playing?.key !== keyOf(normalizeBgm(settings))) return player.play(settings);
      player.stop();
      return false;
    },
    setVolume(level) {
      volume = level;
      playing?.controller.setVolume(level);
    },
    stop() {
      wish++;
      silence();
    },
    dispose() {
      disposed = true;
      player.stop();
      graph?.close().catch(() => undefined);
    },
  };
  return player;
}

function keyOf({ preset, customId = '' }: BgmSettings): string {
  return preset === 'custom' ? `${preset}:${customId}` : preset;
}
