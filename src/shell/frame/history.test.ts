/*
 * Walks through views by navigate, by the fragment and by the browser's own back, then checks what
 * goBack brings up again. The views are remembered in the shared state, which is emptied before a
 * test along with the log of reopened dialogs. Moves end asynchronously, so a step is awaited
 * before the next one starts.
 */
import { beforeEach, expect, test } from 'vitest';
import { html } from '../../shared/html';
import { goBack, navigate } from './history';
import { addPage } from './routes';
import { state } from './state';
import { arrivalAt, testFrame } from './testing';

const reopened: string[] = [];
const { main, visit } = testFrame({
  async batch(id) {
    reopened.push(`batch ${id}`);
    // The failure is part of the check: reopenSnapshotOverlays swallows it and still goes on to
    // the editor.
    throw new Error('The job is gone.');
  },
  editor: (id, tab) => reopened.push(`editor ${id} ${tab}`),
});
addPage('saved', { nav: 'discover', view: () => html`saved ${state.tabs.savedLibraryTab}` });
addPage('upload', { nav: 'home', view: () => html`upload` });

beforeEach(async () => {
  await visit('home', { tabs: { savedLibraryTab: 'links' } });
  // Emptied after the visit, because navigate remembers the view that it leaves.
  state.routeHistory = [];
  reopened.length = 0;
});

/** What each step back shows, until nothing is left. */
async function wayBack(): Promise<string[]> {
  const shown: string[] = [];
  while (goBack()) {
    // While the fragment has yet to change, the goal stands in the pending snapshot; a restore on
    // the same route has already cleared it.
    await arrivalAt(state.pendingRestoreSnapshot?.route ?? state.route);
    shown.push([main.textContent, ...reopened.splice(0)].join(', '));
  }
  return shown;
}

test('the way back leads through the tabs of a page, and through no view twice', async () => {
  await visit('saved');
  await visit('saved');
  await visit('saved', { tabs: { savedLibraryTab: 'finished' } });
  await visit('upload');
  await visit('saved', { tabs: { savedLibraryTab: 'links' } });
  // The second visit to saved adds nothing, so five visits leave four entries: home, saved links,
  // saved finished, upload.
  expect(await wayBack()).toEqual(['upload', 'saved finished', 'saved links', 'home']);
});

test('what was open comes back with its view, also on the same route, and the next page is remembered again', async () => {
  await visit('saved', { returnTo: { returnBatchId: 'job', returnEditorProjectId: 'clip' } });
  await visit('saved', { returnTo: { returnEditorProjectId: 'film', returnEditorTab: 'text' } });
  // Adds no entry: the one with the film's editor already stands for saved on links.
  await visit('saved', { tabs: { savedLibraryTab: 'finished' } });
  location.hash = 'upload';
  await arrivalAt('upload');
  expect(await wayBack()).toEqual([
    'saved finished',
    'saved links, editor film text',
    'home, batch job, editor clip caption',
  ]);
});

test('work that would end with its page is asked on every way out, and the way back stays whole', async () => {
  await visit('saved');
  await visit('upload');
  const work = new AbortController();
  const ways: (() => void)[] = [];
  // push answers the new length, never 0, so the leave is held up as well. The controller itself
  // serves as the options, by its signal property.
  window.addEventListener('page-leave', event => ways.push(event.detail) && event.preventDefault(), work);
  // The same view again ends no visit, so nothing is asked.
  navigate('upload');
  expect(ways).toHaveLength(0);
  const attempts = [() => navigate('home'), goBack, () => history.back()];
  for (const [index, attempt] of attempts.entries()) {
    attempt();
    // After history.back() the fragment has already changed, and onFragmentChange has to put the
    // upload entry back.
    await expect.poll(() => [ways.length, location.hash]).toEqual([index + 1, '#upload']);
    expect(main.textContent).toBe('upload');
  }
  work.abort();
  // The last way held up was the browser's step back, which now runs with nobody left to object.
  ways.at(-1)?.();
  await arrivalAt('saved');
  expect(await wayBack()).toEqual(['home']);
});

test('a page that fills late gets its scroll position when it is long enough', async () => {
  addPage('discover', {
    nav: 'discover',
    view: () => html`<div data-own></div>`,
    async mount(main) {
      // Keeps the page short beyond the first frame, so the first scrollTo of the restore can't
      // reach 5000 and the one after mounting must.
      await new Promise(done => setTimeout(done, 100));
      main.firstElementChild?.appendChild(document.createElement('p')).style.setProperty('height', '9000px');
      return undefined;
    },
  });
  await visit('discover');
  await expect.poll(() => main.offsetHeight).toBeGreaterThan(8000);
  window.scrollTo(0, 5000);
  await visit('upload');
  goBack();
  await arrivalAt('discover');
  await expect.poll(() => window.scrollY).toBe(5000);
});
