import { expect, test } from 'vitest';
import { html, type Markup } from './html';
import { patchMarkup } from './patch';

const host = document.body.appendChild(document.createElement('main'));
const find = <Found extends Element>(selector: string) => host.querySelector<Found>(selector);

test('what is still there stays in place, with its new state', () => {
  const list = (names: string[], on?: string): Markup =>
    html`${names.map(name => html`<button data-row="${name}" ${name === on && 'disabled'}>${name} ${names.length}</button>`)}`;
  patchMarkup(host, list(['a', 'b', 'c']));
  const [, b, c] = host.children;
  patchMarkup(host, list(['b', 'new', 'c'], 'c'));
  expect([host.children[0], host.children[2]]).toEqual([b, c]);
  expect(host.textContent).toBe('b 3new 3c 3');
  expect(c).toHaveProperty('disabled', true);
});

test('a field keeps what is being typed until it is left, others show what they are told', () => {
  const fields = (text: string) =>
    html`<input type="text" data-one value="${text}"><textarea data-two>${text}</textarea><input type="checkbox" ${text === 'on' && 'checked'}>`;
  patchMarkup(host, fields(''));
  const typed = find<HTMLInputElement>('[data-one]');
  typed?.focus();
  typed?.setRangeText('한');
  patchMarkup(host, fields('on'));
  expect([typed?.value, document.activeElement]).toEqual(['한', typed]);
  expect(find<HTMLTextAreaElement>('textarea')?.value).toBe('on');
  expect(find<HTMLInputElement>('[type=checkbox]')?.checked).toBe(true);
  typed?.blur();
  patchMarkup(host, fields('on'));
  expect(typed?.value).toBe('on');
});

test('the content of an element that is patched by itself is left alone', () => {
  const frame = (title: string) => html`<section data-own title="${title}"></section>`;
  patchMarkup(host, frame('one'));
  const own = host.firstElementChild;
  if (own) patchMarkup(own, html`<b>own</b>`);
  patchMarkup(host, frame('two'));
  expect(host.innerHTML).toBe('<section data-own="" title="two"><b>own</b></section>');
});
