import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone, type Phone } from '../../../simulator/phone/install';
import type { RankingContext } from '../core/state';
import type { RankingProject } from '../model/project-data';
import type { RankingPlayer } from '../player/player';

// Production inside the phone. Only the recording is left out, which the tests of the player and of the app make.

let phone: Phone = installPhone();
const { shortLink } = await import('../../bridge/video-links');
const { editScene, rankingOf, rowOf } = await import('../model/testing');
const { RANKING_SPEECH_ENGINE, rankingSpeechKey } = await import('../model/speech-data');
const { sceneOf } = await import('../player/testing');
const { rankingLoadOutput, rankingProjects } = await import('../store/ranking-store');
const { fillStore, openStudio, storeClips } = await import('../studio/testing');

const record = vi.hoisted(() => vi.fn());
vi.mock('../player/player', async original => {
  const { createRankingPlayer } = await original<typeof import('../player/player')>();
  return {
    createRankingPlayer(...parts: Parameters<typeof createRankingPlayer>) {
      const player = createRankingPlayer(...parts);
      const play = (project: RankingProject, options: Parameters<RankingPlayer['play']>[1]) =>
        options?.record ? record(project) : player.play(project, options);
      return { ...player, play };
    },
  };
});

const recorded = () => ({ blob: new Blob(['video'], { type: 'video/webm' }), duration: 20, poster: '' });

beforeEach(() => {
  phone = installPhone();
  record.mockReset().mockImplementation(async () => recorded());
});

const callsTo = (plugin: string, operation: string) =>
  phone.calls.filter(call => call.plugin === plugin && call.operation === operation).length;

const linked = (id: string) => ({ sourceId: '', duration: 0, end: 0, youtubeUrl: shortLink(id), catalogDuration: 9 });

async function twoScenes(more: Partial<RankingProject> = {}): Promise<RankingProject> {
  await storeClips('red', 'blue');
  return rankingOf([sceneOf('red', 0, 4), sceneOf('blue', 0, 4)], {
    autoFitEnabled: false,
    aiSceneCopy: false,
    ...more,
  });
}

test('one press fits, fetches, writes and saves; what a stop left is kept, and nothing is done twice', async () => {
  const onRendered = vi.fn(async () => undefined);
  const project = rankingOf([linked('sim4-short1'), linked('sim4-short2')], {
    shortSourcesOnly: true,
    outputLanguage: 'en',
  });
  const studio = await openStudio(project, { onRendered });
  const unscript = phone.script('YouTubeOriginal', 'start', (options, real) => {
    if ((options as { videoId: string }).videoId === 'sim4-short2') studio.press('cancel');
    return real();
  });
  studio.press('produce');
  await expect.poll(() => studio.toast.mock.lastCall).toEqual(['제작을 취소했어요. 연결한 원본은 유지돼요.']);
  const stopped = await studio.stored();
  expect(stopped.rows.slice(0, 2).map(({ sourceId }) => sourceId)).toEqual(['youtube:sim4-short1', '']);
  expect(studio.text('.rank-error')).toBe('');

  unscript();
  studio.press('produce');
  await expect.poll(() => onRendered.mock.calls.length).toBe(1);
  const made = await studio.stored();
  expect(made).toMatchObject({ id: stopped.id, sceneCopy: { language: 'en' }, displayTranslation: { target: 'en' } });
  expect(await rankingLoadOutput(made.outputId ?? '')).toMatchObject({ saved: true, revision: made.revision });
  expect(studio.text('.rank-result h3')).toBe('✓ 완성된 영상');
  expect(callsTo('YouTubeOriginal', 'start')).toBe(3);

  const [drafts, questions] = [(await rankingProjects()).length, callsTo('OnDeviceLlm', 'generate')];
  studio.press('produce');
  await expect.poll(() => onRendered.mock.calls.length).toBe(2);
  expect(await studio.stored()).toMatchObject({ id: made.id, revision: made.revision });
  expect([(await rankingProjects()).length, callsTo('OnDeviceLlm', 'generate')]).toEqual([drafts, questions]);

  studio.find('[data-quick-translate="original"]').click();
  await expect.poll(() => studio.toast.mock.lastCall).toEqual(['🇰🇷 한국어(원문) 표시로 바꿨어요!']);
  expect(await studio.stored()).toMatchObject({ outputLanguage: 'original', sceneCopy: { language: 'ko' } });
});

test('only a new take of the same scenes goes on with the upload texts of the last one', async () => {
  const onRendered = vi.fn<NonNullable<RankingContext['onRendered']>>(async () => undefined);
  const project = await twoScenes();
  const others = { ...project, rows: rankingOf([sceneOf('red', 4, 4), sceneOf('blue', 4, 4)]).rows };
  for (const draft of [project, { ...project, title: '고침' }, others]) {
    const studio = await openStudio(draft, { onRendered });
    const made = onRendered.mock.calls.length;
    studio.press('produce');
    await expect.poll(() => onRendered.mock.calls.length).toBe(made + 1);
    await studio.leave();
  }
  const shortIds = onRendered.mock.calls.map(([, , { shortId }]) => shortId);
  expect(shortIds).toEqual([undefined, undefined, expect.any(String)]);
});

test("the first production shows how far the phone's model has come", async () => {
  phone = installPhone({ downloadSeconds: 2 });
  const studio = await openStudio(await twoScenes({ aiSceneCopy: true }));
  studio.press('produce');
  const bar = studio.host.querySelector<HTMLProgressElement>('.rank-progress progress');
  await expect.poll(() => bar?.value, { interval: 20 }).toBeGreaterThan(0.2);
  expect(studio.text('.rank-progress')).toContain('/ 1.19GB');
  await expect.poll(() => record.mock.calls.length).toBe(1);
});

test('a video that cannot be fetched is named by its rank', async () => {
  const studio = await openStudio(rankingOf([linked('sim4-short3'), linked('sim4-gone01')], { autoFitEnabled: false }));
  studio.press('produce');
  await expect.poll(() => studio.text('.rank-error')).toMatch(/^2위 원본 연결 실패: /);
  expect((await studio.stored()).rows[0]).toMatchObject({
    sourceId: 'youtube:sim4-short3',
    end: expect.closeTo(10, 0),
  });
});

test('speech is recognised once, and not for a scene with an edit of its own', async () => {
  const project = await twoScenes({ rankingCaptionMode: 'speech', speechLanguage: 'korean' });
  editScene(project, 2, {});
  const studio = await openStudio(project);
  studio.press('produce');
  await expect.poll(() => studio.text('.rank-result') || studio.text('.rank-error')).toContain('파일 저장됨');
  const { rows, revision } = await studio.stored();
  expect(rows[0]).toMatchObject({ captionOrigin: 'phone-speech', speechCache: { complete: true, processedUntil: 4 } });
  expect(rows[0]?.spokenCues?.[0]?.text).toContain('안녕하세요');
  expect(rows[1]).not.toHaveProperty('speechCache');

  studio.press('produce');
  await expect.poll(() => record.mock.calls.length).toBe(2);
  expect((await studio.stored()).revision).toBe(revision);
});

test('recognition that was stopped inside a scene goes on where it was', async () => {
  await storeClips('talk', 'red');
  const scenes = [{ ...sceneOf('talk', 10, 30), duration: 186 }, sceneOf('red', 0, 4)];
  const settings = { autoFitEnabled: false, aiSceneCopy: false, rankingCaptionMode: 'speech' } as const;
  const studio = await openStudio(rankingOf(scenes, { ...settings, speechLanguage: 'korean' }));
  const starts: number[] = [];
  phone.script('AudioChunks', 'read', (options, real) => {
    if (starts.push((options as { start: number }).start) === 3) studio.press('cancel');
    return real();
  });
  studio.press('produce');
  await expect.poll(() => studio.toast.mock.lastCall?.[0]).toContain('제작을 취소했어요');
  studio.press('produce');
  await expect.poll(() => record.mock.calls.length).toBe(1);
  // The first window is followed by what is said at its end. The second run first reads what came before its own, to hear
  // a sentence that was cut off.
  expect(starts).toEqual([10, 35, 35, 29.5, 35, 0]);
  const windows = (await studio.stored()).rows[0]?.spokenCues?.map(({ start }) => (start < 35 ? 1 : 2));
  expect(new Set(windows)).toEqual(new Set([1, 2]));
});

test('an edited scene that was made longer is listened to where nobody has yet, and only once', async () => {
  await storeClips('talk', 'red');
  const settings = { autoFitEnabled: false, aiSceneCopy: false, rankingCaptionMode: 'speech' } as const;
  const project = rankingOf([{ ...sceneOf('talk', 10, 10), duration: 186 }, sceneOf('red', 0, 4)], {
    ...settings,
    speechLanguage: 'korean',
  });
  const row = rowOf(project, 1);
  const cache = { language: 'korean', engine: RANKING_SPEECH_ENGINE, complete: true, processedUntil: 20 } as const;
  row.speechCache = { ...cache, segments: [], key: rankingSpeechKey(row, 'korean') };
  const corrected = { start: 11, end: 12, text: '고친 말' };
  editScene(project, 1, { autoSubtitles: true, subtitleCues: [corrected] });
  row.end = 40;
  const studio = await openStudio(project);
  const starts: number[] = [];
  phone.script('AudioChunks', 'read', (options, real) => {
    starts.push((options as { start: number }).start);
    return real();
  });
  studio.press('produce');
  await expect.poll(() => record.mock.calls.length).toBe(1);
  // What came just before is read for a sentence that the old end has cut off.
  expect(starts).toEqual([14.5, 20, 0]);
  const lines = (await studio.stored()).rows[0]?.sceneEdit?.subtitleCues;
  expect(lines?.[0]).toEqual(corrected);
  expect(lines?.slice(1).every(({ start }) => start >= 20)).toBe(true);
  expect(lines?.length).toBeGreaterThan(1);

  studio.press('produce');
  await expect.poll(() => record.mock.calls.length).toBe(2);
  expect(starts).toHaveLength(3);
});

test('the preview that production stops does not unlock it', async () => {
  const recording = Promise.withResolvers();
  record.mockReturnValue(recording.promise);
  const studio = await openStudio(await twoScenes());
  studio.press('preview');
  studio.press('render');
  await expect.poll(() => record.mock.calls.length).toBe(1);
  studio.press('production');
  expect(studio.find('.rank-editing').inert).toBe(true);
  recording.resolve(recorded());
  await studio.idle();
  expect(record).toHaveBeenCalledOnce();
});

test('on a full store the video still reaches the device, once, and the draft names it when it is stored', async () => {
  const studio = await openStudio(await twoScenes());
  const free = fillStore('outputs');
  studio.press('produce');
  await expect.poll(() => studio.text('.rank-error')).toBe('영상은 저장됐어요. 저장 기록을 다시 저장해주세요.');
  expect(await studio.stored()).not.toHaveProperty('outputId');
  expect(studio.text('[data-rank-action="save"]')).toBe('저장 기록 다시 저장');

  free();
  const calls = phone.calls.length;
  studio.press('save');
  expect(await rankingLoadOutput((await studio.stored()).outputId ?? '')).toMatchObject({ saved: true });
  expect(phone.calls).toHaveLength(calls);
  expect(studio.text('[data-rank-action="save"]')).toBe('✓ 기기에 파일 저장됨');
});
