import { isVideoId } from './sites';

const siteHosts = new Set(['youtube.com', 'www.youtube.com', 'm.youtube.com', 'music.youtube.com']);
const shortLinkHost = 'youtu.be';
const playerPaths = new Set(['shorts', 'embed', 'live']);

/** The id of the video that a link of the video site leads to. */
export function parseYoutube(text: string): string | undefined {
  if (!URL.canParse(text.trim())) return undefined;
  const link = new URL(text.trim());
  if (!/^https?:$/.test(link.protocol)) return undefined;
  const [first, second] = link.pathname.split('/').slice(1);
  const id =
    link.hostname === shortLinkHost ? first : siteHosts.has(link.hostname) ? idInPage(link, first, second) : undefined;
  return isVideoId(id) ? id : undefined;
}

function idInPage(link: URL, first = '', second = ''): string | undefined {
  return link.searchParams.get('v') ?? (playerPaths.has(first) ? second : undefined);
}

/** Every web address in a text, in its order. */
export function linksIn(text: string): string[] {
  return text.match(/https?:\/\/[^\s<>]+/g) ?? [];
}
