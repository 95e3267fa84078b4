/*
 * Follows a row's scene through the editor and back, along with the speech and the texts that
 * belong to it. A scene is opened with rankingSceneProject, changed, and returned with
 * applyRankingSceneEdit, which works on a copy of the ranking; dropOutgrownCuts instead changes
 * the row it is given. Much turns on whose source something belongs to: speech, cuts and picture
 * settings left from another video must not count. The last tests cover AI copy, which may replace
 * given or generated texts but not the creator's own.
 */
import { expect, test } from 'vitest';
import { shortLink } from '../../bridge/video-links';
import { applyRankingCopy, needsRankingCopy, rankingCopyRows } from './copy-data';
import { sceneLanguage, unheardParts, withHeardPart } from './heard-data';
import type { RankingProject, RankingRow, SceneEdit } from './project-data';
import {
  applyRankingSceneEdit,
  dropOutgrownCuts,
  rankingSceneCuts,
  rankingSceneProject,
  sceneEditKey,
} from './scene-edit-data';
import {
  isRankingSoundCue,
  RANKING_SPEECH_ENGINE,
  rankingSceneCaption,
  rankingSpeechCues,
  rankingSpeechKey,
} from './speech-data';
import { editScene, rankingOf, rowOf, translate } from './testing';

/**
 * Opens the first row, lays the changes over the scene and puts it back. The identity is read from
 * the row before that, so a changed sourceId makes the two disagree, and a key set to undefined
 * removes what the scene had.
 */
function applied(project: RankingProject, changes: Partial<SceneEdit>): RankingProject {
  const row = rowOf(project, 1);
  const identity = { projectId: project.id, rowId: row.id, sourceId: row.sourceId };
  return applyRankingSceneEdit(project, identity, { ...rankingSceneProject(project, row), ...changes });
}

test('speech is what is said inside the range, without labels of sounds', () => {
  // A cue is a sound label only when brackets enclose all of it: words beside them, or a bracket
  // left open, make it speech.
  const texts = ['[Music]', '(applause) [ laughter ]', '(박수)', 'I love this music', '[Music] hello', '(music'];
  expect(texts.map(isRankingSoundCue)).toEqual([true, true, true, false, false, false]);
  const project = rankingOf([{ start: 3 }], { rankingCaptionMode: 'speech' });
  const row = rowOf(project, 1);
  const hello = { start: 2.98, end: 4, text: 'Hello' };
  // The first cue ends just where the range starts, so it is dropped, and so is the sound label.
  // The second starts 0.02 seconds early and is kept with its own time; at 2.97 it is refused.
  row.spokenCues = rankingSpeechCues([{ ...hello, end: 3, start: 0 }, hello, { start: 4, end: 5, text: '[sfx]' }], row);
  expect(row.spokenCues).toEqual([hello]);
  // A cue's end is exclusive: at second 4 'Hello' is over.
  expect([3, 4].map(time => rankingSceneCaption(project, row, time).speech)).toEqual(['Hello', undefined]);
  expect(() => rankingSpeechCues([{ ...hello, start: 2.97 }], row)).toThrow('1위 대사 시간표');
  // Nothing recognised at all is another failure than a wrong timetable, and has its own sentence.
  expect(() => rankingSpeechCues([], row)).toThrow('말소리를 인식하지 못했어요');
});

// The row was listened to from 5 to 10, and each case then changes range or scene. Of the cuts
// 5–11 and 30–36, only 10–11 and 30–36 are new. Recognised lines up to 13 prove listening until
// there, while a typed line proves nothing. An extra 0.2 seconds is too short for a word.
test.each<[string, Partial<RankingRow>, Partial<SceneEdit>, [number, number][]]>([
  ['as long as before', {}, {}, []],
  [
    'longer at both ends',
    { start: 2, end: 16 },
    {},
    [
      [2, 5],
      [10, 16],
    ],
  ],
  ['longer by less than a word', { end: 10.2 }, {}, []],
  [
    'with a part that is cut out',
    { end: 40 },
    { cuts: [5, 30].map(start => ({ start, end: start + 6 })) },
    [
      [10, 11],
      [30, 36],
    ],
  ],
  [
    'with lines that the editor has recognised',
    { end: 16 },
    { subtitleCues: [{ start: 11, end: 13, text: '말' }] },
    [[13, 16]],
  ],
  [
    'with a line that was typed there',
    { end: 16 },
    { subtitleCues: [{ start: 11, end: 13, text: '글', timing: 'manual-srt' }] },
    [[10, 16]],
  ],
  ['without subtitles by speech', { end: 16 }, { autoSubtitles: false, caption: '설명' }, []],
  ['with hidden subtitles', { end: 16 }, { hideSubtitles: true }, []],
  ['of another video', { end: 16, sourceId: 'other' }, { sourceId: 'other' }, []],
])('what nobody has listened to in an edited scene %s', (_, fields, edit, parts) => {
  const project = rankingOf([{ start: 5 }]);
  const row = rowOf(project, 1);
  const cache = { language: 'korean', engine: RANKING_SPEECH_ENGINE, complete: true, processedUntil: 10 } as const;
  // The key is made before the fields are changed, so it names the range that was heard and not
  // the new one.
  row.speechCache = { ...cache, segments: [], key: rankingSpeechKey(row, 'korean') };
  Object.assign(row, fields);
  editScene(project, 1, { autoSubtitles: true, ...edit });
  expect(unheardParts(row, 'korean')).toEqual(parts.map(([start, end]) => ({ start, end })));
  // Speech heard in Korean can't be continued in English, so no part is reported.
  expect(unheardParts(row, 'english')).toEqual([]);
});

test('a scene that its editor has listened to is listened to beyond that, in the same language', () => {
  const project = rankingOf([{ end: 16 }]);
  const row = rowOf(project, 1);
  const subtitleCues = [{ start: 1, end: 4, text: '말' }];
  editScene(project, 1, { autoSubtitles: true, subtitleCues });
  // The scene has a line but no record of what was listened to, so nothing is asked for.
  expect(unheardParts(row, 'korean')).toEqual([]);
  editScene(project, 1, { asrRange: { start: 0, end: 10, language: 'korean' } });
  // The language in which the scene was heard wins over the one asked for; otherwise one scene
  // would mix two.
  const language = sceneLanguage(row, 'english');
  const [part] = unheardParts(row, language);
  expect([language, part]).toEqual(['korean', { start: 10, end: 16 }]);
  if (!part || !row.sceneEdit) return;
  // Lines that have a translation keep it, and what was corrected in it.
  const { displayTranslation } = translate(row.sceneEdit);
  // The heard line starts at 9, before the part that begins at 10. Its word times allow it to be
  // cut, so only '11' is added.
  const words = [9, 11].map(start => ({ text: `${start}`, start, end: start + 0.5, offset: 0 }));
  Object.assign(row, withHeardPart(row, part, [{ start: 9, end: 11.5, text: '9 11', words }], language));
  expect(row.sceneEdit?.subtitleCues?.map(({ text }) => text)).toEqual(['말', '11']);
  expect(row.sceneEdit?.displayTranslation).toEqual(displayTranslation);
  // The added part counts as heard from now on, so it isn't listened to twice.
  expect(unheardParts(row, language)).toEqual([]);
});

// One case for each check, in the order in which they run: source, range, cuts. The third is only
// 10.002 seconds long and fails for ending more than 0.001 past the source; in the last, the
// second cut starts at 2, before the first ends at 9.
test.each<[Partial<SceneEdit>, string]>([
  [{ sourceId: 'other' }, '연결 원본이 바뀌었어요'],
  [{ end: 61 }, '사용할 구간'],
  [{ start: 90, end: 100.002 }, '사용할 구간'],
  [{ manualRangesEmpty: true }, '사용할 구간'],
  [{ cuts: [8, 2].map(start => ({ start, end: start + 1 })) }, '무음 제외 구간'],
])('the edit %j is refused', (changes, sentence) => {
  expect(() => applied(rankingOf([{}]), changes)).toThrow(sentence);
});

test('an edit comes back into its row, and only changed texts end the translation', () => {
  const project = translate(rankingOf([{ start: 1.0004, note: '설명' }]));
  // The editor's 1 is within 0.00051 of 1.0004, so the exact start stays, on which the keys of
  // speech depend. The zoom of 4 is held at 3.
  const trimmed = applied(project, { start: 1, end: 8, videoScale: 4, poster: 'data:' });
  expect(rowOf(trimmed, 1)).toMatchObject({ start: 1.0004, end: 8, videoScale: 3, label: '장면 1' });
  expect(trimmed).toMatchObject({ displayTranslation: project.displayTranslation, aiSceneCopy: false });
  // The new caption becomes the row's note. The translation no longer fits it and held no
  // corrections worth keeping, so it goes.
  const reworded = applied(trimmed, { caption: 'New' });
  expect([rowOf(reworded, 1).note, reworded.displayTranslation]).toEqual(['New', undefined]);
  const scene = rankingSceneProject(trimmed, rowOf(trimmed, 1));
  const { id, ...rest } = scene;
  // Neither the order of keys, a time of saving, an undefined field nor 0.0002 seconds makes an
  // edit: 8.0002 rounds to 8.
  expect(sceneEditKey({ ...rest, id, end: 8.0002, updatedAt: 5, cuts: undefined })).toBe(sceneEditKey(scene));
});

test('music is one setting of the whole ranking, and removed music stays away', () => {
  const withMusic = applied(rankingOf([{}]), { bgm: { preset: 'cute-pop', mode: 'replace', volume: 0.3 } });
  expect(withMusic.bgm?.preset).toBe('cute-pop');
  expect(applied(withMusic, { bgm: undefined }).bgm).toBeUndefined();
  // The row's scene still holds the music here. Opening it takes the ranking's setting, which is
  // none, so an old scene can't bring the music back.
  expect(applied({ ...withMusic, bgm: undefined }, { end: 5 }).bgm).toBeUndefined();
});

test('the edit of another source gives nothing', () => {
  const project = rankingOf([{ videoScale: 2, fit: 'contain' }]);
  // The scene belongs to an earlier source, so its cut is ignored and the whole range plays. The
  // row's zoom and fit were left by that edit too, so 1 and the ranking's own fit apply.
  editScene(project, 1, { sourceId: 'earlier', cuts: [{ start: 2, end: 3 }] });
  expect(rankingSceneCuts(rowOf(project, 1))).toEqual([{ start: 0, end: 10 }]);
  expect(rankingSceneProject(project, rowOf(project, 1))).toMatchObject({ videoScale: 1, fit: 'cover' });
});

test.each([
  { what: 'cut out of a scene', cuts: [{ start: 0, end: 3.5 }], autoSubtitles: true },
  { what: 'cut off at its end', cuts: undefined, autoSubtitles: true },
  { what: 'cut off while subtitles are turned off', cuts: undefined, autoSubtitles: false },
])('lines that were $what come back with their voice; one whose voice stayed does not', ({ cuts, autoSubtitles }) => {
  const line = (start: number, text: string) => ({ start, end: start + 1, text });
  const heard = [line(0, '어'), line(1.2, '하나'), line(2.5, '둘'), line(4, '셋'), line(6, '넷')];
  // The corrected line is only in the undo history, and '넷' only among the recognised lines. Both
  // sources are needed, and the history goes first where they overlap.
  const corrected = heard.map(cue => (cue.text === '셋' ? line(4, '고친 셋') : cue));
  const project = rankingOf([{}]);
  editScene(project, 1, {
    cuts,
    autoSubtitles,
    subtitleCues: [line(1.2, '하나'), line(2.5, '둘')],
    asrSubtitleCues: heard,
    trimHistory: { past: [{ start: 0, end: 10, subtitleCues: corrected.slice(0, 4) }], future: [] },
  });
  // With cuts, what was played ends at 3.5. Without them the last subtitle tells the old end,
  // which is 3.5 as well, so all three cases lead to the same lines.
  const row = Object.assign(rowOf(project, 1), { end: 9 });
  expect(dropOutgrownCuts(row, 'end')).toBe(true);
  // '어' lies at 0 to 1, which was played without a subtitle, so its absence was chosen and it
  // stays away.
  expect(row.sceneEdit?.subtitleCues?.map(({ text }) => text)).toEqual(['하나', '둘', '고친 셋', '넷']);
  // The cuts are gone and the lines are back, so a second call finds nothing to do.
  expect(dropOutgrownCuts(row, 'end')).toBe(false);
});

test("a scene opens with the speech of its own video, never with that of the row's previous one", () => {
  const spokenCues = [{ start: 1, end: 2, text: 'Hello' }];
  const project = rankingOf([{ spokenCues }], { rankingCaptionMode: 'speech' });
  const row = rowOf(project, 1);
  const heard = { language: 'english', engine: RANKING_SPEECH_ENGINE, complete: true, processedUntil: 10 } as const;
  row.speechCache = { ...heard, key: rankingSpeechKey(row, 'english'), segments: spokenCues };
  // A shorter range is still the same video, so its speech stays usable.
  expect(rankingSceneProject(project, { ...row, end: 5 }).subtitleCues).toEqual(spokenCues);
  // Only the source differs here. The row's cues are still there but belong to the previous video,
  // so the scene opens without any and with subtitles off.
  const swapped = rankingSceneProject(project, { ...row, sourceId: 'another' });
  expect(swapped).toMatchObject({ autoSubtitles: false, subtitleCues: [], asrSubtitleCues: [] });
});

test("AI copy replaces its own texts, never the creator's, and is due again for another video", () => {
  const scenes = (text: string) => [1, 2].map(rank => ({ rank, title: text, description: text }));
  // A label equal to the file's name wasn't typed by anyone, so it may be replaced. It is kept as
  // originalLabel, also when the copy is made a second time.
  const fromFile = { label: '바다', sourceName: '바다.mp4' };
  const project = rankingOf([{ note: '내 설명' }, fromFile]);
  const first = applyRankingCopy(project, scenes('처음'), 'ko');
  const second = applyRankingCopy(first, scenes('다시'), 'ko');
  expect(second.rows.slice(0, 2)).toMatchObject([
    { label: '장면 1', note: '내 설명', captionOrigin: 'manual-description' },
    { label: '다시', originalLabel: '바다', note: '다시', captionOrigin: 'ai-description' },
  ]);
  expect(needsRankingCopy(second)).toBe(false);
  expect(needsRankingCopy(applyRankingCopy(first, scenes('브루드독'), 'ko'))).toBe(true);
  expect(needsRankingCopy({ ...second, subtitle: 'The best of today' })).toBe(true);
  // The texts in this row were written for the previous video, so copy is due again, unless AI
  // copy is turned off.
  rowOf(second, 2).sourceId = 'other';
  expect([second, { ...second, aiSceneCopy: false }].map(needsRankingCopy)).toEqual([true, false]);

  // A video that is fetched may bring another name than its link.
  const fetched = { label: 'Puppy', given: { label: 'Puppy' }, sourceName: 'Puppy · official', note: '내 설명' };
  expect(needsRankingCopy(rankingOf([fetched]))).toBe(true);

  // What is typed over the model's texts is the creator's own as well.
  Object.assign(rowOf(second, 2), { label: '내 제목', note: '내 설명' });
  expect(needsRankingCopy(second)).toBe(false);
});

test('a model is given what tells about the video, and no name that a device made up', () => {
  const titles = (fields: Partial<RankingRow>) =>
    rankingCopyRows(rankingOf([fields])).map(({ sourceTitle }) => sourceTitle);
  const names = ['VID_20261226_193012.mp4', 'IMG-20261226-WA0001.mp4', '20261226_193012.mp4', 'Screen_Recording_1.mp4'];
  for (const sourceName of names) {
    // Cutting off '.mp4' gives the label that the file itself brings. It tells as little as the
    // name, so the row is left out.
    expect(titles({ sourceName, label: sourceName.slice(0, -4) })).toEqual([]);
    expect(titles({ sourceName, label: '바다 산책' })).toEqual(['바다 산책']);
  }
  // A telling file name goes before the typed label. Once label and note are both the creator's,
  // there is nothing left to write and the row isn't sent.
  expect(titles({ sourceName: '바다 2.mp4', label: '파도' })).toEqual(['바다 2.mp4']);
  expect(titles({ sourceName: '바다 2.mp4', label: '파도', note: '내 설명' })).toEqual([]);

  const label = '첫눈을 본 강아지';
  const found = { youtubeUrl: shortLink('aaaaaaaaaaa'), label, given: { label }, sourceName: 'videoplayback.mp4' };
  // The file name says nothing, but the label given with the link does. A label typed over it
  // takes its place.
  expect(titles(found)).toEqual([label]);
  expect(titles({ ...found, label: '눈 오는 날' })).toEqual(['눈 오는 날']);
  const named = { given: { label: 'videoplayback', ofFile: true } };
  expect(titles({ ...found, ...named, label: '눈 오는 날' })).toEqual(['눈 오는 날']);
  const [copied] = applyRankingCopy(
    rankingOf([found]),
    [{ rank: 1, title: '새 제목', description: '설명' }],
    'ko',
  ).rows;
  // The model's own title must not come back to it as a fact about the video, so the given label
  // is still sent after the copy.
  expect(titles({ ...copied })).toEqual([label]);
});
