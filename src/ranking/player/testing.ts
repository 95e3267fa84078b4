import { type ClipName, clipAddress } from '../../../simulator/site/clips';
import '../../shared/fonts.css';
import { seekPlayer } from '../../render/recording/source-player';
import { frameSurface } from '../draw/frame';
import type { RankingRow } from '../model/project-data';

/** Source ids are the names of the simulator's clips: each has one colour and one tone. */
export async function loadClip(name: string): Promise<Blob> {
  return (await fetch(clipAddress(name as ClipName))).blob();
}

/** A scene of so many seconds from a clip. */
export const sceneOf = (sourceId: string, start: number, seconds: number): Partial<RankingRow> => ({
  sourceId,
  duration: 8,
  start,
  end: start + seconds,
});

/** What a frame shows beside its middle: the red clip, the blue one, or the dark of a card. */
export function colorOf(canvas: HTMLCanvasElement): string {
  const [red = 0, , blue = 0] = frameSurface(canvas).getImageData(40, 300, 1, 1).data;
  if (Math.max(red, blue) < 100) return 'dark';
  return red > blue ? 'red' : 'blue';
}

export async function videoOf(file: Blob, time = 0): Promise<HTMLVideoElement> {
  const video = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(file) });
  await new Promise(resolve => video.addEventListener('loadeddata', resolve));
  await seekPlayer(video, time, new AbortController().signal);
  return video;
}
