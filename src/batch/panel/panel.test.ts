/*
 * Drives the panel through whole productions and checks what a creator would find afterwards: the
 * stored job, the files in the phone's library, the calls to the opener and the shown markup.
 * `record` decides how a recording ends, and `openEditor` catches the project and the context with
 * which a test then acts as the editor. The phone is installed before the app's modules are
 * imported, and again before each test. Where the number of jobs matters, it is compared with a
 * count taken earlier in the same test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { installPhone } from '../../../simulator/phone/install';
import { clipAddress } from '../../../simulator/site/clips';
import { featured } from '../../../simulator/site/featured';
import type { EditorContext } from '../../editor/core/context';
import type { BatchSession } from '../../model/batch-job';
import type { Route } from '../../model/navigation';
import type { CreatorServices, Neighbours } from '../../model/neighbours';
import type { Project } from '../../model/project';
import type { ReceiveVideo } from '../../model/video-hand-over';
import type { RenderOptions } from '../../render/recording/video-renderer';
import { abortError, pause, raceAbort } from '../../shared/abort';
import { partOf } from '../../shared/html';
import type { RoomHost } from '../../shared/room';
import { claim } from '../../shared/window-lock';

// The panel inside the simulated phone. Only the recording, which takes real time, and the editor are stood in for.

const { record, openEditor } = vi.hoisted(() => ({
  record: vi.fn<(clip: Project, options: RenderOptions) => Promise<unknown>>(),
  openEditor: vi.fn(async (_project: Project, _context: EditorContext) => ({})),
}));
// Vitest lifts these mocks above the imports, which is why the functions they use come from
// `vi.hoisted`.
vi.mock('../../editor/session', () => ({ openEditor }));
// Waits for `record` first, so a rejection or an endless promise there acts as that of the
// recording. What it resolves to is dropped: `mockResolvedValueOnce(0)` merely means that one
// recording succeeds.
vi.mock('../../render/recording/video-renderer', () => ({
  async renderVideo(_: Blob, clip: Project, options: RenderOptions) {
    // A copy keeps the clip as it was at this moment; the assertions would otherwise see later
    // changes to the same object.
    await record(structuredClone(clip), options);
    return { blob: await (await fetch('/assets/sample.mp4')).blob(), poster: '', duration: 1 };
  },
}));

/**
 * The modules below are loaded by `await import`, because static imports would run before the
 * phone is there.
 */
let phone = installPhone();
const { enter, idle, openPanel, panel, press, pressAction, range, sampleVideo, shownJob, storedJob } = await import(
  '../testing'
);
const { listBatches, loadBatchOutput, markClipReview } = await import('../job/batch-store');
const { deleteSavedVideo, listSavedVideos, saveOutput } = await import('../../bridge/output');
const { batchRoom } = await import('../room');
const { newEditorOutput } = await import('../../editor/export/output-data');

beforeEach(() => {
  phone = installPhone();
  // Reset also throws away one-time answers that a test did not use up. `openEditor` is merely
  // cleared, which keeps its implementation.
  record.mockReset();
  openEditor.mockClear();
});

const talk = async () => (await fetch(clipAddress('talk'))).blob();
const statuses = async () => (await shownJob())?.clips.map(({ status }) => status);
/**
 * A recording without an end of its own: the inner promise never settles, so the abort signal
 * alone can finish it.
 */
const untilStopped = (_: Project, { signal }: RenderOptions) => raceAbort(signal, new Promise(() => {}));
/**
 * Three ranges that do not touch, one second each, whose production starts without a press.
 */
const threeRanges = async () => ({
  source: await sampleVideo(),
  manualClips: [range(0, 1), range(2, 3), range(4, 5)],
  autoCreate: true,
});

test('captions become three saved shorts in English, trimmed before they are translated; one is dubbed and taken back', async () => {
  const request = { youtubeId: featured.talk, outputLanguage: 'en', autoCreate: true } as const;
  const { started, toast } = openPanel({ source: await talk(), ...request });
  await started;
  expect(await shownJob()).toMatchObject({ asrEngine: 'youtube-subtitles-v1', production: { state: 'done' } });
  // Looks at the clips as they were handed to the recording, so it proves the order: silence
  // analysed and translation present beforehand. It also demands exactly three recordings.
  expect(record.mock.calls.map(([clip]) => [Boolean(clip.silenceAnalysis), clip.displayTranslation?.target])).toEqual(
    Array(3).fill([true, 'en']),
  );
  expect((await listSavedVideos()).videos).toHaveLength(3);

  // Read by the dubbing sheet as it opens; without it the sheet would fall back to another engine.
  localStorage.setItem('kovimbra-dubbing-voices-v1', '{"_engine":"ondevice"}');
  // One press is enough, since the sheet starts its first run by itself.
  await press('[data-batch-ko-dub]');
  await expect.poll(() => toast.mock.lastCall).toEqual(['한국어 더빙 영상을 만들어 저장했어요.']);
  expect(record.mock.lastCall?.[0]).toMatchObject({ dubbing: { mode: 'translated' } });
  expect(record.mock.lastCall?.[0].cuts).toBeUndefined();
  await press('[data-batch-ko-dub]');
  // The sheet has already begun another run. This button closes it, which aborts that run, and
  // then takes the dubbing back.
  panel().querySelector<HTMLElement>('[data-qdub="original"]')?.click();
  await expect.poll(() => toast.mock.lastCall).toEqual(['원본 소리로 되돌려 저장했어요.']);
  // Three files were made in turn; the two that were replaced are kept in the history.
  expect((await shownJob())?.clips[0]?.exportMediaHistory).toHaveLength(2);
});

test('without captions, stopped recognition goes on where it was, in the same job, also from another panel', async () => {
  // The second window is followed by what is said at its end.
  const isThird = (call: unknown) => /"start":50,"end":(?!52\.5)/.test(JSON.stringify(call));
  // Lets the same script hold the third window in the first half of the test and answer it in the
  // second.
  let isHeld = true;
  phone.script('AudioChunks', 'read', async (call, real) => {
    if (isHeld && isThird(call)) return new Promise(() => {});
    const sound = (await real()) as { pcm: string };
    // Silence after three seconds: the recogniser has words for no more, and would hear other speech again and again.
    const words = sound.pcm.slice(0, 128_000);
    // Replaces the rest with "A", which is zero in Base64, and keeps the padding so that the
    // length stays right. The 128,000 characters kept are 96,000 bytes.
    return { ...sound, pcm: words + sound.pcm.slice(words.length).replace(/[^=]/g, 'A') };
  });
  const before = (await listBatches()).length;
  const request = async () => ({ source: await talk(), youtubeId: featured.withoutCaptions, autoCreate: true });
  const { started } = openPanel(await request());
  await expect.poll(() => phone.calls.some(isThird)).toBe(true);
  await pressAction('stop-ai');
  await started;
  // The window that starts at 50 was never answered, so the progress ends where it begins.
  expect(await shownJob()).toMatchObject({ asrProcessedUntil: 50, production: { state: 'cancelled' } });

  isHeld = false;
  // Marks where the second panel's calls start, so that the search below cannot find a read of the
  // first one.
  const heard = phone.calls.length;
  await pressAction('close');
  // `request` is called again, so the job has to be recognised although its source is a new Blob.
  void openPanel(await request()).started;
  await expect.poll(async () => (await shownJob())?.transcriptComplete).toBe(true);
  await idle();
  const next = phone.calls.slice(heard).find(({ operation }) => operation === 'read');
  // What came before the window, to hear a sentence that was cut off.
  expect(next?.argument).toMatchObject({ start: 44.5, end: 50 });
  // One job more than before, not two: the second panel went on with the first one's.
  expect(await listBatches()).toHaveLength(before + 1);
});

test('a phone that cannot run the model says so before it hears the talk', async () => {
  // Lays the changed fields over the simulated phone's real answer, so the rest of it stays
  // plausible.
  const tell = (change: object) =>
    phone.script('OnDeviceLlm', 'modelInfo', async (_, real) => ({ ...((await real()) as object), ...change }));
  const { started } = openPanel({ source: await talk(), youtubeId: featured.withoutCaptions });
  await started;
  for (const [change, sentence] of [
    [{ supported: false }, '폰 AI 모델을 실행할 수 없어요.'],
    [{ installed: false, freeBytes: 0 }, '저장 공간이 부족해요.'],
  ] as const) {
    const restore = tell(change);
    await press('#batch-submit');
    await expect.poll(() => panel().querySelector('[role="alert"]')?.textContent).toContain(sentence);
    await idle();
    // Takes the script away before the next round, which is to see its own change alone.
    restore();
  }
  // Not a single stretch of sound was read, so the refusal came ahead of the recognition.
  expect(phone.calls.filter(({ operation }) => operation === 'read')).toEqual([]);
});

test('after a stop nothing is saved; while the page is hidden a run waits, and makes the interrupted clip anew', async () => {
  // The first recording succeeds and the second lasts until the stop.
  record.mockResolvedValueOnce(0).mockImplementationOnce(untilStopped);
  const { started } = openPanel(await threeRanges());
  // Waits for the second recording to begin; an earlier stop would leave the first clip
  // unfinished.
  await expect.poll(() => record.mock.calls.length).toBe(2);
  await pressAction('stop');
  await started;
  expect(await statuses()).toEqual(['done', 'waiting', 'waiting']);
  // One clip is done, yet its file has not reached the library, as the production was stopped
  // before that.
  expect((await listSavedVideos()).videos).toHaveLength(0);

  // The property cannot be assigned, so its getter is replaced, and the event is sent by hand.
  const hidden = vi.spyOn(document, 'hidden', 'get');
  const turn = (isHidden: boolean) => {
    hidden.mockReturnValue(isHidden);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  // Hides the page first and then breaks off, so the run finds the page hidden when it handles the
  // abort.
  record.mockImplementationOnce(async () => {
    turn(true);
    throw abortError('숨김');
  });
  const made = record.mock.calls.length;
  await pressAction('resume-output');
  // The count rises by one for the interrupted recording. It must still be the same after the
  // pause, which shows that the run waits instead of trying again while hidden.
  await expect.poll(() => record.mock.calls.length).toBe(made + 1);
  await pause(50);
  expect(record.mock.calls.length).toBe(made + 1);
  turn(false);
  hidden.mockRestore();
  // Three files, so the interrupted clip was made after all once the page was visible.
  await expect.poll(async () => (await listSavedVideos()).videos).toHaveLength(3);
  expect(await statuses()).toEqual(['done', 'done', 'done']);
});

test('closed during a recording, the job opens again at once; in another window it is refused', async () => {
  record.mockImplementationOnce(untilStopped);
  const first = openPanel(await threeRanges());
  await expect.poll(() => record.mock.calls.length).toBe(1);
  const batchId = (await shownJob())?.id;
  await pressAction('close');
  // Opened without waiting for the first panel's run to wind down, which is the moment under test.
  await openPanel({ batchId }).started;
  // Compares the complete list of calls, so a second notice of closing or a second toast would
  // fail.
  expect(first.onPanelClose.mock.calls).toEqual([[{ navigatedAway: false }]]);
  expect(first.toast.mock.calls).toEqual([[expect.stringContaining('제작을 중지했어요.')]]);
  expect(panel().textContent).toContain('제작을 멈췄어요');

  const other = await storedJob([{ status: 'rendering' }]);
  // Holding the job's lock plays the part of the other window. It is released once the panel has
  // made up its mind.
  const release = await claim(`batch-${other.id}`);
  await pressAction('close');
  const { started, toast } = openPanel({ batchId: other.id });
  await started;
  release();
  expect(toast).toHaveBeenCalledWith(expect.stringContaining('다른 창에서'));
  expect(panel().querySelector('.batch-card')).toBeNull();
});

test('a production that ended with the app stands where it was, and offers to go on', async () => {
  // Two states that an ended app leaves behind: a clip still marked as rendering, and a job whose
  // clips had not been chosen yet.
  const jobs = [await storedJob([{ status: 'done' }, { status: 'rendering' }]), await storedJob([{}], { clips: [] })];
  for (const { id } of jobs) {
    await openPanel({ batchId: id }).started;
    expect(panel().querySelector('.batch-notice')?.textContent).toContain('제작을 멈췄어요');
    await pressAction('close');
  }
});

test('shorts that were being made are not made twice when the creator comes back by the way of the first time', async () => {
  const before = (await listBatches()).length;
  const request = { source: await talk(), youtubeId: featured.talk, count: 2 };
  record.mockResolvedValueOnce(0).mockImplementationOnce(untilStopped);
  void openPanel({ ...request, autoCreate: true }).started;
  // Closing now leaves one clip done and one interrupted.
  await expect.poll(() => record.mock.calls.length).toBe(2);
  await pressAction('close');
  // With another look they are other shorts.
  await openPanel({ ...request, videoScale: 1.2, autoCreate: true }).started;
  expect((await shownJob())?.clips.map(({ videoScale }) => videoScale)).toEqual([1.2, 1.2]);
  await pressAction('close');
  // The same request without `autoCreate`, so the production begins with the press on the button.
  const { started, toast } = openPanel(request);
  await started;
  await press('#batch-submit');
  await expect.poll(() => toast.mock.lastCall).toEqual(['완성 영상을 모두 저장했어요.']);
  // Two recordings for the first job, two for the one with another scale, and one more for the
  // interrupted clip. The finished one was not recorded again.
  expect(record).toHaveBeenCalledTimes(5);
  // Two new jobs from three openings, as the third went back to the first job.
  expect(await listBatches()).toHaveLength(before + 2);

  await pressAction('close');
  const manualClips = [range(6, 7), range(8, 9)].map(clip => ({ ...clip, outputLanguage: 'en' as const }));
  const manual = { source: await sampleVideo(), manualClips, autoCreate: true };
  record.mockResolvedValueOnce(0).mockImplementationOnce(untilStopped);
  void openPanel(manual).started;
  // Seven is the five from before and the two of this job, the second of which does not end.
  await expect.poll(() => record.mock.calls.length).toBe(7);
  await pressAction('close');
  await openPanel(manual).started;
  // Only the interrupted range was added: seven and one.
  expect(record).toHaveBeenCalledTimes(8);
  expect(await statuses()).toEqual(['done', 'done']);
  await pressAction('close');
  // The second range now ends at 10 instead of 9 and the language is gone, so both clips are
  // recorded for another job: eight and two make ten.
  await openPanel({ ...manual, manualClips: [range(6, 7), range(8, 10)] }).started;
  expect(record).toHaveBeenCalledTimes(10);
});

test('a panel that comes when the creator has gone on to another page stays away', async () => {
  // The first answer is given when the panel is asked for, the later ones when it is about to
  // appear: the creator has moved in between.
  const route = vi.fn<() => Route>().mockReturnValueOnce('home').mockReturnValue('saved');
  const onPanelClose = vi.fn();
  const { services } = batchRoom({ route } as Partial<RoomHost> as RoomHost);
  await services?.openShortsBatch({ onPanelClose });
  expect(document.querySelector('.batch-panel')).toBeNull();
  // The opener must hear of the end even though no panel was drawn, or it would go on waiting for
  // one.
  expect(onPanelClose).toHaveBeenCalledExactlyOnceWith({ navigatedAway: true });
});

test('a write whose answer got lost leaves one file, and a panel is refused while it lasts', async () => {
  // The real write runs first and its answer is then held back, so the file exists while the app
  // still believes that it is being written.
  const lost = Promise.withResolvers<never>();
  const restore = phone.script('DeviceVideoLibrary', 'save', (_, real) => real().then(() => lost.promise));
  const job = await storedJob([{ status: 'done' }]);
  await openPanel({ batchId: job.id }).started;
  await press('[data-batch-save]');
  await expect.poll(async () => (await listSavedVideos()).videos).toHaveLength(1);
  await pressAction('close');
  // Not awaited: the refusal has to reach the opener during the call itself.
  const refused = openPanel({ batchId: job.id });
  expect(refused.onPanelClose).toHaveBeenCalledWith({ navigatedAway: false });

  restore();
  // Fails the held answer, as a broken connection would. The next opening has to wait until that
  // save is no longer pending.
  lost.reject(new Error('끊김'));
  const { hasPendingBatchSaves } = await import('../job/batch-saving');
  await expect.poll(hasPendingBatchSaves).toBe(false);
  await openPanel({ batchId: job.id }).started;
  await press('[data-batch-save]');
  await expect.poll(async () => (await shownJob())?.production?.state).toBe('done');
  // The second save ends as done with still one file, so it recognised the one already written.
  expect((await listSavedVideos()).videos).toHaveLength(1);
});

test('a clip that is saved after it has left the panel is saved there, as long as it is the same', async () => {
  const job = await storedJob([{ status: 'done', outputCreatedAt: 5 }]);
  const onOutput = vi.fn<ReceiveVideo>();
  await openPanel({ batchId: job.id, onOutput }).started;
  await press('[data-batch-upload]');
  // Hides the mock of the same name within this test; here it is what the opener is told about the
  // origin of the video.
  const record = onOutput.mock.lastCall?.[2].record;
  if (record?.tool !== 'batch') throw new Error('The clip has no record.');
  const { saveStoredClip } = await import('../core/clip-save');
  // The second round runs after the file was deleted at the end of the first, so saving must make
  // a new file and store its id in the job.
  for (const _ of ['first', 'after a deletion']) {
    const savedMedia = await saveStoredClip(record, saveOutput);
    const { videos } = await listSavedVideos();
    expect(videos.map(({ id }) => id)).toEqual([savedMedia?.id]);
    expect((await listBatches())[0]).toMatchObject({ clips: [{ savedExport: true, savedMedia }] });
    await deleteSavedVideo(savedMedia?.id ?? '');
  }
  // The stored output was created at 5. A record that says 4 speaks of another recording, so
  // nothing is saved for it.
  expect(await saveStoredClip({ ...record, createdAt: 4 }, saveOutput)).toBeUndefined();
});

test('a post that was planned with a short learns of its file from the editor too, and of one that came later than a change', async () => {
  const job = await storedJob([{ status: 'done', outputCreatedAt: 5 }]);
  const [clipId = ''] = job.clips.map(({ id }) => id);
  const linkClipFile = vi.fn<CreatorServices['linkClipFile']>();
  // Answers for the creator's room alone; a request for another room is rejected and would show.
  const load = async (room: string) => (room === 'creator' ? { linkClipFile } : Promise.reject(new Error(room)));
  const neighbours = { load, ifLoaded: () => undefined } as unknown as Neighbours;
  await openPanel({ batchId: job.id, editClipId: clipId }, neighbours).started;
  // What the panel gave to the editor. From here the test calls the context as the editor would.
  const [project, editor] = openEditor.mock.lastCall ?? [];
  if (!project || !editor?.exportOwner) throw new Error('No editor.');
  const record = { tool: 'batch', batchId: job.id, clipId, createdAt: 5 } as const;
  const file = (id: string) => ({ kind: 'export', id, name: 'a.mp4' }) as const;
  const [early, same, other] = [file('1'), file('2'), file('3')];
  const made = newEditorOutput(project, editor.exportOwner, new Blob(['v']), 'a.mp4', 1);
  await editor.recordEditorBatchOutput?.({ ...made, media: same });
  // The project is unchanged since the post was planned, so its file is linked to the record.
  expect(linkClipFile.mock.calls).toEqual([[record, same]]);

  // Another look is another short, and its file not that of the post.
  const changed = { ...project, headline: '새 제목' };
  // Saving the new headline first makes it the job's state, to which the next output then belongs.
  await editor.save(changed);
  const remade = newEditorOutput(changed, editor.exportOwner, new Blob(['v']), 'a.mp4', 1);
  await editor.recordEditorBatchOutput?.({ ...remade, media: other });
  // A room made anew, so the file is reported without the panel that opened the job.
  const { services } = batchRoom({ neighbours } as RoomHost);
  // Told twice on purpose: the post hears of it both times, while the history below lists the file
  // once.
  for (const _ of ['first', 'again']) await services?.noteClipFile(record, early);
  // The file of the changed short is missing here, as it is not the one that was planned with the
  // post.
  expect(linkClipFile.mock.calls).toEqual([same, early, early].map(file => [record, file]));
  // The late file joins the history and does not displace the newer `savedMedia`.
  expect((await shownJob())?.clips[0]).toMatchObject({ savedMedia: other, exportMediaHistory: [same, early] });
});

test('a saved short whose file was deleted can be saved again, and comes back only when that is asked for', async () => {
  const job = await storedJob([{ status: 'done' }, { status: 'done' }, { status: 'done' }]);
  const files = async () => (await listSavedVideos()).videos.map(({ id }) => id);
  const deleteFiles = async () => {
    for (const id of await files()) await deleteSavedVideo(id);
  };
  // The clips that offer to be saved, in the order of their cards.
  const toSave = () =>
    [...panel().querySelectorAll<HTMLElement>('[data-batch-save]')].map(({ dataset }) => dataset.batchSave);
  const [first, second, third] = job.clips.map(({ id }) => id);
  await openPanel({ batchId: job.id }).started;
  for (const id of [first, second]) {
    await press(`[data-batch-save="${id}"]`);
    // The button goes away when the save is complete. Deleting before that could miss a file.
    await expect.poll(toSave).not.toContain(id);
  }
  await deleteFiles();
  // Makes the panel look again at which files exist, as on coming back from another app.
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(toSave).toEqual([first, second, third]);
  expect(panel().querySelector(`[id="batch-file-${first}"]`)?.textContent).toBe('');
  // Saves the third clip, which has had no file yet. The two whose files were deleted keep their
  // buttons, and the library holds one file.
  await pressAction('save-all');
  await expect.poll(toSave).toEqual([first, second]);
  expect(await files()).toHaveLength(1);

  await pressAction('close');
  await openPanel({ batchId: job.id }).started;
  // The same after opening anew, so the deletion is known from the job and not just from the
  // closed panel.
  await expect.poll(toSave).toEqual([first, second]);
  await press(`[data-batch-save="${first}"]`);
  await expect.poll(toSave).toEqual([second]);
  expect(await files()).toHaveLength(2);
  // The production counts as done although the second clip has no file.
  expect(await shownJob()).toMatchObject({ production: { state: 'done' }, clips: [{ savedExport: true }, {}, {}] });
});

test('a full store fails one clip with its sentence, and the panel is free again', async () => {
  const { put } = IDBObjectStore.prototype;
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...given) {
    // Other stores write as usual. The first write of an output takes the spy away before it
    // throws, so exactly one write fails.
    if (this.name !== 'outputs') return put.apply(this, given);
    full.mockRestore();
    throw new DOMException('', 'QuotaExceededError');
  });
  await openPanel(await threeRanges()).started;
  // The failure stays with its clip, and the run goes on with the other two.
  expect(await statuses()).toEqual(['error', 'done', 'done']);
  expect(panel().querySelector('[role="alert"]')?.textContent).toContain('저장 공간이 부족해요');
  await idle();
});

test('whichever write finds the store full, the creator is told, and with room again each clip is saved once', async () => {
  const { put } = IDBObjectStore.prototype;
  // Counts down with each write to the batch database, also when the write is refused. With room
  // for two, the third write finds 0, is refused and leaves -1, so a negative number tells that
  // the store was full.
  let writesLeft = 0;
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...given) {
    if (this.transaction.db.name !== 'kovimbra-batches' || writesLeft-- > 0) return put.apply(this, given);
    throw new DOMException('', 'QuotaExceededError');
  });
  // The spy lasts through the whole loop, so it is removed here even if an assertion throws.
  onTestFinished(() => full.mockRestore());
  // Gives each round room for one write more, which moves the refusal step by step through the
  // run. The loop ends by itself when a run has room enough.
  for (let room = 0; ; room += 1) {
    phone = installPhone();
    // The job is stored without a limit, so that the count begins with the run itself.
    writesLeft = Number.POSITIVE_INFINITY;
    const job = await storedJob([{ autoSilence: true }]);
    writesLeft = room;
    const { started, toast } = openPanel({ batchId: job.id, autoCreate: true });
    await started;
    // Not below zero means that no write was refused, so the run is complete and there is nothing
    // left to test.
    if (writesLeft >= 0) break;
    await idle();
    const notice = panel().querySelector('[role="alert"]')?.textContent;
    expect(`${toast.mock.calls} ${notice}`).toMatch(/저장 공간이 부족해요|작업 기록 저장을 다시/);
    const [clip] = (await shownJob())?.clips ?? [];
    // The state and the stored film have to agree: a clip that says done without its film could
    // not be saved, and one with a film would be recorded needlessly.
    expect(clip?.status === 'done').toBe(Boolean(await loadBatchOutput(clip?.id ?? '')));

    writesLeft = Number.POSITIVE_INFINITY;
    // A notice has its own button for going on; where none is shown, saving everything has to
    // finish the job.
    await press(notice ? '[role="alert"] button' : '[data-batch-action="save-all"]');
    await expect.poll(async () => (await shownJob())?.production?.state).toBe('done');
    await idle();
    expect((await listSavedVideos()).videos).toHaveLength(1);
    await pressAction('close');
  }
});

test('one refused write, now or in an earlier version, leaves no job that asks for ever to be recorded', async () => {
  const error = '영상은 저장됐어요. 작업 기록 저장을 다시 시도해주세요.';
  const production = { phase: 'saving', state: 'error', error, startedAt: 1, updatedAt: 1 } as const;
  // A job as it may lie in the store: the video is saved, but the production still carries the
  // error about its record.
  const older = await storedJob([{ status: 'done', savedExport: true, savedMessage: error }], { production });
  const job = await storedJob([{ status: 'done' }]);
  await openPanel({ batchId: older.id }).started;
  expect(panel().textContent).not.toContain(error);

  enter('#batch-history', job.id);
  const { put } = IDBObjectStore.prototype;
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...given) {
    // Lets writes pass until the one that notes the first clip as saved, and refuses that one
    // once. By then the file itself is in the library.
    if (!given[0].clips?.[0].savedExport) return put.apply(this, given);
    full.mockRestore();
    throw new DOMException('', 'QuotaExceededError');
  });
  await press('[data-batch-save]');
  // Reaches done without another press, so the refused note was made up for.
  await expect.poll(async () => (await shownJob())?.production?.state).toBe('done');
  await idle();
  expect(panel().textContent).not.toContain(error);
});

test('a store that is full for the job, its transcript or its plan costs no second job, and the screen may sleep', async () => {
  const { put } = IDBObjectStore.prototype;
  // Set anew by the loop below; the spy asks whichever condition holds at the time of the write.
  let isTooMuch: (job: BatchSession) => boolean;
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...given) {
    if (this.name === 'sessions' && isTooMuch(given[0])) throw new DOMException('', 'QuotaExceededError');
    return put.apply(this, given);
  });
  const release = vi.fn();
  // A replaced wake lock, whose requests and releases can be counted.
  const wake = vi.spyOn(navigator.wakeLock, 'request').mockResolvedValue({ release } as unknown as WakeLockSentinel);
  onTestFinished(() => {
    full.mockRestore();
    wake.mockRestore();
  });
  const before = (await listBatches()).length;
  const { started, toast } = openPanel({ source: await talk(), youtubeId: featured.talk, count: 1 });
  await started;
  const told = () => `${toast.mock.calls} ${panel().querySelector('[role="alert"]')?.textContent}`;
  // Full from the start, then from the transcript on, then from the chosen clips on. Each round
  // gets one stage further than the last.
  const limits: (typeof isTooMuch)[] = [() => true, job => job.transcript.length > 0, job => job.clips.length > 0];
  for (isTooMuch of limits) {
    // Clears the previous round's message, which would satisfy the assertion below.
    toast.mockClear();
    await press('#batch-submit');
    await idle();
    expect(told()).toContain('저장 공간이 부족해요');
  }

  full.mockRestore();
  await pressAction('retry');
  await expect.poll(() => toast.mock.lastCall).toEqual(['완성 영상을 모두 저장했어요.']);
  // Four attempts and still one job, as each went on with what was there.
  expect(await listBatches()).toHaveLength(before + 1);
  // Four plans and one run.
  expect([wake.mock.calls.length, release.mock.calls.length]).toEqual([5, 5]);
});

test('another language makes a saved short anew, and its first file stays', async () => {
  await openPanel({ source: await talk(), youtubeId: featured.talk, count: 1, autoCreate: true }).started;
  enter('#batch-output-language', 'ja');
  // The first file is already saved, yet the other language makes its clip due again.
  await pressAction('resume-output');
  await expect.poll(async () => (await listSavedVideos()).videos).toHaveLength(2);
  await idle();
  expect(record.mock.calls.map(([clip]) => clip.displayTranslation?.target)).toEqual([undefined, 'ja']);
  // The clip counts as saved with its new file, and the earlier one has moved to the history.
  expect((await shownJob())?.clips).toMatchObject([{ savedExport: true, exportMediaHistory: [{ kind: 'export' }] }]);
});

test('a memo keeps the file, a bad range is put back, and a title resets only its own card', async () => {
  const job = await storedJob([{ status: 'done' }, { status: 'done' }]);
  const { started, toast } = openPanel({ batchId: job.id });
  await started;
  // Kept as an element, to find out later whether its card was drawn anew.
  const [, otherPlayer] = panel().querySelectorAll('video');
  enter('[data-field="note"]', '메모');
  // Lies outside the source, so the field returns to the stored end. The memo typed before it must
  // survive that and leave the clip done.
  const end = enter('[data-field="end"]', '99');
  await expect.poll(() => toast.mock.lastCall).toEqual(['원본 안에서 0.1~60초 구간을 정해주세요.']);
  expect(end.value).toBe('1');
  expect((await shownJob())?.clips[0]).toMatchObject({ status: 'done', note: '메모' });

  enter('[data-field="title"]', '<b>새 제목');
  await expect.poll(() => panel().textContent).toContain('수정 내용이 있어요');
  // The title is part of the video, so the finished film is dropped.
  expect(await loadBatchOutput(job.clips[0]?.id ?? '')).toBeUndefined();
  // The very same element, so the other card was left alone; a new player would have lost its
  // position. The edited card has none now.
  expect([...panel().querySelectorAll('video')]).toEqual([otherPlayer]);
  expect(panel().textContent?.match(/새 영상에 반영해/g)).toHaveLength(1);
});

test('a text that is still being typed is stored when the app goes out of sight', async () => {
  await openPanel({ batchId: (await storedJob([{}])).id }).started;
  const field = partOf<HTMLInputElement>(panel(), '[data-field="title"]');
  field.closest('details')?.setAttribute('open', '');
  // Fills the field without leaving it, so the usual event for a finished change has not come yet.
  await userEvent.fill(field, '새 제목');
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  // Visible again right after the event, so the storing has to be set off while the event is
  // handled.
  hidden.mockRestore();
  await expect.poll(async () => (await shownJob())?.clips[0]?.title).toBe('새 제목');
});

test('a typed caption takes the place of the timed lines until it is emptied', async () => {
  const subtitleCues = [{ start: 0, end: 1, text: '김치부터 볶아요.' }];
  await openPanel({ batchId: (await storedJob([{ subtitleCues, autoSubtitles: true }])).id }).started;
  // The order matters: the second round empties what the first one typed, and the timed lines must
  // come back.
  for (const [caption, autoSubtitles] of [
    ['안녕', false],
    ['', true],
  ] as const) {
    enter('[data-field="caption"]', caption);
    await expect.poll(async () => (await shownJob())?.clips[0]).toMatchObject({ caption, autoSubtitles });
  }
});

test('lines that were turned off in the editor can be shown again on their card', async () => {
  // Neither timed lines nor a typed caption are in use, which is how the editor leaves a clip
  // whose lines were turned off.
  const subtitleCues = [{ start: 0, end: 1, text: '김치부터 볶아요.' }];
  await openPanel({ batchId: (await storedJob([{ subtitleCues, autoSubtitles: false, caption: '' }])).id }).started;
  expect(partOf(panel(), '[data-batch-toggle-hidesub]').textContent).toContain('자막 다시 표시');
  await press('[data-batch-toggle-hidesub]');
  await expect.poll(async () => (await shownJob())?.clips[0]).toMatchObject({ autoSubtitles: true });
});

test('a result shows a picture of its film, plays its file at its first press, and gives it back when another starts', async () => {
  const job = await storedJob([{ status: 'done' }, { status: 'done' }]);
  await openPanel({ batchId: job.id }).started;
  const players = [...panel().querySelectorAll('video')];
  // Asks for a position above zero as well, since a player counts as not paused before its film
  // runs.
  const playing = () => players.map(player => !player.paused && player.currentTime > 0);
  const loaded = () => players.map(player => player.hasAttribute('src'));
  // A film from the editor comes without one.
  await expect.poll(() => players.every(({ poster }) => poster.startsWith('data:image/jpeg'))).toBe(true);
  // The pictures are there while no player has a file yet, so they did not come from loading the
  // films into the players.
  expect(loaded()).toEqual([false, false]);
  await userEvent.click(partOf(panel(), '.batch-player video'));
  await expect.poll(playing).toEqual([true, false]);
  await press(`[data-batch-player="${job.clips[1]?.id}"] [data-batch-play-toggle]`);
  await expect.poll(playing).toEqual([false, true]);
  // The first player has lost its address, so films do not pile up in the cards.
  expect(loaded()).toEqual([false, true]);
});

test('the editor never brings back what the job said of a clip at its opening', async () => {
  const job = await storedJob([{ status: 'done', savedExport: true, autoSilence: true }]);
  await openPanel({ batchId: job.id, editClipId: job.clips[0]?.id }).started;
  const [opened, editor] = openEditor.mock.lastCall ?? [];
  if (!opened || !editor?.exportOwner) throw new Error('No editor.');
  // What collecting a range does to a clip is no change of its video.
  const { autoSilence, ...collected } = opened;
  await editor.save(collected);
  expect((await shownJob())?.clips[0]).toMatchObject({ status: 'done', savedExport: true });

  const project = { ...collected, headline: '새 제목' };
  await editor.save(project);
  // A second save on top of the change must not bring back the saved state, nor the field that was
  // left out.
  await editor.save({ ...project, selectedRecommendations: [0] });
  expect((await shownJob())?.clips[0]).toMatchObject({ status: 'waiting', savedExport: false });
  expect((await shownJob())?.clips[0]?.autoSilence).toBeUndefined();

  const media = { kind: 'export', id: '9', name: 'a.mp4' } as const;
  const output = { ...newEditorOutput(project, editor.exportOwner, new Blob(['v']), 'a.mp4', 1), media };
  // The three calls that report an export, one after the other. The last must not undo what the
  // first two stored.
  await editor.recordEditorBatchOutput?.(output);
  await editor.onExportSaved?.(output);
  await editor.onOutput?.(output.blob, output.name, project);
  expect((await shownJob())?.clips[0]).toMatchObject({ status: 'done', savedExport: true });
  await editor.save({ ...project, headline: '또 다른 제목' });
  // The file now belongs to an earlier look, so the clip waits again and the file moves to the
  // history.
  expect((await shownJob())?.clips[0]).toMatchObject({ status: 'waiting', exportMediaHistory: [media] });
});

test('an edit that the end of the app cut short is there when the job opens again; one that was changed back is not', async () => {
  const job = await storedJob([{ status: 'done' }]);
  // Leaves the editor in the way that `close` decides, opens the job again and gives back its
  // clip.
  const editThenClose = async (close: (editor: EditorContext) => void) => {
    await openPanel({ batchId: job.id, editClipId: job.clips[0]?.id }).started;
    const [project, editor] = openEditor.mock.lastCall ?? [];
    if (!project || !editor) throw new Error('No editor.');
    // `keep` holds the edit aside: the stored clip is still done, while `save` would have set it
    // to waiting.
    await editor.keep?.({ ...project, headline: '새 제목' });
    expect(await statuses()).toEqual(['done']);
    close(editor);
    await pressAction('close');
    await openPanel({ batchId: job.id }).started;
    const [clip] = (await shownJob())?.clips ?? [];
    await pressAction('close');
    return clip;
  };
  // Must come before the next line, which changes the job. Going back properly discards what was
  // held aside.
  expect(await editThenClose(editor => editor.onClose?.({ userBack: true }))).toMatchObject({ status: 'done' });
  // Without `onClose` the editor ended with the app, so the edit is taken over when the job opens.
  expect(await editThenClose(() => {})).toMatchObject({ status: 'waiting', headline: '새 제목' });
});

test('a run loses nothing of what is written meanwhile: an editor’s save from the panel before, and review marks', async () => {
  const job = await storedJob([{}, {}, { review: { context: true } }]);
  const [first, , third] = job.clips;
  await openPanel({ batchId: job.id, editClipId: first?.id }).started;
  const [project, editor] = openEditor.mock.lastCall ?? [];
  if (!project || !editor?.exportOwner || !third) throw new Error('No editor.');
  const media = { kind: 'export', id: '5', name: 'a.mp4' } as const;
  const output = { ...newEditorOutput(project, editor.exportOwner, new Blob(['v']), 'a.mp4', 1), media };
  // Both the editor and its panel are gone, but the test keeps the context and writes through it
  // later.
  editor.onClose?.({ userBack: true });
  await pressAction('close');

  await openPanel({ batchId: job.id }).started;
  // Writes to the other two clips in the middle of the second one's recording, when the run holds
  // its own picture of the job.
  record.mockImplementationOnce(async () => {
    await editor.recordEditorBatchOutput?.(output);
    await editor.onExportSaved?.(output);
    await markClipReview(job.id, third.id, 'message', true);
  });
  await press(`[data-batch-render="${job.clips[1]?.id}"]`);
  await idle();
  // One player for the clip just recorded and one for the film that came from the earlier editor.
  expect(panel().querySelectorAll('video')).toHaveLength(2);
  // Makes the panel write the job once more, which would lose the outside changes if it still held
  // the old state.
  enter('[data-field="title"]', '새 제목');
  await expect.poll(statuses).toEqual(['waiting', 'done', 'waiting']);
  // The title change moved the editor's file to the history, and the new review mark stands beside
  // the older one.
  expect((await shownJob())?.clips).toMatchObject([
    { exportMediaHistory: [media] },
    {},
    { review: { context: true, message: true } },
  ]);
});

test('re-planning leads back to the job, and the opener hears of the whole chain once', async () => {
  // The duration given here is 5 seconds; the planning panel has to show the 28 of the source
  // itself.
  const job = await storedJob([{ status: 'done' }]);
  const onOutput = vi.fn(async () => {});
  const { started, onPanelClose } = openPanel({ batchId: job.id, sourceDuration: 5, onOutput });
  await started;
  await pressAction('replan');
  await expect.poll(() => panel().querySelector('.batch-config')?.textContent).toContain('원본 00:28 · 만들 개수');
  // Closes the planning panel, which leads back to the job it came from.
  await pressAction('close');
  await press('[data-batch-upload]');
  // One call for the whole chain, so neither the change to planning nor the way back was reported
  // as an end.
  expect(onPanelClose.mock.calls).toEqual([[{ navigatedAway: true }]]);
  expect(onOutput).toHaveBeenCalledWith(expect.any(Blob), '쇼츠.mp4', expect.objectContaining({ fromBatchId: job.id }));
});

test('a video without a job shows no other’s, and a job is deleted only with consent', async () => {
  const job = await storedJob([{ status: 'done' }]);
  // A video for which there is no job; the finished job in the store must not be shown in its
  // place.
  await openPanel({ youtubeId: 'sim9-video9' }).started;
  expect(panel().querySelector('.batch-card')).toBeNull();
  enter('#batch-history', job.id);
  await pressAction('delete-session');
  // The button in the sheet that asks for consent; its value is what lets the deletion go ahead.
  await press('[value="delete"]');
  await expect.poll(() => loadBatchOutput(job.clips[0]?.id ?? '')).toBeUndefined();
});

test('a recommended title that comes after the field was typed in is dropped', async () => {
  const subtitleCues = [{ start: 0, end: 1, text: '국물이 밍밍한 이유는 김치를 볶지 않았기 때문입니다.' }];
  const job = await storedJob([{ subtitleCues }]);
  const { started, toast } = openPanel({ batchId: job.id });
  await started;
  // Matches the end of the attribute, as the clip's id stands in front of it.
  await press('[data-batch-rec-copy$="headline:rec"]');
  // Typed without waiting for the recommendation. The selector names the input, because the list
  // of candidates can carry the same field.
  enter('input[data-field="headline"]', '내가 쓴 제목');
  await expect.poll(() => toast.mock.lastCall?.[0]).toContain('넣지 않았어요');
  expect((await shownJob())?.clips[0]?.headline).toBe('내가 쓴 제목');
});

test('a short that nobody speaks in gets its headline from the title of its video, not from the studio’s label', async () => {
  // The title begins with the studio's label and ends with that of the video. There are neither
  // lines nor a caption to draw a headline from.
  const job = await storedJob([{ caption: '', title: '직접 선택 2 · 겨울 바다' }]);
  const { started, toast } = openPanel({ batchId: job.id });
  await started;
  await press('[data-batch-rec-copy$="shared:headline:rec"]');
  // Waits for a message, which tells that the recommendation has come to an end, before the job is
  // read.
  await expect.poll(() => toast.mock.lastCall?.[0]).toBeTruthy();
  expect((await shownJob())?.clips[0]?.headline).toContain('겨울 바다');
});
