/*
 * Checks the metadata block in three ways: the text it gives for odd or absent fields, the merge
 * of newer records into the results on show, and the loading of figures for observed cards. The
 * last two work on the search results in `find` and on the document's body, which each test fills
 * before it acts. Loads begin only after an observer has reported the cards, so the tests poll for
 * them.
 */
import { expect, test, vi } from 'vitest';
import { video } from '../../catalog/testing';
import type { CatalogVideo } from '../../model/catalog-video';
import { html, setMarkup } from '../../shared/html';
import { oneLine } from '../../shared/text';
import { appSearchItems, find } from './find-state';
import { applyVideoMetadata, observeVideoMetadata, videoMetadataMarkup } from './video-metadata-ui';

// Zero is a real count and prints as 0명, while -1 counts as not given, and 1,234,567.8 is floored
// to 1,234,567. With `licenseCheckedAt` set, the note follows the hint directly, which shows that
// the collected mark is gone.
test.each<[Partial<CatalogVideo>, string]>([
  [{ views: 1_234_567.8, subscribers: 0 }, '조회수1,234,567회 구독자0명'],
  [
    { views: -1, publishedAt: 'soon' },
    '조회수미제공 구독자미제공 올린 날짜미제공 라이선스미확인공개 라이선스 표기를 확인하지 못했어요. 추가 정보를',
  ],
  [{ publishedAt: '2025-07-03T12:00:00' }, '2025-07-03'],
  [{ license: 'youtube' }, '이용 조건 확인 · 수집된 표기'],
  [
    { license: 'youtube', licenseCheckedAt: 1, metadataLookupStatus: 'unavailable' },
    '이용 조건 확인 정보를 확인하지 못했어요.',
  ],
  [{ id: 'example001x', metadataCheckedAt: 1 }, '예시 자료 · 실제 영상이 아니에요.'],
])('the block of %o', (fields, text) => {
  setMarkup(document.body, videoMetadataMarkup(video('a', fields)));
  expect(oneLine(document.body.textContent)).toContain(text);
});

test("an older revision changes nothing, but the phone's time holds nothing back", () => {
  // Each gets an update of revision 8. The 9 is newer and stays, the equal 8 takes the update, and
  // `Date.now()` lies above 1e12, so it is taken for a time and can't win by its size.
  const items = [
    video('older', { revision: 9 }),
    video('equal', { revision: 8 }),
    video('live', { revision: Date.now() }),
  ];
  find.results = { items, hasMore: false, total: 3 };
  setMarkup(document.body, html`${items.map(({ id }) => html`<div data-video-metadata="${id}"></div>`)}`);
  applyVideoMetadata(items.map(({ id }) => ({ id, views: 5, revision: 8 })));
  expect(appSearchItems().map(({ views }) => views)).toEqual([undefined, 5, 5]);
  expect([...document.body.children].map(block => block.textContent.includes('5회'))).toEqual([false, true, true]);
});

test('two cards load at a time, and what a stop cuts off is asked for again', async () => {
  // The second 'a' is the same video on another card, and 'short' is no video id. Neither may lead
  // to a load of its own.
  const ids = ['a', 'b', 'c', 'd', 'a'].map(name => video(name).id);
  setMarkup(document.body, html`${[...ids, 'short'].map(id => html`<p data-catalog-metadata="${id}">${id}</p>`)}`);
  const loads: PromiseWithResolvers<{ item: CatalogVideo }>[] = [];
  const load = vi.fn((_id: string) => {
    const answer = Promise.withResolvers<{ item: CatalogVideo }>();
    loads.push(answer);
    return answer.promise;
  });
  const options = { load, apply: vi.fn(), attempted: new Set<string>() };
  const stop = observeVideoMetadata(document.body, options);
  await expect.poll(() => loads.length).toBe(2);
  // A failure must free its place just as an answer does, or the queue would stall. Here it lets
  // the third load begin.
  loads[0]?.reject(new Error('offline'));
  await expect.poll(() => loads.length).toBe(3);
  stop();
  loads[1]?.resolve({ item: video('b') });
  // Only 'a' stays attempted, because its load ended, though in failure. The stop handed back 'b'
  // and 'c', which were loading, and 'd', which was waiting.
  expect([...options.attempted]).toEqual([ids[0]]);

  load.mockClear().mockImplementation(async id => ({ item: { id } }));
  observeVideoMetadata(document.body, options);
  // The second observer shares the set, so it skips 'a' and loads the other three. One call for
  // each also proves that the late answer for 'b' was not applied after the stop.
  await expect.poll(() => options.apply.mock.calls.map(([{ id }]) => id)).toEqual(ids.slice(1, 4));
});
