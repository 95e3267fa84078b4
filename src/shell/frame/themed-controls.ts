import { validColor } from '../../model/look';
import './themed-controls.css';
import { html, type Markup, setMarkup } from '../../shared/html';
import { PATCHED, standIns } from '../../shared/patch';
import { onBackdropClick } from './backdrop';
import { colorChoices, colorRGB, rgbColor } from './themed-controls-data';

/** A selector with one choice, or a colour field. */
type ThemedControl = HTMLSelectElement | HTMLInputElement;

const CONTROLS = 'select:not([multiple]), input[type="color" i]';
const OBSERVED_ATTRIBUTES = ['disabled', 'selected', 'value', 'aria-label', 'hidden'];

/** The one themed dialog that can be open, and the control that it serves. */
let shown: { control: ThemedControl; dialog: HTMLDialogElement } | undefined;

/**
 * From now on every selector and colour field of the document is shown as a button that opens the app's own dialog.
 * The native control stays, hidden, and holds the value: screens read it and hear its events as ever.
 */
export function installThemedControls(root: Document = document): void {
  const marks = root.documentElement.dataset;
  if (marks.themedControls === 'true') return;
  marks.themedControls = 'true';

  root.addEventListener('pointerdown', () => scan(root), { capture: true, passive: true });
  root.addEventListener('change', onChange);
  root.addEventListener('invalid', onInvalid, { capture: true });
  const observer = new MutationObserver(records => {
    if (!records.some(concernsControls)) return;
    if (shown && !shown.control.isConnected) closeDialog();
    scan(root);
    // What the scan itself has written is no news.
    observer.takeRecords();
  });
  observer.observe(root.body, { subtree: true, childList: true, attributeFilter: OBSERVED_ATTRIBUTES });
  scan(root);
}

/** Text that changes many times a second is none of this module's business. */
function concernsControls({ type, addedNodes, removedNodes }: MutationRecord): boolean {
  return type === 'attributes' || [...addedNodes, ...removedNodes].some(node => node instanceof Element);
}

function onChange({ target }: Event): void {
  const trigger = standIns.get(target as ThemedControl);
  if (!trigger) return;
  trigger.removeAttribute('aria-invalid');
  refresh(target as ThemedControl, trigger);
}

function onInvalid(event: Event): void {
  const select = event.target;
  const trigger = select instanceof HTMLSelectElement && standIns.get(select);
  if (!trigger) return;
  event.preventDefault();
  trigger.setAttribute('aria-invalid', 'true');
  trigger.focus({ preventScroll: true });
  if (!shown) openChoices(select);
}

function scan(root: Document): void {
  for (const control of root.querySelectorAll<ThemedControl>(CONTROLS)) {
    const isHiddenByPage = control.hidden && control.dataset.themedNative !== 'true';
    if (!isHiddenByPage) refresh(control, standIns.get(control) ?? bind(control));
  }
}

function bind(control: ThemedControl): HTMLButtonElement {
  const hadFocus = control.matches(':focus');
  const trigger = control.ownerDocument.createElement('button');
  trigger.type = 'button';
  trigger.className = 'themed-trigger';
  trigger.setAttribute('aria-haspopup', 'dialog');
  standIns.set(control, trigger);
  control.hidden = true;
  control.dataset.themedNative = 'true';
  control.after(trigger);
  control.addEventListener(PATCHED, () => refresh(control, trigger));
  // A click on the label lands on the hidden control, where it would bring up the platform's picker.
  for (const element of [trigger, control]) {
    element.addEventListener('click', event => {
      event.preventDefault();
      if (isSelect(control)) openChoices(control);
      else openColors(control);
    });
  }
  if (hadFocus) trigger.focus({ preventScroll: true });
  return trigger;
}

/** Brings the trigger up to date, and leaves it alone when it is. */
function refresh(control: ThemedControl, trigger: HTMLButtonElement): void {
  const text = valueText(control);
  if (trigger.dataset.value !== text) {
    trigger.dataset.value = text;
    const mark = isSelect(control) && html`<span aria-hidden="true">⌄</span>`;
    setMarkup(trigger, html`${dot(control.value)}<span class="themed-text">${text}</span>${mark}`);
  }
  if (trigger.disabled !== control.disabled) trigger.disabled = control.disabled;
  const name = `${labelOf(control)} · ${text}`;
  if (trigger.getAttribute('aria-label') !== name) trigger.setAttribute('aria-label', name);
  if (trigger.hasAttribute('aria-required') === control.required) return;
  // A button can't be required; a combobox can. While its dialog is open, nobody reaches it.
  for (const [name, value] of Object.entries({ role: 'combobox', 'aria-expanded': 'false', 'aria-required': 'true' })) {
    if (control.required) trigger.setAttribute(name, value);
    else trigger.removeAttribute(name);
  }
}

function valueText(control: ThemedControl): string {
  return isSelect(control) ? (control.selectedOptions[0]?.text ?? '선택하세요') : control.value.toUpperCase();
}

function dot(color: string): Markup | false {
  return validColor(color) && html`<span class="themed-dot" style="--dot: ${color}"></span>`;
}

function isSelect(control: ThemedControl): control is HTMLSelectElement {
  return control instanceof HTMLSelectElement;
}

function labelOf(control: ThemedControl): string {
  const texts = [...(control.labels ?? [])].map(labelText).filter(Boolean).join(' ');
  return control.getAttribute('aria-label') || texts || control.name || '항목 선택';
}

function labelText(label: HTMLLabelElement): string {
  const own = [...label.childNodes].filter(node => node.nodeType === Node.TEXT_NODE).map(node => node.textContent);
  // The trigger can stand in the label too, and its text is the value.
  const span = [...label.querySelectorAll('span')].find(element => !element.closest('.themed-trigger'));
  return own.join('').trim() || span?.textContent.trim() || '';
}

/**
 * Sets a control as a user would, so that the screen's own handlers run. Refuses, with false, what a user couldn't do:
 * a disabled or removed control, an option that is disabled or missing, a text that is no colour.
 */
export function commitControl(control: ThemedControl, value: string): boolean {
  if (!control.isConnected || control.matches(':disabled')) return false;
  if (isSelect(control)) {
    const option = [...control.options].find(candidate => candidate.value === value && !candidate.matches(':disabled'));
    if (!option) return false;
    option.selected = true;
  } else {
    if (!validColor(value)) return false;
    control.value = value;
  }
  control.dispatchEvent(new Event('input', { bubbles: true }));
  control.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}

/** Ends the dialog with a value. As with a native picker, the value that was there already changes nothing. */
function choose(control: ThemedControl, value: string): void {
  closeDialog();
  const current = isSelect(control) ? control.selectedOptions[0]?.value : control.value;
  if (value !== current) commitControl(control, value);
  scan(control.ownerDocument);
}

/** Opens a dialog over everything else. Its buttons that carry a value hand it to `pick`. */
function openDialog(control: ThemedControl, body: Markup, pick: (value: string) => void): HTMLDialogElement {
  closeDialog();
  const dialog = control.ownerDocument.createElement('dialog');
  dialog.className = 'sheet themed-dialog';
  dialog.setAttribute('aria-labelledby', 'themed-title');
  setMarkup(
    dialog,
    html`
      <header class="sheet-head">
        <h2 id="themed-title">${labelOf(control)}</h2>
        <button type="button" class="icon-button" data-themed-close aria-label="선택창 닫기">×</button>
      </header>
      ${body}`,
  );

  onBackdropClick(dialog, closeDialog);
  dialog.addEventListener('click', event => {
    const button = event.target instanceof Element ? event.target.closest('button') : null;
    if (button?.hasAttribute('value')) pick(button.value);
    if (button?.hasAttribute('data-themed-close')) closeDialog();
  });
  dialog.addEventListener('keydown', moveFocus);
  dialog.addEventListener('close', () => {
    if (shown?.dialog === dialog) closeDialog();
  });
  control.ownerDocument.body.append(dialog);
  shown = { control, dialog };
  dialog.showModal();
  return dialog;
}

function closeDialog(): void {
  if (!shown) return;
  const { control, dialog } = shown;
  shown = undefined;
  dialog.close();
  dialog.remove();
  standIns.get(control)?.focus({ preventScroll: true });
}

/** The arrow keys go from button to button of a group, as its rows lie on the screen. */
function moveFocus(event: KeyboardEvent): void {
  const group = event.target instanceof HTMLButtonElement && event.target.closest('[role="group"]');
  if (!group) return;
  const buttons = [...group.querySelectorAll('button')];
  const rowLength = buttons.filter(button => button.offsetTop === buttons[0]?.offsetTop).length;
  const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: rowLength, ArrowLeft: -1, ArrowUp: -rowLength };
  const step = steps[event.key];
  if (!step) return;
  event.preventDefault();
  let index = buttons.indexOf(event.target as HTMLButtonElement) + step;
  while (buttons[index]?.disabled) index += step;
  buttons[index]?.focus();
}

function openChoices(select: HTMLSelectElement): void {
  const choices = [...select.options].map(
    option => html`
      <button type="button" value="${option.value}" aria-pressed="${String(option.selected)}"
        ${option.matches(':disabled') && html`disabled`}>
        ${dot(option.value)}<span class="themed-text">${option.text}</span>
        ${option.selected && html`<span aria-hidden="true">✓</span>`}
      </button>`,
  );
  const dialog = openDialog(
    select,
    html`<div class="themed-choices" role="group" aria-label="${labelOf(select)}">${choices}</div>`,
    value => choose(select, value),
  );
  const enabled = [...dialog.querySelectorAll<HTMLButtonElement>('.themed-choices button:enabled')];
  const first = enabled.find(button => button.ariaPressed === 'true') ?? enabled[0];
  first?.focus({ preventScroll: true });
  first?.scrollIntoView({ block: 'center' });
}

const channelNames = ['빨강', '초록', '파랑'];

const colorBody = (label: string) => html`
  <div class="themed-preview"><span class="themed-dot"></span><strong></strong></div>
  <div class="themed-palette" role="group" aria-label="${label}">
    ${colorChoices.map(({ value, name }) => html`<button type="button" value="${value}">${dot(value)}${name}</button>`)}
  </div>
  <label class="themed-code">
    색상 코드
    <input type="text" maxlength="7" autocomplete="off" autocapitalize="off" spellcheck="false">
  </label>
  ${channelNames.map(
    name => html`
      <label class="themed-channel">
        ${name}<input type="range" min="0" max="255" step="1" aria-label="${name} 값"><span></span>
      </label>`,
  )}
  <p class="themed-error" role="status"></p>
  <div class="pair">
    <button type="button" class="button" data-themed-close>취소</button>
    <button type="button" class="button next">이 색으로 적용</button>
  </div>`;

function openColors(control: HTMLInputElement): void {
  const dialog = openDialog(control, colorBody(labelOf(control)), color => update(color));
  const part = <Part extends HTMLElement>(selector: string) => dialog.querySelector(selector) as Part;
  const chip = part('.themed-preview .themed-dot');
  const code = part('.themed-preview strong');
  const field = part<HTMLInputElement>('.themed-code input');
  const error = part('.themed-error');
  const apply = part<HTMLButtonElement>('.next');
  const sliders = [...dialog.querySelectorAll<HTMLInputElement>('.themed-channel input')];
  let current = '';

  const update = (color: string, isTyped = false) => {
    current = color.toLowerCase();
    chip.style.setProperty('--dot', current);
    code.textContent = current.toUpperCase();
    if (!isTyped) field.value = current.toUpperCase();
    error.textContent = '';
    apply.disabled = false;
    for (const [index, slider] of sliders.entries()) {
      slider.value = String(colorRGB(current)[index]);
      slider.nextElementSibling?.replaceChildren(slider.value);
    }
    for (const button of dialog.querySelectorAll<HTMLButtonElement>('.themed-palette button')) {
      button.ariaPressed = String(button.value === current);
    }
  };

  const type = () => {
    if (validColor(field.value)) return update(field.value, true);
    apply.disabled = true;
    error.textContent = '#과 여섯 자리 색상 코드를 입력하세요.';
  };

  dialog.addEventListener('input', ({ target }) => {
    if (target === field) return type();
    const [red = 0, green = 0, blue = 0] = sliders.map(slider => slider.valueAsNumber);
    update(rgbColor([red, green, blue]));
  });
  field.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || event.isComposing) return;
    // Else the same key press would go on to the trigger, which gets the focus back.
    event.preventDefault();
    apply.click();
  });
  apply.addEventListener('click', () => choose(control, current));
  update(control.value);
}
