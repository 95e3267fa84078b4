/*
 * Puts the batch panel on the screen as a modal dialog, one at a time, and takes it down again.
 * Opening builds the state and dialog, then loads the neighbours' callbacks and the stored jobs,
 * picks a source or a job, and goes on to whatever the request asks for. Closing goes through one
 * release step, which stops the listeners, gives the page its previews back and queues the letting
 * go of the job. The next panel lists the stored jobs only after that queue has settled.
 */
import { releaseVideoDecoders, suspendVideoPreviews } from '../../bridge/video-decoders';
import type { BatchSession } from '../../model/batch-job';
import type { ShortsBatchRequest } from '../../model/batch-maker';
import { closeAlone } from '../../shared/dialog';
import { patchMarkup } from '../../shared/patch';
import { edit } from '../clips/editing';
import { dropOutputs, releaseJob } from '../core/current-job';
import { perform } from '../core/panel-lock';
import { type BatchHost, isClosed, type PanelState } from '../core/state';
import { hasPendingBatchSaves } from '../job/batch-saving';
import { listBatches } from '../job/batch-store';
import { generate } from '../making/finishing';
import { ALL_STOPPED } from '../making/run';
import { noticeDeletions, selectBatch, setSource, startManualJob } from '../making/source';
import { listenToPanel } from './actions';
import { panelMarkup, panelTitle } from './panel-ui';
import { followPlayers } from './player-ui';
import { updateProgress } from './summary-ui';

/**
 * The panel on the screen. Once `starting` is gone, another opener gets a message instead of a
 * wait.
 */
interface OpenPanel {
  state: PanelState;
  /** The start-up, while it lasts. */
  starting?: Promise<void>;
}

/**
 * Set by `openShortsBatch` and cleared by `release`. While it is set, further requests are
 * refused.
 */
let openNow: OpenPanel | undefined;

/** Settles when the last panel's work has stored its end and let go of its job. */
let lastPanelEnded: Promise<unknown> = Promise.resolve();

/**
 * Opens the panel, and settles when it has started: with `autoCreate` after the production, with `editClipId` once the
 * editor is open. It tells of its failures itself, and an opener that is refused hears that as a close.
 */
export async function openShortsBatch(host: BatchHost, request: ShortsBatchRequest): Promise<void> {
  if (openNow || hasPendingBatchSaves()) {
    const { state, starting } = openNow ?? {};
    // During a start-up the second opener hears no toast: it is told of a close and waits for the
    // start-up already under way. Afterwards the open dialog gets the focus and a toast says why.
    // With only saves pending there is no dialog to focus.
    if (!starting) {
      state?.dialog.focus();
      host.toast(
        hasPendingBatchSaves()
          ? '영상 저장 중이에요. 저장이 끝나면 다시 열어주세요.'
          : '이미 열려 있는 제작 작업을 확인해주세요.',
      );
    }
    request.onPanelClose?.({ navigatedAway: false });
    return starting;
  }
  const state = mountPanel(host, request);
  const panel: OpenPanel = { state };
  // Set before `startUp` runs, so that a request arriving during the loading finds this panel and
  // opens no second one.
  openNow = panel;
  panel.starting = startUp(state, request);
  await panel.starting;
  panel.starting = undefined;
}

/**
 * Builds state and dialog and connects the listeners. Everything it takes from the page, such as
 * the suspended previews, is given back in `release`.
 */
function mountPanel(host: BatchHost, request: ShortsBatchRequest): PanelState {
  const restorePreviews = suspendVideoPreviews(
    document.querySelectorAll<HTMLVideoElement>('video[data-workflow-source-preview]'),
  );
  const dialog = document.createElement('dialog');
  const frame = dialog.appendChild(document.createElement('div'));
  const closing = new AbortController();
  const state: PanelState = {
    host,
    dialog,
    closing: closing.signal,
    context: { ...request },
    preparing: Boolean(request.manualClips || request.autoCreate),
    history: [],
    sourceName: '',
    sourceDuration: 0,
    connectedAt: Date.now(),
    outputs: new Map(),
    deletedFiles: new Set(),
    choices: {},
    work: new Map(),
    generating: false,
    pressedAt: 0,
    aiStatus: '',
    render() {
      if (isClosed(state)) return;
      patchMarkup(frame, panelMarkup(state));
      bindPlayers();
    },
    updateProgress: () => updateProgress(state),
    jump: selector => jump(dialog, selector),
    close(how) {
      if (isClosed(state)) return;
      // Read before `release`, so that the toast reflects the work as it was when the panel
      // closed.
      const isMaking = state.work.has('planning') || state.work.has('rendering');
      release();
      request.onPanelClose?.(how);
      if (isMaking) host.toast(ALL_STOPPED);
    },
    // `release` clears `openNow` at once, so this panel doesn't stand in the way of its successor.
    // Saves still pending can refuse it nevertheless.
    replaceWith(next) {
      if (!isClosed(state)) release();
      return openShortsBatch(host, next);
    },
  };
  // `render` calls this, so nothing may render before this line has run: reading the constant
  // earlier would throw.
  const bindPlayers = followPlayers(state);

  // The browser tells of a closed dialog a task later, when the next panel may be there already.
  function release(): void {
    openNow = undefined;
    closing.abort();
    releaseVideoDecoders(dialog.querySelectorAll('video'));
    dropOutputs(state);
    dialog.close();
    dialog.remove();
    restorePreviews();
    // The work may go on for a while after the dialog is gone. The job is let go only when each
    // piece of it has ended, and after the end of the panel before. If a panel closes during a
    // recording and another opens, the second one's `listBatches` waits for that recording to end.
    const ends = [...state.work.values()].map(({ ended }) => ended);
    lastPanelEnded = Promise.all([lastPanelEnded, ...ends]).then(() => releaseJob(state));
  }

  dialog.className = 'full-screen batch-panel';
  dialog.ariaLabel = panelTitle(state);
  listenToPanel(state, frame);
  // Acts only when the page comes back into view, not when it is hidden.
  document.addEventListener('visibilitychange', () => void (document.hidden || noticeDeletions(state)), {
    signal: closing.signal,
  });
  closeAlone(dialog, () => state.close({ navigatedAway: false }), closing.signal);
  document.body.append(dialog);
  // With clips to make, the panel appears at once in its preparing state. Otherwise it stays
  // hidden until `startUp` has loaded its content.
  if (state.preparing) show(state);
  return state;
}

function show(state: PanelState): void {
  state.render();
  // `startUp` shows the panel a second time after the preparing state, and by then the dialog is
  // already open.
  if (!isClosed(state) && !state.dialog.open) state.dialog.showModal();
}

/** Pixels between the header and what is scrolled to. */
const JUMP_GAP = 12;

function jump(dialog: HTMLDialogElement, selector: string): void {
  // Both rectangles are relative to the viewport, so their difference is the distance to scroll. A
  // target at 500 under a header ending at 60 scrolls by 428 and comes to rest at 72. If either is
  // missing, nothing moves.
  const target = dialog.querySelector(selector)?.getBoundingClientRect();
  const header = dialog.querySelector('.batch-header')?.getBoundingClientRect();
  if (target && header) dialog.scrollBy({ top: target.top - header.bottom - JUMP_GAP, behavior: 'instant' });
}

async function startUp(state: PanelState, request: ShortsBatchRequest): Promise<void> {
  const { manualClips, openResults, editClipId, editCaptions, directEditOnly, autoCreate } = request;
  await perform(state, async () => {
    try {
      // A failed load still clears `preparing` and shows the panel, then passes its error on to
      // `perform`. The jump, the editor and the production are skipped in that case.
      await loadContent(state, request);
    } finally {
      state.preparing = false;
      show(state);
    }
    if (isClosed(state)) return;
    if (openResults || manualClips) state.jump('.batch-summary');
    if (editClipId)
      await edit(state, editClipId, { dialog: editCaptions ? 'captions' : undefined, directOnly: directEditOnly });
    if (autoCreate) await generate(state);
  });
}

async function loadContent(state: PanelState, request: ShortsBatchRequest): Promise<void> {
  const { source, sourceName, manualClips } = request;
  const { neighbours } = state.host;
  // Shorts can be made without the ways out to other screens, and without the kept originals.
  const [workflow, library, history] = await Promise.all([
    neighbours.load('workflow').catch(() => undefined),
    neighbours.load('library').catch(() => undefined),
    lastPanelEnded.then(listBatches),
  ]);
  // The request is spread last, so its own callbacks win over those of the workflow room. If that
  // room failed to load, the request stands alone.
  state.context = { ...workflow?.callbacks, ...request };
  state.originals = library?.originalSourceAccess();
  state.history = history;
  if (isClosed(state)) return;

  // An empty file counts as no source, and a stored job is looked for instead. A source with
  // content wins over any `batchId`.
  if (source?.size) {
    await setSource(state, source, sourceName || '선택한 원본');
    if (manualClips && !isClosed(state)) await startManualJob(state, manualClips);
    return;
  }
  const batchId = request.batchId || newestJobOf(history, request)?.id;
  if (batchId) await selectBatch(state, batchId);
}

/** The newest job of the source that the request names, or of all when it names none. */
function newestJobOf(
  history: BatchSession[],
  { sourceProjectId, youtubeId }: ShortsBatchRequest,
): BatchSession | undefined {
  if (!sourceProjectId && !youtubeId) return history[0];
  // Either id is enough for a match. Each is checked for presence first, since a missing id would
  // otherwise equal the missing id of an unrelated job.
  return history.find(
    job =>
      (sourceProjectId && job.sourceProjectId === sourceProjectId) || (youtubeId && job.sourceYoutubeId === youtubeId),
  );
}
