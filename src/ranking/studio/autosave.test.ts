/*
 * Checks that a draft survives leaving the studio, a crash, damage in the database and failing
 * storage. A test prepares one or both places a draft can live, the ranking store and the
 * localStorage entry under PENDING_PROJECT_KEY, then opens a studio. It judges the outcome by the
 * title field, the status and error lines and what is stored afterwards. Leaving one studio and
 * opening another stands for a restart.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { PENDING_PROJECT_KEY } from '../core/recovery';
import { newRanking, type RankingProject } from '../model/project-data';
import { rankingLoad, rankingSave } from '../store/ranking-store';
import { fillStore, openStudio } from './testing';

const TITLE = '[data-rank-field="title"]';

// A pending copy left by one test could otherwise be opened by the next.
beforeEach(() => localStorage.clear());

test('an edit is in the pending copy at once, and can be undone after leaving and coming back', async () => {
  const first = await openStudio({ ...newRanking(), title: '처음' });
  first.enter(TITLE, '나');
  first.enter(TITLE, '나중');
  // Each entry raises the revision, so two make 2. The undo further down counts as a change too
  // and ends at 3, not back at 0.
  expect(JSON.parse(localStorage.getItem(PENDING_PROJECT_KEY) ?? '')).toMatchObject({ title: '나중', revision: 2 });
  expect(first.text('.rank-save-status')).toBe('초안 저장 중…');
  await first.leave();

  const second = await openStudio();
  expect(second.find(TITLE).value).toBe('나중');
  // Both entries belong to one undo step: a single press goes from 나중 past 나 to 처음.
  second.press('undo');
  expect(second.find(TITLE).value).toBe('처음');
  expect(await second.stored()).toMatchObject({ title: '처음', revision: 3 });
  expect(second.text('.rank-save-status')).toBe('✓ 이 기기에 저장됨');
});

test('a crash right after a letter costs no undo step', async () => {
  const first = await openStudio({ ...newRanking(), title: '처음' });
  first.enter(TITLE, '둘째');
  await first.leave();
  const project = await openStudio().then(async studio => {
    const stored = await studio.stored();
    await studio.leave();
    return stored;
  });
  // Acts out a letter that reached localStorage but not the database. The stored history knows
  // nothing of 셋째, yet the first undo has to lead to 둘째 and the second to 처음.
  localStorage.setItem(PENDING_PROJECT_KEY, JSON.stringify({ ...project, title: '셋째', revision: 9 }));

  const reopened = await openStudio();
  expect(reopened.find(TITLE).value).toBe('셋째');
  for (const title of ['둘째', '처음']) {
    reopened.press('undo');
    expect(reopened.find(TITLE).value).toBe(title);
  }
});

test.each([{ rows: null }, { title: null }, { rows: [null] }])(
  'a draft that is damaged by %j stays in place, and the next one opens',
  async damage => {
    // Dated a second ahead, so that rankingProjects sorts it before drafts made during the test.
    const sound = { ...newRanking(), title: '온전함', updatedAt: Date.now() + 1000 };
    await rankingSave(sound);
    const damaged = { ...newRanking(), ...damage } as unknown as RankingProject;
    // Saved last, so "active" names the damaged draft and opening has to pass over it.
    await rankingSave(damaged);
    const studio = await openStudio();
    expect(studio.find(TITLE).value).toBe('온전함');
    expect(studio.toast).toHaveBeenCalledWith(expect.stringContaining('손상'));
    await expect.poll(() => studio.host.querySelectorAll('.rank-draft-list > *').length).toBeGreaterThan(0);
    expect(studio.text('.rank-error')).toBe('');
  },
);

test.each([
  ['a newer pending copy is opened', { updatedAt: 2000 }, '대기'],
  ['an older one is not', { updatedAt: 500 }, '보관'],
  ['nor is one without rows', { updatedAt: 2000, rows: [] }, '보관'],
])('%s', async (_, fields, title) => {
  const stored = { ...newRanking(), title: '보관', updatedAt: 1000 };
  await rankingSave(stored);
  // The fields come last and override the stored date of 1000: 2000 wins, 500 loses, and 2000
  // without rows loses as well.
  localStorage.setItem(PENDING_PROJECT_KEY, JSON.stringify({ ...stored, title: '대기', ...fields }));
  expect((await openStudio()).find(TITLE).value).toBe(title);
});

test('the pending copy outlives a database that cannot be read, and a draft that is handed over', async () => {
  const pending = { ...newRanking(), title: '대기' };
  localStorage.setItem(PENDING_PROJECT_KEY, JSON.stringify(pending));
  const handedOver = await openStudio({ ...newRanking(), title: '넘겨받음' });
  expect((await handedOver.stored()).title).toBe('넘겨받음');
  // The draft handed over is the one shown, but the pending one must have reached the database by
  // then.
  expect((await rankingLoad(pending.id))?.title).toBe('대기');
  await handedOver.leave();

  localStorage.setItem(PENDING_PROJECT_KEY, JSON.stringify({ ...pending, title: '다시 대기' }));
  // Only get throws, which rankingLoad and rankingActive depend on.
  const broken = vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => {
    throw new DOMException('broken', 'UnknownError');
  });
  // Restores get even if opening fails, so that later reads work again.
  const studio = await openStudio().finally(() => broken.mockRestore());
  expect(studio.find(TITLE).value).toBe('다시 대기');
});

test('while saves fail the studio says so, keeps the pending copy and opens no other draft', async () => {
  const studio = await openStudio(newRanking());
  const { id } = await studio.stored();
  const free = fillStore('projects');
  studio.enter(TITLE, '잃으면 안 되는 제목');
  // Leaving the draft now would lose the title, so the same press that works after free() must
  // change nothing here.
  studio.press('new');
  await studio.idle();
  expect(studio.text('.rank-error')).toBe('초안을 저장하지 못했어요. 기기 저장 공간을 확인해주세요.');
  expect(studio.find(TITLE).value).toBe('잃으면 안 되는 제목');
  expect(localStorage.getItem(PENDING_PROJECT_KEY)).toContain('잃으면 안 되는 제목');

  free();
  studio.press('new');
  expect((await studio.stored()).id).not.toBe(id);
  expect((await rankingLoad(id))?.title).toBe('잃으면 안 되는 제목');
  expect(studio.text('.rank-error')).toBe('');
});
