/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { CaptionVisual } from '../language/contract';
import type { BlurBox, PictureArea } from '../model/blur-box';
import type {
  CaptionPreset,
  LayoutDesign,
  TemplateTypography,
  TextBoxes,
  TextFontId,
  TextSettings,
} from '../model/look';
import type { Project } from '../model/project';
import type { KeptSegment } from '../model/ranges';
import type { BgmSettings, DubbingAsset, DubbingCue } from '../model/sound';
import type { Markup } from '../shared/html';

/** What measuring text needs of a drawing surface. Rows are measured in the font that is set on it. */
export type TextSurface = Pick<CanvasRenderingContext2D, 'font' | 'measureText'>;

type Surface = CanvasRenderingContext2D;
type Design = Partial<LayoutDesign>;

/** A short as it is drawn at one moment. A missing field takes its default, so a sample needs only what it shows. */
export type FrameView = Partial<CaptionVisual>;

/** A still copy of a source frame that tells its size as a player does. */
export type StillPicture = HTMLCanvasElement & {
  videoWidth: number;
  videoHeight: number;
  /** Source seconds of the copied frame, which decide about blur boxes. Without them every box applies. */
  blurTime?: number;
};

export type Picture = HTMLVideoElement | StillPicture;

export interface FittedText {
  /** As the surface reports it. */
  readonly font: string;
  readonly size: number;
  readonly lineHeight: number;
  readonly rows: readonly string[];
}

export interface HeadingFit {
  /** Largest size in pixels. */
  size: number;
  weight?: number;
  family?: string;
  maxLines?: number;
}

export interface TextFit extends HeadingFit {
  /** Line height by font size. */
  lineRatio?: number;
  /** Smallest size by the largest. */
  minScale?: number;
}

/** `render/text-layout` */
export interface TextLayout {
  /** Without emoji, and with single blanks. */
  sanitizeCanvasText(text: string | undefined): string;
  /** At least one row. A text that goes on after `maxLines` ends in "…". */
  wrapText(surface: TextSurface, text: string | undefined, width: number, maxLines?: number): string[];
  /** At most `length` UTF-16 code units, 64 when not given. */
  shortenText(text: string | undefined, length?: number): string;
  /** Leaves the fitted font set on the surface. */
  fittedTextRows(surface: TextSurface, text: string, width: number, height: number, fit: TextFit): FittedText;
  balancedHeadingLines(surface: TextSurface, text: string, width: number, maxLines?: number): string[];
  /** Remembered by its arguments. Leaves the fitted font set on the surface. */
  fittedHeading(surface: TextSurface, text: string, width: number, height: number, fit: HeadingFit): FittedText;
  /** For fonts that arrive after a heading was measured. */
  clearHeadingCache(): void;
}

/** `model/caption-presets`, below this room: translation reads the sample headings too. */
export interface CaptionPresets {
  /** The one catalogue: graphic templates, layout templates, then the creator's own. It only grows. */
  readonly captionPresets: readonly CaptionPreset[];
  /** An unknown style gives the first template. */
  captionPreset(style: string | undefined): CaptionPreset;
  /** As pickers list and number them: all others before those of kind "graphic". */
  orderedTemplates(): CaptionPreset[];
  /** Stored before it is answered. Fails with a sentence for the form, or with the store's own error. */
  createCustomTemplate(values: { name: string; background: string; foreground: string; accent: string }): CaptionPreset;
}

/** `render/template-state` */
export interface TemplateState {
  /** A heading that the creator wrote stays; the old template's sample gives way to the new one's. */
  templateHeadline(value: string | undefined, previous: CaptionPreset, next: CaptionPreset): string;
  projectWithTemplate<Short extends Project>(project: Short, preset: CaptionPreset): Short;
}

/** `render/text-boxes` */
export interface TextBoxesModule {
  textBoxes(value: unknown): TextBoxes;
  /** The boxes above and below the design's video box, inside the frame. */
  fittedTextBoxes(value: unknown, design?: Design): TextBoxes;
  textBoxMode(template: CaptionPreset, settings: Partial<TextSettings>): boolean;
  textBoxSectionControls(value: unknown, part: 'headline' | 'caption', design?: Design): Markup;
}

type StyledText = Partial<Pick<Project, 'style' | 'textStyle'>>;
type TextDefaults = Partial<TemplateTypography> & { headlineY?: number };

/** `render/text-settings` */
export interface TextSettingsModule {
  readonly textFonts: readonly { id: TextFontId; name: string; family: string }[];
  /** `captionY` (65) and `defaults` stand in for what the value lacks. */
  textSettings(value: unknown, captionY?: number, defaults?: TextDefaults): TextSettings;
  projectTextSettings(project: StyledText, design?: Design): TextSettings;
  /** The font family of an id; that of "gothic" for an unknown one. */
  textFont(id: string | undefined): string;
  /** Settles when the project's fonts can be drawn; fails with a sentence when one is missing. */
  ensureTextFonts(project: StyledText): Promise<void>;
  captionStyleQuickControls(
    project: StyledText,
    captionY?: number,
    template?: CaptionPreset,
    design?: Design,
    options?: { compact?: boolean },
  ): Markup;
  textSettingsControls(project: StyledText, captionY?: number, template?: CaptionPreset, design?: Design): Markup;
}

/** `render/caption-emphasis` */
export interface CaptionEmphasis {
  /** Draws in the font, alignment, baseline and fill colour that are set on the surface. `insideBox`: no background of its own. */
  drawCaptionLines(
    surface: Surface,
    lines: readonly string[],
    x: number,
    y: number,
    lineHeight: number,
    view: FrameView,
    options?: { insideBox?: boolean },
  ): void;
  /** The lines, joined by line feeds. */
  captionLinesMarkup(lines: readonly string[], view: FrameView): Markup;
  emphasisControls(project: Partial<Project>): Markup;
}

/** `render/graphic-layout` */
export interface GraphicLayout {
  /** Rows of the caption on the card of a frame that is `width` wide. */
  graphicCardRows(surface: Surface, template: CaptionPreset, text: string, width: number, view: FrameView): string[];
  /** The card's lower edge in pixels; 0 when a blank text draws nothing. `top` and `limit` are fractions of the height. */
  drawGraphicCard(
    surface: Surface,
    template: CaptionPreset,
    text: string,
    width: number,
    height: number,
    top?: number,
    view?: FrameView,
    limit?: number,
  ): number;
  graphicCardVariables(template: CaptionPreset): Record<`--${string}`, string>;
  graphicCardMarkup(template: CaptionPreset, text: string): Markup;
}

/** `render/layout-design` */
export interface LayoutDesignModule {
  layoutDesign(template: CaptionPreset | undefined): LayoutDesign;
  /** Pixels; `r` is the corner radius. */
  layoutVideoBox(template: CaptionPreset, width: number, height: number): Record<'x' | 'y' | 'w' | 'h' | 'r', number>;
  /** Style variables that place a preview's parts where the frame has them. */
  layoutVariables(template: CaptionPreset): Record<`--${string}`, string>;
  layoutDecorationMarkup(template: CaptionPreset): Markup;
}

/** `render/blur-boxes`. Nothing here fails: what cannot be read finds, fits or covers nothing. */
export interface BlurBoxes {
  /** At most one box over text burned into the top of the picture and one at the bottom. */
  detectVideoBlurBoxes(picture: Picture): BlurBox[];
  /** Where the text under and around the box is; nothing when there is none. */
  fitBlurBoxToText(picture: Picture, box: PictureArea): PictureArea | undefined;
  /** Copies of the boxes, or `existing` itself when nothing was detected. */
  mergeAutoBlurBoxes(existing?: BlurBox[], detected?: BlurBox[]): BlurBox[];
  /** Without a time every box is active. */
  isBlurBoxActive(box: BlurBox, time: number | undefined): boolean;
  /** The patch that covers a box, over the whole target. */
  renderBlurBoxPreviewCanvas(target: HTMLCanvasElement, picture: Picture, box: PictureArea): void;
  /** The rectangle is the one that the whole picture takes on the surface, even where only a part of it shows. */
  drawBlurBoxes(
    surface: Surface,
    picture: Picture,
    x: number,
    y: number,
    width: number,
    height: number,
    boxes: readonly BlurBox[] | undefined,
  ): void;
}

export type ClockMode = 'center' | 'between' | 'none';
export type SegmentLevelStyle =
  'tem' | 'level1' | 'item' | 'item-ko' | 'step' | 'rec-tem' | 'step-rec' | 'level-ko' | 'custom';

type LevelChoice = Partial<Pick<Project, 'segmentLevelStyle' | 'segmentLevelCustom'>>;

/** `render/canvas-renderer` */
export interface CanvasRenderer {
  /** The picture with its blur boxes in the rectangle from the origin; dark while the picture has no size. */
  drawVideo(
    surface: Surface,
    picture: Picture,
    width: number,
    height: number,
    fit?: Project['fit'],
    blurBoxes?: readonly BlurBox[],
    videoScale?: number,
  ): void;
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

export interface Frame {
  /** With the blur boxes that apply. */
  view: FrameView;
  /** Absent: the place of the video stays dark. */
  picture?: Picture;
  /** The surface lies over the playing video: it is cleared first, and the video shows through its place. */
  overPlayer?: boolean;
  /** Seconds of the source for clock and level labels; absent: neither is drawn. */
  time?: number;
}

/** `render/layout-renderer` */
export interface LayoutRenderer {
  /** One whole frame of a short over the whole surface. Every preview and every recording draws with it. */
  composeFrame(surface: Surface, frame: Frame): void;
}

/** What is heard in a short. */
export interface SoundMix {
  voice: boolean;
  /** The source speech stays under the voice. */
  keepsSpeech: boolean;
  music: boolean;
  musicReplaces: boolean;
  /** Of the music settings. */
  volume: number;
}

/** Gains. */
export interface MixLevels {
  voice: number;
  /** 0 also means a muted player. */
  original: number;
  music: number;
}

export interface EndHold {
  /** The player, or the still of its last moving frame once the hold has begun. Only the last cut ends in a hold. */
  picture(player: HTMLVideoElement, inLastCut: boolean): Picture;
}

export interface FileRecorder {
  /** Starts with `start`; pausing, resuming, stopping and its errors are the caller's. */
  readonly recorder: MediaRecorder;
  start(): void;
  /** After the recorder has stopped; nothing when too little came for a video. */
  file(): Blob | undefined;
}

/** `render/recording-recipe`: what all recordings have in common. Their loops and sentences are their own. */
export interface RecordingRecipe {
  /** Pixels. */
  recordingSize(ratio: string): { width: number; height: number };
  /** `requestFrame` after every drawing; it does nothing where the platform captures by itself. */
  captureSurface(surface: HTMLCanvasElement): { stream: MediaStream; requestFrame(): void };
  /** The best media type that this device can record; nothing when it can record none. */
  recordingType(): string | undefined;
  createFileRecorder(stream: MediaStream, type: string): FileRecorder;
  /** A JPEG data address of what the surface shows. */
  recordingPoster(surface: HTMLCanvasElement): string;
  createEndHold(lastCut: KeptSegment, seconds: number | undefined): EndHold;
  /** Compressor and master gain before a stream that can be recorded. */
  createMixBus(graph: AudioContext): { input: AudioNode; destination: MediaStreamAudioDestinationNode };
  /** `speaking`: for a voice over kept speech, whether it speaks now. Absent: the levels at the start. */
  mixLevels(mix: SoundMix, speaking?: boolean): MixLevels;
  /** `time`: seconds of the source. */
  isVoiceSpeaking(cues: readonly DubbingCue[], time: number): boolean;
}

/** Music in a loop on somebody else's audio graph. */
export interface BgmController {
  /** Seconds of one loop. */
  readonly duration: number;
  /** Plays from so many seconds into the loop; a running play is replaced. */
  start(offset?: number): void;
  stop(): void;
  setVolume(level: number): void;
  /** `timeConstant`: seconds. */
  setVolumeSmooth(level: number, timeConstant?: number): void;
  /** The speaker only; what is recorded stays as it is. */
  setMuted(muted: boolean): void;
  dispose(): void;
}

export interface BgmOutputs {
  captureDest?: AudioNode;
  monitorDest?: AudioNode;
  /** For a recording: the monitor stays silent. */
  record?: boolean;
}

/** A voice on an audio graph of its own. */
export interface DubbingAudio {
  readonly stream: MediaStream;
  start(offset?: number): void;
  stop(): void;
  close(): Promise<void>;
}

/**
 * What a recording asks of the sound room. That room stands above this one, so it makes the record and whoever
 * starts a recording hands it in.
 */
export interface RecordingSound {
  /** The stored voice that fits the project as it is; nothing when it wants none or none fits. */
  loadDubbing(project: Project): Promise<DubbingAsset | undefined>;
  /** The project with its spoken sentences as subtitles. Fails with a sentence when it wants a voice that is missing. */
  dubbingProject(project: Project, voice: DubbingAsset | undefined): Project;
  /** Only commentary is voiced, the source speech stays. Ask with the project as it was before `dubbingProject`. */
  keepsOriginalSpeech(project: Project): boolean;
  createDubbingAudio(voice: DubbingAsset): Promise<DubbingAudio>;
  /** Stops the voice with the player and starts it again at `position`, in seconds of kept time. Answers how to let go. */
  followDubbingPlayback(player: HTMLMediaElement, voice: DubbingAudio | undefined, position: () => number): () => void;
  hasActiveBgm(project: { bgm?: BgmSettings }): boolean;
  isOriginalMutedByBgm(project: { bgm?: BgmSettings }): boolean;
  /** Nothing when there is no music. Fails with a sentence when an imported track is gone or can't be read. */
  createBgmController(
    graph: BaseAudioContext | undefined,
    settings: BgmSettings | undefined,
    outputs?: BgmOutputs,
  ): Promise<BgmController | undefined>;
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
