import type { RecordingSound } from '../render/recording-sound';
import { hasActiveBgm, isOriginalMutedByBgm } from './bgm-data';
import { createBgmController } from './bgm-player';
import { createDubbingAudio, followDubbingPlayback } from './dubbing-playback';
import { dubbingProject, keepsOriginalSpeech } from './dubbing-project';
import { loadDubbing } from './dubbing-store';

/** For every recording. */
export const recordingSound: RecordingSound = {
  hasActiveBgm,
  isOriginalMutedByBgm,
  createBgmController,
  loadDubbing,
  dubbingProject,
  keepsOriginalSpeech,
  createDubbingAudio,
  followDubbingPlayback,
};
