/*
 * Ties the buttons, forms and fields of the channels tab and its sheets to the work they start.
 * Handlers change the stored interests or the shared `feed` state and then have the host render,
 * since the markup is built from that state. The quick form and the sheet both add through
 * `addInterestEntry`, but differ in where a failure is shown. Removals go through
 * `removeInterest`, which paints before the removal has settled.
 */
import { html, partOf } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import {
  isPageCovered,
  onAction,
  onHook,
  type RoomHost,
  type Rows,
  type SheetOptions,
  whileBusy,
} from '../../shared/room';
import { messageOf } from '../../shared/text';
import { searchOnFindPage } from '../core/app-search';
import type { DiscoveryHost } from '../core/discovery-host';
import { followedVideos, removeInterestKeyword, unfollowChannel } from '../core/followed-store';
import { excludeVideo, launchRecommendFromRecord, pickSource, rowsOn, toggleSaved } from '../core/video-actions';
import { addSheetMarkup, manageSheetMarkup } from './followed-ui';
import {
  type AddedInterest,
  addInterestEntry,
  FEED_PAGE_SIZE,
  feed,
  openFollowedChannelsView,
  refreshChannels,
} from './following';

// The controls of the channels tab and of its two sheets.

const ADD_FAILED = '추가하지 못했어요.';

export function channelAddSheet(host: RoomHost, prefill = '', options: SheetOptions = {}): void {
  // `prefill` stays in the closure, so a reopened sheet starts with the same text, while the
  // options are the new ones.
  const reopen = (again?: SheetOptions) => channelAddSheet(host, prefill, again);
  host.sheet('관심 채널 · 키워드 추가', addSheetMarkup(prefill), { ...options, reopen, navPersist: false });
}

function channelManageSheet(host: RoomHost, options: SheetOptions = {}): void {
  // The id and the `tabindex` are what `removeInterest` looks for to repaint this content while
  // the sheet stays open.
  const content = html`<div id="channel-manage" class="stack find-stack" tabindex="-1">${manageSheetMarkup()}</div>`;
  host.sheet('관심 채널 · 키워드 관리', content, { ...options, reopen: again => channelManageSheet(host, again) });
}

/** Removes an interest. What shows the lists is repainted at once, and again when the removal could not be kept. */
async function removeInterest(host: RoomHost, button: HTMLElement, remove: () => Promise<void>): Promise<void> {
  // Found before any repaint, because patching can take the button out of the document and
  // `closest` would then find nothing. For a chip on the tab the holder has another id, and
  // `host.render` alone does the work.
  const holder = button.closest<HTMLElement>('[tabindex]');
  const repaint = () => {
    if (holder?.id === 'channel-manage') patchMarkup(holder, manageSheetMarkup());
    host.render();
  };
  // Started without waiting, so whatever `remove` changes before its first pause already shows in
  // the first repaint.
  const removing = remove();
  repaint();
  await removing.catch(error => {
    repaint();
    // Passed on, so that a caller's success toast after the `await` is not reached.
    throw error;
  });
}

async function unfollow(host: RoomHost, channelId: string, button: HTMLElement): Promise<void> {
  // Reset before the removal, so that the first repaint doesn't filter by a channel that is going
  // away.
  if (feed.channel === channelId) feed.channel = 'all';
  await removeInterest(host, button, () => unfollowChannel(host, channelId));
}

function addedSentence({ kind, title }: AddedInterest): string {
  return kind === 'channel'
    ? `‘${title}’ 채널을 추가했어요. 직접 검색에도 표시됩니다.`
    : `‘${title}’ 키워드를 추가했어요. 직접 검색에 표시됩니다.`;
}

async function addFromQuickForm(host: RoomHost, form: HTMLFormElement): Promise<void> {
  if (feed.entry.busy) return;
  const box = partOf<HTMLInputElement>(form, 'input');
  const text = box.value;
  // The text goes into the state before the render, which prints the field from `feed.entry`.
  // Typing during the wait is written to this same object by the `inputs` row, and the comparison
  // after the add depends on that.
  feed.entry = { text, error: '', busy: true };
  host.render();
  try {
    host.toast(addedSentence(await addInterestEntry(host, text)));
    // Whatever was typed during the wait stays.
    if (feed.entry.text === text) feed.entry.text = box.value = '';
  } catch (error) {
    feed.entry.error = messageOf(error, ADD_FAILED);
  }
  // Reached after success and failure alike; left at true, it would make the guard above drop
  // later submits.
  feed.entry.busy = false;
  host.render();
}

function addFromSheet(host: RoomHost, form: HTMLFormElement, fields: FormData): Promise<void> {
  const errorLine = partOf(form, '.form-error');
  const showFailure = (sentence: string) => {
    errorLine.textContent = sentence;
  };
  showFailure('');
  // With `showFailure` given as the toast, a failure lands in the sheet's own error line, beside
  // the text to correct.
  const busy = { toast: showFailure, failure: ADD_FAILED, label: '확인 중…' };
  return whileBusy(partOf(form, '[type="submit"]'), busy, async () => {
    const added = await addInterestEntry(host, String(fields.get('channel')));
    // A creator who has left the sheet during the wait is not fetched back.
    if (form.closest('dialog[open]')) {
      host.closeSheet({ discardChain: true });
      if (!isPageCovered()) host.navigate('discover', { tabs: { findTab: 'channels' } });
    }
    host.render();
    host.toast(addedSentence(added));
  });
}

export function followedRows(host: DiscoveryHost): Required<Rows> {
  const onFeedVideo = rowsOn(id => followedVideos().find(video => video.id === id));
  // Changes that reorder or narrow the list by channel also pass `limit`: after two uses of
  // `channel-feed-more` it is 60, and a new sort brings it back to 20.
  const show = (change: Partial<typeof feed>) => {
    Object.assign(feed, change);
    host.render();
  };
  return {
    clicks: [
      onAction('channel-add', () => channelAddSheet(host)),
      onAction('channel-manage', () => channelManageSheet(host)),
      onAction('channel-refresh', () => refreshChannels(host)),
      onAction('channel-feed-more', () => show({ limit: feed.limit + FEED_PAGE_SIZE })),
      onAction('followed-saved-links', async () => (await host.neighbours.load('library')).openSavedSources('links')),
      onAction('open-followed-channels-tab', () => {
        // Opened first and without an id, so the filter is back on all channels before the refresh
        // begins.
        openFollowedChannelsView(host);
        return refreshChannels(host);
      }),
      onHook('data-interest-search', text => searchOnFindPage(host, text), { allowEmpty: true }),
      onHook('data-channel-remove', (id, button) => unfollow(host, id, button)),
      onHook('data-channel-remove-inline', async (id, button) => {
        await unfollow(host, id, button);
        host.toast('관심 채널에서 삭제했어요.');
      }),
      onHook('data-keyword-remove', async (id, button) => {
        await removeInterest(host, button, () => removeInterestKeyword(id));
        host.toast('관심 키워드를 삭제했어요.');
      }),
      onHook('data-feed-sort', sort => show({ sort: sort === 'views' ? sort : 'new', limit: FEED_PAGE_SIZE })),
      onFeedVideo('data-feed-use', video => pickSource(host, video)),
      onFeedVideo('data-feed-recommend', (video, button) => launchRecommendFromRecord(host, video, button)),
      onFeedVideo('data-feed-save', (video, button) => toggleSaved(host, { ...video, source: 'channel' }, button)),
      onFeedVideo('data-feed-exclude', async video => {
        await excludeVideo(host, video);
        host.toast('다음 가져오기에서 제외했어요.');
      }),
    ],
    forms: [
      { form: 'interest-quick-add-form', run: form => addFromQuickForm(host, form) },
      { form: 'channel-add-form', run: (form, fields) => addFromSheet(host, form, fields) },
    ],
    inputs: [
      { field: '#interest-quick-add-form input', run: ({ value }) => Object.assign(feed.entry, { text: value }) },
    ],
    changes: [
      { field: '#feed-channel', run: ({ value }) => show({ channel: value, limit: FEED_PAGE_SIZE }) },
      { field: '#feed-show-excluded', run: box => show({ showsExcluded: box.matches(':checked') }) },
    ],
  };
}
