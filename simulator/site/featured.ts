import { shortClips } from './clips';
import { cycle, hashOf } from './dice';
import { notices } from './notices';
import { DAY, type SiteChannel, type SitePlaylist, type SiteVideo, thumbnailOf } from './records';

// The channels and videos that are written by hand. Every site begins with them, so tests can call them by name.

/** Ids of the videos that each show one thing. */
export const featured = {
  /** Three minutes of talk with pauses, enough for three different shorts. */
  talk: 'sim1-video1',
  creativeCommons: 'sim1-video2',
  prohibited: 'sim1-video3',
  musicCredit: 'sim1-video4',
  /** The same talk, which only recognition can write down. */
  withoutCaptions: 'sim1-video5',
  /** This one is a little too long for a ranking of whole shorts. */
  overHalfAMinute: 'sim2-video1',
  undated: 'sim2-video2',
  live: 'sim2-video3',
  /** A short puppy video that was taken down. */
  unavailable: 'sim4-gone01',
  /** A short that comes larger at its second download. */
  upgradable: 'sim4-short1',
} as const;

const traits: Record<string, Partial<SiteVideo> & { notice?: string }> = {
  [featured.creativeCommons]: { license: 'creativeCommon' },
  [featured.prohibited]: { notice: notices.prohibition },
  [featured.musicCredit]: { notice: notices.musicCredit },
  [featured.withoutCaptions]: { hasCaptions: false },
  [featured.overHalfAMinute]: { clip: 'teal' },
  [featured.undated]: { publishedAt: '' },
  [featured.live]: { clip: undefined, hasCaptions: false },
  [featured.unavailable]: { unavailable: true },
  [featured.upgradable]: { largerClip: 'red-large' },
};

interface Shelf {
  channel: Pick<SiteChannel, 'title' | 'handle' | 'topic' | 'subscribers'>;
  tags: string[];
  /** Titles by video id, newest first. */
  titles: Record<string, string>;
  areShort?: boolean;
}

const shelves: Shelf[] = [
  {
    channel: { title: '느린 부엌', handle: '@slow-kitchen', topic: '26', subscribers: 182_000 },
    tags: ['요리', '집밥', '레시피'],
    titles: {
      'sim1-video1': '묵은지로 끓이는 김치찌개, 국물이 다른 이유',
      'sim1-video2': '달걀 여섯 개로 차리는 일주일 아침',
      'sim1-video3': '칼을 갈면 요리가 달라집니다',
      'sim1-video4': '시장에서 만 원으로 장보기',
      'sim1-video5': '밥솥 없이 밥 짓기 🍚',
      'sim1-video6': '할머니의 된장, 일 년 기록',
      'sim1-video7': '면 삶는 시간에 관한 거의 모든 것',
      'sim1-video8': '비 오는 날의 부침개 네 가지',
    },
  },
  {
    channel: { title: '골목 산책자', handle: '@alley-walker', topic: '19', subscribers: 9400 },
    tags: ['산책', '여행', '골목'],
    titles: {
      'sim2-video1': '을지로 새벽 다섯 시',
      'sim2-video2': '부산 산복도로를 끝까지 걸어 봤습니다',
      'sim2-video3': '이름 없는 골목에서 만난 고양이들 🐈',
      'sim2-video4': '군산, 오래된 극장의 마지막 상영',
      'sim2-video5': '첫차를 타고 바다까지',
      'sim2-video6': '서촌의 지붕은 왜 낮을까',
      'sim2-video7': '비가 그친 뒤의 제주 돌담길',
      'sim2-video8': '강릉역에서 걸어서 십 분',
    },
  },
  {
    channel: { title: '밤의 작업실', handle: '@night-workshop', topic: '26' },
    tags: ['목공', '만들기', '수리'],
    titles: {
      'sim3-video1': '버려진 의자를 살리는 하룻밤',
      'sim3-video2': '못 없이 책장 만들기',
      'sim3-video3': '라디오가 다시 노래하기까지',
      'sim3-video4': '대패질 소리만 삼 분',
      'sim3-video5': '손잡이 하나로 바뀌는 서랍',
      'sim3-video6': '삼만 원으로 만든 작업등',
      'sim3-video7': '나무는 왜 휘어질까',
      'sim3-video8': '처음 만드는 사람이 꼭 하는 실수 일곱 가지',
    },
  },
  {
    channel: { title: '마당의 네 발', handle: '@yard-paws', topic: '15', subscribers: 56_000 },
    tags: ['동물', '쇼츠', 'animal', 'shorts'],
    areShort: true,
    titles: {
      'sim4-short1': '첫눈을 본 강아지 · Puppy meets snow',
      'sim4-short2': '강아지의 계단 도전 · Puppy on the stairs',
      'sim4-short3': '목욕이 싫은 강아지 · Puppy hates the bath',
      'sim4-short4': '거울 앞의 강아지 · Puppy in the mirror',
      'sim4-short5': '졸다가 넘어진 강아지 · Sleepy puppy',
      'sim4-short6': '상자에 들어간 고양이 · Cat in a box',
      'sim4-short7': '고양이의 높이뛰기 · Cat high jump',
      'sim4-short8': '빗소리를 듣는 고양이 · Cat and the rain',
      'sim4-short9': '고양이와 털실 · Cat with yarn',
      'sim4-shortA': '줄 맞춰 걷는 오리 · Duck parade',
      'sim4-shortB': '수박 먹는 오리 · Duck eats a melon',
      'sim4-shortC': '오리의 첫 수영 · Duck learns to swim',
      'sim4-gone01': '공을 놓친 강아지 · Puppy drops the ball',
    },
  },
];

export function featuredVideos(today: number): SiteVideo[] {
  return shelves.flatMap(({ tags, titles, areShort, ...shelf }, line) => {
    const channel: SiteChannel = { id: `UCsimulated-channel-000${line + 1}`, region: 'KR', ...shelf.channel };
    return Object.entries(titles).map(([id, title], index): SiteVideo => {
      const { notice, ...own } = traits[id] ?? {};
      return {
        id,
        title,
        description: `${title}. ${channel.title} 채널의 이야기입니다.${notice ? `\n\n${notice}` : ''}`,
        tags,
        channel,
        views: 900 + (hashOf(id) % 1_400_000),
        publishedAt: new Date(today - (index * 3 + line) * DAY).toISOString(),
        license: 'youtube',
        clip: areShort ? cycle(shortClips, index) : 'talk',
        hasCaptions: true,
        ...own,
      };
    });
  });
}

/** The first playlist has two entries that an app must not trust; the second holds the dozen shorts. */
export function featuredPlaylists(videos: readonly SiteVideo[]): SitePlaylist[] {
  const entriesOf = (prefix: string) =>
    videos
      .filter(({ id }) => id.startsWith(prefix))
      .map(({ id, title, channel }) => ({ id, title, channel: channel.title, thumbnail: thumbnailOf(id) }));
  const foreign = { ...cycle(entriesOf('sim3-video'), 0), thumbnail: 'https://pictures.example/cover.jpg' };
  const broken = { id: 'deleted', title: '삭제된 동영상', channel: '', thumbnail: '' };
  return [
    { id: 'PLsimulated-playlist-0001', title: '다시 볼 영상', entries: [...entriesOf('sim1-video'), broken, foreign] },
    { id: 'PLsimulated-playlist-0002', title: '네 발 쇼츠 모음', entries: entriesOf('sim4-short') },
  ];
}
