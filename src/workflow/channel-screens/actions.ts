/*
 * Carries out the presses on the channel page. A chosen or newly saved channel goes through
 * useChannel and an account through useAccount, which write it to the workflow draft before the
 * page is rendered and a toast shown. Removal takes two presses: an ask function opens a sheet
 * whose button carries the key, and that button runs the matching remove function. The open
 * functions leave for an app or a site and read the draft at the moment of the press, so the draft
 * has to be up to date by then.
 */
import { writeClipboardText } from '../../bridge/native-platform';
import { openSocialChannel, siteAddresses } from '../../bridge/sites';
import { html, type Markup } from '../../shared/html';
import {
  deviceYoutubeChannels,
  isSameChannel,
  loadSelectableYoutubeChannels,
  removeConnectedYoutubeChannel,
  restoreDefaultYoutubeChannels,
  upsertCustomYoutubeChannel,
} from '../channels/connected-channels';
import {
  channelIdIn,
  handlePage,
  isSameHandle,
  isSecureAddress,
  madeUpHandle,
  readChannelEntry,
  studioPage,
} from '../channels/entry-data';
import type { ConnectedChannel } from '../channels/presets';
import {
  loadConnectedSocialAccounts,
  removeConnectedSocialAccount,
  type SocialAccount,
  socialPlatform,
  upsertConnectedSocialAccount,
} from '../channels/social-accounts';
import { changeDraft, workflowDraft } from '../core/draft';
import { goFlowStep } from '../core/flow';
import type { WorkflowHost } from '../core/workflow-host';
import { dropUploadCopy } from '../upload/copy-state';
import { COPY_FIELDS, copyField } from '../upload/copy-ui';
import { type AccountField, accountFieldId, draftAccount, platforms, withAccount } from './platforms';

// What the creator does with channels and accounts. A button of an account names its platform in `data-platform`.

export const NO_CHANNEL_TYPED = '내 유튜브 @채널핸들 또는 채널 주소를 입력해주세요.';

/** The text of a field on the screen, trimmed. */
export const typed = (id: string) => document.querySelector<HTMLInputElement>(`#${id}`)?.value.trim() ?? '';

/**
 * Callers await their change first, because the page builds its markup from the draft and the
 * stored lists at the time of the render.
 */
function confirmChange(host: WorkflowHost, sentence: string): void {
  host.render();
  host.toast(sentence);
}

export async function choosePlatform(host: WorkflowHost, platform: string): Promise<void> {
  // The draft must hold the platform before the flow moves on, since the channel page picks its
  // card by draft.platform.
  await changeDraft({ platform });
  goFlowStep(host, 5);
}

// Channels of the video site

/** Makes a channel the one that is uploaded to. The creator doesn't follow their own channel. */
export async function useChannel(host: WorkflowHost, channel: ConnectedChannel): Promise<void> {
  const { handle, name, channelId, channelUrl, studioUrl, account } = channel;
  // One patch replaces the fields of the former channel together, so none of them stays beside the
  // new handle. The page treats the handle as chosen just when channelUserSelected is true, and
  // with the platform in the patch, using a channel also switches to YouTube.
  await changeDraft({
    platform: 'youtube',
    channelHandle: handle,
    channelName: name,
    channelId,
    channelUrl,
    studioUrl,
    channelAccount: account,
    channelUserSelected: true,
  });
  // Comes after the awaited patch, so a change that fails leaves the upload copy alone. The purge
  // below isn't awaited: the choice doesn't wait for discovery to load, and a failed load is
  // swallowed.
  dropUploadCopy();
  // The followed channels are purged again at every start.
  host.neighbours.load('discovery').then(
    discovery => discovery.purgeOwnFollowedChannels(),
    () => undefined,
  );
}

/**
 * The device's channels stand first, so where both lists hold a key, the device's entry is the one
 * found.
 */
const channelWithKey = (key: string) =>
  [...deviceYoutubeChannels(), ...loadSelectableYoutubeChannels()].find(channel => channel.key === key);

export async function chooseChannel(host: WorkflowHost, key: string): Promise<void> {
  const channel = channelWithKey(key);
  // A key that neither list holds, such as one removed since the last render, ends the press
  // without a change or a toast.
  if (!channel) return;
  await useChannel(host, channel);
  confirmChange(host, `✅ '${channel.name}' (${channel.handle}) 채널을 선택했어요.`);
}

/** Saves the form of the channel page. What it still shows of the former channel doesn't pass on to a new one. */
export async function saveTypedChannel(host: WorkflowHost): Promise<void> {
  const draft = workflowDraft();
  // An empty handle field falls back on the drafted handle, so that the other fields can be edited
  // alone. Where nothing readable comes of either, the error is thrown before anything is stored.
  const entry = readChannelEntry(typed('workflow-channel-handle') || draft.channelHandle);
  if (!entry) throw new Error(NO_CHANNEL_TYPED);
  // Tells an edit of the drafted channel from a new one. The fallbacks below on the draft's
  // handle, name and id hold for an edit only.
  const isSame = isSameChannel(entry, { handle: draft.channelHandle, channelId: draft.channelId });
  const own = (id: string) => {
    const field = document.querySelector<HTMLInputElement>(`#${id}`);
    const isLeftOver = !isSame && field?.value === field?.defaultValue;
    return isLeftOver ? '' : typed(id);
  };
  // An entry that is a bare channel id has no handle. An edit then keeps the drafted one, and a
  // new channel gets one made up from its name and id.
  const handle =
    entry.handle || (isSame && draft.channelHandle) || madeUpHandle(own('workflow-channel-name'), entry.channelId);
  // An address that isSecureAddress turns down counts as not entered, so it is replaced below like
  // an empty one.
  const address = (id: string) => (isSecureAddress(own(id)) ? own(id) : '');
  const [channelUrl, studioUrl] = [address('workflow-channel-url'), address('workflow-channel-studio')];
  // An id in one of the two addresses goes before the id in the handle field. Once an id is known,
  // the studio address is built from it and the typed one is no longer used.
  const channelId = channelIdIn(studioUrl, channelUrl) || entry.channelId || (isSame ? draft.channelId : '');
  const channel = await upsertCustomYoutubeChannel({
    handle,
    name: own('workflow-channel-name') || (isSame && draft.channelName) || handle,
    channelId,
    channelUrl: channelUrl || handlePage(handle),
    studioUrl: channelId ? studioPage(channelId) : studioUrl,
    account: own('workflow-channel-account'),
  });
  // Uses what the upsert answers and not the form's values, since the two can differ: entering the
  // handle of a preset gives back the preset with its own key.
  await useChannel(host, channel);
  confirmChange(host, `✅ ${handle} 채널을 저장하고 내 채널로 설정했어요.`);
}

/**
 * Writes nothing to the draft itself: the restored channels are offered for a choice, and the
 * toast asks for one.
 */
export async function restorePresets(host: WorkflowHost): Promise<void> {
  await restoreDefaultYoutubeChannels();
  confirmChange(host, '기본 유튜브 연동 채널 목록을 불러왔어요. 사용할 채널을 선택해주세요.');
}

/**
 * The hook is an attribute with the key of what is to go. Its name has to match the one that
 * rows.ts listens for, or the press does nothing.
 */
const confirmButtons = (hook: Markup, label: string) => html`
  <div class="pair">
    <button type="button" class="button" data-action="close-sheet">취소</button>
    <button type="button" class="button danger" ${hook}>${label}</button>
  </div>`;

export function askToRemoveChannel(host: WorkflowHost, key: string): void {
  // A channel that isn't found still gets its question, with the bare key in place of the name;
  // askToRemoveAccount stops in that case.
  const channel = channelWithKey(key);
  host.sheet(
    '연동 채널에서 뺄까요?',
    html`
      <p class="lead">‘${channel ? `${channel.name} (${channel.handle})` : key}’ 채널을 연동 채널 목록에서 뺍니다.</p>
      <p class="note">실제 유튜브 채널이나 보관된 영상·프로젝트는 삭제되지 않으며, 아래 [기본 채널 복원] 또는 [직접 입력·추가]로 언제든 다시 넣을 수 있어요.</p>
      ${confirmButtons(html`data-confirm-yt-remove="${key}"`, '연동 채널에서 빼기')}`,
  );
}

export async function removeChannel(host: WorkflowHost, key: string): Promise<void> {
  host.closeSheet({ discardChain: true });
  // Has to be read before the removal. Afterwards the key may lead to no channel, and the removed
  // one would stay chosen in the draft.
  const wasChosen = isSameHandle(channelWithKey(key)?.handle, workflowDraft().channelHandle);
  await removeConnectedYoutubeChannel(key);
  if (wasChosen) {
    // The platform isn't part of this patch, so the page keeps its card. The addresses go back to
    // the general pages, so the buttons that open them no longer lead to the removed channel.
    await changeDraft({
      channelHandle: '',
      channelName: '',
      channelId: '',
      channelAccount: '',
      channelUrl: siteAddresses.home,
      studioUrl: siteAddresses.studio,
      channelUserSelected: false,
    });
  }
  confirmChange(host, '연동 채널 목록에서 뺐어요.');
}

// Accounts on Instagram and Facebook

const platformOf = ({ dataset }: HTMLElement) => socialPlatform(dataset.platform);

const accountWithKey = (key: string, button: HTMLElement) =>
  loadConnectedSocialAccounts(platformOf(button)).find(account => account.key === key);

async function useAccount(host: WorkflowHost, account: SocialAccount, outcome: string): Promise<void> {
  const { platform, name, handle } = account;
  // The platform and its three texts change in one patch, so the next render shows the card that
  // belongs to this account.
  await changeDraft({ platform, ...withAccount(platform, account) });
  confirmChange(host, `✅ ${platforms[platform].word} '${name}' (${handle}) ${outcome}`);
}

export async function chooseAccount(host: WorkflowHost, key: string, button: HTMLElement): Promise<void> {
  const account = accountWithKey(key, button);
  if (account) await useAccount(host, account, '계정을 선택했어요.');
}

export async function saveAccount(host: WorkflowHost, button: HTMLElement): Promise<void> {
  const platform = platformOf(button);
  const text = (field: AccountField) => typed(accountFieldId(platform, field));
  const entry = { handle: text('handle'), name: text('name'), url: text('url') };
  // One filled field is enough to save. With all three empty the platform's own message is thrown
  // and nothing is stored.
  if (!Object.values(entry).some(Boolean)) throw new Error(platforms[platform].emptyForm);
  // The address of the former account, left in its field, would lead to that one.
  const address = document.querySelector<HTMLInputElement>(`#${accountFieldId(platform, 'url')}`);
  const former = document.querySelector<HTMLInputElement>(`#${accountFieldId(platform, 'handle')}`)?.defaultValue;
  if (entry.handle && !isSameHandle(entry.handle, former) && entry.url === address?.defaultValue) entry.url = '';
  await useAccount(host, await upsertConnectedSocialAccount(platform, entry), '연동을 저장하고 선택했어요.');
}

export function askToRemoveAccount(host: WorkflowHost, key: string, button: HTMLElement): void {
  const account = accountWithKey(key, button);
  if (!account) return;
  const { platform, name, handle } = account;
  const { word } = platforms[platform];
  // The platform is repeated beside the key, because removeAccount reads it from the pressed
  // button, which is then the sheet's and not the list's.
  host.confirmSheet(
    `${word} 연동 목록에서 뺄까요?`,
    `‘${name} (${handle})’ 항목을 ${word} 연동 목록에서 뺍니다.`,
    html`data-confirm-social-remove="${key}" data-platform="${platform}"`,
    '연동 목록에서 빼기',
  );
}

export async function removeAccount(host: WorkflowHost, key: string, button: HTMLElement): Promise<void> {
  const platform = platformOf(button);
  host.closeSheet({ discardChain: true });
  // The first account that the removal answers with becomes the chosen one. With none left, first
  // is undefined, and withAccount clears the handle and the name and sets the platform's general
  // address.
  const [first] = await removeConnectedSocialAccount(platform, key);
  await changeDraft(withAccount(platform, first));
  confirmChange(host, `${platforms[platform].word} 연동 목록에서 뺐어요.`);
}

// The ways out of the studio

/** Takes the upload's texts along where the page shows any, and answers whether it did. */
async function copyUploadTexts(): Promise<boolean> {
  // Fields that aren't on the page and fields that are blank both drop out here, so the joined
  // text has no empty paragraphs.
  const texts = COPY_FIELDS.map(field => copyField(field)?.value.trim()).filter(Boolean);
  if (!texts.length) return false;
  // A refused clipboard becomes the answer false and not an error, so that the way to the app
  // stays open.
  return writeClipboardText(texts.join('\n\n')).then(
    () => true,
    () => false,
  );
}

export async function openAccountSwitcher(host: WorkflowHost): Promise<void> {
  // Copies before leaving, since browsers refuse clipboard writes from a page without the focus.
  // The answer isn't needed, because the toast says nothing of copied texts.
  await copyUploadTexts();
  await openSocialChannel('youtube', `${siteAddresses.home}/feed/you`);
  host.toast(
    `유튜브 [내 페이지 → 계정 전환]에서 ${workflowDraft().channelHandle || '올릴 채널'}로 맞춘 뒤 돌아와 업로드하세요.`,
  );
}

export async function openChannel(host: WorkflowHost): Promise<void> {
  const isCopied = await copyUploadTexts();
  const { address, label } = chosenPlace();
  const { opened } = await openSocialChannel(workflowDraft().platform, address);
  // Without the answer 'app' the toast asks for a check in the browser and leaves the copied texts
  // unmentioned.
  if (opened !== 'app') return host.toast('브라우저에서 채널·계정을 확인하세요.');
  // Without a handle the label begins with a space, as in ' 유튜브', so it is trimmed.
  host.toast(isCopied ? `📋 제목·설명 복사 완료! ${label.trim()} 앱을 엽니다.` : `${label.trim()} 앱을 열었어요.`);
}

function chosenPlace(): { address: string; label: string } {
  const draft = workflowDraft();
  if (draft.platform === 'youtube') {
    return { address: draft.channelUrl || siteAddresses.home, label: `${draft.channelHandle} 유튜브` };
  }
  const platform = socialPlatform(draft.platform);
  const { handle, name, url } = draftAccount(draft, platform);
  // Facebook shows the name where there is one. For Instagram the bracket is false, which leaves
  // the handle.
  const who = (platform === 'facebook' && name) || handle;
  return { address: url || siteAddresses[platform], label: `${who} ${platforms[platform].word}` };
}

export async function openStudio(host: WorkflowHost): Promise<void> {
  // The draft's address can be empty, for instance after saving a channel with neither an id nor a
  // studio address.
  await openSocialChannel('youtube', workflowDraft().studioUrl || siteAddresses.studio);
  host.toast('YouTube 스튜디오 프로필 화면을 열었어요.');
}
