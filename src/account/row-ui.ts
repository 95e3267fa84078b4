import { html, type Markup } from '../shared/html';
import { type IconName, icon } from '../shared/icons';

/** A row of the menu or of the settings page. `hook` is the attribute that says what it does. */
export const row = (name: IconName, label: string, hook: Markup, extra: Markup | false = false) => html`
  <button type="button" class="row" ${hook}>${icon(name)}<span>${label}</span>${extra}${icon('chevron')}</button>`;

/** The same row as a link. `target` holds the attributes that say where it leads. */
export const linkRow = (name: IconName, label: string, target: Markup) => html`
  <a class="row" ${target}>${icon(name)}<span>${label}</span>${icon('chevron')}</a>`;
