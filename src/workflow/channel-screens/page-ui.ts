/*
 * Builds the channel page's markup from the workflow draft and the stored channels and accounts,
 * changing neither. The draft's platform picks either the YouTube card or the card that Instagram
 * and Facebook share, whose texts come from the platforms table. Both cards turn their entries
 * into the same Choice shape for one list, and both end in a guide and a folding form. The
 * controls hold no handlers but carry data attributes, by which rows.ts finds the actions for
 * channels and accounts.
 */
import { siteAddresses } from '../../bridge/sites';
import { html, type Markup, type MarkupValue } from '../../shared/html';
import {
  canRestorePresets,
  deviceYoutubeChannels,
  loadSelectableYoutubeChannels,
} from '../channels/connected-channels';
import { handlePage, isSameHandle } from '../channels/entry-data';
import type { ConnectedChannel } from '../channels/presets';
import {
  loadConnectedSocialAccounts,
  type SocialAccount,
  type SocialPlatform,
  socialPlatform,
} from '../channels/social-accounts';
import { workflowDraft } from '../core/draft';
import { EXAMPLE_MAIL, entryField } from './form-ui';
import { accountFieldId, draftAccount, platforms } from './platforms';

// The channel page: the three platforms, and the card of the chosen one.

export function workflowChannelContent(): Markup {
  const { platform } = workflowDraft();
  // The state is turned into a string because aria-pressed needs the word 'false', while elsewhere
  // the page counts on html leaving a false value out, as with the 'open' of the form.
  const tab = (id: string, { mark, brand }: { mark: string; brand: string }) =>
    html`<button type="button" data-workflow-platform="${id}" aria-pressed="${String(id === platform)}"><span aria-hidden="true">${mark}</span> ${brand}</button>`;
  // YouTube's mark and brand stand here, since the platforms table covers just the two social
  // platforms.
  return html`
    <div class="tabs" role="group" aria-label="게시할 SNS">
      ${tab('youtube', { mark: '▶', brand: 'YouTube' })}${tab('instagram', platforms.instagram)}${tab('facebook', platforms.facebook)}
    </div>
    ${platform === 'youtube' ? youtubeCard() : socialCard(socialPlatform(platform))}`;
}

/**
 * One entry of a list, in a shape that channels and accounts can both fill, so that choiceList
 * needs to know nothing of keys or platforms.
 */
interface Choice {
  name: string;
  detail: string;
  isChosen: boolean;
  /** What the pill of an entry that isn't chosen reads. */
  invitation: string;
  /**
   * Like remove, this is a ready attribute and not an element; choiceList sets it inside the tag
   * of the button.
   */
  choose: Markup;
  remove: Markup;
}

/**
 * Choosing and removing are sibling buttons, because HTML doesn't allow a button within a button.
 * The remove buttons all read the same, so the aria-label adds the entry's name. Without entries
 * the sentence withoutAny takes the place of the list.
 */
function choiceList(choices: Choice[], withoutAny: string): Markup {
  const entry = ({ name, detail, isChosen, invitation, choose, remove }: Choice) => html`
    <li>
      <button type="button" class="inset flow-account" ${choose} aria-pressed="${String(isChosen)}">
        <b>${name}</b><span class="hint">${detail}</span><small>${isChosen ? '✅ 선택됨' : invitation}</small>
      </button>
      <button type="button" class="button small" ${remove} aria-label="${name} 빼기">빼기</button>
    </li>`;
  return choices.length
    ? html`<ul class="flow-accounts">${choices.map(entry)}</ul>`
    : html`<p class="hint">${withoutAny}</p>`;
}

function guide(title: string, sentences: string[]): Markup {
  return html`<div class="panel"><h3>${title}</h3><ol class="hint flow-guide">${sentences.map(text => html`<li>${text}</li>`)}</ol></div>`;
}

/** A render leaves what is typed alone, until the form is filled in with something else. */
function entryForm(title: string, isOpen: boolean, fields: MarkupValue, save: Markup): Markup {
  // The attribute data-filled repeats the fields' markup as text. Typing changes an input's value
  // but not this markup, while a newly saved handle changes both, so comparing two renders tells
  // whether the form was filled anew. Wrapping the fields in html joins them as markup first;
  // String on the bare array would put commas between them.
  return html`
    <details class="panel flow-form" ${isOpen && 'open'}>
      <summary class="unfold">${title}</summary>
      <div class="stack flow-stack">
        <div class="stack flow-stack" data-own data-filled="${String(html`${fields}`)}">${fields}</div>
        ${save}
      </div>
    </details>`;
}

function youtubeCard(): Markup {
  const draft = workflowDraft();
  // Without channelUserSelected the drafted handle doesn't count as a choice. The empty handle
  // then switches the title, the status and the buttons below to their wording for no channel.
  const handle = draft.channelUserSelected ? draft.channelHandle : '';
  // The draft keeps no key, which the remove button needs, so the channel is looked up by its
  // handle. A chosen channel that isn't in the list gets no such button.
  const listed = loadSelectableYoutubeChannels().find(channel => isSameHandle(handle, channel.handle));
  const name = (handle && draft.channelName) || '이 폰에 선택된 유튜브 채널 없음 (현재 유튜브 앱 로그인 채널로 업로드)';
  // These values become the inputs' defaultValue, by which saveTypedChannel tells a leftover from
  // an entry. It also reads the fields by these ids, so both places have to change together.
  const fields = [
    entryField('workflow-channel-handle', '핸들 (@이름)', handle, '@채널핸들'),
    entryField('workflow-channel-name', '채널 이름 · 설명', draft.channelName, '내 채널 이름'),
    entryField('workflow-channel-account', '유튜브 로그인 Google 계정', draft.channelAccount, EXAMPLE_MAIL),
    entryField('workflow-channel-url', '채널 주소', draft.channelUrl || handlePage(handle)),
    entryField('workflow-channel-studio', 'YouTube 스튜디오 주소 (선택)', draft.studioUrl || siteAddresses.studio),
  ];
  return html`
    ${connectedChannelSwitcherMarkup(handle)}
    <div class="panel">
      <div class="spread flow-line">
        <h3>현재 선택된 내 채널 · ${handle || '미선택'}</h3>
        ${listed && html`<button type="button" class="button small" data-workflow-yt-remove="${listed.key}">이 채널 빼기</button>`}
      </div>
      <p class="status ${handle && 'flow-connected'}">${handle ? '● 목표 채널' : '채널 추가 필요'}</p>
      <p>${name}${draft.channelId && ` · (${draft.channelId})`}</p>
      ${draft.channelAccount && html`<p class="hint">로그인 계정: ${draft.channelAccount}</p>`}
      <p class="hint inset">폰의 YouTube 앱은 계정 전환에서 지금 선택돼 있는 채널로 영상을 올려요. 올리기 전에 ${handle || '올릴 채널'}이 맞는지 확인하세요.</p>
      <button type="button" class="button" data-action="workflow-switch-yt-account">⇄ 유튜브 [내 페이지 · 계정 전환] 열기 (${handle || '채널 확인'})</button>
      <div class="button-line">
        <button type="button" class="button" data-action="workflow-open-channel">채널 페이지 보기</button>
        <button type="button" class="button" data-action="workflow-open-studio">스튜디오</button>
      </div>
      <button type="button" class="button next" data-flow-jump="6">✅ 이 채널${handle && `(${handle})`}로 선택 완료 → 5. 다운로드하기</button>
    </div>
    ${guide('💡 채널 연동 시 선택 · 빼기 방법', [
      '목록에서 올릴 채널을 누르고, 쓰지 않는 채널은 [빼기]로 정리하세요.',
      '목록에 없는 채널은 아래에 직접 입력해 추가하세요.',
      '올리기 전에 폰의 YouTube 앱에서도 같은 채널로 계정을 전환하세요.',
    ])}
    ${entryForm('➕ 새 내 채널 직접 입력 · 정보 수정', false, fields, html`<button type="button" class="button" data-action="workflow-save-channel">✅ 입력한 채널 저장 · 이 채널로 선택</button>`)}`;
}

function connectedChannelSwitcherMarkup(chosen: string): Markup {
  // Both hooks carry the key alone, because the actions look the channel up again at the press and
  // don't rely on what was rendered.
  const choice = ({ key, label, name, handle, account }: ConnectedChannel): Choice => ({
    name: label || name,
    detail: account ? `${handle} · ${account}` : handle,
    isChosen: isSameHandle(chosen, handle),
    invitation: '👆 이 채널 선택',
    choose: html`data-workflow-yt-preset="${key}"`,
    remove: html`data-workflow-yt-remove="${key}"`,
  });
  // This list shows the device's channels, while youtubeCard finds its own remove button among the
  // selectable ones. A key may therefore come from either list, which is why channelWithKey in
  // actions.ts searches both.
  return html`
    <div class="panel">
      <h3>1단계 · 업로드할 내 유튜브 채널 선택</h3>
      <div class="actions">
        <button type="button" class="button small" data-action="workflow-open-my-channel-sheet">⚙️ 내 채널 직접 등록·설정</button>
        ${canRestorePresets() && html`<button type="button" class="button small" data-action="workflow-restore-yt-channels">기본 채널 복원</button>`}
      </div>
      ${choiceList(
        deviceYoutubeChannels().map(choice),
        '이 기기에 등록된 유튜브 채널이 아직 없어요. 위 [⚙️ 내 채널 직접 등록·설정]으로 이 폰의 채널을 등록하거나, 그대로 업로드하면 이 폰의 YouTube 앱에 로그인된 채널로 열립니다.',
      )}
    </div>`;
}

function socialCard(platform: SocialPlatform): Markup {
  // The rest goes into texts, so that texts.fields, the description of the form, stays apart from
  // the inputs built of it below.
  const { word, brand, mark, things, ...texts } = platforms[platform];
  const accounts = loadConnectedSocialAccounts(platform);
  const drafted = draftAccount(workflowDraft(), platform);
  const shown = {
    handle: drafted.handle || accounts[0]?.handle || '',
    name: drafted.name || accounts[0]?.name || `공식 ${brand} 앱 직접 연동`,
    url: drafted.url || accounts[0]?.url || siteAddresses[platform],
  };
  const { handle, name, url } = shown;
  // Instagram puts the handle in the title and the name below it; Facebook does it the other way
  // round.
  const [banner, line] =
    platform === 'instagram'
      ? [handle || '계정 확인 준비됨', name]
      : [name, handle || '공식 앱 프로필·페이지 전환 사용'];
  // At most one account is found, and the list compares with that very object, so a single entry
  // is marked as chosen even if two share a handle.
  const listed = accounts.find(account => isSameHandle(handle, account.handle));
  // Serves the list and the card's own button. The platform has to go along, because the actions
  // read it from the pressed button.
  const remove = (key: string) => html`data-workflow-social-remove="${key}" data-platform="${platform}"`;
  const choice = (account: SocialAccount): Choice => ({
    name: `${mark} ${account.name}`,
    detail: `${account.handle} · ${account.url}`,
    isChosen: account === listed,
    invitation: '👆 선택',
    choose: html`data-workflow-social-select="${account.key}" data-platform="${platform}"`,
    remove: remove(account.key),
  });
  // Without a handle the fields stay empty and show their placeholders. The name and address in
  // shown may then be general texts, which saveAccount would otherwise read as typed.
  const fields = texts.fields.map(([field, label, placeholder]) =>
    entryField(accountFieldId(platform, field), label, handle && shown[field], placeholder),
  );
  // The form starts unfolded while no account is saved. The particle in the sentence for an empty
  // list follows the last sound of the noun: 계정 takes 이 and 페이지 takes 가.
  return html`
    <div class="panel">
      <h3>1단계 · 업로드할 내 ${word} ${things} 선택</h3>
      <p class="hint">등록 후 [선택] 또는 [빼기]</p>
      ${choiceList(accounts.map(choice), `아직 등록한 ${word} ${things}${platform === 'instagram' ? '이' : '가'} 없어요. 아래 입력란에 적어 저장해두거나 바로 공식 앱으로 업로드할 수 있습니다.`)}
    </div>
    <div class="panel">
      <div class="spread flow-line">
        <h3>${mark} ${word} 연동 · ${banner}</h3>
        ${listed && html`<button type="button" class="button small" ${remove(listed.key)}>이 계정 빼기</button>`}
      </div>
      <p class="status flow-connected">● ${brand} 릴스</p>
      <p>${line}</p>
      <p class="hint">${url}</p>
      <button type="button" class="button" data-action="workflow-open-channel">${texts.openApp}</button>
      <button type="button" class="button next" data-flow-jump="6">✅ ${word}${handle && `(${handle})`} 선택 완료 → 5. 다운로드하기</button>
    </div>
    ${guide(texts.guideTitle, texts.guide)}
    ${entryForm(texts.formTitle, !accounts.length, fields, html`<button type="button" class="button" data-action="workflow-save-social" data-platform="${platform}">✅ ${word} ${things} 저장 · 선택</button>`)}`;
}
