/*
 * Builds a modal dialog that makes a synthetic voice for a project, plays it and hands the change
 * to its caller. It works on a snapshot taken at opening: generating turns the snapshot and the
 * controls into a dubbed copy with its voice, and applying stores that voice before the project is
 * told of it. The closures share one run and one result, and a changed control discards both.
 * Before an edit, and again after a generation, the live project is compared with the snapshot,
 * because a voice made for other texts or cuts must not be applied.
 */
import { switchedOff, translateDisplayText } from '../../language/display-translation';
import { isTranslationTarget } from '../../language/language-policy';
import type { Project } from '../../model/project';
import type { DubbingAsset, DubbingGenerator } from '../../model/sound';
import type { Translate, TranslationTarget } from '../../model/translation';
import { isAbort } from '../../shared/abort';
import { closeAlone } from '../../shared/dialog';
import { partOf, setMarkup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { defaultTtsVoice, isTtsVoice, TTS_VOICES } from './dubbing-data';
import {
  DUBBING_ENGINES,
  dubbingGenerator,
  engineHere,
  readVoicePreferences,
  writeVoicePreferences,
} from './dubbing-engines';
import { beginMessage, type DubbingChoice, dubbingDialogMarkup, progressMessage, voiceOptions } from './dubbing-markup';
import { isCommentary, keepsOriginalSpeech, speaksLanguage, withSourceSound } from './dubbing-project';
import { prepareDubbing, storeDubbing } from './dubbing-store';
import './dubbing-ui.css';

/** What the dialog changes in a project. */
type DubbingChange = Pick<Project, 'dubbing'> &
  Partial<Pick<Project, 'outputLanguage' | 'aiLanguage' | 'displayTranslation' | 'bgm'>>;

interface OpenDubbingOptions {
  /** The element that the dialog is put into; the page's body when absent. */
  parent?: HTMLElement;
  /**
   * Asked again before each edit and after a generation, so it has to answer with the project as
   * it is at that moment.
   */
  getProject(): Project;
  /** A key that stays the same as long as a project would render the same. */
  renderKey(project: Project): string;
  /** Stores the change and repaints. A failure is shown in the dialog, which stays open. */
  onApply(change: DubbingChange): Promise<void>;
  /** The translator of this device. */
  translate: Translate;
  /** The studio server's client. */
  dubWithServer: DubbingGenerator;
  /** Aborting it closes the dialog. */
  signal?: AbortSignal;
}

export interface DubbingDialog {
  readonly dialog: HTMLDialogElement;
  /**
   * Ends a generation under way and removes the element; a second call does nothing.
   */
  close(): void;
}

/**
 * Starts with a space because it is joined directly to the end of an error message.
 */
const SERVER_HINT = " (오프라인 생성이 필요하면 위 음성 엔진에서 '폰 내장 TTS'를 선택해주세요.)";

/** The dialog in which a voice is made, heard and applied. It renders nothing: the next export speaks with the voice. */
export function openDubbing(options: OpenDubbingOptions): DubbingDialog {
  const { parent = document.body, getProject, renderKey, onApply, translate, dubWithServer } = options;
  // A deep copy, so that edits made to the live project meanwhile cannot slip into a dubbing that
  // is half done.
  const source = structuredClone(getProject());
  const openedAs = renderKey(source);
  // One signal removes every listener of the dialog, and once aborted it also marks the dialog as
  // closed.
  const listeners = new AbortController();
  const { signal } = listeners;
  /** The generation under way; any change ends it. */
  let run: AbortController | undefined;
  // Set only when a generation has fully succeeded. The project and the voice belong together and
  // are applied as a pair.
  let result: { project: Project; voice: DubbingAsset } | undefined;

  const dialog = document.createElement('dialog');
  dialog.className = 'sheet dubbing-dialog';
  dialog.ariaLabel = '해설 · 번역 음성 넣기';
  // The parts below are looked up in this markup, so it has to be in place first.
  setMarkup(dialog, dubbingDialogMarkup(firstChoice(source), Boolean(source.subtitleCues?.some(isCommentary))));
  const part = <Part extends HTMLElement>(selector: string) => partOf<Part>(dialog, selector);
  const engine = part<HTMLSelectElement>('[data-dub-engine]');
  const keepsSpeech = part<HTMLInputElement>('[data-dub-preserve-orig]');
  const language = part<HTMLSelectElement>('[data-dub-language]');
  const speaker = part<HTMLSelectElement>('[data-dub-voice]');
  const generate = part<HTMLButtonElement>('[data-dub="generate"]');
  const apply = part<HTMLButtonElement>('[data-dub="apply"]');
  const player = part<HTMLAudioElement>('audio');
  const status = part('[role="status"]');
  const problem = part('[role="alert"]');

  // Reads the controls at the moment of the call. A value that is not known falls back: the
  // language to Korean, the engine to 'qwen', the speaker to the default voice of the language. A
  // ticked but disabled box counts as not ticked.
  const choice = (): DubbingChoice => {
    const to = isTranslationTarget(language.value) ? language.value : 'ko';
    return {
      engine: DUBBING_ENGINES.find(({ id }) => id === engine.value)?.id ?? 'qwen',
      language: to,
      speaker: isTtsVoice(speaker.value) ? speaker.value : defaultTtsVoice(to),
      keepsSpeech: keepsSpeech.checked && !keepsSpeech.disabled,
    };
  };

  function play(address: string): Promise<void> {
    silence();
    player.src = address;
    player.hidden = false;
    return player.play();
  }

  function silence(): void {
    player.pause();
    // The address has to be read before the attribute is removed. For the path of a sample, which
    // is no object URL, revoking does nothing.
    URL.revokeObjectURL(player.src);
    player.removeAttribute('src');
    // Removing the attribute alone does not unload the media; the element lets go of it with this
    // call.
    player.load();
    player.hidden = true;
  }

  /** Stops what is under way and forgets the voice that was made. */
  function reset(): void {
    // The ended run notices its aborted signal and writes nothing more, so the fields cleared
    // below stay cleared.
    run?.abort();
    run = undefined;
    result = undefined;
    silence();
    generate.disabled = false;
    apply.disabled = true;
    status.textContent = '';
    problem.textContent = '';
  }

  // The id tells apart two projects that would render the same; the key notices an edit to this
  // one.
  function isStale(): boolean {
    const now = getProject();
    return now.id !== source.id || renderKey(now) !== openedAs;
  }

  // Leaves the result alone, so a voice that was made can still be applied after a sample was
  // heard.
  async function playSample(): Promise<void> {
    const { speaker } = choice();
    const name = TTS_VOICES.find(({ id }) => id === speaker)?.name;
    status.textContent = `Qwen3-TTS 디자인 샘플(${name})을 재생합니다.`;
    problem.textContent = '';
    try {
      await play(`assets/tts-samples/${speaker}.mp3`);
    } catch (error) {
      // A browser rejects with this name when it finds nothing playable at the address. Other
      // rejections, such as a play that was interrupted by the next one, leave the player and the
      // status as they are.
      if (!(error instanceof DOMException && error.name === 'NotSupportedError')) return;
      silence();
      status.textContent = '이 목소리의 샘플은 앱에 들어 있지 않아요.';
    }
  }

  async function makeVoice(): Promise<void> {
    reset();
    const thisRun = new AbortController();
    run = thisRun;
    // Drops messages that arrive after the run has ended, which would otherwise overwrite the
    // status of a newer one.
    const say = (message: string) => {
      if (!thisRun.signal.aborted) status.textContent = message;
    };
    // Has to follow the reset, which enables the button.
    generate.disabled = true;
    say('대본을 준비하는 중…');
    const chosen = choice();
    // Turns true only once the engine is asked, so a failure before that, for example in the
    // translation, does not send the creator to another engine.
    let hasWayOut = false;
    try {
      const synthesize = dubbingGenerator(chosen.engine, { dubWithServer, onStatus: say });
      const project = await projectToDub(source, chosen, { translate, signal: thisRun.signal, onProgress: say });
      const speaking = engineHere(chosen.engine);
      say(beginMessage(speaking));
      const voice = await prepareDubbing(project, {
        signal: thisRun.signal,
        generate(...request) {
          // Only a phone has a voice of its own.
          hasWayOut = chosen.engine === 'qwen' && engineHere('ondevice') === 'ondevice';
          return synthesize(...request);
        },
        onProgress: progress => say(progressMessage(speaking, progress)),
      });
      if (thisRun.signal.aborted) return;
      // Caught below, where the message is shown like that of a failed generation. The result
      // stays unset and nothing can be applied.
      if (isStale()) throw new Error('편집 내용이 바뀌었어요. 다시 열어주세요.');
      result = { project, voice };
      apply.disabled = false;
      const isSourceHeard = keepsOriginalSpeech(project);
      say(
        `음성을 들어보고 적용하세요. 원본 ${isSourceHeard ? '대사 목소리는 그대로 들려요' : '소리는 새 완성본에서 꺼집니다'}.`,
      );
      // A phone may refuse to play without a tap; the player's own button is there.
      play(URL.createObjectURL(voice.blob)).catch(() => undefined);
    } catch (error) {
      if (thisRun.signal.aborted) return;
      say('');
      // A cancellation that did not come from this run's own signal clears the status but is not
      // shown as a problem.
      if (isAbort(error)) return;
      problem.textContent = hasWayOut
        ? messageOf(error, 'Qwen3-TTS 서버에 연결하지 못했어요.') + SERVER_HINT
        : messageOf(error, '음성을 만들지 못했어요. 다시 시도해주세요.');
    } finally {
      // An ended run must not touch the button, since a newer run may have disabled it.
      if (!thisRun.signal.aborted) generate.disabled = false;
    }
  }

  async function applyVoice(): Promise<void> {
    // Kept aside because a changed control can clear the shared result while the steps below are
    // waiting.
    const accepted = result;
    if (!accepted) return;
    const { project, voice } = accepted;
    const { outputLanguage, aiLanguage, displayTranslation } = project;
    // The key ties the project to the stored voice, so it is added only now that the voice is
    // accepted.
    const dubbing = project.dubbing && { ...project.dubbing, key: voice.key };
    apply.disabled = true;
    let replaced: DubbingAsset | undefined;
    try {
      // The voice goes first, so the project never names a key that is not stored yet. The voice
      // that it displaces is kept for putting back if the project cannot be saved.
      replaced = await storeDubbing(voice);
      await onApply({ outputLanguage, aiLanguage, displayTranslation, dubbing });
      writeVoicePreferences({ [voice.language]: voice.speaker });
      close();
    } catch (error) {
      // The project goes on speaking with the voice that it had.
      if (replaced) await storeDubbing(replaced).catch(() => undefined);
      // The dialog has been closed or changed since, so this failure no longer concerns what it
      // shows.
      if (result !== accepted) return;
      fail(error);
      apply.disabled = false;
    }
  }

  async function revert(): Promise<void> {
    try {
      // The snapshot can be used here because the caller has just checked that the live project
      // still matches it.
      await onApply(withSourceSound(source));
      close();
    } catch (error) {
      fail(error);
    }
  }

  function fail(error: unknown): void {
    problem.textContent = messageOf(error, '음성 설정을 저장하지 못했어요. 다시 시도해주세요.');
  }

  // These actions touch the project and run only after the check for staleness; closing and
  // samples go without it.
  const edits: Record<string, () => Promise<void>> = { generate: makeVoice, apply: applyVoice, original: revert };

  async function act(action: string | undefined): Promise<void> {
    if (action === 'close') return close();
    if (action === 'sample') return playSample();
    const edit = edits[action ?? ''];
    if (!edit) return;
    if (!isStale()) return edit();
    reset();
    problem.textContent = '편집 내용이 바뀌었어요. 창을 닫고 다시 열어주세요.';
  }

  // Any changed control makes the finished voice obsolete, so everything is reset first. A new
  // language also replaces the list of voices and preselects the one last applied for that
  // language, or its default.
  function change(control: EventTarget | null): void {
    reset();
    const now = choice();
    if (control === engine) writeVoicePreferences({ _engine: now.engine });
    if (control === language) setMarkup(speaker, voiceOptions(now.language, preferredVoice(now.language)));
  }

  function close(): void {
    if (signal.aborted) return;
    listeners.abort();
    reset();
    dialog.close();
    dialog.remove();
  }

  const on = (type: string, listener: (event: Event) => unknown) => dialog.addEventListener(type, listener, { signal });
  // A click may land on an element inside a button, so the nearest action is searched upwards. A
  // click elsewhere yields no action.
  on('click', ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLElement>('[data-dub]') : null;
    return act(button?.dataset.dub);
  });
  on('change', ({ target }) => change(target));
  closeAlone(dialog, close, signal);
  document.addEventListener('visibilitychange', () => document.hidden && player.pause(), { signal });
  options.signal?.addEventListener('abort', close, { signal });
  // A dialog has to be in the document before it can be shown as modal.
  parent.append(dialog);
  dialog.showModal();
  return { dialog, close };
}

function firstChoice({ subtitleCues = [], outputLanguage, dubbing }: Project): DubbingChoice {
  const language = isTranslationTarget(outputLanguage) ? outputLanguage : 'ko';
  // True only for a mix: one commentary line among spoken ones gives true, while commentary alone,
  // spoken lines alone or no lines give false.
  const hasBoth = subtitleCues.some(isCommentary) && !subtitleCues.every(isCommentary);
  return {
    engine: readVoicePreferences()._engine ?? 'qwen',
    language,
    speaker: dubbing?.speaker ?? preferredVoice(language),
    keepsSpeech: dubbing?.preserveOriginalSpeech ?? hasBoth,
  };
}

const preferredVoice = (language: TranslationTarget) => readVoicePreferences()[language] ?? defaultTtsVoice(language);

/** A copy that wants the chosen voice, and has its texts in the chosen language. */
async function projectToDub(
  source: Project,
  { engine, language, speaker, keepsSpeech }: DubbingChoice,
  options: { translate: Translate; signal: AbortSignal; onProgress(message: string): void },
): Promise<Project> {
  const project: Project = {
    ...source,
    dubbing: { mode: 'translated', speaker, language, engine, preserveOriginalSpeech: keepsSpeech },
  };
  // Texts in another language are translated first, and the output language then names the chosen
  // one.
  if (!speaksLanguage(project, language)) {
    return translateDisplayText({ ...project, outputLanguage: language }, language, options);
  }
  const { displayTranslation } = source;
  // The texts are already in the chosen language, so no translator is called and the output counts
  // as original.
  return {
    ...project,
    outputLanguage: 'original',
    // What the commentary is written in says nothing about a source that goes on speaking.
    aiLanguage: keepsOriginalSpeech(project) ? source.aiLanguage : language,
    // A translation that is still on would have to fit the texts, though nobody sees it.
    displayTranslation: displayTranslation && switchedOff(displayTranslation),
  };
}
