// All of the library that the first page can do without. It comes in one piece, when any of it is first needed.

export * from './exclusions/exclusion-actions';
export { askToClearVideos, clearVideos } from './finished/delete-ui';
export { showSavedVideo } from './finished/edit';
export { importFolderVideosToSaved } from './finished/folder-import';
export { filterVideos, mountSavedVideos, reloadSavedVideos, repaintSavedVideos, showMoreVideos } from './finished/list';
export { inspectOriginalAction } from './finished/originals-ui';
export { uploadPickSavedSheet } from './finished/upload-ui';
export * as video from './finished/video-actions';
export * from './links/import-ui';
export * from './links/link-actions';
export * from './links/link-memo-ui';
export { savedPage } from './saved-page';
