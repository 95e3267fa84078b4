/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { CaptionPreset } from '../model/look';
import type { Project } from '../model/project';
import type { Markup } from '../shared/html';
import type { FrameView } from './picture';
import type { RecordingSound } from './recording-sound';

// These have found their home. Take them from there; the lines go when nobody asks here any more.
export type { FrameView, Picture, StillPicture } from './picture';
export type { BgmController, BgmOutputs, DubbingAudio, RecordingSound } from './recording-sound';

type Surface = CanvasRenderingContext2D;

export type ClockMode = 'center' | 'between' | 'none';
export type SegmentLevelStyle =
  'tem' | 'level1' | 'item' | 'item-ko' | 'step' | 'rec-tem' | 'step-rec' | 'level-ko' | 'custom';

type LevelChoice = Partial<Pick<Project, 'segmentLevelStyle' | 'segmentLevelCustom'>>;

/** `render/canvas-renderer` */
export interface CanvasRenderer {
  /** Caption card and commentary for a template without a layout. */
  drawCaption(surface: Surface, view: FrameView, width: number, height: number): void;
  resolveClockMode(project: Partial<Pick<Project, 'clockMode' | 'showCenterClock'>>): ClockMode;
  /** `time`: seconds of the source. */
  drawCenterClock(surface: Surface, view: FrameView, width: number, height: number, time?: number): void;
  /** The card between two cuts. `elapsedSeconds`: of the finished file. `nextLevel` counts from 1. */
  drawBetweenClock(
    surface: Surface,
    width: number,
    height: number,
    elapsedSeconds?: number,
    nextLevel?: number,
    totalLevels?: number,
    view?: FrameView,
  ): void;
  readonly SEGMENT_LEVEL_PRESETS: readonly { id: SegmentLevelStyle; label: string }[];
  resolveSegmentLevelStyle(choice: LevelChoice): SegmentLevelStyle;
  /** Labels of the first two levels, as a sample. */
  segmentLevelSamplePair(choice: LevelChoice): string;
  /** `time`: seconds of the source. */
  drawSegmentLevel(surface: Surface, view: FrameView, width: number, height: number, time?: number): void;
}

export interface RenderResult {
  blob: Blob;
  /** A JPEG data address. */
  poster: string;
  /** Seconds. */
  duration: number;
}

export interface RenderOptions {
  sound: RecordingSound;
  signal?: AbortSignal;
  /** 0 to 1. */
  onProgress?(fraction: number): void;
}

/** `render/video-renderer` */
export interface VideoRenderer {
  /**
   * Records a short in real time from a file or an address. A stop by the signal, or by a page that is hidden
   * meanwhile, is an `AbortError`; every other failure carries its sentence.
   */
  renderVideo(source: Blob | string, project: Project, options: RenderOptions): Promise<RenderResult>;
}

export interface ZoomBox {
  width: number;
  height: number;
  left: number;
  top: number;
}

type Point = { x: number; y: number };
type ScrollOffsets = { left: number; top: number };

/** `render/template-zoom`: a 9:16 frame enlarged in a viewport, in pixels. */
export interface TemplateZoom {
  /** 1 to 3. */
  clampTemplateZoom(value: unknown): number;
  templateZoomBox(width: number, height: number, zoom?: number): ZoomBox;
  /** Scroll offsets that bring `focus`, in fractions of the box, under `anchor`, a point of the viewport. */
  templateZoomScroll(box: ZoomBox, width: number, height: number, focus?: Point, anchor?: Point): ScrollOffsets;
}

/** `render/template-demo` */
export interface TemplateDemo {
  /** `inspection`: a still to look at closely, instead of playing at once. */
  openTemplateDemo(
    template: CaptionPreset,
    options: { icon(name: string): Markup; inspection?: boolean },
  ): { close(): void };
  closeTemplateDemo(): void;
}
