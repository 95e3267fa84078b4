import { durableSetting } from '../shared/durable-setting';
import { cutText, isRecord } from '../shared/text';
import {
  type CaptionCardStyle,
  type CaptionPreset,
  type TemplateLayout,
  type TemplateTypography,
  validColor,
} from './look';
import type { EditingFields } from './ranges';

// The templates: those of the studio, and those that the creator has made.

const STORAGE_KEY = 'kovimbra-custom-templates-v1';
const CUSTOM_LIMIT = 20;

type Colors = [background: string, foreground: string, accent: string, emphasis: string];
type CardColors = [background: string, foreground: string, label: string, border?: string, stripe?: string];

const gothic: TemplateTypography = { headlineFont: 'gothic', captionFont: 'gothic', headlineWeight: 800 };
const serif: TemplateTypography = { headlineFont: 'serif', captionFont: 'gothic', headlineWeight: 700 };

function look(
  kind: TemplateLayout['kind'],
  design: TemplateLayout['design'],
  [background, foreground, accent, emphasisColor]: Colors,
  typography = gothic,
): TemplateLayout {
  return { kind, design, background, foreground, accent, emphasisColor, redesigned: true, typography };
}

function card([background, foreground, label, border, stripe]: CardColors): CaptionCardStyle {
  const none = 'transparent';
  return { background, foreground, label, border: border ?? none, stripe: stripe ?? none, weight: 750 };
}

function graphic(colors: Colors, cardColors: CardColors, typography = gothic): TemplateLayout {
  return { ...look('graphic', 'graphic', colors, typography), captionCard: card(cardColors) };
}

const kinetic: CaptionPreset = {
  id: 'kinetic',
  name: '문장 점프',
  sample: 'Aa↗',
  headline: '짧은 한마디가\n이야기를 바꿉니다',
  layout: graphic(['#101725', '#f6f8ff', '#a7b9ff', '#ffe28a'], ['#284fee', '#ffffff', '#d7e0ff']),
};

const catalogue: CaptionPreset[] = [
  kinetic,
  {
    id: 'fieldnote',
    name: '오늘의 조각',
    sample: '✎ 01',
    headline: '오늘 발견한\n작은 이야기',
    layout: graphic(
      ['#f4efe5', '#273830', '#9a4f30', '#9a4f30'],
      ['#fffaf0', '#2f3d33', '#9a4f30', '#d6c8ac', '#9a4f30'],
      serif,
    ),
  },
  {
    id: 'editorial',
    name: '매거진 01',
    sample: '01.',
    headline: '지금 주목할\n한 장면',
    layout: graphic(['#181923', '#f6f2ff', '#c4b3f2', '#6d4399'], ['#e3dbf3', '#30263e', '#6d4399'], serif),
  },
  {
    id: 'ticket',
    name: '씬 티켓',
    sample: 'PASS',
    headline: '오늘의 장면을\n한 장 남겨요',
    layout: graphic(
      ['#251d18', '#fff2e2', '#ffc28c', '#974725'],
      ['#ffead6', '#352b24', '#974725', '#c69774', '#a55a33'],
    ),
  },
  {
    id: 'split',
    name: '두 가지 시선',
    sample: '◐',
    headline: '같은 장면에서\n다른 발견',
    layout: graphic(
      ['#111b2c', '#f8fafc', '#8db8ff', '#2458c4'],
      ['#edf3ff', '#142641', '#2458c4', 'transparent', '#315fd5'],
    ),
  },
  {
    id: 'frame',
    name: '포커스 온',
    sample: '⌜ ⌟',
    headline: '놓치기 아까운\n이 순간',
    layout: graphic(['#0b211c', '#eff8ee', '#d0e89b', '#e4f2a3'], ['#153c31', '#f1f8ee', '#d0e89b', '#bdcf99']),
  },
  {
    id: 'split-white',
    name: '위아래 화이트',
    sample: '▱ ▱',
    headline: '핵심을 선명하게\n장면은 더 크게',
    layout: {
      kind: 'graphic',
      design: 'white',
      background: '#ffffff',
      foreground: '#172033',
      accent: '#2458d3',
      emphasisColor: '#2458d3',
      textBoxes: true,
      captionCard: card(['#ffffff', '#172033', '#2458d3']),
    },
  },
  {
    id: 'layout-pop',
    name: '톡 튀는 한 줄',
    sample: '톡!',
    headline: '오늘의 핵심 장면\n한눈에 보기',
    layout: look('pop', 'spark', ['#101712', '#f5faf1', '#c1ee70', '#c1ee70']),
  },
  {
    id: 'layout-highlight',
    name: '한마디 줌인',
    sample: '줌인',
    headline: '기억할 한마디\n지금 이 장면',
    layout: look('highlight', 'zoom', ['#151a22', '#fffefa', '#ffe08a', '#ffe08a']),
  },
  {
    id: 'layout-comment',
    name: '시선이 머문 댓글',
    sample: '시선',
    headline: '이 장면을 보고\n어떤 생각이 드나요?',
    layout: look('comment', 'reaction', ['#14211e', '#f5f8f3', '#ffb59a', '#9d4229']),
  },
  {
    id: 'layout-dark',
    name: '밤의 헤드라인',
    sample: 'NIGHT',
    headline: '지금 꼭 알아야 할\n핵심 한 가지',
    layout: look('plain', 'night', ['#111722', '#f7f5f0', '#ffb397', '#ffb397']),
  },
  {
    id: 'layout-white',
    name: '햇살 브리핑',
    sample: 'SUN',
    headline: '생각보다 쉬운\n핵심 한 가지',
    layout: look('highlight', 'sun', ['#fff9ec', '#27382b', '#986315', '#986315']),
  },
  {
    id: 'layout-minimal',
    name: '장면의 여백',
    sample: '여백',
    headline: '장면에 집중하는\n간결한 이야기',
    layout: look('plain', 'air', ['#101b18', '#eff8f3', '#b9dcca', '#b9dcca']),
  },
  {
    id: 'layout-paper',
    name: '한 장의 이야기',
    sample: 'STORY',
    headline: '오늘 바로 쓰는\n핵심 방법',
    layout: look('paper', 'paper', ['#f6efe3', '#2f3a30', '#496d4d', '#496d4d'], serif),
  },
];

/** The one catalogue: graphic templates, layout templates, then the creator's own. It only grows. */
export const captionPresets: readonly CaptionPreset[] = catalogue;

const customLook = { sample: 'NEW', headline: '나만의 제목\n핵심 장면' };

const isCustom = (preset: CaptionPreset) => preset.id.startsWith('custom-');

function isCustomTemplate(entry: unknown): entry is CaptionPreset & { layout: TemplateLayout } {
  if (!isRecord(entry) || !isRecord(entry.layout)) return false;
  const { background, foreground, accent } = entry.layout;
  return (
    typeof entry.id === 'string' &&
    entry.id.startsWith('custom-') &&
    typeof entry.name === 'string' &&
    entry.name !== '' &&
    [background, foreground, accent].every(validColor)
  );
}

const stored = durableSetting<unknown[]>(STORAGE_KEY, {
  empty: [],
  read: value => (Array.isArray(value) ? value : undefined),
});

/** Takes in what the catalogue doesn't have: at start everything, later what other windows made. */
function addTemplates(entries: readonly unknown[]): void {
  for (const entry of entries.filter(isCustomTemplate)) {
    if (catalogue.some(({ id }) => id === entry.id)) continue;
    catalogue.push({ ...customLook, ...entry, layout: { ...entry.layout, kind: 'plain' } });
  }
}

addTemplates(stored.read());
stored.follow(addTemplates);

/** Hears of templates that came in from another window. */
export const followTemplates = stored.follow;

/** The template of the creator's own that a style names: a project carries it, and so never loses its look. */
export function ownTemplate(style: string): CaptionPreset | undefined {
  return catalogue.find(preset => preset.id === style && isCustom(preset));
}

/** Takes in the template that a project carries. */
export function addCarriedTemplate({ template }: { template?: unknown }): void {
  addTemplates([template]);
}

/** Names that older projects have for their template. */
const formerIds: Record<string, string | undefined> = { impact: 'kinetic', comment: 'fieldnote', minimal: 'frame' };

/** Whether a style names a template that is gone, so that the first one takes its place. */
export function isTemplateMissing(style: string): boolean {
  return style !== '' && captionPreset(style).id !== (formerIds[style] ?? style);
}

/** The template of a project's `style`; an unknown style gives the first template. */
export function captionPreset(style: string | undefined): CaptionPreset {
  const id = formerIds[style ?? ''] ?? style;
  return catalogue.find(preset => preset.id === id) ?? kinetic;
}

type Emphasised = Pick<EditingFields, 'style' | 'captionEmphasisColor'>;

/** The colour that was chosen for a short's emphasised words; undefined where it is that of the template. */
export function chosenEmphasis({ style, captionEmphasisColor }: Emphasised): string | undefined {
  return captionEmphasisColor === captionPreset(style).layout?.emphasisColor ? undefined : captionEmphasisColor;
}

/** The colour of a short's emphasised words in another template. What the former one gave goes with it. */
export function emphasisIn({ layout }: CaptionPreset, short: Emphasised): string | undefined {
  return short.captionEmphasisColor && (chosenEmphasis(short) ?? layout?.emphasisColor);
}

/** The templates as pickers list and number them: those of kind "graphic" last. */
export function orderedTemplates(): CaptionPreset[] {
  const isGraphic = ({ layout }: CaptionPreset) => !layout || layout.kind === 'graphic';
  return [...catalogue.filter(preset => !isGraphic(preset)), ...catalogue.filter(isGraphic)];
}

/** The label of a button that opens a picker. It names the template by its place in every list, from 1. */
export function templatePickerLabel(style: string): string {
  return `적용 템플릿 ${orderedTemplates().indexOf(captionPreset(style)) + 1} 선택`;
}

/** The template that a short of a saved link starts with: its own, while that exists. */
export function savedTemplate({ templateId }: { templateId?: string }): CaptionPreset {
  return catalogue.find(({ id }) => id === templateId) ?? captionPreset('layout-dark');
}

/** Makes a template of the creator's own. It is listed once it is kept; a refusal has a sentence for the form. */
export async function createCustomTemplate(values: {
  name: string;
  background: string;
  foreground: string;
  accent: string;
}): Promise<CaptionPreset> {
  const { background, foreground, accent } = values;
  const name = cutText(values.name.trim(), 40);
  if (!name) throw new Error('템플릿 이름을 입력해주세요.');
  if (![background, foreground, accent].every(validColor)) throw new Error('올바른 색상을 선택해주세요.');
  const preset: CaptionPreset = {
    id: `custom-${crypto.randomUUID()}`,
    name,
    ...customLook,
    layout: { kind: 'plain', background, foreground, accent },
  };
  await stored.change(list => {
    const own = list.filter(isCustomTemplate);
    // Another window may have stored it already, together with its own change.
    if (own.some(({ id }) => id === preset.id)) return list;
    if (own.length >= CUSTOM_LIMIT) throw new Error('새 템플릿은 최대 20개까지 추가할 수 있어요.');
    return [...list, preset];
  });
  addTemplates(stored.read());
  return captionPreset(preset.id);
}
