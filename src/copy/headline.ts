import type { CopyItem, CopyOptions, HeadlineOptions } from '../model/recommendation';
import { cutText } from '../shared/text';
import {
  chooseFrom,
  cleanSubtitleCueText,
  isTransitionOrDanglingCommentary,
  letterCount,
  normalizeRecommendKind,
  normCompare,
  piecesOf,
  poolOf,
} from './cue-text';
import { buildMusicRecommendationHeadline } from './music-phrase';
import {
  compactTopicSnippet,
  cuesOf,
  isSong,
  isUsable,
  rankCommentaryCandidates,
  segmentNames,
  sentencesOf,
  sourceTextOf,
  topicName,
} from './sentences';
import { four } from './vocabulary';

/** Matches a word that says nothing at the start of a headline. */
const interjection = new RegExp(
  `^(?!${four})(?:그리고|그래서|근데|그런데|자|어|음|아|응|네|예|그|저|뭐)(?:[.?!,\\s]+|$)`,
);

/** What models and lists put in front of a headline. */
const label =
  /^(?:✨\s*)?(?:(?:폰\s*)?AI\s*)?(?:(?:추천(?:\s*\d+)?|상단\s*제목|추천\s*제목|제목\s*추천|재추천(?:\s*제목)?)\s*[·:-]\s*)+/i;

/** The first clause of `text` that says something, else of `fallback`; at most 40 characters. */
export function makeHeadline(text: string, fallback = ''): string {
  return firstClause(text) || firstClause(fallback);
}

function firstClause(text: string): string {
  const prepare = (part: string) => cleanSubtitleCueText(part).replace(interjection, '');
  const clause = piecesOf(prepare(text), ',·')
    .map(prepare)
    .find(piece => letterCount(piece) >= 4);
  if (!clause || clause.length <= 40) return clause ?? '';
  return `${cutText(clause, 39).trim()}…`;
}

/** The headline of a new segment: how it begins, unless that only greets, announces or breaks off. Then the first sentence that doesn't. */
export function openingHeadline(lines: string[]): string {
  const opening = makeHeadline(lines[0] ?? '', lines.join(' '));
  const whole = /(?:[.?!다죠까]|[^고데면서]요)$/.test(opening) ? [opening] : [];
  const sentences = sentencesOf(lines).map(sentence => clampHeadlineText(sentence, 40));
  return [...whole, ...sentences].find(text => isUsable(text, 4)) ?? opening;
}

/** A headline without labels and interjections, cut between words; empty when it says too little. */
export function clampHeadlineText(text: string, maxLength = 38): string {
  const headline = cleanSubtitleCueText(text).replace(label, '').replace(interjection, '').trim();
  if (letterCount(headline) < 4) return '';
  if (headline.length <= maxLength) return headline;
  const gap = headline.slice(0, maxLength).lastIndexOf(' ');
  const kept = gap >= Math.floor(0.55 * maxLength) ? headline.slice(0, gap) : cutText(headline, maxLength - 1);
  return `${kept.trim()}…`;
}

/** A headline of at most 40 characters, from `text`, else from `fallback`. */
export function buildRecommendationHeadline(text: string, fallback = '', options: HeadlineOptions = {}): string {
  const { cues = [], items = [], previousHeadline, cycleIndex = 0 } = options;
  if (normalizeRecommendKind(options.kind) === 'music' || items.some(isSong)) {
    return items.length > 1
      ? buildCombinedRecommendationHeadline(items, { ...options, kind: 'music' })
      : buildMusicRecommendationHeadline({
          ...options,
          transcript: text || fallback,
          title: options.title || fallback,
        });
  }
  const first = makeHeadline(text, fallback);
  if (!previousHeadline && cycleIndex === 0 && items.length < 2 && !cues.length) return first;
  const combined = items.length > 1 && buildCombinedRecommendationHeadline(items, { previousHeadline, cycleIndex });
  if (combined) return combined;

  const ranked = rankCommentaryCandidates(cues, text || fallback);
  const said = ranked.lines.join(' ');
  const given = cleanSubtitleCueText(text || ranked.transcript);
  // The text of the first cue can break off; in the others it goes on.
  const source = said.startsWith(given) ? said : given;
  const anchor = [...ranked.sentences, source].map(text => topicName(text, 18)).find(Boolean);
  const pool = poolOf(
    [
      ...ranked.sentences.flatMap(sentence => [compactTopicSnippet(sentence, 26), sentence]),
      makeHeadline(source, fallback),
      ...piecesOf(source, ',·/').flatMap(piece => [makeHeadline(piece), compactTopicSnippet(piece, 24)]),
      ...(anchor ? [`${anchor} 핵심 포인트`, `꼭 알아둘 ${anchor}`, `한눈에 보는 ${anchor}`] : []),
      makeHeadline(fallback),
    ]
      .map(headline => clampHeadlineText(headline))
      .filter(headline => isUsable(headline, 4)),
  );
  return chooseFrom(pool, previousHeadline, cycleIndex) || first || clampHeadlineText(fallback);
}

const COMBINED_LENGTH = 36;

/** One headline for all segments of a short. */
export function buildCombinedRecommendationHeadline(
  items: CopyItem[],
  options: CopyOptions & Pick<HeadlineOptions, 'previousHeadline'> = {},
): string {
  const { previousHeadline, cycleIndex, title } = options;
  const [first] = items;
  if (!first) return '';
  if (normalizeRecommendKind(options.kind) === 'music' || items.some(isSong)) {
    return buildMusicRecommendationHeadline({
      previousHeadline,
      cycleIndex,
      title: title || first.headline,
      cues: cuesOf(items),
      phraseStyle: options.phraseStyle ?? first.musicPhraseStyle,
      customPhrase: options.customPhrase ?? first.musicCustomPhrase,
      combinedCount: items.length,
    });
  }
  if (items.length === 1) {
    return buildRecommendationHeadline(sourceTextOf(first), first.headline, { ...options, cues: first.cues });
  }

  const segments = items.map(topicsOf);
  const pool = poolOf(
    [...joinedTopics(segments), ...segments.flatMap(({ lines }) => lines)]
      .map(headline => clampHeadlineText(headline, COMBINED_LENGTH))
      .filter(headline => !isTransitionOrDanglingCommentary(headline)),
  );
  return pool.length
    ? chooseFrom(pool, previousHeadline, cycleIndex)
    : buildRecommendationHeadline(items.map(sourceTextOf).join(' '), first.headline, { previousHeadline, cycleIndex });
}

interface SegmentTopics {
  /** What the segment is about, in at most 15 characters. A particle can follow it. */
  names: string[];
  /** Headlines of its own. */
  lines: string[];
}

function topicsOf(item: CopyItem): SegmentTopics {
  const { sentences, lines, transcript } = rankCommentaryCandidates(item.cues, sourceTextOf(item));
  const name = item.headline || item.summary || '';
  const best = sentences[0] || name || transcript || lines[0] || '';
  const texts = [best, name, ...sentences.slice(1, 3)];
  return {
    names: segmentNames(texts, 15),
    lines: [clampHeadlineText(best || name, 34), ...sentences.slice(0, 2).map(text => compactTopicSnippet(text, 24))],
  };
}

/**
 * Headlines that name the first segments, each by a name that no other has; none when two of them have no such name. None is
 * so long that a name would be cut.
 */
function joinedTopics(segments: SegmentTopics[]): string[] {
  const chosen: string[] = [];
  for (const { names } of segments.slice(0, 3)) {
    chosen.push(names.find(name => chosen.every(other => normCompare(other) !== normCompare(name))) ?? '');
  }
  const [a, b, c] = chosen;
  if (!a || !b) return [];
  const headlines = [
    ...(c ? [`${a} · ${b} · ${c}`, `${a}부터 ${c}까지 핵심 모음`] : []),
    `${a} · ${b} 핵심 포인트`,
    `${a}부터 ${b}까지 한눈에`,
    `${a} & ${b} 추천 모음`,
    `놓치면 아쉬운 ${a} · ${b}`,
  ].filter(headline => headline.length <= COMBINED_LENGTH);
  return headlines.length ? headlines : [`${a} · ${b}`];
}
