import type { RecordingSound } from '../render/recording/recording-sound';
import { hasActiveBgm, isOriginalMutedByBgm } from './music/bgm-data';
import { createBgmController } from './music/bgm-player';
import { createDubbingAudio, followDubbingPlayback } from './voice/dubbing-playback';
import { dubbingProject, keepsOriginalSpeech } from './voice/dubbing-project';
import { loadDubbing } from './voice/dubbing-store';

/** The music and the voice, as every recording is handed them. */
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
