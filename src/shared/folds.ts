import { html, type Markup, type MarkupValue } from './html';
import { readSetting, writeSetting } from './settings';
import { isRecord } from './text';

// Folds for what is chosen once, such as filters. They stay as a person left them, on every visit.

const FOLDS_KEY = 'kovimbra-folds';

/** From here on a screen has room for what it can do and for what it shows. */
const WIDE = '(min-width: 1000px)';

function storedFolds(): Record<string, unknown> {
  const folds = readSetting(FOLDS_KEY);
  return isRecord(folds) ? folds : {};
}

function isOpen(id: string): boolean {
  const folds = storedFolds();
  return Object.hasOwn(folds, id) ? folds[id] === true : matchMedia(WIDE).matches;
}

/** The attributes of a `details` that stays as a person left it. Until then it is open on wide screens. */
export const keptFold = (id: string): Markup => html`data-settled="${id}" ${isOpen(id) && 'open'}`;

/** Settings behind one line that says how they stand. */
export function settled(id: string, name: MarkupValue, state: MarkupValue, content: MarkupValue): Markup {
  return html`
    <details class="settled" ${keptFold(id)}>
      <summary class="unfold"><b>${name}</b><span>${state}</span></summary>
      <div>${content}</div>
    </details>`;
}

/** Remembers what a press on the line of a fold does, on every screen. */
export function rememberFolds(): void {
  document.addEventListener('click', ({ target }) => {
    const summary = target instanceof Element ? target.closest('summary') : null;
    const fold = summary?.parentElement;
    // The browser opens or shuts it after all listeners.
    if (fold instanceof HTMLDetailsElement && fold.dataset.settled) {
      writeSetting(FOLDS_KEY, { ...storedFolds(), [fold.dataset.settled]: !fold.open });
    }
  });
}
