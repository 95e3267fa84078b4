import { MAX_SOURCE_BYTES, MAX_SOURCE_SECONDS } from '../../bridge/media-limits';
import { SOUND_UNREADABLE } from '../../render/recording/source-check';
import { inspectSource, type SourceFacts } from '../../render/recording/source-player';
import { throwIfAborted } from '../../shared/abort';
import { codeOf } from '../../shared/coded-error';
import { LONGEST_SECONDS, tenthBelow } from '../../timeline/times';
import { changedVisibly } from '../core/edits';
import { stop } from '../core/stage';
import { activeRow, isOnProject, rowWithId, type Studio } from '../core/state';
import { beginTexts, isChosenFile, linkedTitle, titleFrom } from '../model/copy-data';
import { RANKING_SHORT_MAX_SECONDS } from '../model/summary-data';
import { rankingSaveSource } from '../store/ranking-store';

const STOPPED = '중지했어요.';
const TOO_LONG = '원본은 6시간 이하의 재생 가능한 영상으로 선택해주세요.';

export const isVideoFile = (file: Blob | undefined): file is Blob =>
  file instanceof Blob && file.size > 0 && file.type.startsWith('video/');

/** Length and picture size of a file that can be a scene. Any other fails with a sentence. */
export async function metadata(file: Blob | undefined, signal: AbortSignal): Promise<SourceFacts> {
  if (!isVideoFile(file)) throw new Error('동영상 파일을 선택해주세요.');
  if (file.size > MAX_SOURCE_BYTES) throw new Error('원본은 2GB 이하로 선택해주세요.');
  const facts = await inspectSource(file, signal).catch(error => {
    throwIfAborted(signal, STOPPED);
    const code = codeOf(error);
    if (code === 'start' || code === 'picture') throw error;
    throw new Error(code === 'length' ? TOO_LONG : '영상 길이를 확인하지 못했어요. MP4 파일로 다시 선택해주세요.');
  });
  if (facts.duration > MAX_SOURCE_SECONDS) throw new Error(TOO_LONG);
  return facts;
}

export async function storeSource(sourceId: string, file: Blob): Promise<void> {
  await rankingSaveSource(sourceId, file).catch(cause => {
    throw new Error('원본을 보관하지 못했어요. 기기 저장 공간을 확인해주세요.', { cause });
  });
}

export interface AttachOptions {
  /** The id under which the file is stored; a new one when absent. */
  key?: string;
  /** The file was read from the store under `key`, and isn't written again. */
  isStored?: boolean;
  /** The row that gets the file; the active one when absent. */
  rowId?: string;
  signal?: AbortSignal;
  /** The scene begins at this second of the source. */
  start?: number;
  /** Seconds that the scene may take; its share of the budget when absent. */
  endLimit?: number;
}

/** Checks a file, stores it and makes it the original of a row. After a failure the row is as it was. */
export async function attach(studio: Studio, file: Blob, name: string, options: AttachOptions = {}): Promise<void> {
  const { key = crypto.randomUUID(), rowId = activeRow(studio).id, signal = studio.signal } = options;
  const projectId = studio.project.id;
  const findRow = () => {
    throwIfAborted(signal, STOPPED);
    return isOnProject(studio, projectId) ? rowWithId(studio, rowId) : undefined;
  };
  throwIfAborted(signal, STOPPED);
  stop(studio);
  const { duration, width, height, soundUnreadable } = await metadata(file, signal);
  if (!findRow()) return;
  if (studio.project.shortSourcesOnly && duration > RANKING_SHORT_MAX_SECONDS) {
    throw new Error('실제 원본이 30초를 넘어요. 더 짧은 영상을 골라주세요. 끝부분을 자르지 않았어요.');
  }
  if (!options.isStored) await storeSource(key, file);
  const row = findRow();
  if (!row) return;

  // The same file may only have been fetched anew.
  if (row.sourceId !== key || !row.label) {
    const found = linkedTitle(row);
    const ofFile = !found && isChosenFile({ sourceId: key, youtubeUrl: row.youtubeUrl });
    beginTexts(row, name, found || titleFrom(name, row, studio.project), { ofFile });
  }
  const { shortSourcesOnly, budget, count } = studio.project;
  const start = Math.max(0, options.start ?? 0);
  const length = Math.min(options.endLimit ?? budget / count, LONGEST_SECONDS);
  const end = shortSourcesOnly ? duration : tenthBelow(Math.min(duration, start + length));
  Object.assign(row, {
    sourceId: key,
    duration,
    sourceWidth: width,
    sourceHeight: height,
    start,
    end,
  });
  changedVisibly(studio);
  if (soundUnreadable) studio.context.toast(SOUND_UNREADABLE);
}
