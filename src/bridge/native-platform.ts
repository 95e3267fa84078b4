import { CapacitorHttp } from '@capacitor/core';
import {
  type AccountSignInPlugin,
  type AppIntakePlugin,
  type ChannelFeedsPlugin,
  isNative,
  type OnDeviceLlmPlugin,
  type OnDeviceTtsPlugin,
  pluginNames,
  registerNativePlugin,
  type SupertonicTtsPlugin,
} from './plugins';

// What the phone offers beside its files and the originals of the video site: sharing, clipboard, models, voices.

const intake = registerNativePlugin<AppIntakePlugin>(pluginNames.intake);
const feeds = registerNativePlugin<ChannelFeedsPlugin>(pluginNames.channelFeeds);
const languageModel = registerNativePlugin<OnDeviceLlmPlugin>(pluginNames.languageModel);
const speech = registerNativePlugin<OnDeviceTtsPlugin>(pluginNames.speech);
const studioSpeech = registerNativePlugin<SupertonicTtsPlugin>(pluginNames.studioSpeech);
const account = registerNativePlugin<AccountSignInPlugin>(pluginNames.signIn);

/** A video that was shared into the app. */
export interface SharedVideo {
  /** The page can fetch the file from here. */
  videoUrl: string;
  videoName: string;
  videoMime: string;
  /** The size of the file in bytes; 0 when unknown. */
  videoSize: number;
}

/** Hands over what other apps share into this one, now and for as long as the app runs. */
export async function receiveSharedText(
  callback: (text: string, subject: string, video?: SharedVideo) => unknown,
): Promise<void> {
  if (!isNative()) return;
  const take = async () => {
    const { text = '', subject = '', videoUrl, videoName, videoMime, videoSize } = await intake.consume();
    const video = videoUrl
      ? {
          videoUrl,
          videoName: videoName || '공유 영상.mp4',
          videoMime: videoMime || 'video/mp4',
          videoSize: Number(videoSize) || 0,
        }
      : undefined;
    if (text || video) await callback(text, subject, video);
  };
  await intake.addListener('received', () => void take());
  await take();
}

/** The clipboard's text as it is; text of nothing but white space counts as none. */
export async function readClipboardText(): Promise<string> {
  const text = isNative()
    ? (await intake.readClipboard()).text
    : await browserClipboard(clipboard => clipboard.readText());
  if (!text?.trim()) throw new Error('복사한 링크가 없어요.');
  return text;
}

/** Copies a text whole. One that is longer than `maxLength` is refused, never cut. */
export async function writeClipboardText(text: string, { maxLength = Number.POSITIVE_INFINITY } = {}): Promise<void> {
  if (text.length > maxLength) throw new Error(`한 번에 ${maxLength.toLocaleString('ko')}자까지 복사할 수 있어요.`);
  if (!isNative()) return browserClipboard(clipboard => clipboard.writeText(text));
  const { Clipboard } = await import('@capacitor/clipboard');
  return Clipboard.write({ string: text });
}

/**
 * Uses the browser's clipboard and fails with a sentence of ours: a browser gives its reasons in English, and no
 * clipboard at all to a page that came without encryption.
 */
async function browserClipboard<Result>(use: (clipboard: Clipboard) => Promise<Result>): Promise<Result> {
  try {
    return await use(navigator.clipboard);
  } catch (cause) {
    throw new Error('입력창을 길게 눌러 복사·붙여넣기해주세요.', { cause });
  }
}

/** The channel that an address, a handle or an id names. As with all feeds, callers check what comes back. */
export const resolveNativeChannel = (input: string) => feeds.resolveChannel({ input });
export const resolveNativeVideoChannel = (videoId: string) => feeds.resolveVideoChannel({ videoId });
export const fetchNativeChannel = (id: string) => feeds.fetchChannel({ id });
export const fetchNativePlaylist = (id: string) => feeds.fetchPlaylist({ id });

interface NativeHttpRequest {
  url: string;
  method: string;
  headers: Record<string, string>;
  /** The body of the request, sent as JSON. */
  data?: unknown;
  /** Milliseconds to wait for the connection. */
  connectTimeout: number;
  readTimeout: number;
  responseType: 'json';
  /** A redirect comes back as the answer, with its own status. */
  disableRedirects: true;
}

/** A request that the phone sends, free of the page's origin. Once sent it can't be withdrawn. */
export async function nativeHttpRequest(request: NativeHttpRequest): Promise<{ status: number; data: unknown }> {
  const { status, data } = await CapacitorHttp.request(request);
  return { status, data };
}

/** The phone's language model. */
export const onDeviceLlmBridge: OnDeviceLlmPlugin = {
  modelInfo: () => languageModel.modelInfo(),
  downloadModel: () => languageModel.downloadModel(),
  cancelDownload: (options = {}) => languageModel.cancelDownload(options),
  deleteModel: () => languageModel.deleteModel(),
  generate: request => languageModel.generate(request),
  cancelGenerate: request => languageModel.cancelGenerate(request),
  unload: () => languageModel.unload(),
  addListener: (event, handler) => languageModel.addListener(event, handler),
};

/** The voice that comes with the phone. */
export const onDeviceTtsBridge: OnDeviceTtsPlugin & { supported(): boolean } = {
  supported: isNative,
  synthesize: request => speech.synthesize(request),
};

/** The better voice, whose model is downloaded once. */
export const supertonicTtsBridge: SupertonicTtsPlugin & { supported(): boolean } = {
  supported: isNative,
  status: () => studioSpeech.status(),
  downloadModel: () => studioSpeech.downloadModel(),
  deleteModel: () => studioSpeech.deleteModel(),
  synthesize: request => studioSpeech.synthesize(request),
  addListener: (event, handler) => studioSpeech.addListener(event, handler),
};

/** Signs in through the phone's own account picker. */
export const accountBridge: AccountSignInPlugin = {
  signIn: (options = {}) => account.signIn(options),
  status: () => account.status(),
  signOut: () => account.signOut(),
  cancelSignIn: () => account.cancelSignIn(),
};
