/*
 * Picks the cards for a source and turns the ticked ones into clips. Finding goes by kind: music
 * has its own recommender, while talk is searched by its words first and by its sound when they
 * give nothing. For a clip, the kept pieces of the card are settled first, because they fix its
 * range, and the range in turn decides which subtitles fit and what the commentary is written
 * from. The card's values are then laid over a copy of the project, and `manualClipSelection` has
 * the last word on the result.
 */
import { buildReinterpretationNote } from '../copy/commentary';
import { normalizeRecommendKind } from '../copy/cue-text';
import type { Project } from '../model/project';
import type { EditingFields, KeptSegment, TimeSpan } from '../model/ranges';
import type { Recommendation, RecommendKind } from '../model/recommendation';
import type { SubtitleCue } from '../model/transcript';
import { cutText } from '../shared/text';
import { segmentsInside } from '../timeline/kept-time';
import { manualClipSelection } from '../timeline/manual-clips';
import { HAIR, holdsSpan, overlapSeconds } from '../timeline/times';
import { type MusicChoices, recommendMusicClimax } from './rec-music';
import type { Loudness } from './rec-pauses';
import { bridgeSubtitleCueGaps, recommendFromTranscript } from './rec-talk';
import { recommendFromWaveform } from './rec-waveform';
import { headlineFor, largestCueGap, type Speech, spokenSummary } from './recommendation-data';

export { detectMusicSignals } from './music-signals';
export { recommendMusicClimax } from './rec-music';
export { bridgeSubtitleCueGaps, recommendFromTranscript } from './rec-talk';
export {
  cueSummary,
  headlineFor,
  largestCueGap,
  musicSummary,
  type Speech,
  spokenSummary,
} from './recommendation-data';

interface RecommendationChoices extends MusicChoices {
  /** How many cards are wanted; 3 when absent. */
  count?: number;
  kind?: RecommendKind;
}

interface RecommendationInput extends RecommendationChoices, Loudness {
  transcript?: Speech;
  duration: number;
}

/** The cards for a source, never none. What `options` has replaces the same in `input`. */
export function selectRecommendedSegments(
  input: RecommendationInput,
  options: RecommendationChoices = {},
): Recommendation[] {
  // An option that is present but undefined would otherwise overwrite the value in `input` when
  // both are spread.
  const chosen = Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined));
  const { transcript, peaks, duration, kind, ...choices }: RecommendationInput = { ...input, ...chosen };
  // A count of 0 is passed over like a missing one, so `options` 0 and `input` 5 give 5.
  const count = options.count || input.count || 3;
  if (normalizeRecommendKind(kind) === 'music') {
    return recommendMusicClimax(transcript, peaks, duration, { ...choices, count });
  }
  const { view } = choices;
  // Speech may be present and still give no card, for example when it holds only sound labels. The
  // empty result then leads on to the waveform, which also copes without peaks.
  const spoken = transcript ? recommendFromTranscript(transcript, duration, { count, peaks, view }) : [];
  return spoken.length ? spoken : recommendFromWaveform(peaks, duration, { count, view });
}

interface RecommendedClip extends EditingFields {
  recommendedIndex: number;
  recommendedLabel: string;
}

/** A project with `defaultHeadline`: the template's sample, which gives way to the headline of a card. */
type RecommendationProject = Project & { defaultHeadline?: string };

/** One clip for each ticked card, in the order of the cards. Fails with the sentence of the first clip that isn't valid. */
export function buildRecommendedClips(
  cards: Recommendation[],
  checked: number[],
  project: RecommendationProject,
  duration: number,
): RecommendedClip[] {
  // Going through the cards and not through `checked` gives their order, drops repeated ticks and
  // ignores numbers without a card: [2, 0, 2, 7] yields the cards 0 and 2.
  const chosen = cards.flatMap((card, index) => (checked.includes(index) ? [{ card, index }] : []));
  return chosen.map(({ card, index }, position) => {
    // One sign of music is enough, on the card or on the project. It decides whether cuts are
    // inherited, how long a pause subtitles run through and how the commentary is written.
    const isMusic = card.recommendKind === 'music' || card.musicClimax || project.recommendKind === 'music';
    const kind = isMusic ? 'music' : 'talk';
    const place: Place = {
      isOnly: chosen.length === 1,
      isFirst: index === 0,
      projectHeadline: headlineFor([card], cards, project.headline),
    };
    const pieces = piecesOf(card, project, kind);
    const headline = headlineOf(card, project, place);
    // The clip shrinks to its kept pieces: a card from 60 to 80 s with the one piece 62 to 70
    // becomes 62 to 70. `cuts` is set even when undefined, so that it replaces the project's cuts
    // in the spread below.
    const range = {
      start: pieces[0]?.start ?? card.start,
      end: pieces.at(-1)?.end ?? card.end,
      cuts: pieces.length > 1 ? pieces : undefined,
    };
    const subtitles = subtitlesOf(card, pieces, range, kind);
    // The order matters, as later entries replace earlier ones. An empty result of `subtitlesOf`
    // leaves the project's cues in place, and the card's summary becomes the caption only if the
    // project has none and the clip got no subtitles from the card.
    const clip = {
      ...project,
      ...range,
      ...subtitles,
      ...commentaryOf(card, project, place, { cues: subtitles.subtitleCues ?? cuesIn(project, range), headline, kind }),
      ratio: '9:16',
      headline,
      caption: project.caption || (subtitles.subtitleCues ? '' : cutText(spokenSummary(card), 118)),
      hideSubtitles: card.hideSubtitles ?? project.hideSubtitles,
      showReinterpretation: card.showReinterpretation ?? project.showReinterpretation ?? true,
      joinedAt: [],
      segmentCopy: undefined,
      segmentCopyMode: undefined,
    };
    return {
      ...manualClipSelection(clip, duration),
      ...(isMusic && { recommendKind: 'music' }),
      recommendedIndex: card.index ?? index,
      recommendedLabel: card.label || `추천 ${position + 1}`,
    };
  });
}

/**
 * What headline and commentary depend on besides the card itself.
 */
interface Place {
  isOnly: boolean;
  /** The card is the first of all cards, ticked or not. */
  isFirst: boolean;
  /** The project's headline, unless that is about another card. */
  projectHeadline?: string;
}

/** What is kept of a card; nothing when all of it is. */
function piecesOf(card: Recommendation, project: Project, kind: RecommendKind): KeptSegment[] {
  // The cuts of the project say nothing about time outside its range.
  const inherited = kind === 'talk' && !card._cutsCleared && holdsSpan(project, card) ? project.cuts : undefined;
  // The card's own cuts go before inherited ones. Pieces under 0.2 s are dropped, with `HAIR` as
  // the tolerance for rounding in the subtraction.
  const pieces = segmentsInside(card.cuts?.length ? card.cuts : inherited, card).filter(
    ({ start, end }) => end - start >= 0.2 - HAIR,
  );
  const [first] = pieces;
  // Up to 0.05 s missing at either end still counts as the whole card, so tiny differences don't
  // make it an edited one.
  const isWhole = pieces.length === 1 && first && first.start - card.start <= 0.05 && card.end - first.end <= 0.05;
  return isWhole ? [] : pieces;
}

/**
 * A headline edited on the card comes first, then one edited on the project if this is the only
 * clip. Otherwise the card's is used, unless the only clip is from the first card and the project
 * has a headline that isn't the template's sample. An empty one on the card falls back to the
 * project's.
 */
function headlineOf(card: Recommendation, project: RecommendationProject, place: Place): string | undefined {
  const { defaultHeadline, _globalHeadlineEdited } = project;
  const { isOnly, isFirst, projectHeadline } = place;
  if (card.headlineEdited) return card.headline;
  if (isOnly && _globalHeadlineEdited && projectHeadline?.trim()) return projectHeadline;
  const isOwn = isOnly && isFirst && projectHeadline && projectHeadline !== defaultHeadline;
  return card.headline && !isOwn ? card.headline : projectHeadline;
}

/** The subtitles of a card's clip. A card of which no speech is known gives none: then the project's own cues stay. */
function subtitlesOf(
  card: Recommendation,
  pieces: KeptSegment[],
  clip: TimeSpan,
  kind: RecommendKind,
): Pick<EditingFields, 'subtitleCues' | 'autoSubtitles'> {
  const spoken = spokenCues(card);
  // Cues the creator has emptied are different from unknown ones: they go on and give an empty
  // list, which replaces the project's cues.
  if (!spoken.length && !card._cuesEdited) return {};
  // Cut pieces count as edited too, so the largest gap falls to 0.35 s and a line isn't drawn out
  // over a longer cut.
  const edited = Boolean(card._cuesEdited) || pieces.length > 0;
  // A line that touches a piece for less than 0.05 s would only flash up, so it is left out.
  const kept = pieces.length ? spoken.filter(cue => pieces.some(piece => overlapSeconds(cue, piece) >= 0.05)) : spoken;
  const options = { clipStart: clip.start, clipEnd: clip.end, maxGap: largestCueGap({ edited, kind }) };
  return { subtitleCues: bridgeSubtitleCueGaps(kept, options), autoSubtitles: true };
}

function commentaryOf(
  card: Recommendation,
  project: Project,
  place: Place,
  { cues, headline, kind }: { cues: SubtitleCue[]; headline?: string; kind: RecommendKind },
): Pick<EditingFields, 'reinterpretationNote' | 'reinterpretationEdited'> {
  const note = card.reinterpretationNote?.trim();
  const typed = project.reinterpretationEdited ? project.reinterpretationNote?.trim() : '';
  // An emptied note is still the creator's decision: "" is kept, and only undefined goes on to the
  // next rule.
  if (card.reinterpretationEdited && note !== undefined) {
    return { reinterpretationNote: note, reinterpretationEdited: true };
  }
  // The project's typed note can belong to one clip only. It replaces a note of the first card,
  // but on a later card it just fills an empty place.
  if (place.isOnly && typed && (place.isFirst || !note)) {
    return { reinterpretationNote: typed, reinterpretationEdited: true };
  }
  // The cues of the clip are preferred; those of the card serve when none overlap it.
  const written = buildReinterpretationNote({
    cues: cues.length ? cues : spokenCues(card),
    transcript: spokenSummary(card),
    headline,
    kind,
    title: project.title,
    phraseStyle: card.musicPhraseStyle ?? project.musicPhraseStyle,
    customPhrase: card.musicCustomPhrase ?? project.musicCustomPhrase,
  });
  return { reinterpretationNote: note || written, reinterpretationEdited: Boolean(card.reinterpretationEdited) };
}

const spokenCues = (card: Recommendation) => card.cues.filter(cue => !cue.standIn);

/**
 * Cues that merely touch the edge of the clip overlap by 0 s and are not taken.
 */
const cuesIn = ({ subtitleCues = [] }: Project, clip: TimeSpan) =>
  subtitleCues.filter(cue => overlapSeconds(cue, clip) > 0);
