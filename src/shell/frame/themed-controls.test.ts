/*
 * Drives the themed buttons and dialogs in a browser page and checks what reaches the native
 * controls beneath them. The controls are installed once, so the tests share one host element, one
 * observer and the single dialog that can be open. A test puts its markup into the host, waits
 * until the observer has set the buttons, then clicks or types as a user would and reads the
 * value, the events and the focus. Direct calls of commitControl and the colour helpers cover what
 * a user can't reach.
 */
import './tokens.css';
import './frame.css';
import './parts.css';
import './sheet.css';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { validColor } from '../../model/look';
import { html, type Markup, selectOptions, setMarkup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { commitControl, installThemedControls } from './themed-controls';
import { colorChoices, colorRGB, rgbColor } from './themed-controls-data';

const host = document.body.appendChild(document.createElement('main'));
installThemedControls();
// The second call finds the mark on the root element and returns, so the document keeps one set of
// listeners and one observer.
installThemedControls();

// A test may end with its dialog open, as the one about the colour label does; Escape closes it
// before the next begins.
beforeEach(() => userEvent.keyboard('{Escape}'));

/**
 * One choice is disabled by itself and one through its group, and an enabled one follows, so that
 * the arrow keys have something to pass over.
 */
const sorts = html`
  <select id="sort" aria-label="정렬">
    <option value="new">최신순</option><option value="old" disabled>오래된순</option>
    <optgroup label="이름" disabled><option value="name">이름순</option></optgroup>
    <option value="length">길이순</option>
  </select>`;

/** Puts markup on the page, and lets the observer see it. */
async function show(markup: Markup): Promise<void> {
  setMarkup(host, markup);
  // The observer's callback is a microtask queued by the change above, so it runs before this
  // await continues.
  await Promise.resolve();
}

const select = () => host.querySelector('select') as HTMLSelectElement;
const dialog = () => document.querySelector<HTMLDialogElement>('.themed-dialog[open]');
/**
 * Without the exact match, the name of a choice would also find the trigger, whose name ends in
 * the chosen text.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

function eventsOf(control: HTMLElement): string[] {
  const heard: string[] = [];
  for (const type of ['input', 'change']) control.addEventListener(type, () => heard.push(type));
  return heard;
}

test('a selector becomes one button, whose dialog sets it as a user would', async () => {
  await show(sorts);
  const heard = eventsOf(select());
  expect(host.querySelectorAll('button')).toHaveLength(1);
  await expect.element(page.getByRole('combobox')).not.toBeInTheDocument();

  await button('정렬 · 최신순').click();
  await expect.element(button('최신순')).toHaveFocus();
  await expect.element(button('오래된순')).toBeDisabled();
  await expect.element(button('이름순')).toBeDisabled();
  await button('길이순').click();

  expect([select().value, heard, dialog()]).toEqual(['length', ['input', 'change'], null]);
  await expect.element(button('정렬 · 길이순')).toHaveFocus();

  // Choosing the value that is already set closes the dialog without a commit, so the two events
  // from before remain the only ones.
  await button('정렬 · 길이순').click();
  await button('길이순').click();
  expect(heard).toHaveLength(2);
});

test('the dialog works by keyboard alone', async () => {
  await show(sorts);
  await button('정렬 · 최신순').click();
  // Focus starts on the chosen first option; the arrow skips the two disabled ones and lands on
  // the last.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(select().value).toBe('length');

  // Enter works on the trigger because closing gave it the focus back. The arrow only moves the
  // focus, so Escape leaves the value as it was.
  await userEvent.keyboard('{Enter}{ArrowUp}{Escape}');
  expect([select().value, dialog()]).toEqual(['length', null]);
  await expect.element(button('정렬 · 길이순')).toHaveFocus();
});

test('a press on the backdrop closes the dialog; a drag that only ends there leaves it open', async () => {
  await show(html`<input type="color" aria-label="글자색">`);
  await button('글자색 · #000000').click();
  const target = dialog() as HTMLDialogElement;
  const inside = target.getBoundingClientRect().top + 20;
  // The two drags differ only in where the press began: both clicks end at height 1, and both have
  // the dialog itself as target, as events on a backdrop do.
  const drag = (from: number) => {
    target.dispatchEvent(new PointerEvent('pointerdown', { clientX: 100, clientY: from }));
    target.dispatchEvent(new MouseEvent('click', { clientX: 100, clientY: 1 }));
  };
  drag(inside);
  expect(dialog()).toBe(target);
  drag(1);
  expect(dialog()).toBeNull();
});

test('commits that a user could not make are refused in silence', async () => {
  // The last field is locked by its fieldset alone: its own disabled property stays false, and
  // only the :disabled selector tells.
  await show(html`${sorts}<input type="color" aria-label="글자색"><fieldset disabled><input type="color"></fieldset>`);
  const [color, locked] = host.querySelectorAll('input') as unknown as [HTMLInputElement, HTMLInputElement];
  const removed = document.createElement('input');
  removed.type = 'color';
  const heard = [select(), color, locked, removed].map(eventsOf);
  const refused: [HTMLSelectElement | HTMLInputElement, string][] = [
    [select(), 'old'],
    [select(), 'name'],
    [select(), 'missing'],
    [color, '#12345'],
    [locked, '#123456'],
    [removed, '#123456'],
  ];
  expect(refused.filter(([control, value]) => commitControl(control, value))).toEqual([]);
  expect(heard.flat()).toEqual([]);
  // The same colour field takes a proper value, so its refusal above was due to the text and not
  // to its state.
  expect(commitControl(color, '#ABCDEF')).toBe(true);
  await expect.element(button('글자색 · #ABCDEF')).toBeVisible();
});

test('an enabled option is taken although a disabled one has the same value', async () => {
  await show(
    html`<select><option value="" disabled>고르세요</option><option value="a">가</option><option value="">전체</option></select>`,
  );
  // Starting from 1 shows that the commit moves the choice. Assigning the value to the selector
  // would settle on the first match, the disabled option at 0.
  select().selectedIndex = 1;
  commitControl(select(), '');
  expect(select().selectedIndex).toBe(2);
});

test('a colour is picked from the palette, the sliders or its code', async () => {
  await show(html`<label>글자색 <input type="color" value="#000000"></label>`);
  const control = host.querySelector('input') as HTMLInputElement;
  await button('글자색 · #000000').click();
  const code = page.getByLabelText('색상 코드');
  const red = page.getByLabelText('빨강 값');
  const apply = button('이 색으로 적용');

  await red.fill('255');
  await expect.element(code).toHaveValue('#FF0000');
  await button('하늘').click();
  await expect.element(button('하늘')).toHaveAttribute('aria-pressed', 'true');
  // The palette's #53d9e9 has 53 as its red part, which is 83 in decimal.
  await expect.element(red).toHaveValue('83');

  await userEvent.fill(code, '');
  await userEvent.type(code, '#00ff0');
  await expect.element(apply).toBeDisabled();
  await expect.element(page.getByText('#과 여섯 자리 색상 코드를 입력하세요.')).toBeVisible();
  await userEvent.type(code, 'a');
  await expect.element(apply).toBeEnabled();
  // Typed text keeps its case, since an update that comes from the field doesn't write back to it.
  // The last two digits, 0a, put the blue slider at 10.
  await expect.element(code).toHaveValue('#00ff0a');
  await expect.element(page.getByLabelText('파랑 값')).toHaveValue('10');
  await expect.element(button('하늘')).toHaveAttribute('aria-pressed', 'false');

  await userEvent.keyboard('{Enter}');
  expect(control.value).toBe('#00ff0a');
  // The focus is back on the trigger with the dialog closed; had the key press gone on to it, the
  // dialog would have opened again.
  await expect.element(button('글자색 · #00FF0A')).toHaveFocus();
});

test('a click on the label of a colour field opens the dialog, not the platform picker', async () => {
  await show(html`<label><b>배경</b><span>배경색</span><input type="color"></label>`);
  await page.getByText('배경색').click();
  await expect.element(page.getByRole('dialog', { name: '배경색' })).toBeVisible();
});

test('controls that come, change and go are followed, and the observer comes to rest', async () => {
  await show(html`<select hidden><option>가</option></select>`);
  expect(host.querySelector('button')).toBeNull();

  setMarkup(host, html`<select><option>가</option></select>`);
  // The observer hasn't run yet, so the selector is still visible and can take the focus, which
  // passes to the button when that is made.
  select().focus();
  await expect.element(button('항목 선택 · 가')).toHaveFocus();
  await button('항목 선택 · 가').click();
  select().disabled = true;
  select().setAttribute('aria-label', '글꼴');
  // The open modal dialog makes the rest of the page inert, so the button is found only with
  // hidden elements included.
  await expect.element(page.getByRole('button', { name: '글꼴 · 가', includeHidden: true })).toBeDisabled();

  // A refresh that wrote without a difference would show up here as a steady flow of records.
  const seen: MutationRecord[] = [];
  const observer = new MutationObserver(records => seen.push(...records));
  observer.observe(document, { subtree: true, childList: true, attributes: true });
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(seen).toEqual([]);
  observer.disconnect();

  await show(html`<p>다른 화면</p>`);
  expect(dialog()).toBeNull();
});

test('a required selector without a choice asks for one in its own dialog', async () => {
  await show(html`
    <form><select name="channel" required><option value="">선택 안 함</option><option value="a">가</option></select></form>`);
  const form = host.querySelector('form') as HTMLFormElement;
  const trigger = page.getByRole('combobox', { name: 'channel · 선택 안 함' });
  await expect.element(trigger).toHaveAttribute('aria-required', 'true');

  // The failed check fires the invalid event, whose handler marks the button and opens the
  // choices, so the next click needs no press on the trigger.
  expect(form.reportValidity()).toBe(false);
  expect(host.querySelector('button')?.ariaInvalid).toBe('true');
  await button('가').click();
  await expect.element(page.getByRole('combobox', { name: 'channel · 가' })).not.toHaveAttribute('aria-invalid');
  expect(form.reportValidity()).toBe(true);
});

test('colours are read and written channel by channel', () => {
  expect(colorRGB('#FF785e')).toEqual([255, 120, 94]);
  expect(rgbColor([0, 9, 255])).toBe('#0009ff');
  const invalid = [undefined, '', '#fff', '123456', '#1234567', '#12345g', ' #123456'];
  expect(invalid.filter(validColor)).toEqual([]);
  expect(colorRGB('#fff')).toEqual([255, 255, 255]);
  // The round trip also holds the palette to lower case, which the dialog relies on when it
  // compares a button's value with the current colour.
  expect(colorChoices.map(({ value }) => rgbColor(colorRGB(value)))).toEqual(colorChoices.map(({ value }) => value));
});

test('a patch leaves the button and its open dialog in place, and both follow the markup', async () => {
  const lengths = ['15', '30', '60'].map(id => ({ id, name: `${id}초` }));
  const patch = async (chosen: string, extra = '') => {
    patchMarkup(
      host,
      html`<b>${chosen}</b> <select aria-label="길이" ${extra}>${selectOptions(lengths, chosen)}</select> .`,
    );
    await Promise.resolve();
  };
  await patch('15');
  const trigger = button('길이 · 15초').element();
  await button('길이 · 15초').click();
  // This patch arrives while the dialog is open; the choice made afterwards must still reach the
  // same selector.
  await patch('30');
  await button('60초').click();
  expect(button('길이 · 60초').element()).toBe(trigger);

  // The markup equals that of the patch before, but the user has chosen 60 since, so the value has
  // to be set back to 30.
  await patch('30');
  expect([select().value, button('길이 · 30초').element()]).toEqual(['30', trigger]);
  await expect.element(page.getByRole('combobox')).not.toBeInTheDocument();
  await patch('30', 'hidden');
  expect(host.querySelector('button')).toBeNull();
});
