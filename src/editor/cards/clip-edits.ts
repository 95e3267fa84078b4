import { buildReinterpretationNote } from '../../copy/commentary';
import { EDITING_FIELDS } from '../../model/editing-fields';
import type { Project } from '../../model/project';
import type { ClipRange, EditingFields, KeptSegment, TimeSpan } from '../../model/ranges';
import type { Recommendation, RecommendKind } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import { bridgeSubtitleCueGaps, cueSummary, largestCueGap } from '../../recommend/waveform-recommendations';
import { isTaken, keptSegments, linesHeard, segmentsInside } from '../../timeline/kept-time';
import { normalizeBoundedCuts } from '../../timeline/tidy-cuts';
import { holdsSpan, overlapSeconds, tenth } from '../../timeline/times';
import { withGaps } from './cue-data';

// What follows from another range, other cuts or other lines: for the clip itself, and for the cards that it holds.

type ClipFields = EditingFields & Pick<Project, 'autoSilence' | 'silenceAnalysis'>;

/** What a project takes over from a clip of its source: also that the clip lacks something. */
export function fieldsOfClip(clip: EditingFields): ClipFields {
  const fields = Object.fromEntries(EDITING_FIELDS.map(field => [field, structuredClone(clip[field])]));
  return { ...(fields as unknown as EditingFields), autoSilence: undefined, silenceAnalysis: undefined };
}

/**
 * What a project takes over from a collected range. Clock and labels are those of all its shorts: a range that was
 * collected before they were chosen doesn't know them.
 */
export function fieldsOfRange(range: EditingFields): ClipFields {
  const { clockMode, showCenterClock, showSegmentLevel, segmentLevelStyle, segmentLevelCustom, ...own } =
    fieldsOfClip(range);
  return own;
}

/**
 * The kept segments after the range has moved: what it gains is kept, what was cut out stays out. Pauses that were found
 * for another range say nothing about this one.
 */
export function keptAfterMove(
  before: ClipRange & Pick<Partial<Project>, 'autoSilence' | 'joinedAt'>,
  range: TimeSpan,
): KeptSegment[] | undefined {
  if (!before.cuts?.length || before.autoSilence) return undefined;
  const gained = [
    { start: range.start, end: before.start },
    { start: before.end, end: range.end },
  ].filter(({ start, end }) => end > start);
  const isNear = (one: number, other: number) => Math.abs(one - other) <= 0.01;
  const isBorder = (time: number) => before.joinedAt?.some(border => isNear(border, time));
  const kept: KeptSegment[] = [];
  for (const segment of [...before.cuts, ...gained].sort((a, b) => a.start - b.start)) {
    const last = kept.at(-1);
    // Two parts of a joined short can touch, and stay two.
    const isNextPart = last && isNear(segment.start, last.end) && isBorder(last.end);
    if (last && !isNextPart && segment.start <= last.end + 0.01) last.end = Math.max(last.end, segment.end);
    else kept.push({ ...segment });
  }
  return segmentsInside(kept, range);
}

type Subtitled = ClipRange & Pick<Project, 'autoSubtitles' | 'subtitleCues' | 'caption'>;

/** Makes the lines the subtitles of the clip. */
export function setSubtitles(p: Subtitled, lines: SubtitleCue[], kind: RecommendKind): void {
  const maxGap = largestCueGap({ edited: Boolean(p.cuts?.length), kind });
  p.autoSubtitles = showsLines(p);
  p.subtitleCues = bridgeSubtitleCueGaps(lines, { clipStart: p.start, clipEnd: p.end, maxGap });
}

/**
 * Whether the clip shows the lines that it is given. Subtitles that were turned off stay off, and a fixed caption stays
 * in their place.
 */
export function showsLines({ autoSubtitles, subtitleCues, caption }: Subtitled): boolean {
  // A clip without lines has had nothing to turn off.
  return autoSubtitles !== false || !(subtitleCues?.length || caption?.trim());
}

/** Whether the clip has subtitles. Those that are turned off follow its range too: they can be turned on again. */
export const hasSubtitles = ({ autoSubtitles, subtitleCues }: Partial<Project>): boolean =>
  Boolean(autoSubtitles || subtitleCues?.length);

/** Gives the clip the `lines` of what it has gained at its edges. */
export function addLinesAtEdges(p: Project, before: ClipRange, lines: SubtitleCue[]): void {
  const { subtitleCues } = p;
  const hasGrown = p.start < before.start || p.end > before.end;
  if (!hasSubtitles(p) || !subtitleCues || !hasGrown) return;
  const was = keptSegments(before);
  const gained = linesHeard(lines, keptSegments(p)).filter(line => !isTaken(line, was));
  const others = subtitleCues.filter(line => !isTaken(line, gained));
  if (gained.length) p.subtitleCues = [...others, ...gained].sort((a, b) => a.start - b.start);
}

/** Gives a card lines that hold from now on, and the texts that follow from them. Its first lines are kept aside. */
export function setCardLines(card: Recommendation, lines: readonly SubtitleCue[]): void {
  const isSameText = textsOf(lines) === textsOf(card.cues);
  card._origCues ??= structuredClone(card.cues);
  card.cues = structuredClone([...lines]);
  card._cuesEdited = true;
  card.summary = cueSummary(card.cues.filter(({ hidden }) => !hidden));
  if (card.reinterpretationEdited || isSameText) return;
  // A headline that is still to come would say the same: the commentary is written after it.
  const awaitsHeadline = !card.headline && !card.headlineEdited;
  card.reinterpretationNote = awaitsHeadline ? '' : commentaryOf(card);
}

const commentaryOf = ({
  cues,
  _origCues,
  summary,
  headline,
  recommendKind,
  musicPhraseStyle,
  musicCustomPhrase,
}: Recommendation) =>
  buildReinterpretationNote({
    cues: withGaps(cues, _origCues),
    transcript: summary,
    headline,
    kind: recommendKind,
    phraseStyle: musicPhraseStyle,
    customPhrase: musicCustomPhrase,
  });

/** What is shown of the lines. */
export const textsOf = (lines: readonly SubtitleCue[]) =>
  lines.map(({ text, hidden }) => (hidden ? '' : text)).join('\n');

/**
 * Brings the cards that the clip holds in line with it, so that choosing one again loses nothing. `active` is the one
 * that the clip was made from. A card that only touches the clip has a life of its own. `said`: the lines of the source,
 * from which a card that had none of its own gets those that are restored later.
 */
export function fitCards(
  cards: Recommendation[],
  active: Recommendation | undefined,
  clip: Project,
  said: readonly SubtitleCue[] = [],
): void {
  for (const card of cards) if (card === active || holdsSpan(clip, card)) fitCard(card, clip, said);
}

function fitCard(card: Recommendation, clip: Project, said: readonly SubtitleCue[]): void {
  const kept = keptSegments(clip);
  refitSpan(card, kept);
  const inside = segmentsInside(kept, card);
  const cuts = normalizeBoundedCuts(inside, card);
  const isUntouched = !cuts && !card._origCues;
  if (!inside.length || isUntouched) return;
  card.cuts = cuts;
  card._cutsCleared = !cuts;
  const known = linesHeard(said, [card]);
  if (!card._cuesEdited && known.length) card.cues = known;
  const lines = clip.subtitleCues ?? card._origCues;
  if (lines) setCardLines(card, linesHeard(lines, cuts ?? [card]));
}

/**
 * Fits an extended card to the clip: it reaches as far as the clip does around it, and never less far than at first.
 */
function refitSpan(card: Recommendation, kept: KeptSegment[]): void {
  const { _baseStart, _baseEnd } = card;
  if (_baseStart === undefined && _baseEnd === undefined) return;
  const own = kept.filter(segment => overlapSeconds(segment, card) > 0);
  card.start = Math.min(_baseStart ?? card.start, ...own.map(({ start }) => start));
  card.end = Math.max(_baseEnd ?? card.end, ...own.map(({ end }) => end));
  card.duration = tenth(card.end - card.start);
}
