import type { AccountUser } from '../../model/account';
import { isChannelId } from '../../model/video-site';
import type { WorkflowDraft } from '../../model/workflow';
import { readSetting, readSettingText, writeSetting, writeSettingText } from '../../shared/settings';
import { cutText } from '../../shared/text';
import { channelIdIn, cleanHandle, handleIn, handlePage, isSameHandle, keyOf, studioPage } from './entry-data';
import { CONNECTED_YOUTUBE_CHANNELS, type ConnectedChannel } from './presets';
import { storedTexts, type Texts } from './stored-texts';

// The creator's own channels on the video site. Nothing here fails: what can't be read is empty.

const CUSTOM_KEY = 'kovimbra-custom-yt-channels-v1';
const HIDDEN_KEY = 'kovimbra-hidden-yt-channels-v1';
const PRESETS_KEY = 'kovimbra-presets-enabled-v1';
const MOST_CHANNELS = 12;

export function loadCustomYoutubeChannels(): ConnectedChannel[] {
  return storedTexts(readSetting(CUSTOM_KEY))
    .filter(({ handle, channelId, name }) => handle || channelId || name)
    .map(normalizeChannel);
}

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

function loadHiddenYoutubeChannelKeys(): unknown[] {
  const stored = readSetting(HIDDEN_KEY);
  return Array.isArray(stored) ? stored : [];
}

type Identity = Pick<ConnectedChannel, 'handle' | 'channelId'>;

export const isSameChannel = (a: Identity, b: Identity) =>
  (a.channelId !== '' && a.channelId === b.channelId) || isSameHandle(a.handle, b.handle);

/** The examples that aren't hidden, then the creator's channels that repeat none of them. */
export function loadSelectableYoutubeChannels(): ConnectedChannel[] {
  const hidden = loadHiddenYoutubeChannelKeys();
  const presets = CONNECTED_YOUTUBE_CHANNELS.filter(({ key }) => !hidden.includes(key));
  const custom = loadCustomYoutubeChannels().filter(channel => !presets.some(preset => isSameChannel(preset, channel)));
  return [...presets, ...custom];
}

const arePresetsEnabled = () => readSettingText(PRESETS_KEY) === '1';

/** The channels that the picker lists: the examples only once the creator has asked for them. */
export const deviceYoutubeChannels = (): ConnectedChannel[] =>
  arePresetsEnabled() ? loadSelectableYoutubeChannels() : loadCustomYoutubeChannels();

export const canRestorePresets = () => !arePresetsEnabled() || loadHiddenYoutubeChannelKeys().length > 0;

export function restoreDefaultYoutubeChannels(): void {
  writeSettingText(PRESETS_KEY, '1');
  writeSetting(HIDDEN_KEY, []);
}

export type ChannelEntry = Partial<Omit<ConnectedChannel, 'key' | 'custom' | 'label' | 'language'>>;

/** Stores a channel at the head of the list, in place of its earlier record. One that is an example only shows again. */
export function upsertCustomYoutubeChannel(entry: ChannelEntry): ConnectedChannel {
  const handle = cleanHandle(entry.handle);
  const channelId = isChannelId(entry.channelId) ? entry.channelId : channelIdIn(entry.studioUrl, entry.channelUrl);
  const isThisOne = (other: Identity) => isSameChannel({ handle, channelId }, other);
  const preset = CONNECTED_YOUTUBE_CHANNELS.find(isThisOne);
  if (preset) {
    const stillHidden = loadHiddenYoutubeChannelKeys().filter(key => key !== preset.key);
    writeSetting(HIDDEN_KEY, stillHidden);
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
  const others = loadCustomYoutubeChannels().filter(other => !isThisOne(other) && other.key !== channel.key);
  writeSetting(CUSTOM_KEY, [channel, ...others].slice(0, MOST_CHANNELS));
  return channel;
}

/** Removes one of the creator's channels, or hides an example. */
export function removeConnectedYoutubeChannel(key: string): void {
  const others = loadCustomYoutubeChannels().filter(channel => channel.key !== key);
  writeSetting(CUSTOM_KEY, others);
  const isPreset = CONNECTED_YOUTUBE_CHANNELS.some(preset => preset.key === key);
  if (isPreset) writeSetting(HIDDEN_KEY, [...new Set([...loadHiddenYoutubeChannelKeys(), key])]);
}

/** Whatever is known of a channel that may be the creator's own. */
export type ChannelCandidate = Partial<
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
