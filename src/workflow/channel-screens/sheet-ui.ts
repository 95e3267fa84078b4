/*
 * Shows the sheet for the creator's own channel and saves what is typed there. Saving asks the
 * site for the channel's id and title, clears away the presets if wished, stores the channel and
 * hands it to useChannel, which writes the draft. A missing entry or a failure is told in the
 * sheet's status line, while success ends in a render and a toast.
 */
import { resolveChannel } from '../../catalog/channels/channel-feeds';
import { html, partOf } from '../../shared/html';
import { whileBusy } from '../../shared/room';
import { messageOf } from '../../shared/text';
import {
  isSameChannel,
  removeConnectedYoutubeChannel,
  upsertCustomYoutubeChannel,
} from '../channels/connected-channels';
import {
  handlePage,
  isSameHandle,
  isSecureAddress,
  madeUpHandle,
  readChannelEntry,
  studioPage,
} from '../channels/entry-data';
import { CONNECTED_YOUTUBE_CHANNELS } from '../channels/presets';
import { workflowDraft } from '../core/draft';
import type { WorkflowHost } from '../core/workflow-host';
import { NO_CHANNEL_TYPED, typed, useChannel } from './actions';
import { EXAMPLE_MAIL, entryField } from './form-ui';

// The sheet in which the creator names the channel that they upload to.

export function openMyChannelSetupSheet(host: WorkflowHost): void {
  const { channelHandle, channelName, channelAccount } = workflowDraft();
  // A preset is just an example, so its texts aren't offered as the creator's own: the three
  // fields stay empty, though the lead still names it as the current channel.
  const isExample = CONNECTED_YOUTUBE_CHANNELS.some(({ handle }) => isSameHandle(handle, channelHandle));
  const own = (text: string) => (isExample ? '' : text);
  host.sheet(
    '내 유튜브 채널 설정 · 등록',
    html`
      <div class="stack flow-stack" id="my-channel">
        <p class="lead">‘업로드로 보내기’ 시 사용할 내 유튜브 채널을 등록하세요. 현재 설정된 채널: <b>${channelHandle || '미설정'}</b></p>
        ${entryField('my-channel-handle', '1. 내 유튜브 @핸들 또는 채널 주소', own(channelHandle), `@mychannel 또는 ${handlePage('@mychannel')}`)}
        ${entryField('my-channel-name', '2. 채널 표시 이름 (선택 · 비워두면 자동 확인)', own(channelName), '예: 내 공식 쇼츠 채널')}
        ${entryField('my-channel-account', '3. 로그인 Google 이메일 (선택 메모)', own(channelAccount), EXAMPLE_MAIL)}
        <label class="check"><input type="checkbox" id="my-channel-only" checked>기본 예시 채널들은 빼고 내 채널만 목록에 남기기</label>
        <p class="status flow-message" role="status"></p>
        <button type="button" class="button next" data-action="workflow-save-my-channel-sheet">✅ 내 채널로 저장 · 바로 적용</button>
        <div class="stack flow-stack inset">
          <h3>📌 실제 업로드 채널 맞추는 법 (중요)</h3>
          <p class="hint">폰의 YouTube 앱은 계정 전환에서 지금 선택돼 있는 채널로 영상을 올려요. 올리기 전에 여기에 등록한 채널로 맞춰주세요.</p>
          <button type="button" class="button small" data-action="workflow-switch-yt-account">⇄ YouTube 앱 [내 페이지 · 계정 전환] 열기</button>
        </div>
      </div>`,
  );
}

export async function saveMyChannelFromSheet(host: WorkflowHost, button: HTMLElement): Promise<void> {
  const status = partOf(document, '#my-channel .status');
  const input = typed('my-channel-handle');
  const entry = readChannelEntry(input);
  // Settled before whileBusy begins, with the focus moved to the field that needs an entry.
  if (!entry) {
    status.textContent = NO_CHANNEL_TYPED;
    return partOf(document, '#my-channel-handle').focus();
  }
  // The fields and the checkbox are read before the wait, since the sheet may be gone after it.
  const [typedName, account] = [typed('my-channel-name'), typed('my-channel-account')];
  const hidesExamples = partOf<HTMLInputElement>(document, '#my-channel-only').checked;
  status.textContent = '채널 정보를 확인하고 저장하는 중…';

  await whileBusy(button, host, async () => {
    try {
      // What was typed is enough where the site can't be asked.
      const found = await resolveChannel(input).catch(() => undefined);
      const channelId = found?.id || entry.channelId;
      const name = typedName || found?.title || '';
      const handle = entry.handle || madeUpHandle(name, channelId);
      // A preset that is itself the entered channel is spared, or it would be removed right before
      // it is saved.
      const others = CONNECTED_YOUTUBE_CHANNELS.filter(preset => !isSameChannel(preset, { handle, channelId }));
      // A removal that fails leads to the catch below before the new channel is stored or chosen.
      if (hidesExamples) await Promise.all(others.map(({ key }) => removeConnectedYoutubeChannel(key)));
      // The input serves as the address if it is a secure one; a handle or a bare id gets the page
      // of the handle.
      const channelUrl = isSecureAddress(input) ? input : handlePage(handle);
      const studioUrl = studioPage(channelId);
      const channel = await upsertCustomYoutubeChannel({ handle, name, channelId, channelUrl, studioUrl, account });
      await useChannel(host, channel);
      // Another sheet may have taken this one's place during the wait.
      if (button.isConnected) host.closeSheet({ discardChain: true });
      host.render();
      host.toast(`✅ 내 채널을 '${channel.name}' (${channel.handle})로 설정했어요!`);
    } catch (error) {
      // The error ends here and doesn't close the sheet, so what was typed can be corrected and
      // saved again.
      status.textContent = messageOf(error, '채널을 저장하지 못했어요.');
    }
  });
}
