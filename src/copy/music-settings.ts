import type { Project } from '../model/project';
import type { MusicClimaxConfig, MusicPhrase, MusicPhraseStyle, RecommendKind } from '../model/recommendation';
import { readSetting, writeSetting } from '../shared/settings';
import { cutText, isRecord, oneLine } from '../shared/text';
import { clamp, tenth } from '../timeline/times';

// What a creator calls the best part of a song, and how long it is to be. The first page shows these settings, so they
// stand apart from the word lists of the writers.

interface MusicPhrasePreset {
  id: MusicPhraseStyle;
  label: string;
  /** The phrase as it stands inside sentences and on buttons. */
  shortLabel: string;
  /** The badge of a song's best part; the other parts have `subBadge`. */
  peakBadge: string;
  subBadge: string;
  noteTag: string;
  peakDesc: string;
}

export interface MusicPhraseMeta extends MusicPhrasePreset {
  chipLabel: string;
  customPhrase: string;
}

export interface SecondsPreset {
  seconds: number;
  label: string;
  desc: string;
}

const killingPart: MusicPhrasePreset = {
  id: 'killing',
  label: '킬링파트',
  shortLabel: '킬링파트',
  peakBadge: '🔥 최고 킬링파트',
  subBadge: '🎵 킬링파트 후보',
  noteTag: '보컬·사운드 킬링파트',
  peakDesc: '사운드와 보컬이 폭발하는 최고 킬링파트',
};

export const MUSIC_PHRASE_PRESETS: readonly MusicPhrasePreset[] = [
  killingPart,
  {
    id: 'jing',
    label: '노래',
    shortLabel: '노래',
    peakBadge: '🔥 최고 노래 대목',
    subBadge: '🎵 노래 후렴',
    noteTag: '핵심 노래 대목',
    peakDesc: '감정과 사운드가 살아나는 최고 노래 대목',
  },
  {
    id: 'chorus',
    label: '귀에 꽂히는 후렴',
    shortLabel: '귀에 꽂히는 후렴',
    peakBadge: '🔥 대표 후렴',
    subBadge: '🎶 후렴 구간',
    noteTag: '귀에 꽂히는 후렴 구절',
    peakDesc: '한 번 들으면 맴도는 대표 후렴',
  },
  {
    id: 'highlight',
    label: '노래 하이라이트',
    shortLabel: '노래 하이라이트',
    peakBadge: '🔥 핵심 하이라이트',
    subBadge: '✨ 하이라이트 구간',
    noteTag: '노래 핵심 하이라이트',
    peakDesc: '도입부터 여운까지 맞춘 핵심 하이라이트',
  },
  {
    id: 'custom',
    label: '✏️ 직접 입력',
    shortLabel: '직접 입력',
    peakBadge: '🔥 최고 핵심 구절',
    subBadge: '🎵 노래 추천 구간',
    noteTag: '노래 핵심 구간',
    peakDesc: '내가 고른 노래 정점 구간',
  },
];

export const DEFAULT_MUSIC_PHRASE_STYLE: MusicPhraseStyle = 'killing';

export const MUSIC_DURATION_PRESETS: readonly SecondsPreset[] = [
  { seconds: 15, label: '15초', desc: '숏훅 13~18초' },
  { seconds: 20, label: '20초', desc: '컴팩트 18~23초' },
  { seconds: 26, label: '26초(기본)', desc: '표준 후렴 22~30초' },
  { seconds: 35, label: '35초', desc: '풀 후렴 30~40초' },
  { seconds: 45, label: '45초', desc: '하이라이트 40~52초' },
];

export const MUSIC_PREROLL_PRESETS: readonly SecondsPreset[] = [
  { seconds: 0, label: '0초(바로 후렴)', desc: '빌드업 없이 후렴 첫 음 진입' },
  { seconds: 1.5, label: '1.5초', desc: '짧은 도입 프리롤' },
  { seconds: 3, label: '3초(기본)', desc: '빌드업 2~4초 후 후렴 진입' },
  { seconds: 5, label: '5초', desc: '긴 빌드업 4~6초' },
];

/** Music settings of a project, a draft or a recommendation, or as they were chosen. Read with care. */
interface RawMusicPhrase {
  phraseStyle?: unknown;
  customPhrase?: unknown;
  musicPhraseStyle?: unknown;
  musicCustomPhrase?: unknown;
}

/** How the chosen style is called everywhere. */
export function resolveMusicPhraseMeta(raw: RawMusicPhrase): MusicPhraseMeta {
  const id = String(raw.phraseStyle ?? raw.musicPhraseStyle ?? '').trim();
  const customPhrase = cutText(oneLine(String(raw.customPhrase ?? raw.musicCustomPhrase ?? '')), 24);
  const preset = MUSIC_PHRASE_PRESETS.find(style => style.id === id) ?? killingPart;
  if (preset.id !== 'custom') return { ...preset, chipLabel: preset.label, customPhrase };
  const word = customPhrase || killingPart.label;
  return {
    id: 'custom',
    label: word,
    shortLabel: word,
    chipLabel: preset.label,
    peakBadge: `🔥 최고 ${word}`,
    subBadge: `🎵 ${word}`,
    noteTag: `${word} 구간`,
    peakDesc: `감정과 사운드가 살아나는 ${word}`,
    customPhrase,
  };
}

export const MUSIC_PHRASE_STORAGE_KEY = 'kovimbra-music-phrase-v1';

/** The phrase that was chosen last on this device. */
export function readStoredMusicPhrase(): MusicPhrase {
  const stored = readSetting(MUSIC_PHRASE_STORAGE_KEY);
  return phraseOf(isRecord(stored) ? stored : {});
}

/** Stores the chosen phrase on this device, and answers it as stored. */
export function writeStoredMusicPhrase(raw: RawMusicPhrase): MusicPhrase {
  const phrase = phraseOf(raw);
  writeSetting(MUSIC_PHRASE_STORAGE_KEY, phrase);
  return phrase;
}

function phraseOf(raw: RawMusicPhrase): MusicPhrase {
  const { id, customPhrase } = resolveMusicPhraseMeta(raw);
  return { phraseStyle: id, customPhrase };
}

export interface RawMusicSettings extends RawMusicPhrase {
  targetDuration?: unknown;
  preRoll?: unknown;
  musicTargetDuration?: unknown;
  musicPreRoll?: unknown;
}

export function normalizeMusicClimaxConfig(raw: RawMusicSettings): MusicClimaxConfig {
  const targetDuration = numberFrom(raw.targetDuration ?? raw.musicTargetDuration);
  const preRoll = numberFrom(raw.preRoll ?? raw.musicPreRoll);
  const { id, customPhrase } = resolveMusicPhraseMeta(raw);
  return {
    targetDuration: targetDuration > 0 ? clamp(tenth(targetDuration), 10, 56) : 26,
    preRoll: preRoll >= 0 ? clamp(tenth(preRoll), 0, 8) : 3,
    phraseStyle: id,
    customPhrase,
  };
}

/** Whether the cards of a project were made for another kind, or for another length or build-up of a song's part. */
export function outdatesRecommendations(project: Project, kind: RecommendKind, music: MusicClimaxConfig): boolean {
  const made = normalizeMusicClimaxConfig(project);
  return (
    (kind === 'music') !== (project.recommendKind === 'music') ||
    Math.abs(made.targetDuration - music.targetDuration) > 0.1 ||
    Math.abs(made.preRoll - music.preRoll) > 0.1
  );
}

const numberFrom = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : Number.NaN);
