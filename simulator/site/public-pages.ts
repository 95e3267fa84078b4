/*
 * Answers two kinds of address from the site's records. `publicPage` looks at the path, finds the
 * channel or video that the query names, and wraps the text in a reply; `atomFeed` writes the
 * feed. Whatever finds no record ends in the same 404.
 */
import { esc } from '../../src/shared/html';
import { type SiteChannel, thumbnailOf } from './records';
import type { VideoSite } from './site';

// What the site tells any browser: a channel's Atom feed and a video's oEmbed record. Tests intercept the requests.

interface PublicPage {
  status: number;
  contentType: string;
  body: string;
  headers: Record<string, string>;
}

/** The real feed lists so many videos. */
const FEED_ENTRIES = 15;

/**
 * Titles are free text and go through `esc`, since a bare "&" or "<" would break the XML. An empty
 * `publishedAt` leaves its element out.
 */
function atomFeed(site: VideoSite, channel: SiteChannel): string {
  const entries = site
    .uploads(channel)
    .slice(0, FEED_ENTRIES)
    .map(
      ({ id, title, publishedAt, views }) => `<entry>
  <id>yt:video:${id}</id><yt:videoId>${id}</yt:videoId><yt:channelId>${channel.id}</yt:channelId>
  <title>${esc(title)}</title>${publishedAt && `<published>${publishedAt}</published>`}
  <media:group>
    <media:title>${esc(title)}</media:title><media:thumbnail url="${thumbnailOf(id)}" width="480" height="360"/>
    <media:community><media:statistics views="${views}"/></media:community>
  </media:group>
</entry>`,
    );
  return `<?xml version="1.0" encoding="UTF-8"?>
<feed xmlns:yt="http://www.youtube.com/xml/schemas/2015" xmlns:media="http://search.yahoo.com/mrss/" xmlns="http://www.w3.org/2005/Atom">
<id>yt:channel:${channel.id}</id><title>${esc(channel.title)}</title>
${entries.join('\n')}
</feed>`;
}

/** The answer to an address of the site, in the form that Playwright's `route.fulfill` takes. */
export function publicPage(site: VideoSite, address: string): PublicPage {
  const { pathname, searchParams } = new URL(address);
  // The header lets a page from another origin read the reply, the 404 included.
  const page = (status: number, contentType: string, body: string) => ({
    status,
    contentType: `${contentType}; charset=utf-8`,
    body,
    headers: { 'Access-Control-Allow-Origin': '*' },
  });
  const channel = pathname === '/feeds/videos.xml' && site.channel(searchParams.get('channel_id') ?? '');
  if (channel) return page(200, 'application/atom+xml', atomFeed(site, channel));
  // The id is taken from the last eleven characters, so "watch?v=sim1-video1" gives "sim1-video1".
  // An address with anything after the id finds no video.
  const video = pathname === '/oembed' && site.video(searchParams.get('url')?.slice(-11) ?? '');
  if (!video || video.unavailable) return page(404, 'text/plain', 'Not Found');
  return page(200, 'application/json', JSON.stringify({ title: video.title, author_name: video.channel.title }));
}
