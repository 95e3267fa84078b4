/*
 * Paints markup, takes a focused control out of use and reads where the focus went. The keeper is
 * installed once for the whole run, since it listens on the document and remembers the last
 * focused control between changes.
 */
import { expect, test } from 'vitest';
import { html, partOf } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { installFocusKeeper } from './keep-focus';

installFocusKeeper();

test('the focus waits beside a busy button and comes back, and stays near one that is gone', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const show = async (state: 'idle' | 'busy' | 'still busy' | 'gone') => {
    const save = html`<button id="save" ${state.endsWith('busy') && 'disabled'}>${state}</button>`;
    patchMarkup(page, html`<p id="around">${state !== 'gone' && save}<button id="delete">삭제</button></p>`);
    // The observer's callback was queued by the patch, ahead of this continuation, so the keeper
    // has moved the focus before it is read.
    await Promise.resolve();
    return document.activeElement?.id;
  };
  await show('idle');
  partOf(page, '#save').focus();
  const focused = [await show('busy'), await show('still busy'), await show('idle'), await show('gone')];
  // The button has no data- attribute, so once it is gone no successor is sought, and the
  // paragraph gets the focus rather than the delete button.
  expect(focused).toEqual(['around', 'around', 'save', 'around']);
});

test('the focus follows a switch into its other state, and no button of another record', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const show = async (records: string[], isOn = false) => {
    // successorOf goes by the first data- attribute. With data-on in front, "a" would pass for the
    // removed "b", as both say "true".
    const buttons = records.map(id => html`<button data-toggle="${id}" data-on="${String(isOn)}">${id}</button>`);
    patchMarkup(page, html`<p id="records">${buttons}</p>`);
    await Promise.resolve();
    return document.activeElement?.id || document.activeElement?.textContent;
  };
  await show(['a', 'b']);
  partOf(page, '[data-toggle="b"]').focus();
  expect([await show(['a', 'b'], true), await show(['a'], true)]).toEqual(['b', 'records']);
});

test('the focus comes back to a button that was busy while its dialog opened', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  patchMarkup(page, html`<p><button id="open">열기</button></p><dialog><button>닫기</button></dialog>`);
  const [button, dialog] = [partOf<HTMLButtonElement>(page, '#open'), partOf<HTMLDialogElement>(page, 'dialog')];
  button.focus();
  button.disabled = true;
  // Without this pause the button would be usable again before the keeper saw it disabled, and
  // would not have lost the focus before the dialog opens.
  await Promise.resolve();
  dialog.showModal();
  button.disabled = false;
  dialog.close();
  // The close event comes in a later task than close(), hence the poll.
  await expect.poll(() => document.activeElement?.id).toBe('open');
});
