import { findLength } from '../../bridge/video-length';
import { CodedError } from '../../shared/coded-error';

// A player reports no error for much that it can't play: it leaves out the track that it has no decoder for.

/** Seconds by which a source's first picture may come after 0. Cameras and encoders leave up to a tenth. */
const LATEST_START = 0.3;

export const UNPLAYABLE = '이 브라우저에서 영상을 재생할 수 없어요. MP4(H.264) 또는 WebM 파일로 다시 시도해주세요.';
const LATE_START =
  '시간 정보가 0초에서 시작하지 않는 영상이라 구간을 정확히 자를 수 없어요. MP4(H.264)로 다시 저장한 파일을 선택해주세요.';
/** What a result says when `hasUnreadableSound` holds for its source. */
export const SOUND_UNREADABLE =
  '원본의 소리를 읽지 못해 이 영상에는 원본 소리가 들어 있지 않아요. 소리가 AAC인 MP4 파일로 다시 만들어주세요.';

/**
 * Seconds of a source that shorts can be made from. The player has its metadata and has not been moved. Fails
 * with a sentence, and as `code` what is wrong: "picture", "length" or "start".
 */
export async function checkSource(player: HTMLVideoElement): Promise<number> {
  if (!player.videoWidth || !player.videoHeight) throw new CodedError(UNPLAYABLE, 'picture');
  // Sound, waveform and player would each count such a file's seconds in their own way.
  if ((await firstTime(player)) > LATEST_START) throw new CodedError(LATE_START, 'start');
  const duration = await findLength(player);
  if (!duration) throw new CodedError(UNPLAYABLE, 'length');
  return duration;
}

/** Some players state the first time. Others only stand at it, once they have a picture. */
async function firstTime(player: HTMLVideoElement): Promise<number> {
  if (player.readyState < player.HAVE_CURRENT_DATA) {
    const listening = new AbortController();
    await new Promise(resolve => {
      for (const type of ['seeked', 'error', 'emptied']) {
        player.addEventListener(type, resolve, { signal: listening.signal });
      }
      // A phone loads no picture until it is asked for one.
      player.currentTime = 0;
    });
    listening.abort();
  }
  const { seekable, currentTime } = player;
  return Math.max(currentTime, seekable.length ? seekable.start(0) : 0);
}

/** Each browser has its own way to tell that it plays a sound track. */
interface SoundSigns {
  webkitAudioDecodedByteCount?: number;
  mozHasAudio?: boolean;
  audioTracks?: { length: number };
}

/**
 * Whether the loaded source has a sound track that the player leaves out. False for a source without sound, and when it
 * can't be told. A caller that holds the player's file passes it; otherwise it is read from the player's address.
 */
export const hasUnreadableSound = async (player: HTMLVideoElement, source?: Blob | string): Promise<boolean> =>
  (await soundOf(player, source)) === 'unreadable';

/** Whether the loaded source has no sound track at all; false when it can't be told. `source` is that of `hasUnreadableSound`. */
export const isSoundless = async (player: HTMLVideoElement, source?: Blob | string): Promise<boolean> =>
  (await soundOf(player, source)) === 'none';

async function soundOf(
  player: HTMLVideoElement & SoundSigns,
  source: Blob | string = player.currentSrc,
): Promise<'readable' | 'unreadable' | 'none' | undefined> {
  if (player.webkitAudioDecodedByteCount || player.mozHasAudio || player.audioTracks?.length) return 'readable';
  try {
    const file = typeof source === 'string' ? await (await fetch(source)).blob() : source;
    const { findSoundTrack } = await import('../../bridge/sound-track');
    return await findSoundTrack(file);
  } catch {
    return undefined;
  }
}
