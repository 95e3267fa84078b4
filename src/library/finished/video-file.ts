import { savedVideoSource } from '../../bridge/output';
import type { SavedVideo } from '../../model/export-media';
import { formatUploadDurationLabel } from '../../shared/durations';
import { html, type Markup } from '../../shared/html';

// A finished video as a file: its bytes, and what a list says of it.

/** The file with the type of a video. Some systems don't know it, and without one it would count as no video. */
export function typedVideo(file: Blob, name: string): Blob {
  if (file.type.startsWith('video/')) return file;
  return file.slice(0, file.size, /\.webm$/i.test(name) ? 'video/webm' : 'video/mp4');
}

/** The file of a finished video; nothing when it is empty or can't be read. */
export async function readSavedVideo(video: SavedVideo): Promise<Blob | undefined> {
  const file = video.blob ?? (await fetchFromPhone(video).catch(() => undefined));
  return file?.size ? typedVideo(file, video.name) : undefined;
}

async function fetchFromPhone(video: SavedVideo): Promise<Blob | undefined> {
  const reply = await fetch(savedVideoSource(video));
  // The answer for a file that is gone has a body too.
  return reply.ok ? reply.blob() : undefined;
}

export const megabytes = ({ size }: SavedVideo): string => (size / 1024 ** 2).toFixed(1);

/** The length where it is known, the date and the size. */
export function videoFacts(video: SavedVideo, unit = ' MB'): Markup {
  const { duration = 0, createdAt } = video;
  const length = duration > 0 ? `⏱ ${formatUploadDurationLabel(duration)} · ` : '';
  const date = new Date(createdAt).toLocaleDateString('ko-KR');
  return html`${length}<span class="library-one-line">${date} · ${megabytes(video)}${unit}</span>`;
}
