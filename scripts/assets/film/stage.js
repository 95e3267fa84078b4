/*
 * Paints a scene on one canvas, draws it slightly enlarged onto a second, and returns that one as
 * base64 text.
 */
import { above, dew } from './close-ups.js';
import { H, surface, W } from './paint.js';
import { bridge, canal, lantern, sea } from './scenes.js';

const scenes = { above, bridge, canal, dew, lantern, sea };

/** One frame of a scene as base64. The camera slowly moves in. */
export async function shoot(scene, time, type, quality = 1) {
  const painted = surface();
  scenes[scene](painted, time);
  // At 5 seconds the zoom is 1.05; the negative offsets push the overhang out evenly on all sides,
  // so the centre stays put.
  const zoom = 1.01 + time * 0.008;
  const frame = surface();
  frame.imageSmoothingQuality = 'high';
  frame.drawImage(painted.canvas, (W - W * zoom) / 2, (H - H * zoom) / 2, W * zoom, H * zoom);
  const bytes = new Uint8Array(await (await frame.canvas.convertToBlob({ type, quality })).arrayBuffer());
  let text = '';
  // Spreading passes each byte as an argument, and engines limit how many a call takes, hence the
  // slices.
  for (let at = 0; at < bytes.length; at += 32_768) text += String.fromCharCode(...bytes.subarray(at, at + 32_768));
  return btoa(text);
}
