import { resolveMusicPhraseMeta } from '../copy/music-settings';
import type { MusicClimaxConfig, Recommendation, RecommendKind } from '../model/recommendation';
import type { SubtitleCue, TranscriptSegment } from '../model/transcript';
import { cutText } from '../shared/text';
import { subtitleCues } from '../speech/transcript/ai-highlights-data';

/** Segments or cues of the whole source. */
export type Speech = TranscriptSegment[] | SubtitleCue[];

/** Lines short enough to be read. Those with words are taken as they are. */
export function cuesOfSpeech(speech: Speech = []): SubtitleCue[] {
  return speech[0]?.words
    ? speech
    : subtitleCues(speech.map(({ start, end, text, words }) => ({ start, end, text, words })));
}

/** The texts of the lines on one row of the card, at most 120 characters. */
export function cueSummary(cues: SubtitleCue[]): string {
  const texts = cues.map(({ text }) => text.trim()).filter(Boolean);
  return cutText(texts.join(' · '), 120);
}

/**
 * The summary of a card that was made from speech, else empty: the others describe themselves to the creator, which is
 * no text for a video.
 */
export const spokenSummary = ({ source, summary }: Pick<Recommendation, 'source' | 'summary'>): string =>
  source === 'transcript' ? summary : '';

/**
 * The headline of a project as clips of these cards can have it that lack one of their own: empty when it is about
 * another card.
 */
export function headlineFor(
  own: readonly Recommendation[],
  cards: readonly Recommendation[],
  headline: string | undefined,
): string | undefined {
  const isOf = (some: readonly Recommendation[]) => some.some(card => card.headline === headline);
  return isOf(cards) && !isOf(own) ? '' : headline;
}

/** The row on the card of a part of a song: its badge and what it was found by. */
export function musicSummary(
  { isPeakClimax, cues }: Pick<Recommendation, 'isPeakClimax' | 'cues'>,
  settings: MusicClimaxConfig,
): string {
  const { peakBadge, subBadge } = resolveMusicPhraseMeta(settings);
  const hasChorus = cues.some(({ chorusScore = 0 }) => chorusScore >= 0.4);
  const [peak, other] = hasChorus ? ['반복 후렴 정점', '가사 소절 맞춤'] : ['사운드 에너지 정점', '사운드 하이라이트'];
  return `${isPeakClimax ? peakBadge : subBadge} · ${buildUp(settings.preRoll)}${isPeakClimax ? peak : other}`;
}

function buildUp(preRoll: number): string {
  if (preRoll <= 0.2) return '바로 후렴 진입·';
  return Math.abs(preRoll - 3) <= 0.05 ? '빌드업+' : `빌드업 ${preRoll}초+`;
}

/** The longest pause that subtitles run through: 0.35 s once lines or cuts are the creator's, else 1.1 s in a song and 1.8 s in a talk. */
export function largestCueGap({ edited, kind }: { edited: boolean; kind: RecommendKind }): number {
  if (edited) return 0.35;
  return kind === 'music' ? 1.1 : 1.8;
}
