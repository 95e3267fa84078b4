/*
 * Draws the calendar tab from the studio's state and the stored document, and turns presses on it
 * into changes of that state. Each handler changes the state first and then renders, which builds
 * the whole view anew. Archived posts and those of other channels are taken out once, before the
 * filter bar, the grid, the day box and the month board get their share. The upload filter narrows
 * just the titles in the grid and the list of the selected day.
 */
import {
  type CreatorPost,
  isActivePost,
  isUploadedPost,
  postUploadStatus,
  summarizeUploadPosts,
} from '../../model/creator';
import { settled } from '../../shared/folds';
import { html, type Markup } from '../../shared/html';
import { onHook } from '../../shared/room';
import { byId } from '../calendar/creator-data';
import { addMonths, calendarDays, localDay, monthOfDay } from '../calendar/days';
import { isBegun, withDay } from '../calendar/forms-data';
import { channelChoiceMarkup, reveal } from './fields-ui';
import { editedPostKey, postBox } from './post-form-ui';
import { archivedPosts, dayBox, monthBoard } from './posts-ui';
import { seriesBox } from './series-ui';
import { changeForms, goToDay, type StudioState, type SubjectRows, type View } from './state';

// The calendar tab: its filters, the grid of the month, and the place of the boxes below.

const WEEKDAYS = ['일', '월', '화', '수', '목', '금', '토'];

/** A day of the grid has room for this many titles. */
const TITLES_PER_DAY = 2;

/**
 * `id` is compared with the upload status of a post, while `count` names the field of the summary
 * that the chip shows. `as const` keeps both as literal types, so that `counts[count]` can be
 * checked.
 */
const uploadFilters = [
  { id: 'all', label: '전체', count: 'total' },
  { id: 'pending', label: '🟠 올릴 것', count: 'pending' },
  { id: 'uploaded', label: '🟢 올린 것', count: 'uploaded' },
] as const;

const filtered = (posts: CreatorPost[], { uploadFilter }: StudioState) =>
  posts.filter(post => uploadFilter === 'all' || postUploadStatus(post) === uploadFilter);

/** A post without a time comes first in its day. */
function bySchedule(a: CreatorPost, b: CreatorPost): number {
  // Compared as text: "2025-03-04" without a time is the beginning of "2025-03-0409:30" and so
  // sorts before it. Posts with the same day and time fall back to `order`.
  const [first, second] = [a.day + a.time, b.day + b.time];
  if (first === second) return a.order - b.order;
  return first < second ? -1 : 1;
}

export const calendarView: View = (state, data) => {
  const { month, selectedDay, channelFilter } = state;
  const days = calendarDays(month);
  // An empty `channelFilter` lets the posts of all channels through. Everything below that is
  // given `posts` or `postsOn` has this filter applied already.
  const posts = data.posts.filter(post => isActivePost(post) && (!channelFilter || post.channelId === channelFilter));
  const postsOn = (day: string) => posts.filter(post => post.day === day);
  // "2025-03" becomes "2025년 03월".
  const monthName = `${month.replace('-', '년 ')}월`;
  const channels = channelChoiceMarkup(data.channels, channelFilter, {
    name: 'creator-channel-filter',
    label: '채널 필터',
    filter: true,
  });
  // `sort` works in place, which is fine here because it gets the new array of a `filter` and not
  // the document's own. The month board leaves the upload filter out, so it can list a post that
  // the day box hides.
  return html`
    ${filterBar(posts, state)}
    <div class="creator-head">
      <div class="creator-month">
        <button type="button" class="button small" data-month-shift="-1" aria-label="이전 달">이전</button>
        <h2 aria-live="polite">${monthName} 예약 달력</h2>
        <button type="button" class="button small" data-month-shift="1" aria-label="다음 달">다음</button>
      </div>
      ${settled('calendar-channel', '채널 필터', byId(data.channels, channelFilter)?.name ?? '모든 채널', channels)}
    </div>
    <div class="creator-grid" role="group" aria-label="예약 달력">
      ${WEEKDAYS.map(weekday => html`<span class="creator-weekday">${weekday}</span>`)}
      ${days.map(day => dayCell(day, postsOn(day), state))}
    </div>
    <div class="creator-columns">
      ${dayBox(filtered(postsOn(selectedDay), state).sort(bySchedule), state, data)} ${postBox(state, data)}
    </div>
    ${monthBoard(monthName, posts.filter(({ day }) => day.startsWith(month)).sort(bySchedule), state, data)}
    ${seriesBox(state, data)} ${archivedPosts(data)}`;
};

function filterBar(posts: CreatorPost[], { uploadFilter }: StudioState): Markup {
  // Counted before the upload filter and over all months, so the numbers on the chips stay the
  // same whichever chip is pressed.
  const counts = summarizeUploadPosts(posts);
  return html`
    <div class="chips" role="group" aria-label="올릴 것 · 올린 것 필터">
      ${uploadFilters.map(
        ({ id, label, count }) => html`
          <button type="button" class="chip" data-upload-filter="${id}" aria-pressed="${String(id === uploadFilter)}">
            ${label} <b>${counts[count]}</b>
          </button>`,
      )}
    </div>`;
}

/**
 * The badges count all posts of the day; only the titles follow the upload filter. A day is named by its content, so that
 * those who press it by voice can say whatever they see on it.
 */
function dayCell(day: string, posts: CreatorPost[], state: StudioState): Markup {
  const { total, pending, uploaded } = summarizeUploadPosts(posts);
  const shown = filtered(posts, state);
  // With five posts shown, two get a title and the cell ends in "+3편". With one post this is -1,
  // and the line is left out as it is for 0.
  const rest = shown.length - TITLES_PER_DAY;
  const titles = shown
    .slice(0, TITLES_PER_DAY)
    .map(
      post =>
        html`<span class="creator-day-title is-${postUploadStatus(post)}"><span class="unseen">${
          isUploadedPost(post) ? '✓올린' : '●올릴'
        } </span>${post.title}</span>`,
    );
  // The grid also holds days of the neighbouring months, which are marked as outside but can be
  // pressed like the others. The number drops the leading zero: "2025-03-04" gives 4.
  return html`<button type="button" class="creator-day ${monthOfDay(day) !== state.month && 'is-outside'}"
    data-creator-day="${day}" aria-pressed="${String(day === state.selectedDay)}"
    ${day === localDay() && html`aria-current="date"`}>${[
      html`<span class="unseen">${day} 일정 ${total}개 · 올릴 것 ${pending}개 · 올린 것 ${uploaded}개</span>`,
      html`<b>${Number(day.slice(8))}</b>`,
      pending > 0 && html`<span class="pill is-pending"><span>올릴</span>${pending}</span>`,
      uploaded > 0 && html`<span class="pill is-uploaded"><span>올린</span>${uploaded}</span>`,
      titles,
      rest > 0 && html`<span class="creator-day-rest">+${rest}편</span>`,
    ]}</button>`;
}

export const calendarRows: SubjectRows = ({ element, state, render }) => ({
  clicks: [
    onHook('data-upload-filter', value => {
      // A value that matches no filter shows all posts.
      state.uploadFilter = uploadFilters.find(({ id }) => id === value)?.id ?? 'all';
      render();
    }),
    onHook('data-month-shift', months => {
      // The selected day stays as it is, so the day box goes on showing it while the grid moves to
      // another month.
      state.month = addMonths(state.month, Number(months));
      render();
    }),
    onHook('data-creator-day', (day, button) => {
      // Buttons outside the grid carry the same hook. They may be far from the day box, so the
      // page scrolls there for them, after the render has filled it with the new day.
      const isFromBoard = !button.matches('.creator-day');
      goToDay(state, day);
      // An edit in which nothing was begun is closed, and the form for a new post takes the
      // pressed day instead. An edit that was begun stays open and keeps its own day. The order
      // matters, as the next line reads the `editPost` that this one may have cleared.
      if (!isBegun(state.forms[editedPostKey(state.editPost)])) state.editPost = '';
      if (!state.editPost) changeForms(state, forms => withDay(forms, day));
      render();
      if (isFromBoard) reveal(element, '#creator-day-box', 'start');
    }),
  ],
  changes: [
    {
      field: '[data-creator-channel-filter]',
      // The studio's render sets this back to empty when the channel is no longer among the active
      // ones.
      run({ value }) {
        state.channelFilter = value;
        render();
      },
    },
  ],
});
