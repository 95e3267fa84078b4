/*
 * Tests the ranking store against IndexedDB, through the same functions that the studio and the
 * other rooms call. The cases cover a transaction that aborts halfway, the receipt of a video that
 * was saved late, which output files give way to newer ones, and how takes of one draft are
 * grouped by their scenes. Two of them replace `put` on the object store's prototype to bring
 * about failures that are otherwise hard to produce.
 */
import { expect, test, vi } from 'vitest';
import type { RankingStore } from '../../model/saved-ranking';
import { createRankingHistory } from '../model/history-data';
import { newRanking, type RankingOutput } from '../model/project-data';
import { outputOf, rankingOf } from '../model/testing';
import * as store from './ranking-store';

test('a save that aborts leaves project, active id and history as they were', async () => {
  const [first, second] = [newRanking(), newRanking()];
  const history = createRankingHistory(first);
  await store.rankingSave(first, { history });
  // The second save makes this draft the active one. Its history differs in `at`, so a mix-up of
  // the two would show.
  await store.rankingSave(second, { history: { ...history, at: 1 } });
  const { put } = IDBObjectStore.prototype;
  const failing = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
    value,
    key,
  ) {
    const request = put.call(this, value, key);
    // The write itself succeeds and only then is its transaction aborted, so everything written in
    // that transaction has to be rolled back.
    if (String(key).startsWith('history:')) request.addEventListener('success', () => this.transaction.abort());
    return request;
  });
  const edited = { ...first, title: '고침' };
  const saving = store.rankingSave(edited, { history: createRankingHistory(edited) });
  await expect(saving).rejects.toThrow('초안을 저장하지 못했어요.');
  // The real `put` is back before the state is read.
  failing.mockRestore();
  expect(await store.rankingLoad(first.id)).toEqual(first);
  expect(await store.rankingActive()).toBe(second.id);
  expect(await store.rankingLoadHistory(first.id)).toEqual(history);
});

test('a late receipt changes no draft, and leads from the saved video to its output', async () => {
  const project = newRanking();
  const output = outputOf(project);
  const id = crypto.randomUUID();
  await store.rankingSaveOutput(project, output);
  await store.rankingSaveSource('file', new Blob(['source']));
  // One second newer, so this draft comes first in the list, and the receipt below must not change
  // that.
  const later = { ...newRanking(), updatedAt: Date.now() + 1000 };
  await store.rankingSave(later);
  // The type makes the compiler check that the module fits what the other rooms expect of it.
  const shared: RankingStore = store;
  expect(await shared.rankingSavedOutput({ id })).toBeUndefined();

  await store.rankingRecordOutput({ ...output, media: { kind: 'export', id, name: '랭킹.webm' } });
  expect(await shared.rankingSavedOutput({ id })).toMatchObject({ id: output.id });
  expect(await shared.rankingSavedMediaIds()).toContain(id);
  expect(await (await shared.rankingLoadSource('file'))?.text()).toBe('source');
  expect([await store.rankingActive(), (await store.rankingProjects())[0]?.id]).toEqual([later.id, later.id]);
});

test('a new output takes the place of the older files: of saved ones at once, of others where space runs out', async () => {
  const project = newRanking();
  const produce = async (fields: Partial<RankingOutput> = {}) => {
    const output = { ...outputOf(project, crypto.randomUUID()), ...fields };
    await store.rankingSaveOutput({ ...project, outputId: output.id }, output);
    return output;
  };
  // Zero means that the output is still there with an empty file, undefined that the output itself
  // is gone.
  const sizeOf = async ({ id }: RankingOutput) => (await store.rankingLoadOutput(id))?.blob.size;
  const saved = await produce({ saved: true });
  const unsaved = await produce({ media: undefined });
  const other = newRanking();
  const elsewhere = outputOf(other);
  await store.rankingSaveOutput({ ...other, outputId: elsewhere.id }, elsewhere);
  const third = await produce();
  // Only the saved output of the same draft has lost its five bytes. The unsaved one and that of
  // the other draft keep theirs.
  expect(await Promise.all([saved, unsaved, elsewhere, third].map(sizeOf))).toEqual([0, 5, 5, 5]);
  // The emptied output can still be found by its video, along with the project it was made from.
  expect(await store.rankingSavedOutput({ id: saved.media?.id })).toMatchObject({ id: saved.id, snapshot: project });

  // Fails one single write for lack of space; the next one goes through to the real `put`.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const newest = await produce();
  // The unsaved output has now made room for the newest, while the output of the other draft is
  // spared.
  expect(await Promise.all([saved, unsaved, elsewhere, newest].map(sizeOf))).toEqual([0, undefined, 5, 5]);
});

test('the takes of one countdown are known by their scenes, whatever was made of the draft between them', async () => {
  const scene = (sourceId: string, start = 0, end = start + 10) => ({ sourceId, start, end });
  const { id } = newRanking();
  const take = async (...scenes: ReturnType<typeof scene>[]) => {
    const output = outputOf(rankingOf(scenes, { id }));
    // Asked before the output is stored, so it is compared with earlier takes only.
    output.shortId = await store.rankingShortId(output);
    await store.rankingSaveOutput(output.snapshot, output);
    return output;
  };
  const first = [scene('a'), scene('youtube:b'), scene('a', 50)];
  // The first take of a draft gets no id of its own.
  expect((await take(...first)).shortId).toBeUndefined();
  const other = await take(scene('a', 20), scene('c'), scene('youtube:b', 30));
  // Source "a" is here at 20 to 30 seconds, where the first take has 0 to 10 and 50 to 60, so this
  // counts as another short and goes by its own id.
  expect(other.shortId).toBe(other.id);
  // In turn: the first take in reverse order; two of its scenes, trimmed, one from a larger copy
  // of the same video; and the other short with "c" shifted by three seconds and "d" in place of
  // "b".
  const takes: [scenes: typeof first, shortId: string | undefined][] = [
    [first.toReversed(), undefined],
    [[scene('a', 2, 9), scene('youtube:b:quality:1', 1, 8)], undefined],
    [[scene('c', 3), scene('d'), scene('a', 20)], other.id],
  ];
  // One after another, since each take is stored and becomes part of what the next is compared
  // with.
  for (const [scenes, shortId] of takes) expect((await take(...scenes)).shortId).toBe(shortId);
});
