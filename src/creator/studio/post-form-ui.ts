import { isUploadedPost, POST_STAGES, postUploadStatus, type UploadStatus } from '../../model/creator';
import { titleOfVideoFile } from '../../model/export-media';
import { html, partOf, selectOptions, setMarkup } from '../../shared/html';
import { standIns } from '../../shared/patch';
import { onHook, whileDisabled } from '../../shared/room';
import { byId } from '../calendar/creator-data';
import { creatorMediaChoices, creatorMediaKey, type MediaLink } from '../calendar/creator-media';
import { DEFAULT_TIME } from '../calendar/series-data';
import {
  channelChoiceMarkup,
  field,
  fieldGrid,
  note,
  onCreatorAction,
  panel,
  reveal,
  selectField,
  smallButton,
  textArea,
} from './fields-ui';
import {
  dropProposal,
  EXPORTS_PER_PAGE,
  goToDay,
  type Studio,
  type StudioState,
  type SubjectRows,
  type View,
} from './state';
import { editedFields } from './typed-fields';

export const POST_FORM = '#creator-post-form';

const kinds: readonly { id: UploadStatus; label: string }[] = [
  { id: 'pending', label: '🟠 올릴 것 (예약·게시 전)' },
  { id: 'uploaded', label: '🟢 올린 것 (게시 완료)' },
];

const stages = POST_STAGES.map(id => ({ id, name: `${id} (${id === '게시' ? '올린 것' : '올릴 것'})` }));

const mediaChoices = ({ seed, batches, exports }: StudioState) =>
  creatorMediaChoices({ seed: seed?.media, batches, exports });

const withKey = (key: unknown, links: (MediaLink | null | undefined)[]) =>
  links.find(link => link && creatorMediaKey(link) === key);

/** The entries of the media select. A linked video that is no longer among the choices is still offered, first. */
function mediaOptions(state: StudioState, selected: MediaLink | null | undefined): { id: string; name: string }[] {
  const options = mediaChoices(state).map(choice => ({ id: creatorMediaKey(choice), name: choice.label }));
  const id = creatorMediaKey(selected);
  if (selected && !byId(options, id)) options.unshift({ id, name: selected.name || '이전에 연결한 완성본' });
  return [{ id: '', name: '나중에 연결' }, ...options];
}

export const postBox: View = (state, { posts, channels }) => {
  const { editPost, seed, selectedDay } = state;
  const post = byId(posts, editPost);
  const media = post ? post.media : seed?.media;
  const title = post?.title ?? seed?.title ?? titleOfVideoFile(seed?.media?.name ?? '');
  const status = postUploadStatus(post);
  return panel(
    editPost ? '예약 일정 수정' : '새 예약 일정 등록',
    html`
      <form id="creator-post-form" class="stack" data-record="${editPost || creatorMediaKey(media)}">
        <input type="hidden" name="id" value="${editPost}">
        ${field('title', '영상 제목', title, 'text', html`required maxlength="160"`)}
        ${fieldGrid(
          field('day', '예정일', post?.day ?? selectedDay, 'date', html`required`),
          field('time', '시각', post?.time ?? DEFAULT_TIME, 'time'),
        )}
        ${channelChoiceMarkup(channels, post?.channelId)}
        ${selectField('media', '완성 영상', mediaOptions(state, media), creatorMediaKey(media))}
        ${state.moreExports && smallButton('연결할 저장 영상 더 불러오기', html`data-creator-action="more-exports"`)}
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
        ${selectField('stage', '준비 상태', stages, post?.stage ?? '기획')}
        <label class="check">
          <input type="checkbox" name="confirmPublished" ${isUploadedPost(post) && 'checked'}>SNS에서 실제 게시를 확인했습니다
        </label>
        ${fieldGrid(
          field('series', '시리즈 이름', post?.series, 'text', html`maxlength="120"`),
          field('order', '편 순서', post?.order || 1, 'number', html`min="1" max="999"`),
        )}
        ${textArea('notes', '메모', post?.notes)}
        <button type="submit" class="button next">${editPost ? '변경 저장' : '예약 일정 등록'}</button>
        ${(editPost || seed?.media) && smallButton('새 일정으로', html`data-creator-action="new-post"`)}
      </form>
      ${note('예정일은 일정 관리용이며 자동으로 SNS에 게시되지 않습니다. SNS 앱에서 게시를 마친 뒤 [올린 것으로 표시] 또는 ‘게시’ 상태로 변경하세요.')}`,
    html`id="creator-post-box"`,
  );
};

export const postFormRows: SubjectRows = studio => {
  const { element, state, render } = studio;
  const confirmation = () => partOf<HTMLInputElement>(element, `${POST_FORM} [name="confirmPublished"]`);

  function followStage(stage: string): void {
    const status: UploadStatus = stage === '게시' ? 'uploaded' : 'pending';
    for (const button of element.querySelectorAll<HTMLElement>('[data-form-upload-kind]')) {
      button.ariaPressed = String(button.dataset.formUploadKind === status);
    }
    if (status === 'pending') confirmation().checked = false;
  }

  return {
    forms: [{ form: 'creator-post-form', run: (form, fields) => savePost(studio, form, fields) }],
    changes: [{ field: `${POST_FORM} [name="stage"]`, run: ({ value }) => followStage(value) }],
    clicks: [
      onHook('data-form-upload-kind', kind => {
        const stage = partOf<HTMLSelectElement>(element, `${POST_FORM} [name="stage"]`);
        if (kind === 'uploaded') stage.value = '게시';
        else if (stage.value === '게시') stage.value = '기획';
        confirmation().checked = kind === 'uploaded';
        // The kind buttons and the select's themed button both follow this event.
        stage.dispatchEvent(new Event('change', { bubbles: true }));
      }),
      onCreatorAction('new-post', () => {
        partOf<HTMLFormElement>(element, POST_FORM).reset();
        state.editPost = '';
        dropProposal(studio, 'post');
        render();
      }),
      onCreatorAction('more-exports', button => loadMoreExports(studio, button)),
    ],
  };
};

function savePost(studio: Studio, form: HTMLFormElement, fields: FormData): Promise<void> {
  const { element, state, store, showSaved } = studio;
  const old = byId(store.read().posts, state.editPost);
  const media = withKey(fields.get('media'), [...mediaChoices(state), old?.media]) ?? null;
  const post = store.savePost({
    // A post of no series has the order 0, which the form shows as 1.
    ...editedFields(old && { ...old, order: old.order || 1 }, form, fields, { media }),
    id: state.editPost,
    confirmPublished: fields.has('confirmPublished'),
  });
  goToDay(state, post.day);
  // A post that was just saved must not seem to vanish.
  if (state.channelFilter !== post.channelId) state.channelFilter = '';
  if (state.uploadFilter !== postUploadStatus(post)) state.uploadFilter = 'all';
  if (!state.editPost) dropProposal(studio, 'post');
  state.editPost = '';
  // A render leaves alone the field that is being typed in.
  form.reset();
  const saved = showSaved('업로드 일정을 저장했어요.');
  reveal(element, '#creator-day-box', 'start');
  return saved;
}

/** Adds a page of saved videos to the select, and leaves the rest of the form as it was typed. */
async function loadMoreExports({ element, context, state, store }: Studio, button: HTMLElement): Promise<void> {
  const offset = state.nextOffset;
  const page = await whileDisabled(button, () => context.listExports({ offset, limit: EXPORTS_PER_PAGE }));
  // A refresh has begun again from the first page.
  if (context.signal.aborted || state.nextOffset !== offset) return;
  state.exports = [...state.exports, ...page.videos];
  state.nextOffset = page.nextOffset;
  state.moreExports = page.hasMore;

  const select = element.querySelector<HTMLSelectElement>(`${POST_FORM} [name="media"]`);
  if (!select) return;
  const { value } = select;
  const linked = withKey(value, mediaChoices(state)) ?? byId(store.read().posts, state.editPost)?.media;
  setMarkup(select, selectOptions(mediaOptions(state, linked), value));
  if (page.hasMore) return;
  if (document.activeElement === button) (standIns.get(select) ?? select).focus();
  element.querySelector('[data-creator-action="more-exports"]')?.remove();
}
