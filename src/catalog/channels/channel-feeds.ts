/*
 * Turns a channel id, a typed text or a video into a channel feed. On the phone the native calls
 * answer; in a browser the public feed is fetched and parsed, and both results go through
 * `normalizeChannelFeed`. The search that starts from a video builds on these two ways and tries
 * one road after another, collecting facts about the video as it goes. A road that fails counts as
 * no answer, so only the end of the search reports an error.
 */
import { fetchNativeChannel, resolveNativeChannel, resolveNativeVideoChannel } from '../../bridge/native-platform';
import { readYouTubeMetadata } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import { channelLink, oEmbedAddress, SITE_ORIGIN, youtubeVideoId } from '../../bridge/video-links';
import { type CatalogVideo, normalizeCatalogVideo, refuseExample } from '../../model/catalog-video';
import type { SourceBookmarkMeta } from '../../model/sources';
import { isChannelId } from '../../model/video-site';
import { isRecord } from '../../shared/text';
import { type ChannelFeed, channelReference, normalizeChannelFeed } from './channel-data';

// Finds channels and fetches their feeds: through the phone, or in a browser from the site's public Atom feed.

const TIMEOUT_MS = 15_000;
/**
 * These are namespace names that `parseFeed` compares as text, not addresses to load. Changing
 * http to https would make every lookup come back empty.
 */
const ATOM = 'http://www.w3.org/2005/Atom';
const SITE_SCHEMA = 'http://www.youtube.com/xml/schemas/2015';
const MEDIA = 'http://search.yahoo.com/mrss/';

async function fetchPublic(address: string): Promise<Response> {
  // The time limit also covers reading the body, which the caller does later.
  const response = await fetch(address, { credentials: 'omit', signal: AbortSignal.timeout(TIMEOUT_MS) });
  // `fetch` resolves for a 404 too, so the status has to be turned into a failure here.
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response;
}

function parseFeed(id: string, xml: string): ChannelFeed {
  const document = new DOMParser().parseFromString(xml, 'application/xml');
  const feed = document.documentElement;
  // `DOMParser` doesn't throw on malformed XML but returns a document that holds a `parsererror`
  // element.
  if (feed.namespaceURI !== ATOM || document.querySelector('parsererror')) throw new Error('No Atom feed.');
  // Searches all descendants, so nested media elements are found as well. The namespace keeps an
  // Atom title apart from a media title. An absent element gives undefined, which the normalizing
  // step replaces or, for a video id, drops with its entry.
  const first = (parent: Element, space: string, name: string) => parent.getElementsByTagNameNS(space, name)[0];
  const items = [...feed.getElementsByTagNameNS(ATOM, 'entry')].map(entry => ({
    id: first(entry, SITE_SCHEMA, 'videoId')?.textContent,
    title: first(entry, ATOM, 'title')?.textContent,
    publishedAt: first(entry, ATOM, 'published')?.textContent,
    thumbnail: first(entry, MEDIA, 'thumbnail')?.getAttribute('url'),
    views: first(entry, MEDIA, 'statistics')?.getAttribute('views'),
  }));
  // No `checkedAt` is passed, so the feed gets the current time.
  return normalizeChannelFeed({ id, title: first(feed, ATOM, 'title')?.textContent, items });
}

/** The current feed of a channel whose id is known. */
export async function fetchChannel(reference: string): Promise<ChannelFeed> {
  // Links that contain an id work too; a handle parses but has a null id and is refused on the
  // next line.
  const { id } = channelReference(reference);
  if (!id) throw new Error('채널 ID를 확인해주세요.');
  refuseExample(id);
  if (isNative()) return normalizeChannelFeed(await fetchNativeChannel(id));
  try {
    // Parsing stays inside the `try`, so a timeout, a bad status and a page that is no feed all
    // end in the same sentence, with the cause attached.
    return parseFeed(id, await (await fetchPublic(`${SITE_ORIGIN}/feeds/videos.xml?channel_id=${id}`)).text());
  } catch (cause) {
    throw new Error(
      '이 브라우저에서 채널 피드를 열지 못했어요. 휴대폰 앱에서 새 영상을 확인하거나 유튜브에서 채널을 열어주세요.',
      { cause },
    );
  }
}

/** The feed of the channel that a typed text names. Only the phone can resolve a handle. */
export async function resolveChannel(text: string): Promise<ChannelFeed> {
  const { id, input } = channelReference(text);
  // Stands before both branches, so an example is refused before anything is asked of the phone or
  // the network.
  refuseExample(input);
  if (isNative()) return normalizeChannelFeed(await resolveNativeChannel(input));
  if (id) return fetchChannel(id);
  throw new Error('브라우저에서는 채널 ID나 RSS 주소로 추가해주세요. 휴대폰 앱에서는 @채널 주소도 사용할 수 있어요.');
}

/** The author of a video, else its title, as the site tells anybody; empty when it doesn't. */
export async function publicNameOfVideo(videoId: string): Promise<string> {
  const answer: unknown = await fetchPublic(oEmbedAddress(videoId))
    .then(response => response.json())
    .catch(() => undefined);
  // An empty author falls through to the title. A failed request leaves `answer` undefined, which
  // ends as an empty string.
  const name = isRecord(answer) && (answer.author_name || answer.title);
  return typeof name === 'string' ? name : '';
}

interface ChannelLookups {
  lookupCatalog?(videoId: string): CatalogVideo | undefined | Promise<CatalogVideo | undefined>;
  requestMetadata?(videoId: string): Promise<{ item?: CatalogVideo }>;
}

interface VideoChannel {
  /** The feed has no items when the channel is known but its feed could not be fetched. */
  feed: ChannelFeed;
  /** What was learnt about the video on the way. */
  meta: SourceBookmarkMeta;
}

/**
 * Drops undefined, empty strings and empty lists, so that merging a later record can't wipe what
 * an earlier one gave: a category of "26" survives a later "".
 */
function subjectOf({ categoryId, collectionQuery, description, tags }: Partial<CatalogVideo> = {}): SourceBookmarkMeta {
  const fields = Object.entries({ categoryId, collectionQuery, description, tags });
  return Object.fromEntries(fields.filter(([, value]) => value?.length));
}

/** Runs one step of a search that goes on with the next when it fails. */
const attempt = <Result>(step: () => Result | Promise<Result>) =>
  Promise.resolve()
    .then(step)
    .catch(() => undefined);

/** Finds the channel of a video by every road there is, the cheapest first. Once its id is known, this succeeds. */
export async function resolveChannelFromVideo(
  video: Partial<CatalogVideo> & { videoId?: string },
  { lookupCatalog, requestMetadata }: ChannelLookups = {},
): Promise<VideoChannel> {
  const videoId = youtubeVideoId(video.id) ?? youtubeVideoId(video.videoId) ?? youtubeVideoId(video.url);
  refuseExample(videoId ?? '');
  refuseExample(video.channelId ?? '');
  const meta: SourceBookmarkMeta = {};
  // An invalid id becomes an empty string, which lets `||=` fill it from the catalog below.
  let channelId = isChannelId(video.channelId) ? video.channelId : '';
  let title = video.channel?.trim() ?? '';
  let link = video.channelUrl?.trim() ?? '';

  // Spreads `meta` when called, so whatever should be in the result must have been merged before.
  const foundIn = (feed: ChannelFeed): VideoChannel => ({
    feed,
    meta: { ...meta, channelId: feed.id, channel: feed.title, channelUrl: feed.url },
  });
  const byId = async (id: string): Promise<VideoChannel> => {
    const feed = (await attempt(() => fetchChannel(id))) ?? normalizeChannelFeed({ id, title: title || id });
    // A feed that couldn't be fetched is titled with the known name, or else with the id. The id
    // is no name, so `channel` is then left out.
    const channel = [feed.title, title].find(name => name && name !== id);
    return { feed, meta: { ...meta, channelId: id, ...(channel && { channel }), channelUrl: channelLink(id) } };
  };
  const byRecord = async (record: Partial<CatalogVideo> | undefined) => {
    // Must come before `byId`, which falls back on this title when the feed can't be fetched.
    title = record?.channel || title;
    Object.assign(meta, subjectOf(record));
    return isChannelId(record?.channelId) ? byId(record.channelId) : undefined;
  };
  // In a browser a handle link fails inside `resolveChannel`; `attempt` turns that into undefined
  // and the search goes on.
  const byLink = (address: string | undefined) =>
    address ? attempt(async () => foundIn(await resolveChannel(address))) : undefined;
  const byPhone = async (id: string) => {
    const feed = await attempt(async () => normalizeChannelFeed(await resolveNativeVideoChannel(id)));
    if (feed) return foundIn(feed);
    const answer = await readYouTubeMetadata(id);
    const record = normalizeCatalogVideo({ ...answer, id, channel: answer.channel || answer.uploader });
    // Without a channel id in the record, its channel link is the last thing to try.
    return (await byRecord(record)) ?? byLink(record?.channelUrl);
  };

  // A known id without a name still needs the lookup, since the name may have to stand in for the
  // feed's title. Values that the caller gave win over the catalog's.
  if (videoId && !(channelId && title)) {
    const known = await attempt(() => lookupCatalog?.(videoId));
    channelId ||= isChannelId(known?.channelId) ? known.channelId : '';
    title ||= known?.channel ?? '';
    link ||= known?.channelUrl ?? '';
    Object.assign(meta, subjectOf(known));
  }
  let found = channelId ? await byId(channelId) : await byLink(link);
  // `??=` doesn't evaluate its right side once something is found, so later roads cost no request.
  if (videoId && isNative()) found ??= await attempt(() => byPhone(videoId));
  if (videoId && requestMetadata) found ??= await attempt(async () => byRecord((await requestMetadata(videoId)).item));
  if (!found) throw new Error('이 영상의 채널 정보를 아직 확인하지 못했어요. 인터넷 연결 후 다시 눌러주세요.');
  return found;
}
