/*
 * Opens the workflow room for a test, on a host that keeps its projects, route and messages in
 * memory. `openWorkflow` first resets the module state that an earlier test may have left, then
 * builds the page, the host and the room, and shows the first route. Host and room need each
 * other: the host's methods reach for `room` only when called, so it can be made after the host.
 * The test then acts through `press` and `enter`, which run the room's own rows without
 * dispatching events.
 */
import { beforeEach, onTestFinished, vi } from 'vitest';
import type { Route } from '../model/navigation';
import type { RoomServices } from '../model/neighbours';
import type { Project } from '../model/project';
import type { WorkflowDraft } from '../model/workflow';
import { matches } from '../shared/hooks';
import { html, partOf, setMarkup } from '../shared/html';
import { patchMarkup } from '../shared/patch';
import { tellFailure } from '../shared/room';
import { forgetSettings } from '../shared/testing';
import { changeDraft, workflowDraft } from './core/draft';
import { normalizeDraft } from './core/draft-data';
import type { WorkflowHost } from './core/workflow-host';
import { workflowRoom } from './room';
import { dropUploadCopy } from './upload/copy-state';
import { setOutput } from './upload/output';

export const VIDEO_A = 'aaaaaaaaaaa';
export const VIDEO_B = 'bbbbbbbbbbb';

/**
 * The content is just the word "film", so it serves where a file is passed along or stored, not
 * where it is decoded.
 */
export const videoFile = (type = 'video/mp4') => new Blob(['film'], { type });

/**
 * A complete project of ten seconds. The given fields are spread last and win over every default.
 */
export function original(id: string, fields: Partial<Project> = {}): Project {
  const look = { style: 'layout-dark', ratio: '9:16', fit: 'cover', caption: '' } as const;
  return { id, kind: 'file', title: `원본 ${id}`, start: 0, end: 10, createdAt: 1, updatedAt: 1, ...look, ...fields };
}

interface Setting {
  draft?: Partial<WorkflowDraft>;
  projects?: Project[];
  rooms?: { [Name in keyof RoomServices]?: Partial<RoomServices[Name]> };
}

// Registered on import, so each test of a file that uses this module starts with forgotten
// settings.
beforeEach(forgetSettings);

/** The workflow on a fresh device, in a shell that keeps everything in memory. */
export function openWorkflow(first: Route, { draft, projects: given = [], rooms = {} }: Setting = {}) {
  // The draft is module state, so fields left by an earlier test are set to undefined by name. The
  // normalized draft is spread after them, so its values win.
  const gone = Object.keys(workflowDraft()).map(field => [field, undefined]);
  void changeDraft({ ...Object.fromEntries(gone), ...normalizeDraft(draft) });
  setOutput(undefined);
  dropUploadCopy();
  setMarkup(document.body, html`<main></main><dialog></dialog><dialog id="editor"></dialog>`);
  const main = partOf(document, 'main');
  const sheet = partOf<HTMLDialogElement>(document, 'dialog');
  const toasts: string[] = [];
  const describeSource = (id: string, title: string) => ({ id, title });
  const library = { sourceReady: Promise.resolve(), savedSources: () => [], describeSource, ...rooms.library };
  // `library` comes last, as the plain one in `rooms` would otherwise push out the merged one with
  // its defaults.
  const neighbours = { ...rooms, library };
  const neighbour = <Name extends keyof RoomServices>(name: Name) => neighbours[name] as RoomServices[Name];
  let projects = given;
  let route = first;
  let visit = new AbortController();
  // Reads `visit` when the test ends, so it aborts the visit open by then and not the first one.
  onTestFinished(() => visit.abort());

  // A neighbour that the test didn't provide is rejected with its name, which shows in the failure
  // what was asked for.
  const host = {
    neighbours: { ifLoaded: neighbour, load: async name => neighbour(name) ?? Promise.reject(new Error(name)) },
    toast: message => void toasts.push(message),
    sheet(title, content) {
      setMarkup(sheet, html`<h2>${title}</h2>${content}`);
      sheet.show();
      return sheet;
    },
    confirmSheet: (title, _, confirm) => void host.sheet(title, html`<button ${confirm}></button>`),
    closeSheet: () => sheet.close(),
    route: () => route,
    navigate: vi.fn<WorkflowHost['navigate']>(next => (next === route ? host.render() : show(next))),
    // Patches the page in place, while `show` replaces its markup and mounts it anew. After the
    // last visit has been aborted, a late render does nothing.
    render() {
      const page = room.pages?.[route];
      if (!page || visit.signal.aborted) return;
      patchMarkup(main, page.view());
      page.refresh?.(main);
    },
    projects: () => projects,
    saveProject(project) {
      // Stores a copy, so later changes to the passed object don't reach the list. The saved
      // project moves to the front and replaces its older self: saving B into [A, B] gives [B, A].
      projects = [structuredClone(project), ...projects.filter(({ id }) => id !== project.id)];
      host.render();
      return project;
    },
    projectsKept: async () => undefined,
    saveProjectWithVideo: async (project): Promise<Project> => host.saveProject(project),
    async importPickedFile(style, complete): Promise<Project | undefined> {
      return host.saveProject(complete(original(crypto.randomUUID(), { style, title: '고른 파일' })));
    },
    readVideo: async (_id): Promise<Blob | undefined> => videoFile(),
    launchEditor: vi.fn<WorkflowHost['launchEditor']>(async () => true),
  } satisfies Partial<WorkflowHost>;

  // The cast hides that the host is partial. A test that reaches a method not given above fails on
  // calling undefined.
  const room = workflowRoom(host as unknown as WorkflowHost);
  const { services } = room;
  if (!services) throw new Error('The workflow offers no services.');

  function show(next: Route): void {
    // The old visit ends before the new page is drawn, so whatever its `mount` bound to the signal
    // is gone by then.
    visit.abort();
    visit = new AbortController();
    route = next;
    setMarkup(main, room.pages?.[route]?.view() ?? html``);
    void room.pages?.[route]?.mount?.(main, visit.signal);
  }
  show(first);

  /** Presses a button once it is there, and waits for all that it does. */
  async function press(selector: string): Promise<void> {
    // Retries until the element is found, since a page or a sheet may come with code that is still
    // being imported.
    const button = await vi.waitFor(() => partOf(document, selector), { timeout: 30_000 });
    const row = room.clicks?.find(candidate => matches(candidate, button));
    if (!row) throw new Error(`No row serves ${selector}.`);
    // Hands the row the value of its attribute, as the hook would: for `data-filter="all"` that is
    // "all".
    await tellFailure(host, () => row.run(button.getAttribute(row.attribute) ?? '', button));
  }

  /** Types into a field, or with "changes" leaves it or chooses in it. */
  async function enter(selector: string, value: string, kind: 'inputs' | 'changes' = 'inputs'): Promise<void> {
    const field = Object.assign(partOf<HTMLInputElement>(document, selector), { value });
    // Several rows may serve one field; they run one after another, each awaited.
    for (const row of room[kind] ?? []) if (field.matches(row.field)) await tellFailure(host, () => row.run(field));
  }

  return {
    host,
    services,
    toasts,
    press,
    enter,
    // Looks into the present list at each call, so it also finds what was saved after opening.
    project: (id: string) => projects.find(project => project.id === id),
    text: (selector: string) => document.querySelector(selector)?.textContent?.trim(),
    value: (selector: string) => document.querySelector<HTMLInputElement>(selector)?.value,
  };
}

export const action = (word: string) => `[data-action="${word}"]`;
