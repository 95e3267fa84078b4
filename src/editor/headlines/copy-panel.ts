/*
 * Draws the fields for headline and commentary, and carries out what is clicked and typed in them.
 * The markup reads its texts from `activeCopySnapshot`, and changes go back through
 * `applyCopyPatchToActiveTarget`, so the same controls serve the clip, a card or a segment. Clicks
 * are matched by their `data-edit` word through `edits`, typing by field id through `copyInputs`;
 * a renamed word or id has to change in both places. Besides asking for recommendations, the panel
 * can derive either text from what is said, and such a text is marked as not edited.
 */
import { buildReinterpretationNote } from '../../copy/commentary';
import { buildCombinedRecommendationHeadline, buildRecommendationHeadline } from '../../copy/headline';
import { spokenSummary } from '../../recommend/waveform-recommendations';
import { tellingTitle } from '../../shared/device-names';
import { html, type Markup } from '../../shared/html';
import {
  copyOptions,
  selectedRecommendationItems,
  speechOf,
  syncAutoReinterpretation,
  textOf,
} from '../cards/card-copy';
import { repaint } from '../core/changed';
import { actionLine, checkRow } from '../core/panel-parts';
import type { CopyTarget, EditorClick, EditorField, EditorState } from '../core/state';
import { subtitleChipTexts } from '../stage/stage-labels';

// Headline and commentary: the two texts that stay on the screen while a short plays.

const NOTE_LENGTH = 100;

/** The card of the caption tab in which the headline is written. */
export function headlineCard(editor: EditorState): Markup {
  // The snapshot's headline may be a fallback, from the clip or the style's preset, so the field
  // can show a text that the target itself doesn't hold.
  const { headline, tagPrefix } = editor.activeCopySnapshot();
  const isBusy = editor.subtitleTranslating;
  return html`
    <section class="text-card headline-edit-card" aria-label="상단 제목 수정">
      <header>
        <label for="edit-headline">✏️ ${tagPrefix}상단 제목 수정</label>
        <button type="button" class="done" data-edit="finish-text-edit">✓ 입력 완료</button>
      </header>
      <textarea id="edit-headline" rows="2" maxlength="300" placeholder="${tagPrefix}영상 위쪽에 크게 들어갈 상단 제목을 입력하세요">${headline}</textarea>
      ${actionLine([
        { edit: 'recommend-headline', name: isBusy ? '✨ 추천 중…' : '✨ 제목 추천', disabled: isBusy },
        { edit: 'rerecommend-headline', name: '🔄 재추천', disabled: isBusy },
        { edit: 'regen-headline', name: '대사 추출' },
        { edit: 'clear-headline', name: '비우기' },
      ])}
      <p class="help">입력 즉시 위 미리보기와 완성 영상 상단에 반영됩니다 (최대 3줄 자동 줄바꿈).</p>
    </section>`;
}

/**
 * The counter drawn here is kept up to date by `showNoteCount` while the creator types.
 */
export function commentaryCard(editor: EditorState): Markup {
  const { reinterpretationNote: note, showReinterpretation, tagPrefix } = editor.activeCopySnapshot();
  const isBusy = editor.subtitleTranslating;
  return html`
    <section class="text-card reinterpretation-edit-card" aria-label="하단 해설 추천문구 수정">
      <header>
        <label for="edit-reinterpretation">💬 ${tagPrefix}하단 해설 · 추천문구</label>
        <small id="reinterpretation-count">${noteCount(note)}</small>
        <button type="button" class="done" data-edit="finish-text-edit">✓ 완료</button>
      </header>
      <textarea id="edit-reinterpretation" rows="2" maxlength="${NOTE_LENGTH}" aria-label="하단 해설 · 재추천 문구" placeholder="추천문구·재추천을 누르거나 직접 수정할 수 있어요.">${note}</textarea>
      ${actionLine([
        { edit: 'recommend-reinterpretation', name: isBusy ? '✨ 추천 중…' : '✨ 추천문구', disabled: isBusy },
        { edit: 'rerecommend-reinterpretation', name: '🔄 재추천', disabled: isBusy },
        { edit: 'regen-reinterpretation', name: '대사 추출' },
      ])}
      ${checkRow(html`id="edit-show-reinterpretation"`, showReinterpretation, '하단 남는 공간에 고정 표시')}
    </section>`;
}

/**
 * Counts UTF-16 units, as `maxlength` does: "안녕" gives "2/100", while a single emoji takes two or
 * more.
 */
const noteCount = (note: string) => `${note.length}/${NOTE_LENGTH}`;

/**
 * Headline, subtitles and commentary in the trim tab, with the way to their cards. The stage painter keeps them up to
 * date.
 */
export function copyStrips(editor: EditorState): Markup {
  // A switched-off commentary shows as off even when it has a text; one that is on but empty shows
  // a hint instead.
  const { headline, reinterpretationNote: note, showReinterpretation, tagPrefix } = editor.activeCopySnapshot();
  return html`
    ${strip(editor, {
      name: '상단 제목 추천',
      jump: 'focus-headline',
      jumpName: '상단 제목 바로 수정',
      prefix: html`<span data-headline-jump-prefix>✏️ ${tagPrefix}제목:</span>`,
      text: headline || '제목을 입력하세요',
      action: 'recommend-headline',
      actionName: '제목추천',
    })}
    ${subtitleChip(editor)}
    ${strip(editor, {
      name: '하단 해설 추천문구',
      jump: 'focus-reinterpretation',
      jumpName: '하단 해설 코멘트 바로 수정',
      prefix: html`<span data-reinterp-jump-prefix>💬 ${tagPrefix}하단 해설:</span>`,
      text: showReinterpretation ? note || '대사 분석 후 자동 추가' : '꺼짐',
      action: 'recommend-reinterpretation',
      actionName: '추천문구',
    })}`;
}

/**
 * `jump` and `action` are `data-edit` words. `action` must also exist with "re" in front, because
 * the second button is built from it.
 */
interface Strip {
  name: string;
  jump: string;
  jumpName: string;
  prefix: Markup;
  text: string;
  action: string;
  actionName: string;
}

/**
 * "recommend-headline" becomes "rerecommend-headline" for the second button. The box carries the
 * jump word too, so a click beside the buttons also leads to the field.
 */
function strip({ subtitleTranslating: isBusy }: EditorState, strip: Strip): Markup {
  const { name, jump, jumpName, prefix, text, action, actionName } = strip;
  return html`
    <div class="copy-strip" role="group" aria-label="${name}" data-edit="${jump}">
      <button type="button" data-edit="${jump}" aria-label="${jumpName}">${prefix} <b>${text}</b></button>
      ${actionLine([
        { edit: action, name: isBusy ? '추천 중…' : actionName, disabled: isBusy },
        { edit: `re${action}`, name: '재추천', disabled: isBusy },
        { edit: jump, name: '수정' },
      ])}
    </div>`;
}

function subtitleChip({ p }: EditorState): Markup {
  const { isHidden, state, action } = subtitleChipTexts(p);
  return html`
    <button type="button" class="trim-subhide-chip ${isHidden && 'is-hidden-active'}" data-edit="toggle-hide-subtitles"
      aria-pressed="${String(isHidden)}" aria-label="자막 안 보이게 전환">🙈 자막: <b>${state}</b><em>${action}</em></button>`;
}

// Texts from what is said

function headlineFromSpeech(editor: EditorState, target: CopyTarget): string {
  // With several cards selected, the clip's headline is combined from them. Otherwise it is built
  // from the first spoken line and the whole speech of the target.
  const { p, waveRecKind: kind } = editor;
  const options = { ...copyOptions(editor), kind };
  const items = target.kind === 'shared' ? selectedRecommendationItems(editor) : [];
  if (items.length > 1) return buildCombinedRecommendationHeadline(items, options);
  const lines = speechOf(editor, target);
  // Used when the part has no spoken text. The clip goes from caption to transcript to title, a
  // card uses its summary, and a segment has nothing to fall back on.
  const known = { shared: p.caption || p.transcript || tellingTitle(p.title), rec: summaryOf(target), seg: '' }[
    target.kind
  ];
  return buildRecommendationHeadline(lines[0]?.text ?? '', textOf(lines) || known, options);
}

const summaryOf = ({ kind, item }: CopyTarget): string => (kind === 'rec' ? spokenSummary(item) : '');

function noteFromSpeech(editor: EditorState, target: CopyTarget): string {
  const { p, waveRecKind: kind } = editor;
  // A card or segment has its note built directly from its own cues; the clip's goes through the
  // rule below, which writes into `p`.
  if (target.kind !== 'shared') {
    return buildReinterpretationNote({
      ...copyOptions(editor),
      cues: [...speechOf(editor, target)],
      transcript: summaryOf(target),
      headline: target.item.headline,
      kind,
    });
  }
  // The rule leaves the text that there is when it finds nothing to say.
  const before = p.reinterpretationNote;
  // Emptied first, so that a rule that finds nothing leaves "" instead of the old text. With "A"
  // standing there and nothing said, this returns "" and `p` holds "A" again.
  p.reinterpretationNote = '';
  syncAutoReinterpretation(editor, { force: true });
  const written = p.reinterpretationNote;
  // Put back because this function just answers a text; the caller decides whether to store it and
  // sends it through the patch, which also reaches the cards.
  p.reinterpretationNote = before;
  return written;
}

const NOTHING_SAID = '구간 대사에서 쓸 만한 문장을 찾지 못해 그대로 두었어요.';

/**
 * Replaces the headline with one from the speech, even if the creator wrote the present one. An
 * empty result changes no text and is told as such.
 */
function takeHeadlineFromSpeech(editor: EditorState): void {
  const target = editor.resolveActiveCopyTarget();
  const headline = headlineFromSpeech(editor, target);
  if (headline) {
    // Makes the next plain recommendation a first request again, instead of one for another text.
    target.item._headlineRecommended = false;
    // The mark is given explicitly: without it, the patch would take a new text for the creator's
    // own.
    editor.applyCopyPatchToActiveTarget({ headline, headlineEdited: false });
  }
  repaint(editor);
  editor.toast(headline ? '구간 대사를 바탕으로 상단 제목을 다시 추출했어요.' : NOTHING_SAID);
}

/** Writes the commentary from what is said. False when nothing is said that could be written. */
function takeNoteFromSpeech(editor: EditorState): boolean {
  const note = noteFromSpeech(editor, editor.resolveActiveCopyTarget());
  // Nothing is patched here, so a present commentary and its switch stay as they are.
  if (!note) return false;
  // Also switches the commentary on, so that a text taken while it was hidden can be seen.
  editor.applyCopyPatchToActiveTarget({
    reinterpretationNote: note,
    reinterpretationEdited: false,
    showReinterpretation: true,
  });
  return true;
}

function clearHeadline(editor: EditorState): void {
  // Marked as edited because emptying the headline is the creator's decision as well.
  editor.applyCopyPatchToActiveTarget({ headline: '', headlineEdited: true });
  const field = editor.find<HTMLTextAreaElement>('#edit-headline');
  // Emptied by hand: drawing the field from the snapshot could bring a fallback headline back into
  // it.
  if (field) field.value = '';
  editor.focusEditorField('#edit-headline');
}

/**
 * The words match those in the markup above. The recommending entries return promises and leave
 * messages to the called work, while the extracting ones finish at once and show their own toast.
 */
const edits: Record<string, (editor: EditorState) => unknown> = {
  'recommend-headline': editor => editor.runAiTitleRecommendation({ rerecommend: false }),
  'rerecommend-headline': editor => editor.runAiTitleRecommendation({ rerecommend: true }),
  'regen-headline': takeHeadlineFromSpeech,
  'recommend-reinterpretation': editor => editor.runRecommendReinterpretation({ rerecommend: false }),
  'rerecommend-reinterpretation': editor => editor.runRecommendReinterpretation({ rerecommend: true }),
  'regen-reinterpretation'(editor) {
    // Written before the repaint, which thus draws the new text; the answer then picks the toast.
    const isWritten = takeNoteFromSpeech(editor);
    repaint(editor);
    editor.toast(isWritten ? '구간 대사를 바탕으로 하단 재추천 문구를 다시 추출했어요.' : NOTHING_SAID);
  },
  'clear-headline': clearHeadline,
};

export const copyClicks: EditorClick[] = Object.entries(edits).map(([word, run]) => ({
  attribute: 'data-edit',
  word,
  run,
}));

// Typing

function typeNote(editor: EditorState, note: string): void {
  // The text drives the switch: clearing the field or leaving just spaces hides the commentary,
  // and typing a letter shows it again, even if it had been switched off.
  const isShown = note.trim() !== '';
  editor.applyCopyPatchToActiveTarget({
    reinterpretationNote: note,
    reinterpretationEdited: true,
    showReinterpretation: isShown,
  });
  const box = editor.find<HTMLInputElement>('#edit-show-reinterpretation');
  // Brings the checkbox in line directly, since the patch changes the state and not this box.
  if (box) box.checked = isShown;
  showNoteCount(editor, note);
}

function showNoteCount({ find }: EditorState, note: string): void {
  const counter = find('#reinterpretation-count');
  // The counter is there just while the commentary card is, so its absence is no error.
  if (counter) counter.textContent = noteCount(note);
}

/** Shows or hides the commentary. An empty one that is switched on is written from what is said. */
function showNote(editor: EditorState, isShown: boolean): void {
  // Stored before looking at the text, so the switch stays on even when nothing can be written
  // from the speech.
  editor.applyCopyPatchToActiveTarget({ showReinterpretation: isShown });
  if (isShown && !editor.activeCopySnapshot().reinterpretationNote.trim()) {
    takeNoteFromSpeech(editor);
    // Read anew, because the snapshot tested above is older than the text just taken. If none was
    // found, the field keeps its blank text and the count follows it.
    const { reinterpretationNote: note } = editor.activeCopySnapshot();
    const field = editor.find<HTMLTextAreaElement>('#edit-reinterpretation');
    if (field) field.value = note;
    showNoteCount(editor, note);
  }
}

export const copyInputs: EditorField<HTMLInputElement>[] = [
  { field: '#edit-reinterpretation', run: (editor, field) => typeNote(editor, field.value) },
  { field: '#edit-show-reinterpretation', run: (editor, box) => showNote(editor, box.checked) },
  {
    field: '#edit-headline',
    // Emptying the field by hand counts as an edit too, just as the clear button does.
    run: (editor, field) => editor.applyCopyPatchToActiveTarget({ headline: field.value, headlineEdited: true }),
  },
];
