/*
 * Drives the library's screens through real clicks and forms, with a simulated phone beneath them
 * and a real IndexedDB. Links arrive by sharing, by playlist, by pasted text, by file and from
 * another window, and the tests follow them into cards, exclusions, memo projects and toasts.
 * Tests stub a neighbour in `rooms` when a screen needs one, and `reset` gives each test an empty
 * library at home. Most checks poll, because the screens redraw after the store has answered.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone } from '../../simulator/phone/install';
import type { WorkflowDraft } from '../../src/model/workflow';
import { html } from '../../src/shared/html';

/**
 * The phone has to be installed before the app's modules are evaluated. Static imports would run
 * ahead of this call, so the modules below come in through `await import`.
 */
const phone = installPhone();
const { countOf, press, pressAction, says, shown, submit, testLibrary, textOf, type, videoId, willChoose } =
  await import('./testing');
const { initializeSources, saveSources } = await import('../../src/library/core/sources');
const { importSourceLinks } = await import('../../src/library/core/source-store');
const { goBack } = await import('../../src/shell/frame/history');
const { host, services, rooms, toasts, toasted, visit, reset } = testLibrary();
const [a, b] = [videoId(1), videoId(2)];

beforeEach(reset);

test('a shared link gets its memo once, also after it was deleted', async () => {
  // The shared title has a leading space and 100 characters. The form is expected to trim it and
  // cut it to 80.
  await services.createYoutube(a, ` ${'가'.repeat(100)}`);
  expect((await shown<HTMLInputElement>('[name="title"]')).value).toBe('가'.repeat(80));
  // A name of blanks is refused and the form stays open, so the next lines can go on filling the
  // same one.
  await submit('[name="title"]', ' ');
  await says('.form-error', '프로젝트 이름을 입력해주세요.');
  await type('[name="caption"]', ' 국물 ');
  await submit('[name="title"]', '<b>찌개</b>');
  // `says` compares text content, so the tags appear here only if the title was escaped. Parsed as
  // markup, they would leave just the word between them.
  await says('.video-card h2', '<b>찌개</b>');
  expect(services.savedSources()).toMatchObject([{ id: a, caption: '국물', source: 'shared' }]);

  await press('[data-source-delete]');
  await press('[data-source-confirm-delete]');
  await says('#main', '저장한 영상이 없어요');
  // The deleted link is gone from the list but still known, so sharing it again ends in a toast.
  // It is not counted as hidden either, which the next check keeps apart.
  await services.createYoutube(a);
  expect(toasts.at(-1)).toBe('이미 가져왔거나 제외한 영상이에요. 제외 목록에서 확인할 수 있어요.');
  expect(services.sourceDisplay().hidden.has(a)).toBe(false);
});

test('a link that is shared during an edit is saved without changing the page beneath', async () => {
  const editor = await shown<HTMLDialogElement>('#editor');
  // An open editor stands for the edit in progress. The route must still be home afterwards.
  editor.showModal();
  await services.createYoutube(a);
  await submit('[name="title"]', '찌개');
  await toasted('링크를 저장했어요. 같은 영상은 다시 가져오지 않아요.');
  // The second share of the same link must add nothing, hence the length of 1 below.
  await services.createYoutube(a);
  editor.close();
  expect([host.route(), services.savedSources().length]).toEqual(['home', 1]);
});

test('what another window saves and excludes is shown here too', async () => {
  await services.openSavedSources();
  // This writes to the store without going through the services, so the page learns of it from the
  // message alone. A channel does not hear its own messages, but other channel objects of the same
  // name do, even in the same window.
  await importSourceLinks([{ id: a, title: '옆 창의 영상' }]);
  new BroadcastChannel('kovimbra-source-library').postMessage('changed');
  await says('.video-card h2', '옆 창의 영상');
});

test('a card copies, takes a template and makes its memo project once', async () => {
  const applyTemplateToVideo = vi.fn();
  // The stubbed grid puts the id it was given on its button. Pressing the button by that id shows
  // that the sheet was opened for the right card.
  rooms.workflow = {
    workflowDraft: () => ({ id: b, channelHandle: '@부엌' }) as WorkflowDraft,
    templateChoiceGrid: (_, __, id) =>
      html`<button data-source-template-set="kinetic" data-source-id="${id}"></button>`,
    applyTemplateToVideo,
  };
  await saveSources(host, [{ id: a, caption: '메모' }, { id: b }]);
  await services.openSavedSources();
  await press(`[data-source-copy="${a}"]`);
  await expect.poll(() => phone.clipboard).toBe(`https://www.youtube.com/watch?v=${a}`);
  expect(textOf('[data-source-upload]')).toBe('업로드로 보내기 (@부엌)');

  for (const id of [a, b]) {
    await press(`[data-source-template="${id}"]`);
    await press(`[data-source-id="${id}"]`);
    // The sheet must be closed before the next card is pressed, or the second round could meet the
    // first round's sheet.
    await countOf('#sheet[open]').toBe(0);
    expect(applyTemplateToVideo).toHaveBeenLastCalledWith(id, 'kinetic');
  }
  expect(services.savedSources().map(link => link.templateId)).toEqual(['kinetic', 'kinetic']);

  // Two presses launch the editor twice, yet the check below finds one project: the second press
  // takes up the memo project that the first one made.
  for (const times of [1, 2]) {
    await press(`[data-source-edit="${a}"]`);
    await expect.poll(() => host.launchEditor).toHaveBeenCalledTimes(times);
  }
  expect(host.projects()).toMatchObject([{ kind: 'youtube', youtubeId: a, caption: '메모' }]);
  const [memo] = host.projects();
  // This stores a second project for the same video under another id. The card has to show its
  // title, and the next press has to open it instead of the first memo.
  if (memo) host.saveProject({ ...memo, id: 'newer', title: '고친 이름' });
  await says(`[data-card="${a}"]`, '고친 이름');
  await press(`[data-source-edit="${a}"]`);
  await expect.poll(() => vi.mocked(host.launchEditor).mock.lastCall?.[0]).toMatchObject({ id: 'newer' });
});

test('links come by fifties, tabs are steps of the history, and clearing leaves the history of imports', async () => {
  await saveSources(
    host,
    Array.from({ length: 120 }, (_, index) => ({ id: videoId(index) })),
  );
  await services.openSavedSources();
  await countOf('.video-card').toBe(50);
  // Of 120 links the page shows 50, and one press more makes 100.
  await press('[data-action="source-more"]');
  await countOf('.video-card').toBe(100);
  await press('[data-saved-library-tab="finished"]');
  await says('#main', '아직 완성된 영상이 없어요');
  // The tab was a step of the history, so going back returns to the links and not to home.
  goBack();
  await says('#main', '보관한 유튜브 링크 120개');
  // Opening the links anew starts again at the first 50, although 100 were shown before.
  await services.openSavedSources();
  await countOf('.video-card').toBe(50);

  await press('[data-action="clear-saved-links"]');
  await press('[data-action="confirm-clear-saved-links"]');
  await toasted('저장한 영상 목록을 모두 비웠어요.');
  // Clearing empties the list but keeps all 120 as exclusions, so a later import skips them.
  expect((await services.loadSourceLibrary()).exclusions).toHaveLength(120);
  goBack();
  await says('#main', 'home');
});

test('a double tap on a save button saves once, and a full store says so', async () => {
  const button = document.createElement('button');
  // Both calls start before either has finished. Were they handled one after the other, the second
  // would toggle the link off again; one toast and one saved id show that it did not.
  await Promise.all([services.toggleSavedSource({ id: a }, button), services.toggleSavedSource({ id: a }, button)]);
  // From here on each write to a store fails as if the disk were full. `reset` takes the spy away
  // before the next test.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  await services.toggleSavedSource({ id: b }, button);
  expect(toasts).toEqual(['저장했어요.', expect.stringContaining('기기 저장 공간이 부족')]);
  expect([...services.sourceDisplay().saved]).toEqual([a]);
});

test('a library that cannot be opened says so everywhere, and changes nothing', async () => {
  // The refusal lasts only while the library initialises. It is lifted before the page opens, so
  // what follows shows that the failed start is remembered.
  const refused = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('Refused', 'SecurityError');
  });
  await initializeSources(host);
  refused.mockRestore();
  await visit('saved');
  await says('#main', '링크 저장 공간을 열지 못했어요. 앱을 다시 실행해주세요.');
  // A count of zero would tell the user that the library is empty, when in truth it could not be
  // read.
  expect(textOf('#main')).not.toContain('저장한 영상 0');
  await services.openSavedSources();
  await services.createYoutube(a);
  // An exclusion reports the failure by rejecting, so its caller must handle it.
  await expect(services.excludeSource({ id: a })).rejects.toThrow('앱을 다시 실행해주세요.');
  expect(toasts).toEqual([
    '링크·제외 목록을 열지 못했어요. 기기 저장 공간을 확인해주세요.',
    '링크 저장 공간을 열지 못했어요. 앱을 다시 실행해주세요.',
    '링크 저장 공간을 열지 못했어요.',
  ]);
});

const PLAYLIST = 'https://www.youtube.com/playlist?list=PLsimulated-playlist-0001';

test('a playlist is imported without its broken entry and its foreign picture', async () => {
  // One entry of the playlist is excluded beforehand. The preview therefore counts 8 new links and
  // 1 skipped, and the broken entry appears in neither number.
  await services.excludeSource({ id: 'sim1-video1' });
  pressAction('source-import');
  // `WL` is the id of YouTube's own Watch Later list, which gets an explanation in place of an
  // import.
  await submit('[name="playlist"]', 'https://www.youtube.com/playlist?list=WL');
  await says('#source-import-error', '나중에 볼 동영상');
  await submit('[name="playlist"]', PLAYLIST);
  await says('#source-import-preview', '새 링크 8개 · 가져옴·제외 1개 · 목록 안 중복 0개');
  await press('[data-action="source-import-commit"]');
  await toasted('새 링크 8개 가져옴 · 중복·제외 1개 건너뜀');
  await countOf('.video-card').toBe(8);
  expect(services.savedSources().find(({ id }) => id === 'sim3-video1')).toMatchObject({
    thumbnail: '',
    source: 'playlist',
  });
});

test("the newest read owns the preview, and the workflow's import leads back to it", async () => {
  rooms.workflow = { goFlowStep: vi.fn() };
  // The playlist's answer is held back by hand, so that two later reads can overtake it.
  const feed = Promise.withResolvers<unknown>();
  const restore = phone.script('ChannelFeeds', 'fetchPlaylist', () => feed.promise);
  pressAction('workflow-import');
  await submit('[name="playlist"]', PLAYLIST);
  await submit('[name="text"]', '링크 아님');
  await says('#source-import-error', '개별 영상 링크나 영상 ID를 한 줄씩 넣어주세요.');
  // The file name is given in decomposed form, in which Hangul syllables are split into their
  // letters. The heading below is compared with the composed name, so the name has to be
  // normalised on the way. The lines a, b, a give two new links and one duplicate.
  willChoose(new File([`${a}\n${b}\n${a}`], '목록.txt'.normalize('NFD')));
  await press('[data-action="source-pick-file"]');
  await says('#source-import-preview', '목록 안 중복 1개');
  feed.resolve({ title: '늦은 목록', items: [] });
  // Once no control of the form is disabled, the late answer has been dealt with. Checked earlier,
  // the heading could pass before that answer had a chance to replace it.
  await countOf('#source-playlist-form :disabled').toBe(0);
  restore();
  expect(textOf('#source-import-preview h3')).toBe('목록.txt');
  await press('[data-action="source-import-commit"]');
  await toasted('새 링크 2개 가져옴 · 중복·제외 0개 건너뜀');
  // The import was opened from the workflow, so committing it leads back there and not to the
  // saved links.
  expect(rooms.workflow.goFlowStep).toHaveBeenCalledWith(4);
});
