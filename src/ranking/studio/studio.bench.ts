/*
 * Measures how quickly the studio reacts with heavy data: typing a title, typing in the finder,
 * and opening with many drafts. Each test first brings the studio into a loaded state and waits
 * for it to settle, so that the preparation stays out of the figure. The last argument of figure
 * is the number of milliseconds to compare with.
 */
import { expect, test } from 'vitest';
import { figure, millisecondsOf, SCREEN_FRAME_MS } from '../../shared/bench';
import { editScene, rankingOf } from '../model/testing';
import { sceneOf } from '../player/testing';
import { rankingSave } from '../store/ranking-store';
import { openStudio, shortVideo, storeClips } from './testing';
import '../../shell/frame/tokens.css';
import '../../shell/frame/parts.css';

/** Ten rows, each with a minute of speech and a scene edit. */
function heavyRanking() {
  // Each cue lasts two seconds with a pause of one: the first runs from 0 to 2 and the twentieth
  // from 57 to 59.
  const cues = Array.from({ length: 20 }, (_, index) => ({
    start: 3 * index,
    end: 3 * index + 2,
    text: '오늘 함께 만든 새로운 이야기를 들려드려요',
  }));
  // The cues are cloned for every row, so that no two rows share objects that an edit could change
  // in both.
  const project = rankingOf(
    Array.from({ length: 10 }, () => ({ ...sceneOf('red', 0, 4), spokenCues: structuredClone(cues) })),
    { rankingCaptionMode: 'speech' },
  );
  for (const { rank } of project.rows) editScene(project, rank, {});
  return project;
}

/** Types a letter, and lays the page out as the next frame would. */
function typeInto(field: HTMLInputElement, value: string): unknown {
  // Setting the value from a script sends no event, so the input event is sent by hand. It bubbles
  // to reach a listener further up.
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  // Reading offsetTop makes the browser finish the pending layout at once, which brings that work
  // into the measured time.
  return field.offsetTop;
}

test('typing a title', async () => {
  await storeClips('red');
  const studio = await openStudio(heavyRanking());
  // The two values alternate, so every step differs from the one before it and counts as an edit.
  for (let step = 0; step < 30; step += 1) studio.enter('[data-rank-field="budget"]', step % 2 ? '60' : '45');
  // Waits for the saves of these edits, which would otherwise run into the measurement.
  await studio.stored();
  const field = studio.find('[data-rank-field="title"]');
  field.focus();
  let letters = 0;
  // The growing number makes every input a new title.
  const letter = millisecondsOf(() => typeInto(field, `제목 ${++letters}`));
  figure('a letter in a ranking of ten rows of speech with 30 undo steps', letter, 2 * SCREEN_FRAME_MS);
});

test('typing in the finder', async () => {
  const catalog = Array.from({ length: 5000 }, (_, index) => shortVideo(index));
  const studio = await openStudio(rankingOf([], { count: 5 }), { allCatalog: async () => catalog });
  studio.press('find');
  // The list has to be filled before the typing is timed.
  await expect.poll(() => studio.text('.rank-finder [role="status"]')).toContain('50개');
  const field = studio.find('.rank-finder input');
  // Counts up to vary the search: the last digit runs from 1 to 9, then 0, and repeats.
  let letters = 0;
  figure(
    'a letter in the finder over 5,000 videos',
    millisecondsOf(() => typeInto(field, `강아지 ${++letters % 10}`)),
    50,
  );
});

test('opening', async () => {
  // The drafts are stored before the clock starts, so writing them is not measured.
  for (let draft = 0; draft < 100; draft += 1) await rankingSave(heavyRanking());
  const start = performance.now();
  const { host } = await openStudio();
  // More than 99 entries means that all hundred drafts are listed. Asking every 5 milliseconds
  // keeps the wait between two checks from blurring the result.
  await expect.poll(() => host.querySelectorAll('.rank-draft-list > *').length, { interval: 5 }).toBeGreaterThan(99);
  figure('opening the ranking studio with 100 drafts', performance.now() - start, 500);
});
