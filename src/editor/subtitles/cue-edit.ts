/*
 * Corrects single subtitle cues and builds the fields in which that is done. A correction is
 * either one word, the whole line or the Korean translation, and `editSubtitleCue` answers a new
 * project with only that cue replaced. Times are never changed here, and a refused correction
 * throws a sentence before anything is copied. The fields carry the indexes of cue and word as
 * data attributes, and these are the numbers a correction needs to find its target.
 */
import { BILINGUAL_SUBTITLES_ENABLED } from '../../language/language-policy';
import { validateTranslations } from '../../language/subtitle-translation-data';
import type { Project } from '../../model/project';
import type { SubtitleCue, TranscriptWord } from '../../model/transcript';
import { html, type Markup } from '../../shared/html';
import { fold } from '../core/panel-parts';
import './cue-edit.css';

// Recognition mishears names and numbers. What is corrected here keeps the time at which it was said.

type CueCorrection = { wordIndex: number; wordText: string } | { text: string } | { translationKo: string };

/**
 * This and the line limit serve both the checks and the `maxlength` of the fields. The error
 * messages spell the numbers out, so they have to change along with them.
 */
const MAX_WORD_LENGTH = 80;
const MAX_LINE_LENGTH = 2000;
const MAX_KOREAN_LENGTH = 500;

/** A copy with the cue corrected. Fails with a sentence when the correction can't be taken. */
export function editSubtitleCue<Clip extends Project>(project: Clip, index: number, correction: CueCorrection): Clip {
  const { subtitleCues = [] } = project;
  const cue = subtitleCues[index];
  if (!cue) throw new Error('수정할 자막을 찾지 못했어요.');
  // `with` copies the array, so the project that was passed in keeps its old cues. The check above
  // also keeps a bad index from reaching it.
  return { ...project, subtitleCues: subtitleCues.with(index, correctedCue(cue, correction)) };
}

function correctedCue(cue: SubtitleCue, correction: CueCorrection): SubtitleCue {
  // Returns early, because the steps below clear the Korean line that is being set here.
  if ('translationKo' in correction) return withKoreanLine(cue, correction.translationKo.trim());
  const line = 'text' in correction ? withText(cue, correction.text.trim()) : withWord(cue, correction);
  // The Korean line translates what stood there before.
  return { ...line, translationKo: '', translationKoVersion: 0 };
}

/**
 * An empty line is allowed and removes the translation, with version 0. Any other is validated
 * against the cue's text as a list of one, which is why both sides have the id 0.
 */
function withKoreanLine(cue: SubtitleCue, translationKo: string): SubtitleCue {
  if (translationKo) {
    validateTranslations({ translations: [{ id: 0, text: translationKo }] }, [{ id: 0, text: cue.text }], 'ko');
  }
  return { ...cue, translationKo, translationKoVersion: translationKo ? 2 : 0, translationSource: 'manual' };
}

function withText(cue: SubtitleCue, text: string): SubtitleCue {
  if (!text || text.length > MAX_LINE_LENGTH) throw new Error('원문 자막을 1~2,000자로 입력해주세요.');
  // With words the text is put together from them, and their offsets point into it. Replacing the
  // text alone would leave the offsets wrong.
  if (cue.words?.length) throw new Error('단어 시간표 자막은 아래 단어별 입력란에서 수정해주세요.');
  return { ...cue, text, correctionSource: 'manual-srt' };
}

/**
 * Replaces one word and rebuilds the line from all of them, since a longer or shorter word shifts
 * every later offset. The other fields of a word, its times among them, are carried over.
 */
function withWord(cue: SubtitleCue, { wordIndex, wordText }: { wordIndex: number; wordText: string }): SubtitleCue {
  if (!cue.words?.[wordIndex]) throw new Error('수정할 단어를 찾지 못했어요.');
  const corrected = wordText.trim();
  if (!corrected || corrected.length > MAX_WORD_LENGTH) throw new Error('교정할 단어를 1~80자로 입력해주세요.');

  const words: TranscriptWord[] = [];
  let text = '';
  for (const [index, word] of cue.words.entries()) {
    if (text) text += ' ';
    // The offset is read after the space was added. Correcting "ab" in "ab cd" to "abc" gives "abc
    // cd" and moves "cd" from offset 3 to 4.
    const renewed = { ...word, text: index === wordIndex ? corrected : word.text, offset: text.length };
    words.push(renewed);
    text += renewed.text;
  }
  return { ...cue, text, words, spellingCorrected: true };
}

/** Every subtitle line with its words, folded; empty for a project without timed subtitles. */
export function subtitleCueControls({ autoSubtitles, subtitleCues = [] }: Project): Markup {
  // Cues alone aren't enough: with `autoSubtitles` off the panel stays empty even if some are
  // there.
  if (!autoSubtitles || !subtitleCues.length) return html``;
  const help = '이름·숫자를 원본과 비교해 고치세요. 단어를 고쳐도 원래 말한 시간은 유지됩니다.';
  return fold(
    'cues',
    `시간별 자막 교정 · ${subtitleCues.length}개`,
    html`
      <p class="help">${help}${BILINGUAL_SUBTITLES_ENABLED && ' 원문을 고친 구간은 번역을 다시 확인하세요.'}</p>
      <div class="subtitle-cue-editor">${subtitleCues.map(cueFold)}</div>`,
  );
}

/**
 * Offers the words one by one where the cue has them, otherwise the whole line. This matches what
 * `withText` and `withWord` accept.
 */
function cueFold(cue: SubtitleCue, index: number): Markup {
  const { start, end, text, hidden } = cue;
  const content = html`
    <div class="subtitle-cue-tools">
      <button type="button" class="button small" data-play-cue-index="${index}">▶ 이 줄만 듣기 (${start.toFixed(1)}~${end.toFixed(1)}초)</button>
      <button type="button" class="button small" data-hide-cue-index="${index}" aria-pressed="${String(Boolean(hidden))}">${
        hidden ? '👁 자막 다시 표시' : '🙈 이 줄 자막 숨김'
      }</button>
    </div>
    ${cue.words?.length ? wordFields(cue.words, index) : textField(index, 'text', '원문 자막', text, MAX_LINE_LENGTH)}
    ${BILINGUAL_SUBTITLES_ENABLED && textField(index, 'translationKo', '한글 번역', cue.translationKo, MAX_KOREAN_LENGTH)}`;
  return fold(
    `cue-${index}`,
    `${start.toFixed(2)}–${end.toFixed(2)}초 · ${hidden ? '[🙈 숨김] ' : ''}${text}`,
    content,
  );
}

function wordFields(words: readonly TranscriptWord[], cue: number): Markup {
  // Labels count from 1 and data attributes from 0: the second word of the first cue is read out
  // as 1 and 2 but carries 0 and 1.
  const field = ({ start, text }: TranscriptWord, word: number) => html`
    <label>${start.toFixed(2)}초<input type="text" value="${text}" size="${Math.max(2, text.length + 1)}" maxlength="${MAX_WORD_LENGTH}"
      aria-label="${cue + 1}번 자막 ${word + 1}번째 단어 교정" data-cue-index="${cue}" data-cue-word="${word}"></label>`;
  return html`<div class="subtitle-word-fields">${words.map(field)}</div>`;
}

/**
 * `text` has a default because a cue may have no translation yet.
 */
function textField(cue: number, name: 'text' | 'translationKo', label: string, text = '', maxLength: number): Markup {
  return html`
    <label class="subtitle-cue-text">${label}<textarea rows="2" maxlength="${maxLength}" data-cue-index="${cue}" data-cue-field="${name}">${text}</textarea></label>`;
}
