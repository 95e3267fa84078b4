/*
 * Builds an editor state for tests around a real dialog element, so that modules can look up and
 * change markup as they do in the app. `testEditor` lays defaults, quiet mocks and the caller's
 * overrides over each other, in that order. The dialog has to be in the page and filled before the
 * state is put together, since some fields are elements looked up in it. A test then assigns the
 * modules it is about over the mocks, and whatever remains mocked can be asserted on.
 */
import { vi } from 'vitest';
import { html, partOf, setMarkup } from '../shared/html';
import type { Editable } from './core/context';
import type { EditorState } from './core/state';
import { editorMarkup } from './markup';
import { idleState } from './session-data';

/**
 * For tests: an open editor with its dialog in the page. The project is 0 to 10 s of a source of 60 s, changed by
 * `project`; `state` replaces whatever else it names. Calls between modules do nothing and note that they were called:
 * a test brings in the modules that it is about, as in `Object.assign(editor, trimSession(editor))`.
 */
export function testEditor(project: Partial<Editable> = {}, state: Partial<EditorState> = {}): EditorState {
  // The caller's fields come last and win over the defaults. A field given as undefined wins too,
  // and so takes a default away.
  const p: Editable = {
    id: 'p1',
    kind: 'file',
    title: '시험 영상',
    createdAt: 0,
    updatedAt: 0,
    start: 0,
    end: 10,
    caption: '',
    style: 'layout-dark',
    ratio: '9:16',
    fit: 'cover',
    ...project,
  };
  // Derived from the merged project, so a test switches it through `kind` and needn't set it in
  // `state`.
  const isYoutube = p.kind === 'youtube';
  // One object serves the markup and the editor alike, so a mock such as `toast` is the same
  // function in both.
  const context = {
    icon: (name: string) => html`<i data-icon="${name}"></i>`,
    toast: vi.fn(),
    formatDuration: (seconds: number) => `${seconds}s`,
    save: vi.fn(async (saved: Editable) => saved),
    ...state.context,
  };

  // A dialog that an earlier call left in the page goes first; otherwise two elements would share
  // the id and a lookup by it would find the old one.
  document.getElementById('editor')?.remove();
  const dialog = document.createElement('dialog');
  dialog.id = 'editor';
  dialog.className = 'full-screen';
  document.body.append(dialog);
  // Filled before the state exists, because `frame`, `blurLayer` and `blurDock` are looked up in
  // this markup. The tab is taken from `state` here, as the overrides reach the editor only at the
  // end.
  setMarkup(dialog, editorMarkup({ ...context, context, p, isYoutube, tab: state.tab ?? 'trim' }));
  const abort = new AbortController();

  // Order matters: an entry further down replaces one of the same name above it, and `state` at
  // the end replaces both values and mocks. `lastSaved` and `openedAs` are both the project as it
  // is now, so the editor begins with nothing changed.
  const editor: EditorState = {
    ...context,
    ...idleState(),
    context,
    openEditor: vi.fn(async () => undefined),
    p,
    lastSaved: JSON.stringify(p),
    openedAs: JSON.stringify(p),
    exportOwner: { kind: 'project', projectId: p.id },
    isYoutube,
    source: 'assets/sample.mp4',
    abort,
    dialog,
    frame: partOf(dialog, '.video-frame'),

    tab: 'trim',

    duration: 60,
    ready: true,
    wasReady: true,

    bgmPreview: {
      isPlaying: false,
      play: vi.fn(async () => true),
      toggle: vi.fn(async () => true),
      setVolume: vi.fn(),
      stop: vi.fn(),
      dispose: vi.fn(),
    },
    bgmCollapsed: true,
    blurLayer: partOf(dialog, '.video-blur-layer'),
    blurDock: partOf(dialog, '.video-blur-dock'),
    blurToolCollapsed: false,

    history: { past: [], future: [] },
    manualSelections: [],
    activeManualIndex: -1,

    waveRecKind: 'talk',
    waveMusicTarget: 26,
    waveMusicPreRoll: 3,
    waveMusicPhraseStyle: 'killing',
    waveMusicCustomPhrase: '',
    musicHintDismissed: false,
    waveRecCount: 3,
    waveRecommendations: [],
    selectedWaveRecs: [0],
    expandedWaveRecs: new Set(),
    waveRecStatus: '',
    recTranscriptRequested: false,
    fullPeaksScanned: false,
    activeCopyTarget: 'shared',

    ...silentCalls(),
    // Listeners hang on the editor's abort signal: aborting `abort` removes them all at once, as
    // long as `state` hasn't replaced `on` or `abort`.
    on: (target, type, listener) => {
      target.addEventListener(type, listener as EventListener, { signal: abort.signal });
    },
    // Searches the dialog only, so elements that a test adds elsewhere in the page aren't found.
    find: selector => dialog.querySelector(selector),
    startTextWork: vi.fn(() => vi.fn()),
    applyExportQuickEdits: vi.fn(() => true),
    rangeCallbacks: { onChange: vi.fn(), onCutOut: vi.fn(), onResetRange: vi.fn() },
    analysisCallbacks: {
      onWaveformReady: vi.fn(),
      onRecommendationKindChange: vi.fn(),
      onMusicTuningChange: vi.fn(),
    },
    refreshRecommendations: vi.fn(() => editor.waveRecommendations),
    copyTargetTabsMarkup: vi.fn(() => html``),
    resolveActiveCopyTarget: vi.fn(() => sharedTarget(p)),
    activeCopySnapshot: vi.fn((shown = p) => ({
      target: sharedTarget(p),
      tagPrefix: '',
      headline: shown.headline ?? '',
      reinterpretationNote: shown.reinterpretationNote ?? '',
      showReinterpretation: shown.showReinterpretation !== false,
    })),
    ...state,
  };
  return editor;
}

/**
 * The copy target for the clip as a whole. Its index of -1 points at no entry of a list, and
 * `item` is the project itself, not a copy.
 */
const sharedTarget = (item: Editable) => ({ kind: 'shared', index: -1, label: '', item }) as const;

/**
 * A function rather than a constant, so that each editor gets mocks of its own and calls counted
 * in one test don't show up in the next. Those that are awaited answer with a promise.
 */
const silentCalls = () => ({
  persist: vi.fn(async () => undefined),
  storeSoon: vi.fn(),
  close: vi.fn(async () => undefined),
  readSource: vi.fn(async () => new Blob()),
  focusEditorField: vi.fn(),
  editTimedSubtitles: vi.fn(),
  updateVisual: vi.fn(),
  updateVisualSoon: vi.fn(),
  updateCaptionPreview: vi.fn(),
  updatePlayback: vi.fn(),
  seekStage: vi.fn(),
  playSingleCueLine: vi.fn(),
  stopSingleCuePlay: vi.fn(),
  beginTrimEdit: vi.fn(),
  finishTrimEdit: vi.fn(),
  restoreTrimEdit: vi.fn(),
  showTranscript: vi.fn(),
  syncActiveSelection: vi.fn(),
  selectManualRange: vi.fn(),
  addManualRange: vi.fn(),
  removeManualRange: vi.fn(),
  restoreManualRange: vi.fn(),
  previewManualRanges: vi.fn(),
  startRangePreview: vi.fn(),
  generateFromManualSelections: vi.fn(async () => undefined),
  runRecommendedGeneration: vi.fn(async () => undefined),
  renderBlurBoxes: vi.fn(),
  renderTrimBlurTool: vi.fn(),
  addBlurBoxForRange: vi.fn(),
  renderScaleTool: vi.fn(),
  renderBgmTool: vi.fn(),
  syncStageAudio: vi.fn(),
  exportVideo: vi.fn(async () => undefined),
  cancelExport: vi.fn(),
  showExportResult: vi.fn(),
  refreshExportResult: vi.fn(),
  stopExportPreview: vi.fn(),
  paintRecovery: vi.fn(),
  renderControls: vi.fn(),
  takeVideoCaptions: vi.fn(),
  applyCard: vi.fn(),
  keepCuesInCard: vi.fn(),
  syncProjectRecState: vi.fn(),
  showCards: vi.fn(),
  syncAutoReinterpretation: vi.fn(),
  applyCopyPatchToActiveTarget: vi.fn(),
  selectCopyTarget: vi.fn(),
  syncProjectSegmentCopy: vi.fn(),
  runAiTitleRecommendation: vi.fn(async () => undefined),
  runRecommendReinterpretation: vi.fn(async () => undefined),
});

/** Talk with a sentence every five seconds. */
export const productTalk = (sentences: number) =>
  Array.from({ length: sentences }, (_, index) => ({
    start: 5 * index,
    end: 5 * index + 4,
    text: `${index + 1}번째 제품은 정말 추천해요.`,
  }));
