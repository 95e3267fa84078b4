/*
 * Measures how long the menu takes to follow an account that switches between signed in and signed
 * out, patching the same element each time.
 */
import { test } from 'vitest';
import type { AccountState } from '../model/account';
import { figure, millisecondsOf } from '../shared/bench';
import { patchMarkup } from '../shared/patch';
import { menu } from './menu-ui';

test('the menu follows the account', () => {
  const shown = document.body.appendChild(document.createElement('div'));
  const user = { id: 'haru', name: '김하루', email: 'haru@example.com', emailVerified: true };
  const state: AccountState = {
    supported: true,
    busy: false,
    user,
    authProvider: null,
    identityCheckedAt: null,
    error: '',
  };
  const change = () => {
    state.user = state.user ? null : user;
    patchMarkup(shown, menu(state, 'ko-KR'));
    // Reading the box forces pending style and layout work, so the measured time includes it.
    shown.getBoundingClientRect();
  };
  figure('an account change with the menu open', millisecondsOf(change), 4);
});
