import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone, PhoneError } from '../../simulator/phone/install';
import { featured } from '../../simulator/site/featured';
import { notices } from '../../simulator/site/notices';

/**
 * The phone has to be there before the app's modules run. Static imports would run ahead of this
 * line, therefore those below are dynamic.
 */
let phone = installPhone();
const { countOf, press, pressAction, project, says, submit, testLibrary, textOf, type, videoId } = await import(
  './testing'
);
const { saveSources } = await import('../../src/library/core/sources');
const { assessVideoCopyright, saveCopyrightOptions } = await import('../../src/rights/copyright-check');
const { host, services, rooms, toasted, reset } = testLibrary();
const [a, b] = [videoId(1), videoId(2)];

beforeEach(async () => {
  await reset();
  // A phone of its own for each test, so that no scripted failure is left from the one before.
  phone = installPhone();
});

/** Answers every request with a record, or fails it when there is none. */
const network = (answer: (address: URL, signal?: AbortSignal | null) => unknown) =>
  vi.spyOn(window, 'fetch').mockImplementation(async (address, options) => {
    const record = await answer(new URL(String(address), location.href), options?.signal);
    // Any falsy answer fails just as fetch does without a network. So an answer may be a
    // condition, such as a path that has to match.
    return record ? Response.json(record) : Promise.reject(new TypeError('Failed to fetch'));
  });

const phoneIsOffline = () =>
  phone.script('YouTubeOriginal', 'metadata', () => {
    throw new PhoneError('연결하지 못했어요.');
  });

const labelOf = async (id: string, refresh = false) =>
  (await services.fetchCopyrightReport(id, { refresh })).sourceLabel;

// The mocked server names another ID and gives null as the description. Neither may replace what
// the app has, while the title is a string and is taken.
test("the app's own description needs no request, and the server's fields count by their type", async () => {
  const requests = network(({ searchParams }) => ({
    item: { id: 'another-one', title: '서버 제목', description: null },
    source: searchParams.has('refresh') ? 'yt-dlp' : 'catalog',
  }));
  await saveSources(host, [{ id: a, description: '설명' }]);
  expect(await labelOf(a)).toBe('로컬 정보');
  expect(await labelOf('example001x')).toBe('기본 정보');
  expect(requests).not.toHaveBeenCalled();
  // Nothing is stored for this one, so it is the first that reaches the server.
  expect(await labelOf(b)).toBe('카탈로그 자료');
  expect(await services.fetchCopyrightReport(a, { refresh: true })).toMatchObject({
    item: { id: a, title: '서버 제목', description: '설명' },
    sourceLabel: '서버 정밀 검사',
  });
  await expect(labelOf('no video')).rejects.toThrow('11자리 영상 ID');
});

test('a source is described as the catalog knows it, once that is read, and as it was checked last', async () => {
  let isRead = false;
  rooms.discovery = {
    async loadKnownVideos() {
      isRead = true;
    },
    knownVideo: id => (isRead ? { id, description: notices.prohibition } : undefined),
    appSearchItems: () => [],
    followedVideos: () => [],
  };
  const described = () => services.describeSource(a, '원본');
  expect(described()).toEqual({ id: a, title: '원본' });
  // The catalog has a description only after loadKnownVideos ran, and nothing here calls that
  // directly. So the first description must have set it off.
  await expect.poll(described).toEqual({ id: a, title: '원본', description: notices.prohibition });
  network(() => ({ item: { title: '검사한 제목' } }));
  await services.fetchCopyrightReport(a, { refresh: true });
  // The check brought a title but no description: the title wins over the given one, and the
  // description of the catalog stays.
  expect(described()).toMatchObject({ title: '검사한 제목', description: notices.prohibition });
});

test('a silent server gives way to the phone after 15 seconds, and without a network the verdict stays', async () => {
  // Only the timeouts are faked; promises and events go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  network(
    (_, signal) =>
      new Promise(giveUp => {
        signal?.addEventListener('abort', () => giveUp(undefined));
        // The clock moves from within the request, when the timeout of the app is already running.
        // The abort then settles the promise with undefined, which the mock turns into a failed
        // request.
        vi.advanceTimersByTime(15_000);
        vi.useRealTimers();
      }),
  );
  expect(await labelOf(featured.prohibited)).toBe('기기 메타데이터');

  network(() => undefined);
  phoneIsOffline();
  const { item } = await services.fetchCopyrightReport(featured.prohibited, { refresh: true });
  // Server and phone both fail at this refresh, yet the grade found before is still given.
  expect(assessVideoCopyright(item).grade).toBe('RISKY');
  expect(await labelOf(a)).toBe('기본 정보');
  network(({ pathname }) => pathname === '/oembed' && { title: '공개 제목', author_name: '부엌' });
  // The same video was answered with basic data a moment ago. That answer must not be kept as
  // final, or the public title would never be asked for.
  expect(await labelOf(a)).toBe('공개 기본 정보(설명 미확인)');
});

test('the newest 15 rows are checked two at a time, and switching off drops those that wait', async () => {
  await saveSources(
    host,
    Array.from({ length: 60 }, (_, index) => ({ id: videoId(index) })),
  );
  const answers: ((record: unknown) => void)[] = [];
  // Each request stays open until the test calls its answer, so the length of this list is the
  // number of requests begun.
  network(() => new Promise(answer => answers.push(answer)));
  pressAction('source-exclusions');
  await countOf('#source-exclusion-rows li').toBe(50);
  await countOf('.rights-tag, [data-copyright-check-id]').toBe(0);

  await press('#copyright-option-enabled');
  // All 15 rows get a tag at once, though only two requests are on their way.
  await countOf('.rights-tag').toBe(15);
  await expect.poll(() => answers.length).toBe(2);
  const typed = await type('#source-exclude-form input', '쓰던 글');
  answers[0]?.({ item: { description: notices.prohibition } });
  await countOf('.rights-tag[data-tone="risky"]').toBe(1);
  // One answer makes room for exactly one more request.
  await expect.poll(() => answers.length).toBe(3);
  expect(typed.value).toBe('쓰던 글');

  await press('#copyright-option-enabled');
  await toasted('저작권 검사 옵션을 껐어요.');
  // The first of these was answered above, and resolving it again has no effect.
  for (const answer of answers) answer({ item: {} });
  await expect.poll(() => services.copyrightReportCache.size).toBe(3);
  // With 3 of the 15 rows asked for, the other 12 were dropped by the switch and are not asked for
  // now either.
  expect(answers).toHaveLength(3);
});

test('the check that began last is shown, and its video can be excluded, found and let in again', async () => {
  saveCopyrightOptions({ enabled: true });
  const slow = Promise.withResolvers<unknown>();
  // The first video hangs until the test releases it, the other one is answered at once. This way
  // the older check ends last.
  network(({ searchParams }) => (searchParams.get('id') === a ? slow.promise : { item: { title: 'Quick 영상' } }));
  pressAction('source-exclusions');
  await submit('#copyright-check-url', '링크 아님');
  await says('#copyright-check-form', '11자리 영상 ID를 넣어주세요.');
  await submit('#copyright-check-url', a);
  await says('#copyright-check-submit', '검사 중…');
  // Typing a whole ID is enough to start a check; the form is not submitted here.
  await type('#copyright-check-url', b);
  await says('#copyright-check-result', 'Quick 영상');
  slow.resolve({ item: { title: '느린 영상' } });
  // The late answer is still worth keeping in the cache, only the result on the page must not
  // change to it.
  await expect.poll(() => services.copyrightReportCache.has(a)).toBe(true);

  await press('[data-copyright-exclude]');
  await says('#copyright-check-result', '이미 제외 목록에 등록됨');
  // Proves which video the result belonged to when the button was pressed: the newer one.
  expect([...services.sourceDisplay().hidden]).toEqual([b]);
  await submit('#source-exclude-form input', `https://music.youtube.com/watch?v=${a}`);
  await says('#source-exclude-form', '올바른 유튜브 영상 주소를 넣어주세요.');
  await submit('#source-exclude-form input', a);
  await countOf('#source-exclusion-rows li').toBe(2);
  // The title is written as Quick, so the search must ignore case.
  await type('#source-exclusion-search', 'QUICK');
  await countOf('#source-exclusion-rows li').toBe(1);
  await press('[data-source-unexclude]');
  await says('#source-exclusion-rows', '표시할 제외 항목이 없어요.');
  await type('#source-exclusion-search', '');

  // The exclusion is made from an ID alone; its title comes from the stored source.
  await saveSources(host, [{ id: videoId(3), title: '아는 영상' }]);
  await submit('#source-exclude-form input', videoId(3));
  await says(`#source-exclusion-rows [data-card="${videoId(3)}"]`, '직접 제외');
  expect(textOf(`#source-exclusion-rows [data-card="${videoId(3)}"]`)).toContain('아는 영상');
});

test('deleting the kept originals warns of their projects, and after a failure goes on with what is left', async () => {
  await services.excludeSource({ id: a });
  // One project belongs to the excluded video, one has no such link, and one is a sample. Only the
  // first two count as kept originals.
  for (const fields of [{ sourceYoutubeId: a }, {}, { kind: 'sample' as const }]) host.saveProject(project(fields));
  // The first question is answered with no, all later ones with yes.
  const asked = vi.spyOn(window, 'confirm').mockReturnValue(true).mockReturnValueOnce(false);
  const { removeProject } = host;
  // The first removal is real and the second fails; after that the spy falls back to the real
  // method. Of two originals one is left, and the next press removes it.
  vi.spyOn(host, 'removeProject').mockImplementationOnce(removeProject).mockRejectedValueOnce(new Error('Refused'));
  pressAction('source-exclusions');
  await press('#source-exclusion-rows [data-exclusion-delete-downloaded]');
  await expect.poll(() => asked.mock.lastCall?.[0]).toContain('프로젝트도 함께 삭제돼요.');
  expect(host.projects()).toHaveLength(3);

  await press('[data-action="exclusion-delete-all-downloaded"]');
  await toasted('원본 영상을 삭제하지 못했어요.');
  await says('#exclusion-downloaded-box', '(1개)');
  await press('[data-action="exclusion-delete-all-downloaded"]');
  await says('#exclusion-downloaded-box', '앱에 보관된 원본 영상이 없어요.');
  expect(textOf('#source-exclusion-rows')).not.toContain('다운로드 삭제');
  expect(host.projects()).toMatchObject([{ kind: 'sample' }]);
});
