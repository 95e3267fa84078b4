/*
 * Tests how typed entries are read, how the lists of channels and accounts store them, and how a
 * channel is recognised as the creator's own. The lists outlast a single test, so forgetSettings
 * runs before each. Entries go in through the upsert functions, except in the test of damaged
 * ones, which writes to localStorage directly.
 */
import { beforeEach, expect, test } from 'vitest';
import { forgetSettings } from '../../shared/testing';
import { normalizeDraft } from '../core/draft-data';
import {
  isOwnConnectedChannel,
  loadCustomYoutubeChannels,
  loadSelectableYoutubeChannels,
  removeConnectedYoutubeChannel,
  upsertCustomYoutubeChannel,
} from './connected-channels';
import { readChannelEntry } from './entry-data';
import { loadConnectedSocialAccounts, upsertConnectedSocialAccount } from './social-accounts';

/**
 * 'UC' and 22 more characters, the shape of a YouTube channel id, so it is read as an id and not
 * as a handle.
 */
const ID = `UC${'a'.repeat(22)}`;

beforeEach(forgetSettings);

// The tab and the query behind a handle are dropped and percent signs decoded. Addresses with /c/
// or /user/ hold neither a handle nor an id, so they give undefined, like a lone '@'.
test.each([
  ['kitchen/videos', { handle: '@kitchen', channelId: '' }],
  ['https://www.youtube.com/@%EC%9A%94%EB%A6%AC%EC%99%95/shorts?x=1', { handle: '@요리왕', channelId: '' }],
  [`youtube.com/channel/${ID}`, { handle: '', channelId: ID }],
  [ID, { handle: '', channelId: ID }],
  ['https://www.youtube.com/c/name', undefined],
  ['www.youtube.com/user/name', undefined],
  ['@', undefined],
])('the entry "%s"', (input, entry) => {
  expect(readChannelEntry(input)).toEqual(entry);
});

test('channels of every script stand side by side, each once, twelve at most', async () => {
  const handles = () => loadCustomYoutubeChannels().map(({ handle }) => handle);
  // The last two differ in letter case alone and count as one channel. The later spelling replaces
  // the earlier one, so four entries leave three, the newest first.
  for (const handle of ['요리왕', '@여행가', '@My.Chan', '@my.chan']) await upsertCustomYoutubeChannel({ handle });
  expect(handles()).toEqual(['@my.chan', '@여행가', '@요리왕']);
  for (let more = 0; more < 10; more += 1) await upsertCustomYoutubeChannel({ handle: `@more${more}` });
  expect(handles().slice(-2)).toEqual(['@my.chan', '@여행가']);
});

test('an example that was removed comes back when it is entered, and is never stored twice', async () => {
  await removeConnectedYoutubeChannel('daily');
  expect(loadSelectableYoutubeChannels()).toHaveLength(3);
  // The preset is recognised in spite of the capitals and the other name. It returns under its own
  // key, so the list grows from 3 to 4 and the custom list stays empty.
  expect(await upsertCustomYoutubeChannel({ handle: '@Kovimbra-Daily', name: '다른 이름' })).toMatchObject({
    key: 'daily',
  });
  expect([loadSelectableYoutubeChannels().length, loadCustomYoutubeChannels()]).toEqual([4, []]);
});

test('damaged entries read as far as they make sense', () => {
  // The null and the entry with a number for its handle are dropped. 'Foo' gains its '@', lends
  // its handle to the missing name and loses the malformed id.
  localStorage.setItem('kovimbra-custom-yt-channels-v1', '[null, {"handle": 5}, {"handle": "Foo", "channelId": "x"}]');
  localStorage.setItem('kovimbra-social-accounts-v1', '{"instagram": 5}');
  expect(loadCustomYoutubeChannels()).toMatchObject([
    { key: 'custom-@foo', handle: '@Foo', name: '@Foo', channelId: '' },
  ]);
  expect(loadConnectedSocialAccounts('instagram')).toEqual([]);
});

test('a channel is the creator’s own by id, handle or name, and never by what is empty', () => {
  const draft = normalizeDraft({
    channelUserSelected: true,
    channelHandle: '@요리왕',
    channelName: '느린 부엌 (공식)',
  });
  const user = { id: '1', name: '', email: '', emailVerified: true, channelId: ID };
  // The first three match by the user's channel id, by the handle in the address, and by the name
  // without its bracketed part.
  const own = [
    { id: ID },
    { url: 'https://youtube.com/@요리왕' },
    { title: '느린 부엌' },
    { title: 'KOVIMBRA moments' },
  ];
  // Blank texts must match nothing, even though the user's name is blank too, and the mere
  // beginning of a name or a handle isn't enough.
  const others = [{}, { id: '', title: ' ', handle: '' }, { title: '느린', handle: '요리' }];
  expect([...own, ...others].filter(channel => isOwnConnectedChannel(channel, { draft, user }))).toEqual(own);
});

// A missing handle comes from the profile address, or from the name without its space where the
// address is that of a reel. The key drops capitals and dots. In the last row the insecure address
// gives way to one built from the handle.
test.each([
  ['instagram', { url: 'https://www.instagram.com/Slow.Cook/' }, { handle: '@Slow.Cook', key: 'instagram-slowcook' }],
  ['instagram', { name: '내 릴스', url: 'https://www.instagram.com/reel/x' }, { handle: '@내릴스' }],
  [
    'facebook',
    { handle: '料理', url: 'http://facebook.com/x' },
    { key: 'facebook-料理', url: 'https://www.facebook.com/%E6%96%99%E7%90%86' },
  ],
] as const)('an account on %s from %j', async (platform, entry, account) => {
  await upsertConnectedSocialAccount(platform, entry);
  // Saved twice to show that the second entry replaces the first: toMatchObject also compares the
  // length of an array, so a duplicate would fail.
  await upsertConnectedSocialAccount(platform, entry);
  expect(loadConnectedSocialAccounts(platform)).toMatchObject([account]);
});
