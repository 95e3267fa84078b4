import { APP_FONT } from '../model/look';
import type { Project } from '../model/project';
import type { SubtitleCue } from '../model/transcript';
import type { SubtitleLanguage } from '../model/translation';
import { throwIfAborted } from '../shared/abort';
import { type Markup, selectOptions } from '../shared/html';
import { latinLetter } from '../shared/script-classes';
import { hasTimedSubtitles } from './display-texts';
import type { DisplayTranslateOptions } from './display-translation';
import { BILINGUAL_SUBTITLES_ENABLED } from './language-policy';

/** What measuring text needs of a drawing surface. Rows are measured in the font that is set on it. */
export type TextSurface = Pick<CanvasRenderingContext2D, 'font' | 'measureText'>;

/** The lines of a text at a width, in the font that the surface has. */
export type WrapText = (surface: TextSurface, text: string, width: number) => string[];

/** The two lines of a caption, apart. */
export interface BilingualCaption {
  captionOriginal: string;
  /** The line under the original; empty when there is none. */
  captionTranslation: string;
}

interface BilingualRowOptions {
  /** The font size at which the fitting begins, in pixels. */
  size: number;
  /** The font weight; 700 when absent. */
  weight?: number;
  /** The font family; the app's own when absent. */
  font?: string;
  maxHeight: number;
  wrapText: WrapText;
}

/** A caption as it fits: its rows, and their size and distance in pixels. */
export interface CaptionRows {
  rows: readonly string[];
  size: number;
  lineHeight: number;
}

const STOPPED = '번역을 중지했어요.';
const LINE_HEIGHT = 1.35;
const MAX_TRIES = 24;

/**
 * The rows of a caption and under them those of its translation, smaller until they fit. No row is ever left out.
 * Leaves the font of the rows set on the surface.
 */
export function bilingualCaptionRows(
  surface: TextSurface,
  { captionOriginal, captionTranslation }: Partial<BilingualCaption>,
  width: number,
  { size: firstSize, weight = 700, font = APP_FONT, maxHeight, wrapText }: BilingualRowOptions,
): CaptionRows {
  const lines = [captionOriginal ?? '', captionTranslation ?? ''].filter(Boolean);
  for (let size = firstSize, tries = 1; ; size *= 0.92, tries++) {
    surface.font = `${weight} ${size}px ${font}`;
    const rows = lines.flatMap(line => wrapText(surface, line, width));
    const lineHeight = size * LINE_HEIGHT;
    if (rows.length * lineHeight <= maxHeight || tries === MAX_TRIES) return { rows, size, lineHeight };
  }
}

// The older English and Korean subtitles. Their Korean lines stay in the projects that have them.

const KOREAN_VERSION = 2;

/** The Korean line that goes with a cue, or with the fixed caption. */
export function koreanLine(project: Project, cue?: SubtitleCue): string {
  if (cue?.translationKoVersion === KOREAN_VERSION) return cue.translationKo ?? '';
  return project.autoSubtitles ? '' : koreanCaption(project);
}

function koreanCaption({ caption, captionKo, captionKoSource, captionKoVersion }: Project): string {
  return captionKoVersion === KOREAN_VERSION && captionKoSource === caption ? (captionKo ?? '') : '';
}

function koreanRows(project: Project): SubtitleCue[] {
  if (hasTimedSubtitles(project)) return project.subtitleCues ?? [];
  const { caption = '', captionKoVersion } = project;
  const translationKo = koreanCaption(project);
  return [{ start: 0, end: 1, text: caption, translationKo, translationKoVersion: captionKoVersion }];
}

const lacksKorean = ({ translationKo, translationKoVersion }: SubtitleCue): boolean =>
  !translationKo || translationKoVersion !== KOREAN_VERSION;

/** Whether two-language subtitles lack Korean lines; never while `BILINGUAL_SUBTITLES_ENABLED` is false. */
export function needsSubtitleTranslation(project: Project): boolean {
  return BILINGUAL_SUBTITLES_ENABLED && project.subtitleLanguage === 'en-ko' && koreanRows(project).some(lacksKorean);
}

/**
 * A copy of the project with its subtitles in `mode`. "original" keeps the Korean lines stored and needs no translator.
 */
export async function withSubtitleLanguage<Clip extends Project>(
  project: Clip,
  mode: SubtitleLanguage,
  { signal, translate, onProgress }: DisplayTranslateOptions = {},
): Promise<Clip> {
  throwIfAborted(signal, STOPPED);
  if (mode !== 'en-ko') return { ...project, subtitleLanguage: 'original' };
  const rows = koreanRows(project);
  if (!rows.some(({ text }) => latinLetter.test(text))) {
    throw new Error('영어 자막이 필요해요. 먼저 영어 말소리로 자막을 만들어주세요.');
  }
  const missing = rows.filter(lacksKorean);
  if (!missing.length) return { ...project, subtitleLanguage: mode };
  if (!translate) throw new Error('번역 엔진을 연결해주세요.');

  const cues = missing.map(({ start, end, text }) => ({ start, end, text }));
  const answers = await translate(cues, { signal, onProgress });
  throwIfAborted(signal, STOPPED);
  if (answers.length !== missing.length) throw new Error('한글 번역 자막이 빠졌어요.');
  const translated = rows.map(row => ({
    ...row,
    translationKo: answers[missing.indexOf(row)] || row.translationKo,
    translationKoVersion: KOREAN_VERSION,
  }));
  if (hasTimedSubtitles(project)) return { ...project, subtitleLanguage: mode, subtitleCues: translated };
  return {
    ...project,
    subtitleLanguage: mode,
    captionKo: translated[0]?.translationKo,
    captionKoSource: project.caption,
    captionKoVersion: KOREAN_VERSION,
  };
}

const modes: { id: SubtitleLanguage; name: string }[] = [
  { id: 'original', name: '원문만 · 영어 영상은 영어' },
  { id: 'en-ko', name: '영어·한글 함께' },
];

export function subtitleLanguageOptions(mode: SubtitleLanguage = 'original'): Markup {
  return selectOptions(modes, mode);
}
