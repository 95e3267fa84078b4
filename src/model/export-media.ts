/** The identity under which a saved file is found again. The name says nothing: two files may share one. */
export interface ExportMediaRef {
  kind: 'export';
  id: string;
  name: string;
}

/** What a save to the device has come to. */
export interface SavedOutput {
  /** The sentence that tells the user where the file went. */
  message: string;
  /** The file is in the library and can be found there by `media`. */
  persisted: boolean;
  media?: ExportMediaRef;
}

/** Saves a file to the device. Asked again with the same request id, it writes no second one. */
export type WriteFile = (
  file: Blob,
  name: string,
  options: { details: true; requestId: string; titleOnly?: boolean },
) => Promise<SavedOutput>;

/** A finished video of the library. */
export interface SavedVideo {
  id: string;
  /** The file name. It may begin with a 13-digit time stamp and a hyphen, which no screen shows. */
  name: string;
  /** The size of the file in bytes. */
  size: number;
  createdAt: number;
  /** The file, in a browser. */
  blob?: Blob;
  /** Address of the file, on the phone. */
  uri?: string;
  /** The length of the video in seconds. */
  duration?: number;
  /** The address of a picture of the video. */
  thumbnail?: string;
}

/** The id, as text, of the saved video that a reference names; nothing for any other reference. */
export function exportIdOf(media: ExportMediaRef | null | undefined): string | undefined {
  return (media?.kind === 'export' && String(media.id ?? '')) || undefined;
}

/** A file's name without the time that a save to the device puts before it. */
export const withoutStamp = (name: string): string => name.replace(/^\d{13}-/, '');

/** What a video is called that is known only by its file: a title is for viewers, who see no file. */
export const titleOfVideoFile = (name: string): string => withoutStamp(name).replace(/\.(mp4|webm|mov)$/i, '');

/** Adds the saved file of a clip to its history, once. Changes the clip. */
export function rememberExportMedia(clip: {
  savedMedia?: ExportMediaRef | null;
  exportMediaHistory?: ExportMediaRef[];
}): void {
  const { savedMedia } = clip;
  if (savedMedia?.kind !== 'export') return;
  clip.exportMediaHistory ??= [];
  const isKnown = clip.exportMediaHistory.some(
    ({ kind, id }) => kind === 'export' && String(id) === String(savedMedia.id),
  );
  if (!isKnown) clip.exportMediaHistory.push({ ...savedMedia });
}
