import type { DubbingCue } from '../../model/sound';

// How loud the source, the voice and the music are beside one another in a recording.

/** What is heard in a short. */
export interface SoundMix {
  voice: boolean;
  /** The source speech stays under the voice. */
  keepsSpeech: boolean;
  music: boolean;
  musicReplaces: boolean;
  /** The volume that the music settings give. */
  volume: number;
  /** The source is a song. */
  isSong: boolean;
}

/** The gain of each sound in a recording. */
interface MixLevels {
  voice: number;
  /** The gain of the source's sound; at 0 its player is muted as well. */
  original: number;
  music: number;
}

/** Whether music is all that is heard. With nothing to balance, it is recorded as it is, without the mix bus. */
export function isMusicAlone({ voice, music, musicReplaces, isSong }: SoundMix): boolean {
  return !voice && (musicReplaces || (isSong && !music));
}

/** The gains for a mix. `speaking` says whether a voice over kept speech speaks now; without it, the voice does. */
export function mixLevels(mix: SoundMix, speaking?: boolean): MixLevels {
  return { voice: 0.78, original: originalLevel(mix, speaking), music: musicLevel(mix, speaking) };
}

function originalLevel({ voice, keepsSpeech, music, musicReplaces, isSong }: SoundMix, speaking = true): number {
  if (keepsSpeech) {
    if (speaking) return 0.02;
    return music ? 0.22 : 0.28;
  }
  if (voice || musicReplaces) return 0;
  if (music) return 0.35;
  return isSong ? 1 : 0.42;
}

function musicLevel(mix: SoundMix, speaking = true): number {
  const { voice, keepsSpeech, musicReplaces, volume } = mix;
  const loudness = volume || 0.25;
  if (voice && (speaking || !keepsSpeech)) return 0.066 * loudness;
  // Beside the source it is as loud as on the stage, where both play at once.
  return musicReplaces && !keepsSpeech ? loudness : originalLevel(mix, speaking) * loudness;
}

/** The voice counts as speaking a little before and after each sentence. `time` is in seconds of the source. */
export function isVoiceSpeaking(cues: readonly DubbingCue[], time: number): boolean {
  return cues.some(({ start, end }) => time >= start - 0.05 && time <= end + 0.12);
}
