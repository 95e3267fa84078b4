import type { Project } from '../model/project';
import type { Markup } from '../shared/html';

// What the editor asks of the rights check. Its room stands above this one, so the caller of the editor hands it in.

/** What is known of a source video. `…CheckedAt`: when it was looked up. */
export interface SourceMeta {
  id?: string;
  title?: string;
  description?: string;
  channel?: string;
  channelTitle?: string;
  license?: string;
  licenseRaw?: string;
  licenseCheckedAt?: number;
  metadataCheckedAt?: number;
}

/** An empty patch: there is nothing to change, and the notice says so. */
export interface RightsChange {
  patch: Partial<Project>;
  notice: string;
}

/** `…Attr`: the attributes by which the host knows its button, made with `html`. A button without them is left out. */
export interface RightsPanelOptions {
  adjustAttr?: Markup;
  scriptAttr?: Markup;
  reinterpAttr?: Markup;
  bgmAttr?: Markup;
  dubbingAttr?: Markup;
  /** Ends in the name of the attribute that holds the scale of a chip. Without it there are no chips. */
  scaleAttrPrefix?: Markup;
  /** 1 when absent. */
  currentScale?: number;
  showAdjustButton?: boolean;
  /** Details closed. */
  compact?: boolean;
  title?: string;
}

/** One function for each button of the panel. The host puts the patch into its project, saves, and shows the notice. */
export interface RightsCheck {
  panel(project: Partial<Project>, source: SourceMeta, options: RightsPanelOptions): Markup;
  adjustToGuide(project: Partial<Project>, source: SourceMeta): RightsChange;
  /** Commentary before the dialogue, in another wording with every call. */
  addScript(project: Partial<Project>, source: SourceMeta): RightsChange;
  /** Shows `note` as the commentary. */
  addCommentary(project: Partial<Project>, source: SourceMeta, note: string): RightsChange;
  replaceMusic(project: Partial<Project>): RightsChange;
}
