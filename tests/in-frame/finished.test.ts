/*
 * Tests the tab of finished videos: its list, filters and deletion, and the ways from a video to
 * the tool, the original, the upload step or the calendar. The files lie in the library of a
 * simulated phone, while the rooms of batch, ranking, workflow and creator are replaced by small
 * fakes. What a video can do depends on its ID on the phone, because the work behind it is found
 * by that. The ID follows from the order in which a test adds its videos.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone, PhoneError } from '../../simulator/phone/install';
import type { CreatorPost } from '../../src/model/creator';
import type { EditorOutput } from '../../src/model/editor-output';
import type { BatchServices, WorkflowServices } from '../../src/model/neighbours';
import type { Project } from '../../src/model/project';
import type { WorkflowDraft } from '../../src/model/workflow';

/**
 * Installed before the dynamic imports below, which load the app's modules.
 */
let phone = installPhone();
const { countOf, job, press, pressAction, project, says, shown, testLibrary, textOf, willChoose } = await import(
  './testing'
);
const { newEditorOutput } = await import('../../src/editor/export/output-data');
const { saveEditorOutput, storeEditorOutput, storeWork } = await import('../../src/editor/export/outputs');
const { addSavedVideo, deleteSavedVideo, listSavedVideos, saveOutput } = await import('../../src/bridge/output');
const { host, services, rooms, toasts, toasted, visit, reset } = testLibrary();

/**
 * Read once at the start with the real fetch, which a later test replaces.
 */
const film = await (
  await fetch(new URL('../../src/render/recording/test-sources/no-sound.mp4', import.meta.url))
).blob();
const listBatches = vi.fn<BatchServices['listBatches']>();
const openShortsBatch = vi.fn<BatchServices['openShortsBatch']>();
const sendToUpload = vi.fn<WorkflowServices['sendToUpload']>();
/**
 * Looks at the phone of the current test, as the variable is set anew before each one.
 */
const calls = (operation: string) => phone.calls.filter(call => call.operation === operation);
const names = async () => (await listSavedVideos({ limit: 50 })).videos.map(({ name }) => name);

beforeEach(async () => {
  await reset();
  // This also takes the answers from the fakes, so those have to be given again afterwards.
  vi.resetAllMocks();
  phone = installPhone();
  // The phone numbers its videos: 1 is a clip, 2 a ranking, and all others have no work behind them.
  listBatches.mockResolvedValue([job('talk', [['1']], { sourceYoutubeId: 'sim1-video1' })]);
  rooms.batch = { listBatches, openShortsBatch, loadBatchSource: async () => film };
  rooms.ranking = {
    rankingSavedMediaIds: async () => ['2'],
    rankingSavedOutput: async () => undefined,
    rankingUploadProject: async () => undefined,
    openSavedRanking: async ({ id }) => id === '2',
  };
  rooms.workflow = { sendToUpload, workflowDraft: () => ({ style: 'kinetic' }) as WorkflowDraft };
});

async function openWith(count: number): Promise<void> {
  // Names begin with 13 digits and a hyphen, as in 1700000000002-12.mp4 for the twelfth. The list
  // shows that one as 12.
  for (let number = 1; number <= count; number++) await addSavedVideo(film, `170000000000${number % 10}-${number}.mp4`);
  await services.openSavedSources('finished');
  await shown('#saved-video-list[aria-busy="false"]');
}

/** Stores a finished file of the project, and the id under which the device has it. */
async function storeFilm(made: Project, id?: string, output = outputOf(made)): Promise<EditorOutput> {
  await storeEditorOutput({ ...output, ...(id && { saved: true, media: { kind: 'export', id, name: output.name } }) });
  return output;
}

const outputOf = (made: Project) =>
  newEditorOutput(made, { kind: 'project', projectId: made.id }, film, '시장.webm', 5);

/** Opens a finished video in the editor, and waits for its headline there. */
async function opened(headline: string, id = '3') {
  // Forgets earlier launches, otherwise the poll could match one from before the press.
  vi.mocked(host.launchEditor).mockClear();
  await press(`[data-saved-video-edit="${id}"]`);
  await expect.poll(() => vi.mocked(host.launchEditor).mock.lastCall?.[0]).toMatchObject({ headline });
  // The second argument of the launch holds the handle by which the editor stores its edits for
  // this very video.
  return vi.mocked(host.launchEditor).mock.lastCall?.[1]?.short;
}

test('videos come by twenties, the way back keeps them, and a filter reads on without reading the jobs again', async () => {
  await openWith(45);
  expect(textOf('.library-toolbar')).toContain('완성된 영상 20개 표시 · 더 보기 가능');
  await press('[data-action="more-videos"]');
  await countOf('.video-card').toBe(40);
  // Leaving the tab and coming back must not throw the list back to its first twenty.
  await visit('home');
  await visit('saved');
  await countOf('.video-card').toBe(40);
  // The only clip is video 1, the oldest of 45 and not among the 40 shown. The filter finds it
  // only by loading the rest.
  await press('[data-completed-type="longform"]');
  await says('.library-toolbar', '롱폼→쇼츠 1개');
  (await shown('[data-card="1"]')).scrollIntoView();
  await says('[data-saved-original-info="1"]', '회 · 원본 3분');
  await countOf('[data-action="more-videos"]').toBe(0);
  // The test opens the tab twice, and the jobs are read twice in all.
  expect([calls('listVideos').length, listBatches.mock.calls.length]).toEqual([5, 2]);
});

test('renders read nothing; an editor that closes over the tab causes one load', async () => {
  await openWith(1);
  const editor = await shown<HTMLDialogElement>('#editor');
  host.render();
  editor.showModal();
  await addSavedVideo(film, '새 영상.mp4');
  // The new video is in the library already, but a render behind the open editor must not fetch
  // it.
  host.render();
  editor.close();
  await countOf('.video-card').toBe(2);
  // One read for opening the tab and one for closing the editor; neither render added another.
  expect(listBatches).toHaveBeenCalledTimes(2);
});

test('a save that ends after its tool was left shows in the list', async () => {
  await openWith(1);
  const made = project({ title: '늦은 영상' });
  const output = newEditorOutput(made, { kind: 'project', projectId: made.id }, film, '늦은 영상.mp4', 5);
  // The list was loaded before this save, and nothing here asks it to refresh.
  await saveEditorOutput({ output, persist: storeEditorOutput, write: saveOutput });
  await countOf('.video-card').toBe(2);
});

test('without the jobs the list still shows, and without the library it asks for another try', async () => {
  listBatches.mockRejectedValue(new Error('Refused'));
  await openWith(1);
  await says('#main', '제작 구분을 불러오지 못했어요.');
  // Without the jobs nobody can tell a clip from another video, so the card says so and two
  // filters are disabled.
  await says('.video-card', '구분 확인 필요');
  await countOf('.chip[aria-disabled="true"]').toBe(2);
  (await shown('[data-saved-original-info]')).scrollIntoView();
  await says('[data-saved-original-info]', '원본 정보 미확인');
  phone.script('DeviceVideoLibrary', 'listVideos', () => Promise.reject(new PhoneError('Refused')));
  await press('[data-action="refresh-videos"]');
  await says('#saved-video-list', '저장 영상을 불러오지 못했어요.');
});

test('clearing deletes exactly the videos that it counted, also after a failure', async () => {
  await openWith(25);
  await press('[data-action="clear-saved-videos"]');
  await says('#sheet', '완성 영상 20개(불러온 항목 기준)를 기기에서 삭제합니다.');
  expect(textOf('#sheet .tip')).toContain('(25.mp4, 24.mp4, 23.mp4 외)');
  // Ten deletions succeed and from the eleventh on they fail, so 15 of the 25 videos remain.
  const mend = phone.script('DeviceVideoLibrary', 'deleteVideo', (_, real) =>
    calls('deleteVideo').length > 10 ? Promise.reject(new PhoneError('Refused')) : real(),
  );
  await press('[data-action="confirm-clear-saved-videos"]');
  await says('#clear-saved-videos-error', '일부 영상을 삭제하지 못했어요.');
  await countOf('.video-card').toBe(15);
  mend();
  // Of the 15 cards now shown, only 10 belong to the 20 that were counted. The second try deletes
  // these and leaves the 5 oldest, which the creator was never asked about.
  await press('[data-action="confirm-clear-saved-videos"]');
  await toasted('완성 영상 20개를 비웠어요.');
  expect(await names()).toHaveLength(5);

  await press('[data-saved-video-delete="3"]');
  await press('[data-saved-video-confirm-delete]');
  await toasted('완성 영상을 삭제했어요.');
  await countOf('.video-card').toBe(4);

  // Of a filtered list, only what it shows.
  await press('[data-completed-type="ranking"]');
  await countOf('.video-card').toBe(1);
  await press('[data-action="clear-saved-videos"]');
  await press('[data-action="confirm-clear-saved-videos"]');
  await toasted('완성 영상 1개를 비웠어요.');
  await countOf('[data-action="clear-saved-videos"]').toBe(0);
  // Videos 1, 4 and 5 are left: 3 was deleted alone, and 2 was the only one under the filter.
  expect(await names()).toHaveLength(3);
});

test('each video reopens in the tool that made it, and the viewer comes back after its edit', async () => {
  await openWith(3);
  await press('[data-saved-video-replan="1"]');
  // Video 1 is a clip and goes to the batch maker, together with the source film of its job.
  await expect.poll(() => openShortsBatch.mock.lastCall).toMatchObject([{ replanning: true, count: 1, source: film }]);
  await press('[data-saved-video-captions="2"]');
  await toasted('원본 초안의 순위 이름과 한 줄 설명을 수정하세요.');
  await press('[data-saved-video-edit="3"]');
  await says('#sheet[open]', '원본 편집 작업을 찾지 못했어요');
  host.closeSheet();

  await press('[data-saved-video="1"]');
  await press('[data-viewer-action="2"]');
  await expect.poll(() => openShortsBatch.mock.lastCall).toMatchObject([{ editClipId: 'talk-0', editCaptions: true }]);
  // Leaving for another page comes first, as the viewer must stay closed then. The other order
  // would find it open from the round before.
  for (const navigatedAway of [true, false]) {
    openShortsBatch.mock.lastCall?.[0].onPanelClose?.({ navigatedAway });
    await countOf('.video-viewer[open]').toBe(navigatedAway ? 0 : 1);
  }
});

test('an original is played or missed, and its link is saved', async () => {
  await openWith(3);
  await press('[data-saved-video-original="3"]');
  await says('#sheet[open]', '연결된 원본 기록을 찾지 못했어요.');
  host.closeSheet();
  await new Promise(requestAnimationFrame);
  await press('[data-saved-video-original="1"]');
  await press('[data-original-inspect="play"]');
  await says('.video-viewer h2', '원본 · talk.mp4');
  (await shown<HTMLDialogElement>('.video-viewer')).close();
  // The job is still known but its source is gone, so only the link to the original remains.
  rooms.batch = { listBatches, loadBatchSource: async () => undefined };
  await press('[data-original-inspect="play"]');
  await toasted('폰에 보관된 원본을 찾지 못했어요. 유튜브 원본 링크를 확인해주세요.');
  await press('[data-original-inspect="bookmark"]');
  await says('#main', '보관한 유튜브 링크 1개');
});

test('a short from the editor opens as it was made, leads to its original, and brings its texts to the upload step', async () => {
  const made = await host.saveProjectWithVideo(project({ title: '시장', headline: '만 원의 장보기' }), film);
  await storeFilm(made, '3');
  // The project goes on to another part, from 20 to 30. The finished file must still open as it
  // was made, hence apart from the project.
  host.saveProject({ ...made, start: 20, end: 30, headline: '다음 편' });
  await openWith(3);
  const short = await opened('만 원의 장보기');
  expect(short?.isApart).toBe(true);
  const edited = { ...made, headline: '오천 원의 장보기' };
  await short?.store(edited);
  // Edits stay with this file until the device has a newer one of them.
  const newer = await storeFilm(edited);
  await opened('오천 원의 장보기');
  // Now the device has it as video 2. The edit belongs there, and video 3 shows its own headline
  // again.
  await storeFilm(edited, '2', newer);
  await opened('만 원의 장보기');
  // What is edited after it was saved is stored with the newer one.
  short?.follow(newer);
  await short?.store({ ...edited, headline: '천 원의 장보기' });
  await opened('천 원의 장보기', '2');
  await opened('만 원의 장보기');
  await deleteSavedVideo('2');
  // With the newer file gone, video 3 takes back the edit that had passed to it, but not the one
  // made later for video 2.
  await opened('오천 원의 장보기');
  // What its project shows after a while on another short is no edit of this one.
  host.saveProject(made);
  const again = await opened('오천 원의 장보기');
  // Made much longer it stays this one, also where a film of that was never saved.
  const longer = { ...made, end: made.start + 3 * (made.end - made.start), headline: '긴 장보기' };
  await again?.store(longer);
  await storeFilm(longer);
  await opened('긴 장보기');
  // Nor is the other part on which its editor has gone on, once that has a film.
  const other = { ...made, start: 40, end: 50, headline: '다른 부분' };
  await again?.store(other);
  await opened('다른 부분');
  await storeFilm(other);
  // Unlike the longer version, another part with a film of its own ends the tie even when that
  // film is not on the device.
  await opened('만 원의 장보기');
  await press('[data-saved-video-original="3"]');
  await press('[data-original-inspect="play"]');
  await says('.video-viewer h2', '원본 · 시장');
  (await shown<HTMLDialogElement>('.video-viewer')).close();
  host.closeSheet();
  await press('[data-saved-video-upload="3"]');
  await expect.poll(() => sendToUpload.mock.lastCall).toMatchObject([{ project: { headline: '만 원의 장보기' } }]);
});

test('a short opens as its project was corrected last, until that goes on to another one', async () => {
  const made = await host.saveProjectWithVideo(project({ headline: '첫 제목' }), film);
  await storeFilm(made, '3');
  await openWith(3);
  // Saves the project and also records its state as work. A bare saveProject, as used further
  // down, does only the first.
  const edit = async (edited: Project) => {
    const stored = host.saveProject(edited);
    await storeWork(stored);
    return stored;
  };
  // One second longer and with a new headline, which still counts as the same short.
  const correct = (headline: string) => edit({ ...made, end: made.end + 1, headline });
  // A small part of a long short is another one.
  const part = await edit({ ...made, start: 2, end: 6, headline: '한 부분' });
  // The project is on the small part now, so video 3 opens with its own state and apart from the
  // project.
  expect((await opened('첫 제목'))?.isApart).toBe(true);
  await correct('둘째 제목');
  const short = await opened('둘째 제목');
  expect(short?.isApart).toBe(false);
  // One that is made of that part apart from the project doesn't have what is corrected in the long one.
  await storeFilm(part, '1');
  await short?.store(made);
  const latest = await correct('셋째 제목');
  expect((await opened('셋째 제목'))?.isApart).toBe(false);
  // Its next short gets another template before the editor opens.
  host.saveProject({ ...latest, style: 'kinetic', headline: '견본 제목' });
  // The correction made before the new template is kept, but the project itself has moved on, so
  // the short is apart.
  expect((await opened('셋째 제목'))?.isApart).toBe(true);
  const newer = await storeFilm(latest);
  await opened('셋째 제목');
  // The newer film reaches the device as video 2. The fourth headline goes there, and video 3
  // falls back to its first.
  await storeFilm(latest, '2', newer);
  await correct('넷째 제목');
  await opened('넷째 제목', '2');
  await opened('첫 제목');
  await short?.store({ ...made, start: 20, end: 30, headline: '다음 편' });
  await edit({ ...made, start: 20, end: 30, headline: '다음 편' });
  // The project is on the part from 20 to 30, so video 2 shows the headline with which its film
  // was made, not the fourth.
  await opened('셋째 제목', '2');
  // Once that has its film, the project comes back with what it was given there.
  await storeFilm({ ...made, start: 20, end: 30 });
  await correct('다음 편의 제목');
  // Coming back to the first part does not tie the project to video 2 again: the headline was
  // given for the next one.
  await opened('셋째 제목', '2');
});

test('a copy goes where the creator wants it, and the answer for a lost file is no video', async () => {
  await openWith(1);
  const choose = async (mode: string) => {
    await press('[data-saved-video-download="1"]');
    await press(`[data-download-mode="${mode}"]`);
  };
  // Cancelling the choice of a folder is no failure: the sheet closes and no message appears.
  phone.script('DeviceVideoLibrary', 'saveToFolder', () => ({ cancelled: true }));
  await choose('folder');
  await countOf('#sheet[open]').toBe(0);
  expect(toasts).toEqual([]);
  await choose('downloads');
  await toasted('파일 앱 → 다운로드 → kovimbra에 저장했어요.');
  await countOf('.video-card').toBe(2);

  // Fetch does not reject for status 404, so the text of the answer could pass for a video if
  // nobody looked at the status.
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('Not found', { status: 404 }));
  await press('[data-saved-video-upload="1"]');
  await toasted('완성 영상 파일을 읽지 못했어요. 저장영상보기에서 재생되는지 확인해주세요.');
  await choose('downloads');
  await toasted('영상 파일을 읽지 못했어요.');
  // The copy lost the digits before its name, and neither failed attempt added a file.
  expect(await names()).toEqual(['1.mp4', '1700000000001-1.mp4']);
});

test('the pick sheet knows the library as it is, and a clip brings its texts to the upload step', async () => {
  await openWith(2);
  // Both changes happen after the tab has loaded its list, so the sheet can only be right if it
  // reads the library itself.
  await deleteSavedVideo('2');
  await addSavedVideo(film, '방금.mp4');
  pressAction('upload-pick-saved');
  await says('#sheet[open]', '완성된 영상 (2개)');
  expect(textOf('[data-upload-choose-saved]')).toContain('방금.mp4');
  await press('[data-upload-choose-saved="1"]');
  await toasted('‘1’ 영상을 업로드 대상으로 선택했어요.');
  // The headline comes from the clip in the job, found by the video's ID 1.
  expect(sendToUpload.mock.lastCall).toMatchObject([
    { kind: 'video', name: '1', project: { headline: 'talk의 제목', exportId: '1', title: '1' } },
  ]);
});

test('the calendar opens on the post of a video, or on a new one', async () => {
  // The post names video 1, so the calendar opens that post. Video 2 has none and is handed over
  // as media for a new one.
  const post = { id: 'post', day: '2027-01-02', stage: '게시', media: { kind: 'export', id: '1', name: '' } };
  const openCreator = vi.fn();
  rooms.creator = {
    openCreator,
    readCreatorData: () => ({ version: 1, channels: [], metrics: [], posts: [post as CreatorPost] }),
  };
  await openWith(2);
  expect(textOf('[data-card="1"]')).toContain('🟢 올린 것 · 2027-01-02');
  await press('[data-saved-video-calendar="1"]');
  await press('[data-saved-video-calendar="2"]');
  await expect.poll(() => openCreator.mock.calls).toMatchObject([[{ editPost: 'post' }], [{ media: { id: '2' } }]]);
});

test('a video that a camera has named takes its headline along to the calendar', async () => {
  const openCreator = vi.fn();
  rooms.creator = { openCreator, readCreatorData: () => ({ version: 1, channels: [], metrics: [], posts: [] }) };
  // Added first, so the phone gives it ID 1 and with it the clip of the job. The call below adds
  // no more videos.
  await addSavedVideo(film, 'IMG_4711.mp4');
  await openWith(0);
  await press('[data-saved-video-calendar="1"]');
  await expect
    .poll(() => openCreator.mock.calls)
    .toMatchObject([[{ media: { name: 'IMG_4711.mp4', headline: 'talk의 제목' } }]]);
});

test('a folder import keeps the videos, each with a project, and loads the list once', async () => {
  await services.openSavedSources('links');
  // Two of the four are real films. One has signs in its name that become underscores, the other
  // has no extension and decomposed letters, and gets its type from the blob passed as options.
  willChoose(
    new File([film], 'a:b?.MKV'),
    new File(['text'], 'notes.txt'),
    new File(['text'], 'notes.mp4'),
    new File([film], '바다'.normalize('NFD'), film),
  );
  await press('[data-action="saved-import-folder-video"]');
  await expect
    .poll(() => toasts.slice(1))
    .toEqual([
      '내 폴더 영상 2개를 저장영상 목록에 불러왔어요.',
      expect.stringMatching(/^2개는 불러오지 못했어요\. 이 브라우저에서 영상을 재생할 수 없어요/),
    ]);
  await countOf('[data-saved-video]').toBe(2);
  // The film without an extension is stored as mp4, and the one added last comes first.
  expect(await names()).toEqual(['바다.mp4', 'a_b_.MKV']);
  expect(host.projects()).toMatchObject([{ title: '바다', style: 'kinetic' }, { title: 'a_b_' }]);
  await press('[data-saved-video-edit]');
  await expect.poll(() => vi.mocked(host.launchEditor).mock.lastCall?.[0]).toMatchObject({ title: '바다' });
  // One load for the whole import, not one for each file.
  expect(listBatches).toHaveBeenCalledTimes(1);
});
