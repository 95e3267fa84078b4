/*
 * Times two actions of the creator's studio while the batch store holds 30 jobs with long
 * transcripts. The jobs are written to the real store first, then listed bare as a yardstick, then
 * read through the studio. All of them are deleted at the end.
 */
import '../../src/shell/frame/tokens.css';
import '../../src/shell/frame/parts.css';
import { test } from 'vitest';
import { createBatch, deleteBatch, listBatches, markClipReview } from '../../src/batch/job/batch-store';
import { testBatch, testClip, testStudio } from '../../src/creator/testing';
import { figure, timeOf } from '../../src/shared/bench';

// The creator's studio over the batch maker's real store; only the shell knows both.

const transcript = Array.from({ length: 1200 }, (_, index) => ({
  start: 3 * index,
  end: 3 * index + 3,
  text: '로션이 마르기 전에 바로 바르기 때문에 밀리는 거예요',
  words: Array.from({ length: 8 }, (_, word) => ({
    start: 3 * index + word / 3,
    end: 3 * index + 3,
    text: '로션이',
    offset: 0,
  })),
}));

/**
 * The middle of five runs, so that one slow run doesn't count: 12 for 9, 80, 12, 11 and 14.
 * Numbers need the comparison, as a plain sort would order them as text.
 */
async function medianOf(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < 5; run += 1) times.push(await timeOf(work));
  return times.sort((a, b) => a - b)[2] ?? 0;
}

test("a creator with 30 jobs of an hour's transcript", { timeout: 120_000 }, async () => {
  const ids = Array.from({ length: 30 }, (_, index) => `job-${index}`);
  for (const [createdAt, id] of ids.entries()) {
    const clips = Array.from({ length: 5 }, (_, index) => testClip(`${id}-${index}`));
    await createBatch(testBatch(clips, { id, createdAt, transcript }), new Blob());
  }
  const bare = await medianOf(listBatches);
  // The limit moves with the machine: a bare listing of 200 ms allows the studio 300.
  figure('Opening the calendar with 30 jobs', await medianOf(() => testStudio({ listBatches })), 1.5 * bare);

  let written: Promise<unknown> | undefined;
  const { element, press } = await testStudio({
    seed: { tab: 'review' },
    listBatches,
    markClipReview(...mark) {
      // The write is kept so that the tick below can wait for the same promise as the studio.
      const write = markClipReview(...mark);
      written = write;
      return write;
    },
  });
  const tick = async () => {
    press('[data-review-check="audio"]');
    // The studio waited for the write first, so it has rendered by now.
    await written;
    // Reading the height forces the layout, which makes it part of the time.
    return element.offsetHeight;
  };
  figure('Storing a review mark among 30 jobs', await medianOf(tick), 100);
  await Promise.all(ids.map(deleteBatch));
});
