import type { ExportMediaRef, SavedOutput, SavedVideo } from '../model/export-media';
import { dropVideo, keepVideo, keptVideos, type VideoPage } from './exports-store';
import { folderFileName } from './file-names';
import {
  deleteNativeVideo,
  listNativeVideos,
  nativeVideoSource,
  type SaveOptions,
  saveNativeFile,
  saveNativeFileToFolder,
  saveNativeVideoIdToFolder,
  shareNativeFile,
  shareNativeText,
} from './native-files';
import { isNative } from './plugins';

// The one place where finished files leave the studio.

export { nativeVideoThumbnail as savedVideoThumbnail } from './native-files';

/** How long a download's object address is kept: a browser has surely begun to read the file by then. */
const DOWNLOAD_MS = 10_000;

interface OutputOptions extends SaveOptions {
  /** The id under which the library had the file already: if it still has it, that stays the only copy. */
  exportId?: string;
}

/** Saves a finished file to the device. Answers the message for the user or, with `details`, the receipt. */
export function saveOutput(file: Blob, name: string, options: OutputOptions & { details: true }): Promise<SavedOutput>;
export function saveOutput(file: Blob, name: string, options?: OutputOptions & { details?: false }): Promise<string>;
export async function saveOutput(
  file: Blob,
  name: string,
  { details = false, ...options }: OutputOptions & { details?: boolean } = {},
): Promise<SavedOutput | string> {
  const saved = isNative() ? await saveOnPhone(file, name, options) : await saveInBrowser(file, name, options);
  return details ? saved : saved.message;
}

async function saveOnPhone(file: Blob, name: string, { exportId, ...options }: OutputOptions): Promise<SavedOutput> {
  const isThere = exportId && (await isVideoSaved(exportId).catch(() => false));
  const media: ExportMediaRef = isThere
    ? { kind: 'export', id: exportId, name }
    : await saveNativeFile(file, name, options);
  return { message: '파일 앱 → 다운로드 → kovimbra에 저장했어요.', persisted: true, media };
}

async function saveInBrowser(file: Blob, name: string, { exportId, requestId }: OutputOptions): Promise<SavedOutput> {
  download(file, name);
  if (!file.type.startsWith('video/')) return { message: '다운로드를 시작했어요.', persisted: false };
  // A save that is tried again takes the place of its first try.
  const id = exportId ?? requestId ?? crypto.randomUUID();
  try {
    await keepVideo({ id, name, size: file.size, createdAt: Date.now(), blob: file });
  } catch {
    return { message: '다운로드를 시작했어요. 앱 안 보관은 저장 공간 부족으로 생략됐어요.', persisted: false };
  }
  return {
    message: '다운로드를 시작했어요. 내 영상에서도 다시 볼 수 있어요.',
    persisted: true,
    media: { kind: 'export', id, name },
  };
}

/**
 * Takes a video that is on the device already into the finished videos, under its own name, and answers its id there.
 * A browser downloads nothing.
 */
export async function addSavedVideo(file: Blob, name: string): Promise<string> {
  if (isNative()) return (await saveNativeFile(file, name, { titleOnly: true })).id;
  const id = crypto.randomUUID();
  await keepVideo({ id, name, size: file.size, createdAt: Date.now(), blob: file });
  return id;
}

/** Hands a file to the browser, which saves it under the name. */
export function download(file: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_MS);
}

/** Saves a file into a folder that the user picks. Answers the message, or empty text when the user closed the picker. */
export async function saveOutputToFolder(file: Blob, name: string): Promise<string> {
  const finalName = folderFileName(name);
  if (isNative()) return folderMessage(await saveNativeFileToFolder(file, finalName));
  download(file, finalName);
  return '영상을 기기 다운로드 폴더로 저장했어요.';
}

/** Saves a video of the library into a folder that the user picks. Answers as `saveOutputToFolder` does. */
export async function saveSavedVideoToFolder(video: SavedVideo | undefined): Promise<string> {
  if (!video) throw new Error('저장할 영상을 확인해주세요.');
  if (isNative()) return folderMessage(await saveNativeVideoIdToFolder(video.id, folderFileName(video.name)));
  if (!video.blob) throw new Error('저장할 영상 파일을 읽지 못했어요.');
  return saveOutputToFolder(video.blob, video.name);
}

const folderMessage = (saved: boolean) => (saved ? '선택한 폰 폴더에 영상을 저장했어요.' : '');

/** Opens the share sheet for a file. A sheet that the user closes ends in an abort. */
export async function shareOutput(file: Blob, name: string, title: string): Promise<void> {
  if (isNative()) return shareNativeFile(file, name, title);
  const files = [new File([file], name, { type: file.type })];
  if (!navigator.canShare?.({ files })) throw new Error('다운로드 버튼으로 영상을 저장해주세요.');
  await navigator.share({ title, files });
}

/** Opens the share sheet for a text. False when there is none: the caller then copies the text. */
export async function shareText(title: string, text: string, dialogTitle = '공유하기', address = ''): Promise<boolean> {
  if (isNative()) {
    await shareNativeText(title, text, dialogTitle, address);
    return true;
  }
  if (!navigator.share) return false;
  await navigator.share({ title: title || 'kovimbra', text, ...(address && { url: address }) });
  return true;
}

/** One page of the finished videos, newest first. At most 50 at a time. */
export async function listSavedVideos(page: { offset?: number; limit?: number } = {}): Promise<VideoPage> {
  const offset = Math.max(0, wholeNumber(page.offset));
  const limit = Math.min(50, Math.max(1, wholeNumber(page.limit) || 20));
  return isNative() ? listNativeVideos({ offset, limit }) : keptVideos({ offset, limit });
}

const wholeNumber = (value: unknown) => (Number.isFinite(Number(value)) ? Math.floor(Number(value)) : 0);

/** Whether a finished video is still there: it can be deleted in the library, and on a phone beside the app. */
export async function isVideoSaved(id: string): Promise<boolean> {
  for (let offset = 0, hasMore = true; hasMore; ) {
    const page = await listSavedVideos({ offset, limit: 50 });
    if (page.videos.some(video => String(video.id) === id)) return true;
    hasMore = page.hasMore && page.nextOffset > offset;
    offset = page.nextOffset;
  }
  return false;
}

export async function deleteSavedVideo(id: string): Promise<{ deleted: true }> {
  if (isNative()) await deleteNativeVideo(id);
  else if (typeof id === 'string' && id) await dropVideo(id);
  else throw new Error('삭제할 영상을 확인해주세요.');
  return { deleted: true };
}

/** An address that plays the video. In a browser it is an object address, which the caller revokes. */
export function savedVideoSource(video: SavedVideo): string {
  if (isNative()) return nativeVideoSource(video);
  if (!video.blob) throw new Error('영상 파일을 읽지 못했어요.');
  return URL.createObjectURL(video.blob);
}
