import { vi } from 'vitest';
import { captureSurface, createFileRecorder, recordingSize, recordingType } from './file-recorder';

/** How many frames the file has. It is played through to count them. */
export async function framesOf(file: Blob | undefined): Promise<number> {
  if (!file) return 0;
  const player = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(file) });
  await player.play();
  await new Promise(resolve => player.addEventListener('ended', resolve));
  return player.getVideoPlaybackQuality().totalVideoFrames;
}

/** A surface that only changes its colour: as many frames as this machine can record. */
export async function recordBareCanvas(seconds: number): Promise<Blob | undefined> {
  const canvas = Object.assign(document.createElement('canvas'), recordingSize('9:16'));
  const surface = canvas.getContext('2d', { alpha: false });
  const { stream, requestFrame } = captureSurface(canvas);
  const { recorder, start, file } = createFileRecorder(stream, recordingType() ?? '');
  const stopped = new Promise(resolve => recorder.addEventListener('stop', resolve));
  start();
  const begin = performance.now();
  for (let drawn = -1, now = 0; now < seconds; now = (performance.now() - begin) / 1000) {
    const frame = Math.floor(30 * now);
    if (surface && frame !== drawn) {
      surface.fillStyle = `hsl(${12 * frame} 50% 50%)`;
      surface.fillRect(0, 0, canvas.width, canvas.height);
      requestFrame();
    }
    drawn = frame;
    await new Promise(requestAnimationFrame);
  }
  recorder.stop();
  await stopped;
  return file();
}

/** Follows which frames of players are drawn from now on. Each is the second of the source at which it begins. */
export function drawnFrames(): number[] {
  const { drawImage } = CanvasRenderingContext2D.prototype;
  const times: number[] = [];
  vi.spyOn(CanvasRenderingContext2D.prototype, 'drawImage').mockImplementation(function (
    this: CanvasRenderingContext2D,
    ...drawn: unknown[]
  ) {
    if (drawn[0] instanceof HTMLVideoElement) {
      const frame = new VideoFrame(drawn[0]);
      times.push(frame.timestamp / 1e6);
      frame.close();
    }
    Reflect.apply(drawImage, this, drawn);
  });
  return times;
}
