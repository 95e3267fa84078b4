/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { RightsCheck, RightsPanelOptions, SourceMeta } from '../editor/contract';
import type { Project } from '../model/project';
import type { BgmSettings } from '../model/sound';
import type { SubtitleCue } from '../model/transcript';
import type { Markup } from '../shared/html';

// The rights check. It reads only what it is given, never fails, and advises: no answer permits anything.

/** Both are off until the creator switches them on. */
export interface CopyrightOptions {
  enabled: boolean;
  /** Never without `enabled`. */
  hideRiskyInDiscovery: boolean;
}

export type VideoLicense = 'creativeCommon' | 'youtube' | 'unknown';

export type CheckStatus = 'pass' | 'warn' | 'fail';

/** `raw`: as written in the description. */
export type CopyrightCredit =
  { type: 'handle' /** "@" and lower case. */; handle: string; raw: string } | { type: 'disclaimer'; raw: string };

export interface CopyrightChecklistItem {
  item: string;
  status: CheckStatus;
  detail: string;
}

/** What title, description and licence of a source say about using it. */
export interface CopyrightReport {
  /** Empty when unknown, as `channel`. */
  videoId: string;
  title: string;
  channel: string;
  grade: 'RISKY' | 'SAFE' | 'CONDITIONAL';
  gradeLabel: string;
  compactLabel: string;
  guide: string;
  license: VideoLicense;
  licenseLabel: string;
  /** The source was looked up, so the report is final. */
  hasMetadata: boolean;
  hasProhibition: boolean;
  /** Phrases as written, each once. */
  prohibitionsFound: string[];
  hasMusicClaim: boolean;
  musicClaimsFound: string[];
  hasDisclaimer: boolean;
  handles: string[];
  credits: CopyrightCredit[];
  /** Licence, prohibitions, monetisation, music. */
  checklist: CopyrightChecklistItem[];
  notice: string;
}

export interface CopyrightCardOptions {
  /** The video is among the excluded sources. */
  excluded?: boolean;
  /** True when absent. */
  allowExclude?: boolean;
  allowRemoteRefresh?: boolean;
  /** The server is checking it. */
  busy?: boolean;
  /** Where the data came from. */
  sourceLabel?: string;
}

/** `creator/copyright-check` */
export interface CopyrightCheck {
  readonly COPYRIGHT_OPTIONS_KEY: string;
  readonly DEFAULT_COPYRIGHT_OPTIONS: Readonly<CopyrightOptions>;
  readCopyrightOptions(): CopyrightOptions;
  /** The options as they are now, also where they could not be stored. */
  saveCopyrightOptions(patch: Partial<CopyrightOptions>): CopyrightOptions;
  extractCopyrightCredits(description: string | undefined): CopyrightCredit[];
  assessVideoCopyright(video: SourceMeta): CopyrightReport;
  /** Empty without a report. */
  copyrightBadgeMarkup(report: CopyrightReport | undefined): Markup;
  copyrightReportMarkup(report: CopyrightReport | undefined, options?: CopyrightCardOptions): Markup;
}

export interface MonetizationCheckItem {
  key: 'transformative' | 'subtitles' | 'duration' | 'copyright';
  label: string;
  status: CheckStatus;
  detail: string;
}

/** How close a short is to the guide for reused footage. */
export interface MonetizationCheck {
  /** Checks that pass. */
  score: number;
  maxScore: 4;
  passed: boolean;
  status: 'risky' | 'good' | 'adjust';
  statusLabel: string;
  /** Seconds of kept time. */
  clipDuration: number;
  isVertical: boolean;
  bgmReplaced: boolean;
  hasDubbing: boolean;
  /** Nothing of the source's sound is left. */
  audioMitigated: boolean;
  reinterpMitigated: boolean;
  /** Empty when it isn't shown. */
  reinterpretationNote: string;
  commentaryCueCount: number;
  needsAdjustment: boolean;
  /** One for each `key`, in that order. */
  items: MonetizationCheckItem[];
}

export interface CreationAssessment {
  report: CopyrightReport;
  checkedAt: number;
  monetization: MonetizationCheck;
}

/** What one press changes in a project. */
export type GuidePatch = Partial<
  Pick<
    Project,
    | 'ratio'
    | 'headline'
    | 'showReinterpretation'
    | 'reinterpretationNote'
    | 'hideSubtitles'
    | 'autoSubtitles'
    | 'caption'
    | 'videoScale'
    | 'end'
    | 'cuts'
  >
>;

/** `creator/creation-check` */
export interface CreationCheck {
  assessCreationCopyrightAndMonetization(project?: Partial<Project>, source?: SourceMeta): CreationAssessment;
  /** Built-in music in place of the source's sound. */
  buildFreeBgmAudioAdjustment(
    project: Partial<Project>,
    options?: Partial<Pick<BgmSettings, 'preset' | 'volume'>>,
  ): { patch: Partial<Pick<Project, 'bgm'>>; changed: boolean; summary: string };
  /** The patch is to be used only when `changes` lists something. */
  buildMonetizationGuideAdjustment(
    project: Partial<Project>,
    source?: SourceMeta,
    options?: {
      /** Becomes the commentary, whatever it was. */
      customReinterpretationNote?: string;
      /** True when absent. */
      adjustScale?: boolean;
    },
  ): { patch: GuidePatch; changes: string[]; summary: string };
  /** Empty without an assessment. */
  creationCopyrightPanelMarkup(assessment: CreationAssessment | undefined, options?: RightsPanelOptions): Markup;
}

export interface CommentaryScript {
  headline: string;
  caption: string;
  /** Says how many lines of the source were kept: for the notice, never for the picture. */
  reinterpretationNote: string;
  /** At least one; each says in `source` whether it is commentary or was said in the source. */
  cues: SubtitleCue[];
  /** One line for each cue. */
  fullScript: string;
  preservedOriginalCount: number;
}

/** `creator/commentary-script` */
export interface CommentaryScriptModule {
  /** Takes the cues of the clip's range only. `cycleIndex` chooses the wording. */
  generateCommentaryScript(
    project: Partial<Project>,
    source?: Pick<SourceMeta, 'title'>,
    options?: { cycleIndex?: number },
  ): CommentaryScript;
}

/** `creator/apply-rights` */
export interface ApplyRights {
  /** For the context of the editor and of every other screen that shows the panel. */
  readonly rightsCheck: RightsCheck;
}
