import { expect, test } from 'vitest';
import { isTextFieldElement } from './text-field';

test('only fields that take text count as text fields', () => {
  const input = (type: string) => Object.assign(document.createElement('input'), { type });
  expect(['text', 'search', 'url', 'range', 'checkbox', 'color'].map(type => isTextFieldElement(input(type)))).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
  ]);
  expect(isTextFieldElement(null)).toBe(false);
});
