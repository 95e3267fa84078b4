import { assertDisplayTranslation } from '../../language/display-projection';
import { canRecord } from '../../render/recording/file-recorder';
import { createFramePacer } from '../../render/recording/pacing';
import { abortError, isAbort, raceAbort } from '../../shared/abort';
import { clamp } from '../../timeline/times';
import { drawRankCard } from '../draw/card';
import { drawScene, type ViewMode } from '../draw/scene';
import { rankCardSettings } from '../model/cards-data';
import { type RankingProject, type RankingRow, rankingRows } from '../model/project-data';
import { ownScene } from '../model/scene-edit-data';
import { rankingSummary } from '../model/summary-data';
import { type RankingSegment, rankingTimeline } from '../model/timeline-data';
import { createDecoder, type SourceLoader } from './decoder';
import { loadCardFont, loadSceneFonts } from './fonts';
import { playTimeline } from './playback';
import type { RankingRenderResult } from './recording';
import { createRankingSound } from './sound';

/** Where a run is. Times are seconds of the finished video. */
export interface RankingFrame {
  row: RankingRow;
  kind: RankingSegment['kind'];
  time: number;
  total: number;
}

export interface PlayOptions {
  record?: boolean;
  /** Hears how much has played, from 0 to 1. */
  onProgress?(fraction: number): void;
  /** The second of the finished video at which a preview begins. */
  startTime?: number;
  /** What a preview shows of its scenes. */
  viewMode?: ViewMode;
  /** The row whose scene a preview plays alone, as the finished video shows it. */
  rowId?: string;
}

/**
 * Shows and records a ranking, one run at a time: each call stops the one before, and so does hiding the page. A run
 * that is stopped ends in an `AbortError`; every other failure carries its sentence, that of a recording which the page
 * was hidden from among them.
 */
export interface RankingPlayer {
  /** Draws the row at a second of its source; a card counts from the row's start. Silent when stopped, idle while recording. */
  still(
    project: RankingProject,
    row: RankingRow,
    time?: number,
    options?: { kind?: RankingSegment['kind']; viewMode?: ViewMode },
  ): Promise<void>;
  /** Records the ranking in real time, unheard. */
  play(project: RankingProject, options: PlayOptions & { record: true }): Promise<RankingRenderResult>;
  /** Plays the ranking as a preview. */
  play(project: RankingProject, options?: PlayOptions): Promise<RankingRenderResult | undefined>;
  /** Runs the row's card from `startTime` seconds into it, once or until it is stopped. */
  playCard(project: RankingProject, row: RankingRow, options?: { startTime?: number; loop?: boolean }): Promise<void>;
  stop(): void;
  /** Stops and frees the decoder; the next use loads its source again. */
  release(): void;
  /** A recording runs. */
  readonly rendering: boolean;
  /** Ends the player for good: whatever is asked of it later ends as a stop. */
  dispose(): void;
}

const STOPPED = '중지했어요.';
const HIDDEN = '앱이 화면에서 사라져 영상 제작이 중단됐어요. 앱을 화면에 열어둔 채 다시 만들어주세요.';

export function createRankingPlayer(
  screen: HTMLCanvasElement,
  loadSource: SourceLoader,
  onFrame?: (frame: RankingFrame) => void,
): RankingPlayer {
  const decoder = createDecoder(loadSource);
  const sound = createRankingSound(decoder.video);
  const life = new AbortController();
  let current: { run: AbortController; record: boolean } | undefined;

  function stop(reason: Error = abortError(STOPPED)): void {
    current?.run.abort(reason);
    current = undefined;
    decoder.video.pause();
  }

  /** A run lets go of all it holds at the moment that it is aborted, so it has nothing to clean up under its successor. */
  async function runAlone<Result>(record: boolean, work: (run: AbortController) => Promise<Result>): Promise<Result> {
    stop();
    if (life.signal.aborted) throw abortError(STOPPED);
    const run = new AbortController();
    current = { run, record };
    try {
      return await work(run);
    } finally {
      if (current?.run === run) stop();
    }
  }

  const still: RankingPlayer['still'] = async (project, row, time = row.start || 0, options = {}) => {
    if (current?.record) return;
    const { kind = 'scene', viewMode = 'design' } = options;
    try {
      await runAlone(false, async ({ signal }) => {
        await raceAbort(signal, kind === 'card' ? loadCardFont(project) : loadSceneFonts(project, [row]));
        if (kind === 'scene' && row.sourceId) await decoder.show(row, time, signal);
        signal.throwIfAborted();
        if (kind === 'card') drawRankCard(screen, project, row, time - row.start);
        else drawScene(screen, project, row, row.sourceId ? decoder.video : undefined, 0, viewMode);
      });
    } catch (error) {
      if (!isAbort(error)) throw error;
    }
  };

  function play(project: RankingProject, options: PlayOptions & { record: true }): Promise<RankingRenderResult>;
  function play(project: RankingProject, options?: PlayOptions): Promise<RankingRenderResult | undefined>;
  async function play(project: RankingProject, { record = false, onProgress, ...preview }: PlayOptions = {}) {
    if (record) {
      const edits = rankingRows(project).flatMap(row => ownScene(row) ?? []);
      for (const texts of [project, ...edits]) assertDisplayTranslation(texts);
    }
    stop();
    const { startTime = 0, viewMode = 'design', rowId }: PlayOptions = record ? {} : preview;
    const { errors, rows } = rankingSummary(project, { allowSinglePreview: !record, rowId });
    if (errors[0]) throw new Error(errors[0]);
    if (document.hidden) throw new Error('앱을 화면에 열어주세요.');
    if (record && !canRecord()) throw new Error('이 브라우저는 영상 만들기를 지원하지 않아요.');
    const { total } = rankingSummary(project);
    const onPaint = ({ row, kind }: RankingSegment, time: number) => {
      onFrame?.({ row, kind, time, total });
      onProgress?.(Math.min(1, time / total));
    };
    const playback = { project, rows, total, rowId, record, viewMode, screen, decoder, sound, onPaint };
    try {
      return await runAlone(record, run => playTimeline({ ...playback, startTime: Math.max(0, startTime || 0) }, run));
    } finally {
      await sound.rested();
    }
  }

  const playCard: RankingPlayer['playCard'] = (project, row, { startTime = 0, loop = false } = {}) =>
    runAlone(false, async ({ signal }) => {
      const { duration } = rankCardSettings(project);
      const card = rankingTimeline(project).find(segment => segment.kind === 'card' && segment.row.id === row.id);
      const total = rankingSummary(project).total || duration;
      await raceAbort(signal, loadCardFont(project));
      const began = performance.now();
      const pacer = createFramePacer(signal);
      for (let isDone = false; !isDone; ) {
        signal.throwIfAborted();
        const elapsed = clamp(startTime || 0, 0, duration) + (performance.now() - began) / 1000;
        const local = loop ? elapsed % duration : Math.min(duration, elapsed);
        isDone = !loop && elapsed >= duration;
        if (isDone || pacer.isNewFrame) {
          drawRankCard(screen, project, row, local);
          onFrame?.({ row, kind: 'card', time: (card?.offset ?? 0) + local, total });
        }
        if (!isDone) await pacer.nextPaint();
      }
    });

  const stopWhenHidden = () => {
    if (document.hidden) stop(current?.record ? new Error(HIDDEN) : undefined);
  };
  document.addEventListener('visibilitychange', stopWhenHidden, { signal: life.signal });
  return {
    still,
    play,
    playCard,
    stop: () => stop(),
    release() {
      stop();
      decoder.unload();
    },
    get rendering() {
      return current?.record ?? false;
    },
    dispose() {
      life.abort();
      stop();
      decoder.dispose();
      sound.dispose();
    },
  };
}
