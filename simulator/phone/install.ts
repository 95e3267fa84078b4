// Only types may come from the app here: its code loads the bridge core, which looks for the phone at that moment.
import type { pluginNames, SharedContent } from '../../src/bridge/plugins';
import { type VideoSite, videoSite } from '../site/site';
import { accountSignIn, socialPublish } from './account';
import { audioChunks } from './audio-chunks';
import { NativeBridge, type NativeCall, type Script, type Service } from './bridge';
import { channelFeeds } from './channel-feeds';
import { PhoneFiles } from './files';
import { intake } from './intake';
import { languageModel } from './language-model';
import { phoneMemory } from './memory';
import { originals } from './originals';
import type { Inside } from './plugin';
import { onDeviceTts, supertonicTts } from './speech';
import { type ShareRecord, systemServices } from './system';
import { uploadCopy } from './upload-copy';
import { videoLibrary } from './video-library';

export { PhoneError } from './plugin';

type PluginName = (typeof pluginNames)[keyof typeof pluginNames];

interface PhoneOptions {
  /** Name under which saved videos, models and the sign-in outlive a reload. Without one, the phone begins empty. */
  storage?: string;
  /** How many of the latest calls `calls` keeps; all of them when absent. */
  keepCalls?: number;
  /** Seconds that a download of an original or a model takes. */
  downloadSeconds?: number;
  /** The video site that the phone reaches; when absent, the one that the stand-in servers know too. */
  site?: VideoSite;
}

export interface Phone {
  /** Every call that reached the native side, in order; `addListener` and `removeListener` are calls too. */
  readonly calls: readonly NativeCall[];
  /** What was given to the share sheet. */
  readonly shared: readonly ShareRecord[];
  clipboard: string;
  /** While this is set, nothing more can be written to the phone. */
  storageFull: boolean;
  /**
   * Replaces one operation until the returned function is called: for slow, cancelled, failing or wrong answers.
   * `real` runs the phone's own behaviour. A failure with a code is a `PhoneError`.
   */
  script(plugin: string, operation: string, answer: Script): () => void;
  /** Sends an event to the page's listeners. */
  emit(plugin: string, event: string, detail: unknown): void;
  /** Content arrives from another app. */
  share(content: SharedContent): void;
  /** The bytes behind a file URI. */
  file(uri: string): Blob | undefined;
  /** Presses the hardware back button; what the page answered (false: the shell would leave the app). */
  back(): boolean;
}

/**
 * Puts the page into a simulated phone. Call it before anything loads `@capacitor/core`. A second call puts another
 * phone behind the same page, with no calls and no listeners yet; with the same `storage` it is the phone restarted.
 */
export function installPhone(options: PhoneOptions = {}): Phone {
  const bridge = new NativeBridge(options.keepCalls ?? Number.POSITIVE_INFINITY);
  const shared: ShareRecord[] = [];
  const inside: Inside = {
    files: new PhoneFiles(),
    memory: phoneMemory(`simulated-phone-${options.storage ?? crypto.randomUUID()}`),
    clipboard: '',
    storageFull: false,
    downloadSeconds: options.downloadSeconds ?? 0.2,
    site: options.site ?? videoSite(),
    emit: (plugin, event, detail) => bridge.emit(plugin, event, detail),
  };
  const { receive, ...appIntake } = intake(inside);
  const plugins: Record<PluginName, Service> = {
    AccountAuth: uploadCopy(inside),
    AccountSignIn: accountSignIn(inside),
    AppIntake: appIntake,
    AudioChunks: audioChunks(),
    ChannelFeeds: channelFeeds(inside),
    DeviceVideoLibrary: videoLibrary(inside),
    OnDeviceLlm: languageModel(inside),
    OnDeviceTts: onDeviceTts(),
    SocialPublish: socialPublish(),
    SupertonicTts: supertonicTts(inside),
    YouTubeOriginal: originals(inside),
  };
  bridge.open({ ...systemServices(inside, shared), ...plugins }, uri => inside.files.address(uri));

  return {
    calls: bridge.calls,
    shared,
    get clipboard() {
      return inside.clipboard;
    },
    set clipboard(text) {
      inside.clipboard = text;
    },
    get storageFull() {
      return inside.storageFull;
    },
    set storageFull(full) {
      inside.storageFull = full;
    },
    script: (plugin, operation, answer) => bridge.script(plugin, operation, answer),
    emit: inside.emit,
    share: receive,
    file: uri => inside.files.get(uri),
    back: () => (window as { kovimbraBack?: () => unknown }).kovimbraBack?.() === true,
  };
}
