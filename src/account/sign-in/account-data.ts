import type { AccountReply } from '../../bridge/plugins';
import type { AccountState } from '../../model/account';
import { codeOf } from '../../shared/coded-error';

export type SignInOptions = {
  /** In a browser, the element into which the provider draws its button. */
  buttonContainer?: HTMLElement;
};

/** The phone's account service, or the browser's. Its failures carry a code. */
export interface AccountBridge {
  signIn(options?: SignInOptions): Promise<AccountReply>;
  status(): Promise<AccountReply>;
  signOut(): Promise<unknown>;
  cancelSignIn(): unknown;
}

/** Runs one account operation at a time. None of them fails: a failure ends in the state's `error`. */
export interface AccountController {
  read(): AccountState;
  /** The listener is called after every change. Answers what removes it again. */
  subscribe(listener: () => void): () => void;
  signIn(options?: SignInOptions): Promise<AccountState>;
  refresh(): Promise<AccountState>;
  /** Signing out always runs, and supersedes what is running. */
  signOut(): Promise<AccountState>;
}

const CHOOSE_AGAIN = 'Google 계정을 다시 선택해 로그인해주세요.';
const NOT_CHECKED = '계정을 확인하지 못했어요. 네트워크를 확인하고 다시 시도해주세요.';

const sentences = new Map<unknown, string>([
  ['CANCELLED', ''],
  ['GOOGLE_CONFIG', '이 앱의 Google 로그인 등록을 확인해주세요.'],
  ['LOGIN_TIMEOUT', 'Google 로그인이 완료되지 않았어요. 다시 로그인해주세요.'],
  ['LOGIN_EXPIRED', CHOOSE_AGAIN],
  ['GOOGLE_TOKEN_INVALID', CHOOSE_AGAIN],
  ['AUTH_EXPIRED', '로그인이 만료됐어요. 다시 로그인해주세요.'],
  ['ACCOUNT_MISMATCH', '선택한 Google 계정과 로그인된 계정이 달라요. 사용할 계정으로 다시 로그인해주세요.'],
]);

type Change = Partial<AccountState>;

const nobody = { user: null, authProvider: null, identityCheckedAt: null };

/** `native` says whether signing in works on this host. */
export function createAccountController(bridge: AccountBridge, { native = true } = {}): AccountController {
  const state: AccountState = { supported: native, busy: false, ...nobody, error: '' };
  const listeners = new Set<() => void>();
  let generation = 0;

  const read = () => ({ ...state });

  function change(fields: Change): void {
    Object.assign(state, fields);
    for (const listener of listeners) listener();
  }

  /** The operation that was started last owns the state: an earlier one that settles later changes nothing. */
  async function run(first: Change, work: () => Promise<Change | undefined>): Promise<AccountState> {
    const own = ++generation;
    change({ ...first, busy: true, error: '' });
    const outcome = await work();
    if (outcome && own === generation) change(outcome);
    if (own === generation) change({ busy: false });
    return read();
  }

  async function identify(ask: () => Promise<AccountReply>): Promise<AccountState> {
    if (!state.supported || state.busy) return read();
    return run({ identityCheckedAt: null }, async () => {
      try {
        const { user, authProvider, identityCheckedAt } = await ask();
        return { user: user ?? null, authProvider: authProvider ?? null, identityCheckedAt: identityCheckedAt ?? null };
      } catch (error) {
        const code = codeOf(error);
        return { error: sentences.get(code) ?? NOT_CHECKED, ...(code === 'AUTH_EXPIRED' && { user: null }) };
      }
    });
  }

  return {
    read,
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    signIn: options => identify(() => bridge.signIn(options)),
    refresh: () => identify(() => bridge.status()),
    signOut: () =>
      run(nobody, () =>
        bridge.signOut().then(
          () => undefined,
          () => ({ error: '로그아웃을 마치지 못했어요. 다시 시도해주세요.' }),
        ),
      ),
  };
}
