/*
 * Shows the saved channel designs as cards next to one form that adds or edits a channel.
 * `editChannel` in the state decides which: empty means a new one. What is typed goes into
 * `channelForm`, and both the markup and the save read it from there, so a render in between
 * doesn't lose it. The buttons carry the channel's id in a data attribute, which the handlers get
 * as their value.
 */
import type { CreatorChannel } from '../../model/creator';
import { captionPresets } from '../../model/templates';
import { textFonts } from '../../render/text/text-settings';
import { html, type Markup } from '../../shared/html';
import { onHook } from '../../shared/room';
import { activeChannels, byId, PLATFORMS } from '../calendar/creator-data';
import {
  archiveList,
  field,
  fieldGrid,
  note,
  onCreatorAction,
  panel,
  reveal,
  selectField,
  smallButton,
} from './fields-ui';
import type { SubjectRows, View } from './state';
import { onGiven, typedForm } from './typed-form';

/**
 * The id is part of the key, so a form that was begun for one channel isn't mistaken for that of
 * another. The form for a new channel has the key with an empty id.
 */
const channelForm = typedForm({
  key: ({ editChannel }) => `channel ${editChannel}`,
  defaults({ editChannel }, { channels }) {
    // Nothing is found for a new channel, and each field then falls back to its starting value.
    const channel = byId(channels, editChannel);
    return {
      name: channel?.name ?? '',
      platform: channel?.platform ?? 'youtube',
      style: channel?.style ?? 'layout-dark',
      headlineFont: channel?.textStyle.headlineFont ?? 'gothic',
      captionFont: channel?.textStyle.captionFont ?? 'gothic',
      emphasisColor: channel?.emphasisColor ?? '#ff785e',
    };
  },
});

export const channelsView: View = (state, data) => {
  const { editChannel } = state;
  const { channels } = data;
  const active = activeChannels(channels);
  // Archived channels appear here by name with a button to restore them, and have no card to edit
  // or use them from.
  const archived = channels
    .filter(({ archivedAt }) => archivedAt)
    .map(({ id, name }) => ({ name, button: smallButton('복원', html`data-restore-channel="${id}"`) }));
  return html`
    <div class="creator-columns">
      ${panel('채널 디자인 설정', [
        active.length ? active.map(channelCard) : note('게시할 채널의 이름과 디자인을 저장하세요.'),
        archiveList('보관한 채널', archived),
      ])}
      ${panel(editChannel ? '채널 설정 수정' : '채널 설정 추가', [
        formMarkup(editChannel, channelForm.shown(state, data)),
        note(
          '채널 설정을 선택하면 새 제작 초안에 자동 적용합니다. 현재 초안에 적용하는 경우에는 원본·구간·자막 내용을 유지합니다. SNS 로그인이나 게시 권한을 연결하는 기능은 별도입니다.',
        ),
      ])}
    </div>`;
};

/** What a template is called that no longer exists. */
const OLD_TEMPLATE = '이전 템플릿';

/**
 * A channel can outlive its template. The card then shows the substitute name instead of failing.
 */
function channelCard({ id, name, platform, style }: CreatorChannel): Markup {
  return html`
    <article class="inset stack" data-record="${id}">
      <h3>${name}</h3>
      ${note(`${platform} · ${byId(captionPresets, style)?.name ?? OLD_TEMPLATE}`)}
      <div class="actions">
        ${smallButton('설정 수정', html`data-edit-channel="${id}"`)}
        ${smallButton('제작에 사용', html`data-use-channel="${id}"`)}
        ${smallButton('보관', html`data-archive-channel="${id}"`)}
      </div>
    </article>`;
}

function formMarkup(id: string, channel: ReturnType<typeof channelForm.shown>): Markup {
  const { name, platform, style, headlineFont, captionFont, emphasisColor } = channel;
  const isKnown = byId(captionPresets, style);
  // A stored style that is no longer a preset gets an entry of its own at the top. Without it the
  // select would have no option for that value, and saving another field could change the template
  // unnoticed.
  const templates = isKnown ? captionPresets : [{ id: style, name: OLD_TEMPLATE }, ...captionPresets];
  return html`
    <form id="creator-channel-form" class="stack" data-record="${id}">
      ${field('name', '채널 이름', name, 'text', html`required maxlength="80"`)}
      ${selectField('platform', '플랫폼', PLATFORMS, platform)}
      ${selectField('style', '기본 템플릿', templates, style)}
      ${fieldGrid(
        selectField('headlineFont', '제목 글꼴', textFonts, headlineFont),
        selectField('captionFont', '자막 글꼴', textFonts, captionFont),
      )}
      ${field('emphasisColor', '단어 강조색', emphasisColor, 'color')}
      <button type="submit" class="button next">채널 설정 저장</button>
      ${id && smallButton('새 채널 추가', html`data-creator-action="new-channel"`)}
    </form>`;
}

export const channelRows: SubjectRows = studio => {
  const { element, context, state, store, render, showSaved } = studio;

  // Closes the form before the id is cleared, since the form's key is built from `editChannel`.
  // The other way round, the form for a new channel would be closed and the edited one left
  // behind.
  function closeForm(): void {
    channelForm.close(state);
    state.editChannel = '';
  }

  return {
    forms: [
      {
        form: 'creator-channel-form',
        run() {
          const data = store.read();
          // The fonts are fields of their own in the form but belong to `textStyle` in the record,
          // so they are taken out of the rest.
          const { headlineFont, captionFont, ...channel } = channelForm.shown(state, data);
          // The stored text style is spread first: its other settings survive the save, and the
          // two fonts from the form win. For a new channel there is nothing to spread.
          const textStyle = { ...byId(data.channels, state.editChannel)?.textStyle, headlineFont, captionFont };
          // Has to come before the form is closed, which would take away what is saved here. If
          // the store throws, the form stays open with everything typed.
          store.saveChannel({ ...channel, id: state.editChannel, newId: channelForm.newId(state), textStyle });
          closeForm();
          // The notice appears once the document is kept on the device. When that fails,
          // `showSaved` throws its own sentence instead, though the change is already on the page.
          return showSaved('채널 디자인을 저장했어요.');
        },
      },
    ],
    inputs: [onGiven('creator-channel-form', given => channelForm.give(studio, given))],
    clicks: [
      onHook('data-edit-channel', id => {
        // The render comes first, so that the form already shows this channel when it is scrolled
        // into view.
        state.editChannel = id;
        render();
        reveal(element, '#creator-channel-form', 'nearest');
      }),
      onHook('data-archive-channel', id => {
        // The panel returns to adding a channel, so that no archived one stays in the form.
        store.archive('channels', id);
        state.editChannel = '';
        return showSaved();
      }),
      onHook('data-restore-channel', id => {
        // The third argument turns the archiving round.
        store.archive('channels', id, true);
        return showSaved();
      }),
      onHook('data-use-channel', id => {
        // Read at the time of the press, so the production gets the design as it is stored now and
        // not as the card was drawn.
        const channel = byId(store.read().channels, id);
        if (!channel) throw new Error('채널 설정의 템플릿을 확인해주세요.');
        return context.useChannel(channel);
      }),
      onCreatorAction('new-channel', () => {
        // Leaves the edit without saving it, and the render then shows the form for a new channel.
        closeForm();
        render();
      }),
    ],
  };
};
