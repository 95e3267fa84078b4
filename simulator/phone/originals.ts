/*
 * Simulates fetching videos of the site and reading their details and captions. Starting a fetch
 * only records a job and returns; the work goes on in the background and writes its course into
 * the job's status, which the page polls. A finished job owns a file on the phone until it is
 * released. Caption reads are tracked apart from these jobs and can be cancelled by their own
 * request id.
 */
import type { OriginalStatus, YouTubeOriginalPlugin } from '../../src/bridge/plugins';
import { playTime } from '../../src/shared/durations';
import { captionsOf, isCaptionLanguage } from '../site/captions';
import { type ClipName, clipAddress, clips, secondsOf } from '../site/clips';
import { type SiteVideo, thumbnailOf } from '../site/records';
import { download, type Inside, type Native, PhoneError } from './plugin';
import { openVideo } from './site-pages';

/**
 * `status` is one object changed in place: the background work writes to it, and the status
 * operation hands it out.
 */
interface Job {
  status: OriginalStatus;
  stop: AbortController;
}

const CAPTION_MS = 20;

/** Brings videos of the site to the phone, and tells what the site says about them. */
export function originals(inside: Inside): Native<YouTubeOriginalPlugin> {
  const { site, memory } = inside;
  const jobs = new Map<string, Job>();
  const captionReads = new Map<string, AbortController>();

  // Failures end up in the status instead of a rejection, because `start` doesn't wait for this
  // work.
  async function bring(requestId: string, { status, stop }: Job, video: SiteVideo, ranged: boolean): Promise<void> {
    try {
      const downloadedNote = `YouTubeOriginal:${video.id}`;
      // A video with a larger clip gives its usual clip the first time and the larger one once a
      // download of it has been noted. The note is in the phone's memory, so this holds after a
      // restart with the same storage too.
      const clip = video.largerClip && (await memory.read(downloadedNote)) ? video.largerClip : video.clip;
      if (!clip) throw new PhoneError('진행 중인 라이브 방송은 가져올 수 없어요.', 'LIVE');
      // The real bytes are fetched before the timed progress begins, so a network failure shows up
      // without any progress.
      const file = await fetchClip(clip);
      status.state = 'downloading';
      await download(inside, stop.signal, fraction => {
        status.progress = Math.round(fraction * 100);
      });
      // Noted only after the whole download, so a cancelled one doesn't count as the first.
      if (video.largerClip) await memory.write(downloadedNote, true);
      const uri = inside.files.put(`file:///data/user/0/studio/cache/originals/${requestId}.mp4`, file);
      const { seconds, width, height } = clips[clip];
      // The file always covers the whole video, also when a part would have been enough.
      Object.assign(status, { state: 'done', message: '원본을 가져왔어요.', uri, width, height });
      if (ranged) Object.assign(status, { rangeStart: 0, rangeEnd: seconds });
    } catch (error) {
      // The signal decides, not the error: whatever fails after a cancellation is reported as
      // cancelled.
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
      // Looked up before the job is recorded, so a lookup that throws fails `start` and leaves no
      // job behind.
      const video = openVideo(site, videoId);
      const { title } = video;
      const status = { state: 'preparing', videoId, title, progress: 0, message: '원본을 가져오는 중…' };
      const job: Job = { status, stop: new AbortController() };
      jobs.set(requestId, job);
      void bring(requestId, job, video, startSec !== undefined && endSec !== undefined);
    },
    async status({ requestId }) {
      return jobOf(requestId).status;
    },
    async cancel({ requestId }) {
      jobOf(requestId).stop.abort();
    },
    async release({ requestId }) {
      const { status, stop } = jobOf(requestId);
      // A running job is stopped; a finished one has a URI, and its file is removed with it.
      stop.abort();
      if (status.uri) inside.files.remove(status.uri);
      jobs.delete(requestId);
    },

    async metadata({ videoId }) {
      const video = openVideo(site, videoId);
      const { title, description, tags, channel, license, views } = video;
      return {
        videoId,
        title,
        description,
        tags: [...tags],
        uploader: channel.title,
        channel: channel.title,
        channelId: channel.id,
        channelUrl: `https://www.youtube.com/channel/${channel.id}`,
        license,
        views,
        duration: secondsOf(video),
      };
    },

    async searchMetadata({ query, country, limit, page }) {
      const found = site.search(query, country);
      // Pages count from 0: page 1 with a limit of 20 shows results 20 to 39, and another page
      // follows if more than 40 were found.
      const end = (page + 1) * limit;
      return { items: found.slice(page * limit, end).map(searchRow), hasNextPage: found.length > end };
    },

    async captions({ requestId, videoId, language }) {
      const video = openVideo(site, videoId);
      const stop = new AbortController();
      captionReads.set(requestId, stop);
      // The wait leaves time for a cancellation to arrive.
      await new Promise(resolve => setTimeout(resolve, CAPTION_MS));
      // Forgotten before the checks below, so that a refused read leaves no entry either.
      captionReads.delete(requestId);
      if (stop.signal.aborted) throw new PhoneError('자막 가져오기를 취소했어요.', 'CANCELLED');
      if (!video.hasCaptions || !isCaptionLanguage(language)) {
        throw new PhoneError('이 언어의 자막이 없어요.', 'NO_CAPTIONS');
      }
      const { title, description, tags } = video;
      const segments = captionsOf(language, secondsOf(video));
      return { videoId, language, segments, title, description, tags: [...tags] };
    },
    async cancelCaptions({ requestId }) {
      captionReads.get(requestId)?.abort();
    },
  };
}

/** What a list of results shows of a video: no licence, date or description. */
function searchRow(video: SiteVideo) {
  const { id, title, channel, views } = video;
  const duration = secondsOf(video);
  return {
    id,
    title,
    channel: channel.title,
    channelId: channel.id,
    duration,
    durationLabel: playTime(duration),
    views,
    viewsLabel: `조회수 ${views.toLocaleString('ko-KR')}회`,
    thumbnail: thumbnailOf(id),
    ...(!video.clip && { liveStatus: 'is_live' }),
  };
}

async function fetchClip(name: ClipName): Promise<Blob> {
  const reply = await fetch(clipAddress(name)).catch(() => undefined);
  // No connection and a reply with an error status end in the same failure.
  if (!reply?.ok) throw new PhoneError('원본을 가져오지 못했어요. 네트워크를 확인해주세요.', 'NETWORK');
  return reply.blob();
}
