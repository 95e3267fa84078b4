import type { OriginalStatus, YouTubeOriginalPlugin } from '../../src/bridge/plugins';
import { captionLines } from './caption-lines';
import { download, type Inside, type Native, PhoneError } from './plugin';
import { sampleClip, siteVideo, videos } from './video-site';

interface Job {
  status: OriginalStatus;
  stop: AbortController;
}

/** Brings videos of the site to the phone, and tells what the site says about them. */
export function originals(inside: Inside): Native<YouTubeOriginalPlugin> {
  const jobs = new Map<string, Job>();
  const captionReads = new Map<string, AbortController>();

  async function bring(requestId: string, { status, stop }: Job, ranged: boolean): Promise<void> {
    try {
      const { file, seconds = 0, width, height } = await sampleClip(inside.sample);
      status.state = 'downloading';
      await download(inside, stop.signal, fraction => {
        status.progress = Math.round(fraction * 100);
      });
      const uri = inside.files.put(`file:///data/user/0/studio/cache/originals/${requestId}.mp4`, file);
      // The file always covers the whole video, also when a part would have been enough.
      Object.assign(status, { state: 'done', message: '원본을 가져왔어요.', uri, width, height });
      if (ranged) Object.assign(status, { rangeStart: 0, rangeEnd: seconds });
    } catch (error) {
      const cancelled = stop.signal.aborted;
      status.state = cancelled ? 'cancelled' : 'error';
      status.message = cancelled ? '가져오기를 취소했어요.' : (error as Error).message;
    }
  }

  function jobOf(requestId: string): Job {
    const job = jobs.get(requestId);
    if (!job) throw new PhoneError('가져오기 작업이 없어요.', 'NOT_FOUND');
    return job;
  }

  return {
    async start({ requestId, videoId, startSec, endSec }) {
      const { title } = siteVideo(videoId);
      const status = { state: 'preparing', videoId, title, progress: 0, message: '원본을 가져오는 중…' };
      const job: Job = { status, stop: new AbortController() };
      jobs.set(requestId, job);
      void bring(requestId, job, startSec !== undefined && endSec !== undefined);
    },
    async status({ requestId }) {
      return jobOf(requestId).status;
    },
    async cancel({ requestId }) {
      jobOf(requestId).stop.abort();
    },
    async release({ requestId }) {
      const { status, stop } = jobOf(requestId);
      stop.abort();
      if (status.uri) inside.files.remove(status.uri);
      jobs.delete(requestId);
    },

    async metadata({ videoId }) {
      const { id, publishedAt: _, ...video } = siteVideo(videoId);
      const { seconds = 0 } = await sampleClip(inside.sample);
      return {
        ...video,
        videoId: id,
        uploader: video.channel,
        channelUrl: `https://www.youtube.com/channel/${video.channelId}`,
        license: 'youtube',
        duration: Math.round(seconds),
      };
    },

    async searchMetadata({ query, limit, page }) {
      const words = query.toLowerCase().split(/\s+/).filter(Boolean);
      const found = videos.filter(({ title, channel, tags }) => {
        const text = [title, channel, ...tags].join(' ').toLowerCase();
        return words.every(word => text.includes(word));
      });
      const { seconds = 0 } = await sampleClip(inside.sample);
      const items = found.slice(page * limit, (page + 1) * limit);
      return {
        items: items.map(video => ({ ...video, duration: Math.round(seconds), thumbnail: '' })),
        hasNextPage: found.length > (page + 1) * limit,
      };
    },

    async captions({ requestId, videoId, language }) {
      const { title, description, tags } = siteVideo(videoId);
      const stop = new AbortController();
      captionReads.set(requestId, stop);
      try {
        const { seconds = 0 } = await sampleClip(inside.sample);
        if (stop.signal.aborted) throw new PhoneError('자막 가져오기를 취소했어요.', 'CANCELLED');
        return { videoId, language, segments: captionLines(language, seconds), title, description, tags };
      } finally {
        captionReads.delete(requestId);
      }
    },
    async cancelCaptions({ requestId }) {
      captionReads.get(requestId)?.abort();
    },
  };
}
