/*
 * Fakes `navigator.onLine` and calls `networkStatus` by hand, so no browser event takes part.
 */
import { expect, test } from 'vitest';
import { networkStatus } from './network-status';

test('going offline twice leaves one badge, going online none', () => {
  const badges = () => document.querySelectorAll('.offline-badge').length;
  const online = Object.getOwnPropertyDescriptor(Navigator.prototype, 'onLine');
  Object.defineProperty(navigator, 'onLine', { configurable: true, value: false });
  networkStatus();
  networkStatus();
  expect(badges()).toBe(1);
  // Puts the prototype's getter on `navigator` itself, where it takes the place of the faked
  // value.
  Object.defineProperty(navigator, 'onLine', { ...online, configurable: true });
  networkStatus();
  expect(badges()).toBe(0);
});
