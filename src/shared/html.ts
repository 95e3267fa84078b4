import { forgetMarkup, noteFolds } from './written-markup';

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/**
 * The text of a value with everything replaced that markup would read as its own. `null` and `undefined` give empty
 * text.
 */
export function esc(value: unknown): string {
  return String(value ?? '').replace(/[&<>"']/g, character => entities[character] ?? character);
}

class SafeMarkup {
  readonly #text: string;
  constructor(text: string) {
    this.#text = text;
  }
  toString(): string {
    return this.#text;
  }
}

/** Markup in which every inserted value has been escaped. Only `html` makes it, only `setMarkup` writes it. */
export type Markup = SafeMarkup;

export type MarkupValue = Markup | string | number | false | null | undefined | readonly MarkupValue[];

/**
 * Markup from a template. Texts and numbers are escaped, markup goes in as it is, lists are joined,
 * and `false`, `null` and `undefined` leave nothing. Attribute values must stand in double quotes.
 */
export function html(parts: TemplateStringsArray, ...values: MarkupValue[]): Markup {
  return new SafeMarkup(parts.reduce((text, part, index) => text + insert(values[index - 1]) + part));
}

function insert(value: MarkupValue): string {
  if (value instanceof SafeMarkup) return value.toString();
  if (Array.isArray(value)) return value.map(insert).join('');
  return value === false ? '' : esc(value);
}

/** The `option` elements of a `select`, with the one of the id `selected` chosen. */
export function selectOptions(choices: readonly { id: string; name: string }[], selected: string): Markup {
  return html`${choices.map(
    ({ id, name }) => html`<option value="${id}" ${id === selected && 'selected'}>${name}</option>`,
  )}`;
}

/** The content of a `textarea`. The parser drops one line break at its start, so the text's own needs one before it. */
export const textareaValue = (text: string): string => `\n${text}`;

/** The part that an element's markup is known to hold; throws when it is missing. */
export function partOf<Part extends Element = HTMLElement>(whole: ParentNode, selector: string): Part {
  const part = whole.querySelector<Part>(selector);
  if (!part) throw new Error(`Nothing here matches ${selector}.`);
  return part;
}

/** Replaces the content of an element. The one place where markup enters the page. */
export function setMarkup(element: Element, markup: Markup): void {
  element.innerHTML = markup.toString();
  forgetMarkup(element);
  noteFolds(element instanceof HTMLTemplateElement ? element.content : element);
}
