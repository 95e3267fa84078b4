/*
 * Draws the controls for recommended segments and handles their presses: talk or song, the song's
 * wording, length and pre-roll, the hint that offers the song mode, and the button that opens the
 * editor to recommend. A press on a setting runs through changeSettings, which hands the settings
 * in force to a callback and stores the fields it answers in the draft and, if one is linked, the
 * original. Typing in the custom field is split in two: the draft follows the text, and the
 * original gets it at the end. The markup is worked out from draft and original at each call, so
 * nothing here has to be kept in step with them.
 */
import {
  MUSIC_DURATION_PRESETS,
  MUSIC_PHRASE_PRESETS,
  MUSIC_PREROLL_PRESETS,
  normalizeMusicClimaxConfig,
  type SecondsPreset,
  writeStoredMusicPhrase,
} from '../../copy/music-settings';
import type { Project } from '../../model/project';
import type { MusicClimaxConfig, RecommendKind } from '../../model/recommendation';
import { html, type Markup, type MarkupValue } from '../../shared/html';
import { onAction, onHook, type Rows, whileBusy } from '../../shared/room';
import { changeDraft, workflowDraft } from '../core/draft';
import {
  activeKind,
  activeMusicConfig,
  musicFields,
  phraseFields,
  phraseLabel,
  preRollLabel,
  withoutRecommendations,
} from '../core/music-data';
import { onDemand } from '../core/on-demand';
import { type Change, changeWithOriginal, pointToOriginal, workflowProject } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';
import { hasOriginal, openWorkflowEditor } from './open-editor';

// The kind of recommendation, the settings for a song, and the button that has the editor recommend.

const PHRASE_FIELD = '#workflow-music-custom-phrase';

export function musicRows(host: WorkflowHost): Rows {
  // The attribute's text becomes a number, and empty or unreadable text counts as 0. `set` answers
  // only the field that changes; setSeconds lays it over the settings in force.
  const onSeconds = (hook: string, set: (seconds: number, music: MusicClimaxConfig) => Partial<MusicClimaxConfig>) =>
    onHook(`data-workflow-music-${hook}`, value => setSeconds(host, music => set(Number(value) || 0, music)), {
      allowEmpty: true,
    });
  // A step adds to the settings in force, not to a number painted into the button: a length of 20
  // with a step of -2 becomes 18. Only the pre-roll is held at 0 or above here, so 0.3 with a step
  // of -0.5 gives 0. A stepped length goes on to normalizeMusicClimaxConfig as it is.
  return {
    clicks: [
      onHook('data-workflow-rec-kind', kind => chooseKind(host, kind === 'music' ? 'music' : 'talk')),
      onHook('data-workflow-music-phrase', style => choosePhrase(host, style), { allowEmpty: true }),
      onSeconds('len', targetDuration => ({ targetDuration })),
      onSeconds('len-step', (step, { targetDuration }) => ({ targetDuration: targetDuration + step })),
      onSeconds('preroll', preRoll => ({ preRoll })),
      onSeconds('pre-step', (step, { preRoll }) => ({ preRoll: Math.max(0, preRoll + step) })),
      onAction('workflow-accept-music-mode', () => acceptHint(host)),
      onAction('workflow-dismiss-music-hint', () => dismissHint(host)),
      onAction('workflow-waveform-recommend', button => whileBusy(button, host, () => recommend(host))),
    ],
    inputs: [{ field: PHRASE_FIELD, run: field => typePhrase(host, field.value) }],
    changes: [{ field: PHRASE_FIELD, run: () => commitPhrase(host) }],
  };
}

/** Changes a setting and answers those in force. The draft carries them into the original at the next opening anyway. */
async function changeSettings(
  host: WorkflowHost,
  decide: (music: MusicClimaxConfig, original: Project | undefined) => Change,
): Promise<MusicClimaxConfig> {
  // A function and not a value, because it is read twice: by `decide` before the change, and again
  // after the wait, so that the caller's toast names what was really stored.
  const inForce = () => activeMusicConfig(workflowDraft(), workflowProject(host));
  await changeWithOriginal(host, original => decide(inForce(), original), { draftSuffices: true });
  return inForce();
}

/**
 * Puts the kind into the draft in any case, but touches the original only if its kind differs. An
 * original without a kind counts as 'talk': choosing talk leaves it as it is, while choosing music
 * sends it through withoutRecommendations and sets the kind.
 */
function setKind(host: WorkflowHost, recommendKind: RecommendKind): Promise<MusicClimaxConfig> {
  return changeSettings(host, (_, original) => {
    const isOther = original && (original.recommendKind ?? 'talk') !== recommendKind;
    return {
      draft: { recommendKind },
      original: isOther ? { ...withoutRecommendations(original), recommendKind } : undefined,
    };
  });
}

/**
 * A song is named by its phrase, so tab, button and toasts follow the chosen wording.
 */
const kindLabel = (kind: RecommendKind, music: MusicClimaxConfig) =>
  kind === 'music' ? `🎵 ${phraseLabel(music)}` : '💬 일반(토크)';

async function chooseKind(host: WorkflowHost, kind: RecommendKind): Promise<void> {
  host.toast(`${kindLabel(kind, await setKind(host, kind))} 추천 모드로 설정했어요.`);
}

/**
 * Choosing a wording also switches the kind to music. The original keeps its other fields,
 * recommendations included, because only the words change and not the length they were found for;
 * compare setSeconds.
 */
async function choosePhrase(host: WorkflowHost, phraseStyle: string): Promise<void> {
  const music = await changeSettings(host, (before, original) => {
    const chosen = normalizeMusicClimaxConfig({ ...before, phraseStyle });
    writeStoredMusicPhrase(chosen);
    const fields = { recommendKind: 'music', ...phraseFields(chosen) } as const;
    return { draft: fields, original: original && { ...original, ...fields } };
  });
  // The field is painted only for the custom style. With another preset the query finds nothing
  // and the focus isn't moved.
  document.querySelector<HTMLElement>(PHRASE_FIELD)?.focus();
  host.toast(`🏷️ ‘${phraseLabel(music)}’ 표현으로 선택했어요.`);
}

/**
 * Follows the text while it is typed, in the draft and the stored phrase only, so that the
 * original isn't saved for each letter. The custom style is set along with the text, since the
 * phrase belongs to that style.
 */
function typePhrase(host: WorkflowHost, customPhrase: string): void {
  changeDraft({ musicPhraseStyle: 'custom', musicCustomPhrase: customPhrase });
  writeStoredMusicPhrase({ phraseStyle: 'custom', customPhrase });
  host.render();
}

/**
 * Brings the typed phrase into the original. It answers no draft fields, as typePhrase has put
 * them there already, and without an original there is nothing to change.
 */
const commitPhrase = (host: WorkflowHost) =>
  changeSettings(host, (music, original) => ({ original: original && { ...original, ...phraseFields(music) } }));

/**
 * Lays the change over the settings in force and normalizes the result, so the seconds stored and
 * announced can differ from those asked for. New seconds also switch the kind to music and drop
 * the original's recommendations, which were found for other settings.
 */
async function setSeconds(
  host: WorkflowHost,
  change: (music: MusicClimaxConfig) => Partial<MusicClimaxConfig>,
): Promise<void> {
  const music = await changeSettings(host, (before, original) => {
    const chosen = normalizeMusicClimaxConfig({ ...before, ...change(before) });
    const fields = { recommendKind: 'music', ...musicFields(chosen) } as const;
    return { draft: fields, original: original && { ...withoutRecommendations(original), ...fields } };
  });
  host.toast(`🎛️ ${phraseLabel(music)} ${music.targetDuration}초 · 프리롤 ${preRollLabel(music)}로 설정했어요.`);
}

/**
 * The check may itself link a kept original, so it has to end before the editor opens.
 */
async function recommend(host: WorkflowHost): Promise<void> {
  if (await hasOriginal(host)) await openWorkflowEditor(host, { recommendMode: true, initialTab: 'trim' });
  else pointToOriginal(host, '먼저 기기에 저장된 원본 영상을 연결해주세요.');
}

// The hint at a song

const musicHint = onDemand(() => import('./music-hint'));

/** The sources whose hint the creator has closed since the app started. */
const dismissedMusicHints = new Set<string>();

/**
 * The original's id comes first, then that of the video, then the title. A closed hint is
 * remembered under the key of that moment. An empty key means that no source is known, and
 * hintMarkup shows nothing then.
 */
const hintKey = (host: WorkflowHost) => workflowProject(host)?.id || workflowDraft().id || workflowDraft().title;

/** The hint goes with the press, so the focus moves on to the tabs above it. */
const focusKindTab = () =>
  document.querySelector<HTMLElement>('[data-workflow-rec-kind][aria-selected="true"]')?.focus({ preventScroll: true });

async function acceptHint(host: WorkflowHost): Promise<void> {
  host.toast(`${kindLabel('music', await setKind(host, 'music'))} 모드로 전환했어요.`);
  // Comes after the change, because the tab is looked up by aria-selected, which has to mark the
  // song tab by then.
  focusKindTab();
}

/**
 * Leaves draft and original alone: the kind stays as it is, and only the key in the set hides the
 * hint.
 */
function dismissHint(host: WorkflowHost): void {
  dismissedMusicHints.add(hintKey(host));
  host.render();
  focusKindTab();
}

/**
 * The key is checked before musicHint is called, so a closed hint or a missing source doesn't ask
 * for the detecting code. Until that code is there, the optional call answers undefined and no
 * hint shows.
 */
function hintMarkup(host: WorkflowHost, label: string): MarkupValue {
  const key = hintKey(host);
  if (!key || dismissedMusicHints.has(key)) return undefined;
  const signals = musicHint(host)?.sourceMusicSignals(workflowDraft(), workflowProject(host));
  if (!signals?.isLikelyMusic) return undefined;
  return html`
    <div class="flow-music-hint" role="status">
      <p>🎵 노래·음악 영상 감지 (${signals.reasonLabel || '가사·후렴 패턴'}) · ${label} 구간으로 찾을까요?</p>
      <button type="button" class="button small" data-action="workflow-accept-music-mode">${label} 전환</button>
      <button type="button" class="button small" data-action="workflow-dismiss-music-hint" aria-label="노래 모드 제안 닫기">✕</button>
    </div>`;
}

// Markup

export function recommendControls(host: WorkflowHost): Markup {
  const original = workflowProject(host);
  const kind = activeKind(workflowDraft(), original);
  const music = activeMusicConfig(workflowDraft(), original);
  const tab = (id: RecommendKind) =>
    html`<button type="button" role="tab" data-workflow-rec-kind="${id}" aria-selected="${String(id === kind)}">${kindLabel(id, music)}</button>`;
  const action = kind === 'music' ? `${kindLabel(kind, music)}(${music.targetDuration}초)` : '🎯 추천구간';
  // Song settings and hint share one place, so the hint can appear only in talk mode. The button
  // is described by the help text below it, which tells why it is disabled while no original is
  // linked.
  return html`
    <div class="tabs" role="tablist" aria-label="추천구간 분석 모드">${tab('talk')}${tab('music')}</div>
    ${kind === 'music' ? songSettings(music, original) : hintMarkup(host, phraseLabel(music))}
    <button type="button" class="button ${original && 'soft'}" id="workflow-waveform-recommend" data-action="workflow-waveform-recommend" aria-describedby="workflow-recommend-help" ${!original && 'disabled'}>${action} 최대 5개 생성</button>
    <p class="hint" id="workflow-recommend-help">${original ? recommendHelp(kind, music) : '실제 원본이 연결되면 추천구간 버튼을 사용할 수 있어요.'}</p>`;
}

function recommendHelp(kind: RecommendKind, music: MusicClimaxConfig): string {
  if (kind === 'talk') return '추천구간(최대 5개)을 분석해 미리보고 원하는 구간만 골라 9:16 쇼츠로 생성할 수 있어요.';
  // A pre-roll of 0 is falsy and reads as going straight into the chorus; one of 2 reads as a
  // build-up of 2 seconds.
  const entry = music.preRoll ? `빌드업(${music.preRoll}초)` : '바로 후렴 진입';
  return `${entry}+후렴 약 ${music.targetDuration}초 ${phraseLabel(music)} 구간을 사운드 에너지와 반복 가사·소절 경계로 찾아 9:16 쇼츠로 생성해요 (중간 무음컷 해제).`;
}

/**
 * Without `isPressed` the chip is a plain button, such as the steps of -2 and +2, and gets no
 * aria-pressed. A value of false still writes the attribute, which marks the chip as a choice that
 * is off.
 */
const chip = (hook: string, value: string | number, label: string, isPressed?: boolean) =>
  html`<button type="button" class="chip" data-workflow-music-${hook}="${value}" ${isPressed !== undefined && html`aria-pressed="${String(isPressed)}"`}>${label}</button>`;

function songSettings(music: MusicClimaxConfig, original: Project | undefined): Markup {
  const phrase = html`<span class="workflow-music-phrase-cur">${phraseLabel(music)}</span>`;
  // With ?? an emptied field stays empty. With || the original's phrase would come back while the
  // creator clears the text to write another.
  const typed = workflowDraft().musicCustomPhrase ?? original?.musicCustomPhrase ?? music.customPhrase;
  // A preset counts as pressed if the current value is within `within` seconds of it. With 0.3, a
  // preset of 20 is pressed at 20.2 but not at 20.5.
  const presets = (hook: string, list: readonly SecondsPreset[], current: number, within: number) =>
    list.map(({ seconds, label }) => chip(hook, seconds, label, Math.abs(seconds - current) <= within));
  return html`
    <div class="panel flow-song" role="group" aria-label="노래 표현 및 길이·프리롤 설정">
      <p>노래 표현 <b>${phrase}</b></p>
      <div class="chips">${MUSIC_PHRASE_PRESETS.map(({ id, label }) => chip('phrase', id, label, id === music.phraseStyle))}</div>
      ${
        music.phraseStyle === 'custom' &&
        html`<label class="field"><input id="workflow-music-custom-phrase" value="${typed}" maxlength="24" placeholder="예: 소름 돋는 고음, 애절한 구절" aria-label="노래 구간 표현 직접 입력" autocomplete="off"></label>`
      }
      <p>${phrase} 길이 <b>${music.targetDuration}초</b></p>
      <div class="chips">
        ${chip('len-step', -2, '-2초')}${presets('len', MUSIC_DURATION_PRESETS, music.targetDuration, 0.3)}${chip('len-step', 2, '+2초')}
      </div>
      <p>빌드업 프리롤 <b>${preRollLabel(music)}</b></p>
      <div class="chips">
        ${chip('pre-step', -0.5, '-0.5초')}${presets('preroll', MUSIC_PREROLL_PRESETS, music.preRoll, 0.2)}${chip('pre-step', 0.5, '+0.5초')}
      </div>
    </div>`;
}
