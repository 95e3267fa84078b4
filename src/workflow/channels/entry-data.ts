import { siteAddresses } from '../../bridge/sites';
import { isChannelId, siteHosts } from '../../model/video-site';

// Handles, ids and addresses of channels, as people type them.

/** The handle with its "@"; empty text stays empty. */
export function cleanHandle(text = ''): string {
  const handle = text.trim();
  return !handle || handle.startsWith('@') ? handle : `@${handle}`;
}

/** An empty handle is nobody's. */
export const isSameHandle = (a = '', b = '') => a !== '' && a.toLowerCase() === b.toLowerCase();

export const isSecureAddress = (text: string) => /^https:\/\//i.test(text);

export const handlePage = (handle: string) => `${siteAddresses.home}/${handle}`;

export const studioPage = (channelId: string) =>
  channelId ? `${siteAddresses.studio}channel/${channelId}/editing/profile` : siteAddresses.studio;

/** The channel id in the first of these addresses that has one, or empty text. */
export function channelIdIn(...addresses: (string | undefined)[]): string {
  return /\/channel\/(UC[\w-]{22})/.exec(addresses.join(' '))?.[1] ?? '';
}

const domain = siteHosts.bare.replace('.', '\\.');
const handleAfterDomain = new RegExp(`${domain}/(@[^/?#\\s]+)`, 'i');
const address = new RegExp(`^https?://|${domain}(?:/|$)|^${siteHosts.shortLink}/`, 'i');

/** The handle in the address of a channel's page, or empty text. */
export function handleIn(text: string): string {
  const handle = handleAfterDomain.exec(text)?.[1] ?? '';
  try {
    return decodeURIComponent(handle);
  } catch {
    return handle;
  }
}

/** What a typed handle, address or id says of its channel; nothing when it names none. One of the two may be empty. */
export function readChannelEntry(input: string): { handle: string; channelId: string } | undefined {
  const text = input.trim();
  const channelId = isChannelId(text) ? text : channelIdIn(text);
  const isHandle = !channelId && !address.test(text);
  const typed = text.startsWith('@') ? text : cleanHandle(text.split(/[/?#\s]/)[0]);
  const handle = isHandle ? typed : handleIn(text);
  return handle.length > 1 || channelId ? { handle, channelId } : undefined;
}

/** A handle for a channel of which only the id is known, and perhaps a name. */
export const madeUpHandle = (name: string, channelId: string) =>
  cleanHandle(name.replace(/\s/g, '')) || `@channel-${channelId.slice(-6)}`;

/** A key that tells names apart in every script. */
export const keyOf = (prefix: string, name: string) => `${prefix}-${name.replace(/[^\p{L}\p{M}\p{N}_-]/gu, '')}`;
