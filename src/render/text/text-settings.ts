import '../../shared/fonts.css';
import {
  APP_FONT,
  type CaptionPreset,
  type LayoutDesign,
  type TemplateTypography,
  type TextFontId,
  type TextSettings,
  validColor,
} from '../../model/look';
import type { Project } from '../../model/project';
import { captionPreset } from '../../model/templates';
import { isRecord } from '../../shared/text';
import { loadFont } from './font-faces';
import { bounded, textBoxes } from './text-boxes';
import { clearHeadingCache } from './text-layout';

// How the creator wants the texts: fonts, sizes, places, colours, as they are stored.

export type StyledText = Partial<Pick<Project, 'style' | 'textStyle'>>;
type TextDefaults = Partial<TemplateTypography> & { headlineY?: number };
export type Design = Partial<LayoutDesign>;

interface TextFont {
  id: TextFontId;
  name: string;
  family: string;
}

const gothic: TextFont = { id: 'gothic', name: '고딕', family: APP_FONT };

export const textFonts: readonly TextFont[] = [
  gothic,
  { id: 'serif', name: '명조', family: 'TrevaskSerif,serif' },
  { id: 'hand', name: '손글씨', family: 'TrevaskHand,sans-serif' },
];

const fontIds = textFonts.map(({ id }) => id);

/** The settings that a stored text style stands for; `captionY` and `defaults` stand in for what it lacks. */
export function textSettings(value: unknown, captionY = 65, defaults: TextDefaults = {}): TextSettings {
  const style = isRecord(value) ? value : {};
  const chosen: Partial<TextSettings> = {
    captionColor: storedColor(style.captionColor),
    captionBgStyle: oneOf(['pill', 'outline', 'card-light', 'highlight-bar'], style.captionBgStyle),
    captionBgColor: storedColor(style.captionBgColor),
    captionWeight: oneOf([600, 700, 800, 900], Number(style.captionWeight)),
    captionVAlign: oneOf(['auto', 'top', 'center'], style.captionVAlign),
    headlineColor: storedColor(style.headlineColor),
    boxes: style.boxes ? textBoxes(style.boxes) : undefined,
  };
  return {
    headlineX: bounded(style.headlineX, 0, -30, 30),
    headlineY: bounded(style.headlineY, defaults.headlineY ?? 7, 0, 85),
    headlineScale: bounded(style.headlineScale, 1, 0.6, 1.6),
    headlineFont: oneOf(fontIds, style.headlineFont) ?? defaults.headlineFont ?? 'gothic',
    captionX: bounded(style.captionX, 0, -30, 30),
    captionY: bounded(style.captionY, captionY, 0, 90),
    captionScale: bounded(style.captionScale, 1, 0.6, 1.6),
    captionFont: oneOf(fontIds, style.captionFont) ?? defaults.captionFont ?? 'gothic',
    ...Object.fromEntries(Object.entries(chosen).filter(([, choice]) => choice !== undefined)),
  };
}

function storedColor(value: unknown): string | undefined {
  const color = typeof value === 'string' && value.trim().toLowerCase();
  return validColor(color) ? color : undefined;
}

/** The value where it is one of those known. */
function oneOf<Value>(values: readonly Value[], value: unknown): Value | undefined {
  return values.find(known => known === value);
}

/** The font family of an id; that of "gothic" for an unknown one. */
export function textFont(id: string | undefined): string {
  return (textFonts.find(font => font.id === id) ?? gothic).family;
}

/** What the project's template sets where its text style says nothing. */
export function templateDefaults(template: CaptionPreset, design: Design): TextDefaults {
  return { ...template.layout?.typography, headlineY: design.headlineY };
}

export function projectTextSettings(project: StyledText, design: Design = {}): TextSettings {
  const defaults = templateDefaults(captionPreset(project.style), design);
  return textSettings(project.textStyle, (design.captionY ?? 0.65) * 100, defaults);
}

/** The words that the painters add by themselves. */
const OWN_WORDS = '핵심 장면을 한눈에 · 추천템 아이템 단계 레벨 AI 예시 댓글 실제 시청자 아님 …';

// Rows that were fitted with a fallback face are too wide or too narrow for the real one.
document.fonts.addEventListener('loadingdone', clearHeadingCache);

/**
 * Settles when the project can be drawn in its fonts; fails with a sentence when one is missing. The app's font comes
 * in pieces, so every text of the project and of its template counts, and whatever `more` holds.
 */
export async function ensureTextFonts(project: StyledText, more?: unknown): Promise<void> {
  const { headlineFont, captionFont } = projectTextSettings(project);
  const letters = [...new Set(JSON.stringify([OWN_WORDS, captionPreset(project.style), project, more]))].join('');
  const fonts = new Set<TextFontId>(['gothic', headlineFont, captionFont]);
  await Promise.all([...fonts].map(id => loadTextFont(id, letters)));
  await document.fonts.ready;
  clearHeadingCache();
}

/** One file holds every weight of a face. */
async function loadTextFont(id: TextFontId, letters: string): Promise<void> {
  const [family] = textFont(id).split(',');
  if (!(await loadFont(`700 24px ${family}`, letters))) {
    throw new Error('선택한 글꼴을 불러오지 못했어요. 앱을 다시 열어주세요.');
  }
}
