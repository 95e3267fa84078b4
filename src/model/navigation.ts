// The views of the app, as far as rooms name them to one another.

/** The pages of the app. One whose room isn't in the shell's table leads home, as any other name does. */
export type Route =
  | 'home'
  | 'projects'
  | 'templates'
  | 'discover'
  | 'saved'
  | 'more'
  | 'script'
  | 'template-select'
  | 'shorts-create'
  | 'channel-connect'
  | 'upload'
  | 'creator'
  | 'ranking-shorts';

export type EditorTab = 'trim' | 'caption' | 'style' | 'ratio' | 'text';

export type CreatorTab = 'calendar' | 'channels' | 'review' | 'metrics' | 'production' | 'guide';

/** The tabs of the saved page, in their order. */
export const SAVED_TABS = ['links', 'finished'] as const;

/** The tab that each page with tabs shows. */
export interface PageTabs {
  savedLibraryTab: (typeof SAVED_TABS)[number];
  findTab: 'search' | 'channels';
  workTab: 'projects' | 'videos';
  creatorTab: CreatorTab;
}

/** What opens again over a view when the creator comes back to it. */
export interface ReturnTarget {
  /** The batch job whose results reopen. */
  returnBatchId?: string;
  /** The project whose editor reopens. */
  returnEditorProjectId?: string;
  /** The tab that this editor opens on; "caption" when absent. */
  returnEditorTab?: EditorTab;
}
