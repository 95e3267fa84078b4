import { releaseVideoDecoders } from '../../bridge/video-decoders';
import { isSoundless } from '../../render/recording/source-check';
import { addHiddenPlayer, loadPlayer, removePlayer, seekPlayer } from '../../render/recording/source-player';
import { raceAbort } from '../../shared/abort';
import type { RankingRow } from '../model/project-data';

export const SOURCE_UNREADABLE = '원본 영상을 읽지 못했어요. 다시 연결해주세요.';
const TIMEOUT = { seconds: 15, sentence: SOURCE_UNREADABLE };

export type SourceLoader = (sourceId: string) => Promise<Blob | undefined>;

/** The one hidden video through which all sources of a ranking play: the sound of an element can be tapped only once. */
export interface Decoder {
  readonly video: HTMLVideoElement;
  /** Settles when the video stands at this second of the row's source. A source that it holds isn't loaded again. */
  show(row: RankingRow, time: number, signal: AbortSignal): Promise<void>;
  /** Whether no source of these rows has a sound track. */
  isSoundless(rows: readonly RankingRow[]): Promise<boolean>;
  /** Lets go of the source. */
  unload(): void;
  dispose(): void;
}

export function createDecoder(loadSource: SourceLoader): Decoder {
  const video = addHiddenPlayer();
  video.dataset.rankingDecoder = '';
  /** The source that the video holds; empty while one is loading. */
  let loadedId = '';
  let address = '';

  function unload(): void {
    releaseVideoDecoders([video]);
    if (address) URL.revokeObjectURL(address);
    loadedId = address = '';
  }

  async function load({ sourceId, rank }: RankingRow, signal: AbortSignal): Promise<void> {
    const file = await raceAbort(signal, loadSource(sourceId));
    signal.throwIfAborted();
    if (!file?.size) throw new Error(`${rank}위 원본을 다시 연결해주세요.`);
    unload();
    address = URL.createObjectURL(file);
    await loadPlayer(video, address, signal, TIMEOUT);
    signal.throwIfAborted();
    loadedId = sourceId;
  }

  return {
    video,
    async show(row, time, signal) {
      signal.throwIfAborted();
      // A video that has met an error plays nothing until it is loaded anew.
      if (loadedId !== row.sourceId || video.error) await load(row, signal);
      signal.throwIfAborted();
      await seekPlayer(video, time, signal, TIMEOUT);
      signal.throwIfAborted();
    },
    async isSoundless(rows) {
      for (const sourceId of new Set(rows.map(row => row.sourceId))) {
        const file = await loadSource(sourceId);
        if (!file || !(await isSoundless(video, file))) return false;
      }
      return true;
    },
    unload,
    dispose() {
      unload();
      removePlayer(video);
    },
  };
}
