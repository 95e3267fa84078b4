/*
 * Drives the whole workflow room through its controls and services on a simulated phone, and
 * checks what the creator sees, what the draft holds and what lies on the device. The phone is
 * installed first and the app's modules are imported after it, so their order at the top matters.
 * Each test opens a page with `openWorkflow`, hands over a video through `sendToUpload`,
 * `syncWorkflowOutput` or `onOutput`, then presses and types as a creator would. Tests that need
 * another answer from the phone script one operation and take the script away again. The file
 * names and clip names differ between tests that count saved videos, because the filters go by
 * name.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { installPhone, PhoneError } from '../../simulator/phone/install';
import type { BatchServices } from '../model/neighbours';
import type { OutputProject } from '../model/video-hand-over';
import noLength from '../render/recording/test-sources/no-length.webm?url';
import type { WorkflowHost } from './core/workflow-host';

/**
 * Static imports are evaluated before this call, so the modules that need the phone in place are
 * loaded with `await import` below it. Moving one of them up to the static imports would run it
 * without the phone.
 */
const phone = installPhone({ downloadSeconds: 0.05 });
const { action, openWorkflow, original, VIDEO_A, VIDEO_B, videoFile } = await import('./testing');
const { deleteSavedVideo, listSavedVideos } = await import('../bridge/output');
const { newEditorOutput, outputProject } = await import('../editor/export/output-data');
const { latestEditorOutput, outputOfExport, storeEditorOutput } = await import('../editor/export/outputs');
const { changeDraft, workflowDraft } = await import('./core/draft');
const { ensureAutoUploadCopy } = await import('./upload/copy-writer');

const TITLE = '#youtube-upload-title';
const STATUS = '#upload-copy-status';
const WRITTEN = 'AI가 작성했어요. 이름·숫자와 내용을 확인한 뒤 복사하세요.';

/**
 * Has no id of its own: a test that needs to tell one short from another spreads this and adds
 * `id`, `shortId` or `exportId`.
 */
const short = { headline: '김치찌개 끓이는 법', caption: '묵은 김치를 먼저 볶아요', start: 0, end: 5 };
/**
 * The `exportId` is what makes two of these the same video: `saved('7')` builds a new object and
 * file at each call, yet the tests below expect it to find the same texts again.
 */
const saved = (exportId: string) =>
  ({ kind: 'video', file: videoFile('video/webm'), name: '찌개', project: { ...short, exportId } }) as const;

/** Holds every answer of the model back until it is let through. */
function slowModel() {
  // One gate serves all calls. Once it's open it stays open, so later calls go straight on to the
  // real answer.
  const gate = Promise.withResolvers<void>();
  const asked = vi.fn();
  const stop = phone.script('OnDeviceLlm', 'generate', async (_, real) => {
    // Counted before the wait, so a test can tell that a request is under way while its answer is
    // still held.
    asked();
    await gate.promise;
    return real();
  });
  // Runs for a failed test too. The gate opens before the script goes, so no held request stays
  // pending after its test.
  onTestFinished(() => {
    gate.resolve();
    stop();
  });
  return { asked, answer: gate.resolve };
}

test('a finished video gets its texts once, and each language its own', async () => {
  const { host, services, press, text, value } = openWorkflow('home');
  // The batch that the video came from must travel along: `fromBatchId: 'job'` comes out as
  // `returnBatchId: 'job'` in the navigation.
  await services.callbacks.onOutput(videoFile(), '찌개.mp4', { ...short, fromBatchId: 'job' });
  expect(host.navigate).toHaveBeenCalledWith('upload', { returnTo: { returnBatchId: 'job' } });
  await expect.poll(() => text(STATUS)).toBe(WRITTEN);
  const korean = value(TITLE);
  expect(korean).toMatch(/[가-힣]/);

  await press('[data-upload-lang="en"]');
  // The pattern wants at least one character and no Hangul, so neither an empty field nor the
  // Korean title that stood there before can pass.
  await expect.poll(() => value(TITLE)).toMatch(/^[^가-힣]+$/);
  await press('[data-upload-lang="ko"]');
  // Going back shows the very title from before, at once and with an empty status; a fresh write
  // would have announced itself there.
  expect([value(TITLE), text(STATUS)]).toEqual([korean, '']);
  await press('[data-upload-copy="title"]');
  expect(phone.clipboard).toBe(korean);
  // A blob without a video type is refused with a message for the creator.
  await expect(services.callbacks.onOutput(new Blob(['x']), 'x', {})).rejects.toThrow('완성한 영상 파일이 필요해요.');
});

test('typing wins over a write, and a cancelled write leaves the texts', async () => {
  const { asked, answer } = slowModel();
  const { services, press, enter, text, value } = openWorkflow('home');
  await services.sendToUpload(saved('7'));
  // Waiting for the request makes sure that the cancel meets a running write and not one that has
  // yet to begin.
  await expect.poll(() => asked).toHaveBeenCalledOnce();
  await press(action('upload-copy-cancel'));
  await expect.poll(() => text(STATUS)).toBe('문구 생성을 중지했어요. 기존 문구는 유지됩니다.');

  // Kept as a promise, because the write can't finish before the gate opens, and the typing has to
  // happen in between.
  const writing = press(action('upload-copy-ai'));
  await expect.poll(() => text(action('upload-copy-ai'))).toBe('AI 작성 중…');
  await enter(TITLE, '내 제목');
  // Lets go of every call that waits at the gate, the cancelled one included, so a late answer to
  // that one has its chance to do harm as well.
  answer();
  await writing;
  expect([text(STATUS), value(TITLE)]).toEqual([
    '작성 중 직접 수정한 문구를 유지했어요. 필요하면 다시 작성해주세요.',
    '내 제목',
  ]);
});

test('a saved video that is chosen on the shown step is written once; typed texts are never written over', async () => {
  const { asked, answer } = slowModel();
  // With the gate open from the start, the slow model only counts how often it's asked.
  answer();
  const { host, services, press, text, value } = openWorkflow('upload');
  // No video has been chosen yet, so the automatic write has nothing to write about and must not
  // ask the model.
  await ensureAutoUploadCopy(host as unknown as WorkflowHost);
  expect(asked).not.toHaveBeenCalled();
  // Choosing the same video again asks once more, as its texts are still the model's own: one
  // request after the first round, two after the second.
  for (const writes of [1, 2]) {
    await services.sendToUpload(saved('7'));
    await expect.poll(() => text(STATUS)).toBe(WRITTEN);
    expect(asked).toHaveBeenCalledTimes(writes);
  }
  // The break between the lines becomes one space, which gives 4 + 95 = 99 UTF-16 units. The emoji
  // takes two more and would make 101, so it's left out whole and not cut through its middle.
  phone.clipboard = `첫 줄\r\n\r\n${'가'.repeat(95)}😀`;
  await press('[data-upload-paste="title"]');
  // The same video as in the loop, but its title now comes from the creator, so this time it has
  // to survive the choice.
  await services.sendToUpload(saved('7'));
  expect([value(TITLE), text(action('upload-copy-ai'))]).toEqual([`첫 줄 ${'가'.repeat(95)}`, 'AI로 다시 작성']);
});

test('a new take of a short begins with what the creator typed for the last one, and no other short does', async () => {
  const { services, enter, value } = openWorkflow('upload');
  await services.syncWorkflowOutput(videoFile(), '찌개', { ...short, id: 'p' });
  await enter(TITLE, '내가 쓴 제목');
  // Another project is another short, and so is a second short of the same project: `p` with
  // `shortId: 'second'` isn't `p` alone.
  for (const other of [{ id: 'q' }, { id: 'p', shortId: 'second' }]) {
    await services.syncWorkflowOutput(videoFile(), '된장국', { ...short, ...other });
    expect(value(TITLE)).toBe('');
  }
  // Both the file and its name are new here. Only the project's id ties this take to the typed
  // title.
  await services.syncWorkflowOutput(videoFile(), '고친 찌개', { ...short, id: 'p' });
  expect(value(TITLE)).toBe('내가 쓴 제목');
});

// Each has its own video: the texts of one may still be on their way to the disk when the next begins.
const firstShorts: [kind: string, videoId: string, OutputProject][] = [
  ['short', VIDEO_A, { id: 'first' }],
  ['batch clip', 'ccccccccccc', { id: 'clip 1', sourceProjectId: 'first' }],
];

test.each(firstShorts)(
  'what was typed for a chosen video, in any language, belongs to its first %s only',
  async (_, videoId, first) => {
    const { host, services, press, enter, value } = openWorkflow('upload');
    // The texts are typed while there's only a link, before any short exists that they could
    // belong to.
    await services.sendToUpload({ kind: 'link', link: { id: videoId, title: '김치찌개' } });
    await enter(TITLE, '고친 제목');
    await press('[data-upload-lang="ja"]');
    await enter(TITLE, '直した題名');
    await press('[data-upload-lang="ko"]');

    // Reading a title means handing over that short, so each call also changes which video the
    // page shows. The order of the calls below is part of the test.
    const titleOf = async (project: OutputProject) => {
      await services.syncWorkflowOutput(videoFile(), '찌개', { ...short, ...project });
      return value(TITLE);
    };
    // The first file that was connected is the wrong one, and no short was made of it.
    for (const id of ['wrong', 'first', 'again']) host.saveProject(original(id, { sourceYoutubeId: videoId }));
    // An original of another video: its short must not pick up texts that were typed for
    // `videoId`.
    host.saveProject(original('other', { sourceYoutubeId: VIDEO_B }));
    expect(await titleOf({ id: 'other' })).toBe('');
    // A second short comes before the first one here. It gets nothing, and it must not use up the
    // texts either, as the next line still finds them.
    expect(await titleOf({ id: 'first', shortId: 'second' })).toBe('');
    // From here on the texts have their owner. The Japanese title has to come along with the
    // Korean one, though only Korean is shown at this moment.
    expect(await titleOf(first)).toBe('고친 제목');
    await press('[data-upload-lang="ja"]');
    expect(value(TITLE)).toBe('直した題名');
    await press('[data-upload-lang="ko"]');
    // Neither another original of the same video nor another clip of the same original gets the
    // texts once the first short has them.
    expect(await titleOf({ id: 'again' })).toBe('');
    expect(await titleOf({ id: 'clip 2', sourceProjectId: 'first' })).toBe('');
    expect(await titleOf(first)).toBe('고친 제목');
  },
);

test('what the creator typed for a video is there for each channel that has no texts of its own yet', async () => {
  const { services, enter, value } = openWorkflow('upload');
  const titleFor = async (channelHandle: string) => {
    // The channel is set before the video is sent, since the texts that are looked up depend on
    // both.
    await changeDraft({ channelHandle });
    await services.sendToUpload(saved('before-channels'));
    return value(TITLE);
  };
  await titleFor('');
  await enter(TITLE, '채널보다 먼저');
  // This channel has no texts for the video yet, so it begins with those that were typed while no
  // channel was set.
  expect(await titleFor('@first')).toBe('채널보다 먼저');
  await enter(TITLE, '첫 채널의 제목');
  await titleFor('@second');
  await enter(TITLE, '둘째 채널의 제목');
  // What was typed for the second channel must leave the first one's title alone.
  expect(await titleFor('@first')).toBe('첫 채널의 제목');
});

test('a saved link takes the output’s place, with its own original and without the last video’s texts', async () => {
  const projects = [original('b', { sourceYoutubeId: VIDEO_B })];
  const { services, text } = openWorkflow('upload', { draft: { id: VIDEO_A, headline: 'A 제목' }, projects });
  await services.syncWorkflowOutput(videoFile(), '찌개.mp4');
  await services.sendToUpload({ kind: 'link', link: { id: VIDEO_B, title: '된장국 끓이기' } });
  // The original is found by its `sourceYoutubeId`, which gives project `b`. The headline of the
  // former video is emptied, as it would otherwise end up on the new one.
  expect(workflowDraft()).toMatchObject({ id: VIDEO_B, projectId: 'b', headline: '' });
  expect(text('main')).toContain('선택된 영상: 된장국 끓이기');
  await expect.poll(() => text(STATUS)).toBe(WRITTEN);
});

test('both saves name the file by its type, and a closed folder picker says nothing', async () => {
  const { services, press, toasts } = openWorkflow('home');
  // The name has a dot in `1.5` that could pass for an extension, and the type carries a codec.
  // The expected name still ends in plain `.webm`.
  await services.syncWorkflowOutput(videoFile('video/webm;codecs=vp9'), '찌개 1.5배속');
  await press(action('workflow-save-output'));
  // The second press finds the video saved already: the phone lists one file, and the list of save
  // calls below has no entry for it.
  await press(action('workflow-save-output'));
  expect((await listSavedVideos()).videos).toHaveLength(1);
  // Drops the message of the second press, so the list at the end holds one message for each kind
  // of save.
  toasts.pop();
  await press(action('workflow-save-folder'));
  const saves = phone.calls.filter(
    ({ plugin, operation }) => plugin === 'DeviceVideoLibrary' && /^save/.test(operation),
  );
  // One call for the library and one for the folder, in that order, and each has the full name.
  expect(saves.map(call => JSON.stringify(call).includes('찌개 1.5배속.webm'))).toEqual([true, true]);
  // A cancelled picker is a normal answer and not an error, so the messages stay as they were.
  onTestFinished(phone.script('DeviceVideoLibrary', 'saveToFolder', async () => ({ cancelled: true })));
  await press(action('workflow-save-folder'));
  expect(toasts).toEqual(['파일 앱 → 다운로드 → kovimbra에 저장했어요.', '선택한 폰 폴더에 영상을 저장했어요.']);
});

test('a short that is saved in the last step has its work and its texts, also when it is saved again', async () => {
  const made = original('market', { headline: '만 원의 장보기' });
  const output = newEditorOutput(made, { kind: 'project', projectId: made.id }, videoFile(), '시장.mp4', 5);
  // The editor's output is stored before the video is handed over, so that the save has a record
  // it can tie the file to.
  await storeEditorOutput(output);
  const { services, press, enter, text, value } = openWorkflow('upload');
  await services.callbacks.onOutput(output.blob, output.name, outputProject(output));
  await press('[data-upload-lang="en"]');
  await expect.poll(() => text(STATUS)).toBe(WRITTEN);
  const english = value(TITLE);
  await press('[data-upload-lang="ko"]');
  await enter(TITLE, '시장 제목');
  // Collects the ids of both rounds. A size of 2 in the second round proves that the deleted file
  // was replaced by a new one and its id not used again.
  const files = new Set<string>();
  for (const round of [1, 2]) {
    await press(action('workflow-save-output'));
    await press(action('workflow-save-output'));
    // The second press must not make a copy, so `others` has to be empty in each round.
    const [video, ...others] = (await listSavedVideos()).videos.filter(({ name }) => name.endsWith('시장.mp4'));
    if (!video) throw new Error('The video is not on the phone.');
    files.add(video.id);
    expect([files.size, others]).toEqual([round, []]);
    // The link works from both ends: the file's id leads to the editor's output, and the latest
    // output of the owner knows that it's saved and linked.
    expect(await outputOfExport(video.id)).toMatchObject({ id: output.id });
    expect(await latestEditorOutput(output.owner)).toMatchObject({ saved: true, linked: true });
    await press('[data-upload-lang="en"]');
    expect([value(TITLE), text(STATUS)]).toEqual([english, '']);
    await press('[data-upload-lang="ko"]');

    // Another video comes in between, so the title below has to be looked up and can't simply have
    // stayed in the field.
    await services.sendToUpload(saved('7'));
    expect(value(TITLE)).not.toBe('시장 제목');
    // Leaves just the file's id in the project. That alone must lead back to what was typed before
    // the file existed.
    await services.sendToUpload({ ...saved(video.id), project: { exportId: video.id } });
    expect(value(TITLE)).toBe('시장 제목');
    // The output still names its file when that is deleted. In the next round the save has to
    // notice that the file is gone and write it anew.
    await services.syncWorkflowOutput(output.blob, output.name, { ...outputProject(output), exportId: video.id });
    await deleteSavedVideo(video.id);
  }
});

test('a short whose tool can record nothing on a full device is saved all the same, and once', async () => {
  const saveStoredClip = vi.fn<BatchServices['saveStoredClip']>(async (_, write) => {
    return (await write(videoFile(), '꽉 찬 기기.mp4', { details: true, requestId: 'clip' })).media;
  });
  // Only the first call is refused, and before `write` is called; later calls go through the mock
  // above and do write.
  saveStoredClip.mockRejectedValueOnce(new DOMException('full', 'QuotaExceededError'));
  const { services, press, toasts } = openWorkflow('upload', { rooms: { batch: { saveStoredClip } } });
  const record = { tool: 'batch', batchId: 'job', clipId: 'clip' } as const;
  await services.callbacks.onOutput(videoFile(), '꽉 찬 기기.mp4', { ...short, record });
  // In the first round the tool can't record the clip, and the video is saved without it. In the
  // second the tool works again, and there must still be one file.
  for (const _ of ['full', 'with room again']) {
    await press(action('workflow-save-output'));
    expect(toasts.pop()).toBe('파일 앱 → 다운로드 → kovimbra에 저장했어요.');
    const { videos } = await listSavedVideos();
    expect(videos.filter(({ name }) => name.endsWith('꽉 찬 기기.mp4'))).toHaveLength(1);
  }
});

test('a batch short that was changed since is saved once, also after a broken save, and the batch room is told of its file', async () => {
  // `saveStoredClip` answers with nothing and never calls `write`, so the file has to be saved
  // without the batch room's help.
  const [saveStoredClip, noteClipFile] = [vi.fn(async () => undefined), vi.fn(async () => undefined)];
  const { services, press, toasts } = openWorkflow('upload', { rooms: { batch: { saveStoredClip, noteClipFile } } });
  const record = { tool: 'batch', batchId: 'job', clipId: 'clip' } as const;
  await services.callbacks.onOutput(videoFile(), '고치기 전.mp4', { ...short, record });
  // The real save runs first and is turned into a failure afterwards: the file is on the phone,
  // but the app is told that it isn't.
  const mend = phone.script('DeviceVideoLibrary', 'save', (_, real) => real().then(() => Promise.reject(new Error())));
  await press(action('workflow-save-output'));
  mend();
  expect([toasts.length, noteClipFile.mock.calls.length]).toEqual([1, 0]);
  // The second attempt must end with one file, although the broken one had already left its own
  // behind.
  await press(action('workflow-save-output'));
  const files = (await listSavedVideos()).videos.filter(({ name }) => name.endsWith('고치기 전.mp4'));
  expect(files).toHaveLength(1);
  // The batch room hears of the file once, after the save that worked, and with the id that the
  // phone lists.
  expect(noteClipFile).toHaveBeenCalledExactlyOnceWith(record, expect.objectContaining({ id: files[0]?.id }));
});

test('the my-channel sheet asks the site for the name, and does without when that fails', async () => {
  const discovery = { purgeOwnFollowedChannels: vi.fn() };
  const { services, press, enter, text, toasts } = openWorkflow('channel-connect', { rooms: { discovery } });
  // The name is emptied each time, so the one that shows up later can't be what was typed.
  const save = async (input: string) => {
    await press(action('workflow-open-my-channel-sheet'));
    await enter('#my-channel-handle', input);
    await enter('#my-channel-name', '');
    await press(action('workflow-save-my-channel-sheet'));
  };
  // This form of address holds neither a handle nor a channel id. The refusal appears in the
  // page's status and not as a toast, which is why one toast is expected below.
  await save('https://www.youtube.com/c/name');
  expect(text('#my-channel .status')).toBe('내 유튜브 @채널핸들 또는 채널 주소를 입력해주세요.');
  await save('@slow-kitchen');
  expect(toasts).toEqual(["✅ 내 채널을 '느린 부엌' (@slow-kitchen)로 설정했어요!"]);
  expect(services.isMyChannelEntry({ id: workflowDraft().channelId })).toBe(true);
  expect(discovery.purgeOwnFollowedChannels).toHaveBeenCalled();

  onTestFinished(phone.script('ChannelFeeds', 'resolveChannel', () => Promise.reject(new PhoneError('없어요.'))));
  await save(`https://www.youtube.com/channel/UC${'x'.repeat(16)}abcdef`);
  expect(workflowDraft().channelHandle).toBe('@channel-abcdef');
});

test('the channel page: a new channel inherits nothing, and removing the chosen entry lets go of it', async () => {
  const { host, press, enter, text } = openWorkflow('channel-connect');
  await press(action('workflow-restore-yt-channels'));
  await press('[data-workflow-yt-preset="japan"]');
  // The order matters: the first channel has an account and the second has none, so an inherited
  // one would show up in the second round.
  for (const [entry, handle, account] of [
    [`UC${'x'.repeat(16)}abcdef`, '@channel-abcdef', 'me@example.com'],
    ['요리왕', '@요리왕', ''],
  ] as const) {
    await enter('#workflow-channel-handle', entry);
    if (account) await enter('#workflow-channel-account', account);
    // Draws the page again between typing and saving, which must not lose what stands in the
    // fields.
    host.render();
    await press(action('workflow-save-channel'));
    const channelUrl = `https://www.youtube.com/${handle}`;
    const channel = { channelHandle: handle, channelName: handle, channelUrl, channelAccount: account };
    expect(workflowDraft()).toMatchObject(channel);
  }
  // Another channel is still in the list, but it isn't chosen in place of the removed one: the
  // page says that none is selected.
  await press('[data-workflow-yt-remove="custom-요리왕"]');
  await press('[data-confirm-yt-remove]');
  expect(text('main')).toContain('현재 선택된 내 채널 · 미선택');

  // Choosing the platform leads on to the upload step, so the test has to go back before it can
  // save an account.
  await press('[data-workflow-platform="instagram"]');
  expect(host.route()).toBe('upload');
  host.navigate('channel-connect');
  for (const handle of ['first', 'second']) {
    await enter('#workflow-instagram-handle', handle);
    await press(action('workflow-save-social'));
  }
  expect(workflowDraft().instagramUrl).toBe('https://www.instagram.com/second/');
  await press('[data-workflow-social-remove="instagram-second"]');
  await press('[data-confirm-social-remove]');
  // Unlike the channels above, a removed account hands over to the one that is left.
  expect(workflowDraft().instagramHandle).toBe('@first');
});

test('the badge finds the length of a file that states none, and leaves its player at the start', async () => {
  const file = await (await fetch(noLength)).blob();
  const { services, text } = openWorkflow('upload');
  await services.syncWorkflowOutput(file, '남의 영상');
  // The length isn't known when the page is drawn, so the badge fills in later and the test has to
  // poll.
  await expect.poll(() => text('[data-workflow-output-duration]')).toMatch(/재생 길이 \d초/);
  // Finding the length may move the player, and the creator should still see the video from its
  // beginning.
  expect(document.querySelector('video')?.currentTime).toBe(0);
});
