/*
 * Measures how long the library takes at volume: reading, importing, reloading and searching
 * 10,000 links, saving one link beside 500, and drawing the finished videos beside 50 stored jobs.
 * Each test fills the store first and then hands a label, the measured milliseconds and a limit to
 * `figure`. Synchronous work goes through `millisecondsOf`, awaited work through `timeOf`. The
 * tests share one library, so each begins with `reset`.
 */
import { expect, test } from 'vitest';
import { createBatch, listBatches } from '../../src/batch/job/batch-store';
import { addSavedVideo } from '../../src/bridge/output';
import { watchLink } from '../../src/bridge/video-links';
import { importSourceLinks } from '../../src/library/core/source-store';
import { reloadSources, saveSources } from '../../src/library/core/sources';
import { searchExclusions, sourceExclusionsSheet } from '../../src/library/exclusions/exclusion-actions';
import { parseSourceText } from '../../src/library/links/link-list';
import { figure, millisecondsOf, SCREEN_FRAME_MS, timeOf } from '../../src/shared/bench';
import { job, testLibrary, videoId } from './testing';

const { host, services, rooms, reset } = testLibrary();

/**
 * Each title repeats five characters 40 times. In UTF-8 that is 11 bytes times 40, or 440 bytes a
 * title, so 10,000 rows with their links come near the 5 MB in the label.
 */
const links = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: videoId(index), title: `${index} ${'긴 제목 '.repeat(40)}` }));

test('a library of 10,000 links', async () => {
  await reset();
  const text = `Video URL,Title\n${links(10_000)
    .map(({ id, title }) => `${watchLink(id)},"${title}"\n`)
    .join('')}`;
  figure(
    'Reading a 5 MB list of 10,000 links',
    millisecondsOf(() => parseSourceText(text), 5),
    500,
  );
  const { items } = parseSourceText(text);
  figure('Importing 10,000 links in one transaction', await timeOf(() => importSourceLinks(items)), 4000);
  figure('Reloading a library of 10,000 links', await timeOf(reloadSources), 400);

  await sourceExclusionsSheet(host);
  const field = document.createElement('input');
  // The query flips between 9 and 99, so each call is a changed search. The empty field starts
  // with 9.
  const search = () => {
    field.value = field.value === '9' ? '99' : '9';
    searchExclusions(host, field);
  };
  figure('A letter in the search among 10,000 exclusions', millisecondsOf(search), SCREEN_FRAME_MS);
});

test('a save button', async () => {
  await reset();
  await saveSources(host, links(500));
  // The library holds indexes 0 to 499, so index 500 is a new link and the toggle saves it instead
  // of taking one away.
  const save = () => services.toggleSavedSource({ id: videoId(500) }, document.createElement('button'));
  figure('A save button with 500 links, reload included', await timeOf(save), 50);
});

test('the finished videos', async () => {
  await reset();
  // 1200 lines of 3 seconds make 3600 seconds, the hour in the label.
  const transcript = Array.from({ length: 1200 }, (_, index) => ({
    start: 3 * index,
    end: 3 * index + 3,
    text: '로션이 마르기 전에 바르기 때문이에요',
    words: Array.from({ length: 5 }, (_, at) => ({ start: 3 * index, end: 3 * index + 1, text: '로션이', offset: at })),
  }));
  for (let index = 0; index < 50; index++) {
    await createBatch(job(`talk ${index}`, [[`${index}`]], { transcript }), new Blob());
    await addSavedVideo(new Blob(['film'], { type: 'video/mp4' }), `${index}.mp4`);
  }
  // `reset` empties `rooms`, so the neighbours go in after it.
  rooms.batch = { listBatches };
  rooms.ranking = { rankingSavedMediaIds: async () => [], rankingSavedOutput: async () => undefined };
  const root = document.body.appendChild(document.createElement('div'));
  const show = () => services.mountSavedVideos(root, new AbortController().signal);
  figure("The first 20 finished videos beside 50 jobs of an hour's talk", await timeOf(show), 400);
  // 50 videos are stored, so 20 cards show that the first drawing stops at one portion.
  expect(root.querySelectorAll('.video-card')).toHaveLength(20);
});
