import type { KeptSegment, TimeSpan } from '../model/ranges';
import type { Recommendation, RecommendationCue } from '../model/recommendation';
import { cueSummary } from '../recommend/recommendation-data';
import { withTypedText } from '../speech/transcript/line-text';
import { keptSeconds, keptSegments, keptSpan, linesHeard, totalSeconds, withOlderLines } from '../timeline/kept-time';
import { normalizeBoundedCuts } from '../timeline/tidy-cuts';
import { clamp, LONGEST_SECONDS, tenth, tenthAbove, tenthBelow } from '../timeline/times';
import { cutOutTrimRange, removedTrimRanges, restoreCutOutRange, trimTime } from '../timeline/trim-range';
import {
  type AdjacentCue,
  adjacentCueForRec,
  isSameLine,
  soundOfLine,
  splitCue,
  splitPosition,
  trimOppositeEdgeForLimit,
} from './card-lines';
import { commit, edit, stopPreview } from './trimmer-edits';
import type { RecCueUpdate } from './trimmer-options';
import { currentCuts, isRecMatch, oneDecimal, type Side, type Trimmer } from './trimmer-state';
import { focusRangeInView } from './trimmer-track';

// What the creator does to the lines of a card, and to the sound that goes with them.

/** A card, its number, and the line or part that a control stands for. */
export interface Place {
  card: Recommendation;
  index: number;
  /** The number of the line or part; NaN where there is none. */
  line: number;
}

const total = (card: Recommendation) => `총 ${oneDecimal(keptSeconds(card))}초`;

const cutsOrNone = ({ cuts }: Recommendation) => (cuts?.length ? cuts : null);

function reportLines(t: Trimmer, { card, index }: Place, update: Partial<RecCueUpdate> = { activate: true }): void {
  if (update.activate) tickAlone(t, index);
  const { cues, _origCues, cuts, _cutsCleared } = card;
  const _cuesEdited = Boolean(card._cuesEdited);
  t.options.onUpdateRecCues?.(index, cues, { _origCues, _cuesEdited, cuts, _cutsCleared, ...update });
}

/**
 * Ticks the card that is worked on alone, unless several are ticked: else its texts would not be those of the short.
 */
export function tickAlone(t: Trimmer, index: number): void {
  if (t.selectedRecs.size < 2) t.selectedRecs = new Set([index]);
}

/** Makes the card the range of the short, and goes to a moment of it. */
export function moveToCard(t: Trimmer, card: Recommendation, time = keptSpan(card).start): void {
  commit(t, keptSpan(card), time, cutsOrNone(card));
}

function setLines(card: Recommendation, lines: RecommendationCue[]): void {
  card.cues = lines;
  card._cuesEdited = true;
  card.summary = cueSummary(lines);
}

/** Replaces a line of a card, also in the list that restored parts get their lines from: it can have other times there. */
function replaceLine(card: Recommendation, line: RecommendationCue, next: RecommendationCue[]): void {
  setLines(
    card,
    card.cues.flatMap(other => (other === line ? next : [other])),
  );
  if (card._origCues) card._origCues = structuredClone(byStart(withOlderLines(card.cues, card._origCues)));
}

const byStart = (lines: RecommendationCue[]) => lines.toSorted((a, b) => a.start - b.start);

export function typeLine(t: Trimmer, place: Place, text: string): void {
  const line = place.card.cues[place.line];
  if (!line) return;
  replaceLine(place.card, line, [{ ...withTypedText(line, text), standIn: undefined }]);
  reportLines(t, place, { activate: true, isCorrection: true, keepsRange: true });
}

export function splitLine(t: Trimmer, place: Place, text: string, caret?: number): void {
  const { card } = place;
  const line = card.cues[place.line];
  if (!line || text.trim().length < 2) {
    t.options.toast('나눌 글자가 충분하지 않아요.');
    return;
  }
  const position = splitPosition(text, caret);
  if (!text.slice(0, position).trim() || !text.slice(position).trim()) {
    t.options.toast('나눌 위치에 앞뒤 글자가 모두 있어야 해요.');
    return;
  }
  const span = { start: line.start || card.start, end: line.end || card.end };
  const halves = splitCue({ ...line, ...span, text }, position);
  replaceLine(card, line, halves);
  goToLine(t, place, halves[1].start);
  t.options.toast('자막 줄을 둘로 나누고 파형 재생 위치를 맞췄어요.');
}

/** Moves the playhead to a time of the card, which becomes the range. */
function goToLine(t: Trimmer, place: Place, time: number): void {
  t.extendPlayFrom = undefined;
  stopPreview(t);
  reportLines(t, place);
  moveToCard(t, place.card, time);
  focusRangeInView(t, keptSpan(place.card), time);
  t.options.onSeek(time);
}

export function jumpToLine(t: Trimmer, place: Place): void {
  const line = place.card.cues[place.line];
  if (line && Number.isFinite(line.start)) goToLine(t, place, line.start);
}

export function hideLine(t: Trimmer, place: Place): void {
  const { card } = place;
  const line = card.cues[place.line];
  if (!line) return;
  const hidden = line.hidden ? undefined : true;
  replaceLine(card, line, [{ ...line, hidden }]);
  card.summary = cueSummary(card.cues.filter(cue => !cue.hidden));
  reportLines(t, place, { activate: true, keepsRange: true });
  const notice = t.options.hiddenLineNotice?.() ?? '영상·목소리는 그대로 두고 이 줄 자막만 안 보이게 했어요.';
  t.options.toast(hidden ? notice : '이 줄 자막을 다시 표시해요.');
}

export function addLine(t: Trimmer, place: Place): void {
  const { card } = place;
  const played = keptSegments(card).at(-1) ?? card;
  const last = card.cues.at(-1);
  const from = Math.max(played.start, last?.end ?? played.start);
  const free = Math.max(played.start, tenth(Math.min(from, played.end - 0.5)));
  // Where another one was just added, they share its time.
  const isTaken = last && last.start >= free && last.start < played.end;
  const start = isTaken ? (last.start + played.end) / 2 : free;
  const line = { start, end: played.end, text: '새 대사 입력' };
  // The first line of a moment is the one that shows: what the new one lies over ends where it begins.
  const endsThere = (other: RecommendationCue) =>
    other.start < start && other.end > start ? { ...other, end: start } : other;
  setLines(card, byStart([...card.cues.map(endsThere), line]));
  if (card._origCues) card._origCues = byStart([...card._origCues.map(endsThere), { ...line }]);
  stopPreview(t);
  reportLines(t, place);
  moveToCard(t, card, start);
  focusRangeInView(t, keptSpan(card), start);
}

/** The kept segments that a cut or an addition starts from. */
function baseSegments(t: Trimmer, card: Recommendation): KeptSegment[] {
  const own = card.cuts?.length ? card.cuts : undefined;
  return own ?? (isRecMatch(t, card) ? currentCuts(t) : undefined) ?? [{ start: card.start, end: card.end }];
}

function setCuts(card: Recommendation, cuts: KeptSegment[] | undefined): void {
  card.cuts = cuts && structuredClone(cuts);
  card._cutsCleared = cuts ? undefined : true;
}

export function deleteLine(t: Trimmer, place: Place): void {
  const { card } = place;
  const line = card.cues[place.line];
  if (!line) return;
  if (card.cues.length < 2) {
    t.options.toast('최소 1개의 자막 대사가 필요해요.');
    return;
  }
  const sound = soundOfLine(line, card.cues[place.line - 1], card.cues[place.line + 1], card);
  card._origCues ??= structuredClone(byStart(card.cues));
  setLines(card, card.cues.toSpliced(place.line, 1));
  const removed = line.end - line.start > 0.08 ? cutSound(t, place, sound) : undefined;
  if (removed === undefined) reportLines(t, place, {});
  t.options.toast(
    removed === undefined
      ? `자막 줄을 삭제했어요 · ${total(card)}`
      : `자막과 해당 구간·목소리 (${removed}초)를 잘라냈어요 · ${total(card)}`,
  );
}

/**
 * Cuts a span out of a card and answers the seconds that went; nothing when the card would be left without any sound.
 */
function cutSound(t: Trimmer, place: Place, sound: TimeSpan): number | undefined {
  const { card } = place;
  const result = cutOutOrNothing(sound, t.options.duration, baseSegments(t, card));
  if (!result) return undefined;
  const cuts = normalizeBoundedCuts(result.cuts ?? [{ start: result.start, end: result.end }], card);
  const time = sound.end < result.end - 0.05 ? sound.end : result.start;
  t.extendPlayFrom = undefined;
  edit(t, () => {
    stopPreview(t);
    setCuts(card, cuts);
    reportLines(t, place);
    commit(t, result, time, cuts ?? null);
    focusRangeInView(t, result, time);
  });
  t.options.onCutOut?.({ ...result, cuts, silentToast: true });
  return result.removedSeconds;
}

function cutOutOrNothing(...cut: Parameters<typeof cutOutTrimRange>) {
  try {
    return cutOutTrimRange(...cut);
  } catch {
    return undefined;
  }
}

export function restorePart(t: Trimmer, place: Place): void {
  const { card } = place;
  const { duration } = t.options;
  const part = removedTrimRanges(duration, card.cuts, card)[place.line];
  if (!part) return;
  const result = restoreCutOutRange(part, duration, card.cuts);
  if (!isShortEnough(keptSegments(result))) {
    t.options.toast(TOO_LONG);
    return;
  }
  const cuts = normalizeBoundedCuts(result.cuts ?? [{ start: result.start, end: result.end }], card);
  t.extendPlayFrom = undefined;
  edit(t, () => {
    stopPreview(t);
    syncRecCuesWithCuts(t, cuts, place);
    commit(t, result, part.start, cuts ?? null);
    focusRangeInView(t, result, part.start);
  });
  t.options.toast(`잘라낸 대사·목소리 구간(${trimTime(part.start)}~${trimTime(part.end)})을 복구했어요.`);
}

/** Gives a card the lines of its new kept segments, deleted ones included. */
export function syncRecCuesWithCuts(t: Trimmer, cuts: KeptSegment[] | undefined, place: Place): void {
  const { card } = place;
  setCuts(card, cuts);
  // The card can have gained lines since it learned those that were taken out.
  const all = withOlderLines(card.cues, card._origCues).sort((a, b) => a.start - b.start);
  card._origCues = structuredClone(all);
  if (all.length) setLines(card, cuts ? structuredClone(linesHeard(all, cuts)) : structuredClone(all));
  reportLines(t, place, {});
}

const TOO_LONG = `한 쇼츠 구간은 시작부터 끝까지 최대 ${LONGEST_SECONDS}초까지 늘릴 수 있어요.`;

const isShortEnough = (cuts: readonly KeptSegment[]) => totalSeconds(cuts) <= LONGEST_SECONDS + 0.001;

/** Adds what is said just before or after a card. Where that makes it too long, the opposite edge gives way. */
export function extendCard(t: Trimmer, place: Place, side: Side): void {
  const offer = adjacentCueForRec(t, place.card, place.card.cues, side);
  if (!offer) return;
  const fitted = extendedSegments(t, place.card, offer, side);
  if (!fitted) {
    t.options.toast(TOO_LONG);
    return;
  }
  edit(t, () => {
    stopPreview(t);
    selectCard(t, place.index);
    // The caller may have answered with new copies of the cards.
    const card = t.recommendations[place.index] ?? place.card;
    addNeighbour(t, { ...place, card }, offer, fitted, side);
  });
  const { trimmed } = fitted;
  const edge = side === 'next' ? '앞부분' : '뒷부분';
  const added = side === 'next' ? '다음 자막을 추가했어요' : '이전 자막을 추가했어요';
  const length = total(t.recommendations[place.index] ?? place.card);
  t.options.toast(
    trimmed > 0
      ? `최대 ${LONGEST_SECONDS}초에 맞춰 ${edge} ${oneDecimal(trimmed)}초를 줄이고 자막을 추가했어요 · ${length}`
      : `${added} · ${length}`,
  );
}

/** Makes the card that is worked on the selected one, unless several are selected. */
function selectCard(t: Trimmer, index: number): void {
  if (t.selectedRecs.has(index) || t.selectedRecs.size > 1) return;
  t.selectedRecs = new Set([index]);
  t.options.onToggleRecommendation?.(index, true, [index]);
}

/** The kept segments with the offer; nothing when no short can hold it. */
function extendedSegments(t: Trimmer, card: Recommendation, offer: AdjacentCue, side: Side) {
  const { duration } = t.options;
  const base = baseSegments(t, card);
  const span = addedSpan(keptSpan({ ...card, cuts: base }), offer, side, duration);
  const { start, end, cuts = [{ start, end }] } = restoreCutOutRange(span, duration, base);
  if (isShortEnough(cuts)) return { start, end, cuts, trimmed: 0 };
  if (offer.end - offer.start > 30) return undefined;
  const fitted = trimOppositeEdgeForLimit(cuts, side);
  return fitted.cuts.length && isShortEnough(fitted.cuts) ? fitted : undefined;
}

function addNeighbour(
  t: Trimmer,
  place: Place,
  offer: AdjacentCue,
  fitted: TimeSpan & { cuts: KeptSegment[]; trimmed: number },
  side: Side,
): void {
  const { card, index } = place;
  card._baseStart ??= card.start;
  card._baseEnd ??= card.end;
  card._origCues ??= structuredClone(card.cues);
  widenCard(card, fitted, side, fitted.trimmed > 0);
  const cuts = normalizeBoundedCuts(fitted.cuts, card);
  setCuts(card, cuts);

  const addTo = (lines: RecommendationCue[]) =>
    offer.partial || lines.some(line => isSameLine(line, offer.cue)) ? lines : byStart([...lines, { ...offer.cue }]);
  const lines = addTo(card.cues);
  card._origCues = addTo(card._origCues);
  setLines(card, fitted.trimmed > 0 ? linesHeard(lines, fitted.cuts) : lines);

  const time = playFrom(t, index, side, fitted, offer.partial ? offer.start : offer.cue.start);
  t.extendPlayFrom = { rIdx: index, dir: side, time };
  const { _baseStart, _baseEnd, start: recStart, end: recEnd } = card;
  reportLines(t, place, { activate: true, _baseStart, _baseEnd, recStart, recEnd });
  commit(t, fitted, time, cuts ?? null);
  focusRangeInView(t, fitted, time);
}

/** The span that an added line brings: from the edge of the card to the far end of the line, in whole tenths. */
function addedSpan({ start, end }: TimeSpan, offer: TimeSpan, side: Side, duration: number): TimeSpan {
  return side === 'next'
    ? { start: end, end: Math.min(duration, tenthAbove(Math.max(offer.end, end + 0.1))) }
    : { start: Math.max(0, tenthBelow(Math.min(offer.start, start - 0.1))), end: start };
}

function widenCard(card: Recommendation, span: TimeSpan, side: Side, isFitted: boolean): void {
  const givesWay = (edge: Side) => isFitted && side !== edge;
  card.start = givesWay('prev') ? Math.max(card.start, span.start) : Math.min(card.start, span.start);
  card.end = givesWay('next') ? Math.min(card.end, span.end) : Math.max(card.end, span.end);
  card.duration = tenth(card.end - card.start);
}

/** Where playing begins after a line was added; several added one after the other play from the first of them. */
function playFrom(t: Trimmer, index: number, side: Side, span: TimeSpan, added: number): number {
  const before = t.extendPlayFrom;
  const isRun = side === 'next' && before?.rIdx === index && before.dir === 'next' && before.time < span.end - 0.08;
  return isRun ? Math.max(before.time, span.start) : clamp(added + 0.03, span.start, span.end - 0.08);
}
