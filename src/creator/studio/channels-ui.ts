import { captionPresets } from '../../model/caption-presets';
import type { CreatorChannel } from '../../model/creator';
import { textFonts } from '../../render/text/text-settings';
import { html, type Markup, partOf } from '../../shared/html';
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
import { editedFields } from './typed-fields';

export const channelsView: View = ({ editChannel }, { channels }) => {
  const active = activeChannels(channels);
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
        channelForm(editChannel, byId(channels, editChannel)),
        note(
          '채널 설정을 선택하면 새 제작 초안에 자동 적용합니다. 현재 초안에 적용하는 경우에는 원본·구간·자막 내용을 유지합니다. SNS 로그인이나 게시 권한을 연결하는 기능은 별도입니다.',
        ),
      ])}
    </div>`;
};

function channelCard({ id, name, platform, style }: CreatorChannel): Markup {
  return html`
    <article class="inset stack" data-record="${id}">
      <h3>${name}</h3>
      ${note(`${platform} · ${byId(captionPresets, style)?.name ?? '이전 템플릿'}`)}
      <div class="actions">
        ${smallButton('설정 수정', html`data-edit-channel="${id}"`)}
        ${smallButton('제작에 사용', html`data-use-channel="${id}"`)}
        ${smallButton('보관', html`data-archive-channel="${id}"`)}
      </div>
    </article>`;
}

function channelForm(id: string, channel: CreatorChannel | undefined): Markup {
  return html`
    <form id="creator-channel-form" class="stack" data-record="${id}">
      <input type="hidden" name="id" value="${id}">
      ${field('name', '채널 이름', channel?.name, 'text', html`required maxlength="80"`)}
      ${selectField('platform', '플랫폼', PLATFORMS, channel?.platform ?? 'youtube')}
      ${selectField('style', '기본 템플릿', captionPresets, channel?.style ?? 'layout-dark')}
      ${fieldGrid(
        selectField('headlineFont', '제목 글꼴', textFonts, channel?.textStyle.headlineFont ?? 'gothic'),
        selectField('captionFont', '자막 글꼴', textFonts, channel?.textStyle.captionFont ?? 'gothic'),
      )}
      ${field('emphasisColor', '단어 강조색', channel?.emphasisColor ?? '#ff785e', 'color')}
      <button type="submit" class="button next">채널 설정 저장</button>
      ${id && smallButton('새 채널 추가', html`data-creator-action="new-channel"`)}
    </form>`;
}

export const channelRows: SubjectRows = ({ element, context, state, store, render, showSaved }) => ({
  forms: [
    {
      form: 'creator-channel-form',
      run(form, fields) {
        const old = byId(store.read().channels, state.editChannel);
        const { headlineFont, captionFont, ...channel } = editedFields(
          old && { ...old, ...old.textStyle },
          form,
          fields,
        );
        store.saveChannel({
          ...channel,
          id: state.editChannel,
          textStyle: { ...old?.textStyle, headlineFont, captionFont },
        });
        state.editChannel = '';
        form.reset();
        return showSaved('채널 디자인을 저장했어요.');
      },
    },
  ],
  clicks: [
    onHook('data-edit-channel', id => {
      state.editChannel = id;
      render();
      reveal(element, '#creator-channel-form', 'nearest');
    }),
    onHook('data-archive-channel', id => {
      store.archive('channels', id);
      state.editChannel = '';
      return showSaved();
    }),
    onHook('data-restore-channel', id => {
      store.archive('channels', id, true);
      return showSaved();
    }),
    onHook('data-use-channel', id => {
      const channel = byId(store.read().channels, id);
      if (!channel) throw new Error('채널 설정의 템플릿을 확인해주세요.');
      return context.useChannel(channel);
    }),
    onCreatorAction('new-channel', () => {
      partOf<HTMLFormElement>(element, '#creator-channel-form').reset();
      state.editChannel = '';
      render();
    }),
  ],
});
