import type { AccountUser } from '../../model/account';
import { isChannelId } from '../../model/video-site';
import type { WorkflowDraft } from '../../model/workflow';
import { durableSetting } from '../../shared/durable-setting';
import { cutText } from '../../shared/text';
import { channelIdIn, cleanHandle, handleIn, handlePage, isSameHandle, keyOf, studioPage } from './entry-data';
import { CONNECTED_YOUTUBE_CHANNELS, type ConnectedChannel } from './presets';
import { storedTexts, type Texts } from './stored-texts';

// The creator's own channels on the video site. What can't be read is empty; what can't be stored fails.

const MOST_CHANNELS = 12;

const customChannels = durableSetting<readonly ConnectedChannel[]>('kovimbra-custom-yt-channels-v1', {
  empty: [],
  read: stored => (Array.isArray(stored) ? channelsIn(stored) : undefined),
});

/** The keys of the examples that the creator has removed. */
const hiddenPresets = durableSetting<readonly unknown[]>('kovimbra-hidden-yt-channels-v1', {
  empty: [],
  read: stored => (Array.isArray(stored) ? stored : undefined),
});

/** "1" once the creator has asked for the examples. */
const presetsEnabled = durableSetting<string>('kovimbra-presets-enabled-v1', {
  empty: '',
  read: String,
  isPlain: true,
});

export const loadCustomYoutubeChannels = (): readonly ConnectedChannel[] => customChannels.read();

const channelsIn = (stored: unknown[]): ConnectedChannel[] =>
  storedTexts(stored)
    .filter(({ handle, channelId, name }) => handle || channelId || name)
    .map(normalizeChannel);

function normalizeChannel(stored: Texts): ConnectedChannel {
  const handle = cleanHandle(stored.handle);
  const channelId = isChannelId(stored.channelId) ? stored.channelId : '';
  return {
    key: stored.key ?? `custom-${handle.toLowerCase() || channelId || 'ch'}`,
    custom: true,
    label: cutText(stored.label ?? stored.name ?? (handle || '내 추가 채널'), 60),
    handle,
    name: cutText(stored.name ?? stored.label ?? (handle || '내 유튜브 채널'), 80),
    channelId,
    channelUrl: stored.channelUrl ?? (handle && handlePage(handle)),
    studioUrl: stored.studioUrl ?? studioPage(channelId),
    account: cutText(stored.account ?? '', 80),
  };
}

type Identity = Pick<ConnectedChannel, 'handle' | 'channelId'>;

export const isSameChannel = (a: Identity, b: Identity) =>
  (a.channelId !== '' && a.channelId === b.channelId) || isSameHandle(a.handle, b.handle);

/** The examples that aren't hidden, then the creator's channels that repeat none of them. */
export function loadSelectableYoutubeChannels(): ConnectedChannel[] {
  const hidden = hiddenPresets.read();
  const presets = CONNECTED_YOUTUBE_CHANNELS.filter(({ key }) => !hidden.includes(key));
  const custom = loadCustomYoutubeChannels().filter(channel => !presets.some(preset => isSameChannel(preset, channel)));
  return [...presets, ...custom];
}

const arePresetsEnabled = () => presetsEnabled.read() === '1';

/** The channels that the picker lists: the examples only once the creator has asked for them. */
export const deviceYoutubeChannels = (): readonly ConnectedChannel[] =>
  arePresetsEnabled() ? loadSelectableYoutubeChannels() : loadCustomYoutubeChannels();

export const canRestorePresets = () => !arePresetsEnabled() || hiddenPresets.read().length > 0;

export async function restoreDefaultYoutubeChannels(): Promise<void> {
  await Promise.all([presetsEnabled.change(() => '1'), hiddenPresets.change(() => [])]);
}

type ChannelEntry = Partial<Omit<ConnectedChannel, 'key' | 'custom' | 'label' | 'language'>>;

/** Stores a channel at the head of the list, in place of its earlier record. One that is an example only shows again. */
export async function upsertCustomYoutubeChannel(entry: ChannelEntry): Promise<ConnectedChannel> {
  const handle = cleanHandle(entry.handle);
  const channelId = isChannelId(entry.channelId) ? entry.channelId : channelIdIn(entry.studioUrl, entry.channelUrl);
  const isThisOne = (other: Identity) => isSameChannel({ handle, channelId }, other);
  const preset = CONNECTED_YOUTUBE_CHANNELS.find(isThisOne);
  if (preset) {
    await hiddenPresets.change(hidden => hidden.filter(key => key !== preset.key));
    return preset;
  }
  const name = cutText(entry.name?.trim() || handle || '내 유튜브 채널', 80);
  const channel: ConnectedChannel = {
    key: keyOf('custom', channelId || handle.toLowerCase()),
    custom: true,
    label: `📺 ${name}`,
    handle: handle || '@mychannel',
    name,
    channelId,
    channelUrl: entry.channelUrl?.trim() || handlePage(handle),
    studioUrl: entry.studioUrl?.trim() || studioPage(channelId),
    account: cutText(entry.account?.trim() ?? '', 80),
  };
  const isOther = (other: ConnectedChannel) => !isThisOne(other) && other.key !== channel.key;
  await customChannels.change(stored => [channel, ...stored.filter(isOther)].slice(0, MOST_CHANNELS));
  return channel;
}

/** Removes one of the creator's channels, or hides an example. */
export function removeConnectedYoutubeChannel(key: string): Promise<void> {
  const isExample = CONNECTED_YOUTUBE_CHANNELS.some(preset => preset.key === key);
  if (isExample) return hiddenPresets.change(hidden => [...new Set([...hidden, key])]);
  return customChannels.change(stored => stored.filter(channel => channel.key !== key));
}

/** Whatever is known of a channel that may be the creator's own. */
type ChannelCandidate = Partial<
  Record<'id' | 'channelId' | 'url' | 'channelUrl' | 'title' | 'name' | 'handle', string>
>;

const withoutBrackets = (name: string) => name.replace(/\s*\([^)]*\)\s*/g, '');

/** Whether a channel is the creator's own, by its id, its handle or its name. */
export function isOwnConnectedChannel(
  candidate: ChannelCandidate,
  { draft, user }: { draft?: WorkflowDraft; user?: AccountUser | null } = {},
): boolean {
  const own = [...CONNECTED_YOUTUBE_CHANNELS, ...loadSelectableYoutubeChannels()];
  const ids = [
    ...own.map(({ channelId }) => channelId),
    draft?.channelId,
    channelIdIn(draft?.studioUrl, draft?.channelUrl),
    user?.channelId,
  ];
  const handles = [...own.map(({ handle }) => handle), draft?.channelHandle, user?.channelHandle || user?.handle];
  const names = [
    ...own.flatMap(({ name }) => [name, withoutBrackets(name)]),
    withoutBrackets(draft?.channelName ?? ''),
  ];

  const id = (candidate.id || candidate.channelId)?.trim();
  const handle = cleanHandle(candidate.handle) || handleIn(candidate.url || candidate.channelUrl || '');
  const title = (candidate.title || candidate.name)?.trim().toLowerCase();
  return (
    (isChannelId(id) && ids.includes(id)) ||
    handles.some(other => isSameHandle(handle, cleanHandle(other))) ||
    (Boolean(title) && names.some(name => name.trim().toLowerCase() === title))
  );
}
