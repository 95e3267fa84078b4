/*
 * Turns what the creator collected into finished clip fields and passes them on. Both public
 * methods run through `makeShorts`, which settles pending edits, builds the clips, checks that
 * each has a fitting voice and then calls `handOver`. Clips are built either one per range or
 * card, or joined into one whose lines are trimmed and freed of duplicates. `handOver` writes the
 * first clip into the project for a scene; otherwise it closes the editor and gives the clips to a
 * callback or to the batch maker. Errors thrown on the way end as a toast in `makeShorts`.
 */
import { hasVoiceOfRange } from '../../audio/voice/dubbing-project';
import { loadDubbing } from '../../audio/voice/dubbing-store';
import { buildCombinedReinterpretationNote } from '../../copy/commentary';
import { shownText } from '../../language/display-texts';
import type { EditingFields, KeptSegment, ManualSelection, TimeSpan } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { captionPreset } from '../../model/templates';
import type { SubtitleCue } from '../../model/transcript';
import { bridgeSubtitleCueGaps, buildRecommendedClips, headlineFor } from '../../recommend/waveform-recommendations';
import { resolveSegmentLevelStyle } from '../../render/frame/segment-levels';
import { messageOf } from '../../shared/text';
import { keptSegments, linesHeard } from '../../timeline/kept-time';
import { manualClipSelection } from '../../timeline/manual-clips';
import { joinCards, joinRanges, resolveClockMode, shortSeconds } from '../../timeline/short-length';
import { fitsOneShort, LONGEST_SECONDS, overlapSeconds } from '../../timeline/times';
import { cardClip } from '../cards/card-clip';
import { buildSegmentCopyList, ensureAllWaveRecCopies, selectedRecommendationItems } from '../cards/card-copy';
import { fieldsOfClip, showsLines } from '../cards/clip-edits';
import { linesInCard, linesOfSource } from '../cards/source-lines';
import { isWritingTexts } from '../core/busy';
import type { EditorContext, ManualClipsJob } from '../core/context';
import type { CombinedClip, EditorState } from '../core/state';

/**
 * Declaration merging adds the two methods to the calls of every `EditorState`, so other modules
 * can use them on the editor without importing this one.
 */
declare module '../core/state' {
  interface EditorCalls extends HandOff {}
}

/**
 * `checked` holds indexes into `waveRecommendations`. `combine` takes effect from two parts on;
 * with a single one the separate path is used.
 */
interface HandOff {
  generateFromManualSelections(options?: { combine?: boolean }): Promise<void>;
  runRecommendedGeneration(checked: number[], options?: CombinedClip): Promise<void>;
}

/** Collected ranges and ticked cards become shorts: the editor closes, and the batch maker takes the clips. */
export function handOff(editor: EditorState): HandOff {
  return {
    generateFromManualSelections: ({ combine = false } = {}) =>
      makeShorts(editor, () => {
        const { manualSelections: ranges } = editor;
        return combine && ranges.length > 1 ? [combinedRanges(editor, ranges)] : separateRanges(editor, ranges);
      }),
    runRecommendedGeneration: (checked, options = {}) =>
      makeShorts(editor, () => {
        // Drops repeated indexes and those without a card: with three cards, [2, 2, 9] becomes
        // [2]. The count after this decides whether there is anything to join.
        const cards = [...new Set(checked)].filter(index => editor.waveRecommendations[index]);
        return options.combine && cards.length > 1
          ? [combinedCards(editor, cards, options)]
          : separateCards(editor, cards);
      }),
  };
}

/** Makes shorts of the clips that `clipsOf` answers. When it fails with a sentence, the creator is told that. */
async function makeShorts(editor: EditorState, clipsOf: () => EditingFields[]): Promise<void> {
  // The check for texts comes last because it may show a message, which should appear only when
  // nothing else already stops the work.
  if (!editor.ready || editor.analyzing || editor.exporting || isWritingTexts(editor)) return;
  // Pending trim changes and the active selection must reach the editor's state before the clips
  // are built from it. That is why `clipsOf` is a function called after these steps and not a
  // ready list.
  editor.finishTrimEdit();
  editor.rangePreview?.stop();
  try {
    const refusal = editor.syncActiveSelection();
    // A refusal is a sentence for the creator. Throwing it sends it through the same toast as
    // other failures.
    if (refusal) throw new Error(refusal);
    const clips = clipsOf();
    const voiced = await Promise.all(clips.map(clip => withOwnVoice(editor, clip)));
    // `withOwnVoice` answers the very same object when nothing has to change, so comparing
    // identity finds the clips that lost their voice. Copying a clip there without need would
    // announce it as silent.
    const silent = voiced.flatMap((clip, index) => (clip === clips[index] ? [] : `${index + 1}번`));
    if (silent.length) {
      editor.toast(`${silent.join(', ')} 쇼츠는 맞는 더빙 음성을 찾지 못해 더빙 없이 만들어요.`);
    }
    // Without clips, for example when no range was collected, the editor simply stays open.
    if (clips.length) await handOver(editor, voiced);
  } catch (error) {
    editor.toast(messageOf(error, '쇼츠로 넘기지 못했어요. 다시 시도해주세요.'));
  }
}

/**
 * The clip without a voice that speaks another part of the source, unless its own was made before. A translated voice is
 * found by its translation: collected ranges keep one each, and cards have only that of the clip.
 */
async function withOwnVoice({ p }: EditorState, clip: EditingFields): Promise<EditingFields> {
  const { dubbing } = clip;
  // Nothing to look up when the clip does not use a translated voice or when its voice already
  // fits the range.
  if (dubbing?.mode !== 'translated' || hasVoiceOfRange(clip)) return clip;
  // The project names only the voice that was made last.
  const own = await loadDubbing({ ...p, ...fieldsOfClip(clip) }).catch(() => undefined);
  // Only the mode changes and the key stays. The clip itself is returned when a voice exists, as
  // `makeShorts` compares by identity.
  return own ? clip : { ...clip, dubbing: { ...dubbing, mode: 'original' } };
}

// Clips

type ClipMarks = Pick<
  EditingFields,
  'clockMode' | 'showCenterClock' | 'showSegmentLevel' | 'segmentLevelStyle' | 'segmentLevelCustom'
>;

/** How a clip shows its clock and numbers its segments: the same on all shorts of a source. */
function marksOf({ p }: EditorState): ClipMarks {
  // The centre clock flag is derived from the mode, so the two cannot disagree. An unset
  // `showSegmentLevel` becomes false here, unlike in `combinedCards`.
  const clockMode = resolveClockMode(p);
  return {
    clockMode,
    showCenterClock: clockMode === 'center',
    showSegmentLevel: Boolean(p.showSegmentLevel),
    segmentLevelStyle: resolveSegmentLevelStyle(p),
    segmentLevelCustom: p.segmentLevelCustom ?? '',
  };
}

/**
 * The marks are spread last so that the project's settings win over those saved with a range. A
 * range without `subtitleCues` keeps them undefined rather than getting an empty list.
 */
function separateRanges(editor: EditorState, ranges: ManualSelection[]): EditingFields[] {
  const marks = marksOf(editor);
  return ranges.map(range => ({
    ...manualClipSelection(range, editor.duration),
    subtitleCues: range.subtitleCues && linesOf(range),
    ...marks,
  }));
}

/** The lines that a collected range plays; it knows more than those. */
const linesOf = (range: ManualSelection) => linesHeard(range.subtitleCues ?? [], keptSegments(range));

/**
 * The length is checked before any text is built, and it is measured with the marks because they
 * can count toward it: two ranges of 31 seconds can come to 62.9. The later spreads win, so the
 * project is the base, then come the joined times, the text and the marks.
 */
function combinedRanges(editor: EditorState, ranges: ManualSelection[]): EditingFields {
  const { p, duration } = editor;
  const range = joinRanges(ranges);
  const marks = marksOf(editor);
  const total = shortSeconds({ ...range, ...marks });
  if (!fitsOneShort(total)) {
    throw new Error(
      `담은 구간 총 길이가 ${total.toFixed(1)}초예요. 1개 쇼츠 합본은 최대 ${LONGEST_SECONDS}초까지 가능하니 구간을 줄이거나 [각각 만들기]를 눌러주세요.`,
    );
  }
  // If no range shows anything, the lines still come along and the project decides whether they
  // show.
  const text = textOfAll(ranges) ?? knownLines(editor, ranges, keptSegments(range));
  return manualClipSelection({ ...p, ...range, ...text, ...marks }, duration);
}

/**
 * `caption` and `hideSubtitles` are optional because `knownLines` leaves them out, and the
 * project's values then stay in the joined clip.
 */
type ClipText = Pick<EditingFields, 'subtitleCues' | 'autoSubtitles'> &
  Partial<Pick<EditingFields, 'caption' | 'hideSubtitles'>>;

/**
 * What the ranges show beneath their pictures, for the clip that joins them; undefined when none shows anything. Where
 * they differ, a caption becomes a line that stands as long as its range plays.
 */
function textOfAll(ranges: ManualSelection[]): ClipText | undefined {
  if (!ranges.some(shownText)) return undefined;
  const caption = ranges[0]?.caption ?? '';
  // One caption shared by all ranges can stay a plain caption. The spoken lines are kept with it
  // but switched off, so they are not lost if the creator turns them on later.
  if (ranges.every(range => shownText(range) === 'caption' && range.caption === caption)) {
    return { caption, subtitleCues: withoutTwins(ranges.flatMap(linesOf)), autoSubtitles: false, hideSubtitles: false };
  }
  const showing = (text: ReturnType<typeof shownText>) => ranges.filter(range => shownText(range) === text);
  // Trims each line against ranges that show something else. Ranges that show the same may share a
  // line, and the copies are removed afterwards.
  const linesShowing = (text: ReturnType<typeof shownText>) => {
    const others = ranges.filter(range => shownText(range) !== text);
    return showing(text).flatMap(range => linesOf(range).map(line => lineIn(range, line, others)));
  };
  // A range with cuts gets one caption line for each kept piece, so no caption stands over a part
  // that is not played.
  const captions = showing('caption').flatMap(range =>
    keptSegments(range).map(piece => ({ ...piece, text: range.caption, timing: 'manual-srt' as const })),
  );
  // Lines of ranges that show nothing are kept but hidden. The shown ones come first because
  // `withoutTwins` keeps the earlier of two overlapping copies; in the other order a hidden copy
  // could win. Captions are added after that check and are never dropped as duplicates.
  const lines = [...linesShowing('lines'), ...linesShowing(undefined).map(line => ({ ...line, hidden: true }))];
  const subtitleCues = [...withoutTwins(lines), ...captions].sort((a, b) => a.start - b.start);
  return { subtitleCues, autoSubtitles: true, hideSubtitles: false };
}

/** A line as a range shows it, without its time in the `others` before and after that. */
function lineIn(range: TimeSpan, line: SubtitleCue, others: TimeSpan[]): SubtitleCue {
  const shownFrom = Math.max(range.start, line.start);
  // A range that reaches to the end of the line or beyond is left out here, since starting after
  // it would put the start at or past the line's end.
  const before = others.filter(({ start, end }) => start <= shownFrom && end < line.end);
  const after = others.filter(({ start }) => start > shownFrom);
  return {
    ...line,
    start: Math.max(line.start, ...before.map(({ end }) => end)),
    end: Math.min(line.end, ...after.map(({ start }) => start)),
  };
}

/** What is said in the ranges. It shows as it does in the project. */
function knownLines(editor: EditorState, ranges: ManualSelection[], pieces: KeptSegment[]): ClipText {
  const { p } = editor;
  // Lines saved with the ranges come first. If there are none, those of the source that fall in
  // the kept pieces are used. When neither gives a line, `autoSubtitles` keeps the project's
  // value.
  const own = ranges.flatMap(linesOf);
  const subtitleCues = withoutTwins(own.length ? own : linesHeard(linesOfSource(editor), pieces));
  return { subtitleCues, autoSubtitles: subtitleCues.length > 0 ? showsLines(p) : p.autoSubtitles };
}

function separateCards(editor: EditorState, checked: number[]): EditingFields[] {
  const { p, duration } = editor;
  const project = { ...p, subtitleCues: linesOfSource(editor), defaultHeadline: captionPreset(p.style).headline };
  // Every card gets its lines, not just the ticked ones, because `checked` points into the full
  // list and a shorter one would shift the indexes.
  const cards = editor.waveRecommendations.map(card => ({ ...card, cues: linesInCard(editor, card) }));
  // With no card ticked, the project itself becomes the one clip.
  const clips = checked.length
    ? buildRecommendedClips(cards, checked, project, duration)
    : [manualClipSelection(p, duration)];
  // The subtitles of all cards are hidden together with those of the clip. Where they show again, a card may not know.
  const isShown = shownText(p) !== undefined;
  return clips.map(clip => ({
    ...clip,
    autoSubtitles: clip.autoSubtitles && showsLines(p),
    hideSubtitles: clip.hideSubtitles && !isShown,
    ...marksOf(editor),
  }));
}

function combinedCards(editor: EditorState, checked: number[], options: CombinedClip): EditingFields {
  const { p, duration, waveRecommendations } = editor;
  // Runs before the headline, the note and the segment copies are put together below.
  ensureAllWaveRecCopies(editor);
  // The filter makes a new array, so sorting by start leaves the editor's own order of cards
  // alone. The order of ticking has no influence on the order of play.
  const cards = waveRecommendations.filter((_, index) => checked.includes(index)).sort((a, b) => a.start - b.start);
  const range = joinCards(cards);
  const subtitleCues = withoutTwins(linesOfCards(editor, cards));

  // A choice passed in the options wins over the project. `??` lets an explicit false through,
  // where `||` would fall back to the project.
  const clockMode = options.clockMode ?? resolveClockMode(p);
  const showReinterpretation = options.showReinterpretation ?? p.showReinterpretation !== false;
  const segmentCopyMode = (options.segmentCopyMode ?? p.segmentCopyMode) === 'shared' ? 'shared' : 'per-segment';
  // A headline typed for the whole clip counts only in shared mode. Otherwise the first card in
  // time gives it, then the clip's headline, then the preset; `||` also passes over empty texts.
  const typedHeadline = segmentCopyMode === 'shared' && p._globalHeadlineEdited ? p.headline : '';
  const clipHeadline = headlineFor(cards, waveRecommendations, p.headline);
  const headline = typedHeadline || cards[0]?.headline || clipHeadline || captionPreset(p.style).headline;
  const typedNote = p.reinterpretationEdited ? p.reinterpretationNote?.trim() : '';
  // A function, so that the note is composed only when the creator has not typed one.
  const note = () => buildCombinedReinterpretationNote(selectedRecommendationItems(editor, checked), { headline });
  const clip = {
    ...p,
    ...range,
    subtitleCues,
    autoSubtitles: subtitleCues.length > 0 ? showsLines(p) : p.autoSubtitles,
    headline,
    clockMode,
    showCenterClock: clockMode === 'center',
    showSegmentLevel: options.showSegmentLevel ?? p.showSegmentLevel !== false,
    segmentLevelStyle: resolveSegmentLevelStyle(options.segmentLevelStyle ? options : p),
    segmentLevelCustom: options.segmentLevelCustom ?? p.segmentLevelCustom ?? '',
    showReinterpretation,
    reinterpretationNote: typedNote || note() || p.reinterpretationNote || '',
    segmentCopyMode,
    segmentCopy: buildSegmentCopyList(editor, checked)?.map(entry => ({
      ...entry,
      showReinterpretation: showReinterpretation && entry.showReinterpretation !== false,
    })),
  } as const;
  return manualClipSelection(clip, duration);
}

/** The lines that the cards play. */
function linesOfCards(editor: EditorState, cards: Recommendation[]): SubtitleCue[] {
  // Gaps are bridged card by card and within the clip's bounds, so a line is not stretched across
  // the jump to the next card. Pauses of up to 0.35 seconds count as gaps to close.
  return cards.flatMap(card => {
    const clip = cardClip(card);
    const heard = linesHeard(linesInCard(editor, card), keptSegments(clip));
    return bridgeSubtitleCueGaps(heard, { clipStart: clip.start, clipEnd: clip.end, maxGap: 0.35 });
  });
}

/** The lines by start, each once: one that is said where two ranges meet stands in both. */
function withoutTwins(lines: SubtitleCue[]): SubtitleCue[] {
  // Both conditions are needed. The same words said again later do not overlap and stay, and so do
  // two halves of a line that only touch, such as 38–40 and 40–52.
  const isTwin = (a: SubtitleCue, b: SubtitleCue) => a.text === b.text && overlapSeconds(a, b) > 0;
  return lines
    .filter((line, index) => !lines.slice(0, index).some(other => isTwin(line, other)))
    .sort((a, b) => a.start - b.start);
}

// Handing over

async function handOver(editor: EditorState, clips: EditingFields[]): Promise<void> {
  const { p, context, dialog, duration } = editor;
  const [first] = clips;
  // A scene holds a single clip, so the first one is written into the project in place and the
  // others are not used. The range id and the active index are cleared because the project no
  // longer edits a collected range.
  if (context.applyToScene && first) {
    Object.assign(p, fieldsOfClip(first), { manualSelectionId: undefined });
    editor.activeManualIndex = -1;
    await editor.close();
    return;
  }

  // The source, the tab and the scroll positions are read while the editor is still open, as they
  // are needed to reopen it in the same place.
  const source = await editor.readSource();
  const place = {
    initialTab: editor.tab,
    initialWaveView: editor.trimmer?.getView() ?? editor.waveView,
    initialControlsScroll: editor.find('.editor-controls')?.scrollTop,
    initialDialogScroll: dialog.scrollTop,
  };
  await editor.close({ spawningChild: true });
  // Closing may leave the editor open. The abort signal tells whether it is really gone, and
  // without it nothing may be handed over.
  const isClosed = editor.abort.signal.aborted;
  if (!isClosed) return;
  if (context.onManualBatch) {
    await context.onManualBatch(clips);
    return;
  }

  const transcript = editor.editorTranscript ?? context.transcript ?? [];
  // The project is copied at the moment of return, so the new editor does not share objects with
  // the closed one. `GRANTED` has to follow `context` in the spread, or the first opening's
  // options would apply again.
  const comeBack = () =>
    editor.openEditor(structuredClone(p), { ...context, ...GRANTED, ...place, blob: source, saved: true });
  const job: ManualClipsJob = {
    source,
    sourceDuration: duration,
    sourceName: p.title,
    sourceProjectId: p.id,
    transcript,
    transcriptComplete: transcript.length > 0,
    manualClips: clips,
    autoCreate: true,
    // The way back belongs to the batch panel now. If the creator went elsewhere, the editor's own
    // caller is told instead of reopening the editor.
    onPanelClose({ navigatedAway }) {
      if (navigatedAway) context.onPanelClose?.({ navigatedAway });
      else void comeBack();
    },
  };
  try {
    await context.openShortsBatch?.(job);
  } catch (error) {
    // The editor is already closed at this point, so it is opened again before the error goes on
    // to `makeShorts`, which shows the message.
    await comeBack();
    throw error;
  }
}

/** Clears the options that belonged to the first opening. From then on the project itself knows. */
const GRANTED: Partial<EditorContext> = {
  openTextTranslation: undefined,
  openSubtitleEditor: undefined,
  closeAfterSubtitleEditor: undefined,
  recommendMode: undefined,
  recommendKind: undefined,
  musicTargetDuration: undefined,
  musicPreRoll: undefined,
  musicPhraseStyle: undefined,
  musicCustomPhrase: undefined,
};
