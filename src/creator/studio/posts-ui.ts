/*
 * Draws stored posts as the cards of a day, the columns of a month and the folded archive, and
 * answers the buttons on them. The drawing functions only build markup from what they are given.
 * The rows get a post's id from the button's attribute and change the post through the store.
 * Playing a video takes another path: its failure is kept in `state.mediaIssues` under the post's
 * id, written into the card at once and drawn from there at the next render.
 */
import { type CreatorData, type CreatorPost, isUploadedPost, postUploadStatus } from '../../model/creator';
import { html, type Markup } from '../../shared/html';
import { onHook, whileDisabled } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { byId } from '../calendar/creator-data';
import { localDay } from '../calendar/days';
import { withoutGiven } from '../calendar/forms-data';
import { archiveList, note, panel, reveal, smallButton } from './fields-ui';
import { editedPostKey } from './post-form-ui';
import { changeForms, type Studio, type StudioState, type SubjectRows } from './state';

// Posts as the calendar lists them: the cards of a day, the board of a month, the archive.

const emptyDay = {
  all: '이 날은 비어 있어요. 오른쪽(또는 아래)에서 새 예약 일정을 등록하세요.',
  pending: '이 날에는 올릴 예약 일정이 없어요.',
  uploaded: '이 날에는 올린 영상이 없어요.',
};

const boardColumns = [
  { status: 'pending', heading: '🟠 올릴 것', empty: '이번 달에 예정된 올릴 영상이 없어요.' },
  { status: 'uploaded', heading: '🟢 올린 것', empty: '이번 달에 게시 확인된 올린 영상이 아직 없어요.' },
] as const;

const channelName = (post: CreatorPost, data: CreatorData) =>
  byId(data.channels, post.channelId)?.name ?? '채널 미지정';

const pill = (post: CreatorPost, text: string) => html`<span class="pill is-${postUploadStatus(post)}">${text}</span>`;

const statusText = (post: CreatorPost) => (isUploadedPost(post) ? '올린 것 · 게시 완료' : `올릴 것 · ${post.stage}`);

/**
 * The target is fixed when the button is drawn: 'true' on a pending post. A second click before
 * the next render asks for the same state again instead of undoing the first.
 */
const toggleButton = (post: CreatorPost, label: string) =>
  smallButton(label, html`data-toggle-uploaded="${post.id}" data-target-uploaded="${String(!isUploadedPost(post))}"`);

/**
 * Nothing is filtered here. `uploadFilter` only picks the sentence for an empty day, so the posts
 * passed in must already match it.
 */
export function dayBox(posts: CreatorPost[], state: StudioState, data: CreatorData): Markup {
  const cards = posts.length ? posts.map(post => postCard(post, state, data)) : note(emptyDay[state.uploadFilter]);
  return panel(`${state.selectedDay} 예약 · 게시 일정`, cards, html`id="creator-day-box"`);
}

function postCard(post: CreatorPost, { mediaIssues }: StudioState, data: CreatorData): Markup {
  const { id, media, publishedAt } = post;
  const isUploaded = isUploadedPost(post);
  // An uploaded post without `publishedAt` shows its status with no date.
  const date = isUploaded && publishedAt ? ` (${localDay(publishedAt)})` : '';
  // The line is in the card, though hidden, also when there is no issue, so that `showIssue` has
  // an element to write to.
  const issue = mediaIssues.get(id);
  const video = media
    ? html`
      ${note(`연결 영상: ${media.name}`)}
      <div class="actions">${smallButton('연결 영상 확인', html`data-creator-play="${id}"`)}</div>
      <p class="status error" role="status" data-post-media-status="${id}" ${!issue && 'hidden'}>${issue}</p>`
    : note('완성 영상 연결 전');
  return html`
    <article class="inset stack" data-record="${id}">
      <div class="actions">
        ${pill(post, `${isUploaded ? '🟢' : '🟠'} ${statusText(post)}${date}`)}
        ${note(`${post.time || '시각 미정'} · ${channelName(post, data)}`)}
      </div>
      <h3>${post.title}</h3>
      ${post.series && note(`${post.series} · ${post.order}편`)} ${video}
      <div class="actions">
        ${toggleButton(post, isUploaded ? '↩ 올릴 것으로 변경' : '✅ 올린 것으로 표시 (게시 확인)')}
        ${smallButton('일정 수정', html`data-edit-post="${id}"`)}
        ${smallButton('보관함으로', html`data-archive-post="${id}"`)}
      </div>
    </article>`;
}

export function monthBoard(monthName: string, posts: CreatorPost[], state: StudioState, data: CreatorData): Markup {
  // The filter 'pending' leaves one column and 'all' keeps both. Each counts its own posts: of
  // five with two uploaded, the headings read (3편) and (2편).
  const columns = boardColumns
    .filter(({ status }) => state.uploadFilter === 'all' || state.uploadFilter === status)
    .map(({ status, heading, empty }) => {
      const own = posts.filter(post => postUploadStatus(post) === status);
      return html`
        <div id="creator-board-${status}" class="stack">
          <h3>${heading} (${own.length}편)</h3>
          ${own.length ? own.map(post => boardRow(post, data)) : note(empty)}
        </div>`;
    });
  return panel(
    `${monthName} 올릴 것 · 올린 것 한눈에 보기`,
    html`<div class="creator-columns">${columns}</div>`,
    html`id="creator-board" aria-label="이번 달 올릴 것과 올린 것 목록"`,
  );
}

function boardRow(post: CreatorPost, data: CreatorData): Markup {
  return html`
    <div class="inset stack" data-record="${post.id}">
      ${pill(post, statusText(post))}<b>${post.title}</b>${note(`${post.day} ${post.time} · ${channelName(post, data)}`)}
      <div class="actions">
        ${smallButton('날짜 보기', html`data-creator-day="${post.day}"`)}
        ${toggleButton(post, isUploadedPost(post) ? '올릴 것으로' : '올린 것으로 표시')}
      </div>
    </div>`;
}

/**
 * Takes the archived posts of all days, whatever day or filter is selected.
 */
export function archivedPosts({ posts }: CreatorData): Markup {
  const archived = posts
    .filter(({ archivedAt }) => archivedAt)
    .map(({ id, title }) => ({ name: title, button: smallButton('일정 복원', html`data-restore-post="${id}"`) }));
  return archiveList(`보관한 일정 ${archived.length}개`, archived);
}

export const postRows: SubjectRows = studio => {
  const { element, state, store, render, showSaved } = studio;
  return {
    clicks: [
      onHook('data-toggle-uploaded', (id, { dataset }) => {
        const post = byId(store.read().posts, id);
        if (!post) throw new Error('일정을 찾지 못했어요.');
        // The attribute holds text, and the text 'false' would be truthy, hence the comparison.
        const isUploaded = dataset.targetUploaded === 'true';
        // A post that is taken back stands at '검수', whatever stage it had before it was marked as
        // uploaded.
        store.savePost({ ...post, stage: isUploaded ? '게시' : '검수', confirmPublished: isUploaded });
        // Saving its half-written form must not take that back.
        changeForms(state, forms => withoutGiven(forms, editedPostKey(id), ['stage', 'confirmPublished']));
        return showSaved(isUploaded ? '올린 것(게시 완료)으로 표시했어요.' : '올릴 것(예약·게시 전)으로 변경했어요.');
      }),
      onHook('data-edit-post', id => {
        // The id switches the post form to this post's entry, and the render draws it before
        // `reveal` looks for it a frame later.
        state.editPost = id;
        render();
        reveal(element, '#creator-post-form');
      }),
      onHook('data-archive-post', id => {
        store.archive('posts', id);
        // The form must not go on editing a post that has left the calendar.
        state.editPost = '';
        return showSaved();
      }),
      onHook('data-restore-post', id => {
        // The third argument turns the same call into a restore.
        store.archive('posts', id, true);
        return showSaved();
      }),
      onHook('data-creator-play', (id, button) => whileDisabled(button, () => playPost(studio, id))),
    ],
  };
};

/**
 * Success clears an issue left by an earlier try. A post without a video takes the same path as a
 * failed playback.
 */
async function playPost(studio: Studio, id: string): Promise<void> {
  try {
    const media = byId(studio.store.read().posts, id)?.media;
    if (!media) throw new Error('연결할 완성 영상이 없어요. 일정 수정에서 다시 연결해주세요.');
    await studio.context.playMedia(media);
    showIssue(studio, id, '');
  } catch (error) {
    showIssue(studio, id, messageOf(error, '변경 내용을 확인해주세요.'));
    // Thrown on after it is shown on the card, so that the caller learns of the failure too.
    throw error;
  }
}

/** Writes the line in place, since a render would empty a half-written form. */
function showIssue({ element, state, context }: Studio, id: string, issue: string): void {
  // The map is changed before the early return below, so the issue shows at the next render even
  // if the card isn't on the page now.
  if (issue) state.mediaIssues.set(id, issue);
  else state.mediaIssues.delete(id);
  // Escaped because a quote in an id would end the attribute's value early.
  const line = element.querySelector<HTMLElement>(`[data-post-media-status="${CSS.escape(id)}"]`);
  if (!line || context.signal.aborted) return;
  line.hidden = !issue;
  // Set as text, so markup in a message is shown and not run.
  line.textContent = issue;
}
