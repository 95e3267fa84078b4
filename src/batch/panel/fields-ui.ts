/*
 * Builds the part of a card in which a clip's range, texts and display choices are edited, as
 * plain markup without listeners. The controls carry their target in data attributes: `data-clip`
 * with `data-field` for the clip, `data-seg-copy` for a segment, and `data-batch-rec-copy` for the
 * chips that recommend a text. `fieldsMarkup` puts the small builders together. Those for segments
 * and for title candidates give false when the clip has nothing to choose from, which leaves their
 * place empty.
 */
import { hasTimedSubtitles } from '../../language/display-texts';
import type { BatchClip } from '../../model/batch-job';
import type { SegmentCopyEntry } from '../../model/segment-copy';
import { formatDuration } from '../../shared/durations';
import { html, type Markup, selectOptions, textareaValue } from '../../shared/html';
import { planningNoteText } from '../job/production-messages';

// The fold of a card in which its range and texts are typed. `off` is "disabled" while the panel is locked.

export type Off = 'disabled' | false;

/**
 * The ids must read as `String` writes the number, since the clip's value is compared in that
 * form: 0.5 becomes "0.5", and a clip without a hold takes "0".
 */
const HOLDS = [
  { id: '0', name: '사용 안 함' },
  { id: '0.5', name: '0.5초' },
  { id: '1', name: '1초' },
  { id: '2', name: '2초' },
];

/**
 * `field` is typed by the clip's own keys, so a name that does not exist there fails to compile
 * instead of yielding an input that changes nothing.
 */
const fieldHook = ({ id }: BatchClip, field: keyof BatchClip, off: Off) =>
  html`data-clip="${id}" data-field="${field}" ${off}`;

/**
 * Missing values have a meaning here: without `showReinterpretation` the lower text counts as
 * shown, and without `hideSubtitles` the captions count as visible.
 */
export function fieldsMarkup(clip: BatchClip, sourceDuration: number, off: Off): Markup {
  const hook = (field: keyof BatchClip) => fieldHook(clip, field, off);
  // Rounds to milliseconds and drops trailing zeros: 12.34567 is shown as 12.346, and 12.5 as 12.5
  // rather than 12.500. `min` and `max` do not keep a number outside them from being typed.
  const time = (field: 'start' | 'end', label: string) =>
    html`<label class="field">${label}<input type="number" inputmode="decimal" min="0" max="${sourceDuration}" step="0.1" value="${Number(clip[field].toFixed(3))}" ${hook(field)}></label>`;
  // Warns that typing here replaces the timed lines, in the case that the clip has them.
  const captionLabel = hasTimedSubtitles(clip)
    ? '시간에 맞춘 AI 자막 사용 중 · 직접 입력하면 수동으로 전환'
    : '자막·대본 문구';
  return html`
    <details class="batch-fold">
      <summary class="unfold">구간·제목·자막 수정</summary>
      <div class="stack">
        <label class="field">쇼츠 제목<input type="text" maxlength="80" value="${clip.title}" ${hook('title')}></label>
        <div class="batch-pair">${time('start', '시작(초)')}${time('end', '끝(초)')}</div>
        <label class="field">끝 화면 유지<select ${hook('endFrameHoldSeconds')}>${selectOptions(HOLDS, String(clip.endFrameHoldSeconds ?? 0))}</select></label>
        <p class="hint batch-help">마지막 음성은 계속 재생하고, 선택한 시간 동안 원본 화면을 유지해요. 새로 만든 영상에 적용됩니다.</p>
        ${segmentCopyEditor(clip, off)}
        ${hookPicker(clip, off)}
        ${copyField('상단 제목', `${clip.id}:shared`, 'headline', clip.headline, hook('headline'), off)}
        ${check('🙈 자막 안 보이게 (글자가 안 맞을 때 숨김)', clip.hideSubtitles, hook('hideSubtitles'))}
        <label class="field">${captionLabel}<textarea rows="2" maxlength="120" ${hook('caption')}>${textareaValue(clip.caption ?? '')}</textarea></label>
        ${check('하단 해설 · 재추천 문구 표시', clip.showReinterpretation !== false, hook('showReinterpretation'))}
        ${copyField('하단 재추천 문구', `${clip.id}:shared`, 'note', clip.reinterpretationNote, hook('reinterpretationNote'), off)}
        <label class="field">구간 메모<textarea rows="2" maxlength="500" placeholder="이 구간을 고른 이유나 편집 메모" ${hook('note')}>${textareaValue(planningNoteText(clip.note))}</textarea></label>
      </div>
    </details>`;
}

/**
 * False and undefined both leave the attribute out, so an unset choice is drawn unchecked.
 */
const check = (label: string, isOn: boolean | undefined, hook: Markup) =>
  html`<label class="check"><input type="checkbox" ${isOn && 'checked'} ${hook}>${label}</label>`;

/**
 * `length` is the longest text the input accepts. The key itself goes into the chips' attribute,
 * so renaming one changes what is read from there.
 */
const copyKinds = {
  headline: { chip: '제목추천', length: 300 },
  note: { chip: '추천문구', length: 100 },
};

/** A text with the two chips that recommend one. `scope` names its clip and segment. */
function copyField(
  label: string,
  scope: string,
  kind: keyof typeof copyKinds,
  value: string | undefined,
  hook: Markup,
  off: Off,
): Markup {
  // For a clip "c1" the shared headline gives "c1:shared:headline:rec" and
  // "c1:shared:headline:rerec"; the note of its second segment gives "c1:1:note:rec".
  const { chip, length } = copyKinds[kind];
  return html`
    <div class="field">
      <div class="batch-copy-row">
        <span>${label}</span>
        <button type="button" class="chip is-active" data-batch-rec-copy="${scope}:${kind}:rec" ${off}>${chip}</button>
        <button type="button" class="chip" data-batch-rec-copy="${scope}:${kind}:rerec" ${off}>재추천</button>
      </div>
      <input type="text" maxlength="${length}" aria-label="${label}" value="${value}" ${hook}>
    </div>`;
}

/**
 * Uses `||`, so an empty label is replaced as well: the first segment without one is called "추천
 * 1".
 */
const nameOf = ({ label }: SegmentCopyEntry, index: number) => label || `추천 ${index + 1}`;

function segmentCopyEditor(clip: BatchClip, off: Off): Markup | false {
  const { id, segmentCopy: segments = [] } = clip;
  // With fewer than two segments there is no difference between texts for each and one for all.
  if (segments.length < 2) return false;
  // Whatever is not "shared", a missing mode included, counts as per segment.
  const mode = clip.segmentCopyMode === 'shared' ? 'shared' : 'per-segment';
  const modes = [
    { id: 'per-segment', name: `추천별 각각 표시 (${segments.map(nameOf).join(' → ')})` },
    { id: 'shared', name: '합본 공통 1개로 표시' },
  ];
  const block = (segment: SegmentCopyEntry, index: number) => {
    const name = nameOf(segment, index);
    // The index is the place in `segmentCopy` at the time of drawing: "1:headline" is the headline
    // of the second segment. After a change of their order the card has to be drawn anew.
    const hook = (field: keyof SegmentCopyEntry) => html`data-clip="${id}" data-seg-copy="${index}:${field}" ${off}`;
    return html`
      <section class="stack batch-segment">
        <h4>🎯 ${name} (${formatDuration(segment.start)}~${formatDuration(segment.end)})</h4>
        ${copyField(`${name} 상단 제목`, `${id}:${index}`, 'headline', segment.headline, hook('headline'), off)}
        ${check(`${name} 하단 해설 표시`, segment.showReinterpretation !== false, hook('showReinterpretation'))}
        ${copyField(`${name} 하단 해설 문구`, `${id}:${index}`, 'note', segment.reinterpretationNote, hook('reinterpretationNote'), off)}
      </section>`;
  };
  // The shared headline and note stay in the card in both modes, because `fieldsMarkup` draws them
  // regardless; the mode decides just about the blocks of the segments.
  return html`
    <label class="field">추천별 제목·하단 해설 표시 방식<select ${fieldHook(clip, 'segmentCopyMode', off)}>${selectOptions(modes, mode)}</select></label>
    ${mode === 'per-segment' && segments.map(block)}`;
}

function hookPicker(clip: BatchClip, off: Off): Markup | false {
  const { hookCandidates: hooks = [], hookSource, headline = '' } = clip;
  if (!hooks.length) return false;
  // A missing source is described like one taken from the transcript.
  const [kind, origin] =
    hookSource === 'server-generated'
      ? ['추천 제목 후보', '대본을 바탕으로 작성한 제목 후보입니다. 원본 내용과 맞는지 확인해주세요.']
      : ['원문 후킹 문장', '음성 인식 원문에서 고른 문구입니다. 새로 쓴 멘트가 아닙니다.'];
  // The sentence serves as its own id, so the chosen value can be stored as the headline directly.
  const choices = hooks.map(hook => ({ id: hook, name: hook }));
  // When the headline is none of the candidates, a disabled option is selected in front of them.
  // Without it the browser would show the first candidate as if it had been chosen.
  return html`
    <details class="batch-fold">
      <summary class="unfold">${kind} ${hooks.length}개에서 고르기</summary>
      <div class="stack">
        <p class="hint">${origin} 제목은 최대3줄로 표시하고 넘치면 …로 줄입니다.</p>
        <label class="field">상단에 넣을 후킹 문장<select aria-label="원문 후킹 문장 선택" ${fieldHook(clip, 'headline', off)}>
          ${!hooks.includes(headline) && html`<option value="" selected disabled>직접 입력한 제목 사용 중</option>`}
          ${selectOptions(choices, headline)}
        </select></label>
      </div>
    </details>`;
}
