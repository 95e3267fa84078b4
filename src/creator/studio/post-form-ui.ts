/*
 * Registers a new post or corrects a stored one, and opens the form on a finished video that was
 * handed over. `keyOf` picks the entry of `state.forms` that the form stands for: that of the post
 * in `editPost`, or else one of the new posts. Typed values go into that entry, and both the view
 * and `savePost` read them back through `shownPost`. After a save the entry is closed, proposals
 * for the same video are dropped and the calendar moves to the post's day, with its filters
 * loosened where they would hide the post.
 */
import {
  type CreatorChannel,
  type CreatorData,
  type CreatorPost,
  type CreatorSeed,
  isUploadedPost,
  POST_STAGES,
  postUploadStatus,
  type UploadStatus,
} from '../../model/creator';
import { titleOfVideoFile } from '../../model/export-media';
import { captionPresets } from '../../model/templates';
import { tellingTitle } from '../../shared/device-names';
import { html } from '../../shared/html';
import { standIns } from '../../shared/patch';
import { onHook, whileDisabled } from '../../shared/room';
import { oneLine } from '../../shared/text';
import { byId } from '../calendar/creator-data';
import {
  creatorMediaChoices,
  creatorMediaKey,
  isSameShort,
  linkOf,
  linkText,
  type MediaLink,
  withSavedFile,
} from '../calendar/creator-media';
import { NEW_POST, newPostKey, proposedPostKey, withoutProposal, withProposedPost } from '../calendar/forms-data';
import { DEFAULT_TIME } from '../calendar/series-data';
import {
  channelChoiceMarkup,
  field,
  fieldGrid,
  note,
  offeredId,
  onCreatorAction,
  panel,
  reveal,
  selectField,
  smallButton,
  textArea,
} from './fields-ui';
import {
  changeForms,
  EXPORTS_PER_PAGE,
  goToDay,
  type Studio,
  type StudioState,
  type SubjectRows,
  type View,
} from './state';
import { onGiven, typedForm } from './typed-form';

const kinds: readonly { id: UploadStatus; label: string }[] = [
  { id: 'pending', label: '🟠 올릴 것 (예약·게시 전)' },
  { id: 'uploaded', label: '🟢 올린 것 (게시 완료)' },
];

const stages = POST_STAGES.map(id => ({ id, name: `${id} (${id === '게시' ? '올린 것' : '올릴 것'})` }));

/**
 * The cards of the calendar build the same key to take values back from a half-written form, so it
 * has to be made in this one place.
 */
export const editedPostKey = (id: string): string => `post ${id}`;

/**
 * A stored post goes before any new one: `editPost` 'a1' gives 'post a1'. With '' the forms
 * themselves decide, as a proposal has a key of its own.
 */
const keyOf = ({ editPost, forms }: StudioState) => (editPost ? editedPostKey(editPost) : newPostKey(forms));

const postForm = typedForm({
  key: keyOf,
  // The values are text, as inputs hold them: a ticked box is 'on' and an unticked one ''.
  defaults({ editPost, selectedDay }, { posts }) {
    const post = byId(posts, editPost);
    return {
      title: post?.title ?? '',
      day: post?.day ?? selectedDay,
      time: post?.time ?? DEFAULT_TIME,
      channelId: post?.channelId ?? '',
      media: linkText(post?.media),
      stage: post?.stage ?? '기획',
      confirmPublished: isUploadedPost(post) ? 'on' : '',
      series: post?.series ?? '',
      // A post of no series has the order 0.
      order: String(post?.order || 1),
      notes: post?.notes ?? '',
    };
  },
  // Only a new post takes the day selected in the calendar. A stored one gives none, so that
  // looking at other days doesn't move it.
  day: ({ editPost, selectedDay }) => (editPost ? undefined : { day: selectedDay }),
});

/** The channels that a post can have: those in use, and its own also once that is archived. */
function channelsOf({ editPost }: StudioState, { channels, posts }: CreatorData): CreatorChannel[] {
  const own = byId(posts, editPost)?.channelId;
  return channels.flatMap(channel => {
    if (!channel.archivedAt) return [channel];
    // The radio group passes over archived channels, so the post's own goes in as a copy with
    // `archivedAt` 0 and a mark in its name. The stored channel keeps its date.
    return channel.id === own ? [{ ...channel, name: `${channel.name} (보관한 채널)`, archivedAt: 0 }] : [];
  });
}

/**
 * Turns the form's text into what the store takes: the media text becomes a link again, completed
 * from the batches, and a channel that can't be chosen becomes ''.
 */
function shownPost(state: StudioState, data: CreatorData) {
  const { media, channelId, ...post } = postForm.shown(state, data);
  return {
    ...post,
    media: withSavedFile(linkOf(media), state.batches),
    channelId: offeredId(channelsOf(state, data), channelId),
  };
}

/** The headline of a short as a title, which has one line. The sample of a template stands on many shorts and names none. */
export const titleOfHeadline = (headline?: string): string =>
  captionPresets.some(preset => preset.headline === headline) ? '' : oneLine(headline ?? '');

/** Opens the next new post on a finished video. One that was handed over before goes on with what was typed beside it. */
export function proposeVideo(state: StudioState, { headline, ...media }: NonNullable<CreatorSeed['media']>): void {
  const name = titleOfVideoFile(media.name);
  // The first title that isn't empty wins: the file's name if it tells something, then the
  // headline, and at last the file's name as it is.
  const title = tellingTitle(name) || tellingTitle(titleOfHeadline(headline)) || name;
  const opened = { title, media: linkText(media) };
  changeForms(state, forms => {
    // Entries are compared by the link they were opened with, not by their key, so an earlier
    // proposal of the same short is found under another key too. Of several, the last is taken.
    const isEarlier = (key: string) => key.startsWith(NEW_POST) && isSameShort(linkOf(forms[key]?.opened.media), media);
    return withProposedPost(forms, creatorMediaKey(media), opened, Object.keys(forms).findLast(isEarlier));
  });
}

/** Ends the proposals of videos that have their post by now, unless the creator has begun with them. */
export function dropPlannedVideos(state: StudioState, posts: readonly CreatorPost[]): void {
  const planned = posts.map(({ media }) => proposedPostKey(creatorMediaKey(media)));
  // Each step works on the forms that the step before has left, so all the keys go in a single
  // change of the state.
  changeForms(state, forms => planned.reduce((left, key) => withoutProposal(left, key), forms));
}

/**
 * The select of the finished videos. The chosen one is always among them, and the one that the stored post has, also when
 * their list isn't loaded that far.
 */
function mediaField(
  { forms, batches, exports }: StudioState,
  chosen: MediaLink | null,
  linked: MediaLink | null | undefined,
) {
  // The video that opened the form may be in neither the batches nor the loaded exports, so its
  // link is handed in as well.
  const handedOver = linkOf(forms[newPostKey(forms)]?.opened.media) ?? undefined;
  const choices = creatorMediaChoices({ seed: handedOver, batches, exports });
  const indexOf = (link: MediaLink) => choices.findIndex(choice => creatorMediaKey(choice) === creatorMediaKey(link));
  // The chosen link comes second and so ends up on top. If both are the same video, the second
  // pass finds what the first has added and adds nothing.
  for (const link of [linked, chosen]) {
    if (link && indexOf(link) < 0) choices.unshift({ ...link, label: link.name || '이전에 연결한 완성본' });
  }
  const options = choices.map(({ label, ...link }) => ({ id: linkText(link), name: label }));
  // The index is looked up afresh, as the loop may have shifted the list. The option's own id is
  // taken because two links with the same key can differ in their text, and the select would then
  // match none.
  const selected = chosen ? options[indexOf(chosen)]?.id : '';
  return selectField('media', '완성 영상', [{ id: '', name: '나중에 연결' }, ...options], selected);
}

export const postBox: View = (state, data) => {
  const { editPost, moreExports } = state;
  const key = keyOf(state);
  const post = shownPost(state, data);
  // The stage alone decides which kind button is pressed; the tick of the confirmation has no part
  // in it.
  const status: UploadStatus = post.stage === '게시' ? 'uploaded' : 'pending';
  return panel(
    editPost ? '예약 일정 수정' : '새 예약 일정 등록',
    html`
      <form id="creator-post-form" class="stack" data-record="${key}">
        ${field('title', '영상 제목', post.title, 'text', html`required maxlength="160"`)}
        ${fieldGrid(field('day', '예정일', post.day, 'date', html`required`), field('time', '시각', post.time, 'time'))}
        ${channelChoiceMarkup(channelsOf(state, data), post.channelId)}
        ${mediaField(state, post.media, byId(data.posts, editPost)?.media)}
        ${moreExports && smallButton('연결할 저장 영상 더 불러오기', html`data-creator-action="more-exports"`)}
        <fieldset aria-label="올릴 것 · 올린 것 선택">
          <legend>게시 여부 표시</legend>
          <div class="chips">
            ${kinds.map(
              ({ id, label }) => html`
                <button type="button" class="chip" data-form-upload-kind="${id}"
                  aria-pressed="${String(id === status)}">${label}</button>`,
            )}
          </div>
        </fieldset>
        ${selectField('stage', '준비 상태', stages, post.stage)}
        <label class="check">
          <input type="checkbox" name="confirmPublished" ${post.confirmPublished && 'checked'}>SNS에서 실제 게시를 확인했습니다
        </label>
        ${fieldGrid(
          field('series', '시리즈 이름', post.series, 'text', html`maxlength="120"`),
          field('order', '편 순서', post.order, 'number', html`min="1" max="999"`),
        )}
        ${textArea('notes', '메모', post.notes)}
        <button type="submit" class="button next">${editPost ? '변경 저장' : '예약 일정 등록'}</button>
        ${key !== NEW_POST && smallButton('새 일정으로', html`data-creator-action="new-post"`)}
      </form>
      ${note('예정일은 일정 관리용이며 자동으로 SNS에 게시되지 않습니다. SNS 앱에서 게시를 마친 뒤 [올린 것으로 표시] 또는 ‘게시’ 상태로 변경하세요.')}`,
    html`id="creator-post-box"`,
  );
};

export const postFormRows: SubjectRows = studio => {
  const { state, store, render } = studio;

  /** Only the last stage can be confirmed. The kind buttons follow the stage. */
  function giveStage(stage: string, confirmation = {}): void {
    // A stage other than '게시' clears an earlier tick. Choosing '게시' in the select passes no
    // confirmation and leaves the box as it was, while the kind button ticks it too.
    postForm.give(studio, { stage, ...(stage === '게시' ? confirmation : { confirmPublished: '' }) });
    render();
  }

  return {
    forms: [{ form: 'creator-post-form', run: () => savePost(studio) }],
    inputs: [
      onGiven('creator-post-form', given => (given.stage ? giveStage(given.stage) : postForm.give(studio, given))),
    ],
    clicks: [
      onHook('data-form-upload-kind', kind => {
        // From '게시' the pending button goes back to '기획'. Another stage, such as '검수', stays and
        // just loses its tick.
        const { stage } = shownPost(state, store.read());
        if (kind === 'uploaded') giveStage('게시', { confirmPublished: 'on' });
        else giveStage(stage === '게시' ? '기획' : stage);
      }),
      onCreatorAction('new-post', () => {
        // Closing needs `editPost` as it was, since the form's key is made from it.
        postForm.close(state);
        state.editPost = '';
        render();
      }),
      onCreatorAction('more-exports', button => loadMoreExports(studio, button)),
    ],
  };
};

function savePost({ element, state, store, showSaved }: Studio): Promise<void> {
  // The values are read before the form is closed, and `editPost` is emptied only after that,
  // because the key depends on it.
  const shown = shownPost(state, store.read());
  const post = store.savePost({ ...shown, id: state.editPost, newId: postForm.newId(state) });
  postForm.close(state);
  // The same video may still be proposed in another entry, although it has its post now.
  dropPlannedVideos(state, [post]);
  state.editPost = '';
  goToDay(state, post.day);
  // A post that was just saved must not seem to vanish.
  if (state.channelFilter !== post.channelId) state.channelFilter = '';
  // A pending post saved under the filter 'uploaded' sets it to 'all'. A filter that fits the post
  // stays.
  if (state.uploadFilter !== postUploadStatus(post)) state.uploadFilter = 'all';
  // The promise is returned and not awaited, so the scroll doesn't wait for it and the caller
  // still learns of a failure.
  const saved = showSaved('업로드 일정을 저장했어요.');
  reveal(element, '#creator-day-box', 'start');
  return saved;
}

async function loadMoreExports({ element, context, state, render }: Studio, button: HTMLElement): Promise<void> {
  // Kept to compare after the wait, as a page fetched for an old offset wouldn't continue the list
  // that is there by then. The state changes only once a page has come, so after a failure the
  // next press asks for the same offset.
  const offset = state.nextOffset;
  const page = await whileDisabled(button, () => context.listExports({ offset, limit: EXPORTS_PER_PAGE }));
  // A refresh has begun again from the first page.
  if (state.nextOffset !== offset) return;
  state.exports = [...state.exports, ...page.videos];
  state.nextOffset = page.nextOffset;
  state.moreExports = page.hasMore;
  // The button goes with the last page.
  const select = element.querySelector<HTMLElement>('#creator-post-form [name="media"]');
  // The focus moves before the render takes the button away, and only if the button had it, so
  // nobody is pulled out of another field. Where something stands in for the select, that gets the
  // focus.
  if (select && !page.hasMore && document.activeElement === button) (standIns.get(select) ?? select).focus();
  render();
}
