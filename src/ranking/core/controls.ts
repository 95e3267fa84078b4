import { html, type Markup, type MarkupValue, partOf, selectOptions, setMarkup } from '../../shared/html';
import { isBusy, type Studio } from './state';
import './controls.css';

// The small pieces of markup that the studio's panels and dialogs are made of.

interface ButtonOptions {
  /** The look: classes beside `button`. */
  look?: string;
  disabled?: boolean;
  /** The rank that the action is for, where it isn't the active one. */
  rank?: number;
  /** The name of a button whose text doesn't say it all. */
  hint?: string;
}

export function actionButton(action: string, content: MarkupValue, options: ButtonOptions = {}): Markup {
  const { look = 'small', disabled, rank, hint } = options;
  return html`<button type="button" class="button ${look}" data-rank-action="${action}"
    ${rank !== undefined && html`data-rank="${rank}"`} ${hint && html`aria-label="${hint}" title="${hint}"`}
    ${disabled && 'disabled'}>${content}</button>`;
}

/** Undo and redo. A button that has nothing left to do keeps the focus. */
export function historyMarkup(studio: Studio): Markup {
  const { past, future } = studio.history;
  const step = (action: string, label: string, steps: number) =>
    html`<button type="button" class="button small" data-rank-action="${action}"
      aria-disabled="${String(isBusy(studio) || !steps)}">${label}</button>`;
  return html`${step('undo', '↶ 되돌리기', past.length)}${step('redo', '↷ 다시 실행', future.length)}`;
}

/** The place of `historyMarkup`. Every one under the host is filled when the studio paints. */
export const historyGroup = html`<div class="rank-history" role="group" aria-label="편집 취소와 다시 실행"></div>`;

export const oneDecimal = (seconds: number): string => (Number.isFinite(seconds) ? seconds.toFixed(1) : '—');

export type Choices = readonly { id: string; name: string }[];

export const numberChoices = (numbers: readonly number[], name: (value: number) => string): Choices =>
  numbers.map(value => ({ id: String(value), name: name(value) }));

export function choiceField(label: string, hook: Markup, choices: Choices, value: string | number): Markup {
  return html`<label class="field">${label}<select ${hook}>${selectOptions(choices, String(value))}</select></label>`;
}

export function textField(label: string, hook: Markup, value: string, maxLength: number, placeholder = ''): Markup {
  return html`<label class="field">${label}<input type="text" ${hook} value="${value}" maxlength="${maxLength}"
    placeholder="${placeholder}" autocomplete="off"></label>`;
}

export function secondsField(label: string, hook: Markup, value: number, min: number, max: number): Markup {
  return html`<label class="field">${label}<input type="number" inputmode="decimal" ${hook} value="${value}" min="${min}"
    max="${max}" step="0.1"></label>`;
}

export function checkField(label: MarkupValue, hook: Markup, isChecked: boolean): Markup {
  return html`<label class="check"><input type="checkbox" ${hook} ${isChecked && 'checked'}><span>${label}</span></label>`;
}

export function colorField(label: string, hook: Markup, value: string): Markup {
  return html`<label class="field rank-color">${label}<input type="color" ${hook} value="${value}"></label>`;
}

/** `shown` is the element that shows the value beside the label. */
export function sliderField(
  label: string,
  hook: Markup,
  value: number,
  [min, max]: readonly number[],
  shown: Markup,
): Markup {
  return html`<label class="field"><span class="spread rank-split">${label}${shown}</span>
    <input type="range" ${hook} min="${min}" max="${max}" step="1" value="${value}"></label>`;
}

/** Buttons of which one is pressed. Each carries its id in `attribute`. */
export function pressedChoices(label: string, attribute: `data-${string}`, choices: Choices, chosen: string): Markup {
  return html`<div class="chips" role="group" aria-label="${label}">${choices.map(
    ({ id, name }) =>
      html`<button type="button" class="chip" ${attribute}="${id}" aria-pressed="${String(id === chosen)}">${name}</button>`,
  )}</div>`;
}

/** What a control holds: whether it is ticked, a number for a slider or a number field, else its text. */
export function controlValue(control: HTMLInputElement): boolean | number | string {
  if (control.type === 'checkbox') return control.checked;
  return control.type === 'range' || control.type === 'number' ? Number(control.value) : control.value;
}

/** The element that a piece of markup makes, to be put into somebody else's dialog. */
export function elementOf(markup: Markup): HTMLElement {
  const holder = document.createElement('div');
  setMarkup(holder, markup);
  return partOf(holder, '*');
}
