// These have found their home. Take them from there; the file goes when nobody asks here any more.
export type { BgmTab } from './bgm-data';
export type { BgmPreviewPlayer } from './bgm-player';
