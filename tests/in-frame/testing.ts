/*
 * Puts the library into the app's real frame for tests and gives them hands and eyes for its page.
 * `testLibrary` builds a host from the frame's own sheet, history and projects, registers the
 * library's rows and page, and returns what a test may call or inspect. The other helpers act on
 * the document: they wait for a control, click it, fill a form or poll a text. Screens draw
 * asynchronously, so whatever returns a promise or a poll has to be awaited.
 */
import { deleteDB } from 'idb';
import { expect, vi } from 'vitest';
import { copyrightReportCache, initializeSources } from '../../src/library/core/sources';
import { libraryRoom } from '../../src/library/room';
import { libraryScreens } from '../../src/library/screens';
import type { RoomServices } from '../../src/model/neighbours';
import { partOf } from '../../src/shared/html';
import type { RoomHost } from '../../src/shared/room';
import { addRows } from '../../src/shell/frame/dispatch';
import { navigate } from '../../src/shell/frame/history';
import { addPage, render } from '../../src/shell/frame/routes';
import { closeSheet, sheet } from '../../src/shell/frame/sheet';
import { state } from '../../src/shell/frame/state';
import { testFrame } from '../../src/shell/frame/testing';
import { projectsForRooms } from '../../src/shell/projects/for-rooms';
import { clearProjects } from '../../src/shell/projects/projects';
import { confirmSheet } from '../../src/shell/screens/confirm-sheet';

// The library's screens live on the sheet, the history and the dispatcher, so they are tested in the real frame.

export * from '../../src/library/testing';

/**
 * Partial at both levels, so that a test supplies just the functions its screens call.
 */
type SomeServices = { [Name in keyof RoomServices]?: Partial<RoomServices[Name]> };

/** The library in the app's frame, with the neighbours that a test puts into `rooms`. Once for a file of tests. */
export function testLibrary() {
  const { visit } = testFrame();
  const rooms: SomeServices = {};
  const toasts: string[] = [];
  // Looks into `rooms` at each call, so a test may add a neighbour long after the host was built.
  const ifLoaded = <Name extends keyof RoomServices>(name: Name) => rooms[name] as RoomServices[Name] | undefined;
  const host: RoomHost = {
    ...projectsForRooms,
    neighbours: { ifLoaded, load: async name => ifLoaded(name) ?? Promise.reject(new Error(`No ${name} here.`)) },
    toast: message => void toasts.push(message),
    sheet,
    closeSheet,
    confirmSheet,
    navigate,
    render,
    // Functions and not values, because the route and the tabs change while a test runs.
    route: () => state.route,
    tabs: () => state.tabs,
    launchEditor: vi.fn(async () => true),
  };
  const screens = libraryScreens(host);
  const room = libraryRoom(host, { room: screens, open: async () => screens });
  const { services } = room;
  const page = screens.pages?.saved;
  if (!services || !page) throw new Error('The library lacks its page or its services.');
  for (const rows of [room, screens]) addRows(rows);
  addPage('saved', page);

  /** Back to an empty library at home, without neighbours. */
  async function reset(): Promise<void> {
    // Mocks go first: a store that a former test made fail would otherwise break the clearing
    // below.
    vi.restoreAllMocks();
    // Lets a running initialisation finish before its database is deleted.
    await services?.sourceReady;
    await visit('home');
    await clearProjects();
    await deleteDB('kovimbra-source-library');
    localStorage.clear();
    copyrightReportCache.clear();
    // The object is emptied and not replaced, since the host and the tests hold this very one. The
    // same goes for `toasts`.
    for (const name of Object.keys(rooms)) Reflect.deleteProperty(rooms, name);
    toasts.length = 0;
    // Comes last, so that the library starts from the emptied stores.
    await initializeSources(host);
  }

  // Looks at the latest toast only. A message that another one has followed is no longer found.
  const toasted = (message: string) => expect.poll(() => toasts.at(-1)).toBe(message);
  return { host, services, rooms, toasts, toasted, visit, reset };
}

/**
 * `waitFor` tries again as long as its callback throws, so this relies on `partOf` throwing while
 * nothing matches.
 */
export const shown = <Part extends HTMLElement>(selector: string): Promise<Part> =>
  vi.waitFor(() => partOf<Part>(document, selector), { timeout: 20_000, interval: 10 });

export async function press(selector: string): Promise<void> {
  // Waits past controls that are disabled or inside a closed dialog. The condition is appended to
  // the selector, so in a list with commas it would bind to the last part alone.
  (await shown(`${selector}:not(:disabled, [aria-disabled="true"], dialog:not([open]) *)`)).click();
}

/** Presses a control that some other screen would carry. */
export function pressAction(word: string): void {
  const button = document.body.appendChild(document.createElement('button'));
  button.dataset.action = word;
  button.click();
}

export async function type(selector: string, text: string): Promise<HTMLInputElement> {
  // Only fields in an open dialog count, which keeps forms of closed ones out.
  const field = await shown<HTMLInputElement>(`dialog[open] ${selector}`);
  field.value = text;
  // Setting `value` from a script fires no event, so listeners need this one.
  field.dispatchEvent(new Event('input', { bubbles: true }));
  return field;
}

export async function submit(selector: string, text: string): Promise<void> {
  // `requestSubmit` validates and fires the submit event, which `submit` would skip. Without a
  // form nothing happens.
  (await type(selector, text)).form?.requestSubmit();
}

/**
 * A missing element reads as empty text, so a check that something is not contained also passes
 * when the element is absent.
 */
export const textOf = (selector: string): string => document.querySelector(selector)?.textContent ?? '';

export const says = (selector: string, text: string) => expect.poll(() => textOf(selector)).toContain(text);

export const countOf = (selector: string) => expect.poll(() => document.querySelectorAll(selector).length);

/** The next file chooser answers with these files. */
export function willChoose(...files: File[]): void {
  // A script cannot construct a `FileList` directly; a `DataTransfer` supplies one.
  const chosen = new DataTransfer();
  for (const file of files) chosen.items.add(file);
  // The spy sits on the prototype of inputs, so buttons keep their real click. It replaces one
  // click, which sets the files and reports the change without opening a chooser.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    this.files = chosen.files;
    this.dispatchEvent(new Event('change'));
  });
}
