import { siteAddresses } from '../../bridge/sites';
import type { TranslationTarget } from '../../model/translation';
import { handlePage } from './entry-data';

/** A channel of the video site that the creator uploads to. */
export interface ConnectedChannel {
  key: string;
  /** The creator has added it; absent on the examples that come with the app. */
  custom?: true;
  label: string;
  handle: string;
  name: string;
  /** The channel's id; empty when unknown. */
  channelId: string;
  channelUrl: string;
  studioUrl: string;
  /** The creator's note on which account the channel belongs to. */
  account: string;
  /** The language in which uploads to it are written. */
  language?: TranslationTarget;
}

function example(key: string, mark: string, name: string, language: TranslationTarget): ConnectedChannel {
  const handle = `@kovimbra-${key}`;
  return {
    key,
    label: `${mark} ${name}`,
    handle,
    name,
    channelId: '',
    channelUrl: handlePage(handle),
    studioUrl: siteAddresses.studio,
    account: '',
    language,
  };
}

/** The example channels. All are invented. */
export const CONNECTED_YOUTUBE_CHANNELS: readonly ConnectedChannel[] = [
  example('daily', '🌿', 'kovimbra 하루 한 장면 (일상)', 'ko'),
  example('picks', '🛍️', 'kovimbra 골라보기 (리뷰)', 'ko'),
  example('global', '🌍', 'kovimbra Moments (English)', 'en'),
  example('japan', '🗾', 'kovimbra ひとコマ (日本語)', 'ja'),
];
