import type { UploadCopySource } from './planning';
import type { Project } from './project';
import type { RecommendKind } from './recommendation';
import type { BgmSettings } from './sound';
import type { TranslationTarget } from './translation';
import type { OutputProject } from './video-hand-over';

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
  /** Where the short is to be uploaded: "youtube", "instagram" or "facebook". */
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
  /** The creator has chosen the channel; only then do the channel fields outlive a restart. */
  channelUserSelected: boolean;
  instagramHandle?: string;
  instagramName?: string;
  instagramUrl?: string;
  facebookHandle?: string;
  facebookName?: string;
  facebookUrl?: string;

  /** The creator channel whose design new projects take. */
  creatorChannelId?: string;
  /** The template that the creator has chosen for the next video. While it is `style`, it goes before the channel's. */
  chosenStyle?: string;
  /** The start of the range to import, as it was typed. */
  importStart?: string;
  importEnd?: string;
  recommendKind?: RecommendKind;
  /** How many shorts to make, as it was entered. */
  autoCount?: string;
  autoLength?: string;
  /** Spoken language of the source. */
  autoLanguage?: string;
  subtitleLanguage?: string;
  outputLanguage?: string;
  uploadLanguage?: TranslationTarget;
  bgm?: BgmSettings;
  /** The zoom factor of the picture, 0.5 to 2.5. */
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

/** A kept original with its file. */
export interface WorkflowSource {
  project: Project;
  blob: Blob;
}

/** A finished video on its way to the upload step. */
export interface WorkflowOutput extends Pick<OutputProject, 'record' | 'shortId'> {
  id: string;
  blob: Blob;
  name: string;
  projectId: string;
  createdAt: number;
  /** What the title and description of the upload are written from. */
  uploadSource?: UploadCopySource;
  /** The id of the video's saved copy on the device. */
  exportId?: string;
  /** The length of the video in seconds, above 0. */
  duration?: number;
}
