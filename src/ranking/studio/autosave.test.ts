import { beforeEach, expect, test, vi } from 'vitest';
import { PENDING_PROJECT_KEY } from '../core/recovery';
import { newRanking } from '../model/project-data';
import { rankingLoad, rankingSave } from '../store/ranking-store';
import { fillStore, openStudio } from './testing';

const TITLE = '[data-rank-field="title"]';

beforeEach(() => localStorage.clear());

test('an edit is in the pending copy at once, and can be undone after leaving and coming back', async () => {
  const first = await openStudio({ ...newRanking(), title: '처음' });
  first.enter(TITLE, '나');
  first.enter(TITLE, '나중');
  expect(JSON.parse(localStorage.getItem(PENDING_PROJECT_KEY) ?? '')).toMatchObject({ title: '나중', revision: 2 });
  expect(first.text('.rank-save-status')).toBe('초안 저장 중…');
  await first.leave();

  const second = await openStudio();
  expect(second.find(TITLE).value).toBe('나중');
  second.press('undo');
  expect(second.find(TITLE).value).toBe('처음');
  expect(await second.stored()).toMatchObject({ title: '처음', revision: 3 });
  expect(second.text('.rank-save-status')).toBe('✓ 이 기기에 저장됨');
});

test.each([
  ['a newer pending copy is opened', { updatedAt: 2000 }, '대기'],
  ['an older one is not', { updatedAt: 500 }, '보관'],
  ['nor is one without rows', { updatedAt: 2000, rows: [] }, '보관'],
])('%s', async (_, fields, title) => {
  const stored = { ...newRanking(), title: '보관', updatedAt: 1000 };
  await rankingSave(stored);
  localStorage.setItem(PENDING_PROJECT_KEY, JSON.stringify({ ...stored, title: '대기', ...fields }));
  expect((await openStudio()).find(TITLE).value).toBe(title);
});

test('the pending copy outlives a database that cannot be read, and a draft that is handed over', async () => {
  const pending = { ...newRanking(), title: '대기' };
  localStorage.setItem(PENDING_PROJECT_KEY, JSON.stringify(pending));
  const handedOver = await openStudio({ ...newRanking(), title: '넘겨받음' });
  expect((await handedOver.stored()).title).toBe('넘겨받음');
  expect((await rankingLoad(pending.id))?.title).toBe('대기');
  await handedOver.leave();

  localStorage.setItem(PENDING_PROJECT_KEY, JSON.stringify({ ...pending, title: '다시 대기' }));
  const broken = vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => {
    throw new DOMException('broken', 'UnknownError');
  });
  const studio = await openStudio().finally(() => broken.mockRestore());
  expect(studio.find(TITLE).value).toBe('다시 대기');
});

test('while saves fail the studio says so, keeps the pending copy and opens no other draft', async () => {
  const studio = await openStudio(newRanking());
  const { id } = await studio.stored();
  const free = fillStore('projects');
  studio.enter(TITLE, '잃으면 안 되는 제목');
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
