import type { DBSchema } from 'idb';
import type { CustomBgmSummary, CustomBgmTrack } from '../../model/sound';
import { chooseFiles } from '../../shared/choose-files';
import { onDeviceDatabase, transact } from '../../shared/database';
import { cutText, withoutExtension } from '../../shared/text';
import { LONGEST_BGM_NAME, UNNAMED_BGM } from './bgm-data';

// Music that the creator brought along. It stays on the device until the creator deletes it.

interface BgmSchema extends DBSchema {
  tracks: { key: string; value: CustomBgmTrack };
}

const openTracks = onDeviceDatabase<BgmSchema>('kovimbra-bgm', 1, database => {
  database.createObjectStore('tracks', { keyPath: 'id' });
});

const MAX_BGM_BYTES = 50 * 1024 ** 2;

export const UNREADABLE_MUSIC = '이 음악 파일 형식을 읽지 못했어요. MP3·M4A·WAV 파일을 선택해주세요.';

/** Seconds of a track that are decoded. An hour of music takes gigabytes, and no short plays more than its first minutes. */
const PLAYED_SECONDS = 300;
/** A file of fewer bytes is decoded whole: it can't fill the memory. */
const SMALL_BYTES = 1024 ** 2;

/**
 * Decodes a file of music, as far as shorts play it. Fails with a sentence when it holds no sound that this device can
 * read.
 */
export async function decodeMusic(graph: BaseAudioContext, file: Blob): Promise<AudioBuffer> {
  try {
    const played = file.size < SMALL_BYTES ? file : await beginningOf(file);
    return await graph.decodeAudioData(await played.arrayBuffer());
  } catch {
    throw new Error(UNREADABLE_MUSIC);
  }
}

async function beginningOf(file: Blob): Promise<Blob> {
  try {
    return await (await import('./long-music')).beginningOf(file, PLAYED_SECONDS);
  } catch {
    // The device may still know a file that can't be cut.
    return file;
  }
}

/**
 * Stores an imported track; `name` is that of its file. Fails with a sentence for an empty file, one above 50 MB, one
 * without music, and a device without a database.
 */
export async function saveCustomBgm(file: Blob, name = ''): Promise<{ id: string; name: string }> {
  if (!file.size) throw new Error('음악 파일을 선택해주세요.');
  if (file.size > MAX_BGM_BYTES) throw new Error('음악 파일은 50MB 이하로 선택해주세요.');
  if (!('indexedDB' in globalThis)) throw new Error('이 환경에서는 음악을 저장할 수 없어요.');
  // A low rate spares memory: nobody hears this.
  await decodeMusic(new OfflineAudioContext(1, 1, 8000), file);
  const track: CustomBgmTrack = {
    id: `bgm-${crypto.randomUUID()}`,
    name: cutText(withoutExtension(name).trim(), LONGEST_BGM_NAME) || UNNAMED_BGM,
    type: file.type || 'audio/mpeg',
    size: file.size,
    createdAt: Date.now(),
    blob: file,
  };
  await transact(await openTracks(), ['tracks'], 'readwrite', transaction =>
    transaction.objectStore('tracks').put(track),
  );
  return { id: track.id, name: track.name };
}

export async function loadCustomBgm(id: string | undefined): Promise<CustomBgmTrack | undefined> {
  if (!id) return undefined;
  return (await openTracks()).get('tracks', id);
}

/** The newest tracks, 12 without a limit; none when they can't be read. */
export async function listCustomBgm(limit = 12): Promise<CustomBgmSummary[]> {
  try {
    const tracks = await (await openTracks()).getAll('tracks');
    return tracks
      .sort((a, b) => b.createdAt - a.createdAt)
      .slice(0, limit)
      .map(({ id, name, size, createdAt }) => ({ id, name, size, createdAt }));
  } catch {
    return [];
  }
}

/** Deletes an imported track. False without an id or a database. */
export async function deleteCustomBgm(id: string): Promise<boolean> {
  const database = id && (await openTracks().catch(() => undefined));
  if (!database) return false;
  await transact(database, ['tracks'], 'readwrite', transaction => transaction.objectStore('tracks').delete(id));
  return true;
}

const MUSIC_FILES = 'audio/*,.mp3,.m4a,.wav,.aac,.ogg,.flac,.mp4,.mov,.webm,video/*';

/** Opens the system's chooser. A cancelled choice calls nothing. */
export function pickExternalBgmFile(onFile: (file: File) => void | Promise<void>): void {
  void chooseFiles(MUSIC_FILES).then(([file]) => file && onFile(file));
}
