import { html, type Markup } from '../../shared/html';

/** A labelled field for a handle, a name or an address. The keyboard corrects none of them. */
export function entryField(id: string, label: string, value: string, placeholder = ''): Markup {
  return html`<label class="field">${label}<input id="${id}" value="${value}" placeholder="${placeholder}" autocomplete="off" autocapitalize="off" spellcheck="false"></label>`;
}

export const EXAMPLE_MAIL = 'name@example.com';
