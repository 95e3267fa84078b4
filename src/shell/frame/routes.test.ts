/*
 * Drives the route table, the rooms that load late, the presses and the sheet together in one
 * document. A test makes up its pages and rooms, sets them going with a visit or a press, and
 * reads the outcome from the text of `main`, the toast or a counter. Promises that the test
 * settles by hand decide which of two things ends first. The route table has no way to take a page
 * out, so what one test adds is still there for the next; the visit to home before each test ends
 * the stay on the page before.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AccountServices } from '../../model/neighbours';
import { actionHook } from '../../shared/hooks';
import { html, partOf, setMarkup } from '../../shared/html';
import { onAction, onHook, type Page, type Room, whileBusy } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { addRows, openRoute } from './dispatch';
import { navigate } from './history';
import { addRoom, createNeighbours } from './room-loader';
import { addPage, render } from './routes';
import { closeSheet, sheet } from './sheet';
import { testFrame } from './testing';
import { toast } from './toast';

const { main, visit } = testFrame();
// The button of the failure view carries `data-route`, and this row answers it when a test presses
// it to try again.
addRows({ clicks: [onHook('data-route', openRoute)] });
beforeEach(() => visit('home'));

const toasted = () => document.getElementById('toast')?.textContent;

/** A page with a heading that follows `count`, and a studio that counts its mounts and releases. */
function studio() {
  const seen = { count: 0, mounts: 0, releases: 0 };
  const page: Page = {
    nav: 'creator',
    // The view goes on saying "…" for the host after the mount has put a textarea there. A patch
    // that took this literally would wipe out the draft.
    view: () => html`<h1>${seen.count}</h1><div id="host" data-own>…</div>`,
    mount(main) {
      seen.mounts += 1;
      setMarkup(partOf(main, '#host'), html`<textarea></textarea>`);
      // `showPage` ties this function to the signal of the visit, so it runs when the visit ends
      // and not at a render.
      return () => void seen.releases++;
    },
  };
  addPage('creator', page);
  return seen;
}

test('a render leaves a mounted studio alone; a hand-over, another tab and leaving do not', async () => {
  const seen = studio();
  await visit('creator');
  const post = partOf<HTMLTextAreaElement>(main, 'textarea');
  post.value = '반쯤 쓴 글';
  seen.count = 1;
  render();
  await visit('creator');
  await visit('creator', { tabs: { creatorTab: 'review' }, remount: false });
  render();
  // What is typed is the value of the textarea and not a text node, so the text of `main` is only
  // the "1" of the heading.
  expect([main.textContent, post.isConnected, post.value]).toEqual(['1', true, '반쯤 쓴 글']);
  expect(seen).toMatchObject({ mounts: 1, releases: 0 });

  await visit('creator', { remount: true });
  // The remount before this made it 2 mounts and 1 release. A tab change that doesn't say
  // `remount: false` mounts anew as well, which makes 3 and 2, and leaving for home brings the
  // third release.
  await visit('creator', { tabs: { creatorTab: 'guide' } });
  await visit('home');
  expect(seen).toMatchObject({ mounts: 3, releases: 3 });
});

test('beneath the editor nothing is painted until it closes', async () => {
  const seen = studio();
  await visit('creator');
  const editor = partOf<HTMLDialogElement>(document, '#editor');
  editor.showModal();
  // The renders happen at counts 1 and 2, and the loop leaves the count at 3 without a render.
  // That "3" appears after the close shows that the page is viewed afresh then, and that no
  // earlier result was kept for it.
  for (seen.count = 1; seen.count < 3; seen.count += 1) render();
  await new Promise(requestAnimationFrame);
  expect(main.textContent).toBe('0');
  editor.close();
  await expect.poll(() => main.textContent).toBe('3');
  expect(seen.mounts).toBe(1);
});

test('a mount that ends after its page was left is released at once, and its failure is not shown', async () => {
  const release = vi.fn();
  // The first round ends with a release function, which has to run although the visit is over. The
  // second ends with a failure, which `showPage` swallows because its signal is aborted. Hence one
  // release for two rounds.
  for (const end of [() => release, () => Promise.reject(new Error('늦은 실패예요.'))]) {
    const late = Promise.withResolvers<void>();
    addPage('script', { nav: 'script', view: () => html`script`, mount: () => late.promise.then(end) });
    await visit('script');
    await visit('home');
    late.resolve();
    await new Promise(requestAnimationFrame);
    expect(main.textContent).toBe('home');
  }
  expect(release).toHaveBeenCalledOnce();
});

test('a page that fails to load or to mount says so, and opens at the next try', async () => {
  const mount = vi.fn<() => undefined>().mockImplementationOnce(() => {
    throw new Error('다른 창에서 쓰고 있어요.');
  });
  const room: Room = { pages: { saved: { nav: 'discover', view: () => html`saved`, mount } } };
  // The first load fails and the second gives the room, whose first mount throws in turn. So the
  // page needs three tries: one for each alert, and one that succeeds.
  addRoom({ routes: ['saved'], load: vi.fn().mockRejectedValueOnce(new TypeError('Failed')).mockResolvedValue(room) });
  navigate('saved');
  for (const sentence of ['화면을 불러오지 못했어요.', '다른 창에서 쓰고 있어요.']) {
    await expect.poll(() => main.querySelector('[role="alert"]')?.textContent).toContain(sentence);
    // The route stays the same at this press. It works only because a failed visit is shown from
    // the start again, where a sound one would just be patched.
    partOf(main, 'button').click();
  }
  await expect.poll(() => main.textContent).toBe('saved');
});

test('a press on a hook of a room that is not there yet loads it, and then counts once', async () => {
  const run = vi.fn();
  const load = vi.fn(async () => ({ clicks: [onAction('source-exclusions', run)] }));
  addRoom({ hooks: [actionHook('source-exclusions')], load });
  addPage('templates', { nav: 'templates', view: () => html`<button data-action="source-exclusions"></button>` });
  await visit('templates');
  const button = partOf(main, 'button');
  button.click();
  // Both presses come before the room is there. They share one load, and the row runs once for the
  // two of them.
  button.click();
  await new Promise(requestAnimationFrame);
  expect(run).toHaveBeenCalledOnce();
  button.click();
  // The third press finds the row in place: one more run, and no second load.
  expect([run.mock.calls.length, load.mock.calls.length]).toEqual([2, 1]);
});

test('a sheet that comes late stays away once the creator has gone on, and the newest press counts', async () => {
  const opened: string[] = [];
  const arrivals: Record<string, () => void> = {};
  // Keeps the resolver under its id, so that a test can let the sheets arrive in any order. A new
  // press on the same button replaces the resolver of the one before.
  const late = (id: string) => new Promise<void>(resolve => Object.assign(arrivals, { [id]: resolve }));
  const row = onHook('data-template', id => whileHere(late(id)).then(() => opened.push(id)));
  addRows({ clicks: [row] });
  // The buttons lie outside `main`, so changing the page doesn't take them away.
  const menu = partOf(document, '#toast').insertAdjacentElement('afterend', document.createElement('nav'));
  if (menu) setMarkup(menu, html`<button data-template="a"></button><button data-template="b"></button>`);
  const press = (id: string) => partOf(document, `nav [data-template="${id}"]`).click();
  const arrive = async (...ids: string[]) => {
    for (const id of ids) arrivals[id]?.();
    await new Promise(requestAnimationFrame);
  };

  press('a');
  navigate('creator');
  await arrive('a');
  press('a');
  sheet('다른 창', html``);
  await arrive('a');
  closeSheet();
  expect(opened).toEqual([]);
  press('a');
  press('b');
  // The older press arrives last and still must not open anything over the newer one.
  await arrive('b', 'a');
  expect(opened).toEqual(['b']);

  const count = partOf(sheet('제작', html`<h2>0개 완성</h2>`), '.sheet-body h2');
  // The modal sheet covers the menu, but a scripted click reaches it all the same. A sheet that
  // only changes its content, as the count does here, isn't a reason to drop the press.
  press('a');
  count.textContent = '1개 완성';
  await arrive('a');
  expect(opened).toEqual(['b', 'a']);
  closeSheet();
});

test('a page paints without a neighbour until that is loaded, and then with it', async () => {
  const services = { readAccount: () => ({ user: { name: '하늘' } }) } as AccountServices;
  const account = addRoom({ load: async () => ({ services }) });
  const neighbours = createNeighbours(() => ({ account }));
  addPage('upload', {
    nav: 'home',
    view: () => html`${neighbours.ifLoaded('account')?.readAccount().user?.name ?? '…'}`,
  });
  await visit('upload');
  expect(main.textContent).toBe('…');
  expect(await neighbours.load('account')).toBe(services);
  // No polling is needed: the room queues its render before its promise settles, so the page is
  // painted by the time the wait above ends.
  expect(main.textContent).toBe('하늘');
});

test('a form with a field named "id" finds its row, and a failure of the row is told', async () => {
  const run = (_: unknown, fields: FormData) => Promise.reject(new Error(`${fields.get('id')}번을 저장하지 못했어요.`));
  addRows({ forms: [{ form: 'post', run }] });
  // A field named "id" hides the form's own `id` property, which then gives the input element
  // instead of "post". The row has to be found by the attribute.
  setMarkup(main, html`<form id="post"><input name="id" value="7"></form>`);
  partOf<HTMLFormElement>(main, 'form').requestSubmit();
  await expect.poll(toasted).toBe('7번을 저장하지 못했어요.');
});

test('a busy button stays busy over a render, and is then what the page says', async () => {
  let name = '등록';
  addPage('discover', { nav: 'discover', view: () => html`<button data-follow="a">${name}</button>` });
  await visit('discover');
  const button = partOf<HTMLButtonElement>(main, 'button');
  const work = Promise.withResolvers<void>();
  const busy = whileBusy(button, { toast, label: '등록 중…', failure: '등록하지 못했어요.' }, () => work.promise);
  // The name changes while the button is busy, so putting back the label from before the press
  // would show "등록", which is out of date.
  name = '다시 등록';
  render();
  expect([button.disabled, button.textContent]).toEqual([true, '등록 중…']);
  work.reject(new TypeError('Failed to fetch'));
  await busy;
  // The browser's own "Failed to fetch" is replaced by the given sentence, whereas the row above
  // had its own message told.
  expect([button.disabled, button.textContent, toasted()]).toEqual([false, '다시 등록', '등록하지 못했어요.']);
});
