import { normalizeRecommendKind } from '../copy/cue-text';
import { normalizeMusicClimaxConfig } from '../copy/music-settings';
import { resolveSegmentLevelStyle } from '../render/frame/segment-levels';
import { afterPaint } from '../shared/after-paint';
import { html, setMarkup } from '../shared/html';
import { patchMarkup } from '../shared/patch';
import { isTextFieldElement } from '../shared/text-field';
import { clamp } from '../timeline/times';
import { trimViewport } from '../timeline/trim-range';
import { type Actions, recChanges, recClicks, recInputs } from './card-actions';
import { renderRecommendations } from './card-panel';
import { afterNextPaint, batch } from './trimmer-batch';
import { endEdit } from './trimmer-edits';
import type { AudioTrimmer, AudioTrimmerOptions, NewRecommendationOptions } from './trimmer-options';
import { listenToTrack, rangeClicks, typeTime } from './trimmer-range';
import { MAX_SELECTED, type Trimmer, type TrimmerParts } from './trimmer-state';
import {
  hasOverview,
  keepInSight,
  listenToOverview,
  load,
  scrollTimeIntoView,
  setView,
  showFullWave,
  syncTrackWidth,
} from './trimmer-track';
import {
  fieldsView,
  headView,
  layerView,
  overviewView,
  rulerView,
  toolsView,
  waveHeight,
  widgetView,
} from './trimmer-view';
import { draw, drawOverview } from './trimmer-wave';
import './card-panel.css';
import './trimmer.css';
import './trimmer-wave.css';

export type * from './trimmer-options';

/** Puts the trimmer into `host`, in place of what is there. A trimmer that stood there must be of the same source. */
export function mountAudioTrimmer(host: HTMLElement, options: AudioTrimmerOptions): AudioTrimmer {
  const abort = new AbortController();
  const before = putFrame(host, options);
  const t = newTrimmer(options, partsOf(host), abort.signal, before);
  framed.set(t.parts.root, t);
  listen(t);
  listenToTrack(t);
  listenToOverview(t);

  const sizes = new ResizeObserver(() => {
    t.areaWidth = t.parts.area.clientWidth;
    paintSound(t);
  });
  sizes.observe(t.parts.area);
  sizes.observe(t.parts.overview);

  batch(t, () => {
    // The sound of the trimmer before stays in sight, so reading it anew can wait.
    if (t.sound) afterNextPaint(t, () => load(t));
    else load(t);
  });
  // Scrolling needs the layout, so it waits until the caller has written the rest of the screen.
  requestAnimationFrame(() => {
    if (!abort.signal.aborted && !t.hasPanned) scrollTimeIntoView(t, (t.range.start + t.range.end) / 2);
  });
  return controllerOf(t, () => {
    endEdit(t);
    t.read?.abort();
    abort.abort();
    sizes.disconnect();
  });
}

/** The trimmer that each frame showed last. */
const framed = new WeakMap<Element, Trimmer>();

/**
 * Writes the empty frame, or takes over that of the trimmer before and answers that trimmer: then only what differs has
 * to be laid out. A field that is being typed in would keep the old trimmer's text.
 */
function putFrame(host: HTMLElement, options: AudioTrimmerOptions): Trimmer | undefined {
  const markup = widgetView(options);
  const before = host.firstElementChild ? framed.get(host.firstElementChild) : undefined;
  const isSame = before?.options.duration === options.duration && `${widgetView(before.options)}` === `${markup}`;
  const isTyping = isTextFieldElement(document.activeElement) && host.contains(document.activeElement);
  if (isSame && !isTyping && !options.transcriptMode) return before;
  setMarkup(host, markup);
  return undefined;
}

function newTrimmer(options: AudioTrimmerOptions, parts: TrimmerParts, signal: AbortSignal, before?: Trimmer): Trimmer {
  const { duration, start, end, cuts } = options;
  const t: Trimmer = {
    options,
    parts,
    signal,
    update: ({ isTap = false } = {}) => paint(t, isTap),

    range: { start, end },
    cuts: cuts?.length ? structuredClone(cuts) : undefined,
    playhead: options.currentTime ?? start,
    isEditing: false,
    canUndo: options.canUndo ?? false,
    canRedo: options.canRedo ?? false,

    view: { ...(options.initialView ?? trimViewport(duration, (start + end) / 2)) },
    hasPanned: false,
    areaWidth: before?.areaWidth ?? parts.area.clientWidth,
    awaitsDrawing: false,
    sound: before?.sound,
    overview: before?.overview,
    overviewRequested: false,
    read: undefined,
    soundStatus: options.disabled ? '원본을 불러오는 중…' : '',

    selections: options.selections ?? [],
    activeSelection: options.activeSelection ?? -1,
    playbackScope: options.playbackScope || 'selection',
    preview: undefined,

    allCues: copyOf(options.cues),
    title: options.title,
    recommendations: copyOf(options.recommendations),
    selectedRecs: new Set(options.selectedRecommendations?.slice(0, MAX_SELECTED)),
    recStatus: options.recommendStatus ?? '',
    recommendCount: countOf(options.recommendCount),
    recommendKind: normalizeRecommendKind(options.recommendKind),
    music: normalizeMusicClimaxConfig(options),
    musicSuggestion: structuredClone(options.musicSuggestion),
    expandedRecSet: new Set(options.expandedRecommendations),
    expandedCopySet: new Set(),
    hideAllSubtitles: options.hideSubtitles ?? false,
    playingRecIndex: -1,
    playingCueKey: undefined,
    extendPlayFrom: undefined,

    combineCopyMode: options.segmentCopyMode === 'shared' ? 'shared' : 'per-segment',
    combineBetweenClock: options.hasBetweenClock !== false && options.clockMode === 'between',
    combineSegmentLevel: options.showSegmentLevel !== false,
    combineLevelStyle: resolveSegmentLevelStyle(options),
    combineLevelCustom: options.segmentLevelCustom ?? '',
    combineReinterp: options.showReinterpretation !== false,
  };
  return t;
}

const copyOf = <Item>(list: Item[] | undefined): Item[] => (Array.isArray(list) ? structuredClone(list) : []);
const countOf = (count: number | undefined) => clamp(Math.round(count || 3), 1, 5);

function partsOf(host: HTMLElement): TrimmerParts {
  const find = <Part extends Element>(name: string, type: new () => Part): Part => {
    const part = host.querySelector(`[data-part="${name}"]`);
    if (part instanceof type) return part;
    throw new Error(`The trimmer lacks its ${name}`);
  };
  return {
    root: find('root', HTMLElement),
    head: find('head', HTMLElement),
    area: find('area', HTMLElement),
    track: find('track', HTMLElement),
    wave: find('wave', HTMLCanvasElement),
    layer: find('layer', HTMLElement),
    ruler: find('ruler', HTMLElement),
    status: find('status', HTMLElement),
    overview: find('overview', HTMLElement),
    overviewWave: find('overviewWave', HTMLCanvasElement),
    overviewLayer: find('overviewLayer', HTMLElement),
    panel: find('panel', HTMLElement),
    recHead: find('recHead', HTMLElement),
    recCards: find('recCards', HTMLElement),
    recGenerate: find('recGenerate', HTMLElement),
    fields: find('fields', HTMLElement),
    tools: find('tools', HTMLElement),
  };
}

/** The render pass. It runs at each move of a finger, so each place is only written when its markup changed. */
function paint(t: Trimmer, isTap: boolean): void {
  if (t.signal.aborted || t.waiting) return;
  if (!t.options.transcriptMode) {
    paintSound(t, isTap);
    renderRecommendations(t);
  }
  patchMarkup(t.parts.fields, html`${fieldsView(t)}`);
  patchMarkup(t.parts.tools, toolsView(t));
}

/** Everything on the time axis. One tap may paint many times, so what has to measure waits for the frame. */
function paintSound(t: Trimmer, isTap = false): void {
  const { parts } = t;
  const width = syncTrackWidth(t);
  const height = `${waveHeight(t, width)}px`;
  if (parts.track.style.getPropertyValue('--wave-height') !== height) {
    parts.track.style.setProperty('--wave-height', height);
  }
  drawSoon(t, isTap);
  patchMarkup(parts.ruler, rulerView(t, width));
  patchMarkup(parts.status, html`${t.soundStatus}`);
  paintPlayhead(t, width);
}

/** Under a finger the waveform is drawn in the same frame as what lies over it. A tap gets its answer first. */
function drawSoon(t: Trimmer, isTap: boolean): void {
  if (t.awaitsDrawing) return;
  t.awaitsDrawing = true;
  if (isTap) afterPaint(t.signal, () => drawSound(t));
  else requestAnimationFrame(() => drawSound(t));
}

function drawSound(t: Trimmer): void {
  t.awaitsDrawing = false;
  if (t.signal.aborted) return;
  draw(t, t.parts.wave);
  if (!hasOverview(t)) return;
  drawOverview(t, t.parts.overviewWave);
  paintWindow(t);
}

/** Moves the playhead. It stands between the marks on the waveform, which are written with it. */
function paintPlayhead(t: Trimmer, width = syncTrackWidth(t)): void {
  if (t.options.transcriptMode || t.waiting) return;
  patchMarkup(t.parts.head, headView(t));
  patchMarkup(t.parts.layer, layerView(t, width));
}

const paintWindow = (t: Trimmer): void => patchMarkup(t.parts.overviewLayer, overviewView(t));

const clicks = { ...recClicks, ...rangeClicks };
const changes: Actions = {
  ...recChanges,
  trimTime: (t, edge, control) => control instanceof HTMLInputElement && typeTime(t, control, edge),
};

function listen(t: Trimmer): void {
  const { signal, options } = t;
  const { root, area } = t.parts;
  /** The action of the first hook of the control that has one. */
  const run = (actions: Actions) => (event: Event) => {
    const control = event.target instanceof Element && event.target.closest<HTMLElement>('button, input, textarea');
    if (!control || options.disabled) return;
    const hook = Object.keys(control.dataset).find(name => name in actions);
    if (hook) batch(t, () => actions[hook]?.(t, control.dataset[hook] ?? '', control));
  };
  root.addEventListener('click', run(clicks), { signal });
  root.addEventListener('change', run(changes), { signal });
  root.addEventListener('input', run(recInputs), { signal });
  // What was held back from the field while it was typed in.
  root.addEventListener('focusout', () => queueMicrotask(() => t.update({ isTap: true })), { signal });
  area.addEventListener('scroll', () => hasOverview(t) && paintWindow(t), { signal });
}

function controllerOf(t: Trimmer, destroy: () => void): AudioTrimmer {
  const { duration } = t.options;
  return {
    destroy,
    batch: change => batch(t, change),
    getView: () => ({ ...t.view }),
    showFullWave: () => showFullWave(t),
    setCues(cues) {
      t.allCues = [...(cues ?? [])];
      t.update();
    },
    setRecommendations(cards, checked, status = '', choices = {}) {
      t.recommendations = copyOf(cards);
      if (checked) t.selectedRecs = new Set(checked.slice(0, MAX_SELECTED));
      t.recStatus = status;
      applyChoices(t, choices);
      t.update();
    },
    updateRecommendationCopy(index, patch) {
      const card = t.recommendations[index];
      if (card) Object.assign(card, structuredClone(patch));
      t.update();
    },
    setSegmentCopyMode(mode) {
      t.combineCopyMode = mode === 'shared' ? 'shared' : 'per-segment';
      t.update();
    },
    setRange(start, end, cuts) {
      const hasMoved = start !== t.range.start || end !== t.range.end;
      t.range = { start, end };
      if (cuts !== undefined) t.cuts = cuts?.length ? structuredClone(cuts) : undefined;
      t.update();
      if (hasMoved && start >= t.view.start && end <= t.view.end) keepInSight(t, { start, end });
    },
    setSelections(selections, activeIndex) {
      t.selections = selections;
      t.activeSelection = activeIndex;
      t.update();
    },
    setPreviewState(state) {
      if (t.preview?.active && !state.active) t.playingRecIndex = -1;
      t.preview = { ...state };
      t.update();
    },
    setPlayingCueKey(key) {
      if (key === t.playingCueKey) return;
      t.playingCueKey = key;
      t.update();
    },
    setHistoryState(canUndo, canRedo) {
      t.canUndo = canUndo;
      t.canRedo = canRedo;
      t.update();
    },
    setPlayhead(time, { follow = false } = {}) {
      t.playhead = time;
      paintPlayhead(t);
      if (!follow || t.options.transcriptMode) return;
      if (time < t.view.start || time > t.view.end) setView(t, clamp(time, 0, duration));
      keepInSight(t, { start: time, end: time });
    },
  };
}

function applyChoices(
  t: Trimmer,
  { count, kind, musicSuggestion, segmentCopyMode, showReinterpretation, ...music }: NewRecommendationOptions,
) {
  if (count) t.recommendCount = countOf(count);
  if (kind) t.recommendKind = normalizeRecommendKind(kind);
  if (musicSuggestion !== undefined) t.musicSuggestion = structuredClone(musicSuggestion ?? undefined);
  if (segmentCopyMode) t.combineCopyMode = segmentCopyMode === 'shared' ? 'shared' : 'per-segment';
  t.combineReinterp = showReinterpretation ?? t.combineReinterp;
  t.music = normalizeMusicClimaxConfig({
    targetDuration: music.musicTargetDuration ?? t.music.targetDuration,
    preRoll: music.musicPreRoll ?? t.music.preRoll,
    phraseStyle: music.musicPhraseStyle ?? t.music.phraseStyle,
    customPhrase: music.musicCustomPhrase ?? t.music.customPhrase,
  });
}
