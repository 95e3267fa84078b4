/*
 * Turns the creator's voice settings into the dialog's markup and an engine's progress into a line
 * of text. It keeps no state and attaches no listeners: the `data-dub` attributes are the hooks by
 * which a caller finds buttons and fields. The dialog starts with an empty status and alert, a
 * hidden player and a disabled apply button, so the caller has to fill and enable these once a
 * voice exists.
 */
import { DISPLAY_LANGUAGES, isTranslationTarget } from '../../language/language-policy';
import type { DubbingEngine, DubbingProgress, TtsVoiceId } from '../../model/sound';
import type { TranslationTarget } from '../../model/translation';
import { html, type Markup, selectOptions } from '../../shared/html';
import { TTS_VOICES } from './dubbing-data';
import { DUBBING_ENGINES } from './dubbing-engines';

/** What the creator has set in the voice dialog. */
export interface DubbingChoice {
  engine: DubbingEngine;
  language: TranslationTarget;
  speaker: TtsVoiceId;
  /** Only the commentary is voiced. */
  keepsSpeech: boolean;
}

/**
 * `hasCommentary` decides whether the commentary option can be used, and `keepsSpeech` whether it
 * is ticked. The two are independent: true for `keepsSpeech` without commentary draws a box that
 * is ticked and disabled.
 */
export function dubbingDialogMarkup(choice: DubbingChoice, hasCommentary: boolean): Markup {
  const { engine, language, speaker, keepsSpeech } = choice;
  // The display languages may include ones that are no translation target; those can't be voiced
  // and are left out.
  const languages = DISPLAY_LANGUAGES.filter(({ id }) => isTranslationTarget(id));
  return html`
    <div class="sheet-head">
      <h2>해설 · 번역 음성 넣기</h2>
      <button type="button" class="icon-button" data-dub="close" aria-label="음성 창 닫기">✕</button>
    </div>
    <p class="lead">원본 소리를 끄거나, 앞부분 재해석 해설만 AI 성우로 읽고 뒤의 원본 대사 목소리는 그대로 살릴 수 있습니다.</p>
    <label class="dubbing-choice">음성 엔진<select data-dub-engine>${selectOptions(DUBBING_ENGINES, engine)}</select></label>
    <label class="dubbing-choice"><span>앞부분 재해석 해설만 더빙 · 원본 대사 목소리 살리기${
      !hasCommentary && ' (먼저 앞부분 해설 대본 생성 필요)'
    }</span><input type="checkbox" data-dub-preserve-orig ${keepsSpeech && 'checked'} ${!hasCommentary && 'disabled'}></label>
    <label class="dubbing-choice">음성 언어<select data-dub-language>${selectOptions(languages, language)}</select></label>
    <label class="dubbing-choice">목소리 톤<select data-dub-voice>${voiceOptions(language, speaker)}</select></label>
    <button type="button" class="button small" data-dub="sample">🔊 Qwen3-TTS 디자인 목소리 샘플 듣기</button>
    <p class="dubbing-note">같은 대본·목소리는 만든 음성을 재사용합니다. Supertonic-2는 첫 사용 시 약 251MB ONNX 모델을 폰에 1회 저장한 뒤 100% 오프라인으로 빠르게 생성합니다.</p>
    <div class="dubbing-end">
      <p role="status"></p>
      <audio controls hidden aria-label="음성 미리듣기"></audio>
      <p role="alert"></p>
      <button type="button" class="button" data-dub="generate">🎙️ 음성 만들기 · 미리듣기</button>
      <button type="button" class="button next" data-dub="apply" disabled>이 목소리 적용</button>
    </div>
    <button type="button" class="button small dubbing-original" data-dub="original">원본 소리로 되돌리기</button>
    <p class="dubbing-note">적용 후 새 영상을 만들어 저장하세요. 이전 완성 영상은 바뀌지 않습니다.</p>`;
}

/**
 * Each voice is offered for every language; the language only changes labels. For "en" both Aiden
 * and Ryan are marked as recommended, for "ko" only Sohee.
 */
export function voiceOptions(language: TranslationTarget, speaker: TtsVoiceId): Markup {
  const voices = TTS_VOICES.map(({ id, name, native }) => ({
    id,
    name: native === language ? `${name} · 이 언어 권장` : name,
  }));
  return selectOptions(voices, speaker);
}

/** The status lines of each engine: while it is called, and once it is at work. */
const synthesizing: Record<DubbingEngine, { begins: string; works: string }> = {
  qwen: { begins: 'Qwen3-TTS(Modal GPU)에서 고품질 음성 생성 중…', works: 'Qwen3-TTS 음성 합성 중…' },
  supertonic: {
    begins: '폰 AI 신경망(Supertonic-2)으로 고음질 합성 중…',
    works: '폰 AI 신경망(Supertonic-2) 음성 합성 중…',
  },
  ondevice: { begins: '폰 내장 음성으로 합성하는 중…', works: '폰 내장 음성으로 합성하는 중…' },
};

export const beginMessage = (engine: DubbingEngine): string => synthesizing[engine].begins;

/**
 * A queued request reads the same for all engines. Any phase other than the two named ones falls
 * through to the elapsed time: 12 seconds and 3 sentences give "음성 생성 중 · 12초 경과 · 3문장".
 */
export function progressMessage(engine: DubbingEngine, progress: DubbingProgress): string {
  const { phase, elapsedSeconds = 0, metrics } = progress;
  if (phase === 'queued') return 'Qwen3-TTS 서버 차례를 기다리는 중…';
  if (phase === 'synthesizing') return synthesizing[engine].works;
  // A count of zero is left out just like a missing one.
  const sentences = metrics?.sentences ? ` · ${metrics.sentences}문장` : '';
  return `음성 생성 중 · ${elapsedSeconds}초 경과${sentences}`;
}
