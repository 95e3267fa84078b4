import { openSource, seekPlayer } from '../../render/recording/source-player';
import { followAbort } from '../../shared/abort';

/** Pixels of a card's picture, on a dense screen. */
const WIDTH = 216;

/** A picture of a video file as a data address, and its length in seconds. Fails for a file that can't be played here. */
export async function pictureOfFile(file: Blob, visit: AbortSignal): Promise<{ thumbnail: string; duration: number }> {
  const controller = followAbort(visit);
  try {
    const player = await openSource(file, controller);
    const { duration, videoWidth, videoHeight } = player;
    // Many videos begin in black.
    await seekPlayer(player, Math.min(1, duration / 2), controller.signal);
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: WIDTH, height: Math.round((WIDTH * videoHeight) / videoWidth) });
    canvas.getContext('2d')?.drawImage(player, 0, 0, canvas.width, canvas.height);
    return { thumbnail: canvas.toDataURL('image/jpeg', 0.65), duration };
  } finally {
    controller.abort();
  }
}
