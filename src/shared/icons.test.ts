import { expect, test } from 'vitest';
import { hydrateIcons, icon } from './icons';

test('names without a drawing show sparkles', () => {
  const sparkles = icon('sparkles').toString();
  expect(['', 'nothing', 'constructor'].map(name => icon(name).toString())).toEqual([sparkles, sparkles, sparkles]);
  expect(icon('menu').toString()).not.toBe(sparkles);
});

test('marked elements below the root get their icon, hidden from assistive technology', () => {
  const root = document.createElement('div');
  root.innerHTML = '<i data-icon="search">old</i><b>text</b>';
  hydrateIcons(root);
  expect(root.querySelectorAll('i > svg.icon[aria-hidden="true"] > circle')).toHaveLength(1);
  expect(root.textContent).toBe('text');
});
