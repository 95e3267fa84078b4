// Controls carry a hook, a data attribute, and tables of rows say what a press on them does.

export interface Hook {
  attribute: `data-${string}`;
  /** The fixed word that the attribute must hold; without it the value is the argument. */
  word?: string;
  /** The row also counts when the attribute is there but empty. */
  allowEmpty?: boolean;
}

export function matches({ attribute, word, allowEmpty = false }: Hook, control: Element): boolean {
  const value = control.getAttribute(attribute);
  if (value === null) return false;
  return word === undefined ? value !== '' || allowEmpty : value === word;
}

/** The hook `data-action="word"`. */
export const actionHook = (word: string): Hook => ({ attribute: 'data-action', word });

/** The enabled button that a click was on. */
export function pressedButton({ target }: Event): HTMLButtonElement | undefined {
  const button = target instanceof Element ? target.closest('button') : null;
  return button && !button.disabled && button.ariaDisabled !== 'true' ? button : undefined;
}
