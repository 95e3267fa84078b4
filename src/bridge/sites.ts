import { isChannelId, isVideoId } from '../model/video-site';
import { type AppIntakePlugin, isNative, pluginNames, registerNativePlugin, type SocialPublishPlugin } from './plugins';
import { channelLink, SITE_ORIGIN, watchLink } from './video-links';

// Pages outside the studio: the video site, and the creator's channels.

const intake = registerNativePlugin<AppIntakePlugin>(pluginNames.intake);
const social = registerNativePlugin<SocialPublishPlugin>(pluginNames.social);

/** Where the studio's outward links lead. */
export const siteAddresses = {
  home: SITE_ORIGIN,
  studio: 'https://studio.youtube.com/',
  charts: 'https://charts.youtube.com/charts',
  dataExport: 'https://takeout.google.com/',
  apiQuota: 'https://console.cloud.google.com/apis/api/youtube.googleapis.com/quotas',
  apiHelp: 'https://developers.google.com/youtube/v3/getting-started?hl=ko',
  info: 'https://support.google.com/youtube/answer/7239739?hl=ko',
  instagram: 'https://www.instagram.com/',
  facebook: 'https://www.facebook.com/',
} as const;

const countries = ['KR', 'US', 'JP'];

const { home, charts } = siteAddresses;
const query = (values: Record<string, string>) => new URLSearchParams(values);

/** The page of each section; nothing when it lacks the id that it needs. */
const sections = new Map<string, (country: string, text: string) => string | false>([
  ['home', () => `${home}/`],
  ['music', country => `${charts}/TrendingVideos/${country.toLowerCase()}/weekly`],
  ['movies', country => `${charts}/TrendingTrailers/${country}`],
  ['gaming', country => `${home}/gaming?${query({ gl: country, hl: 'ko' })}`],
  ['search', (country, text) => `${home}/results?${query({ search_query: text, gl: country })}`],
  ['channel', (_, text) => isChannelId(text) && channelLink(text)],
  ['watch-later', () => `${home}/playlist?${query({ list: 'WL' })}`],
  ['takeout', () => siteAddresses.dataExport],
  ['video', (_, text) => isVideoId(text) && watchLink(text)],
  ['api-quota', () => siteAddresses.apiQuota],
  ['api-help', () => siteAddresses.apiHelp],
  ['info', () => siteAddresses.info],
]);

/** Opens a page of the video site: in its app on the phone, in a new window in a browser. */
export async function openYouTube(section = 'home', country = 'KR', text = ''): Promise<void> {
  const place = countries.includes(country) ? country : 'KR';
  if (isNative()) return intake.openYouTube({ section, country: place, query: text });
  const address = sections.get(section)?.(place, text);
  if (!address) throw new Error('지원하지 않는 유튜브 메뉴예요.');
  openWindow(address);
}

interface OpenedChannel {
  /** What was opened: "app" for the platform's own app, "browser" for a window. */
  opened: string;
  url?: string;
}

/** Opens a channel or account where its owner manages it. */
export async function openSocialChannel(platform: string, address = ''): Promise<OpenedChannel> {
  if (isNative()) return social.openChannel({ platform, ...(address && { url: address }) });
  const pages = new Map([
    ['youtube', address || `${home}/`],
    ['instagram', siteAddresses.instagram],
    ['facebook', siteAddresses.facebook],
  ]);
  const url = pages.get(platform);
  if (!url) throw new Error('채널을 선택해주세요.');
  openWindow(url);
  return { opened: 'browser', url };
}

/** Opens a page that learns neither who opened it nor from where. */
function openWindow(address: string): void {
  window.open(address, '_blank', 'noopener,noreferrer');
}
