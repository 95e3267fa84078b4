/*
 * Writes the line that tells a viewer what a clip offers, taken from its spoken words, from a
 * planner's reason, or from several segments joined into one sentence. Songs are handed to the
 * music phrases first. Other candidates are cleaned, compared with the headline and gathered in a
 * pool of distinct texts, from which `previousNote` and `cycleIndex` pick one. The two exported
 * functions call each other: the combined one passes a single item, or a pool with nothing new,
 * back without `items`, which ends the recursion. No state is kept, so the caller supplies the
 * previous note and the turn.
 */
import type { CommentaryOptions, CopyItem, CopyOptions } from '../model/recommendation';
import {
  chooseFrom,
  clampCommentary,
  cleanSubtitleCueText,
  isDuplicateOfHeadline,
  isTransitionOrDanglingCommentary,
  normalizeRecommendKind,
  normCompare,
  piecesOf,
  poolOf,
} from './cue-text';
import { buildMusicRecommendationNote } from './music-phrase';
import {
  compactTopicSnippet,
  connectFirstClause,
  cuesOf,
  isSong,
  isUsable,
  polishCommentarySentence,
  rankCommentaryCandidates,
  segmentNames,
  sourceTextOf,
  textOf,
  withAnd,
} from './sentences';
import { genericReason, outro, question } from './vocabulary';

/** The line below the video that says why it is worth watching, at most 64 characters; empty when nothing usable is said. */
export function buildReinterpretationNote(options: CommentaryOptions): string {
  const { cues, transcript, headline = '', items = [], previousNote, cycleIndex = 0 } = options;
  if (normalizeRecommendKind(options.kind) === 'music' || items.some(isSong)) {
    return items.length > 1
      ? buildCombinedReinterpretationNote(items, { ...options, kind: 'music' })
      : buildMusicRecommendationNote({ ...options, transcript: textOf(transcript) });
  }
  // When the combined text is empty, the cues and transcript of the options themselves are still
  // tried below.
  const combined = items.length > 1 && buildCombinedReinterpretationNote(items, { headline, previousNote, cycleIndex });
  if (combined) return combined;

  // The planner's reason answers the first request only; a previous note or a later turn goes
  // straight to what is said.
  const isFirst = !previousNote && cycleIndex === 0;
  const headlineKey = normCompare(headline);
  const reason = isFirst ? plannersReason(options, headlineKey) : '';
  if (reason) return reason;

  const ranked = rankCommentaryCandidates(cues, transcript, headline);
  // The transcript tells hidden lines as well.
  const isHiding = ranked.parts.length > 1 && ranked.lines.length > 0;
  // Where hidden lines split the cues, each part stays a text of its own, so that half a sentence
  // isn't joined with words from beyond the gap. Otherwise the transcript is one text, with the
  // visible lines in its place when it is empty.
  const told = isHiding ? ranked.parts.map(part => part.join(' ')) : [ranked.transcript || ranked.lines.join(' ')];
  const clauses = told
    .flatMap(text => piecesOf(cleanSubtitleCueText(text), ',·'))
    .map(polishCommentarySentence)
    .filter(clause => isUsable(clause, 5));
  const pool = poolOf(
    [...ranked.sentences, ...clauses]
      .filter(text => !isDuplicateOfHeadline(text, headlineKey))
      .map(text => clampCommentary(text)),
  );
  const [only = ''] = pool;
  // A pool of one would give the same text on every later turn, so a second text is made from its
  // topic. A question gets none, as the added ending is a statement.
  const topic = pool.length === 1 && !isFirst && !question.test(only) && compactTopicSnippet(only, 42);
  const more = topic ? [`${topic}, 꼭 확인해야 할 핵심 포인트예요`] : [];
  return chooseFrom(poolOf([...pool, ...more]), previousNote, cycleIndex);
}

/** Why a planner chose the clip, when that says something to a viewer. */
function plannersReason({ reason, note = '' }: CommentaryOptions, headlineKey: string): string {
  // Without a `reason`, a note counts only when it begins with this label. Any other note becomes
  // an empty text, which the check below turns down.
  const said = cleanSubtitleCueText(reason || /^(?:폰 )?AI 편집 기획 · (.*)$/s.exec(note)?.[1])
    .replace(/^(?:(?:폰\s*)?AI\s*(?:편집\s*기획|추천)\s*[·:-]\s*)+/i, '')
    .replace(/핵심\s*대사\s*구간입니다[.?!\s]*$/, '')
    .trim();
  if (genericReason.test(said) || outro.test(said) || isTransitionOrDanglingCommentary(said)) return '';
  const sentence = polishCommentarySentence(said);
  return isUsable(sentence, 6) && !isDuplicateOfHeadline(sentence, headlineKey) ? clampCommentary(sentence) : '';
}

/** One commentary for all segments of a short. */
export function buildCombinedReinterpretationNote(
  items: CopyItem[],
  options: CopyOptions & Pick<CommentaryOptions, 'headline' | 'previousNote'> = {},
): string {
  const { headline = '', previousNote, cycleIndex } = options;
  const [first, second, third] = items;
  if (!first) return '';
  if (normalizeRecommendKind(options.kind) === 'music' || items.some(isSong)) {
    return buildMusicRecommendationNote({
      headline,
      previousNote,
      cycleIndex,
      title: options.title,
      cues: cuesOf(items),
      phraseStyle: options.phraseStyle ?? first.musicPhraseStyle,
      customPhrase: options.customPhrase ?? first.musicCustomPhrase,
      combinedCount: items.length,
    });
  }
  if (!second) {
    return buildReinterpretationNote({
      ...options,
      cues: first.cues,
      transcript: sourceTextOf(first),
      headline: headline || first.headline,
    });
  }

  const headlineKey = normCompare(headline);
  // Joined texts name three segments at most; the fallback at the end reads the cues of all.
  const thirdTopic = third ? topicOf(third, pointsOf(third)[0], 14) : '';
  const secondPoints = pointsOf(second);
  // Up to three points of each segment give nine pairs, beginning with the first point of both.
  // That order decides which text belongs to which turn.
  const pool = poolOf(
    pointsOf(first)
      .flatMap(a =>
        secondPoints.flatMap(b => joinedPoints(a, b, [topicOf(first, a, 19), topicOf(second, b, 19), thirdTopic])),
      )
      .map(text => clampCommentary(polishCommentarySentence(text)))
      .filter(text => isUsable(text, 8) && !isDuplicateOfHeadline(text, headlineKey)),
  );
  // Asked again, segments that can be joined in one way only are told of one at a time.
  return pool.some(text => normCompare(text) !== normCompare(previousNote ?? ''))
    ? chooseFrom(pool, previousNote, cycleIndex)
    : buildReinterpretationNote({
        cues: cuesOf(items),
        transcript: items.map(sourceTextOf).join(' '),
        headline,
        previousNote,
        cycleIndex,
      });
}

/** One to three sentences that say what a segment is about. */
function pointsOf(item: CopyItem): string[] {
  const { sentences, lines, transcript } = rankCommentaryCandidates(item.cues, sourceTextOf(item));
  if (sentences.length) return sentences.slice(0, 3);
  const text = item.headline || item.summary || transcript || lines.join(' ');
  // The result has at least one entry, though it can be empty, so the pairing above still runs for
  // a segment without sentences.
  return [polishCommentarySentence(text) || cleanSubtitleCueText(text)];
}

const topicOf = ({ headline = '' }: CopyItem, point = '', maxLength: number) =>
  segmentNames([point, headline], maxLength)[0] ?? '';

function joinedPoints(a: string, b: string, [first, second, third]: [string, string, string]): string[] {
  const lead = connectFirstClause(a);
  // A question as second point leaves the tail empty, which rules out both sentences below; only
  // the summaries can remain.
  const tail = question.test(b) ? '' : polishCommentarySentence(b);
  const isSame = (one: string, other: string) => normCompare(one) === normCompare(other);

  const sentences = [
    lead && tail && !isSame(a, b) && `${lead}, ${tail}`,
    first && tail && !normCompare(tail).includes(normCompare(first)) && `${first}에 이어 ${tail}`,
  ].filter(text => text && text.length <= 62);
  const summaries =
    first && second && !isSame(first, second)
      ? [
          third && `${first}·${second}·${third} 핵심 포인트를 한눈에 모았어요`,
          `${first}부터 ${second}까지 알짜 추천 포인트를 모았어요`,
          `${withAnd(first)} ${second}, 놓치기 아까운 핵심 포인트예요`,
          `${first} 비교부터 ${second} 활용 팁까지 한 번에 확인해요`,
        ]
      : [];
  // A missing third name leaves an empty string, which passes this filter; `poolOf` drops it later
  // because it has no letters.
  return [...sentences, ...summaries].filter(text => typeof text === 'string');
}
