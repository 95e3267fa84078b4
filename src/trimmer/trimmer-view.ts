/*
 * Turns the trimmer's state into markup and leaves that state as it finds it. One function lays
 * down the frame, whose `data-part` elements are the places for the pieces that the others build,
 * from the head and the layer over the waveform to the fields and tools. Controls carry no
 * handlers, only `data-` attributes that name an action, an index or an edge of the range. Times
 * become percentages of the view or of the whole source, so most pieces need no layout. The window
 * on the overview does: it depends on how far the area is scrolled.
 */
import type { TimeSpan } from '../model/ranges';
import { html, type Markup } from '../shared/html';
import { keptSeconds } from '../timeline/kept-time';
import { MAX_SELECTIONS } from '../timeline/manual-clips';
import { type RangeBand, rangeBands } from '../timeline/range-list';
import { fitsOneShort, LONGEST_SECONDS, tenth } from '../timeline/times';
import { longestSpan, removedTrimRanges, trimTime } from '../timeline/trim-range';
import type { CollectedRange } from './trimmer-options';
import {
  cardLabel,
  cardsSeconds,
  currentClip,
  currentCuts,
  currentSeconds,
  cutBounds,
  isPlaying,
  isRecMatch,
  joinedSeconds,
  oneDecimal,
  selectedIndexes,
  selectionClip,
  selectionsSeconds,
  separateSeconds,
  type Trimmer,
} from './trimmer-state';
import { percentAt, visibleTimeBounds } from './trimmer-track';

// What stands on the screen, as functions of the state. The panel of the recommendations has a file of its own.

const MARK_COLOURS = ['#b8f17f', '#7fd9ee', '#ffbd7d', '#c6a5ff', '#f294ba'];
/**
 * Colours repeat after the fifth: index 5 gets the same one as index 0. Marks and chips both call
 * this with the index of the selection, so a range has one colour in both places.
 */
const markColour = (index: number) => `--mark:${MARK_COLOURS[index % MARK_COLOURS.length]}`;

/** The height of a waveform that is pleasant to hold, in layout pixels. */
const TRACK_HEIGHT = 84;
/** The least height of a lane of ranges, in layout pixels. */
const LANE_HEIGHT = 34;

/** The places that the render pass fills; the caller may put its list of subtitles before the time fields. */
export function widgetView({ transcriptMode, disabled, duration }: Trimmer['options']): Markup {
  // A disabled fieldset disables the buttons and inputs inside it, so one attribute covers each
  // group. Sliders made from a `div` aren't form controls and stay out of its reach; the listeners
  // of the overview check `disabled` themselves.
  const isFixed = disabled && 'disabled';
  // Hides the waveform and the head when ranges are picked from subtitles. The time fields and the
  // tools serve both modes.
  const isList = transcriptMode && 'hidden';
  // The overview row is hidden under the opposite of the condition in `hasOverview`; the two have
  // to change together.
  return html`<section class="trimmer" data-part="root" aria-label="${transcriptMode ? '자막으로 구간 자르기' : '파형으로 구간 자르기'}">
    <div class="trim-sound" ${isList}>
      <div class="trim-area" data-part="area">
        <div class="trim-track" data-part="track" ${disabled && html`aria-disabled="true"`}>
          <div class="trim-wave">
            <canvas data-part="wave" role="img" aria-label="원본 음성의 실제 파형"></canvas>
            <fieldset data-part="layer" aria-label="추천 구간 표시" ${isFixed}></fieldset>
          </div>
          <div class="trim-ruler" data-part="ruler" aria-hidden="true"></div>
        </div>
      </div>
      <p class="trim-status" data-part="status" role="status"></p>
    </div>
    <fieldset class="trim-overview-row" ${isFixed} ${(transcriptMode || duration <= LONGEST_SECONDS) && 'hidden'}>
      <button type="button" data-trim="pan-start" aria-label="파형 맨 앞으로 이동">⏮ 앞</button>
      <div class="trim-overview" data-part="overview">
        <canvas data-part="overviewWave" aria-hidden="true"></canvas>
        <div data-part="overviewLayer"></div>
      </div>
      <button type="button" data-trim="pan-end" aria-label="파형 맨 뒤로 이동">뒤 ⏭</button>
    </fieldset>
    <fieldset class="trim-head" data-part="head" ${isFixed} ${isList}></fieldset>
    <section class="rec" data-part="panel" aria-label="추천구간 미리보기 및 선택 생성" hidden>
      <fieldset data-part="recHead" ${isFixed}></fieldset>
      <fieldset data-part="recCards" ${isFixed}></fieldset>
      <fieldset data-part="recGenerate" ${isFixed}></fieldset>
    </section>
    <fieldset class="trim-time-fields" data-part="fields" ${isFixed}></fieldset>
    <fieldset class="trim-tools" data-part="tools" ${isFixed}></fieldset>
  </section>`;
}

export function headView(t: Trimmer): Markup {
  // `aria-pressed` needs the word "false" for a toggle that is off, hence the `String` around the
  // comparison.
  const scope = (id: Trimmer['playbackScope'], label: string) =>
    html`<button type="button" data-trim-scope="${id}" aria-pressed="${String(t.playbackScope === id)}">${label}</button>`;
  return html`<p class="trim-readout"><span>${trimTime(t.playhead)} / ${trimTime(t.options.duration)}</span> <b>${totalBadge(t)}</b></p>
    <div class="trim-scope">
      <div class="trim-switch" role="group" aria-label="재생 범위">${scope('full', '전체 영상')}${scope('selection', '선택 구간만')}</div>
      <button type="button" class="trim-button" data-trim="reset-range">구간 초기화</button>
    </div>`;
}

/**
 * The first case that applies wins: collected ranges, then two or more ticked recommendations,
 * then the current range. A single ticked recommendation therefore still shows the seconds of the
 * current range.
 */
function totalBadge(t: Trimmer): string {
  // An index that no longer has a recommendation drops out here instead of putting a hole in the
  // list.
  const checked = selectedIndexes(t).flatMap(index => t.recommendations[index] ?? []);
  const removed = removedTrimRanges(t.options.duration, currentCuts(t), cutBounds(t));
  const removedSeconds = removed.reduce((sum, { duration }) => sum + duration, 0);
  if (t.selections.length) return `담은 ${t.selections.length}개 · 총 ${oneDecimal(selectionsSeconds(t))}초`;
  if (checked.length > 1) return `선택 ${checked.length}개 · 총 ${oneDecimal(cardsSeconds(t, checked))}초`;
  const total = `총 ${oneDecimal(currentSeconds(t))}초`;
  // Cuts that come to 0.05 seconds or less aren't mentioned; 0.3 seconds are.
  return removedSeconds > 0.05 ? `${total} (✂${oneDecimal(removedSeconds)}초)` : total;
}

/** What lies over the waveform. `width`: layout pixels of the track. */
export function layerView(t: Trimmer, width: number): Markup {
  const { range, view, options } = t;
  // Both comparisons are strict, so a range that merely touches the view doesn't count: with a
  // view of 10–20 s, a range of 5–10 s is out.
  const isInView = range.start < view.end && range.end > view.start && !options.emptySelection;
  const { bands, lanes } = rangeBands(
    t.selections,
    options.emptySelection ? undefined : range,
    t.activeSelection,
    view,
    width,
  );
  // The band with this index supplies the lane for the range and its handles. It is left out of
  // the marks below, since `rangeView` draws it with its own label and slider.
  const own = t.selections[t.activeSelection] ? t.activeSelection : -1;
  const lane = bands.find(band => band.index === own)?.lane ?? 0;
  // Lanes share the height evenly: of 4 lanes, lane 2 gets a top of 50% and a height of 25%.
  const row = (index: number) => `top:${(100 * index) / lanes}%;height:${100 / lanes}%`;
  // The handles don't wait for `isInView`, because `handleView` tests each edge by itself. A long
  // range can thus show one handle, or none while its middle fills the view.
  return html`${t.recommendations.map((_, index) => zoneView(t, index, width))}
    ${bands.map(band => band.index !== own && markView(band, row(band.lane)))}
    ${isInView && rangeView(t, row(lane))}
    ${!options.emptySelection && (['start', 'end'] as const).map(edge => handleView(t, edge, row(lane)))}
    ${
      t.playhead >= view.start &&
      t.playhead <= view.end &&
      html`<div class="trim-playhead" data-trim-playhead style="left:${percentAt(view, t.playhead)}%" role="slider" tabindex="0"
        aria-label="파형 재생 위치" ${valuesView(t.playhead, 0, options.duration)}></div>`
    }`;
}

/** Pixels that the waveform needs for its ranges. */
export function waveHeight(t: Trimmer, width: number): number {
  // These must be the same arguments that `layerView` gives to `rangeBands`; otherwise the height
  // would be reckoned for another number of lanes than is drawn.
  const current = t.options.emptySelection ? undefined : t.range;
  const { lanes } = rangeBands(t.selections, current, t.activeSelection, t.view, width);
  // Two lanes need 68 pixels and fit into the usual 84; three raise the height to 102.
  return Math.max(TRACK_HEIGHT, LANE_HEIGHT * lanes);
}

/**
 * The text is there because a bare number of seconds is hard to follow when read aloud; a slider's
 * `aria-valuetext` is announced in place of its number.
 */
const valuesView = (value: number, least: number, most: number, text = trimTime(value)) =>
  html`aria-valuemin="${tenth(least)}" aria-valuemax="${tenth(most)}" aria-valuenow="${tenth(value)}" aria-valuetext="${text}"`;

/** A recommended segment; at least as wide as a finger can hit. */
function zoneView(t: Trimmer, index: number, width: number): Markup | false {
  const card = t.recommendations[index];
  if (!card || card.end < t.view.start || card.start > t.view.end) return false;
  // 28 pixels as a share of the track: 4% when it is 700 pixels wide.
  const least = Math.min(25, (100 * 28) / Math.max(200, width));
  const left = percentAt(t.view, card.start);
  const size = Math.max(least, percentAt(t.view, card.end) - left);
  // A zone that was widened near the right end moves left to stay on the track: at 98% with a size
  // of 4% it starts at 96%.
  const start = Math.max(0, Math.min(left, 100 - size));
  const label = cardLabel(card, index);
  // These states are independent, and a zone can carry several of the classes at once.
  const marks = [
    isRecMatch(t, card) && 'active',
    t.selectedRecs.has(index) && 'selected',
    isPlaying(t, index) && 'playing',
  ];
  return html`<button type="button" class="trim-zone ${marks.filter(Boolean).join(' ')}" data-rec-preview="${index}"
    style="left:${start}%;width:${Math.min(size, 100 - start)}%"
    aria-label="${label} (${trimTime(card.start)}~${trimTime(card.end)}) 미리보기"><small>${label}</small></button>`;
}

/**
 * The attribute holds the index from 0, while the label and the text count from 1.
 */
const markView = ({ index, left, width }: RangeBand, row: string) =>
  html`<button type="button" class="trim-mark" data-trim-selection="${index}" aria-label="${index + 1}번 담은 구간 선택"
    style="left:${left}%;width:${width}%;${row};${markColour(index)}">${index + 1}</button>`;

function rangeView(t: Trimmer, row: string): Markup {
  const { range, view, options } = t;
  // `percentAt` stops at 0 and 100, so only the part in view is drawn. In a view of 10–30 s, a
  // range of 5–20 s gets left 0% and width 50%, and the class `from-before` tells that it began
  // earlier.
  const left = percentAt(view, range.start);
  const length = range.end - range.start;
  const cutOff = [range.start < view.start && 'from-before', range.end > view.end && 'goes-on'];
  const number = t.selections[t.activeSelection] ? `${t.activeSelection + 1}번 ` : '';
  // The slider moves the whole range and its value is the start, so its maximum is the duration
  // less the length: 45 for 15 seconds of a 60-second source. The pill stands at the middle of the
  // part in view, not of the entire range.
  return html`<div class="trim-range ${cutOff.filter(Boolean).join(' ')}" data-trim-range role="slider" tabindex="0"
    style="left:${left}%;width:${percentAt(view, range.end) - left}%;${row}" aria-label="선택 구간 이동"
    ${valuesView(range.start, 0, Math.max(0, options.duration - length), `${trimTime(range.start)}부터 ${trimTime(range.end)}`)}
    ><span>${number}구간 이동</span></div>
    <b class="trim-pill" style="--at:${(left + percentAt(view, range.end)) / 2}%">총 ${oneDecimal(currentSeconds(t))}초</b>`;
}

function handleView(t: Trimmer, edge: keyof TimeSpan, row: string): Markup | false {
  const { start, end } = t.range;
  const longest = longestSpan(currentClip(t));
  const time = t.range[edge];
  // Without this, `percentAt` would pin an edge that is out of view to the border of the track,
  // where it would pass for the real position.
  if (time < t.view.start || time > t.view.end) return false;
  // Each edge is limited by the other: at least 0.1 seconds stay between them, and at most
  // `longest`. With an end at 100 and a longest span of 60, the start may go from 40 to 99.9.
  const values =
    edge === 'start'
      ? valuesView(start, Math.max(0, end - longest), end - 0.1)
      : valuesView(end, start + 0.1, Math.min(t.options.duration, start + longest));
  return html`<div class="trim-handle" data-trim-edge="${edge}" role="slider" tabindex="0"
    aria-label="${edge === 'start' ? '자르기 시작 위치' : '자르기 끝 위치'}" style="--at:${percentAt(t.view, time)}%;${row}" ${values}></div>`;
}

/** The times along a track that is `width` layout pixels wide. */
export function rulerView({ view }: Trimmer, width: number): Markup {
  // About one time for every 180 pixels, between 5 and 13 of them: 720 pixels give 5, 1440 give 9.
  const count = Math.max(5, Math.min(13, Math.round(width / 180) + 1));
  // Dividing by `count - 1` puts the first time on the start of the view and the last on its end:
  // 0, 15, 30, 45 and 60 for a minute with five. The count is at least 5, so the divisor can't be
  // 0.
  const times = Array.from({ length: count }, (_, i) => view.start + (i / (count - 1)) * (view.end - view.start));
  return html`${times.map(time => html`<span>${trimTime(time)}</span>`)}`;
}

export function overviewView(t: Trimmer): Markup {
  const { duration, emptySelection } = t.options;
  // This is the part of the track that is scrolled into sight, which can be less than `t.view`. It
  // is measured on the page, so the result changes with scrolling even when the state doesn't.
  const seen = visibleTimeBounds(t);
  const whole = { start: 0, end: duration };
  // Keeps short spans visible without running over the right end. In a source of 1000 seconds,
  // 995–1000 with a least width of 1.5 starts at 98.5% instead of 99.5%.
  const place = ({ start, end }: TimeSpan, least: number) => {
    const left = percentAt(whole, start);
    return `left:${Math.min(left, 100 - least)}%;width:${Math.max(least, percentAt(whole, end) - left)}%`;
  };
  // The value is the middle of what is in sight, the same point from which the arrow keys step in
  // `listenToOverview`.
  return html`${t.recommendations.map(card => html`<i class="trim-overview-zone" style="${place(card, 1.5)}"></i>`)}
    ${!emptySelection && html`<i class="trim-overview-range" style="${place(t.range, 1.5)}"></i>`}
    <div class="trim-overview-window" style="${place(seen, 6)}" role="slider" tabindex="0" aria-label="전체 구간 위치 이동"
      aria-valuemin="0" aria-valuemax="${duration}" aria-valuenow="${Math.round((seen.start + seen.end) / 2)}"
      aria-valuetext="${trimTime(seen.start)}~${trimTime(seen.end)}"></div>`;
}

export function fieldsView(t: Trimmer): Markup | false {
  if (t.options.emptySelection) return false;
  const seconds = oneDecimal(currentSeconds(t));
  // No list of cuts means one unbroken piece, and the number of pieces is only shown from two on.
  const pieces = currentCuts(t)?.length ?? 1;
  const count = t.selections.length;
  const length = count
    ? `현재 ${seconds}초 · 총 ${oneDecimal(selectionsSeconds(t))}초 (${count}개)`
    : `총 ${seconds}초${pieces > 1 ? ` (${pieces}구간)` : ''}`;
  // A step button packs the edge and the seconds into one attribute, such as `start:-1`, so
  // whoever reads it has to split at the colon.
  const field = (edge: keyof TimeSpan, name: string) => html`<div class="trim-time">
    <span>${name}</span>
    <button type="button" data-trim-step="${edge}:-1" aria-label="${name} 1초 뒤로">-1초</button>
    <input data-trim-time="${edge}" inputmode="decimal" autocomplete="off" aria-label="자르기 ${name} 시간" value="${trimTime(t.range[edge])}">
    <button type="button" data-trim-step="${edge}:1" aria-label="${name} 1초 앞으로">+1초</button>
  </div>`;
  return html`${field('start', '시작')}<i aria-hidden="true">→</i>${field('end', '끝')}<output class="trim-length">${length}</output>`;
}

/** Makes the button that deletes a range another one for the next: the second tap of a double tap isn't meant for that. */
const idOf = (range: CollectedRange | undefined) => range && html`data-range="${range.selectionId}"`;

export function toolsView(t: Trimmer): Markup {
  const { emptySelection, transcriptMode, onGenerateSelections } = t.options;
  const count = t.selections.length;
  // Counts from 1 for the reader. When the active index points at no collected range, the delete
  // button is disabled and falls back to its general label.
  const active = t.selections[t.activeSelection] ? `${t.activeSelection + 1}번 구간` : '';
  // The sum for ranges made one by one, used by the preview and the separate shorts. The button
  // that joins them shows `joinedSeconds` instead.
  const total = oneDecimal(separateSeconds(t));
  // A tool that isn't shown remains in the markup with `hidden`, so the row has the same buttons
  // in the same order in every state.
  const tool = (action: string, label: string, isShown = true, isDisabled = false, mark?: Markup) =>
    html`<button type="button" class="trim-button" data-trim="${action}" ${mark} ${!isShown && 'hidden'} ${isDisabled && 'disabled'}>${label}</button>`;
  // The buttons that make shorts need a collected range and an `onGenerateSelections` option. With
  // one range there is nothing to join, so only the separate action is offered.
  return html`<div class="trim-play" ${emptySelection && 'hidden'}>
      ${tool('play', '▷ 선택 구간 재생')}${tool('current', '현재 위치부터')}${tool('focus', '선택 구간 보기', !transcriptMode)}
    </div>
    <div class="trim-bar"><h3>${transcriptMode ? '자막으로 구간 선택' : '구간 자르기 · 음성 파형'}</h3>
      ${tool('undo', '↶ 되돌리기', true, !t.canUndo)}${tool('redo', '↷ 다시 실행', true, !t.canRedo)}
    </div>
    <div class="trim-queue-tools">
      ${tool('add-range', '＋ 구간 추가', true, count >= MAX_SELECTIONS)}
      ${tool('remove-range', active ? `${active} 삭제` : '선택 구간 삭제', true, !active, idOf(t.selections[t.activeSelection]))}
      ${tool('restore-range', '↶ 삭제 취소', Boolean(t.options.canRestoreSelection))}
      ${tool('all-ranges', '모든 구간 보기', count > 1 && !transcriptMode)}
      ${tool('preview-all', `▶ 담은 ${count}개 구간 모두 미리보기 (총 ${total}초)`, count > 0)}
      ${tool('stop-preview', '■ 미리 재생 중지', Boolean(t.preview?.active))}
    </div>
    <p class="trim-note" role="status" aria-live="polite">${t.preview?.message}</p>
    ${count > 0 && selectionsView(t)}
    ${
      count > 0 &&
      onGenerateSelections &&
      html`<div class="trim-generate" data-part="generate">${
        count > 1
          ? [
              tool(
                'make-added-combine',
                `🎬 담은 ${count}개 구간 합쳐 1개 쇼츠 만들기 (총 ${oneDecimal(joinedSeconds(t))}초)`,
              ),
              tool('make-added-each', `✨ 담은 ${count}개 구간 각각 별도 쇼츠 만들기 (총 ${total}초)`),
            ]
          : tool('make-added-each', `🎬 담은 구간으로 쇼츠 만들기 (총 ${total}초)`)
      }</div>`
    }
    <p class="trim-note" data-part="help" ${transcriptMode && 'hidden'}>${
      emptySelection
        ? '구간이 없어요. ＋ 구간 추가로 시작하세요.'
        : '주황색 추천구간을 눌러 미리보기하고, 손잡이로 길이 · 가운데로 위치를 조절하세요.'
    }</p>`;
}

function selectionsView(t: Trimmer): Markup {
  const count = t.selections.length;
  // The limit is tested against the joined length, although the summary beside it shows
  // `selectionsSeconds`. The sentence appears only from two ranges on.
  const fits = fitsOneShort(joinedSeconds(t))
    ? `1개 합본 가능 (최대 ${LONGEST_SECONDS}초)`
    : `${LONGEST_SECONDS}초 초과 · 각각 ${count}개로 제작 가능`;
  const chip = (index: number) => {
    const clip = selectionClip(t, index);
    if (!clip) return false;
    // The preview's index marks a chip only while `playingRecIndex` is negative; an active preview
    // with a matching index isn't enough.
    const isPreviewed = t.preview?.active && t.preview.index === index && t.playingRecIndex < 0;
    return html`<span class="trim-chip" style="${markColour(index)}">
      <button type="button" data-trim-selection="${index}" aria-pressed="${String(index === t.activeSelection)}" ${isPreviewed && html`aria-current="true"`}
        >${index + 1}번 · ${trimTime(clip.start)}–${trimTime(clip.end)} (${oneDecimal(keptSeconds(clip))}초)</button>
      <button type="button" data-trim-remove="${index}" ${idOf(t.selections[index])} aria-label="${index + 1}번 구간 삭제">삭제</button>
    </span>`;
  };
  // Chips are built by index because the clip, the colour and the actions are all looked up by it;
  // a selection without a clip yields no chip but still counts in the heading.
  return html`<p class="trim-summary" data-part="summary"><b>📌 담은 구간 ${count}개 · 총 ${oneDecimal(selectionsSeconds(t))}초</b>
      <span>${count > 1 ? fits : '구간을 더 추가해 합치거나 바로 제작하세요'}</span></p>
    <div class="trim-chips" data-part="chips" role="group" aria-label="담은 구간 바로 선택">${t.selections.map((_, index) => chip(index))}</div>`;
}
