/*
 * Holds the catalogue of background music and turns stored settings into ones that can be played.
 * The label and both questions about a project pass their input through `normalizeBgm` first, so
 * they accept missing or damaged settings and agree on what counts as music. Nothing here plays
 * sound or keeps state.
 */
import type { BgmCategory, BgmPreset, BgmSettings } from '../../model/sound';
import { cutText, isRecord } from '../../shared/text';

/** A tab of the music picker; "custom" shows the imported tracks. */
export type BgmTab = BgmCategory | 'all' | 'custom';

type PresetRow = [id: BgmPreset['id'], category: BgmPreset['category'], name: string, desc: string];

const PRESETS: PresetRow[] = [
  ['none', 'all', '🔇 원본 소리 그대로', '배경음악 없이 원본 소리만 사용'],
  ['cute-pop', 'cute', '🎵 통통 귀여운 팝', '동물·일상용 경쾌한 마림바 팝'],
  ['ukulele-sunny', 'cute', '🌻 햇살 우쿨렐레 산책', '산뜻하고 밝은 어쿠스틱 우쿨렐레'],
  ['quirky-pet', 'cute', '🐾 엉뚱발랄 동물친구', '귀엽고 코믹한 피치카토 리듬'],
  ['retro-arcade', 'cute', '🕹️ 통통 레트로 픽셀', '귀여운 8비트 게임풍 멜로디'],
  ['soft-rain-piano', 'calm', '🌧️ 빗소리 잔잔한 피아노', '드럼 없이 아주 잔잔하게 깔리는 피아노·스트링'],
  ['midnight-ambient', 'calm', '🌌 새벽 잔잔한 앰비언트', '느리고 포근하게 흐르는 몽환적 배경 패드'],
  ['calm-acoustic', 'calm', '🍃 조용한 어쿠스틱 산책', '드럼 없이 부드럽고 차분한 어쿠스틱 선율'],
  ['warm-lofi', 'calm', '☕ 포근한 힐링 로파이', '따뜻하고 잔잔한 감성 건반 반주'],
  ['bright-piano', 'calm', '🎹 따뜻한 감성 피아노', '감동·스토리용 서정적인 피아노'],
  ['musicbox-dream', 'calm', '🌙 별빛 오르골 자장가', '맑고 아련한 오르골 아르페지오'],
  ['sunday-cafe', 'calm', '🥐 여유로운 브런치 카페', '편안한 스윙 재즈 카페 무드'],
  ['rank-beat', 'energetic', '🔥 랭킹 카운트다운 비트', 'TOP 순위·하이라이트용 업템포 비트'],
  ['hype-trap', 'energetic', '⚡ 쇼츠 하이라이트 부스트', '강렬한 베이스와 빠른 힙합 비트'],
  ['epic-rise', 'energetic', '🏆 극적인 명장면 시네마틱', '웅장한 스트링과 드라마틱 전개'],
  ['news-brief', 'energetic', '📰 깔끔한 이슈·정보 브리핑', '집중도를 높이는 모던 테크 펄스'],
  ['city-synth', 'trendy', '✨ 산뜻한 시티팝 신스', '세련된 레트로 시티팝 사운드'],
  ['funky-groove', 'trendy', '🕺 리듬감 펑키 그루브', '탄력 있는 베이스와 경쾌한 리듬'],
  ['summer-house', 'trendy', '🌊 청량한 트로피컬 하우스', '시원하고 신나는 여름 하우스 비트'],
];

/** The tracks in the order of the picker; the first is no music. */
export const BGM_PRESETS: readonly BgmPreset[] = PRESETS.map(([id, category, name, desc]) => ({
  id,
  category,
  name,
  desc,
}));

/**
 * The 18 in the first label is written by hand and counts the presets without "none", so it has to
 * change with the list.
 */
export const BGM_CATEGORIES: readonly { id: BgmTab; label: string }[] = [
  { id: 'all', label: '전체 18곡' },
  { id: 'custom', label: '📁 내 음악' },
  { id: 'cute', label: '🐾 귀여움·유쾌' },
  { id: 'calm', label: '☕ 감성·힐링' },
  { id: 'energetic', label: '🔥 랭킹·비트' },
  { id: 'trendy', label: '✨ 트렌디·신남' },
];

export const UNNAMED_BGM = '내 음악';
/** The longest name of an imported track, in UTF-16 code units. */
export const LONGEST_BGM_NAME = 60;

const DEFAULT_VOLUME = 0.3;

/** Settings that can be played, from whatever was stored. Anything unknown is no music. */
export function normalizeBgm(value: unknown): BgmSettings {
  if (!isRecord(value)) return { preset: 'none', mode: 'replace', volume: DEFAULT_VOLUME };
  // An id stored as a number becomes text, so 7 gives "7"; a missing, empty or zero id counts as
  // none. Id and name are kept even when the preset is not "custom".
  const customId = String(value.customId || '');
  const customName = cutText(String(value.customName || ''), LONGEST_BGM_NAME);
  return {
    preset: presetOf(value.preset, customId),
    mode: value.mode === 'mix' ? 'mix' : 'replace',
    volume: volumeOf(value.volume),
    ...(customId && { customId }),
    ...(customName && { customName }),
  };
}

function presetOf(value: unknown, customId: string): BgmSettings['preset'] {
  // An imported track cannot be found without its id, so "custom" alone falls back to no music.
  if (value === 'custom') return customId ? 'custom' : 'none';
  return BGM_PRESETS.find(({ id }) => id === value)?.id ?? 'none';
}

function volumeOf(value: unknown): number {
  // Numeric text is accepted, so "0.5" gives 0.5. A missing volume becomes NaN and takes the
  // default, but null becomes 0 and is raised to 0.05.
  const volume = Number(value);
  if (!Number.isFinite(volume)) return DEFAULT_VOLUME;
  // Limited to 0.05 through 1, then rounded to whole percents: 0.333 becomes 33.3, then 33, then
  // 0.33.
  return Math.round(Math.min(1, Math.max(0.05, volume)) * 100) / 100;
}

/** One line: the track and what it does to the source's sound. */
export function bgmSummaryLabel(value: unknown): string {
  // An empty name is left out by `normalizeBgm`, which is why the default for a missing one
  // suffices here.
  const { preset, mode, volume, customName = UNNAMED_BGM } = normalizeBgm(value);
  if (preset === 'none') return '원본 소리 그대로';
  const title = preset === 'custom' ? `📁 ${customName}` : BGM_PRESETS.find(({ id }) => id === preset)?.name;
  return `${title} · ${mode === 'mix' ? `원본+함께 ${Math.round(volume * 100)}%` : '음악으로 교체'}`;
}

export function hasActiveBgm(project: { bgm?: BgmSettings }): boolean {
  return normalizeBgm(project.bgm).preset !== 'none';
}

/** The music takes the place of the source's sound. */
export function isOriginalMutedByBgm(project: { bgm?: BgmSettings }): boolean {
  // The first check is needed because settings without music also normalize to the mode "replace";
  // the mode alone would mute the source of a project that has no music.
  return hasActiveBgm(project) && normalizeBgm(project.bgm).mode === 'replace';
}
