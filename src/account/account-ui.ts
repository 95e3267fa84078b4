/*
 * Draws the account panel and runs the sign-in around it. Clicks arrive through the action rows,
 * whose names match the `data-action` values in the markup, and the panel is drawn from a state
 * read from the account controller. Signing in closes the open sheet, goes through the native app
 * or a sheet with Google's button, and then shows the account sheet with the result.
 */
import { isNative } from '../bridge/plugins';
import type { AccountState } from '../model/account';
import { html, type Markup, partOf } from '../shared/html';
import { icon } from '../shared/icons';
import { type ClickRow, onAction, type SheetOptions } from '../shared/room';
import type { AccountContext } from './account-host';
import { SIGN_IN_ORIGINS } from './sign-in/account-connection';

/**
 * `refresh` and `signOut` are handed over as bare functions, so they must work without their
 * object as `this`.
 */
export function accountRows(context: AccountContext): ClickRow[] {
  const { account } = context;
  return [
    onAction('account', () => {
      // Opens with the state already held, so the sheet doesn't wait for the check that follows.
      accountSheet(context);
      return account.refresh();
    }),
    onAction('account-login', () => signIn(context)),
    onAction('account-refresh', account.refresh),
    onAction('account-logout', account.signOut),
  ];
}

/** Who is signed in, or else the two lines that are given. */
export function profileCard({ user }: AccountState, name: string, hint: string): Markup {
  // An empty name counts as missing too. A user with only an email sees it on both lines.
  return html`
    <div class="profile">${icon('user')}<b>${user?.name || user?.email || name}</b><span>${user?.email || hint}</span></div>`;
}

export function accountPanel(state: AccountState): Markup {
  return html`
    <div class="panel account-panel" aria-busy="${String(state.busy)}">
      ${profileCard(state, state.busy ? '계정 확인 중…' : '로그인하고 계정 확인', 'Google 계정으로 로그인하세요.')}
      ${state.error && html`<p class="status error" role="status">${state.error}</p>`}
      ${state.supported ? controls(state) : elsewhere}
    </div>`;
}

function controls({ user, busy }: AccountState): Markup {
  // The account is checked every minute, and a button that is really disabled would lose the focus each time.
  const button = (look: string, action: string, label: Markup | string) =>
    html`<button type="button" class="${look}" data-action="${action}" aria-disabled="${String(busy)}">${label}</button>`;
  // `aria-disabled` doesn't stop clicks, so these actions can still arrive while the account is
  // busy; `signIn` returns early for that reason.
  return user
    ? html`${button('button', 'account-refresh', html`${icon('refresh')}계정 다시 확인`)}${button('text-link', 'account-logout', '로그아웃')}`
    : html`${button('button next', 'account-login', busy ? '확인 중…' : 'Google로 로그인')}${button('text-link', 'account-refresh', '계정 다시 확인')}`;
}

const elsewhere = html`
  <p class="hint">로그인은 Android 앱이나 로컬 로그인 주소에서 할 수 있어요. 편집과 저장은 로그인 없이도 돼요.</p>
  <a class="text-link" href="${SIGN_IN_ORIGINS[0]}/#discover">로그인 가능한 로컬 앱 열기</a>`;

function accountSheet(context: AccountContext, options: SheetOptions = {}): void {
  const body = html`<div id="account-sheet-content">${accountPanel(context.account.read())}</div>`;
  // Reads the account again on each reopening, so a sheet reached by going back shows the current
  // state, not the one it was first drawn with.
  const reopen = (again?: SheetOptions) => accountSheet(context, { fromBack: true, ...again });
  context.sheet('로그인 및 요금제', body, { reopen, ...options });
}

async function signIn(context: AccountContext): Promise<void> {
  const { busy, supported } = context.account.read();
  if (busy) return;
  if (!supported) return accountSheet(context);
  context.closeSheet({ discardChain: true });
  const outcome = isNative() ? await context.account.signIn() : await signInBySheet(context);
  // With neither a user nor an error, as when the button's sheet was left, no sheet is opened.
  if (outcome?.user || outcome?.error) accountSheet(context);
}

/** Shows the provider's button until the sign-in has settled. Answers nothing when the creator has left that sheet. */
async function signInBySheet({ sheet, account, loginBridge }: AccountContext): Promise<AccountState | undefined> {
  const body = html`
    <p class="lead">아래 Google 버튼에서 사용할 계정을 선택하세요.</p>
    <div id="google-signin-button"></div>`;
  const dialog = sheet('Google로 로그인', body);
  const buttonContainer = partOf(dialog, '#google-signin-button');
  // One signal removes both listeners together.
  const waiting = new AbortController();
  for (const leaving of ['close', 'sheet-replace']) {
    dialog.addEventListener(leaving, () => loginBridge.cancelSignIn(), { signal: waiting.signal });
  }
  const outcome = await account.signIn({ buttonContainer });
  // Must come before the return: the caller may open the account sheet next, and replacing this
  // one would otherwise call `cancelSignIn` for a sign-in that has already settled.
  waiting.abort();
  // An open dialog isn't enough, since it may be showing other content by now; the button's
  // container must still be in the page.
  return dialog.open && buttonContainer.isConnected ? outcome : undefined;
}
