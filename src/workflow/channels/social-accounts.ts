import { siteAddresses } from '../../bridge/sites';
import { durableSetting } from '../../shared/durable-setting';
import { cutText, isRecord } from '../../shared/text';
import { cleanHandle, isSameHandle, isSecureAddress, keyOf } from './entry-data';
import { storedTexts } from './stored-texts';

// The creator's accounts on Instagram and Facebook. What can't be read is empty; what can't be stored fails.

const MOST_ACCOUNTS = 12;

export type SocialPlatform = 'instagram' | 'facebook';

export const socialPlatform = (name: unknown): SocialPlatform => (name === 'facebook' ? 'facebook' : 'instagram');

export interface SocialAccount {
  key: string;
  platform: SocialPlatform;
  handle: string;
  name: string;
  /** The https address of the profile or page. */
  url: string;
}

/** What an account without a name is called: one that was stored so, and one that is entered so. */
const nameless = {
  instagram: { stored: '내 인스타그램', entered: '내 인스타그램 계정' },
  facebook: { stored: '내 페이스북 페이지', entered: '내 페이스북 페이지' },
};

const userOf = (handle: string) => handle.replace(/^@+/, '');

function profileAddress(platform: SocialPlatform, user: string): string {
  const end = user && platform === 'instagram' ? '/' : '';
  return `${siteAddresses[platform]}${encodeURIComponent(user.toWellFormed())}${end}`;
}

/** The lists of all platforms. */
const stored = durableSetting<Record<string, unknown>>('kovimbra-social-accounts-v1', {
  empty: {},
  read: lists => (isRecord(lists) ? lists : undefined),
});

export const loadConnectedSocialAccounts = (platform: SocialPlatform) => accountsIn(stored.read(), platform);

function accountsIn(lists: Record<string, unknown>, platform: SocialPlatform): SocialAccount[] {
  return storedTexts(lists[platform])
    .filter(({ handle, name, url }) => handle || name || url)
    .map(({ key, name, url, ...account }) => {
      const handle = cleanHandle(account.handle);
      return {
        key: key ?? `${platform}-${(userOf(handle) || name || 'acct').toLowerCase()}`,
        platform,
        handle: handle || `@${platform}`,
        name: cutText(name ?? (handle || nameless[platform].stored), 80),
        url: url?.trim() ?? profileAddress(platform, userOf(handle)),
      };
    });
}

function changeAccounts(
  platform: SocialPlatform,
  change: (accounts: SocialAccount[]) => SocialAccount[],
): Promise<void> {
  return stored.change(lists => ({
    ...lists,
    [platform]: change(accountsIn(lists, platform)).slice(0, MOST_ACCOUNTS),
  }));
}

/** The user that a profile's address names. The address of a reel or a page list names none. */
function userIn(address: string): string {
  const user = /(?:instagram|facebook)\.com\/@?([\w.-]+)/i.exec(address)?.[1] ?? '';
  return /^(?:reels?|watch|profile\.php|pages)$/i.test(user) ? '' : user;
}

/** Stores an account at the head of its platform's list, in place of its earlier record. */
export async function upsertConnectedSocialAccount(
  platform: SocialPlatform,
  entry: Partial<Pick<SocialAccount, 'handle' | 'name' | 'url'>>,
): Promise<SocialAccount> {
  const url = entry.url?.trim() ?? '';
  const handle = cleanHandle(entry.handle) || cleanHandle(userIn(url));
  const name = cutText(entry.name?.trim() || handle || nameless[platform].entered, 80);
  const account: SocialAccount = {
    key: keyOf(platform, (userOf(handle) || name).toLowerCase()),
    platform,
    handle: handle || cleanHandle(name.replace(/\s/g, '')),
    name,
    url: isSecureAddress(url) ? url : profileAddress(platform, userOf(handle)),
  };
  const isOther = (other: SocialAccount) => other.key !== account.key && !isSameHandle(other.handle, account.handle);
  await changeAccounts(platform, accounts => [account, ...accounts.filter(isOther)]);
  return account;
}

/** Answers the accounts that remain. */
export async function removeConnectedSocialAccount(platform: SocialPlatform, key: string): Promise<SocialAccount[]> {
  await changeAccounts(platform, accounts => accounts.filter(account => account.key !== key));
  return loadConnectedSocialAccounts(platform);
}
