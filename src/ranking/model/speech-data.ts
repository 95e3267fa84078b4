import type { SourceLanguage, SubtitleCue, TranscriptSegment } from '../../model/transcript';
import { parseJson } from '../../shared/settings';
import { isTextUpTo } from '../../shared/text';
import { PHONE_ASR_ENGINE } from '../../speech/transcript/transcript-cache';
import { HAIR } from '../../timeline/times';
import type { RankingProject, RankingRow } from './project-data';

/** The only engine whose results a row accepts. */
export const RANKING_SPEECH_ENGINE = PHONE_ASR_ENGINE;

export const rankingSpeechLanguage = (project: RankingProject): SourceLanguage => project.speechLanguage ?? 'english';

/** A key that changes with all that recognised speech depends on. */
export function rankingSpeechKey({ sourceId, start, end }: RankingRow, language: SourceLanguage): string {
  return JSON.stringify([sourceId, start, end, language, RANKING_SPEECH_ENGINE]);
}

/** Whether the row's speech was recognised in a video that it had before. Such speech stays until production replaces it. */
export function isSpeechOfOtherSource({ speechCache, sourceId }: RankingRow): boolean {
  const key = parseJson(speechCache?.key ?? '');
  return Array.isArray(key) && key[0] !== sourceId;
}

/** The key of speech that was recognised in one copy of a video, for another copy of it. */
export function speechKeyFor(sourceId: string, key: string): string {
  const parts = parseJson(key);
  return Array.isArray(parts) ? JSON.stringify([sourceId, ...parts.slice(1)]) : key;
}

const SOUNDS = [
  'music|background music|instrumental music|crickets chirping|applause|laughter|laughing|dog barking|barking',
  'sound effects?|sfx|음악|배경음악|박수|웃음|효과음|音楽|拍手|笑い|効果音',
].join('|');
const onlySounds = new RegExp(`^(?:[([]\\s*(?:${SOUNDS})\\s*[)\\]]\\s*)+$`, 'i');

/** Whether the text is nothing but labels of sounds, such as "[Music] (박수)". */
export function isRankingSoundCue(text: string): boolean {
  return onlySounds.test(text.trim());
}

/** Seconds by which a cue may reach out of its scene. */
const SLACK = 0.02 + HAIR;

/** Copies of what is spoken in the row's range. Fails with a sentence when nothing, or nothing usable, was recognised. */
export function rankingSpeechCues(segments: readonly TranscriptSegment[] | undefined, row: RankingRow): SubtitleCue[] {
  if (!Array.isArray(segments) || !segments.length) {
    throw new Error(`${row.rank}위 구간에서 말소리를 인식하지 못했어요. 원본 음성 언어나 사용 구간을 확인해주세요.`);
  }
  const cues: SubtitleCue[] = structuredClone(segments.filter(({ start, end }) => end > row.start && start < row.end));
  const isUsable = ({ start, end, text }: SubtitleCue) =>
    start >= row.start - SLACK && end <= row.end + SLACK && end > start && isTextUpTo(2000, text);
  if (!cues.length || !cues.every(isUsable)) {
    throw new Error(`${row.rank}위 대사 시간표를 확인하지 못했어요. 다시 인식해주세요.`);
  }
  return cues.filter(({ text }) => !isRankingSoundCue(text));
}

/** Whether recognition has finished for the row as it is now, with or without finding speech. */
export function hasRankingSpeech(row: RankingRow, language: SourceLanguage): boolean {
  const { speechCache, spokenCues, speechEmpty } = row;
  if (!speechCache?.complete || speechCache.key !== rankingSpeechKey(row, language)) return false;
  return Array.isArray(spokenCues) && (spokenCues.length > 0 || speechEmpty === true);
}

/** The lower line of a scene: a description of it, or what is said in it at the moment. */
export interface SceneCaption {
  description?: string;
  speech?: string;
}

/** The row's note, or in a ranking that shows speech what is said at this second of the source. */
export function rankingSceneCaption(project: RankingProject, row: RankingRow, time: number): SceneCaption {
  if (project.rankingCaptionMode !== 'speech') return { description: row.note };
  return { speech: row.spokenCues?.find(({ start, end }) => start <= time && time < end)?.text };
}
