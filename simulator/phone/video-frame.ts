/*
 * Opens a video blob in a hidden element to read its length and size or to draw a small picture.
 * Both exported functions go through withVideo, which waits for the first frame, runs the work and
 * then releases the element and its address.
 */
import { PhoneError } from './plugin';

async function withVideo<Result>(file: Blob, work: (video: HTMLVideoElement) => Promise<Result>): Promise<Result> {
  const video = document.createElement('video');
  const address = URL.createObjectURL(file);
  video.muted = true;
  video.preload = 'auto';
  try {
    // Listens before the source is set, so that neither the load nor an error can be missed.
    const loaded = heard(video, 'loadeddata');
    video.src = address;
    await loaded;
    // The await matters: without it the cleanup below would take the source away while the work
    // still runs.
    return await work(video);
  } finally {
    video.removeAttribute('src');
    video.load();
    URL.revokeObjectURL(address);
  }
}

function heard(video: HTMLVideoElement, event: string): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(new PhoneError('영상을 열지 못했어요.', 'BAD_VIDEO')), { once: true });
  });
}

interface VideoFacts {
  /** The video's length; absent when the file doesn't say. */
  seconds?: number;
  width: number;
  height: number;
}

export function videoFacts(file: Blob): Promise<VideoFacts> {
  return withVideo(file, async ({ duration, videoWidth, videoHeight }) => ({
    ...(Number.isFinite(duration) && { seconds: duration }),
    width: videoWidth,
    height: videoHeight,
  }));
}

/** A small picture of the video, one second in or in the middle of a shorter one, as a data address. */
export function videoFrame(file: Blob): Promise<string> {
  return withVideo(file, async video => {
    if (Number.isFinite(video.duration)) {
      const sought = heard(video, 'seeked');
      // Ten seconds of video give second 1, and 0.8 seconds give 0.4.
      video.currentTime = Math.min(1, video.duration / 2);
      await sought;
    }
    const canvas = document.createElement('canvas');
    canvas.width = 180;
    // 1920 by 1080 becomes 180 by 101. Without a picture size the division gives NaN, and 320 is
    // used.
    canvas.height = Math.round((180 * video.videoHeight) / video.videoWidth) || 320;
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL('image/jpeg', 0.7);
  });
}
