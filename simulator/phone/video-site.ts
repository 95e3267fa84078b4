/*
 * Builds a fixed catalogue when the module loads and answers lookups from it. Channels and videos
 * are derived from the same list by position, so a video's channelId matches its channel. The clip
 * is fetched separately by address and shared between callers.
 */
import { PhoneError } from './plugin';
import { type VideoFacts, videoFacts } from './video-frame';

// The video site as this phone knows it: three channels with eight videos each, all of them the app's sample clip. Any
// other well-formed id is a video too, so that links from elsewhere in the app lead somewhere.

export interface SiteVideo {
  id: string;
  title: string;
  description: string;
  tags: string[];
  channelId: string;
  channel: string;
  views: number;
  /**
   * ISO text in UTC, so comparing the strings also compares the times.
   */
  publishedAt: string;
}

export interface SiteChannel {
  id: string;
  title: string;
  handle: string;
}

/**
 * Topic index and channel line set the age as index * 3 + line days. The first topics are 0, 1 and
 * 2 days old, the second ones 3, 4 and 5, so the channels take turns and no two videos share a
 * day.
 */
const day = 86_400_000;

/**
 * Positions become ids: the second topic of the first channel is sim1-video2, so reordering gives
 * ids to other videos. These ids have exactly 11 characters, as siteVideo demands; a tenth topic
 * would get 12 and not be found.
 */
const catalogue = [
  {
    title: '느린 부엌',
    handle: '@slow-kitchen',
    tags: ['요리', '집밥', '레시피'],
    topics: [
      '묵은지로 끓이는 김치찌개, 국물이 다른 이유',
      '달걀 여섯 개로 차리는 일주일 아침',
      '칼을 갈면 요리가 달라집니다',
      '시장에서 만 원으로 장보기',
      '밥솥 없이 밥 짓기 🍚',
      '할머니의 된장, 일 년 기록',
      '면 삶는 시간에 관한 거의 모든 것',
      '비 오는 날의 부침개 네 가지',
    ],
  },
  {
    title: '골목 산책자',
    handle: '@alley-walker',
    tags: ['산책', '여행', '골목'],
    topics: [
      '을지로 새벽 다섯 시',
      '부산 산복도로를 끝까지 걸어 봤습니다',
      '이름 없는 골목에서 만난 고양이들 🐈',
      '군산, 오래된 극장의 마지막 상영',
      '첫차를 타고 바다까지',
      '서촌의 지붕은 왜 낮을까',
      '비가 그친 뒤의 제주 돌담길',
      '강릉역에서 걸어서 십 분',
    ],
  },
  {
    title: '밤의 작업실',
    handle: '@night-workshop',
    tags: ['목공', '만들기', '수리'],
    topics: [
      '버려진 의자를 살리는 하룻밤',
      '못 없이 책장 만들기',
      '라디오가 다시 노래하기까지',
      '대패질 소리만 한 시간',
      '손잡이 하나로 바뀌는 서랍',
      '삼만 원으로 만든 작업등',
      '나무는 왜 휘어질까',
      '처음 만드는 사람이 꼭 하는 실수 일곱 가지',
    ],
  },
];

export const channels: SiteChannel[] = catalogue.map(({ title, handle }, index) => ({
  id: `UCsimulated-channel-${String(index + 1).padStart(4, '0')}`,
  title,
  handle,
}));

/** Newest first. */
export const videos: SiteVideo[] = catalogue
  .flatMap(({ title: channel, tags, topics }, line) =>
    topics.map((title, index) => ({
      id: `sim${line + 1}-video${index + 1}`,
      title,
      description: `${title}. ${channel} 채널의 이야기입니다.`,
      tags,
      channelId: channels[line]?.id ?? '',
      channel,
      views: 900 + ((index * 7 + line * 3) % 11) ** 3 * 1370,
      publishedAt: new Date(Date.now() - (index * 3 + line) * day).toISOString(),
    })),
  )
  .sort((a, b) => b.publishedAt.localeCompare(a.publishedAt));

export function siteVideo(id: string): SiteVideo {
  if (!/^[\w-]{11}$/.test(id)) throw new PhoneError('영상을 찾지 못했어요.', 'NOT_FOUND');
  const known = videos.find(video => video.id === id);
  if (known) return known;
  // The same unknown id leads to the same video each time. Eleven letters "a" add up to 1067, and
  // 1067 % 24 picks videos[11]. Only id and title are replaced; channel, tags and views stay those
  // of the picked video.
  const sum = [...id].reduce((total, letter) => total + letter.charCodeAt(0), 0);
  const like = videos[sum % videos.length];
  if (!like) throw new PhoneError('영상을 찾지 못했어요.', 'NOT_FOUND');
  return { ...like, id, title: `모의 원본 ${id}` };
}

/**
 * Holds promises instead of finished clips, so callers that ask during a fetch share it.
 */
const samples = new Map<string, Promise<VideoFacts & { file: Blob }>>();

/** The clip that every video of the site plays. */
export function sampleClip(address: string): Promise<VideoFacts & { file: Blob }> {
  let clip = samples.get(address);
  if (!clip) {
    clip = fetchClip(address).catch(error => {
      // A failed fetch is forgotten so that the next call tries again; callers already waiting
      // still get the error.
      samples.delete(address);
      throw error;
    });
    samples.set(address, clip);
  }
  return clip;
}

async function fetchClip(address: string) {
  const reply = await fetch(address).catch(() => undefined);
  // Covers both a failed connection, where reply is undefined, and an error status.
  if (!reply?.ok) throw new PhoneError('원본을 가져오지 못했어요. 네트워크를 확인해주세요.', 'NETWORK');
  const file = await reply.blob();
  return { file, ...(await videoFacts(file)) };
}
