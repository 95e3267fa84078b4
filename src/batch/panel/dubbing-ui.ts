/*
 * Shows a sheet that gives a clip a Korean voice, and begins the work as soon as it opens. The
 * engine and the voice come from the clip's earlier dubbing, then from the stored preferences,
 * then from defaults. A run dubs the clip while the sheet is open, then closes it and has the
 * video made and saved; a stop or a failure leaves the sheet open for another try. `running` holds
 * the controller of the current run, and `state.borrowedId` names the clip for as long as the
 * sheet is there.
 */
import { defaultTtsVoice, isTtsVoice, TTS_VOICES } from '../../audio/voice/dubbing-data';
import { DUBBING_ENGINES, readVoicePreferences, writeVoicePreferences } from '../../audio/voice/dubbing-engines';
import type { BatchClip } from '../../model/batch-job';
import { followAbort, isAbort, onAbort } from '../../shared/abort';
import { html, type Markup, partOf, selectOptions } from '../../shared/html';
import { dubClip, makeAndSave, revertDubbing } from '../clips/quick-dub';
import { perform } from '../core/panel-lock';
import { locked, type PanelState } from '../core/state';
import { errorMessage } from '../job/production-messages';
import { openSheet } from './dialogs-ui';

const TITLE = '🇰🇷 한국어 더빙으로 바꾸기';
const OTHER_ENGINES = " (서버 연결이 안 되면 위에서 'Supertonic-2' 또는 '폰 내장 TTS'로 바꿔 다시 시도해 보세요.)";

/**
 * Gives undefined for an id that is not in the list, so that the `??` of the callers moves on to
 * the next choice.
 */
const knownEngine = (engine: string | undefined) => DUBBING_ENGINES.find(({ id }) => id === engine)?.id;

function dubbingMarkup({ dubbing }: BatchClip): Markup {
  const stored = readVoicePreferences();
  const engine = knownEngine(dubbing?.engine) ?? stored._engine ?? 'qwen';
  const speaker = dubbing?.speaker ?? stored.ko ?? defaultTtsVoice('ko');
  const voices = TTS_VOICES.map(({ id, name, native }) => ({
    id,
    name: native === 'ko' ? `${name} · 한국어 권장` : name,
  }));
  return html`
    <div class="sheet-head"><h2>${TITLE}</h2><button type="button" class="icon-button" data-qdub="close" aria-label="닫기">✕</button></div>
    <div class="stack">
      <p class="lead">영어·외국어 음성을 자동으로 인식해 한국어로 번역하고, 원본 소리를 끈 뒤 한국어 AI 성우 음성으로 새 영상을 만들어 저장합니다.</p>
      <label class="field">음성 엔진<select name="engine">${selectOptions(DUBBING_ENGINES, engine)}</select></label>
      <label class="field">목소리<select name="speaker">${selectOptions(voices, speaker)}</select></label>
      <p class="status" role="status">준비 중…</p>
      <p class="status error" role="alert"></p>
      <div class="button-line">
        <button type="button" class="button next" data-qdub="start">🎙️ 한국어 더빙 시작</button>
        <button type="button" class="button" data-qdub="stop" hidden>중지</button>
        ${dubbing?.mode === 'translated' && html`<button type="button" class="button" data-qdub="original">원본 소리로 되돌리기</button>`}
      </div>
    </div>`;
}

/** Opens the dialog that dubs a clip into Korean, and starts with the engine and the voice that were used last. */
export function openQuickKoreanDubbing(state: PanelState, clip: BatchClip): void {
  // `borrowedId` is set while a sheet like this one is open, so a second one is refused until the
  // first has closed.
  if (!state.source || locked(state) || state.borrowedId) return;
  const { dialog, signal: closing, close } = openSheet(state, TITLE, dubbingMarkup(clip));
  const button = (word: string) => partOf<HTMLButtonElement>(dialog, `[data-qdub="${word}"]`);
  const engines = partOf<HTMLSelectElement>(dialog, '[name="engine"]');
  const voices = partOf<HTMLSelectElement>(dialog, '[name="speaker"]');
  const status = partOf(dialog, '[role="status"]');
  const failure = partOf(dialog, '[role="alert"]');
  let running: AbortController | undefined;
  state.borrowedId = clip.id;
  // Tied to closing and not to the end of a run, because the sheet outlives a run that failed or
  // was stopped.
  onAbort(closing, () => {
    state.borrowedId = undefined;
  });

  // Derives the controls from the one value, so they cannot disagree with `running`. The focus
  // comes last, since a hidden or disabled button cannot take it.
  function showRunning(controller: AbortController | undefined): void {
    running = controller;
    for (const control of [engines, voices, button('start')]) control.disabled = Boolean(running);
    button('stop').hidden = !running;
    button(running ? 'stop' : 'start').focus();
  }

  async function runQuickDub(): Promise<void> {
    if (running || locked(state)) return;
    const engine = knownEngine(engines.value) ?? 'qwen';
    const speaker = isTtsVoice(voices.value) ? voices.value : defaultTtsVoice('ko');
    // Written before the run, so the choice is remembered even when the dubbing fails.
    writeVoicePreferences({ _engine: engine, ko: speaker });
    // Follows the sheet, so closing it ends the run just as the stop button does.
    const controller = followAbort(closing);
    const { signal } = controller;
    // Messages that arrive after a stop are dropped; they would overwrite the sentence that says
    // it was stopped.
    const onStatus = (message: string) => {
      if (!signal.aborted) status.textContent = message;
    };
    showRunning(controller);
    failure.textContent = '';
    onStatus('1/4 음성 인식 준비 중…');
    try {
      await dubClip(state, clip, { engine, speaker, signal, onStatus });
    } catch (error) {
      // The signal is asked as well as the error, because a step that was cut off may fail with an
      // error of another kind.
      const isStopped = signal.aborted || isAbort(error);
      status.textContent = isStopped ? '한국어 더빙을 중지했어요.' : '';
      if (!isStopped) failure.textContent = errorMessage(error) + (engine === 'qwen' ? OTHER_ENGINES : '');
      button('start').textContent = '🎙️ 다시 시도';
      showRunning(undefined);
      return;
    }
    // Closing comes first, which also ends `signal`. The making that follows is therefore given
    // neither that signal nor a place in the sheet for its progress.
    close();
    await makeAndSave(state, clip.id, '한국어 더빙 영상을 만들어 저장했어요.');
  }

  const presses = {
    close,
    // Just aborts. The catch in `runQuickDub` then writes the message and puts the buttons back.
    stop: () => running?.abort(),
    start: runQuickDub,
    original() {
      close();
      return revertDubbing(state, clip);
    },
  };
  // The "original" button is drawn for a translated clip alone, hence the optional call.
  for (const [word, run] of Object.entries(presses)) {
    dialog.querySelector(`[data-qdub="${word}"]`)?.addEventListener('click', () => perform(state, run));
  }
  void perform(state, runQuickDub);
}
