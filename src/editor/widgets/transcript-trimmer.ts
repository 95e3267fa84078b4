/*
 * Draws the spoken lines of a source as a clickable list and reports choices through callbacks; it
 * changes neither the range, the cuts nor the lines itself. Mounting classes each line once as
 * kept, cut or outside and puts the result, with filter, page and open row, in one view object
 * that the functions share. Drawing writes the markup from that view, then paints the marks for
 * the current, open and playing line, which can later change without a redraw. One click listener
 * on the host passes a press to the tools of a row or of the list. A new range or new cuts need a
 * new mount.
 */
import type { KeptSegment, TimeSpan } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import { html, type Markup, setMarkup } from '../../shared/html';
import { keptSeconds, keptSegments } from '../../timeline/kept-time';
import { clamp, HAIR, LONGEST_SECONDS, overlapSeconds, SHORTEST_SECONDS } from '../../timeline/times';
import { trimTime } from '../../timeline/trim-range';
import type { CueLine } from '../../trimmer/audio-trimmer';
import './transcript-trimmer.css';

/** A line of the list. `cutOut` marks one that lies inside the range but is cut out. */
export type TranscriptLine = SubtitleCue & { cutOut?: boolean };

/**
 * What the list of lines shows and calls. `index` is the place of a line in `cues`; an action without its callback
 * isn't offered.
 */
export interface TranscriptTrimmerOptions {
  /** The lines to show, sorted by start. */
  cues?: TranscriptLine[];
  /**
   * Without a range an empty one at 0 is used.
   */
  range?: TimeSpan;
  /**
   * Besides lines marked `cutOut`, a line can count as cut only when this has entries.
   */
  cuts?: KeptSegment[];
  /** Seconds that a short of the range lasts; its kept time when absent. */
  seconds?: number;
  /**
   * Read once, at the mount; later times come through `setCurrentTime`.
   */
  currentTime?: number;
  hideSubtitles?: boolean;
  /**
   * The cards show only together with `onSelectRecommendation`.
   */
  recommendations?: Recommendation[];
  /** The place of the card that the range belongs to; −1, or absent, for none. */
  selectedRecommendationIndex?: number;
  onSeek(time: number): void;
  /**
   * Gets the line and the edge to move; the list itself keeps drawing the range it was mounted
   * with.
   */
  onBoundary(line: TranscriptLine, key: 'start' | 'end'): void;
  onSelectRecommendation?(index: number): void;
  /**
   * The `key` passed here is the one that `setPlayingCueKey` expects back to mark this row.
   */
  onPlayCueLine?(line: Pick<CueLine, 'key' | 'start' | 'end' | 'text'> & { idx: number }): void;
  onToggleHideSubtitles?(hidden: boolean): void;
  /**
   * Offered on kept lines, as are cutting and correcting; restoring is offered on cut ones.
   */
  onToggleCueHidden?(line: TranscriptLine, index: number): void;
  onBlurCue?(line: TranscriptLine): void;
  onCutCue?(line: TranscriptLine, index: number): void;
  onRestoreCue?(line: TranscriptLine, index: number): void;
  /**
   * Called with trimmed text that is neither empty nor equal to the line's text.
   */
  onEditCueText?(line: TranscriptLine, text: string, index: number): void;
  onCreateCaptions?(): void;
}

export interface TranscriptTrimmer {
  /** Marks the line that plays alone, by its `key`; none without one. */
  setPlayingCueKey(key?: string): void;
  setCurrentTime(time?: number): void;
  destroy(): void;
}

/** How many lines a page shows: a long source has thousands. */
const PAGE_SIZE = 80;

/**
 * A line of the range that is hardly heard is `cut` when there are cuts, else `outside`.
 */
type LineState = 'kept' | 'cut' | 'outside';

/**
 * Shared by all the drawing and click functions. Changing `filter`, `page` or `editing` needs
 * `draw`, as they decide the markup; for `open`, `playing` and `time`, `markRows` is enough.
 */
interface View {
  readonly host: HTMLElement;
  readonly options: TranscriptTrimmerOptions;
  readonly signal: AbortSignal;
  readonly lines: TranscriptLine[];
  /** How each line stands to the clip, in the order of `lines`. */
  readonly states: LineState[];
  filter: 'all' | 'selected';
  page: number;
  /** The line that shows its tools, and the one whose text is being corrected; −1 for none. */
  open: number;
  editing: number;
  playing?: string;
  time?: number;
}

/** The spoken lines of a source, to choose by them what stays of it. */
export function mountTranscriptTrimmer(host: HTMLElement, options: TranscriptTrimmerOptions): TranscriptTrimmer {
  const abort = new AbortController();
  const lines = options.cues ?? [];
  const states = lines.map(line => stateOf(line, options));
  const { currentTime: time } = options;
  const view: View = {
    host,
    options,
    signal: abort.signal,
    lines,
    states,
    filter: 'all',
    page: 0,
    open: -1,
    editing: -1,
  };
  view.time = time;
  const current = lines.findIndex(line => isCurrent(line, time));
  // Without a line at the current time, the first line of the clip shows its tools.
  view.open = current < 0 ? firstSelected(view) : current;
  showSelection(view);
  // The listener sits on the host, so it goes on working when a redraw replaces the buttons.
  host.addEventListener('click', event => press(view, event), { signal: abort.signal });
  return {
    setPlayingCueKey(key) {
      view.playing = key;
      markRows(view);
    },
    setCurrentTime(now) {
      view.time = now;
      markRows(view);
    },
    destroy() {
      // Removes the click listener and also stops a scroll that still waits for its frame.
      abort.abort();
      setMarkup(host, html``);
    },
  };
}

/** The range when it begins or ends at a line. The other edge stays where it can, else the length does. */
export function transcriptBoundary(range: TimeSpan, line: TimeSpan, key: 'start' | 'end', duration: number): TimeSpan {
  const length = clamp(range.end - range.start, 0.1, LONGEST_SECONDS);
  const isClip = (start: number, end: number) => end - start >= SHORTEST_SECONDS && end - start <= LONGEST_SECONDS;
  if (key === 'start') {
    // Leaves at least 0.1 seconds of source after the start, so the range can't become empty at
    // the very end.
    const start = clamp(line.start, 0, duration - 0.1);
    return { start, end: isClip(start, range.end) ? range.end : Math.min(duration, start + length) };
  }
  const end = Math.min(duration, Math.max(0.1, line.end));
  return { start: isClip(range.start, end) ? range.start : Math.max(0, end - length), end };
}

// Lines

function stateOf(line: TranscriptLine, { range = { start: 0, end: 0 }, cuts }: TranscriptTrimmerOptions): LineState {
  // Without segments this is -Infinity, so the line can't be kept.
  const heard = Math.max(...keptSegments({ ...range, cuts }).map(segment => overlapSeconds(line, segment)));
  // Half of the line is enough, within 0.05 to 0.12 seconds: a line of 0.16 seconds needs 0.08,
  // one of 3 seconds needs 0.12. HAIR is taken off so that a rounding error doesn't decide.
  const least = clamp((line.end - line.start) / 2, 0.05, 0.12) - HAIR;
  if (!line.cutOut && heard >= least) return 'kept';
  // A line that reaches into the range by 0.02 seconds or less is a neighbour, not one that was
  // cut.
  const isInside = line.end > range.start + 0.02 && line.start < range.end - 0.02;
  return line.cutOut || (cuts?.length && isInside) ? 'cut' : 'outside';
}

/**
 * An absent time becomes NaN, which fails both comparisons, so no line is current. As a line
 * counts 0.02 seconds early, two can be current at once: at 4.99 both one that ends at 5 and one
 * that starts at 5.
 */
const isCurrent = ({ start, end }: TimeSpan, time = Number.NaN) => start - 0.02 <= time && time < end;

/**
 * Built from the place in `lines`, so a key stays right only as long as the list keeps its order.
 */
const keyOf = (index: number) => `tr:${index}`;

/** The first line of the clip; without one the first after its start. −1 when there is none either. */
function firstSelected({ lines, states, options }: View): number {
  // Cut lines count as well, so a clip whose first line is cut still begins at that line.
  const first = states.findIndex(state => state !== 'outside');
  return first < 0 ? lines.findIndex(({ end }) => end >= (options.range?.start ?? 0)) : first;
}

/**
 * Gives places in `lines`, not the lines, since rows, states and keys all go by that place. Page 1
 * of the full list holds 80 to 159.
 */
function shownLines({ lines, states, filter, page }: View): number[] {
  const all = [...lines.keys()];
  if (filter === 'all') return all.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE);
  const selected = all.filter(index => states[index] !== 'outside');
  // The selection isn't paged. When it is empty the whole list appears, also without pages.
  return selected.length ? selected : all;
}

// Drawing

const listOf = ({ host }: View) => host.querySelector<HTMLElement>('.lines');

const rowOf = ({ host }: View, index: number) => host.querySelector<HTMLElement>(`[data-line="${index}"]`);

function draw(view: View): void {
  // New markup brings a new list element, so its scroll position is read before and put back
  // after.
  const top = listOf(view)?.scrollTop ?? 0;
  setMarkup(view.host, view.lines.length ? listView(view) : emptyView(view));
  // The markup holds no marks for the current, open or playing line; without this call a redraw
  // would lose them.
  markRows(view);
  const list = listOf(view);
  if (list) list.scrollTop = top;
}

function showSelection(view: View): void {
  // A first line at place 170 opens page 2. Where no line is found, −1 is raised to 0 for the
  // first page.
  if (view.filter === 'all') view.page = Math.floor(Math.max(0, firstSelected(view)) / PAGE_SIZE);
  draw(view);
  const scroll = () => {
    const list = listOf(view);
    const row = rowOf(view, firstSelected(view));
    // Puts the row 8 pixels below the top of the list. The subtraction needs both elements to have
    // the same offset parent, so giving the list a CSS position would shift the result.
    if (list && row && !view.signal.aborted) list.scrollTop = row.offsetTop - list.offsetTop - 8;
  };
  scroll();
  // The list gets its height with the next frame when it has just been put into the page.
  requestAnimationFrame(scroll);
}

/** Paints what changes in the rows while the source plays. */
function markRows(view: View): void {
  for (const row of view.host.querySelectorAll<HTMLElement>('[data-line]')) {
    const index = Number(row.dataset.line);
    const line = view.lines[index];
    const isPlaying = view.playing === keyOf(index);
    row.classList.toggle('is-current', Boolean(line && isCurrent(line, view.time)));
    row.classList.toggle('is-open', index === view.open);
    const play = row.querySelector('[data-line-tool="play"]');
    // The label is written only when the state changes, as this runs again with each new time.
    if (!play || play.classList.contains('is-playing') === isPlaying) continue;
    play.classList.toggle('is-playing', isPlaying);
    play.textContent = isPlaying ? '■ 정지' : '▶ 한 줄 듣기';
  }
}

function emptyView({ options }: View): Markup {
  return html`
    <div class="empty">
      <p>아직 인식한 자막이 없어요. 자막 쓰기에서 말소리로 자막을 만들 수 있어요.</p>
      ${options.onCreateCaptions && html`<button type="button" class="button" data-line-tool="captions">자막 쓰기로</button>`}
    </div>`;
}

function listView(view: View): Markup {
  return html`
    ${cardBar(view.options)}
    ${filterBar(view)}
    <ol class="lines" aria-label="시간별 자막 목록">${shownLines(view).map(index => rowView(view, index))}</ol>
    ${view.filter === 'all' && pageBar(view)}
    <p class="lines-help">문장을 누르면 해당 장면으로 이동해요. 시작·끝으로 남길 구간을 정하거나 대사를 직접 수정·삭제·복구하세요.</p>`;
}

const pressed = (isPressed: boolean) => html`aria-pressed="${String(isPressed)}"`;

function cardBar({
  recommendations = [],
  selectedRecommendationIndex,
  onSelectRecommendation,
}: TranscriptTrimmerOptions) {
  if (!recommendations.length || !onSelectRecommendation) return undefined;
  return html`
    <div class="lines-bar" role="group" aria-label="추천구간 자막 바로 보기">
      ${recommendations.map(
        (card, index) => html`
          <button type="button" class="trim-button" data-line-tool="card" data-card="${index}" ${pressed(index === selectedRecommendationIndex)}>
            🎯 ${card.label || `추천 ${index + 1}`} (${trimTime(card.start)} · ${keptSeconds(card).toFixed(1)}초)
          </button>`,
      )}
    </div>`;
}

function filterBar({ options, lines, states, filter }: View): Markup {
  const { range = { start: 0, end: 0 }, cuts, hideSubtitles = false, onToggleHideSubtitles } = options;
  // A given `seconds` wins over the kept time worked out from the range and its cuts.
  const { seconds = keptSeconds({ ...range, cuts }) } = options;
  const count = (wanted: LineState) => states.filter(state => state === wanted).length;
  const cut = count('cut');
  return html`
    <div class="lines-bar">
      <b>총 ${seconds.toFixed(1)}초</b>
      <button type="button" class="trim-button" data-line-tool="all" ${pressed(filter === 'all')}>전체 대사 (${lines.length})</button>
      <button type="button" class="trim-button" data-line-tool="selected" ${pressed(filter === 'selected')}>
        선택 구간만 (${count('kept')}${cut > 0 && ` · ✂${cut}`})
      </button>
      <button type="button" class="trim-button" data-line-tool="selection">선택 위치로</button>
      ${
        onToggleHideSubtitles &&
        html`<button type="button" class="trim-button" data-line-tool="hide-all">${hideSubtitles ? '👁 자막 다시 표시' : '🙈 자막 안 보이게'}</button>`
      }
    </div>`;
}

/**
 * With 170 lines, page 2 shows 161–170 and its next button is disabled. These disabled buttons are
 * what keeps `turnPage` within the list.
 */
function pageBar({ lines, page }: View): Markup {
  const first = page * PAGE_SIZE + 1;
  const last = Math.min(lines.length, (page + 1) * PAGE_SIZE);
  return html`
    <div class="lines-pages">
      <button type="button" class="button small" data-line-tool="previous" ${page === 0 && html`disabled`}>이전 자막</button>
      <span>${first}–${last} / ${lines.length}구간</span>
      <button type="button" class="button small" data-line-tool="next" ${last === lines.length && html`disabled`}>다음 자막</button>
    </div>`;
}

const STATE_NAMES = { kept: ' · 선택 구간', cut: ' · ✂ 잘라냄', outside: '' };

function rowView(view: View, index: number): Markup | undefined {
  const line = view.lines[index];
  const state = view.states[index] ?? 'outside';
  if (!line) return undefined;
  const name = `${STATE_NAMES[state]}${line.hidden ? ' · 🙈 자막 숨김' : ''}`;
  return html`
    <li class="line is-${state} ${line.hidden && 'is-hidden'}" data-line="${index}">
      <button type="button" class="line-text" data-line-tool="seek">
        <small>${trimTime(line.start)} → ${trimTime(line.end)}${name}</small>
        <span>${line.text}</span>
      </button>
      ${index === view.editing ? correctionView(line) : html`<div class="line-tools">${toolsView(view.options, line, state)}</div>`}
    </li>`;
}

function correctionView({ text }: TranscriptLine): Markup {
  return html`
    <div class="line-correction">
      <textarea aria-label="자막 문장" rows="${clamp(Math.ceil(text.length / 20), 2, 4)}">${text}</textarea>
      <button type="button" class="trim-button" data-line-tool="apply">✓ 수정 적용</button>
      <button type="button" class="trim-button" data-line-tool="cancel">취소</button>
    </div>`;
}

function toolsView(options: TranscriptTrimmerOptions, line: TranscriptLine, state: LineState): Markup[] {
  const isKept = state === 'kept';
  // A tool is drawn when its third value is truthy: its callback exists and, where it matters, the
  // line has the right state.
  const tools: [tool: string, name: string, isOffered: unknown][] = [
    ['play', '▶ 한 줄 듣기', options.onPlayCueLine],
    ['start', '여기서 시작', true],
    ['end', '여기서 끝', true],
    ['blur', '🌫️ 이 자막 구간만 블러', options.onBlurCue],
    ['hide', line.hidden ? '👁 자막 다시 표시' : '🙈 이 줄 자막 숨김', isKept && options.onToggleCueHidden],
    ['correct', '✏️ 자막 수정', isKept && options.onEditCueText],
    ['cut', '✂️ 이 대사·목소리 잘라내기', isKept && options.onCutCue],
    ['restore', '↶ 이 대사·목소리 복구', state === 'cut' && options.onRestoreCue],
  ];
  return tools.flatMap(([tool, name, isOffered]) =>
    isOffered ? html`<button type="button" class="trim-button" data-line-tool="${tool}">${name}</button>` : [],
  );
}

// Clicks

function press(view: View, event: Event): void {
  const button = event.target instanceof Element && event.target.closest<HTMLButtonElement>('[data-line-tool]');
  if (!button || button.disabled) return;
  const tool = button.dataset.lineTool ?? '';
  // A button outside the rows gets −1, which finds no line, and so is looked up among the list's
  // tools.
  const index = Number(button.closest<HTMLElement>('[data-line]')?.dataset.line ?? -1);
  const line = view.lines[index];
  if (line) lineTools[tool]?.(view, line, index);
  else listTools[tool]?.(view, button);
}

function turnPage(view: View, step: number): void {
  view.page += step;
  // The corrected line may not be on the new page, so its unsaved text is dropped.
  view.editing = -1;
  draw(view);
  // Must follow `draw`, which would otherwise put the old scroll position back.
  listOf(view)?.scrollTo({ top: 0 });
}

function filterBy(view: View, filter: View['filter']): void {
  view.filter = filter;
  view.editing = -1;
  showSelection(view);
}

/**
 * Redraws with the text field in that row; −1 closes the one that is open.
 */
function correct(view: View, index: number): void {
  view.editing = index;
  draw(view);
}

const listTools: Record<string, (view: View, button: HTMLElement) => void> = {
  captions: ({ options }) => options.onCreateCaptions?.(),
  card: ({ options }, button) => options.onSelectRecommendation?.(Number(button.dataset.card)),
  'hide-all': ({ options }) => options.onToggleHideSubtitles?.(!options.hideSubtitles),
  all: view => filterBy(view, 'all'),
  selected: view => filterBy(view, 'selected'),
  // Does the same as `all`: going to the selection means leaving the filter and turning to the
  // page that holds it.
  selection: view => filterBy(view, 'all'),
  previous: view => turnPage(view, -1),
  next: view => turnPage(view, 1),
};

const lineTools: Record<string, (view: View, line: TranscriptLine, index: number) => void> = {
  seek(view, { start }, index) {
    view.open = index;
    // Marks the row at once, before the player reports its new time. Nothing is redrawn, so a
    // correction in progress stays.
    view.time = start;
    markRows(view);
    view.options.onSeek(start);
  },
  play({ options }, { start, end, text }, index) {
    options.onPlayCueLine?.({ key: keyOf(index), start, end, text, idx: index });
  },
  start: ({ options }, line) => options.onBoundary(line, 'start'),
  end: ({ options }, line) => options.onBoundary(line, 'end'),
  blur: ({ options }, line) => options.onBlurCue?.(line),
  hide: ({ options }, line, index) => options.onToggleCueHidden?.(line, index),
  cut: ({ options }, line, index) => options.onCutCue?.(line, index),
  restore: ({ options }, line, index) => options.onRestoreCue?.(line, index),
  correct(view, _, index) {
    // This calls the function above, not this method, whose name isn't in scope in its own body.
    // The text field exists only after that redraw, so the focus comes last.
    correct(view, index);
    rowOf(view, index)?.querySelector('textarea')?.focus();
  },
  cancel: view => correct(view, -1),
  apply(view, line, index) {
    // Read before the redraw removes the field. The new text goes to the callback and isn't
    // written into the line here.
    const text = rowOf(view, index)?.querySelector('textarea')?.value.trim();
    correct(view, -1);
    if (text && text !== line.text) view.options.onEditCueText?.(line, text, index);
  },
};
