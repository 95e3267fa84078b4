/*
 * Renders the loop that a message orders, away from the page's thread, and posts its samples back.
 */
import type { BgmTrackId } from '../../model/sound';
import { BGM_RECIPES } from './bgm-recipes';
import { renderBgm } from './bgm-render';

export interface BgmOrder {
  track: BgmTrackId;
  sampleRate: number;
}

/** The samples of a loop, left and right. */
export type BgmSamples = ReturnType<typeof renderBgm>;

addEventListener('message', ({ data: { track, sampleRate } }: MessageEvent<BgmOrder>) => {
  const samples: BgmSamples = renderBgm(BGM_RECIPES[track], sampleRate);
  // Transferring moves the buffers instead of copying them, so `samples` can't be read here
  // afterwards.
  postMessage(samples, { transfer: samples.map(channel => channel.buffer) });
});
