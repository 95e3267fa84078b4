// What the video site's ids and hosts look like. Links are read and written in `bridge/video-links`.

/** The hosts of the video site, by kind. */
export const siteHosts = {
  main: 'www.youtube.com',
  bare: 'youtube.com',
  mobile: 'm.youtube.com',
  music: 'music.youtube.com',
  shortLink: 'youtu.be',
  /** The embedded player, which sets no cookies. */
  embed: 'www.youtube-nocookie.com',
  image: 'i.ytimg.com',
} as const;

export const isVideoId = (value: unknown): value is string => typeof value === 'string' && /^[\w-]{11}$/.test(value);

export const isChannelId = (value: unknown): value is string =>
  typeof value === 'string' && /^UC[\w-]{22}$/.test(value);

/** The address leads over https to the site's image host, or to one of its twins with a digit after the first letter. */
export function isSiteImage(address: string): boolean {
  return address.replace(/^(https:\/\/\w)\d/, '$1').startsWith(`https://${siteHosts.image}/`);
}
