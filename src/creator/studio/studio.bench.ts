/*
 * Measures how long choosing a day and saving a post take in a mounted studio with 365 and with
 * 2000 posts. The style sheets are loaded so that layout is part of the figure.
 */
import '../../shell/frame/tokens.css';
import '../../shell/frame/parts.css';
import { test } from 'vitest';
import { figure, millisecondsOf, SCREEN_FRAME_MS } from '../../shared/bench';
import { buildPost } from '../calendar/creator-data';
import { emptyCreator, storedCreator, writeCreatorData } from '../calendar/creator-document';
import { addDays } from '../calendar/days';
import { DAY, testStudio } from '../testing';

test.each([
  { count: 365, choosing: SCREEN_FRAME_MS, saving: 25 },
  { count: 2000, choosing: 50, saving: 150 },
])('a creator with $count posts in a year', async ({ count, choosing, saving }) => {
  const data = emptyCreator();
  // The days repeat after a year: 2000 posts put five or six on a day.
  data.posts = Array.from({ length: count }, (_, index) =>
    buildPost({ title: `퇴근길 ${index}분 파스타, 설거지는 하나`, day: addDays('2026-01-01', index % 365) }, data),
  );
  writeCreatorData(data);
  const { element, press, submit } = await testStudio();
  const laidOut = (work: () => void) => () => {
    work();
    // Reading the height makes the browser lay out the page now, inside the measured time.
    return element.offsetHeight;
  };
  let turn = 0;
  // Walks through seven days, so that successive runs choose different ones.
  const choose = () => press(`.creator-day[data-creator-day="${addDays(DAY, turn++ % 7)}"]`);
  figure(`Choosing a day among ${count} posts`, millisecondsOf(laidOut(choose)), choosing);
  const save = () => submit('creator-post-form', { title: '새 일정' });
  figure(`Saving a post among ${count}`, millisecondsOf(laidOut(save), 9), saving);
  // Empties the document and waits until that is kept, before the next row writes its own.
  storedCreator.write(undefined);
  await storedCreator.kept();
});
