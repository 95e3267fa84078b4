import { Capacitor } from '@capacitor/core';
import type { ShareOptions } from '@capacitor/share';
import type { ExportMediaRef, SavedVideo } from '../model/export-media';
import { abortError } from '../shared/abort';
import { cleanFileName, fittingFileName } from './file-names';
import { type DeviceVideoLibraryPlugin, pluginNames, registerNativePlugin } from './plugins';

// Files on their way from the page to the phone: into its video library, into a folder, to another app.

const library = registerNativePlugin<DeviceVideoLibraryPlugin>(pluginNames.videoLibrary);

/** The bytes of a file as standard base64 text. */
export function blobToBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => {
      const address = String(reader.result);
      resolve(address.slice(address.lastIndexOf(',') + 1));
    };
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

/** A file reaches the phone in pieces of so many bytes: the base64 of a large one is longer than any text can be. */
const PIECE_BYTES = 3 * 1024 ** 2;

/** Puts a file where native code can read it, and gives its URI. */
async function writeCacheFile(file: Blob, name: string): Promise<string> {
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  const place = { path: `exports/${fittingFileName(name)}`, directory: Directory.Cache };
  const { uri } = await Filesystem.writeFile({ ...place, data: await pieceOf(file, 0), recursive: true });
  for (let start = PIECE_BYTES; start < file.size; start += PIECE_BYTES) {
    await Filesystem.appendFile({ ...place, data: await pieceOf(file, start) });
  }
  return uri;
}

async function pieceOf(file: Blob, start: number): Promise<string> {
  const piece = file.slice(start, start + PIECE_BYTES);
  const data = await blobToBase64(piece).catch(() => undefined);
  // A browser that runs out of memory answers empty text, and no error.
  if (data?.length !== 4 * Math.ceil(piece.size / 3)) throw new Error('저장할 파일을 읽지 못했어요.');
  return data;
}

const mimeOf = (file: Blob, fallback: string) => file.type.split(';')[0]?.trim() || fallback;

export interface SaveOptions {
  /** Identifies the save: asked again with the same id, also after a restart, the phone writes no second file. */
  requestId?: string;
  /** Keeps the name as given, without a time stamp in front. */
  titleOnly?: boolean;
}

/** Saves a file into the phone's library of finished videos. */
export async function saveNativeFile(
  file: Blob,
  name: string,
  { requestId, titleOnly = false }: SaveOptions = {},
): Promise<ExportMediaRef> {
  const clean = cleanFileName(name);
  const libraryName = fittingFileName(titleOnly ? clean : `${Date.now()}-${clean}`);
  const path = await writeCacheFile(file, titleOnly ? `${crypto.randomUUID()}-${libraryName}` : libraryName);
  const { uri } = await library.save({
    path,
    name: libraryName,
    mime: mimeOf(file, 'application/octet-stream'),
    ...(requestId && { requestId, titleOnly }),
  });
  return { kind: 'export', id: uri.slice(uri.lastIndexOf('/') + 1), name };
}

/** Saves a file into a folder that the user picks. False when the user closed the picker. */
export async function saveNativeFileToFolder(file: Blob, name: string): Promise<boolean> {
  const path = await writeCacheFile(file, `folder-${Date.now()}-${name}`);
  const { cancelled } = await library.saveToFolder({ path, name, mime: mimeOf(file, 'video/mp4') });
  return !cancelled;
}

/** Copies a video of the library into a folder that the user picks. False when the user closed the picker. */
export async function saveNativeVideoIdToFolder(id: string, name: string): Promise<boolean> {
  const { cancelled } = await library.saveToFolder({ id: String(id), name, mime: 'video/mp4' });
  return !cancelled;
}

export async function shareNativeFile(file: Blob, name: string, title: string): Promise<void> {
  const uri = await writeCacheFile(file, `${Date.now()}-${cleanFileName(name)}`);
  await openShareSheet({ title, files: [uri], dialogTitle: '영상 공유하기' });
}

export function shareNativeText(title: string, text: string, dialogTitle: string, address: string): Promise<void> {
  return openShareSheet({
    title: title || 'kovimbra',
    text,
    dialogTitle: dialogTitle || '공유하기',
    ...(address && { url: address }),
  });
}

async function openShareSheet(content: ShareOptions): Promise<void> {
  const { Share } = await import('@capacitor/share');
  try {
    await Share.share(content);
  } catch (error) {
    // The phone reports a dismissed sheet as a failure, and names it only in its message.
    if (error instanceof Error && /cancell?ed/i.test(error.message)) throw abortError('공유를 취소했어요.');
    throw error;
  }
}

export function listNativeVideos(page: { offset: number; limit: number }) {
  return library.listVideos(page);
}

/** The address at which the page can play and fetch a video of the phone's library. */
export function nativeVideoSource({ uri }: SavedVideo): string {
  if (!uri) throw new Error('영상 파일을 읽지 못했어요.');
  return Capacitor.convertFileSrc(uri);
}

/** The picture of a video of the library, as an image address. */
export function nativeVideoThumbnail(id: string): Promise<{ thumbnail: string }> {
  return library.videoThumbnail({ id: String(id) });
}

export function deleteNativeVideo(id: string): Promise<void> {
  return library.deleteVideo({ id: String(id) });
}

/** Opens a video of the library in the phone's own video app. */
export function openNativeVideo(id: string): Promise<void> {
  return library.openVideo({ id: String(id) });
}
