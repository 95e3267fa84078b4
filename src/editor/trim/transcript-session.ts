import { canShowSubtitles } from '../../language/display-texts';
import type { ClipRange, TimeSpan } from '../../model/ranges';
import type { SubtitleCue } from '../../model/transcript';
import { messageOf } from '../../shared/text';
import { withTypedText } from '../../speech/transcript/line-text';
import { validateClip } from '../../timeline/clip-range';
import { isHeard, keptSegments, linesHeard } from '../../timeline/kept-time';
import { shortSeconds } from '../../timeline/short-length';
import { sanitizeProjectCuts } from '../../timeline/tidy-cuts';
import { clamp, overlapSeconds, SHORTEST_SECONDS, thousandth } from '../../timeline/times';
import { cutOutTrimRange, restoreCutOutRange } from '../../timeline/trim-range';
import { leaveCollectedRange, setCorrectedLines } from '../cards/apply-card';
import { ensureWaveRecCopy } from '../cards/card-copy';
import { chooseCard, clipCard, hideSubtitles } from '../cards/card-list';
import { fitCards, hasSubtitles, keptAfterMove, setSubtitles, showsLines } from '../cards/clip-edits';
import { changed, repaint } from '../core/changed';
import { videoSeconds } from '../core/main-button';
import type { EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import { hiddenLineNotice } from '../sound/voice-dialog';
import { syncSingleCueButtons } from '../stage/stage-media';
import { mountTranscriptTrimmer, type TranscriptLine, transcriptBoundary } from '../widgets/transcript-trimmer';
import { transcriptLines } from './transcript-lines';

declare module '../core/state' {
  interface EditorCalls extends TranscriptList {}
}

interface TranscriptList {
  /** Mounts the list of subtitle lines anew. */
  showTranscript(): void;
}

/** The list of spoken lines in the trim tab, and what choosing among them does to the clip. */
export function transcriptList(editor: EditorState): TranscriptList {
  return { showTranscript: () => showTranscript(editor) };
}

function showTranscript(editor: EditorState): void {
  const { p, video, waveRecommendations: cards } = editor;
  const ownCard = clipCard(editor);
  const host = editor.find('.trim-transcript');
  editor.transcriptView?.destroy();
  editor.transcriptView = undefined;
  if (!host) return;
  const lines = transcriptLines(editor);
  /**
   * Wraps a change of the clip: it is skipped while something else works on the clip, and its refusal becomes a notice.
   */
  const whenFree =
    <Args extends unknown[]>(change: (...args: Args) => void) =>
    (...args: Args) => {
      if (!editor.ready || editor.analyzing || editor.exporting) return;
      try {
        change(...args);
      } catch (error) {
        editor.toast(messageOf(error, '구간을 바꾸지 못했어요.'));
      }
    };
  editor.transcriptView = mountTranscriptTrimmer(host, {
    cues: lines,
    range: { start: p.start, end: p.end },
    cuts: p.cuts,
    seconds: videoSeconds(editor),
    currentTime: video?.currentTime ?? p.start,
    hideSubtitles: canShowSubtitles(p),
    recommendations: cards,
    selectedRecommendationIndex: ownCard ? cards.indexOf(ownCard) : -1,
    onSeek(time) {
      editor.seekStage(time);
      editor.updateCaptionPreview();
    },
    onPlayCueLine: ({ key, start, end, text }) => editor.playSingleCueLine({ key, start, end, text }),
    onCreateCaptions() {
      editor.tab = 'caption';
      repaint(editor);
    },
    onToggleHideSubtitles(hidden) {
      hideSubtitles(editor, hidden);
      showTranscript(editor);
    },
    onBlurCue: whenFree(({ start, end }) => {
      const span = `${start.toFixed(1)}초~${end.toFixed(1)}초`;
      editor.addBlurBoxForRange(start, end, `자막 구간(${span})에만 블러를 추가했어요.`);
    }),
    onSelectRecommendation: whenFree(index => selectCard(editor, index)),
    onToggleCueHidden: whenFree(line => hideLine(editor, lines, line)),
    onEditCueText: whenFree((line, text) => correctLine(editor, lines, line, text)),
    onBoundary: whenFree((line, key) => moveEdge(editor, lines, line, key)),
    onCutCue: whenFree(line => cutLine(editor, lines, line)),
    onRestoreCue: whenFree(line => restoreLine(editor, lines, line)),
  });
  syncSingleCueButtons(editor);
}

function selectCard(editor: EditorState, index: number): void {
  const card = editor.waveRecommendations[index];
  if (!card) return;
  trimStep(editor, () => {
    ensureWaveRecCopy(editor, card, index);
    leaveCollectedRange(editor, card);
    chooseCard(editor, index);
    editor.applyCard(card);
    changed(editor, 'range', 'lines');
  });
  editor.seekStage(editor.p.start);
}

// Subtitles

/** The subtitles of the clip; where it has none yet, what is said in it. */
function subtitlesOf({ p }: EditorState, lines: TranscriptLine[]): SubtitleCue[] {
  return p.subtitleCues?.length
    ? p.subtitleCues
    : linesHeard(lines, keptSegments(p)).map(({ cutOut, ...line }) => line);
}

/** The subtitle that shows a line. It can begin earlier and end later than the line is spoken. */
function subtitleOf(cues: SubtitleCue[], line: TimeSpan): SubtitleCue | undefined {
  const shared = (cue: SubtitleCue) => overlapSeconds(cue, line);
  const [nearest] = cues.toSorted((a, b) => shared(b) - shared(a));
  return nearest && shared(nearest) >= (line.end - line.start) / 2 ? nearest : undefined;
}

function hideLine(editor: EditorState, lines: TranscriptLine[], line: TranscriptLine): void {
  const cues = subtitlesOf(editor, lines);
  const shown = subtitleOf(cues, line);
  if (!shown) return;
  const hidden = shown.hidden ? undefined : true;
  setCorrectedLines(
    editor,
    cues.map(cue => (cue === shown ? { ...cue, hidden } : cue)),
  );
  const notice = hiddenLineNotice(editor) ?? '영상·목소리는 그대로 두고 이 줄 자막만 숨겼어요.';
  editor.toast(hidden ? notice : '이 줄 자막을 다시 표시해요.');
}

function correctLine(editor: EditorState, lines: TranscriptLine[], line: TranscriptLine, text: string): void {
  const cues = subtitlesOf(editor, lines);
  const shown = subtitleOf(cues, line);
  const { start, end } = line;
  const corrected = shown
    ? cues.map(cue => (cue === shown ? withTypedText(cue, text) : cue))
    : [...cues, withTypedText({ start, end, text }, text)].sort((a, b) => a.start - b.start);
  setCorrectedLines(editor, corrected);
  editor.toast('자막 문장을 수정했어요.');
}

// The range

/**
 * Gives the clip another range. Its subtitles, its cards and its commentary follow, and one step of undo takes all of
 * it back. Fails with a sentence when the clip would be too long.
 */
function reshape(editor: EditorState, clip: ClipRange, lines: TranscriptLine[]): void {
  const { p, duration, waveRecommendations: cards, waveRecKind } = editor;
  // One that is too long already can still be made shorter.
  const next = { ...p, ...clip };
  if (shortSeconds(next) > shortSeconds(p)) validateClip(next, duration);
  const { start, end, cuts } = clip;
  trimStep(editor, () => {
    // Cuts by hand aren't those that were made for the pauses.
    Object.assign(p, { start, end, cuts, autoSilence: undefined });
    sanitizeProjectCuts(p);
    const kept = keptSegments(p);
    const said = lines.map(({ cutOut, ...line }) => line);
    if (hasSubtitles(p)) setSubtitles(p, linesHeard(said, kept), waveRecKind);
    fitCards(cards, clipCard(editor), p, said);
    changed(editor, 'range', 'lines');
  });
}

function moveEdge(editor: EditorState, lines: TranscriptLine[], line: TranscriptLine, key: 'start' | 'end'): void {
  const { p, duration } = editor;
  const moved = { start: p.start, end: p.end, [key]: clamp(line[key], 0, duration) };
  // Between cuts only the kept time counts, and a line that was cut out comes back with the edge.
  const isSameClip = p.cuts?.length && moved.end - moved.start >= SHORTEST_SECONDS;
  const range = isSameClip ? moved : transcriptBoundary(p, line, key, duration);
  const cuts = isSameClip
    ? keptAfterMove({ ...p, autoSilence: undefined, cuts: [...(p.cuts ?? []), line] }, range)
    : undefined;
  reshape(editor, { ...range, cuts }, lines);
  editor.seekStage(key === 'start' ? p.start : Math.max(p.start, p.end - 0.1));
}

function cutLine(editor: EditorState, lines: TranscriptLine[], line: TranscriptLine): void {
  const { p, duration } = editor;
  const kept = keptSegments(p);
  const others = linesHeard(lines, kept).filter(other => other !== line);
  const before = others.findLast(({ start }) => start < line.start)?.end ?? p.start;
  const after = others.find(({ start }) => start >= line.start)?.start ?? p.end;
  const span = {
    start: Math.max(p.start, thousandth(line.start - pauseBeside(line.start - before, 0.15))),
    end: Math.min(p.end, thousandth(line.end + pauseBeside(after - line.end, 0.25))),
  };
  const result = cutOutTrimRange(withBlips(span, kept, others), duration, kept);
  trimStep(editor, () => {
    p.autoSubtitles = showsLines(p);
    reshape(editor, result, lines);
  });
  editor.seekStage(span.end < p.end - 0.05 ? span.end : p.start);
  editor.toast(`대사와 해당 구간·목소리(${result.removedSeconds}초)를 함께 잘라냈어요.`);
}

/** Seconds of the longest pause that belongs to the lines around it. */
const SHORT_PAUSE = 0.6;

/** How much of a pause goes with a line: of a short one up to a half, so that what is left sounds like one breath. */
const pauseBeside = (pause: number, most: number) =>
  pause > 0 && thousandth(pause) <= SHORT_PAUSE ? Math.min(most, pause / 2) : 0;

/**
 * The span that is cut out, with what would be left of the kept segments at its ends where that is a short pause: nobody
 * would hear more than a blip.
 */
function withBlips({ start, end }: TimeSpan, kept: TimeSpan[], others: TimeSpan[]): TimeSpan {
  const touched = kept.filter(segment => overlapSeconds(segment, { start, end }) > 0);
  const [first, last] = [touched[0], touched.at(-1)];
  if (!first || !last) return { start, end };
  const isBlip = (rest: TimeSpan) =>
    rest.end - rest.start <= SHORT_PAUSE && !others.some(line => isHeard(line, [rest]));
  return {
    start: isBlip({ start: first.start, end: start }) ? first.start : start,
    end: isBlip({ start: end, end: last.end }) ? last.end : end,
  };
}

function restoreLine(editor: EditorState, lines: TranscriptLine[], line: TranscriptLine): void {
  const { p, duration } = editor;
  const kept = keptSegments(p);
  const cutOut = lines.filter(other => !isHeard(other, kept));
  const result = restoreCutOutRange(withPauses(line, [...kept, ...cutOut]), duration, kept);
  reshape(editor, result, lines);
  editor.seekStage(clamp(line.start, p.start, p.end - 0.05));
  editor.toast('잘라냈던 대사와 목소리 구간을 복구했어요.');
}

/**
 * The span that comes back with a line. Its cut took some of the pauses around it: short ones come back whole, up to the
 * `others`, which are what is kept and the lines that stay out.
 */
function withPauses({ start, end }: TimeSpan, others: TimeSpan[]): TimeSpan {
  const before = Math.max(...others.filter(other => other.start < start).map(other => other.end));
  const after = Math.min(...others.filter(other => other.end > end).map(other => other.start));
  const isShort = (pause: number) => pause > 0 && thousandth(pause) <= SHORT_PAUSE;
  return { start: isShort(start - before) ? before : start, end: isShort(after - end) ? after : end };
}
