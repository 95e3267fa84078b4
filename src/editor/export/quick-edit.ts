import { turnedLines } from '../../language/display-texts';
import type { Project } from '../../model/project';
import { editorRenderKey } from '../../model/render-key';
import { captionPreset } from '../../model/templates';
import { layoutDesign } from '../../render/frame/layout-design';
import { captionStyleQuickControls } from '../../render/text/text-controls';
import { html, type Markup } from '../../shared/html';
import { shortSeconds } from '../../timeline/short-length';
import { sanitizeProjectCuts } from '../../timeline/tidy-cuts';
import { clamp, LONGEST_SECONDS, tenth, thousandth } from '../../timeline/times';
import { tellTextsToRanges } from '../cards/apply-card';
import { SHARED_NOTICE } from '../cards/card-callbacks';
import { isRangeWithTexts } from '../cards/card-copy';
import { isMadeFrom, loneCard } from '../cards/card-list';
import { keptAfterMove } from '../cards/clip-edits';
import { changedInPlace } from '../core/changed';
import type { CopyPatch, EditorClick, EditorField, EditorState } from '../core/state';

// The fields of the result sheet. They change the project at once; the finished file stays as it is.

type Texts = 'headline' | 'caption' | 'reinterpretation';
type Switches = 'hidesub' | 'autosub' | 'reinterp-on';

/** What a field shows of the project, and what it changes. Untouched it changes nothing. */
interface QuickField<Value> {
  shown(project: Project): Value;
  take(project: Project, value: Value): void;
}

/**
 * The texts that the sheet edits. Their fields take several lines: one that joined them would change the text without
 * being touched.
 */
const texts: Record<Texts, QuickField<string>> = {
  headline: {
    // A sample is only shown: it must not become the project's own.
    shown: p => p.headline || captionPreset(p.style).headline || '',
    take(p, headline) {
      p.headline = headline;
      p._globalHeadlineEdited = true;
      showForAll(p);
    },
  },
  caption: {
    shown: p => p.caption ?? '',
    take(p, caption) {
      p.caption = caption;
      if (caption.trim() && !p.subtitleCues?.length) p.autoSubtitles = false;
    },
  },
  reinterpretation: {
    shown: p => p.reinterpretationNote ?? '',
    take(p, note) {
      p.reinterpretationNote = note;
      p.reinterpretationEdited = true;
      showForAll(p);
    },
  },
};

/** Shows the texts of a joined short as a whole. Those of its parts stay with them, and can be chosen again. */
function showForAll(p: Project): void {
  if ((p.segmentCopy?.length ?? 0) > 1) p.segmentCopyMode = 'shared';
}

const switches: Record<Switches, QuickField<boolean>> = {
  hidesub: {
    shown: p => Boolean(p.hideSubtitles),
    take(p, isOn) {
      p.hideSubtitles = isOn;
    },
  },
  autosub: {
    shown: p => Boolean(p.autoSubtitles),
    take(p, isOn) {
      Object.assign(p, turnedLines(isOn));
    },
  },
  'reinterp-on': {
    shown: p => p.showReinterpretation !== false,
    take(p, isOn) {
      p.showReinterpretation = isOn;
      if (p.segmentCopyMode !== 'shared') for (const part of p.segmentCopy ?? []) part.showReinterpretation = isOn;
    },
  },
};

type Bound = 'start' | 'end';

/** The most seconds that the fields of the range can hold. */
const longest = ({ duration, p }: EditorState): number => Math.max(1, duration || p.end || 10);

export function quickEditMarkup(editor: EditorState): Markup {
  const { p } = editor;
  const template = captionPreset(p.style);
  const design = layoutDesign(template);
  return html`
    <div class="quick-field">
      <label for="export-quick-headline">✏️ 상단 제목 수정</label>
      <span class="quick-chips">
        <button type="button" class="chip" data-export-headline="rec">✨ 추천</button>
        <button type="button" class="chip" data-export-headline="rerec">🔄 재추천</button>
        <button type="button" class="chip" data-export-clear="headline">비우기</button>
      </span>
      <textarea id="export-quick-headline" rows="2" maxlength="300" placeholder="영상 위쪽에 표시할 상단 제목">${texts.headline.shown(p)}</textarea>
    </div>
    ${switchRow(p, 'hidesub', '🙈 자막 안 보이게 (글자가 안 맞을 때 영상·목소리만 남김)')}
    ${Boolean(p.subtitleCues?.length) && switchRow(p, 'autosub', '음성 시간표 자막 표시 (끄면 원본 영상만 깔끔하게 보임)')}
    <div class="quick-field">
      <label for="export-quick-caption">하단 고정 자막</label>
      <textarea id="export-quick-caption" rows="2" maxlength="120" placeholder="직접 넣을 자막 (시간표 자막을 끄면 이 문구가 표시돼요)">${texts.caption.shown(p)}</textarea>
    </div>
    ${switchRow(p, 'reinterp-on', '하단 해설 · 재추천 문구 표시')}
    <div class="quick-field">
      <textarea id="export-quick-reinterpretation" rows="2" maxlength="100" aria-label="하단 해설" placeholder="자막 아래 남는 공간에 고정 표시할 추천·해설 문구">${texts.reinterpretation.shown(p)}</textarea>
    </div>
    ${captionStyleQuickControls(p, design.captionY * 100, template, design, { compact: true })}
    <div class="quick-range">
      ${boundField(editor, 'start', html`시작(초)`)}
      ${boundField(editor, 'end', html`끝(초) · <output id="export-quick-len">${lengthText(p)}</output>`)}
    </div>`;
}

function switchRow(p: Project, id: Switches, name: string): Markup {
  return html`<label class="quick-switch"><input type="checkbox" id="export-quick-${id}" ${switches[id].shown(p) && 'checked'}>${name}</label>`;
}

function boundField(editor: EditorState, key: Bound, name: Markup): Markup {
  const [least, label] = key === 'start' ? ['0', '시작 초'] : ['0.5', '끝 초'];
  return html`
    <div class="quick-field">
      <span>${name}</span>
      <span class="quick-stepper">
        <button type="button" class="chip" data-export-step="${key}:-0.5" aria-label="${label} 0.5초 앞으로">-0.5</button>
        <input type="number" inputmode="decimal" id="export-quick-${key}" aria-label="${label}" step="0.1"
          min="${least}" max="${longest(editor).toFixed(1)}" value="${editor.p[key].toFixed(1)}">
        <button type="button" class="chip" data-export-step="${key}:0.5" aria-label="${label} 0.5초 뒤로">+0.5</button>
      </span>
    </div>`;
}

const lengthText = (p: Project): string => `${Math.max(0.1, shortSeconds(p)).toFixed(1)}초`;

function fieldOf<Field extends HTMLElement = HTMLInputElement>(editor: EditorState, id: string): Field | null {
  return editor.find<Field>(`#export-quick-${id}`);
}

/** Takes what the fields say. False when the range can't be taken, which keeps only the range as it was. */
export function applyQuickEdits(editor: EditorState, { notifyError = false } = {}): boolean {
  if (!editor.find('.export-quick-edit')) return true;
  const { p } = editor;
  const { segmentCopyMode } = p;
  const isTaken = takeRange(editor);
  if (!isTaken && notifyError) editor.toast(`구간은 0.5초 이상 ${LONGEST_SECONDS}초 이내로 설정해주세요.`);
  for (const [id, field] of Object.entries(switches)) {
    const isOn = fieldOf(editor, id)?.checked;
    if (isOn === undefined || isOn === field.shown(p)) continue;
    field.take(p, isOn);
    tellOrigin(editor, id);
  }
  for (const [id, field] of Object.entries(texts)) {
    const text = fieldOf(editor, id)?.value;
    if (text === undefined || text === field.shown(p)) continue;
    field.take(p, text);
    tellOrigin(editor, id);
  }
  if (p.segmentCopyMode !== segmentCopyMode) {
    editor.activeCopyTarget = 'shared';
    editor.toast(SHARED_NOTICE);
  }
  changedInPlace(editor, 'look');
  paintStaleness(editor);
  return isTaken;
}

/** What a field changes in the card that the clip was made from. */
const cardTexts: Partial<Record<string, (p: Project) => CopyPatch>> = {
  headline: ({ headline }) => ({ headline, headlineEdited: true }),
  reinterpretation: ({ reinterpretationNote }) => ({ reinterpretationNote, reinterpretationEdited: true }),
  'reinterp-on': ({ showReinterpretation }) => ({ showReinterpretation }),
};

/**
 * Gives the text to the collected range or the card that the clip was made from as well: played once more, that would
 * bring back its former one.
 */
function tellOrigin(editor: EditorState, id: string): void {
  const { p, waveRecommendations } = editor;
  const index = loneCard(editor);
  const card = waveRecommendations[index];
  const changes = cardTexts[id]?.(p);
  const isJoined = Boolean(p.joinedAt?.length) || (p.segmentCopy?.length ?? 0) > 1;
  if (!changes || isJoined) return;
  if (isRangeWithTexts(editor)) {
    editor.applyCopyPatchToActiveTarget(changes);
    return;
  }
  if (!card || !isMadeFrom(editor, card)) return;
  tellTextsToRanges(editor, card, changes);
  Object.assign(card, changes);
  editor.trimmer?.updateRecommendationCopy(index, changes);
}

/** The bound as typed. The field shows tenths: until it is changed, the exact time stays. */
function boundOf(editor: EditorState, key: Bound): number {
  const exact = editor.p[key];
  const typed = Number(fieldOf(editor, key)?.value ?? exact);
  return typed === Number(exact.toFixed(1)) ? exact : tenth(typed);
}

function takeRange(editor: EditorState): boolean {
  const { p } = editor;
  // An emptied field is about to be typed in, and doesn't mean the source's first second.
  if (fieldOf(editor, 'start')?.value === '') return false;
  const start = boundOf(editor, 'start');
  const end = boundOf(editor, 'end');
  if (start === p.start && end === p.end) return true;
  const most = longest(editor);
  if (!(start >= 0 && end <= most + 0.05 && thousandth(end - start) >= 0.5)) return false;
  const range = { start, end: Math.min(most, end) };
  const moved = { ...p, ...range, cuts: keptAfterMove(p, range) };
  sanitizeProjectCuts(moved);
  if (thousandth(shortSeconds(moved)) > LONGEST_SECONDS - 0.1) return false;
  editor.beginTrimEdit();
  editor.edgesMoved = true;
  const { cuts, autoSilence, silenceAnalysis } = moved;
  Object.assign(p, range, { cuts, autoSilence, silenceAnalysis });
  editor.finishTrimEdit();
  const output = editor.find('#export-quick-len');
  if (output) output.textContent = lengthText(p);
  return true;
}

/** Tells whether the finished file is still what the project would render. */
export function paintStaleness(editor: EditorState): void {
  const isStale = isOutdated(editor);
  const note = editor.find('#export-quick-dirty');
  if (note) note.hidden = !isStale;
  const goOn = editor.find<HTMLButtonElement>('[data-edit="workflow-export"]');
  if (goOn) goOn.disabled = isStale;
}

export function isOutdated({ exportRecord, p }: EditorState): boolean {
  return exportRecord !== undefined && exportRecord.renderKey !== editorRenderKey(p);
}

/** Moves a bound by a `step` such as "start:-0.5". The other bound gives way, so that half a second remains. */
function stepBound(editor: EditorState, step: string): void {
  const [key, seconds] = step.split(':');
  const most = longest(editor);
  let start = boundOf(editor, 'start');
  let end = boundOf(editor, 'end');
  const moved = clamp(tenth((key === 'start' ? start : end) + Number(seconds)), 0, most);
  if (key === 'start') {
    start = moved;
    if (end <= start + 0.4) end = Math.min(most, tenth(start + 0.5));
  } else {
    end = moved;
    if (start >= end - 0.4) start = Math.max(0, tenth(end - 0.5));
  }
  for (const [id, value] of Object.entries({ start, end })) {
    const field = fieldOf(editor, id);
    if (field) field.value = value.toFixed(1);
  }
  applyQuickEdits(editor);
}

function clearHeadline(editor: EditorState): void {
  const field = fieldOf(editor, 'headline');
  if (!field) return;
  field.value = '';
  applyQuickEdits(editor);
  field.focus();
}

export const quickEditClicks: EditorClick[] = [
  { attribute: 'data-export-step', run: stepBound },
  {
    attribute: 'data-export-headline',
    async run(editor, value) {
      const { headline } = editor.p;
      await editor.runAiTitleRecommendation({ rerecommend: value === 'rerec', forceShared: true });
      if (editor.p.headline !== headline) tellOrigin(editor, 'headline');
    },
  },
  { attribute: 'data-export-clear', word: 'headline', run: clearHeadline },
];

/** The fields of the result sheet, but for the colour of captions, which has a row of its own. */
export const quickEditFields: EditorField[] = [
  {
    field: '.export-quick-edit :is(input:not([type="number"]), textarea):not([data-caption-color-input])',
    run: editor => editor.applyExportQuickEdits(),
  },
];

/** Those of the range act once they are left: "2", on its way to "29.5", would drop the cuts behind it. */
export const quickRangeFields: EditorField[] = [
  { field: '.quick-range input', run: editor => editor.applyExportQuickEdits() },
];
