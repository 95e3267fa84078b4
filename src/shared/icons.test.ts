/*
 * Checks the fallback for unknown icon names, the names that the app's page asks for, and what
 * drawing does to a marked element.
 */
import { expect, test } from 'vitest';
import frame from '../../index.html?raw';
import { hydrateIcons, icon } from './icons';

test('names without a drawing show sparkles, and the app names none', () => {
  const sparkles = icon('sparkles').toString();
  // `constructor` exists on every plain object, so it would find a function there; it has to miss
  // like the other two.
  expect(['', 'nothing', 'constructor'].map(name => icon(name).toString())).toEqual([sparkles, sparkles, sparkles]);
  const named = [...frame.matchAll(/data-icon="(.+?)"/g)].map(([, name]) => name ?? '');
  expect(named.filter(name => icon(name).toString() === sparkles)).toEqual([]);
});

test('marked elements below the root get their icon, hidden from assistive technology', () => {
  const root = document.createElement('div');
  root.innerHTML = '<i data-icon="search">old</i><b>text</b>';
  hydrateIcons(root);
  expect(root.querySelectorAll('i > svg.icon[aria-hidden="true"] > circle')).toHaveLength(1);
  expect(root.textContent).toBe('text');
});
