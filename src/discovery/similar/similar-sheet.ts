/*
 * Finds channels that resemble given videos or followed channels and shows them in a sheet.
 * Opening it turns the seeds into a profile, ranks what the device already holds, shows that, and
 * ranks again with the videos of a live search. The shared `state` belongs to the latest opening:
 * buttons look up their result in it by index, and `syncSimilarChannelsSheet` patches the open
 * sheet from it. A live search that ends after a newer opening sees that `state` has changed and
 * drops its results.
 */
import { searchNativeYouTubeMetadata } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import { openSocialChannel, openYouTube } from '../../bridge/sites';
import { SITE_ORIGIN } from '../../bridge/video-links';
import { normalizeChannelNameKey } from '../../catalog/channels/channel-data';
import { receivedVideos } from '../../catalog/received-videos';
import { peekCatalogSearch } from '../../catalog/search/search-session';
import { searchableCatalog } from '../../catalog/seeds/offline-catalog';
import { type CatalogVideo, refuseExample } from '../../model/catalog-video';
import { html } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import {
  onAction,
  onHook,
  type RoomHost,
  type Rows,
  type SheetOptions,
  tellFailure,
  whileBusy,
} from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { searchOnFindPage } from '../core/app-search';
import { find } from '../core/find-state';
import { followedChannel, followedChannels, followedFeeds } from '../core/followed-store';
import { enrichRecordWithCatalog, loadKnownVideos } from '../core/known-videos';
import { readyLibrary, rowsOn, sourceDisplay, toggleSaved } from '../core/video-actions';
import {
  FOLLOW_FAILED,
  followChannelFromVideoRecord,
  openFollowedChannel,
  openFollowedChannelsView,
  shownChannel,
} from '../followed/following';
import { extractSimilarChannelProfile, type SimilarChannelProfile, savedLinksQuery } from './profile-data';
import { rankSimilarChannels, SIMILAR_LIVE_SOURCE, type SimilarChannelResult } from './ranking-data';
import { followedAs, type SimilarChannelsState, similarSheetFindings, similarSheetHead } from './similar-ui';

// The sheet of similar channels: a first ranking from the device at once, and a second one after a live search.

const MAX_RESULTS = 14;

const SEARCH_FAILED = '유사 채널을 검색하지 못했어요.';

let state: SimilarChannelsState | undefined;

function syncSimilarChannelsSheet(host: RoomHost): void {
  // `state` is not cleared when the sheet closes, so the element decides: with no open dialog that
  // holds the findings, nothing is painted.
  const findings = document.querySelector('dialog[open] #similar-channels-findings');
  if (state && findings) patchMarkup(findings, similarSheetFindings(state, sourceDisplay(host).saved));
}

function rank(host: RoomHost, profile: SimilarChannelProfile, live: CatalogVideo[] = []): SimilarChannelResult[] {
  // Live videos come first because the ranking takes a channel's title from its first record and
  // keeps the first record of each video id as a possible sample.
  const candidates = live.concat(
    searchableCatalog(),
    followedFeeds().flatMap(({ items }) => items),
  );
  return rankSimilarChannels(candidates, profile, {
    // While the workflow room is not loaded, no channel counts as the creator's own.
    isExcludedChannel: channel => host.neighbours.ifLoaded('workflow')?.isMyChannelEntry(channel) ?? false,
    followedIds: followedChannels().map(({ id }) => id),
    followedNames: followedChannels().map(({ title }) => normalizeChannelNameKey(title)),
    limit: MAX_RESULTS,
  });
}

/** What the phone and the catalog find for the profile's words, as marked copies. A search that fails finds nothing. */
async function searchLive({ searchQuery: query, topicId }: SimilarChannelProfile): Promise<CatalogVideo[]> {
  const request = { query, country: find.settings.country || 'KR', limit: 25, userInitiated: true };
  // Each search catches its own failure, so the other's videos still count. Outside the native app
  // only the catalog is asked.
  const native = isNative() ? await searchNativeYouTubeMetadata(request).catch(() => undefined) : undefined;
  const local = await peekCatalogSearch({ query, topic: topicId || 'all', pageSize: 60 }).catch(() => undefined);
  const found = [...receivedVideos(native?.items), ...(local?.items ?? [])];
  // The mark lets a video into the ranking even when it shares no keyword or topic. It also adds
  // to the score: three live videos of one channel give 22 + 3 × 2 = 28 points.
  return found.map(video => ({ ...video, source: SIMILAR_LIVE_SOURCE }));
}

/** Opens the sheet on videos or followed channels, and settles when its live search has ended. */
export async function openSimilarChannelsSheet(
  host: RoomHost,
  given: readonly CatalogVideo[],
  { customQuery: typed = '', ...options }: SheetOptions & { customQuery?: string } = {},
): Promise<void> {
  if (!given.length) return host.toast('기준으로 삼을 저장 영상이나 관심 채널이 없어요.');
  await whileHere(loadKnownVideos());

  const customQuery = typed.trim();
  // The enriched seeds are kept in the state, so reopening or searching again starts from them and
  // not from the bare records.
  const seeds = given.map(enrichRecordWithCatalog);
  const sources = { catalogItems: searchableCatalog(), followedFeeds: followedFeeds(), customQuery };
  const profile = extractSimilarChannelProfile(seeds, sources);
  const results = rank(host, profile);
  const statusMessage = results.length
    ? `유사 채널 ${results.length}곳을 먼저 찾았어요 · 추가 채널을 더 확인하는 중…`
    : '유사 주제의 채널을 검색하는 중…';
  // `own` stays with this call while `state` may move on to a later one. It is set before the
  // sheet opens so that the first buttons already find their results.
  const own: SimilarChannelsState = { seeds, customQuery, profile, results, statusMessage, busy: true };
  state = own;
  // Reopening repeats the whole run with the same seeds and words, live search included, so
  // follows and saves made meanwhile are taken into account.
  const reopen = (again?: SheetOptions) =>
    tellFailure({ toast: host.toast, failure: SEARCH_FAILED }, () =>
      openSimilarChannelsSheet(host, seeds, { ...again, customQuery }),
    );
  host.sheet(
    '유사 채널 검색',
    html`
      <div class="stack find-stack">
        ${similarSheetHead(own)}
        <div id="similar-channels-findings" class="stack find-stack">${similarSheetFindings(own, sourceDisplay(host).saved)}</div>
      </div>`,
    { ...options, reopen },
  );

  try {
    const live = await searchLive(profile);
    // The sheet was opened again during the search, perhaps with other words. Its findings must
    // not be overwritten by these.
    if (state !== own) return;
    own.results = rank(host, profile, live);
    own.statusMessage = own.results.length
      ? `‘${profile.seedLabel}’와 비슷한 주제의 채널 ${own.results.length}곳을 찾았어요. 바로 관심채널로 등록할 수 있어요.`
      : '일치하는 유사 채널을 찾지 못했어요. 다른 키워드로 검색해보세요.';
  } catch {
    // `own.results` still holds the first ranking here, because it is assigned only after the
    // second has succeeded. The message therefore counts `results`.
    own.statusMessage = results.length
      ? `유사 채널 ${results.length}곳을 표시하고 있어요.`
      : '추가 검색을 마치지 못했어요.';
  }
  own.busy = false;
  syncSimilarChannelsSheet(host);
}

/** What a button does that asks for the channels like one video or channel. */
export function similarFromButton(host: RoomHost, seed: CatalogVideo, button: HTMLElement): Promise<void> {
  return whileBusy(button, { toast: host.toast, failure: SEARCH_FAILED }, () => openSimilarChannelsSheet(host, [seed]));
}

async function followResult(host: RoomHost, result: SimilarChannelResult, button: HTMLElement): Promise<void> {
  const followed = followedAs(result);
  // For a channel that is already followed, the same button opens it instead.
  if (followed) return openFollowedChannel(host, followed);
  const { channelId, channelUrl, title: channel, sampleVideos } = result;
  // The first sample is the channel's most viewed video. The id is empty when no candidate of the
  // channel had one.
  const record = { id: sampleVideos[0]?.id ?? '', channelId, channel, channelUrl };
  await whileBusy(button, { toast: host.toast, failure: FOLLOW_FAILED, label: '등록 중…' }, async () => {
    // A result known only by its title has no id until now. Writing it back into the shared result
    // lets later clicks on the same row use it.
    result.channelId = (await followChannelFromVideoRecord(host, record)).id;
    // The ranking set this flag when it ran, so without the change the row would still offer to
    // follow.
    result.isFollowed = true;
  });
  syncSimilarChannelsSheet(host);
}

function showVideosOf(host: RoomHost, { channelId, title }: SimilarChannelResult): unknown {
  // A followed channel whose feed is still empty goes to the search by title too, since its own
  // view would have no videos to show.
  const hasFeed = followedFeeds().some(({ id, items }) => id === channelId && items.length);
  return hasFeed ? openFollowedChannelsView(host, channelId) : searchOnFindPage(host, title);
}

function openOnSite({ channelId, channelUrl, title }: SimilarChannelResult): Promise<unknown> {
  const { country } = find.settings;
  refuseExample(channelId);
  if (channelId) return openYouTube('channel', country, channelId);
  // `canParse` comes first because `new URL` throws on an empty or malformed address. Comparing
  // origins demands the same scheme, host and port; any other address falls back to a search for
  // the title.
  const isOnSite = URL.canParse(channelUrl) && new URL(channelUrl).origin === SITE_ORIGIN;
  return isOnSite ? openSocialChannel('youtube', channelUrl) : openYouTube('search', country, title);
}

async function similarToFollowed(host: RoomHost): Promise<void> {
  // The channel on show wins, then all followed channels, then the first ten saved videos. The
  // library is waited for only in the last case.
  const shown = shownChannel();
  const channels = shown ? [shown] : followedChannels();
  const seeds = channels.length ? channels : (await readyLibrary(host)).savedSources().slice(0, 10);
  if (!seeds.length) return host.toast('먼저 관심 채널을 추가하거나 영상을 저장해주세요.');
  await openSimilarChannelsSheet(host, seeds);
}

async function searchLikeSaved(host: RoomHost): Promise<void> {
  const [library] = await Promise.all([readyLibrary(host), loadKnownVideos()]);
  const sources = { catalogItems: searchableCatalog(), followedFeeds: followedFeeds() };
  // Saved links about both music and celebrity products give the query ‘노래 라이브 연예인 추천템’; with
  // neither, the words come from a profile of the links. The toast is left out when the search
  // reports no success.
  if (!(await searchOnFindPage(host, savedLinksQuery(library.savedSources(), sources)))) return;
  host.toast('관심영상 기준으로 검색했어요. [더보기]를 누르면 노래·연예인 상품 관련 영상을 계속 찾아요.');
}

export function similarRows(host: RoomHost): Required<Pick<Rows, 'clicks' | 'forms'>> {
  // Looked up at the time of the click, so the index in the markup must fit the current `results`.
  // Whoever replaces them has to sync the sheet as well.
  const onResult = rowsOn(index => state?.results[Number(index)]);
  const onSample = rowsOn(place => {
    // ‘2:1’ means the second sample of the third result. A missing part becomes -1, which finds
    // nothing.
    const [result = -1, sample = -1] = place.split(':').map(Number);
    return state?.results[result]?.sampleVideos[sample];
  });
  // Keeps the seeds and changes only the words. They weigh 10 each against 2 for a word of a
  // title, and an empty text returns to the seeds' own profile.
  const searchAgain = (customQuery: string) =>
    state && openSimilarChannelsSheet(host, state.seeds, { customQuery, replace: true });
  return {
    clicks: [
      onAction('followed-similar-channels', () => similarToFollowed(host)),
      onAction('saved-interest-search', () => searchLikeSaved(host)),
      rowsOn(followedChannel)('data-channel-similar', (channel, button) => similarFromButton(host, channel, button)),
      onHook('data-similar-kw', searchAgain, { allowEmpty: true }),
      onHook('data-similar-search-query', text => searchOnFindPage(host, text), { allowEmpty: true }),
      onResult('data-similar-follow', (result, button) => followResult(host, result, button)),
      onResult('data-similar-search-channel', result => showVideosOf(host, result)),
      onResult('data-similar-open-yt', result =>
        tellFailure({ toast: host.toast, failure: '유튜브 채널을 열지 못했어요.' }, () => openOnSite(result)),
      ),
      onSample('data-similar-save-video', async (video, button) => {
        // The sheet is painted from the saved list, so the toggle has to finish first or the
        // button would show the old mark.
        await toggleSaved(host, video, button);
        syncSimilarChannelsSheet(host);
      }),
    ],
    forms: [{ form: 'similar-channel-search-form', run: (_, fields) => searchAgain(String(fields.get('query'))) }],
  };
}
