import { captionPreset } from '../../model/templates';
import { html, type Markup, type MarkupValue } from '../../shared/html';
import type { EditorState } from './state';
import './panels.css';

// What the panels are made of.

/** Controls that are needed less often, behind one row that says how they stand. `id`: keeps it open when it is painted again. */
export function fold(id: string, name: string, content: MarkupValue, { value = '', isOpen = false } = {}): Markup {
  return html`
    <details class="fold" data-fold="${id}" ${isOpen && 'open'}>
      <summary class="unfold">${name}<span>${value}</span></summary>
      <div>${content}</div>
    </details>`;
}

interface Action {
  /** The value of the button's `data-edit`. */
  edit: string;
  name: string;
  disabled?: boolean;
}

/** Small buttons in one line, which scrolls sideways where it has to. */
export function actionLine(actions: readonly Action[]): Markup {
  return html`
    <div class="action-line">
      ${actions.map(
        ({ edit, name, disabled = false }) =>
          html`<button type="button" class="chip" data-edit="${edit}" ${disabled && 'disabled'}>${name}</button>`,
      )}
    </div>`;
}

/** A checkbox with its name. `hook` is the attribute by which its event is known. */
export function checkRow(hook: Markup, isOn: boolean | undefined, name: MarkupValue): Markup {
  return html`<label class="check-row"><input type="checkbox" ${hook} ${isOn && 'checked'}><span>${name}</span></label>`;
}

/** Class and state of a button that stays pressed. */
export function pressed(isOn: boolean, className = ''): Markup {
  return html`class="${className} ${isOn && 'is-active'}" aria-pressed="${String(isOn)}"`;
}

/** Whether the texts stand where another layout has them: places, boxes and channel line would change nothing. */
export const hasFixedPlaces = ({ p, context }: Pick<EditorState, 'p' | 'context'>): boolean =>
  context.replacedStyle !== undefined && captionPreset(p.style).id === context.replacedStyle;
