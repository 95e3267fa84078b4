import { Capacitor, registerPlugin } from '@capacitor/core';
import type { AccountUser, UploadCopyBridge } from '../model/account';
import type { SavedVideo } from '../model/export-media';
import type { DubbingCue, DubbingCut } from '../model/sound';
import type { TimedText } from '../model/translation';

// What the phone's native side offers, by plugin name. Each operation takes one record and answers with one; a failure
// is an error with a `message` and, for machine reasons, a `code`.

interface ListenerHandle {
  remove(): Promise<void>;
}

type Listen<Events> = <Name extends keyof Events & string>(
  event: Name,
  handler: (detail: Events[Name]) => void,
) => Promise<ListenerHandle>;

type Call<Argument = void, Result = void> = (argument: Argument) => Promise<Result>;
export type JobId = { requestId: string };

export interface AudioChunksPlugin {
  create: Call<{ requestId: string; size: number }>;
  /** Takes the piece of the file that begins at byte `offset`; `data` is its base64. */
  append: Call<{ requestId: string; offset: number; data: string }>;
  /** Answers the peak of each of `bins` slices, as base64 of 32-bit little-endian reals. */
  peaks: Call<{ requestId: string; start: number; end: number; bins: number }, { peaks: string }>;
  /** Answers the sound of a range; `pcm` is base64 of signed 16-bit little-endian mono samples. */
  read: Call<{ requestId: string; start: number; end: number }, { sampleRate: number; pcm: string }>;
  close: Call<JobId>;
}

export interface OriginalStatus {
  /** The download ends on "done", "error" or "cancelled"; every other state means that it goes on. */
  state: string;
  videoId: string;
  message?: string;
  /** How far the download is, 0 to 100. */
  progress?: number;
  uri?: string;
  title?: string;
  width?: number;
  height?: number;
  rangeStart?: number;
  rangeEnd?: number;
}

export interface VideoMetadata {
  videoId: string;
  title: string;
  uploader: string;
  channel: string;
  channelId: string;
  channelUrl: string;
  description: string;
  tags: string[];
  license: string;
  views: number;
  /** The length of the video in seconds. */
  duration: number;
}

export interface VideoCaptions {
  videoId: string;
  language: string;
  segments: TimedText[];
  title?: string;
  description?: string;
  tags?: string[];
}

export interface MetadataQuery {
  query: string;
  country: string;
  limit: number;
  page: number;
  userInitiated: boolean;
}

export interface YouTubeOriginalPlugin {
  start: Call<{ requestId: string; videoId: string; startSec?: number; endSec?: number }>;
  status: Call<JobId, OriginalStatus>;
  cancel: Call<JobId>;
  release: Call<JobId>;
  metadata: Call<{ videoId: string }, VideoMetadata>;
  searchMetadata: Call<MetadataQuery, { items: unknown[]; hasNextPage: boolean }>;
  captions: Call<{ requestId: string; videoId: string; language: string }, VideoCaptions>;
  cancelCaptions: Call<JobId>;
}

export interface ChannelFeed {
  id: string;
  title: string;
  checkedAt: number;
  items: { id: string; title: string; publishedAt: string; thumbnail: string; views: number }[];
}

interface PlaylistFeed {
  title: string;
  items: { id: string; title: string; channel: string; thumbnail: string }[];
}

export interface ChannelFeedsPlugin {
  resolveChannel: Call<{ input: string }, ChannelFeed>;
  resolveVideoChannel: Call<{ videoId: string }, ChannelFeed>;
  fetchChannel: Call<{ id: string }, ChannelFeed>;
  fetchPlaylist: Call<{ id: string }, PlaylistFeed>;
}

export interface SocialPublishPlugin {
  openChannel: Call<{ platform: string; url?: string }, { opened: string }>;
}

export interface ModelInfo {
  supported: boolean;
  installed: boolean;
  partialBytes: number;
  requiredFreeBytes: number;
  freeBytes: number;
  expectedBytes: number;
  downloading?: boolean;
  installedBytes?: number;
  totalRamBytes?: number;
  /** The phone has so little memory that the model leaves it after every answer. */
  lowRamDevice?: boolean;
}

export interface GenerateRequest {
  requestId: string;
  systemPrompt: string;
  userPrompt: string;
  maxTokens: number;
  /** The model leaves the memory after this answer. */
  unloadAfter: boolean;
}

export interface OnDeviceLlmPlugin {
  modelInfo: Call<void, ModelInfo>;
  downloadModel: Call<void, Partial<ModelInfo> & { installed: boolean }>;
  cancelDownload(options?: Record<string, unknown>): Promise<void>;
  deleteModel: Call;
  generate: Call<GenerateRequest, { requestId: string; content: string }>;
  cancelGenerate: Call<JobId>;
  unload: Call;
  addListener: Listen<{
    downloadProgress: { downloadedBytes: number; totalBytes: number };
    /** Tells how far an answer is; `phase` is "loading" while the model is read into memory. */
    generateProgress: { requestId: string; phase?: string; elapsedMs?: number; tokens?: number };
  }>;
}

export interface SpeechRequest {
  language: string;
  speaker: string;
  /** Kept segments of the source with the sentences to speak in each. */
  cuts: DubbingCut[];
}

export interface SpeechReply {
  /** Seconds of sound. */
  duration: number;
  cues: DubbingCue[];
  /** The voice as a WAV file in base64. */
  audioBase64: string;
}

export interface OnDeviceTtsPlugin {
  synthesize: Call<SpeechRequest, SpeechReply>;
}

export interface SupertonicTtsPlugin extends OnDeviceTtsPlugin {
  status: Call<void, { downloaded: boolean }>;
  downloadModel: Call;
  deleteModel: Call;
  addListener: Listen<{ supertonicDownloadProgress: { percent: number; doneFiles: number; totalFiles: number } }>;
}

export interface DeviceVideoLibraryPlugin {
  /**
   * Saves a file into the library. Given a request id again, it answers the earlier `uri` and writes no second file.
   */
  save: Call<{ path: string; name: string; mime: string; requestId?: string; titleOnly?: boolean }, { uri: string }>;
  saveToFolder: Call<{ path?: string; id?: string; name: string; mime: string }, { cancelled?: boolean }>;
  /** Answers one page of the library, newest first. */
  listVideos: Call<{ offset: number; limit: number }, { videos: SavedVideo[]; hasMore: boolean; nextOffset: number }>;
  videoThumbnail: Call<{ id: string }, { thumbnail: string }>;
  deleteVideo: Call<{ id: string }>;
  openVideo: Call<{ id: string }>;
}

export interface SharedContent {
  text?: string;
  subject?: string;
  /** The address from which the page can fetch the shared video. */
  videoUrl?: string;
  videoName?: string;
  videoMime?: string;
  videoSize?: number;
}

export interface AppIntakePlugin {
  /** What was shared into the app, handed out once. */
  consume: Call<void, SharedContent>;
  readClipboard: Call<void, { text: string }>;
  openYouTube: Call<{ section: string; country: string; query: string }>;
  addListener: Listen<{ received: unknown }>;
}

export interface AccountReply {
  /** The user who is signed in; absent or null when nobody is. */
  user?: AccountUser | null;
  authProvider?: string;
  checkedAt?: number;
  identityCheckedAt?: number;
}

/**
 * Signs the user in and out. Its failures carry the code "CANCELLED", "GOOGLE_CONFIG", "LOGIN_TIMEOUT",
 * "LOGIN_EXPIRED", "GOOGLE_TOKEN_INVALID", "AUTH_EXPIRED" or "ACCOUNT_MISMATCH".
 */
export interface AccountSignInPlugin {
  signIn(options?: Record<string, unknown>): Promise<AccountReply>;
  status: Call<void, AccountReply>;
  signOut: Call;
  cancelSignIn: Call;
}

/** Writing of upload titles and descriptions for the signed-in account, as a queued job. */
export type AccountAuthPlugin = UploadCopyBridge;

/** The names under which the native side registers the plugins that this app brings along. */
export const pluginNames = {
  audioChunks: 'AudioChunks',
  originals: 'YouTubeOriginal',
  channelFeeds: 'ChannelFeeds',
  social: 'SocialPublish',
  languageModel: 'OnDeviceLlm',
  speech: 'OnDeviceTts',
  studioSpeech: 'SupertonicTts',
  videoLibrary: 'DeviceVideoLibrary',
  intake: 'AppIntake',
  signIn: 'AccountSignIn',
  uploadCopy: 'AccountAuth',
} as const;

/** True inside the phone app, false in a browser. */
export function isNative(): boolean {
  return Capacitor.isNativePlatform();
}

const registered = new Map<string, object>();

/** A plugin by its name, one for all who ask. Nothing happens on the native side before the first call. */
export function registerNativePlugin<Plugin extends object>(name: string): Plugin {
  const plugin = registered.get(name) ?? withoutThen(registerPlugin<Plugin>(name));
  registered.set(name, plugin);
  return plugin as Plugin;
}

/**
 * The plugin without a `then`. A plugin answers to every name, so an async function that returned one would wait for
 * ever.
 */
function withoutThen<Plugin extends object>(plugin: Plugin): Plugin {
  return new Proxy(plugin, { get: (target, name) => (name === 'then' ? undefined : Reflect.get(target, name)) });
}
