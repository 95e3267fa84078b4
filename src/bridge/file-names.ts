import { withoutStamp } from '../model/export-media';

/** The longest file name that phones take. A Korean letter has three bytes. */
const MAX_NAME_BYTES = 255;

/** A name without the characters that file systems forbid. */
export function cleanFileName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are among the forbidden ones.
  return name.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '_');
}

/** The name, shortened before its extension when it is too long to be written. */
export function fittingFileName(name: string): string {
  const extension = /\.\w{1,5}$/.exec(name)?.[0] ?? '';
  const stem = name.slice(0, name.length - extension.length);
  const { read } = new TextEncoder().encodeInto(stem, new Uint8Array(MAX_NAME_BYTES - extension.length));
  return stem.slice(0, read) + extension;
}

/** The name of a video in a folder that the user picked: no time stamp, always the extension of a video. */
export function folderFileName(name: string): string {
  const clean = cleanFileName(withoutStamp(name) || 'kovimbra-video.mp4');
  return fittingFileName(/\.(mp4|webm|mov)$/i.test(clean) ? clean : `${clean}.mp4`);
}
