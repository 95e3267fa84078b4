import './text-controls.css';
import { html, type Markup, selectOptions } from '../../shared/html';

// Parts that the text settings' controls have in common.

interface Slider {
  /** The name of the slider's value; the page finds the slider and its output by it. */
  field: string;
  label: string;
  /** The name for screen readers, where the label alone is not enough. */
  name?: string;
  value: number;
  min: number;
  max: number;
  step: number;
  /** The value as it is shown, in percent. */
  percent: number;
}

/** The markup of a slider. `kind` tells the page what it moves: a text setting, or a side of a text box. */
export function sliderRow(kind: 'text' | 'box', slider: Slider): Markup {
  const { field, label, name = label, value, min, max, step, percent } = slider;
  return html`<label class="text-adjust-row"><span>${label}</span>
    <input type="range" data-${kind}-adjust="${field}" aria-label="${name}"
      min="${min}" max="${max}" step="${step}" value="${value}">
    <output data-${kind}-value="${field}">${percent}%</output></label>`;
}

export interface Choice {
  value: string;
  name: string;
}

export function choiceOptions(choices: readonly Choice[], selected: string): Markup {
  return selectOptions(
    choices.map(({ value, name }) => ({ id: value, name })),
    selected,
  );
}

/** The colours with the current one among them: where it is none of them, it comes first under `name`. */
export function withCurrentColor(colors: readonly Choice[], current: string, name: string): readonly Choice[] {
  return colors.some(({ value }) => value === current) ? colors : [{ value: current, name }, ...colors];
}
