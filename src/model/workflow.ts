import type { UploadCopySource } from './planning';
import type { RecommendKind } from './recommendation';
import type { BgmSettings } from './sound';
import type { TranslationTarget } from './translation';

/**
 * What the creator has chosen on the way from a found video to an uploaded short.
 * Texts that were never chosen are empty; settings that were never touched are absent.
 */
export interface WorkflowDraft {
  /** Id of the template. */
  style: string;
  query: string;
  /** Watch address of the chosen video, or what was typed into the link field and is not applied yet. */
  url: string;
  /** Video id of the chosen video. */
  id: string;
  title: string;
  headline: string;
  caption: string;
  /** "youtube", "instagram" or "facebook". */
  platform: string;
  /** The file project that holds the chosen source. */
  projectId: string;

  channelHandle: string;
  channelName: string;
  channelId: string;
  channelUrl: string;
  /** The creator's note on which account the channel belongs to. */
  channelAccount: string;
  studioUrl: string;
  /** Without it the channel fields don't outlive a restart. */
  channelUserSelected: boolean;
  instagramHandle?: string;
  instagramName?: string;
  instagramUrl?: string;
  facebookHandle?: string;
  facebookName?: string;
  facebookUrl?: string;

  /** The creator channel whose design new projects take. */
  creatorChannelId?: string;
  /** Times as typed. */
  importStart?: string;
  importEnd?: string;
  recommendKind?: RecommendKind;
  /** As entered. */
  autoCount?: string;
  autoLength?: string;
  /** Spoken language of the source. */
  autoLanguage?: string;
  subtitleLanguage?: string;
  outputLanguage?: string;
  uploadLanguage?: TranslationTarget;
  bgm?: BgmSettings;
  /** 0.5 to 2.5. */
  videoScale?: number;
  musicTargetDuration?: number;
  musicPreRoll?: number;
  musicPhraseStyle?: string;
  musicCustomPhrase?: string;
  reinterpretationNote?: string;
  showReinterpretation?: boolean;
  _scriptCycle?: number;
  _reinterpCycle?: number;
}

/** A finished video on its way to the upload step. */
export interface WorkflowOutput {
  id: string;
  blob: Blob;
  name: string;
  projectId: string;
  createdAt: number;
  /** What its upload title and description are written from. */
  uploadSource?: UploadCopySource;
  /** The saved export that it came from. */
  exportId?: string;
  /** Seconds, above 0. */
  duration?: number;
}
