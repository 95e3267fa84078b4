/*
 * Makes any number of videos and their channels without stored data. `generatedVideos` turns a
 * video's number into a channel's place and an episode; `author` and `video` then fill in the
 * records with throws seeded by their ids. The throws of a record form one sequence, so their
 * order matters: one more in the middle changes the values after it.
 */
import { type ClipName, shortClips } from './clips';
import { cycle, dice } from './dice';
import { notices } from './notices';
import { DAY, regions, type SiteChannel, type SiteVideo } from './records';
import { type SiteLanguage, type Topic, topics } from './topics';

// The crowd of the site. Each record follows from its number alone, so a larger site begins with the smaller one.

/** Channels come in groups that hold every topic and region: two Korean ones and a foreign one for each topic. */
const GROUP = topics.length * 3;
const VIDEOS_PER_CHANNEL = 12;

const foreignRegions = regions.filter(region => region !== 'KR');

const phrases: Record<SiteLanguage, { places: string[]; angles: string[]; about: string }> = {
  ko: {
    places: ['다락방', '정거장', '수첩', '등대', '오두막', '우체통', '옥탑방'],
    angles: ['처음 해 봤습니다', '일주일의 기록', '가장 많이 받은 질문', '하이라이트', '이것만 알면 됩니다 ✨'],
    about: '끝까지 봐 주셔서 고맙습니다. 궁금한 점은 댓글로 남겨 주세요.',
  },
  en: {
    places: ['attic', 'platform', 'notebook', 'lighthouse', 'cabin', 'postbox', 'porch'],
    angles: ['my first try', 'one week later', 'your questions', 'highlights', 'all you need to know ✨'],
    about: 'Thank you for watching to the end. Questions are welcome in the comments.',
  },
  ja: {
    places: ['屋根裏', '停留所', '手帳', '灯台', '山小屋', '郵便箱', '縁側'],
    angles: ['初めての挑戦', '一週間の記録', 'よくある質問', 'ハイライト', 'これだけで大丈夫 ✨'],
    about: '最後までご覧いただきありがとうございます。質問はコメントへどうぞ。',
  },
};

/** Nearly half of the videos are long ones. */
const clipChoice: ClipName[] = [...shortClips, 'teal', 'talk', 'talk', 'talk', 'talk', 'talk'];
/**
 * Repeated entries are weights: three in five videos get 'youtube', and the other two licences one
 * in five each.
 */
const licenseChoice: SiteVideo['license'][] = ['youtube', 'youtube', 'youtube', 'creativeCommon', 'unknown'];
const noticeChoice = Object.values(notices);

interface Author {
  channel: SiteChannel;
  topic: Topic;
  language: SiteLanguage;
}

export function generatedVideos(count: number, today: number): SiteVideo[] {
  const authors: Author[] = [];
  return Array.from({ length: count }, (_, number) => {
    const round = Math.floor(number / GROUP);
    // A group's channels take turns, one video each per round, and after twelve rounds the next
    // group begins. If GROUP were 30, video 65 would be in round 2, at place 5, as episode 3;
    // video 360 would open place 30 with episode 1.
    const place = Math.floor(round / VIDEOS_PER_CHANNEL) * GROUP + (number % GROUP);
    // Videos of one channel share a single channel object, made when its first video comes up.
    authors[place] ??= author(place);
    return video(number, authors[place], (round % VIDEOS_PER_CHANNEL) + 1, today);
  });
}

function author(number: number): Author {
  const id = `UCgenerated-${String(number).padStart(12, '0')}`;
  const roll = dice(id);
  const topic = cycle(topics, number);
  const ofTopic = Math.floor(number / topics.length);
  // `cycle` rounds the sum down, so a topic's foreign region moves on by one with each group. With
  // a GROUP of 30, channel 25 gets entry 25 % 9 = 7, which is 'IN', and channel 55 gets entry 8,
  // 'BR'.
  const region = ofTopic % 3 < 2 ? 'KR' : cycle(foreignRegions, (number % GROUP) + number / GROUP);
  const language = region === 'KR' ? 'ko' : region === 'JP' ? 'ja' : 'en';
  const channel: SiteChannel = {
    id,
    title: `${topic.name[language]} ${cycle(phrases[language].places, number)} ${ofTopic + 1}`,
    handle: `@${topic.name.en}-${ofTopic + 1}`,
    topic: topic.id,
    region,
    subscribers: roll() < 0.1 ? undefined : Math.round(10 ** (2 + 4.5 * roll())),
  };
  return { channel, topic, language };
}

function video(number: number, { channel, topic, language }: Author, episode: number, today: number): SiteVideo {
  // Three letters and eight digits make the eleven characters of a video id.
  const id = `sim${String(number).padStart(8, '0')}`;
  const roll = dice(id);
  const pick = <Entry>(list: readonly Entry[]) => cycle(list, roll() * list.length);
  const { angles, about } = phrases[language];
  const subject = pick(topic.subjects[language]);
  const title = `${subject} · ${pick(angles)} #${episode}`;
  const notice = roll() < 0.1 ? `\n\n${pick(noticeChoice)}` : '';
  const isLive = roll() < 0.02;
  // Most videos are recent; the oldest are three years old.
  const age = Math.round(roll() ** 3 * 3 * 365 * DAY);
  return {
    id,
    title,
    description: `${title} | ${channel.title}\n${about}${notice}`,
    tags: [subject, ...Object.values(topic.name)],
    channel,
    views: Math.round(10 ** (1.5 + 5.5 * roll())),
    publishedAt: roll() < 0.04 ? '' : new Date(today - age).toISOString(),
    license: pick(licenseChoice),
    clip: isLive ? undefined : pick(clipChoice),
    hasCaptions: !isLive,
  };
}
