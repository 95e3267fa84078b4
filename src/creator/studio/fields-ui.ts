import type { CreatorChannel } from '../../model/creator';
import { html, type Markup, type MarkupValue, selectOptions, textareaValue } from '../../shared/html';
import type { ClickRow } from '../../shared/room';
import { activeChannels, byId } from '../calendar/creator-data';

// The parts that all tabs are made of.

type Choices = readonly { id: string; name: string }[];

/** A box with a heading. */
export function panel(heading: string, content: MarkupValue, attributes?: Markup): Markup {
  return html`<section class="panel" ${attributes}><h2>${heading}</h2>${content}</section>`;
}

export const note = (text: string): Markup => html`<p class="hint">${text}</p>`;

export const smallButton = (label: string, hook: Markup): Markup =>
  html`<button type="button" class="button small" ${hook}>${label}</button>`;

export function field(name: string, label: string, value: MarkupValue = '', type = 'text', limits?: Markup): Markup {
  return html`<label class="field">${label}<input type="${type}" name="${name}" value="${value}" ${limits}></label>`;
}

export function selectField(name: string, label: string, choices: Choices, selected = '', limits?: Markup): Markup {
  return html`
    <label class="field">${label}<select name="${name}" ${limits}>${selectOptions(choices, selected)}</select></label>`;
}

export function textArea(name: string, label: string, value = ''): Markup {
  return html`<label class="field">${label}<textarea name="${name}" rows="2" maxlength="1000">${textareaValue(value)}</textarea></label>`;
}

/** Short fields, side by side. */
export const fieldGrid = (...fields: MarkupValue[]): Markup => html`<div class="creator-fields">${fields}</div>`;

/** A shut list of archived records, each with the button that brings it back. */
export function archiveList(summary: string, records: { name: string; button: Markup }[]): Markup {
  return html`
    <details class="creator-fold">
      <summary class="unfold">${summary}</summary>
      <ul>${records.map(({ name, button }) => html`<li class="creator-archived"><span>${name}</span>${button}</li>`)}</ul>
    </details>`;
}

interface ChannelChoiceOptions {
  name?: string;
  label?: string;
  /** The group filters the calendar, and its first choice means every channel. */
  filter?: boolean;
}

/** The radio group of the channels in use. An id that isn't offered selects the first choice. */
export function channelChoiceMarkup(
  channels: readonly CreatorChannel[],
  selected = '',
  { name = 'channelId', label = '게시 채널', filter = false }: ChannelChoiceOptions = {},
): Markup {
  const choices = [{ id: '', name: filter ? '모든 채널' : '채널 미지정' }, ...activeChannels(channels)];
  const chosen = byId(choices, selected) ?? choices[0];
  const radios = choices.map(
    choice => html`
      <label class="chip creator-channel-choice">
        <input type="radio" name="${name}" value="${choice.id}" aria-label="${label} ${choice.name}"
          ${choice === chosen && 'checked'} ${filter && 'data-creator-channel-filter'}>${choice.name}
      </label>`,
  );
  return html`
    <fieldset class="creator-channel-choices">
      <legend>${label}</legend>
      <div class="chips" role="radiogroup" aria-label="${label}">${radios}</div>
    </fieldset>`;
}

/** The id where it is still offered, else empty: what is gone or archived is shown and saved as not chosen. */
export const offeredId = (choices: readonly { id: string }[], id: string): string => byId(choices, id)?.id ?? '';

/** A row for the hook `data-creator-action="word"`. */
export function onCreatorAction(word: string, run: (button: HTMLElement) => unknown): ClickRow {
  return { attribute: 'data-creator-action', word, run: (_, button) => run(button) };
}

/**
 * Scrolls a part of the studio into view: on a phone, what a button changes often lies a screen away. It does so a frame
 * later, because the app puts a page that has changed its tab at its top.
 */
export function reveal(element: HTMLElement, selector: string, block: ScrollLogicalPosition = 'start'): void {
  requestAnimationFrame(() => element.querySelector(selector)?.scrollIntoView({ block }));
}
