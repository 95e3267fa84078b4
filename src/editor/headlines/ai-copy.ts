/*
 * Asks a writer for a headline or a commentary and puts the answer where it belongs, though the
 * creator may go on editing meanwhile. Both calls run through `work`, which claims the text work,
 * turns errors into a status text and repaints. Inside it, `recommend` writes one text for one
 * target, while `recommendEach` gives several cards a headline in turn. What differs between the
 * two texts sits in the records `headline` and `note`, so they share one path. What was read
 * before the wait is compared with what stands there after it, and a text whose place has gone or
 * been rewritten is dropped.
 */
import { isTranslationTarget, SOURCE_LANGUAGES, sourceLanguage } from '../../language/language-policy';
import { topicSourceLanguage } from '../../language/topic-translation';
import type { CopyItem } from '../../model/recommendation';
import type { TranslationTarget } from '../../model/translation';
import { spokenSummary } from '../../recommend/waveform-recommendations';
import { isAbort } from '../../shared/abort';
import { tellingTitle } from '../../shared/device-names';
import { messageOf } from '../../shared/text';
import {
  buildSegmentCopyList,
  ensureWaveRecCopy,
  isRangeWithTexts,
  selectedRecommendationItems,
  speechOf,
  textOf,
} from '../cards/card-copy';
import { targetOf } from '../cards/card-list';
import { changed } from '../core/changed';
import type { Editable } from '../core/context';
import type { CopyPatch, CopyTarget, CopyTargetId, EditorState, TextOptions } from '../core/state';
import { tellProgress } from '../core/status-line';
import { type CopyMessages, eachHeadlineMessages, headlineMessages, noteMessages } from './ai-copy-texts';
import { type CopyRequest, type WrittenCopy, writeCopy } from './copy-writers';

declare module '../core/state' {
  interface EditorCalls extends AiCopy {}
}

interface AiCopy {
  /**
   * `perSegment` gives the cards in `customIndices` a headline each, once two or more of them
   * exist; `forceShared` writes for the clip as a whole even without `customIndices`.
   */
  runAiTitleRecommendation(options?: TextOptions & { perSegment?: boolean; forceShared?: boolean }): Promise<void>;
  runRecommendReinterpretation(options?: TextOptions): Promise<void>;
}

/** Has headlines and commentaries written, for one part of the clip or for all of it. */
export function aiCopy(editor: EditorState): AiCopy {
  return {
    runAiTitleRecommendation: (options = {}) => recommendHeadline(editor, options),
    // Passing `customIndices` at all, even as an empty list, asks for the clip's text instead of
    // the active target's.
    runRecommendReinterpretation: (options = {}) =>
      work(editor, () => recommend(editor, note, options, options.customIndices !== undefined)),
  };
}

type HeadlineOptions = NonNullable<Parameters<EditorState['runAiTitleRecommendation']>[0]>;

/** One of the two texts: where it stands, and what is remembered of it. */
interface CopyField {
  text: 'headline' | 'reinterpretationNote';
  /** The mark that says this text was recommended before: whoever asks again wants another one. */
  recommended: '_headlineRecommended' | '_reinterpRecommended';
  cycle: '_headlineCycle' | '_reinterpCycle';
  /** How often another text was asked for the clip as a whole. Unlike a card's count, it isn't stored. */
  clipCycles: WeakMap<EditorState, number>;
  messages: CopyMessages;
  /** Whether the target's text is the creator's own. */
  isOwn(target: CopyTarget): boolean | undefined;
  /**
   * Carries the edited mark along, so that a recommended text counts as the creator's own from
   * then on.
   */
  patch(text: string): CopyPatch;
  applyToClip(editor: EditorState, written: WrittenCopy): void;
}

const headline: CopyField = {
  text: 'headline',
  recommended: '_headlineRecommended',
  cycle: '_headlineCycle',
  clipCycles: new WeakMap(),
  messages: headlineMessages,
  // The clip keeps its mark under another name than a card does. A segment's marks aren't looked
  // at: any change to its text counts as the creator's.
  isOwn({ kind, item }) {
    if (kind === 'seg') return true;
    return kind === 'rec' ? item.headlineEdited : item._globalHeadlineEdited;
  },
  patch: text => ({ headline: text, headlineEdited: true }),
  applyToClip({ p, waveRecommendations }, { text, description }) {
    // Keeps the first headline through repeated recommendations: after A, B and C it still holds
    // A.
    p.originalHeadline ??= p.headline ?? '';
    p.headline = text;
    p._globalHeadlineEdited = true;
    // The description fills the caption just where there is neither a caption nor automatic
    // subtitles, so it can't replace words that are already there.
    if (!p.autoSubtitles && !p.caption && description) {
      p.originalCaption ??= '';
      p.caption = description;
    }
    const [card, second] = waveRecommendations;
    // A lone card and the clip are the same part, so both get the headline. With two or more
    // cards, each keeps its own.
    if (card && !second) Object.assign(card, { headline: text, headlineEdited: true, _headlineRecommended: true });
  },
};

const note: CopyField = {
  text: 'reinterpretationNote',
  recommended: '_reinterpRecommended',
  cycle: '_reinterpCycle',
  clipCycles: new WeakMap(),
  messages: noteMessages,
  isOwn: ({ kind, item }) => kind === 'seg' || item.reinterpretationEdited,
  patch: text => ({ reinterpretationNote: text, reinterpretationEdited: true, showReinterpretation: true }),
  applyToClip({ p }, { text }) {
    Object.assign(p, note.patch(text));
  },
};

async function recommendHeadline(editor: EditorState, options: HeadlineOptions): Promise<void> {
  const { customIndices = [], perSegment = false, forceShared = false, rerecommend = false } = options;
  // Drops repeated indices and those without a card: with three cards, [2, 2, 9] becomes [2],
  // which is too few for a headline per card.
  const cards = [...new Set(customIndices)].filter(index => editor.waveRecommendations[index]);
  await work(editor, async () => {
    if (perSegment && cards.length > 1) return recommendEach(editor, cards, rerecommend);
    const { activeCopyTarget } = editor;
    const notice = await recommend(editor, headline, options, forceShared || options.customIndices !== undefined);
    // No notice means that the editor closed during the wait, and a failure throws past this
    // point, so the mode changes after a success alone.
    if (notice && (forceShared || (customIndices.length > 1 && !perSegment))) {
      editor.p.segmentCopyMode = 'shared';
      // Leaves the creator where they are if they moved to another target during the wait.
      if (editor.activeCopyTarget === activeCopyTarget) editor.activeCopyTarget = 'shared';
    }
    return notice;
  });
}

/** Runs one writing at a time. `write` answers the notice of its success; nothing when the editor has closed. */
async function work(editor: EditorState, write: () => Promise<string | undefined>): Promise<void> {
  if (editor.exporting) return;
  const finish = editor.startTextWork();
  // Without a `finish` the claim was refused, so this request ends silently.
  if (!finish) return;
  editor.video?.pause();
  let notice: string | undefined;
  try {
    notice = await write();
  } catch (error) {
    // An aborted writing clears the status and shows no toast; other errors are told in both
    // places.
    notice = isAbort(error) ? '' : messageOf(error, '추천 문구를 만들지 못했어요. 다시 시도해주세요.');
    editor.subtitleStatus = notice;
  } finally {
    // Runs on success and failure alike, and before the repaint below, so that the controls are
    // drawn with the work already ended.
    finish();
  }
  if (editor.abort.signal.aborted) return;
  changed(editor, 'copy');
  showInResult(editor);
  if (notice) editor.toast(notice);
}

/** Shows the headline in its field on the result sheet, if that is open. */
function showInResult({ p, find, applyExportQuickEdits }: EditorState): void {
  const field = find<HTMLTextAreaElement>('#export-quick-headline');
  if (!field || !p.headline) return;
  field.value = p.headline;
  applyExportQuickEdits();
}

/**
 * Fixes the target and its present text, waits for the writer, then checks that both still hold
 * before writing. Failures are thrown, for `work` to show.
 */
async function recommend(
  editor: EditorState,
  field: CopyField,
  { rerecommend = false, targetRecIndex = -1, customIndices }: TextOptions,
  isForClip: boolean,
): Promise<string | undefined> {
  const { abort } = editor;
  const target = isForClip
    ? clipTarget(editor)
    : (cardTarget(editor, targetRecIndex) ?? editor.resolveActiveCopyTarget());
  const isClip = target.kind === 'shared';
  // An open range with texts of its own also resolves to `shared`, but its text has to take the
  // patch path below, not `applyToClip`.
  const isRange = isClip && !isForClip && isRangeWithTexts(editor);
  const { manualSelectionId } = editor.p;
  const items = isClip ? selectedRecommendationItems(editor, customIndices) : [];
  // A plain request for a text that was recommended before is treated as asking for another one.
  const again = rerecommend || Boolean(target.item[field.recommended]);
  const [working, done, notice] = messagesOf(field.messages, target, items.length, again);
  tellProgress(editor, working);
  editor.renderControls();

  const before = target.item[field.text];
  const written = await writeCopy(editor, field.text, requestFor(editor, field, { target, items, again }));
  if (abort.signal.aborted) return undefined;
  if (!written.text) throw new Error(field.messages.notFound);
  // The target's item is `p` itself, whichever range is open, so comparing items wouldn't reveal
  // the change. Without this check the text would land on the range opened since.
  if (isRange && editor.p.manualSelectionId !== manualSelectionId) {
    throw new Error('그사이 다른 구간을 열었어요. 다시 추천해주세요.');
  }
  // For a range any difference counts as typed: patching its headline clears
  // `_globalHeadlineEdited`, so `isOwn` couldn't tell.
  const isTyped = isRange && target.item[field.text] !== before;
  if (isTyped || isRewritten(field, target, before)) throw new Error('그사이 직접 쓴 문구를 그대로 두었어요.');
  if (isClip && !isRange) field.applyToClip(editor, written);
  else {
    // The creator may be writing on another one by now.
    const { activeCopyTarget } = editor;
    // The patch goes to the active target, so the written part is made active for that moment.
    // `placeOf` throws before the assignment when the part has gone, which leaves the creator's
    // choice untouched.
    editor.activeCopyTarget = placeOf(editor, target);
    // The card is passed along because, while a range with its own texts is open, the active
    // target resolves to that range and not to the card.
    editor.applyCopyPatchToActiveTarget(field.patch(written.text), target.kind === 'rec' ? target.item : undefined);
    editor.activeCopyTarget = activeCopyTarget;
  }
  // Set once the text stands, so a failed first try doesn't turn the next request into a repeat.
  target.item[field.recommended] = true;
  editor.subtitleStatus = done;
  return notice;
}

/** Whether the creator has rewritten the text while another was on its way. */
function isRewritten(field: CopyField, target: CopyTarget, before: string | undefined): boolean {
  // Both conditions are needed: a text changed without an edited mark may be replaced, and so may
  // an edited one that stayed the same during the wait.
  return target.item[field.text] !== before && Boolean(field.isOwn(target));
}

/** Each card gets a headline of its own, one after another: a phone has one model. */
async function recommendEach(
  editor: EditorState,
  indices: number[],
  rerecommend: boolean,
): Promise<string | undefined> {
  const { p, abort } = editor;
  const [working, done, notice] = eachHeadlineMessages(indices.length, rerecommend);
  tellProgress(editor, working);
  editor.renderControls();
  // Holds the card objects rather than their indices, so cards that move during the long run are
  // still written correctly.
  const targets = indices.flatMap(index => cardTarget(editor, index) ?? []);
  for (const target of targets) {
    const card = target.item;
    ensureWaveRecCopy(editor, card, target.index);
    const again = rerecommend || Boolean(card._headlineRecommended);
    // Read after `ensureWaveRecCopy`, so that whatever that call fills in isn't taken for a
    // rewrite.
    const before = card.headline;
    const { text } = await writeCopy(editor, 'headline', requestFor(editor, headline, { target, items: [], again }));
    if (abort.signal.aborted) return undefined;
    // Called for its error alone: it ends the run when the card is no longer in the list.
    // Headlines written by then stay on their cards.
    placeOf(editor, target);
    // One empty answer or rewritten card is skipped and the rest go on, whereas `recommend` throws
    // in these cases.
    if (!text || isRewritten(headline, target, before)) continue;
    Object.assign(card, { headline: text, headlineEdited: true, _headlineRecommended: true });
  }
  p.segmentCopyMode = 'per-segment';
  // The segments are built after the loop because they are to carry the new headlines; without a
  // new list the old one stays.
  p.segmentCopy = buildSegmentCopyList(editor, indices) ?? p.segmentCopy;
  // The first card's headline also becomes the clip's, unless it is empty.
  p.headline = targets[0]?.item.headline || p.headline;
  editor.subtitleStatus = done;
  return notice;
}

function clipTarget({ p }: EditorState): CopyTarget {
  return { kind: 'shared', index: -1, label: '', item: p };
}

/**
 * A card without a label is named by its place, counted from one: index 0 gives "추천 1".
 */
function cardTarget({ waveRecommendations }: EditorState, index: number) {
  const item = waveRecommendations[index];
  return item && ({ kind: 'rec', index, label: item.label || `추천 ${index + 1}`, item } as const);
}

/** Where the part is now. Other cards may have been found while its text was written: then the text belongs nowhere. */
function placeOf(editor: EditorState, { kind, item }: CopyTarget): CopyTargetId {
  if (kind === 'shared') return 'shared';
  // Looks for the object itself: a card that was first and is now third is found at index 2.
  const index = kind === 'rec' ? editor.waveRecommendations.indexOf(item) : (editor.p.segmentCopy?.indexOf(item) ?? -1);
  if (index < 0) throw new Error('그사이 추천 구간이 바뀌었어요. 다시 추천해주세요.');
  return kind === 'rec' ? targetOf(editor, index) : `seg:${index}`;
}

function messagesOf(
  { single, joined, clip }: CopyMessages,
  { kind, label }: CopyTarget,
  count: number,
  again: boolean,
) {
  if (kind !== 'shared') return single(label, again);
  return count > 1 ? joined(count, again) : clip(undefined, again);
}

interface Wanted {
  target: CopyTarget;
  items: CopyItem[];
  again: boolean;
}

/** What the writer is asked for. Asking again counts, also when it fails: the next try begins with another text. */
function requestFor(editor: EditorState, field: CopyField, { target, items, again }: Wanted): CopyRequest {
  const { p } = editor;
  const { item } = target;
  // A part without a headline borrows the clip's; `requestFor` falls back to the title after that.
  const own = item.headline || p.headline;
  const source = sourceOf(editor, target, items);
  return {
    ...source,
    headline: own || tellingTitle(p.title),
    items,
    previous: again ? (item[field.text] ?? '').trim() : '',
    cycleIndex: nextCycle(editor, field, target, again),
    language: languageOf(p, own || source.sourceText || p.caption),
  };
}

/** The language to write in. `sample` is what is written or said in the part; empty when neither is known. */
function languageOf({ outputLanguage, aiLanguage, title }: Editable, sample: string): TranslationTarget {
  // A chosen output language wins over anything that can be read from the texts.
  if (isTranslationTarget(outputLanguage)) return outputLanguage;
  const written = topicSourceLanguage(sample || title);
  // The Latin letters of a title are mostly those of a file name.
  const isKnown = sample || written !== 'en';
  const spoken = sourceLanguage(aiLanguage);
  // With an empty sample and a title that reads as `en`, the language set for the speech decides;
  // if it matches no entry, `en` stays. A Korean title would be believed at once.
  return isKnown ? written : (SOURCE_LANGUAGES.find(({ id }) => id === spoken)?.code ?? written);
}

/**
 * A first request gets 0, the repeats 1, 2 and so on. A later request that isn't a repeat gets the
 * present count again, since the count isn't reset.
 */
function nextCycle(editor: EditorState, { cycle, clipCycles }: CopyField, target: CopyTarget, again: boolean): number {
  const step = again ? 1 : 0;
  if (target.kind === 'shared') {
    const next = (clipCycles.get(editor) ?? 0) + step;
    clipCycles.set(editor, next);
    return next;
  }
  const next = (target.item[cycle] ?? 0) + step;
  target.item[cycle] = next;
  return next;
}

function sourceOf(
  editor: EditorState,
  target: CopyTarget,
  items: CopyItem[],
): Pick<CopyRequest, 'cues' | 'sourceText'> {
  // Several cards become one numbered text, such as "[추천1] A b / [추천2] c", with their cues joined
  // in the same order. A single card takes the path below.
  if (items.length > 1) {
    const texts = items.map(({ headline: name, sourceText = '' }, index) =>
      `[추천${index + 1}] ${name ? `${name} ` : ''}${sourceText}`.trim(),
    );
    return { cues: items.flatMap(({ cues = [] }) => cues), sourceText: texts.join(' / ') };
  }
  const { p } = editor;
  const cues = [...speechOf(editor, target)];
  // Stands in when nothing is said in the part. A segment has no such substitute, so its source
  // text may be empty.
  const known = {
    shared: p.caption || p.transcript || '',
    rec: target.kind === 'rec' ? spokenSummary(target.item) : '',
    seg: '',
  };
  return { cues, sourceText: textOf(cues) || known[target.kind].trim() };
}
