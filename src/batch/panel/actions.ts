/*
 * Turns clicks, field changes and submits within the panel into work on the job. One listener per
 * event sits on the frame, so elements drawn later need no listeners of their own. A click is
 * matched against a table of rows, and the matching row gets the value of its own attribute, which
 * for clip rows is the clip's id. The work runs inside perform. The lock is tested before a row is
 * run, and for a changed field once its handler has begun.
 */
import { shareOutput } from '../../bridge/output';
import { displayTextProject } from '../../language/display-projection';
import { outputLanguage } from '../../language/language-policy';
import type { BatchClip, BatchSession } from '../../model/batch-job';
import { newEditingPlanContext } from '../../model/editing-plan';
import { clipProject } from '../../model/video-hand-over';
import { type Hook, matches } from '../../shared/hooks';
import { whileHeld } from '../../shared/patch';
import { tellFailure } from '../../shared/room';
import { isTextFieldElement } from '../../shared/text-field';
import {
  addCommentary,
  addScript,
  adjustToGuide,
  recommendCopy,
  replaceMusic,
  scaleVideo,
  toggleSubtitles,
} from '../clips/copy';
import { edit, openSavedFiles } from '../clips/editing';
import { changeField, changeSegmentCopy } from '../clips/fields';
import { changeOutputLanguage, changeSubtitleLanguage } from '../clips/languages';
import { perform, stopWork } from '../core/panel-lock';
import { findClip, inheritedContext, jobOf, locked, type PanelState, sourceOf } from '../core/state';
import { generate, resumeOutputs, saveAll, saveOne } from '../making/finishing';
import { run, unfinishedIds } from '../making/run';
import { chooseOriginal, deleteSelected, selectBatch, useSample } from '../making/source';
import { confirmDelete, previewSource, watchResult } from './dialogs-ui';
import { openQuickKoreanDubbing } from './dubbing-ui';

// What the controls of the panel do. A row does nothing while the panel is locked, unless it says so.

interface Click extends Hook {
  /**
   * `value` is what the button holds in the row's attribute: the word itself for an action, the
   * clip's id for a clip row.
   */
  run(state: PanelState, value: string, button: HTMLButtonElement): unknown;
  evenLocked?: true;
}

/**
 * These buttons share one attribute and are told apart by its word, so the value is known
 * beforehand and isn't passed on.
 */
const action = (word: string, run: (state: PanelState) => unknown): Click => ({
  attribute: 'data-batch-action',
  word,
  run: state => run(state),
});

/**
 * Does nothing while no job is open, so the handlers behind it can count on having one.
 */
const onJob = (word: string, run: (state: PanelState, batch: BatchSession) => unknown): Click =>
  action(word, state => state.batch && run(state, state.batch));

/**
 * The clip is looked up at the moment of the click, not when the button was drawn. If its id is no
 * longer found, the click does nothing.
 */
const onClip = (
  name: string,
  run: (state: PanelState, clip: BatchClip, button: HTMLButtonElement) => unknown,
): Click => ({
  attribute: `data-batch-${name}`,
  run(state, clipId, button) {
    const clip = findClip(state, clipId);
    return clip && run(state, clip, button);
  },
});

const always = (click: Click): Click => ({ ...click, evenLocked: true });

/**
 * The first row that matches wins, so a new row must not match a button meant for a later one. The
 * stop rows have to work during a lock, since that is when there is something to stop. The scale
 * button carries two values: the clip's id in the attribute the row is matched by, and the scale
 * in `data-batch-scale`, read from the dataset.
 */
const clicks: readonly Click[] = [
  {
    attribute: 'data-batch-rec-copy',
    run: (state, chip, button) => whileWriting(button, () => recommendCopy(state, chip)),
  },
  always(action('close', state => state.close({ navigatedAway: false }))),
  always(action('server-connection', state => state.context.onServerConnection?.())),
  onJob('plan-series', planSeries),
  action('retry', generate),
  action('resume-output', resumeOutputs),
  onJob('replan', replan),
  onJob('delete-session', askToDelete),
  action('open-saved', openSavedFiles),
  always(action('jump-config', state => state.jump('.batch-config'))),
  always(action('jump-results', state => state.jump('.batch-summary'))),
  action('file', chooseOriginal),
  action('sample', useSample),
  action('run', state => run(state, unfinishedIds(state))),
  always(action('stop', state => stopWork(state, 'rendering'))),
  always(action('stop-ai', state => stopWork(state, 'planning'))),
  always(action('stop-save', state => stopWork(state, 'saving-all'))),
  action('save-all', saveAll),
  onClip('monetize', adjustToGuide),
  onClip('script-gen', addScript),
  onClip('reinterp-add', (state, clip, button) =>
    whileWriting(button, () => addCommentary(state, clip), '⏳ 폰 AI 재해석 생성 중…'),
  ),
  onClip('scale-clip', (state, clip, { dataset }) => scaleVideo(state, clip, dataset.batchScale ?? '')),
  onClip('bgm-replace', replaceMusic),
  onClip('dubbing', (state, { id }) => edit(state, id)),
  onClip('ko-dub', openQuickKoreanDubbing),
  onClip('toggle-hidesub', toggleSubtitles),
  always(onClip('watch', (state, { id }) => watchResult(state, id))),
  onClip('original', (state, clip) => changeSubtitleLanguage(state, clip, 'original')),
  always(onClip('preview', previewSource)),
  onClip('render', (state, { id }) => run(state, [id])),
  onClip('translate-text', (state, { id }) => edit(state, id, { dialog: 'translation' })),
  onClip('edit', (state, { id }) => edit(state, id)),
  onClip('dialogue-full', (state, { id }) => edit(state, id, { dialog: 'full' })),
  onClip('captions', (state, { id }) => edit(state, id, { dialog: 'captions' })),
  onClip('save', (state, { id }) => saveOne(state, id)),
  onClip('share', share),
  onClip('upload', upload),
];

/** Gives the panel its listeners. */
export function listenToPanel(state: PanelState, frame: HTMLElement): void {
  frame.addEventListener('click', ({ target }) => {
    // A click often lands on an icon or a word inside the button, so the search goes up from the
    // target to the button around it.
    const button = target instanceof Element && target.closest('button');
    if (!button || button.disabled) return;
    const row = clicks.find(click => matches(click, button));
    if (!row || (locked(state) && !row.evenLocked)) return;
    void perform(state, () => row.run(state, button.getAttribute(row.attribute) ?? '', button));
  });
  frame.addEventListener('change', ({ target }) => {
    const field = target as HTMLInputElement;
    if (field.matches('[data-clip], select')) void perform(state, () => takeField(state, field));
  });
  frame.addEventListener('submit', event => {
    // Keeps the browser from sending the form itself, which would load a page over the panel.
    event.preventDefault();
    const { batch, context } = state;
    // Read before perform starts. When replanning, a job with three clips and no unfinished ids
    // gives true; one unfinished id, or no clips at all, gives false.
    const forcePlan = Boolean(context.replanning && batch?.clips.length && !unfinishedIds(state).length);
    void perform(state, () => generate(state, { forcePlan }));
  });
  // Not done during a lock, because takeField would then drop the text and only render.
  const endTyping = () => document.hidden && !locked(state) && leaveField(frame);
  // The document outlives the panel, so this listener is tied to the closing signal. Otherwise
  // each opened panel would leave one behind.
  document.addEventListener('visibilitychange', endTyping, { signal: state.closing });
}

/** Leaves the field that is typed in, which takes its text: a hidden app may never come back. */
function leaveField(frame: HTMLElement): void {
  const field = document.activeElement;
  // Leaving an edited field makes the browser send its change event, which the listener on the
  // frame passes to takeField. A field outside the frame keeps its focus.
  if (isTextFieldElement(field) && frame.contains(field)) field.blur();
}

async function takeField(state: PanelState, field: HTMLInputElement): Promise<void> {
  // Read before the first await, so a render during the writing can't alter what is stored.
  const { id, name, value, checked, dataset } = field;
  // The lock may have closed since the field was drawn. The change is then not taken, and the
  // render shows the panel from its state again.
  if (locked(state)) return state.render();
  if (id === 'batch-output-language') return changeOutputLanguage(state, outputLanguage(value));
  if (id === 'batch-history') return value ? selectBatch(state, value) : state.render();
  // These choices stay in the panel's state for the next plan. Their fields carry no clip id, so
  // the next line ends here without touching a job.
  if (name === 'count' || name === 'style' || name === 'language') state.choices[name] = value;
  if (!dataset.clip) return;
  try {
    // A field with `segCopy` belongs to one segment's copy, any other to the clip as a whole.
    if (dataset.segCopy) await changeSegmentCopy(state, dataset.clip, dataset.segCopy, { value, checked });
    else await changeField(state, dataset.clip, dataset.field ?? '', { value, checked });
  } catch (error) {
    // A patch leaves a text alone while it has the focus.
    if ('defaultValue' in field) field.value = field.defaultValue;
    // Thrown on after the field is reset, so that perform still learns of the failure.
    throw error;
  }
}

/** Keeps a button disabled, also over a render, until its text has been written. */
function whileWriting(button: HTMLButtonElement, write: () => Promise<void>, label?: string): Promise<void> {
  return whileHeld(button, () => {
    button.disabled = true;
    // This replaces the whole content of the button, an icon included. Without a label the button
    // keeps its words and is only disabled.
    if (label) button.textContent = label;
    return write();
  });
}

/**
 * Without a handler in the context the panel stays open. Otherwise it closes first, marked as
 * navigated away, and the opener takes over with this job's id.
 */
async function planSeries(state: PanelState, { id }: BatchSession): Promise<void> {
  const { onPlanSeries } = state.context;
  if (!onPlanSeries) return;
  state.close({ navigatedAway: true });
  await onPlanSeries({ batchId: id, fromBatchId: id });
}

/** Opens a panel that plans the job's source anew. Closing that one leads back to this job, and only then to the opener. */
function replan(state: PanelState, batch: BatchSession): Promise<void> {
  const inherited = inheritedContext(state);
  // Later entries win: the plan's context overrides the inherited one, and the new onPanelClose
  // replaces the inherited handler. That one is called only when the user navigates away; a plain
  // close reopens this job at its results.
  return state.replaceWith({
    ...inherited,
    ...newEditingPlanContext(batch),
    source: sourceOf(state),
    sourceDuration: batch.duration,
    onPanelClose(how) {
      if (how.navigatedAway) inherited.onPanelClose?.(how);
      else void state.replaceWith({ ...inherited, batchId: batch.id, openResults: true });
    },
  });
}

async function askToDelete(state: PanelState, batch: BatchSession): Promise<void> {
  // The dialog can stay open for a while. The lock and the open job are checked again after the
  // answer, so that a confirmation for one job isn't carried out once another is shown.
  if (!(await confirmDelete(state, batch.name)) || locked(state) || state.batch?.id !== batch.id) return;
  await deleteSelected(state, batch);
  state.host.toast('선택한 여러 쇼츠 작업을 삭제했어요.');
}

async function share({ outputs, host }: PanelState, clip: BatchClip): Promise<void> {
  // The file is looked up in the panel's outputs. A clip without one there has nothing to share,
  // and the click ends quietly.
  const output = outputs.get(clip.id)?.output;
  if (!output) return;
  // A failed share ends in a toast. The shared title is the one on display, or the file's name
  // when that title is empty.
  await tellFailure({ toast: host.toast, failure: '공유를 열지 못했어요.' }, () =>
    shareOutput(output.blob, output.name, displayTextProject(clip).title || output.name),
  );
}

async function upload(state: PanelState, clip: BatchClip): Promise<void> {
  const output = state.outputs.get(clip.id)?.output;
  if (!output) return;
  // The job is read before the panel closes, because the project handed over is built from it. The
  // output is held in a local as well, and both then go to the opener together with the id of the
  // job they came from.
  const batch = jobOf(state);
  state.close({ navigatedAway: true });
  const project = { ...clipProject(batch, clip), fromBatchId: batch.id };
  await state.context.onOutput?.(output.blob, output.name, project);
}
