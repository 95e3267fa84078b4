import type { CopyOptions, MusicPhrase, MusicPhraseStyle, RecommendationCue } from '../model/recommendation';
import { readSetting, writeSetting } from '../shared/settings';
import { cutText, isRecord, oneLine } from '../shared/text';
import {
  chooseFrom,
  clampCommentary,
  cleanLyricCueText,
  cleanSongTitleCore,
  isDuplicateOfHeadline,
  letterCount,
  normCompare,
  piecesOf,
  poolOf,
} from './cue-text';

// What a creator calls the best part of a song, and the texts that follow from that name.

export interface MusicPhrasePreset {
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
export interface RawMusicPhrase {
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

export interface MusicCopyOptions extends Omit<CopyOptions, 'kind'> {
  cues?: RecommendationCue[];
  transcript?: string;
  /** Number of segments that the text is for. */
  combinedCount?: number;
}

/** A headline of at most 38 characters for a part of a song: a line that comes back, else the song's name. */
export function buildMusicRecommendationHeadline(options: MusicCopyOptions & { previousHeadline?: string }): string {
  const { cues = [], transcript = '', previousHeadline, cycleIndex, combinedCount = 1 } = options;
  const { shortLabel } = resolveMusicPhraseMeta(options);
  const song = cleanSongTitleCore(options.title);
  const pool = poolOf(
    [
      ...(song && combinedCount > 1 ? [`${song} · ${shortLabel} 모음`] : []),
      ...catchiestLines(cues),
      ...(song ? [`${song} · ${shortLabel}`, `${song} 하이라이트`, song] : []),
      ...piecesOf(cleanLyricCueText(transcript), '·/'),
      `${shortLabel} 모음`,
    ]
      .map(musicHeadline)
      .filter(headline => letterCount(headline) >= 3),
  );
  return chooseFrom(pool, previousHeadline, cycleIndex);
}

function musicHeadline(text: string): string {
  const headline = cleanLyricCueText(text)
    .replace(/^(?:✨|🎵|🎶|🔥)\s*/u, '')
    .trim();
  return headline.length <= 38 ? headline : `${cutText(headline, 37).trim()}…`;
}

function catchiestLines(cues: RecommendationCue[]): string[] {
  const worthOf = (text: string, { chorusScore = 0, repeatScore = 0, titleScore = 0 }: RecommendationCue) =>
    2 * chorusScore + 1.5 * repeatScore + 1.4 * titleScore + (text.length >= 6 && text.length <= 30 ? 0.4 : 0);
  return cues
    .filter(cue => !cue.hidden)
    .map(cue => ({ text: cleanLyricCueText(cue.text), cue }))
    .filter(({ text }) => letterCount(text) >= 4)
    .map(({ text, cue }) => ({ text, worth: worthOf(text, cue) }))
    .sort((a, b) => b.worth - a.worth)
    .map(({ text }) => text);
}

/** A commentary of at most 64 characters for a part of a song. */
export function buildMusicRecommendationNote(
  options: MusicCopyOptions & { headline?: string; isPeakClimax?: boolean; previousNote?: string },
): string {
  const {
    cues = [],
    transcript = '',
    headline = '',
    isPeakClimax,
    previousNote,
    cycleIndex,
    combinedCount = 1,
  } = options;
  const { shortLabel, noteTag, peakDesc } = resolveMusicPhraseMeta(options);
  const song = cleanSongTitleCore(options.title);
  const headlineKey = normCompare(headline);
  const isNew = (text: string) => !isDuplicateOfHeadline(text, headlineKey);
  const [line, nextLine] = cues
    .filter(cue => !cue.hidden)
    .map(cue => cleanLyricCueText(cue.text))
    .filter(text => letterCount(text) >= 5 && isNew(text));
  const spoken = line ? '' : cleanLyricCueText(transcript);

  const candidates = [
    combinedCount > 1 && `🎵 선택한 ${combinedCount}개 ${shortLabel} 모음`,
    combinedCount > 1 && song && `🎶 ${song} ${noteTag} 연결`,
    line && `🎵 "${clampCommentary(line, 42)}" · ${noteTag}`,
    nextLine && `🎶 "${clampCommentary(nextLine, 42)}" · 후렴 하이라이트`,
    isPeakClimax && (song ? `🔥 ${song} · ${peakDesc}` : `🔥 빌드업 직후 ${peakDesc}`),
    song ? `🎵 ${song} · 빌드업+후렴 ${shortLabel}` : `🎵 빌드업부터 후렴 소절 끝까지 맞춘 ${shortLabel}`,
    '🎶 호흡·박자 손실 없이 소절 경계에 맞춘 구간',
    spoken && isNew(spoken) && `🎵 ${clampCommentary(spoken, 52)}`,
  ];
  const pool = poolOf(
    candidates
      .filter(text => typeof text === 'string')
      .filter(text => letterCount(text) >= 5)
      .map(text => clampCommentary(text))
      .filter(isNew),
  );
  return chooseFrom(pool, previousNote, cycleIndex);
}
