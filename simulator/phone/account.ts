/*
 * Answers the account and publishing plugins of the phone. A single record in the phone's memory,
 * kept under the plugin's name, is the whole sign-in state: signing in writes the fixed owner
 * there, signing out writes undefined, and status reads it afresh at each question, so no copy
 * held here can go stale.
 */
import type { AccountReply, AccountSignInPlugin, SocialPublishPlugin } from '../../src/bridge/plugins';
import type { AccountUser } from '../../src/model/account';
import type { PhoneMemory } from './memory';
import { type Inside, type Native, PhoneError } from './plugin';

const plugin = 'AccountSignIn';

const owner = { id: 'phone-owner', name: '김하루', email: 'haru@example.com', emailVerified: true };

export async function signedInUser(memory: PhoneMemory): Promise<AccountUser | undefined> {
  return (await memory.read(plugin)) as AccountUser | undefined;
}

/** Signs the phone's owner in without a question. The sign-in outlives a restart. */
export function accountSignIn({ memory }: Inside): Native<AccountSignInPlugin> {
  // With a user, both check times are the moment of the reply, not of the sign-in. Without one,
  // the reply is just `user: null`.
  const reply = (user: AccountUser | null): AccountReply => {
    const now = Date.now();
    return user ? { user, authProvider: 'kovimbra', checkedAt: now, identityCheckedAt: now } : { user };
  };
  return {
    async signIn() {
      await memory.write(plugin, owner);
      return reply(owner);
    },
    async status() {
      return reply((await signedInUser(memory)) ?? null);
    },
    async signOut() {
      await memory.write(plugin, undefined);
    },
    // No account picker ever stands open.
    async cancelSignIn() {},
  };
}

/** The apps of all three platforms are installed. */
export function socialPublish(): Native<SocialPublishPlugin> {
  return {
    async openChannel({ platform }) {
      // The type doesn't hold at run time, so a platform outside these three is rejected with a
      // code.
      if (!['youtube', 'instagram', 'facebook'].includes(platform)) {
        throw new PhoneError('채널을 선택해주세요.', 'BAD_PLATFORM');
      }
      return { opened: 'app' };
    },
  };
}
