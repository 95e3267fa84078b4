/*
 * Paints markup into one shared `host`, changes the page as a person or a script would, and
 * patches again to see which elements and states outlive it. Nothing empties `host` in between, so
 * a test starts on what the one before it left. `host` is in the document because focus and clicks
 * need that.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { html, type Markup, partOf, selectOptions, setMarkup } from './html';
import { patchMarkup } from './patch';

const host = document.body.appendChild(document.createElement('main'));
const find = <Found extends Element>(selector: string) => host.querySelector<Found>(selector);

test('what is still there stays in place, with its new state', () => {
  // The name alone goes into a `data-` attribute, as those decide which element is the same.
  // `disabled` is state and stays outside, or its change would make another button.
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
  // Changes the value and not the attribute, as typing does, so the markup knows nothing of it.
  typed?.setRangeText('한');
  patchMarkup(host, fields('on'));
  expect([typed?.value, document.activeElement]).toEqual(['한', typed]);
  expect(find<HTMLTextAreaElement>('textarea')?.value).toBe('on');
  expect(find<HTMLInputElement>('[type=checkbox]')?.checked).toBe(true);
  typed?.blur();
  // The same markup as before still has to arrive: `patchMarkup` doesn't record the text while a
  // field inside has the focus, so this call isn't taken for a repeat.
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

// `email` and `number` fields don't tell their caret position, so nothing could restore it; the
// field has to be left untouched.
test.each(['search', 'url', 'email', 'number'])('a %s field keeps what is being typed', async type => {
  const page = (count: number) => html`<input type="${type}" id="${type}" value=""><b>${count}</b>`;
  patchMarkup(host, page(1));
  await userEvent.type(partOf(host, 'input'), '12');
  patchMarkup(host, page(2));
  expect(document.activeElement).toHaveProperty('value', '12');
});

test('what appears, goes or moves around a field leaves it in place', () => {
  const form = html`<div class="form"><input id="title"></div>`;
  const [notice, first, last] = [html`<div class="notice">!</div>`, html`<p data-n="1"></p>`, html`<p data-n="2"></p>`];
  patchMarkup(host, html` ${form} ${first} ${last} `);
  const field = partOf(host, '#title');
  field.focus();
  // Notice and form have the same identity, a plain `DIV`. On the first page one old `DIV` meets
  // two new ones, so the class decides; by order the notice would take the form's element. On the
  // second page the paragraphs move in front of the form, which keeps its place and its focus.
  for (const page of [
    html` ${notice} ${form} ${first} ${last} `,
    html` ${last} ${first} text ${form} `,
    html`${form}${notice}${first}`,
    html` ${form} `,
  ]) {
    patchMarkup(host, page);
    expect(host.innerHTML).toBe(page.toString());
    expect(document.activeElement).toBe(field);
  }
});

test('a fold stays as a person left it, unless the markup newly opens it', () => {
  let round = 0;
  // The round changes the text each time, so that no patch ends early as a repeat.
  const isOpenAfter = (wanted: boolean) => {
    round += 1;
    patchMarkup(host, html`<details ${wanted && 'open'}><summary>${round}</summary></details>`);
    return find<HTMLDetailsElement>('details')?.open;
  };
  const toggle = () => find<HTMLElement>('summary')?.click();
  setMarkup(host, html`<details open><summary></summary></details>`);
  toggle();
  // The fold was already written open, so `true` is no news and it stays shut. The `false` is then
  // noted as the last word of the markup.
  expect([isOpenAfter(true), isOpenAfter(false)]).toEqual([false, false]);
  toggle();
  expect(isOpenAfter(false)).toBe(true);
  toggle();
  // After that `false`, `true` is news and opens the fold, though it was just shut by hand. The
  // next `false` doesn't shut it.
  expect([isOpenAfter(true), isOpenAfter(false)]).toEqual([true, true]);
});

test('selects, radios and tick boxes follow the markup, also when that has not changed', () => {
  const ids = ['a', 'b', 'c'];
  const choices = (chosen: string) => html`
    <select>${selectOptions(
      ids.map(id => ({ id, name: id })),
      chosen,
    )}</select>
    ${ids.map(id => html`<input type="radio" name="kind" value="${id}" ${id === chosen && 'checked'}>`)}
    <input type="checkbox">`;
  const choose = (id: string) => {
    partOf<HTMLSelectElement>(host, 'select').value = id;
    partOf(host, `input[value="${id}"]`).click();
    partOf(host, '[type="checkbox"]').click();
  };
  // A tick box without a `value` reads as `on`, so one left ticked would add an entry.
  const shown = () => [...host.querySelectorAll<HTMLInputElement>('select, input:checked')].map(({ value }) => value);
  // Each pair is what a person chooses and what the markup says. `ab` repeats the markup of `cb`,
  // so the choices must be reset even when the text is unchanged. With `b-` nothing is marked: the
  // select falls back to its first enabled option, `a`, and no radio is checked.
  for (const [chosen, told] of ['aa', 'bb', 'cc', 'cb', 'ab', 'b-']) {
    if (host.querySelector('select')) choose(chosen ?? '');
    patchMarkup(host, choices(told ?? ''));
    expect(shown()).toEqual(told === '-' ? ['a'] : [told, told]);
  }
});

test('the same markup is written again over a part that was painted differently meanwhile', () => {
  const page = html`<section><b>all</b></section>`;
  for (const paint of [patchMarkup, setMarkup]) {
    patchMarkup(host, page);
    // Painting the section must also end the record kept for `host`, or the next patch would count
    // as a repeat and leave `found` standing.
    paint(partOf(host, 'section'), html`<b>found</b>`);
    patchMarkup(host, page);
    expect(host.textContent).toBe('all');
  }
});

test('a thumbnail that has hidden itself stays hidden until it gets another picture', () => {
  const card = (picture: string, title: string) => html`<img data-thumbnail src="data:,${picture}" alt="${title}">`;
  patchMarkup(host, card('broken', 'one'));
  const picture = partOf(host, 'img');
  picture.hidden = true;
  patchMarkup(host, card('broken', 'two'));
  expect(picture.hidden).toBe(true);
  // `src` is not part of the identity, so the same element gets the new picture, and `hidden` goes
  // because the markup lacks it.
  patchMarkup(host, card('other', 'two'));
  expect(picture.hidden).toBe(false);
});
