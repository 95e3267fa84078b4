/*
 * Draws the caption tab from the project and takes back what is typed, ticked or clicked in it.
 * Handlers write to the same project object that the markup is read from, and then report the
 * change. Typing must not repaint the panel, since that would replace the field in use, so the
 * counter, the switches and the help text are updated in place. Corrections of single timed lines
 * go another way: they are taken when the field is left, and are refused while the editor is at
 * work.
 */
import { canShowSubtitles, hasTimedSubtitles, turnedLines, typedCaption } from '../../language/display-texts';
import { sourceLanguage, sourceLanguageOptions } from '../../language/language-policy';
import { captionPreset } from '../../model/templates';
import { layoutDesign } from '../../render/frame/layout-design';
import { emphasisControls } from '../../render/text/caption-emphasis';
import { captionStyleQuickControls } from '../../render/text/text-controls';
import { html, type Markup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { keptSegments, linesHeard } from '../../timeline/kept-time';
import { setCorrectedLines } from '../cards/apply-card';
import { hideCardsAsClip, hideSubtitles } from '../cards/card-list';
import { isAtWork } from '../core/busy';
import { changedInPlace } from '../core/changed';
import type { Editable } from '../core/context';
import { checkRow, fold, hasFixedPlaces } from '../core/panel-parts';
import type { EditorClick, EditorField, EditorState } from '../core/state';
import { tellStatus } from '../core/status-line';
import { commentaryCard, headlineCard } from '../headlines/copy-panel';
import { hiddenLineNotice, voiceRow } from '../sound/voice-dialog';
import { editSubtitleCue, subtitleCueControls } from '../subtitles/cue-edit';
import { languageFold, languageStatus } from '../subtitles/language-panel';
import { segmentLabelBox } from './segment-label-box';

/**
 * Limits what is typed, and stands in the counter. The browser doesn't shorten a longer text that
 * is already stored, so such a caption can show 130/120.
 */
const CAPTION_LENGTH = 120;

/** The caption tab: headline, subtitles and commentary; then, folded, what is chosen once and left alone. */
export function captionPanel(editor: EditorState): Markup {
  const { p, context, icon } = editor;
  const template = captionPreset(p.style);
  const design = layoutDesign(template);
  const isFixed = hasFixedPlaces(editor);
  // The label box is offered from two cuts on. It also stays in reach while showSegmentLevel is
  // set, even if the cuts have since come down to one.
  const isJoined = (p.cuts?.length ?? 0) > 1 || p.showSegmentLevel;
  // Lines that are being corrected stay in reach when a caption is typed in between.
  const showsCues = p.autoSubtitles || editor.find('.subtitle-cue-editor') !== null;
  // The creator's own colour comes first, then the template's, unless the places are fixed. The
  // result goes to the controls in a copy of the project, so showing a template's colour doesn't
  // store it as a choice.
  const captionEmphasisColor = p.captionEmphasisColor || (isFixed ? undefined : template.layout?.emphasisColor);
  return html`
    ${returnBar(editor)}
    ${editor.copyTargetTabsMarkup()}
    ${headlineCard(editor)}
    ${subtitleCard(editor)}
    ${commentaryCard(editor)}
    <div class="folds">
      ${isJoined && segmentLabelBox(editor)}
      ${fold('caption-style', '자막 글자 스타일', captionStyleQuickControls(p, design.captionY * 100, template, design, { hasFixedPlaces: isFixed }))}
      ${template.layout && !isFixed && channelFold(editor)}
      ${
        context.onScript &&
        html`<button type="button" class="row script-link-button" data-edit="script">${icon('document')}대본에서 문장 가져오기${icon('chevron')}</button>`
      }
      ${voiceRow(editor)}
      ${languageFold(editor)}
      ${languageStatus(editor)}
      ${subtitleCueControls({ ...p, autoSubtitles: showsCues })}
      ${fold('emphasis', '자막 단어 강조', emphasisControls({ ...p, captionEmphasisColor }))}
      ${linesOf(p).length > 0 && !editor.isYoutube && fold('speech', '음성 자막 다시 만들기', speechTool(editor), { isOpen: editor.analyzing })}
    </div>`;
}

/**
 * Counts lines from anywhere in the source, unlike linesOf. When the cut holds none of them, the
 * switch and the correction button are still offered, together with the tool that makes new
 * subtitles.
 */
const hasCues = ({ p }: EditorState) => Boolean(p.subtitleCues?.length);

/** The subtitles that the clip plays; those of other parts of the source don't count. */
const linesOf = (p: Editable) => linesHeard(p.subtitleCues ?? [], keptSegments(p));

/**
 * The bar is left out once the creator is back on the tab that the jump started from.
 */
function returnBar({ jumpedFromTab, tab }: EditorState): Markup | false {
  if (!jumpedFromTab || jumpedFromTab === tab) return false;
  return html`
    <div class="return-bar">
      <span>이전 편집 탭에서 이동했어요</span>
      <button type="button" class="button small" data-edit="return-prev-tab">← 이전 화면으로 돌아가기</button>
    </div>`;
}

/**
 * The speech tool stands here while the clip has no lines, and in the fold at the end of the panel
 * once it has some. The two conditions exclude each other, which keeps the tool's ids unique on
 * the page.
 */
function subtitleCard(editor: EditorState): Markup {
  const { p } = editor;
  return html`
    <section class="text-card" aria-labelledby="subtitle-card">
      <h3 id="subtitle-card">하단 자막 내용 <small id="caption-count">${captionCount(p.caption)}</small></h3>
      ${checkRow(
        html`id="edit-hide-subtitles"`,
        p.hideSubtitles,
        html`🙈 자막 안 보이게 하기 <small>(인식 글자가 안 맞을 때 영상·목소리만 유지)</small>`,
      )}
      ${hasCues(editor) && checkRow(html`id="edit-auto-subtitles"`, p.autoSubtitles, '음성 시간에 맞춰 AI 자막 표시')}
      <textarea id="edit-caption" rows="2" maxlength="${CAPTION_LENGTH}" aria-label="쇼츠 자막"
        placeholder="영상 하단에 표시할 자막 문구를 적어주세요.&#10;줄바꿈도 그대로 적용돼요.">${p.caption}</textarea>
      <p id="caption-help" class="help">${captionHelp(p)}</p>
      ${hasCues(editor) && html`<button type="button" class="button wide" data-edit="edit-subtitle-srt">📝 시간별 대사 자막 교정 (전체 대사 보기)</button>`}
      ${!linesOf(p).length && !editor.isYoutube && speechTool(editor)}
    </section>`;
}

/**
 * A project without a caption counts as 0. The length is that of the string, in the same units as
 * maxlength, so line breaks count and an emoji takes two or more.
 */
const captionCount = (caption = '') => `${caption.length}/${CAPTION_LENGTH}`;

/**
 * Used for the first painting and again by showSwitches, so that both give the same sentence for
 * the same state.
 */
const captionHelp = (p: Editable) =>
  hasTimedSubtitles(p)
    ? '시간표 자막을 사용 중입니다. 직접 입력하면 수동 고정 자막으로 바뀝니다.'
    : '이 문구가 선택한 구간 전체에 표시돼요.';

function channelFold({ p }: EditorState): Markup {
  // An empty name comes back as the default one, which the label describes as hidden too. Clearing
  // the field and leaving the default therefore mean the same to the creator.
  const name = p.channelName || '내 채널';
  return fold(
    'channel',
    '채널 표시',
    html`
      <label for="edit-channel">채널 표시 (비우거나 내 채널이면 숨김)</label>
      <input type="text" id="edit-channel" maxlength="40" value="${name}">`,
    { value: name },
  );
}

/** The tool that makes subtitles from speech. Where the clip has none yet, this is the next thing to do. */
function speechTool(editor: EditorState): Markup {
  const { p, analyzing, captionStatus } = editor;
  // One button serves both actions, so an analysis that is running can be stopped but not started
  // a second time from here.
  const [action, name] = analyzing
    ? ['stop-caption-asr', '음성 자막 분석 중지']
    : ['caption-asr', 'Whisper로 대사 자막 만들기'];
  // A message about the analysis goes before the description of the present timing, which returns
  // when captionStatus is empty.
  return html`
    <div class="caption-asr-tool">
      <label class="select-row" for="edit-asr-language">자막 음성 언어
        <select id="edit-asr-language">${sourceLanguageOptions(p.aiLanguage)}</select></label>
      <button type="button" class="button wide" data-edit="${action}">${name}</button>
      <p id="caption-asr-status" class="help" role="status">${captionStatus || timingOf(editor)}</p>
    </div>`;
}

function timingOf({ p }: EditorState): string {
  const lines = linesOf(p);
  // The order matters: one line with words is enough for the first answer, even if four others
  // have none. An empty list of words counts as none.
  if (lines.some(({ words }) => words?.length)) return 'Whisper 단어 시간표 사용 중';
  if (lines.length) return '문장 시간표 사용 중 · 단어 강조 시간은 추정';
  return '선택 구간의 음성을 폰에서 인식해 말하는 시간에 맞춰 표시합니다.';
}

// One line of the timed subtitles

function toggleLine(editor: EditorState, index: number): void {
  const { subtitleCues = [] } = editor.p;
  const cue = subtitleCues[index];
  // This also catches an index that isn't in the list, such as NaN from a broken attribute. The
  // call of with() below would throw for an index past the end.
  if (!cue || isAtWork(editor)) return;
  // A line that is shown again gets undefined, not false, the same as one that was never hidden.
  // The changed line goes into a new list, and the old list stays as it was.
  const hidden = cue.hidden ? undefined : true;
  setCorrectedLines(editor, subtitleCues.with(index, { ...cue, hidden }));
  const notice = hiddenLineNotice(editor) ?? '영상·목소리는 유지하고 이 줄 자막만 숨겼어요.';
  editor.toast(hidden ? notice : '이 줄 자막을 다시 표시해요.');
}

function correctLine(editor: EditorState, field: HTMLInputElement | HTMLTextAreaElement): void {
  const { p } = editor;
  // Without data-cue-word the field holds a whole line. Word 0 is a valid word, so the checks
  // below compare with undefined instead of testing for truth.
  const { cueIndex, cueWord } = field.dataset;
  const index = Number(cueIndex);
  const wordIndex = cueWord === undefined ? undefined : Number(cueWord);
  // Puts the stored text back into the field, or nothing if the line or word is gone. It reads the
  // project when called, not when the field was left.
  const showCurrent = () => {
    const cue = p.subtitleCues?.[index];
    field.value = (wordIndex === undefined ? cue?.text : cue?.words?.[wordIndex]?.text) ?? '';
  };
  // What was typed is dropped here, so the field must not go on showing it as if it had been
  // taken.
  if (isAtWork(editor)) {
    showCurrent();
    return;
  }
  // If editSubtitleCue throws, setCorrectedLines isn't reached and the stored lines remain. The
  // creator gets the reason, and the field its former text.
  try {
    const correction = wordIndex === undefined ? { text: field.value } : { wordIndex, wordText: field.value };
    setCorrectedLines(editor, editSubtitleCue(p, index, correction).subtitleCues ?? []);
  } catch (error) {
    editor.toast(messageOf(error, '자막을 고치지 못했어요.'));
    showCurrent();
    return;
  }
  tellStatus(editor, '원문 교정을 반영했어요. 원래 말한 시간은 유지됩니다.');
}

/**
 * The value of the attribute reaches run as a string, hence the conversions to a number.
 */
export const captionClicks: EditorClick[] = [
  { attribute: 'data-hide-cue-index', run: (editor, index) => toggleLine(editor, Number(index)) },
  {
    attribute: 'data-play-cue-index',
    run(editor, value) {
      const index = Number(value);
      const cue = editor.p.subtitleCues?.[index];
      if (!cue) return;
      const { start, end, text } = cue;
      // The index is part of the key, so two lines with the same text and times are still told
      // apart.
      editor.playSingleCueLine({ key: `caption-cue:${index}`, start, end, text, captionCueIndex: index });
    },
  },
  {
    attribute: 'data-edit',
    word: 'toggle-hide-subtitles',
    run(editor) {
      hideSubtitles(editor, !canShowSubtitles(editor.p));
      editor.renderControls();
    },
  },
];

/**
 * The project is brought up to date before showSwitches, which reads it. Typing anything but white
 * space lifts the hiding, or the creator would type without seeing a result; clearing the field
 * leaves the hiding as it is.
 */
function typeCaption(editor: EditorState, caption: string): void {
  const { p, find } = editor;
  Object.assign(p, typedCaption(p, caption));
  if (caption.trim()) p.hideSubtitles = false;
  hideCardsAsClip(editor);
  showSwitches(editor);
  const counter = find('#caption-count');
  if (counter) counter.textContent = captionCount(caption);
  changedInPlace(editor, 'look');
}

/**
 * Needed because typing and ticking change both switches without a repaint. The switch for timed
 * lines is missing when there are no cues, so each element is looked for first.
 */
function showSwitches({ p, find }: EditorState): void {
  const [hidden, timed] = [
    find<HTMLInputElement>('#edit-hide-subtitles'),
    find<HTMLInputElement>('#edit-auto-subtitles'),
  ];
  // Setting checked from code fires no input event, so this doesn't set off the rows below again.
  if (hidden) hidden.checked = Boolean(p.hideSubtitles);
  if (timed) timed.checked = Boolean(p.autoSubtitles);
  const help = find('#caption-help');
  if (help) help.textContent = captionHelp(p);
}

export const captionInputs: EditorField<HTMLInputElement>[] = [
  {
    field: '#edit-caption-emphasis',
    run(editor, { value }) {
      // A value outside the three known ones leaves the setting as it was.
      if (value === 'off' || value === 'spoken' || value === 'keywords') editor.p.captionEmphasis = value;
      changedInPlace(editor, 'look');
    },
  },
  {
    field: '#edit-caption-color',
    run(editor, { value }) {
      editor.p.captionEmphasisColor = value;
      changedInPlace(editor, 'look');
    },
  },
  {
    field: '#edit-caption-keywords',
    run(editor, { value }) {
      editor.p.captionKeywords = value;
      changedInPlace(editor, 'look');
    },
  },
  {
    field: '#edit-asr-language',
    run(editor, { value }) {
      editor.p.aiLanguage = sourceLanguage(value);
    },
  },
  { field: '#edit-hide-subtitles', run: (editor, box) => hideSubtitles(editor, box.checked, { silent: true }) },
  {
    field: '#edit-auto-subtitles',
    run(editor, box) {
      Object.assign(editor.p, turnedLines(box.checked));
      // Turning timed lines on also lifts the hiding, as they would otherwise stay out of sight.
      // Turning them off doesn't touch it.
      if (box.checked) editor.p.hideSubtitles = false;
      hideCardsAsClip(editor);
      showSwitches(editor);
      changedInPlace(editor, 'look');
    },
  },
  { field: '#edit-caption', run: (editor, field) => typeCaption(editor, field.value) },
  {
    field: '#edit-channel',
    run(editor, { value }) {
      // Stored as typed, even when empty: channelFold fills in the default name at the next
      // painting, not under the creator's cursor.
      editor.p.channelName = value;
      changedInPlace(editor, 'look');
    },
  },
];

/** The field of one subtitle line or word, which is taken when it is left. */
export const lineField: EditorField<HTMLInputElement | HTMLTextAreaElement> = {
  field: '[data-cue-index]',
  run: correctLine,
};
