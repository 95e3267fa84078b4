/*
 * Measures the workflow's heavier interactions with 300 projects in the list and in storage, one
 * of them with an hour's transcript and taken over as the draft. The setup at the top runs once
 * and the tests share its state, so each goes to its own route first through `show`. Three tests
 * hand their times to `figure` with a limit; the last one counts object addresses and video
 * players after many rounds and prints them.
 */
import { test, vi } from 'vitest';
import type { Route } from '../../src/model/navigation';
import { createCustomTemplate } from '../../src/model/templates';
import { figure, millisecondsOf, SCREEN_FRAME_MS } from '../../src/shared/bench';
import { partOf } from '../../src/shared/html';
import { neighbours } from '../../src/shell/frame/neighbours';
import { addPage, showPage } from '../../src/shell/frame/routes';
import { state } from '../../src/shell/frame/state';
import { testFrame } from '../../src/shell/frame/testing';
import { newProject } from '../../src/shell/projects/new-project';
import { STORAGE_KEY, saveProject } from '../../src/shell/projects/project-list';
import { projectsPage } from '../../src/shell/screens/projects-page';
import { takeOverEdits, takeOverProject } from '../../src/workflow/core/draft';
import { originalPreview } from '../../src/workflow/core/previews';

// The frame is set up before the rooms are imported, and the workflow is loaded through the
// neighbours after that.
testFrame();
await import('../../src/shell/rooms');
addPage('projects', projectsPage);
const workflow = await neighbours.load('workflow');

const lines = (count: number) =>
  Array.from({ length: count }, (_, at) => ({
    start: 3 * at,
    end: 3 * at + 3,
    text: `로션이 마르기 전에 ${at}번 바르기 때문이에요`,
  }));
/**
 * 1200 lines of 3 seconds fill an hour, and 20 cues fill one minute.
 */
const original = { ...newProject('file'), sourceTranscript: lines(1200), subtitleCues: lines(20) };
state.projects = [original, ...Array.from({ length: 299 }, () => ({ ...newProject('file'), subtitleCues: lines(20) }))];
// Storage gets the same 300 projects as the state, so that a save works against a list of full
// size.
localStorage.setItem(STORAGE_KEY, JSON.stringify(state.projects));
takeOverProject(original);

function show(route: Route): Promise<void> {
  // Sets the route directly, so no step is added to the history.
  state.route = route;
  return showPage();
}

function typing(selector: string, texts: [string, string]): number {
  const field = partOf<HTMLInputElement>(document, selector);
  field.focus();
  return millisecondsOf(() => {
    // The comparison becomes an index: a field that holds the first text gets the second, and any
    // other gets the first. An empty search field with the texts '' and '한' thus receives '한', so
    // the input is a real change.
    field.value = texts[Number(field.value === texts[0])] ?? '';
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
}

test('a chip of step 4', async () => {
  await show('shorts-create');
  await vi.waitFor(() => partOf(document, '.rights'), { timeout: 30_000 });
  const times: number[] = [];
  // 21 presses give a middle value. Even presses choose 1.15 and odd ones 1.08, so no press
  // repeats the one before it.
  for (let press = 0; press < 21; press += 1) {
    // Resolves at the first change to the element's attributes or direct children. It has to be
    // called before the click, or a change made during the click would be missed.
    const change = (selector: string) =>
      new Promise(resolve =>
        new MutationObserver(resolve).observe(partOf(document, selector), { childList: true, attributes: true }),
      );
    const chip = `[data-workflow-scale="${press % 2 ? 1.08 : 1.15}"]`;
    const [shown, told] = [change(chip), change('#toast')];
    const start = performance.now();
    partOf(document, chip).click();
    await shown;
    // The clock stops when the chip has changed. Waiting for the toast comes after, so it does not
    // count, but it keeps the next press from overlapping this save.
    times.push(performance.now() - start);
    // The confirmation waits for the disk.
    await told;
  }
  // Index 10 of 21 sorted times is the median, with ten on either side, so single slow presses do
  // not decide the figure.
  figure('A chip of step 4, with 300 projects and an hour’s transcript', times.sort((a, b) => a - b)[10] ?? 0, 50);
});

test('typing', async () => {
  await show('home');
  // 4999 characters and one more letter make the 5,000 of the label.
  const long = '가'.repeat(4999);
  figure(
    'A letter in a description of 5,000',
    typing('#youtube-upload-description', [long, `${long}나`]),
    SCREEN_FRAME_MS,
  );
  const colors = { background: '#141818', foreground: '#ffffff', accent: '#b8f17f' };
  for (let own = 0; own < 20; own += 1) await createCustomTemplate({ name: `나의 템플릿 ${own}`, ...colors });
  await show('templates');
  figure('A letter in the search among 34 templates', typing('#template-search', ['', '한']), SCREEN_FRAME_MS);
});

test('the editor’s save', async () => {
  const editor = partOf<HTMLDialogElement>(document, '#editor');
  // The page is drawn and the editor opened before the clock starts, so the time covers the save
  // alone.
  const beneath = async (route: Route, save: () => unknown) => {
    await show(route);
    editor.show();
    const milliseconds = millisecondsOf(save);
    editor.close();
    return milliseconds;
  };
  // A bare save above the projects page is the yardstick. The limit below is relative to it: if
  // this takes 20 ms, the save that also hands its edits to the workflow may take 22.
  const plain = await beneath('projects', () => saveProject(original));
  figure(
    'The editor’s save with home beneath it',
    await beneath('home', () => takeOverEdits(saveProject(original))),
    1.1 * plain,
  );
});

test('what stays after 50 rounds between step 4 and the download step', async () => {
  const file = await (await fetch('/assets/template-sample.mp4')).blob();
  // Both spies let the real calls through and merely count them.
  const [made, revoked] = [vi.spyOn(URL, 'createObjectURL'), vi.spyOn(URL, 'revokeObjectURL')];
  // A set counts a player once, however many rounds reuse it.
  const players = new Set<HTMLVideoElement>();
  for (let round = 0; round < 50; round += 1) {
    originalPreview.show(original.id, file);
    await show('shorts-create');
    players.add(partOf<HTMLVideoElement>(document, 'video'));
    // The slice is a new blob of up to 1000 bytes each round. The type is passed on because
    // `slice` would otherwise leave it empty.
    await workflow.syncWorkflowOutput(file.slice(0, 1000, file.type), 'short.mp4');
    await show('upload');
    players.add(partOf<HTMLVideoElement>(document, 'video'));
  }
  // Addresses made minus addresses revoked are those still holding their blobs.
  const addresses = made.mock.calls.length - revoked.mock.calls.length;
  const loaded = [...players].filter(player => player.src).length;
  console.log(`After 50 rounds: ${addresses} object addresses and ${loaded} loaded players, of two each`);
});
