/*
 * Mounts the ranking studio on prepared projects, uses it through clicks and typed values, and
 * checks both the shown texts and the project that the database has afterwards. Clips, outputs and
 * kept videos are stored before the studio opens, because it is mounted on a project that already
 * refers to them. Reading the project back through `stored()` also waits until the studio is idle
 * and no write is pending, so that a check after it sees the finished result. Texts that change
 * after loading, playing or translating are polled, while those read right after a click must have
 * changed within it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { dropVideo, keepVideo } from '../../bridge/exports-store';
import { shortLink } from '../../bridge/video-links';
import { saveStoredRanking } from '../core/output-save';
import { rankingCopyRows } from '../model/copy-data';
import { newRanking, type RankingRow } from '../model/project-data';
import { rankingSceneProject } from '../model/scene-edit-data';
import { RANKING_SPEECH_ENGINE, rankingSpeechKey } from '../model/speech-data';
import { editScene, outputOf, rankingOf, rowOf } from '../model/testing';
import { loadClip, sceneOf } from '../player/testing';
import { rankingSavedOutput, rankingSaveOutput } from '../store/ranking-store';
import { openStudio, shortVideo, storeClips } from './testing';

// `stored()` waits until no pending project is left in this storage, so a leftover of one test
// must not reach the next.
beforeEach(() => localStorage.clear());

/**
 * Rank 1 gets the red clip and rank 2 the blue one. The clips are stored first, so that the studio
 * finds the sources of both rows when it opens.
 */
async function openTwoScenes() {
  await storeClips('red', 'blue');
  return openStudio(rankingOf([sceneOf('red', 0, 4), sceneOf('blue', 0, 4)]));
}

/**
 * A script can't put a path into a file input, but it can assign the file list of a
 * `DataTransfer`. The assignment itself fires no event, so `change` is sent by hand, and it
 * bubbles to reach a listener on an ancestor too.
 */
function chooseFile(input: HTMLInputElement, file: File): void {
  const chosen = new DataTransfer();
  chosen.items.add(file);
  input.files = chosen.files;
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

// The same teal clip is cut to 12 seconds when long sources are allowed and refused when they are
// not; purple is short enough and is taken to its end, within half a second of 14. A refused file
// leaves `sourceId` empty. The label loses just the last extension, so the dot inside the name
// stays, and the decomposed name must come back composed.
test.each([
  ['teal', false, { sourceName: '첫.장면.mp4', label: '첫.장면', start: 0, end: 12, sourceWidth: 640 }, ''],
  ['purple', true, { end: expect.closeTo(14, 0) }, ''],
  ['teal', true, { sourceId: '' }, '실제 원본이 30초를 넘어요. 더 짧은 영상을 골라주세요. 끝부분을 자르지 않았어요.'],
  ['', false, { sourceId: '' }, '영상 길이를 확인하지 못했어요. MP4 파일로 다시 선택해주세요.'],
])('attaching the clip "%s" (whole shorts: %s)', async (clip, shortSourcesOnly, row, error) => {
  const studio = await openStudio({ ...newRanking(), shortSourcesOnly });
  chooseFile(
    studio.find('.rank-file'),
    // A Mac writes each letter of a syllable by itself.
    new File([clip ? await loadClip(clip) : 'no video'], '첫.장면.mp4'.normalize('NFD'), { type: 'video/mp4' }),
  );
  // Waiting for the stored project comes first: by then the attachment has ended, and the error
  // text is final even where it has to be empty.
  expect((await studio.stored()).rows[0]).toMatchObject(row);
  expect(studio.text('.rank-error')).toBe(error);
});

/**
 * `given` repeats the label and the note, which marks both texts as still those that the AI wrote.
 * A row whose texts differ from `given` was edited by its creator.
 */
const written = {
  ...{ sourceName: '바다.mp4', originalLabel: '바다', originalNote: '' },
  ...{ label: '푸른 바다', note: '파도가 쳐요', given: { label: '푸른 바다', note: '파도가 쳐요' } },
};
/**
 * The label equals the source name here, so it is the title that came with the link and not
 * something typed.
 */
const linked = { label: '첫눈을 본 강아지', sourceName: '첫눈을 본 강아지', youtubeUrl: shortLink('aaaaaaaaaaa') };

// The columns are the row at the start, the files that come one after another, and the label and
// note at the end. A label taken from the old file, or written by the AI, gives way to the new
// file's name; typed texts and a linked video's title stay. A camera name such as IMG_2 is no
// title, so a general one takes its place.
test.each<[string, Partial<RankingRow>, string[], string, string]>([
  ['a file name', { sourceId: 'red', sourceName: '바다.mp4', label: '바다' }, ['산'], '산', ''],
  ['AI copy', { ...written, sourceId: 'red' }, ['IMG_1', 'IMG_2'], '기억에 남는 명장면', ''],
  ['typed texts', { ...written, sourceId: 'red', label: '내 제목', note: '내 설명' }, ['산'], '내 제목', '내 설명'],
  ['the title of a linked video', linked, ['산', 'IMG_1', '강'], '첫눈을 본 강아지', ''],
  ['a file that is named like its link', linked, ['첫눈을 본 강아지', '산'], '첫눈을 본 강아지', ''],
  [
    'AI copy of a linked video',
    { ...linked, ...written, originalLabel: '첫눈을 본 강아지' },
    ['산'],
    '첫눈을 본 강아지',
    '',
  ],
  ['no title beside a link', { youtubeUrl: linked.youtubeUrl, label: '' }, ['바다', '산', '', '강'], '강', ''],
])('another file comes to a scene with %s', async (_, fields, names, label, note) => {
  // The fields come after the empty `sourceId`, so that a case may bring a file of its own; the
  // linked cases begin without one.
  const studio = await openStudio(rankingOf([{ sourceId: '', ...fields }]));
  const clip = await loadClip('red');
  for (const name of names) {
    // An empty name in the list stands for taking the file away, and nothing has to load after
    // that.
    if (!name) {
      studio.press('disconnect');
      continue;
    }
    chooseFile(studio.find('.rank-file'), new File([clip], `${name}.mp4`, { type: 'video/mp4' }));
    // The next file is chosen only after this one is shown, as two attachments under way at once
    // would leave the order to chance.
    await expect.poll(() => studio.text('.rank-original')).toContain(`${name}.mp4`);
  }
  const project = await studio.stored();
  expect(project.rows[0]).toMatchObject({ label, note });
  // A model is asked about this video, and not about the one before.
  expect(JSON.stringify(rankingCopyRows(project))).not.toContain('바다');
});

// Two ranks are removed before the count is raised, so the ten rows must come from adding and not
// from the five at the start.
test('a count above the rows adds rows, and the link of another video drops the file and its length', async () => {
  await storeClips('red');
  const link = shortLink('aaaaaaaaaaa');
  const studio = await openStudio(
    rankingOf([{ ...sceneOf('red', 0, 4), youtubeUrl: link, catalogDuration: 12 }], { count: 5 }),
  );
  // The lowest place goes first, so that removing it can't change the number by which the next one
  // is found.
  for (const rank of [5, 4]) studio.find(`[data-rank-action="remove-rank"][data-rank="${rank}"]`).click();
  studio.enter('[data-rank-field="count"]', '10');
  // The same video with a start time added is still the same video, so the red file has to survive
  // this edit.
  studio.enter('.rank-link', `${link}?t=3`);
  const before = await studio.stored();
  // `rows` is matched as an object, which checks its length and its first entry without spelling
  // out ten rows.
  expect(before).toMatchObject({ autoFitEnabled: false, rows: { length: 10, 0: { sourceId: 'red' } } });

  studio.enter('.rank-link', shortLink('bbbbbbbbbbb'));
  // The file and the 12 seconds both belonged to the earlier video; kept beside the new link, they
  // would describe the wrong one.
  const [row] = (await studio.stored()).rows;
  expect([row?.sourceId, row?.catalogDuration]).toEqual(['', undefined]);
});

// The heading and the button are read directly after the jump and must change at once. The mark in
// the list is polled, because it follows the playback.
test('a jump plays from its rank and shows that rank, and a seek stays inside the video', async () => {
  const studio = await openTwoScenes();
  studio.find('[data-rank-jump-num="2"]').click();
  expect(studio.text('.rank-scene h3')).toBe('2위 장면');
  expect(studio.text('[data-rank-action="preview"]')).toBe('Ⅱ 미리보기 정지');
  await expect.poll(() => studio.find('.rank-list .is-playing').dataset.rankTab).toBe('2');
  studio.press('preview');
  expect(studio.text('[data-rank-action="preview"]')).toBe('▶ 전체 미리보기');

  // From 0.5 a step of -1 would end before the start of the video, so the time has to stop at
  // 0:00.0 and not go below it.
  studio.enter('.rank-scrub', '0.5');
  studio.find('[data-rank-seek="-1"]').click();
  expect(studio.text('.rank-time')).toBe('0:00.0 / 0:11.0');
});

// Cards are switched off in the project from the start, so `enabled: false` at the end shows that
// applying a design doesn't switch them on.
test('the clock designer changes nothing until it is applied, and then leaves cards switched off', async () => {
  await storeClips('red', 'blue');
  const project = rankingOf([sceneOf('red', 0, 4), sceneOf('blue', 0, 4)], { rankCards: { enabled: false } });
  const studio = await openStudio(project);
  const surface = studio.find<HTMLCanvasElement>('canvas').getContext('2d');
  // One pixel tells what the canvas shows: mostly blue for the clip of rank 2, pure green for the
  // background that is chosen in the designer.
  const pixel = () => [...(surface?.getImageData(10, 400, 1, 1).data ?? [])];
  studio.enter('.rank-scrub', '1');
  // The picture must be there before `before` is taken, or the later comparison would be with a
  // canvas that is still empty. At one second it is blue, so rank 2 plays ahead of rank 1.
  await expect.poll(() => pixel()[2]).toBeGreaterThan(150);
  const shown = () => [pixel(), studio.text('.rank-time'), studio.text('.rank-preview-heading')];
  const before = shown();

  studio.press('clock-preview');
  studio.enter('[data-rank-clock="background"]', '#00ff00');
  await expect.poll(pixel).toEqual([0, 255, 0, 255]);
  // This is the event that a dialog gets when Escape is pressed. Sent by a script it closes
  // nothing by itself, so the studio's own handler has to close the designer and bring the old
  // picture back, and at once, since the next line doesn't poll.
  studio.find('dialog[open]').dispatchEvent(new Event('cancel', { cancelable: true }));
  expect(shown()).toEqual(before);
  // A revision of 0 shows that trying a colour and cancelling was not stored as an edit.
  expect((await studio.stored()).revision).toBe(0);

  // The colour is entered again because the cancelled design is gone.
  studio.press('clock-preview');
  studio.enter('[data-rank-clock="background"]', '#00ff00');
  studio.press('clock-above');
  studio.press('clock-apply');
  expect((await studio.stored()).rankCards).toMatchObject({
    enabled: false,
    background: '#00ff00',
    clockLayout: 'above',
  });
  expect(studio.host.querySelector('dialog[open]')).toBeNull();
});

// The title is emptied while the first translation is still under way, so its result belongs to an
// older text and must be dropped with an error. The second attempt runs undisturbed, and the empty
// title stays empty.
test('a quick translation is applied, unless something was typed meanwhile', async () => {
  const studio = await openStudio(newRanking());
  studio.find('[data-quick-translate="en"]').click();
  studio.enter('[data-rank-field="title"]', '');
  await expect.poll(() => studio.text('.rank-error')).toBe('원문이 바뀌었어요. 다시 번역해주세요.');
  expect(await studio.stored()).not.toHaveProperty('outputLanguage');

  studio.find('[data-quick-translate="en"]').click();
  await expect.poll(() => studio.toast.mock.lastCall).toEqual(['🇺🇸 영어 제목·자막으로 바꿨어요!']);
  expect(await studio.stored()).toMatchObject({
    title: '',
    displayTranslation: { texts: { subtitle: 'My Best Moments' } },
  });

  studio.enter('[data-rank-field="title"]', '우리 집 강아지');
  studio.find('[data-quick-translate="en"]').click();
  // The new title is the one text that still needs a translation, hence a total of 1. The search
  // goes through all the calls, as a later message may already have followed this one.
  await expect.poll(() => studio.toast.mock.calls).toContainEqual(['제목·자막 번역 중 · 0 / 1']);
});

// The presets are used in one box and the mode in the other, and the volume typed in the first
// shows in the second: both work on one setting. The 40 of the field is stored as 0.4, and
// choosing none removes `bgm` from the project altogether.
test('music is chosen, mixed and removed through either box', async () => {
  localStorage.setItem('kovimbra-bgm-collapsed', '0');
  const studio = await openStudio(newRanking());
  studio.find('.rank-live [data-bgm-preset]:not([data-bgm-preset="none"])').click();
  studio.find('.rank-settings [data-bgm-mode="mix"]').click();
  studio.enter('.rank-live [data-bgm-volume]', '40');
  expect(studio.text('.rank-settings .bgm-vol-label b')).toBe('40%');
  expect((await studio.stored()).bgm).toMatchObject({ mode: 'mix', volume: 0.4 });
  studio.find('[data-bgm-preset="none"]').click();
  expect(await studio.stored()).not.toHaveProperty('bgm');
});

test('a range that is typed beyond the cuts of the editor drops them, and one inside keeps them', async () => {
  await storeClips('red');
  const project = rankingOf([sceneOf('red', 1, 6)], { rankCards: {} });
  const cuts = [1, 4].map(start => ({ start, end: start + 1 }));
  editScene(project, 1, { cuts });
  const studio = await openStudio(project);
  // The card holds more text than the length, so only the part with the chosen seconds is
  // compared.
  const kept = () => studio.text('.rank-tab .card-text').match(/선택 [\d.]+초/)?.[0];
  const type = (value: string) => studio.enter('[data-rank-row="end"]', value);
  type('4.5');
  expect(kept()).toBe('선택 1.5초');
  type('7.5');
  expect(kept()).toBe('선택 6.5초');
  expect((await studio.stored()).rows[0]?.sceneEdit).not.toHaveProperty('cuts');
});

test('a title that was typed for a scene is marked as such for its editor, keeps its two lines, and makes no finished video stale', async () => {
  const project = rankingOf([{ label: '내 제목' }, { label: '바다', sourceName: '바다.mp4' }]);
  // The first label has no file behind it and counts as typed. The second is just its file's name
  // without the extension, so it gets no mark.
  const marks = () => project.rows.slice(0, 2).map(row => rankingSceneProject(project, row)._globalHeadlineEdited);
  expect(marks()).toEqual([true, undefined]);
  const displayTranslation = { target: 'original', bilingual: true } as const;
  // The scene edit has a display setting of its own, which a new label must leave in place.
  editScene(project, 2, { displayTranslation });
  const output = outputOf(project);
  await rankingSaveOutput(project, output);
  // `activeRank` decides which row the label field writes to, here the second one.
  const studio = await openStudio({ ...project, activeRank: 2, outputId: output.id });
  await expect.poll(() => studio.text('.rank-result')).toContain('✓ 완성된 영상');
  studio.enter('[data-rank-row="label"]', '파도');
  const edited = { headline: '파도', _globalHeadlineEdited: true, displayTranslation };
  expect((await studio.stored()).rows[1]?.sceneEdit).toMatchObject(edited);
  expect(studio.text('.rank-result h3')).toBe('이전 설정으로 만든 영상');
  // Typing the old label again makes the video current, although the project has been edited twice
  // since. What counts is whether the texts match those of the video, not how often they changed.
  studio.enter('[data-rank-row="label"]', '바다');
  expect(studio.text('.rank-result h3')).toBe('✓ 완성된 영상');
});

test('what is said in an edited scene is announced only where production will listen to it', async () => {
  await storeClips('red');
  // Gives a row a finished recognition that found no speech, with a key made for the range up to
  // `end`. With another end than the row's own, the key doesn't fit the row.
  const heard = (row: RankingRow, end = row.end) => {
    const cache = { language: 'english', engine: RANKING_SPEECH_ENGINE, complete: true, processedUntil: end } as const;
    const speechCache = { ...cache, segments: [], key: rankingSpeechKey({ ...row, end }, 'english') };
    Object.assign(row, { speechCache, spokenCues: [], speechEmpty: true });
  };
  const scenes = Array.from({ length: 5 }, () => sceneOf('red', 0, 4));
  const project = rankingOf(scenes, { rankingCaptionMode: 'speech' });
  // Ranks 2 to 5 are edited scenes, and rank 4 alone has a caption that was written by hand.
  for (const rank of [2, 3, 4, 5]) editScene(project, rank, { caption: rank === 4 ? '설명' : '' });
  heard(rowOf(project, 3));
  heard(rowOf(project, 4));
  heard(rowOf(project, 5), 2);
  const studio = await openStudio(project);
  // Rank 2 has no recognition and rank 4 has its own caption, so both count as edited by hand.
  // Rank 3 has a fitting recognition without speech. That of rank 5 ends at 2 instead of 4, so the
  // scene is listened to again, as is the unedited rank 1. The entry of rank 3 contains the
  // separator, which makes six parts of five ranks.
  expect(studio.text('.rank-speech').split(' · ')).toEqual([
    '1위: 대사 인식 준비',
    '2위: 직접 편집한 구간',
    ...['3위: Whisper 인식 대사 없음', '아래 자막 공란'],
    '4위: 직접 편집한 구간',
    '5위: 대사 인식 준비',
  ]);
});

// The output says `saved`, but its file is deleted from the exports store while the studio is
// open. The visibility event, as after a return to the page, makes the studio look again and offer
// saving once more.
test('a finished video is saved until it is deleted, and can then be saved again', async () => {
  const output = { ...outputOf(newRanking(), 'kept'), saved: true };
  const { name, blob } = output;
  await keepVideo({ id: 'kept', name, blob, size: blob.size, createdAt: 0 });
  await rankingSaveOutput(output.snapshot, output);
  const studio = await openStudio({ ...output.snapshot, outputId: output.id });
  await expect.poll(() => studio.text('.rank-result')).toContain('✓ 기기에 파일 저장됨');
  await dropVideo('kept');
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(() => studio.text('[data-rank-action="save"]')).toBe('기기에 파일 저장');
});

// Undo and redo are checked without polling: whether the video fits is decided anew within the
// click.
test('a video is that of its ranking again once an edit is undone', async () => {
  const project = rankingOf([{}, {}]);
  const output = outputOf(project);
  await rankingSaveOutput(project, output);
  const studio = await openStudio({ ...project, outputId: output.id });
  const shown = () => studio.text('.rank-result h3');
  await expect.poll(shown).toBe('✓ 완성된 영상');
  studio.enter('[data-rank-row="label"]', '다른 제목');
  expect(shown()).toBe('이전 설정으로 만든 영상');
  studio.press('undo');
  expect(shown()).toBe('✓ 완성된 영상');
  studio.press('redo');
  expect(shown()).toBe('이전 설정으로 만든 영상');
});

// Switching to English makes the video stale, and switching back must make it fit again, even
// though the project has been through a translation in between.
test('a video is still that of its ranking after a look at another language', async () => {
  const project = newRanking();
  const output = outputOf(project);
  await rankingSaveOutput(project, output);
  const studio = await openStudio({ ...project, outputId: output.id });
  for (const [language, shown] of [
    ['en', '이전 설정으로 만든 영상'],
    ['original', '✓ 완성된 영상'],
  ]) {
    studio.find(`[data-quick-translate="${language}"]`).click();
    await expect.poll(() => studio.text('.rank-result h3')).toBe(shown);
  }
});

// Works on the store alone, with no studio open. The output is found under its new media
// afterwards, and an id that no output has gives `undefined` instead of a stored entry.
test('a ranking that is saved again after it has left the studio has its new file there', async () => {
  const output = { ...outputOf(newRanking(), 'deleted'), saved: true };
  await rankingSaveOutput(output.snapshot, output);
  const media = { kind: 'export', id: 'new', name: output.name } as const;
  const write = async () => ({ persisted: true, message: '저장했어요.', media });
  expect(await saveStoredRanking(output.id, output.blob, write)).toEqual(media);
  expect(await rankingSavedOutput(media)).toMatchObject({ id: output.id, saved: true });
  expect(await saveStoredRanking('unknown', output.blob, write)).toBeUndefined();
});

// Two ranks use the listed original and two use one file, so four rows make two choices. The first
// is shown by the title from the list, not by the name in its row.
test('the picker offers an original once, however many ranks have it', async () => {
  const rows = ['project:kept', 'project:kept', 'file', 'file'].map(sourceId => ({ sourceId, sourceName: sourceId }));
  const listOriginals = async () => [{ id: 'kept', title: '보관' }];
  const studio = await openStudio(rankingOf(rows), { listOriginals });
  studio.press('source');
  studio.find('[data-original-picker="kept"]').click();
  const choices = () => [...studio.host.querySelectorAll('[data-original-picker="choice"] b')];
  await expect.poll(() => choices().map(choice => choice.textContent)).toEqual(['보관', 'file']);
});

// The video of 31 seconds is over the limit and isn't counted. The first pick replaces the red
// file of rank 1, the second fills rank 2, and as both ranks are then taken, a third is added as
// the next target.
test('the finder fills rank after rank, adds one at the end, and follows undo', async () => {
  const catalog = [shortVideo(1), shortVideo(2), shortVideo(3, { duration: 31 })];
  await storeClips('red');
  const studio = await openStudio(rankingOf([sceneOf('red', 0, 4)], { count: 2 }), { allCatalog: async () => catalog });
  studio.press('find');
  await expect.poll(() => studio.text('.rank-finder [role="status"]')).toBe('30초 이하 최근 영상 2개');
  for (const { id } of catalog.slice(0, 2)) studio.find(`[data-finder-id="${id}"]`).click();
  expect(studio.text('.rank-finder-target')).toBe('3위 선택 중');
  expect(studio.text('[data-finder-video="short000002"] .rank-finder-mark')).toBe('✓ 2위로 선택함');
  expect(await studio.stored()).toMatchObject({
    count: 3,
    rows: { 0: { sourceId: '', label: '강아지 1', catalogDuration: 10 }, 1: { youtubeUrl: shortLink('short000002') } },
  });

  // The button inside the finder is clicked, and the finder must move its target back to rank 2
  // along with the project.
  studio.find('.rank-finder [data-rank-action="undo"]').click();
  expect(studio.text('[data-finder-add-label]')).toBe('2위에 추가');
  studio.enter('.rank-finder input', '고양이');
  expect(studio.text('.rank-finder [role="status"]')).toBe('30초 이하 검색 결과가 없어요.');
});

// Of the four videos one can't be fetched and one has another title. That leaves two for the first
// topic, just enough, and one for the other, which is too few.
test('a topic makes a new draft of the videos that can be fetched, and too few leave the draft alone', async () => {
  const catalog = [
    shortVideo(1),
    shortVideo(2),
    shortVideo(3, { unavailable: true }),
    shortVideo(4, { title: '고양이' }),
  ];
  const project = { ...newRanking(), autoSearchLanguage: 'ko' as const };
  const studio = await openStudio(project, { allCatalog: async () => catalog });
  // The topic box is opened only when it isn't there yet, since it may still be open from the call
  // before.
  const confirm = (topic: string, isComposing = false) => {
    if (!studio.host.querySelector('.rank-topic')) studio.press('auto-populate');
    studio.enter('.rank-topic input', topic);
    studio.find('.rank-topic input').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing }));
  };

  // An Enter that merely finishes a syllable in the input method must not start the search.
  confirm('강아지', true);
  expect(studio.text('.rank-topic-result')).toBe('');
  confirm('고양이');
  await expect.poll(() => studio.text('.rank-error')).toContain('후보가 2개 미만이에요');
  expect((await studio.stored()).id).toBe(project.id);

  confirm('강아지');
  // Building the draft may take far longer than a usual poll waits. Two candidates leave three
  // ranks open, and the message has to say so.
  await vi.waitFor(
    () => expect(studio.toast.mock.lastCall?.[0]).toContain('2개 후보를 구성했어요. 3개 순위는'),
    30_000,
  );
  // The draft is a new project that names the old one as its parent, so the earlier work can still
  // be found; undo then empties the selection.
  expect(await studio.stored()).toMatchObject({ parentProjectId: project.id, subtitle: '강아지' });
  studio.press('undo');
  expect(studio.text('.rank-dock')).toContain('선택 0개');
});
