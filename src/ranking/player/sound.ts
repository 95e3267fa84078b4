import { hasActiveBgm } from '../../audio/music/bgm-data';
import { createBgmController } from '../../audio/music/bgm-player';
import { resumeSound } from '../../render/recording/recording-mix';
import { onAbort, raceAbort } from '../../shared/abort';
import { playsSourceSound } from '../model/fit-data';
import type { RankingProject } from '../model/project-data';

/** The sound of one run. It falls silent when the run's signal aborts. */
export interface RunSound {
  /** What a recording takes in; a preview has no tracks. */
  readonly tracks: MediaStreamTrack[];
  setSourceGain(gain: number): void;
  /** Starts the music at this second of the finished video. */
  startMusic(time: number): void;
  stopMusic(): void;
}

export interface RankingSound {
  /**
   * Wakes the graph for a run. A recording is not heard. Fails with a sentence when its sound can't be played;
   * `isSoundless` is then asked whether its scenes have any.
   */
  open(
    project: RankingProject,
    record: boolean,
    signal: AbortSignal,
    isSoundless: () => Promise<boolean>,
  ): Promise<RunSound>;
  /** Settles when the graph has gone to rest after the runs that have ended. */
  rested(): Promise<unknown>;
  dispose(): void;
}

const nothing = () => undefined;
const SILENCE: RunSound = { tracks: [], setSourceGain: nothing, startMusic: nothing, stopMusic: nothing };

function createGraph(video: HTMLVideoElement) {
  const context = new AudioContext();
  const source = context.createMediaElementSource(video);
  const recorded = context.createMediaStreamDestination();
  const capture = new GainNode(context, { gain: 0 });
  const monitor = new GainNode(context, { gain: 0 });
  source.connect(capture).connect(recorded);
  source.connect(monitor).connect(context.destination);
  return { context, recorded, capture, monitor };
}

/** The video's sound and the music, led to the recording and to the speaker. The graph is made on first use. */
export function createRankingSound(video: HTMLVideoElement): RankingSound {
  let graph: ReturnType<typeof createGraph> | undefined;
  let suspension: Promise<unknown> = Promise.resolve();

  const open: RankingSound['open'] = async (project, record, signal, isSoundless) => {
    signal.throwIfAborted();
    video.muted = !playsSourceSound(project);
    if (typeof AudioContext !== 'function') {
      if (!video.muted || hasActiveBgm(project)) throw new Error('이 브라우저에서 소리를 사용할 수 없어요.');
      return SILENCE;
    }
    graph ??= createGraph(video);
    const { context, recorded, capture, monitor } = graph;
    const setSourceGain = (gain: number) => {
      capture.gain.value = gain;
      monitor.gain.value = record ? 0 : gain;
    };
    const tracks = record ? recorded.stream.getAudioTracks().map(track => track.clone()) : [];
    onAbort(signal, () => {
      setSourceGain(0);
      for (const track of tracks) track.stop();
      suspension = suspension.then(() => context.suspend()).catch(nothing);
    });
    // A suspension that came late would silence this run.
    await raceAbort(signal, suspension);
    signal.throwIfAborted();
    try {
      await raceAbort(signal, resumeSound(context));
    } catch (error) {
      if (signal.aborted || hasActiveBgm(project) || !(await raceAbort(signal, isSoundless()))) throw error;
      return SILENCE;
    }
    const outputs = { captureDest: recorded, monitorDest: context.destination, record };
    const loading = createBgmController(context, project.bgm, outputs);
    onAbort(signal, async () => (await loading)?.dispose());
    const music = await raceAbort(signal, loading);
    return { tracks, setSourceGain, startMusic: time => music?.start(time), stopMusic: () => music?.stop() };
  };

  return {
    open,
    rested: () => suspension,
    dispose() {
      graph?.context.close().catch(nothing);
    },
  };
}
