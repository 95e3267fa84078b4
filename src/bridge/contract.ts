/** What modules of this room will offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { Markup } from '../shared/html';

export interface ViewerAction {
  label: string;
  /** The viewer waits for it. Closing its dialog closes the viewer. */
  run(viewer: HTMLDialogElement): unknown;
}

export interface VideoViewerOptions {
  /** The file, or an address, which stays the caller's to release. */
  source: Blob | string;
  title?: string;
  icon(name: string): Markup;
  toast?(message: string): void;
  /** Seconds. */
  startTime?: number;
  /** 1 to 3. */
  initialZoom?: number;
  /** Cover the screen instead of fitting into it. */
  initialFill?: boolean;
  /** The first one that edits or trims, by its label, also gets the main button. */
  actions?: ViewerAction[];
}

/** `bridge/video-viewer`: a finished short, large. */
export interface VideoViewer {
  /** Plays at once, where the platform lets it. */
  openVideoViewer(options: VideoViewerOptions): HTMLDialogElement;
}

/** `bridge/viewer-chrome` */
export interface ViewerChromeModule {
  /** A tap on the stage brings hidden controls back, else calls `onToggle`. The dialog's class `viewer-controls-hidden` hides them. */
  attachViewerChrome(options: { dialog: HTMLDialogElement; stage: HTMLElement; onToggle(): void }): ViewerChrome;
}

export interface ViewerChrome {
  /** Shows the controls. */
  reveal(): void;
  dispose(): void;
}

/** `bridge/video-thumbnails` */
export interface VideoThumbnails {
  /**
   * Fills the images that name a video in `data-local-thumbnail`, two at a time, as they come near the screen.
   * Answers how to stop.
   */
  mountVideoThumbnails(
    host: HTMLElement,
    loader: (id: string) => Promise<{ thumbnail?: string }>,
    options?: { Observer?: typeof IntersectionObserver },
  ): () => void;
}

/** `bridge/video-decoders`. A phone has few decoders, and a paused player can hold one. */
export interface VideoDecoders {
  releaseVideoDecoders(players: Iterable<HTMLVideoElement>): void;
  /** Answers how to give the players their videos back, paused where they were. */
  suspendVideoPreviews(players: Iterable<HTMLVideoElement>): () => void;
  /** Only one of them plays at a time, and only that one holds a decoder. */
  bindBatchResultVideos(players: Iterable<HTMLVideoElement>): void;
}
