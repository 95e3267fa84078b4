import { followAbort } from '../../shared/abort';
import { openSource, seekPlayer } from './source-player';

/**
 * A picture of a video file as a data address, `width` pixels wide, and its length in seconds. Fails for a file that can't be
 * played here.
 */
export async function pictureOfFile(
  file: Blob,
  width: number,
  visit: AbortSignal,
): Promise<{ thumbnail: string; duration: number }> {
  const controller = followAbort(visit);
  try {
    const player = await openSource(file, controller);
    const { duration, videoWidth, videoHeight } = player;
    // Many videos begin in black.
    await seekPlayer(player, Math.min(1, duration / 2), controller.signal);
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width, height: Math.round((width * videoHeight) / videoWidth) });
    canvas.getContext('2d')?.drawImage(player, 0, 0, canvas.width, canvas.height);
    return { thumbnail: canvas.toDataURL('image/jpeg', 0.65), duration };
  } finally {
    controller.abort();
  }
}
