/*
 * Lets the user tie the draft to a creator channel whose design is then applied. The select is
 * drawn from the active channels and the draft's creatorChannelId; a change goes to
 * useCreatorChannel, or for the empty choice to forgetChannel, which updates draft and linked
 * original together.
 */
import { html, type Markup, selectOptions } from '../../shared/html';
import type { Rows } from '../../shared/room';
import { activeChannels } from '../core/channel-design';
import { workflowDraft } from '../core/draft';
import { changeWithOriginal } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';
import { useCreatorChannel } from '../templates/apply';

export function channelDesignRows(host: WorkflowHost): Rows {
  return { changes: [{ field: '#workflow-creator-channel', run: field => chooseChannel(host, field.value) }] };
}

async function chooseChannel(host: WorkflowHost, channelId: string): Promise<void> {
  // The empty value is the option for choosing a design by hand.
  if (!channelId) return forgetChannel(host);
  // Looked up anew, because the channels may have changed since the select was drawn; the result
  // is undefined if the channel is no longer active.
  const channel = activeChannels(host).find(({ id }) => id === channelId);
  // After a refusal the select goes back to the channel that is in force.
  await useCreatorChannel(host, channel).finally(host.render);
}

/** The design that the channel has given stays. */
async function forgetChannel(host: WorkflowHost): Promise<void> {
  // The draft marks "no channel" with '', which matches the first option of the select, and the
  // project with undefined. Without a linked original there is just the draft to change.
  await changeWithOriginal(host, original => ({
    draft: { creatorChannelId: '' },
    original: original && { ...original, creatorChannelId: undefined },
  }));
}

export function workflowChannelControl(host: WorkflowHost): Markup {
  // Reading the channels can throw. Caught here, that costs this panel alone and the rest of the
  // page is still drawn.
  try {
    const choices = [{ id: '', name: '직접 디자인 선택' }, ...activeChannels(host)];
    return html`
      <div class="panel" id="workflow-channel-design">
        <label class="field">채널 디자인 자동 적용<select id="workflow-creator-channel">${selectOptions(choices, workflowDraft().creatorChannelId ?? '')}</select></label>
        <button type="button" class="button small" data-action="creator">채널 설정 · 업로드 달력</button>
      </div>`;
  } catch {
    return html`<p class="status error" role="alert">채널 설정 저장 공간을 읽지 못했어요.</p>`;
  }
}
