import { durableSetting } from '../shared/durable-setting';
import { type Markup, selectOptions } from '../shared/html';
import { DICT, type LocaleId, type TextKey } from './locale-texts';

// The language of the app's own frame. Shorts have theirs in `language`.

export type { LocaleId };

export interface LocaleMeta {
  readonly id: LocaleId;
  /** Language tag of the document. */
  readonly lang: string;
  readonly flag: string;
  readonly name: string;
  /** Text of the locale in the picker. */
  readonly label: string;
  readonly currency: string;
}

/** What is known of the device; what is missing is asked of the platform. */
export interface LocaleEnvironment {
  timeZone?: string;
  languages?: readonly string[];
  language?: string;
}

/** The key-value store, as far as the pick needs it. */
interface LocaleStorage {
  read(key: string): string | undefined;
}

export const DEFAULT_APP_LOCALE: LocaleId = 'ko-KR';
const LOCALE_STORAGE_KEY = 'kovimbra-ui-locale-v1';

const korea: LocaleMeta = {
  id: 'ko-KR',
  lang: 'ko',
  flag: '🇰🇷',
  name: '한국어',
  label: '🇰🇷 한국 · 한국어 (₩)',
  currency: 'KRW',
};

const APP_LOCALES: readonly LocaleMeta[] = [
  korea,
  { id: 'ja-JP', lang: 'ja', flag: '🇯🇵', name: '日本語', label: '🇯🇵 日本 · 日本語 (¥)', currency: 'JPY' },
  { id: 'en-US', lang: 'en', flag: '🇺🇸', name: 'English', label: '🇺🇸 USA · English ($)', currency: 'USD' },
  {
    id: 'pt-BR',
    lang: 'pt-BR',
    flag: '🇧🇷',
    name: 'Português (Brasil)',
    label: '🇧🇷 Brasil · Português BR (R$)',
    currency: 'BRL',
  },
  { id: 'es-419', lang: 'es', flag: '🌎', name: 'Español', label: '🌎 Español · LATAM/ES (US$)', currency: 'USD' },
  {
    id: 'pt-PT',
    lang: 'pt-PT',
    flag: '🇵🇹',
    name: 'Português (Portugal)',
    label: '🇵🇹 Portugal · Português (€)',
    currency: 'EUR',
  },
];

const america = (cities: string) => `america/(?:${cities.replaceAll(' ', '|')})`;

const brazil = 'sao_paulo fortaleza manaus recife belem cuiaba bahia campo_grande porto_velho boa_vista maceio';
const spanishAmerica =
  'mexico_city cancun monterrey tijuana bogota lima santiago buenos_aires caracas guayaquil la_paz asuncion ' +
  'montevideo guatemala costa_rica panama santo_domingo havana puerto_rico el_salvador tegucigalpa managua';
const northAmerica = 'new_york chicago denver los_angeles phoenix anchorage detroit toronto vancouver';

/** Time zones, in any letter case, that decide the locale of a device. */
const TZ_TO_LOCALE: readonly (readonly [LocaleId, RegExp])[] = (
  [
    ['ko-KR', 'asia/seoul|asia/pyongyang'],
    ['ja-JP', 'asia/tokyo'],
    ['pt-BR', america(`${brazil} araguaina noronha`)],
    ['pt-PT', 'europe/lisbon|atlantic/madeira|atlantic/azores'],
    ['es-419', `europe/madrid|atlantic/canary|${america(spanishAmerica)}|america/argentina/.*`],
    ['en-US', `${america(northAmerica)}|pacific/honolulu|europe/london|europe/dublin|pacific/auckland|australia/.*`],
  ] as const
).map(([locale, zones]) => [locale, new RegExp(`^(?:${zones})$`, 'i')] as const);

/** Rules for one lower-case language tag of the device. The region comes first, except for Spanish and English. */
const tagRules: readonly (readonly [RegExp, LocaleId])[] = [
  [/-kr$|^ko(-|$)/, 'ko-KR'],
  [/-jp$|^ja(-|$)/, 'ja-JP'],
  [/-br$/, 'pt-BR'],
  [/-pt$|^pt$/, 'pt-PT'],
  [/^es(-|$)/, 'es-419'],
  [/^en(-|$)/, 'en-US'],
];

/** Rules for a locale that was stored or passed on. Here the language decides before the region. */
const valueRules: readonly (readonly [RegExp, LocaleId])[] = [
  [/^ko(-|$)/, 'ko-KR'],
  [/^ja(-|$)|^jp$/, 'ja-JP'],
  [/^en(-|$)/, 'en-US'],
  [/^br$|^pt-br$|brasil|brazil/, 'pt-BR'],
  [/^pt(-pt)?$/, 'pt-PT'],
  [/^es(-|$)/, 'es-419'],
];

const plainTag = (value: unknown) =>
  String(value ?? '')
    .trim()
    .replaceAll('_', '-')
    .toLowerCase();

const matching = (tag: string, rules: typeof tagRules) => rules.find(([form]) => form.test(tag))?.[1];

function deviceTimeZone(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone ?? '';
  } catch {
    return '';
  }
}

function deviceLanguages(): readonly string[] {
  return navigator.languages?.length ? navigator.languages : [navigator.language ?? ''];
}

/** The locale that fits the device: its time zone decides, else the first of its languages that has one. */
export function detectDeviceLocale(environment: LocaleEnvironment = {}): LocaleId {
  const { timeZone, languages, language } = environment;
  const supplied = timeZone !== undefined || languages !== undefined || language !== undefined;
  if (!supplied && typeof window === 'undefined') return DEFAULT_APP_LOCALE;
  const zone = timeZone?.trim() || deviceTimeZone();
  const byZone = TZ_TO_LOCALE.find(([, zones]) => zones.test(zone))?.[0];
  if (byZone) return byZone;
  const tags = languages ?? (language ? [language] : deviceLanguages());
  return tags.map(tag => matching(plainTag(tag), tagRules)).find(Boolean) ?? DEFAULT_APP_LOCALE;
}

export function normalizeAppLocale(value: unknown): LocaleId {
  return matching(plainTag(value), valueRules) ?? DEFAULT_APP_LOCALE;
}

export function getLocaleMeta(value: unknown): LocaleMeta {
  const id = normalizeAppLocale(value);
  return APP_LOCALES.find(entry => entry.id === id) ?? korea;
}

/** The picker's order: the locale of the device, the current one, then the rest. */
export function orderedAppLocales(
  choice: { activeLocale?: unknown; detectedLocale?: unknown; env?: LocaleEnvironment } = {},
): LocaleMeta[] {
  const local = choice.detectedLocale ? normalizeAppLocale(choice.detectedLocale) : detectDeviceLocale(choice.env);
  const active = choice.activeLocale ? normalizeAppLocale(choice.activeLocale) : local;
  return [...new Set([getLocaleMeta(local), getLocaleMeta(active), ...APP_LOCALES])];
}

const picked = durableSetting<string>(LOCALE_STORAGE_KEY, {
  empty: '',
  read: stored => (typeof stored === 'string' ? stored : undefined),
  isPlain: true,
});

const settings: LocaleStorage = { read: () => picked.read() };

/** The locale that the user picked; without a pick, the one that fits the device. */
export function readAppLocale(storage: LocaleStorage = settings, environment?: LocaleEnvironment): LocaleId {
  const stored = storage.read(LOCALE_STORAGE_KEY);
  return stored ? normalizeAppLocale(stored) : detectDeviceLocale(environment);
}

/** Hears of a pick in another window, and of one that a crash had taken. */
export const followAppLocale = picked.follow;

/** Settles when the pick is kept. */
export const keepAppLocale = (id: LocaleId): Promise<void> => picked.change(() => id);

/** A text of the frame. A key that no locale holds comes back as it is. */
export function uiText(
  key: TextKey | (string & {}),
  locale: unknown = DEFAULT_APP_LOCALE,
  values: Readonly<Record<string, unknown>> = {},
): string {
  const known = Object.hasOwn(DICT[DEFAULT_APP_LOCALE], key) ? (key as TextKey) : undefined;
  const text = known ? DICT[normalizeAppLocale(locale)][known] : key;
  return Object.entries(values).reduce(
    (line, [name, value]) => line.replaceAll(`{${name}}`, () => String(value)),
    text,
  );
}

export function localeSelectOptionsMarkup(selected: unknown = DEFAULT_APP_LOCALE, env?: LocaleEnvironment): Markup {
  const active = normalizeAppLocale(selected);
  const locales = orderedAppLocales({ activeLocale: active, env });
  return selectOptions(
    locales.map(({ id, label }) => ({ id, name: label })),
    active,
  );
}

const inShortcuts = (hook: string) => `.workflow-shortcuts button[${hook}]`;
const inNavigation = (hook: string) => `.bottom-nav [${hook}] span:last-of-type`;

/** Where the frame shows each text. */
const frameTexts: readonly (readonly [selector: string, key: TextKey])[] = [
  ['header [data-action="guide"] span:last-of-type', 'header.help'],
  ...(['1', '2', '3', '4', '5', '6'] as const).map(
    step => [inShortcuts(`data-flow-jump="${step}"`), `shortcut.${step}`] as const,
  ),
  [inShortcuts('data-route="ranking-shorts"'), 'shortcut.ranking'],
  [inShortcuts('data-route="creator"'), 'shortcut.calendar'],
  [inShortcuts('data-action="source-exclusions"'), 'shortcut.exclusions'],
  ...(['home', 'projects', 'templates', 'discover'] as const).map(
    name => [inNavigation(`data-nav="${name}"`), `nav.${name}`] as const,
  ),
  [inNavigation('data-action="create"'), 'nav.create'],
];

const frameNames: readonly (readonly [selector: string, key: TextKey])[] = [
  ['header [data-action="menu"]', 'header.menu'],
  ['#app-nav-back', 'header.back'],
];

/** Relabels the frame of the page. An element that isn't there is skipped. */
export function applyStaticChromeLocale(page: Document = document, locale: unknown = DEFAULT_APP_LOCALE): void {
  const { id, lang } = getLocaleMeta(locale);
  page.documentElement.lang = lang;
  for (const [selector, key] of frameTexts) {
    const element = page.querySelector(selector);
    if (element) element.textContent = DICT[id][key];
  }
  for (const [selector, key] of frameNames) page.querySelector(selector)?.setAttribute('aria-label', DICT[id][key]);
}
