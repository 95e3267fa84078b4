/*
 * Checks the path from speech and loudness to cards, and from ticked cards to clips, mostly with
 * exact times. The input is made by small helpers: `cue` and `talk` give lines, generated arrays
 * give peaks, and `testCard` gives cards. The first groups cover finding windows in talk and in
 * songs, the later one how a card and its project are merged into a clip. A changed number in a
 * window rule therefore shows up here as a changed start or end.
 */
import { describe, expect, test } from 'vitest';
import { normalizeMusicClimaxConfig } from '../copy/music-settings';
import type { Project } from '../model/project';
import type { Recommendation } from '../model/recommendation';
import type { SubtitleCue } from '../model/transcript';
import { alignMusicClimaxWindow, musicWindowBounds } from './music-lengths';
import { envelopeOf, snapBoundaryToPause } from './rec-pauses';
import { fallbackWaveformRecommendations, recommendFromWaveform } from './rec-waveform';
import { targetWindowBounds } from './rec-windows';
import { testCard } from './testing';
import {
  bridgeSubtitleCueGaps,
  buildRecommendedClips,
  cueSummary,
  detectMusicSignals,
  musicSummary,
  selectRecommendedSegments,
} from './waveform-recommendations';

const cue = (start: number, end: number, text: string): SubtitleCue => ({ start, end, text });
const times = (cards: { start: number; end: number }[]) => cards.map(({ start, end }) => [start, end]);

/** Segments of 3.5 s with half a second between them. */
const talk = (count: number, texts: string[]) =>
  Array.from({ length: count }, (_, index) => cue(4 * index, 4 * index + 3.5, texts[index % texts.length] ?? ''));

describe('talk', () => {
  // Two topics with a greeting before them, the announcement "다음 아이템은" between them and a request
  // to subscribe after them.
  const pouch = [
    cue(0, 3, '안녕하세요 여러분 오늘은 파우치를 보여드릴게요'),
    cue(3.8, 7.5, '이 파우치는 진짜 가볍고 튼튼해요.'),
    cue(7.7, 11, '가격도 만원대라서 부담이 없어요.'),
    cue(12.5, 15, '다음 아이템은'),
    cue(15.3, 19, '두 번째로 소개할 립밤이에요.'),
    cue(19.2, 23, '촉촉함이 하루 종일 가요!'),
    cue(24.5, 28, '구독과 좋아요 부탁드려요'),
  ];

  // Both windows end 0.3 s after their last line, 11 to 11.3 and 23 to 23.3. The announcement from
  // 12.5 to 15 s falls between them, and the farewell at 24.5 s is left out.
  test('windows hold whole sentences, no announcement and no farewell', () => {
    const cards = selectRecommendedSegments({ transcript: pouch, duration: 30 });
    expect(times(cards)).toEqual([
      [0, 11.3],
      [15.3, 23.3],
    ]);
    expect(cards[1]).toMatchObject({ id: 'rec-2', index: 1, label: '추천 2', duration: 8, source: 'transcript' });
    expect(cards[1]?.cues.map(({ text }) => text)).toEqual([
      '두 번째로 소개할 립밤이에요.',
      '촉촉함이 하루 종일 가요!',
    ]);
  });

  // The talk ends at 79.5 s, so the thanks at 100 s stand far apart from it. With five cards
  // wanted they still make none, but alone they give one, from 0.1 s before the line to 0.3 s
  // after it.
  test('a last word of thanks is no segment of its own, unless it is all there is', () => {
    const thanks = cue(100, 101.5, '감사합니다.');
    const cards = selectRecommendedSegments(
      { transcript: [...talk(20, ['이 가방은 정말 가벼워요.']), thanks], duration: 120 },
      { count: 5 },
    );
    expect(Math.min(...cards.map(({ duration }) => duration))).toBeGreaterThan(11);
    expect(selectRecommendedSegments({ transcript: [thanks], duration: 120 })).toMatchObject([
      { start: 99.9, end: 101.8 },
    ]);
  });

  // Six lines end at 23.5 s and can't fill three cards. The sentence at 100 s then counts although
  // its window of 2.4 s is far below the 13 s that `targetWindowBounds` gives as the least for a
  // source of 120 s.
  test('a short closing sentence makes a card while cards are missing', () => {
    const transcript = [...talk(6, ['이 가방은 정말 가벼워요.']), cue(100, 102, '결국 답은 복습이에요.')];
    expect(selectRecommendedSegments({ transcript, duration: 120 }, { count: 3 })).toContainEqual(
      expect.objectContaining({ start: 99.9, end: 102.3 }),
    );
  });

  // The end of 15.97 s is chosen because it becomes 16 in tenths, which is after the source.
  // `numberedCards` takes the smaller of the two, so the last card ends at exactly 15.97.
  test('nothing ends after the source', () => {
    const transcript = [cue(0.2, 5, '이 가방은 정말 가벼워요.'), cue(6, 15.9, '그래서 매일 들고 다녀요.')];
    for (const kind of ['talk', 'music'] as const) {
      const cards = selectRecommendedSegments({ transcript, duration: 15.97, kind });
      expect(Math.max(...cards.map(({ end }) => end))).toBeLessThanOrEqual(15.97);
    }
    expect(selectRecommendedSegments({ transcript, duration: 15.97 }).at(-1)?.end).toBe(15.97);
  });

  // A transcript that holds only a sound label counts as no speech. With one peak for each second
  // the loud part lies from 60 to 82 s, and the card must begin within 4 s of it. Without peaks
  // the same call still returns cards, marked as `default`.
  test('without speech the sound decides, without sound nothing but the length', () => {
    const transcript = [cue(0, 5, '[음악]')];
    const peaks = Float32Array.from({ length: 120 }, (_, second) => (second >= 60 && second < 82 ? 0.9 : 0.05));
    const [loud] = selectRecommendedSegments({ transcript, peaks, duration: 120, count: 1 });
    expect(loud).toMatchObject({ source: 'waveform', cues: [] });
    expect(Math.abs((loud?.start ?? 0) - 60)).toBeLessThan(4);
    expect(selectRecommendedSegments({ transcript, duration: 120 })[0]?.source).toBe('default');
  });

  // The three durations take the three branches of `targetWindowBounds`. At 10 s the target is
  // 0.28 × 10 = 2.8 and the least length 0.7 × 2.8 = 1.96, rounded to 2. At 60 s the gap would be
  // 2.1 and the margin 1.5, which the lower limits raise to 5 and 2.5.
  test('windows get longer with the source', () => {
    const bounds = (targetLen: number, minLen: number, maxLen: number, minGap: number, margin: number) => ({
      ...{ targetLen, minLen, maxLen, minGap, margin },
    });
    expect(targetWindowBounds(10)).toEqual(bounds(2.8, 2, 3.8, 0.5, 0));
    expect(targetWindowBounds(30)).toEqual(bounds(7.5, 5.3, 10.1, 1.8, 0.9));
    expect(targetWindowBounds(60)).toEqual(bounds(19, 13, 36, 5, 2.5));
    // Three windows of 2.8 s with two gaps of 0.5 s take 9.4 s, and the 0.6 s left over are split
    // between both ends.
    expect(times(fallbackWaveformRecommendations(10))).toEqual([
      [0.3, 3.1],
      [3.6, 6.4],
      [6.9, 9.7],
    ]);
    // Two windows of 1.5 s and the gap of 0.3 s need 3.3 s, so a source of 3 s holds just one, in
    // its middle.
    expect(times(fallbackWaveformRecommendations(3))).toEqual([[0.8, 2.3]]);
    // An empty list of peaks is treated as no sound: three windows of 19 s are spread evenly, with
    // 12.5 s free at both ends.
    expect(times(recommendFromWaveform([], 120))).toEqual([
      [12.5, 31.5],
      [50.5, 69.5],
      [88.5, 107.5],
    ]);
  });

  test('edges move into a pause, clear of the next word', () => {
    // Fifty bins over 5 s are 0.1 s each, so the pause lies from 2.0 to 2.5 s. An end at 1.9 and a
    // start at 2.6 both move to 2.3, which leaves 0.2 s before the sound returns.
    const peaks = Float32Array.from({ length: 50 }, (_, bin) => (bin >= 20 && bin < 25 ? 0.05 : 0.8));
    const sound = envelopeOf({ peaks }, 5);
    expect(snapBoundaryToPause(sound, 1.9, { role: 'end', radius: 0.55, min: 0, max: 5 })).toBe(2.3);
    expect(snapBoundaryToPause(sound, 2.6, { role: 'start', radius: 0.45, min: 0, max: 5 })).toBe(2.3);
  });

  test('subtitles run through short pauses, and hold nothing that nobody said', () => {
    const cues = [
      cue(0.5, 2, '하나'),
      { ...cue(3, 4, '추천 하이라이트 대사'), standIn: true as const },
      cue(3, 4, '둘 [음악]'),
    ];
    // The pause of 1 s between the lines is closed by letting the first run on to 3 s, and the
    // last one is stretched to the end of the clip. With a `maxGap` of 0.35 both stay open.
    expect(bridgeSubtitleCueGaps(cues, { clipStart: 0, clipEnd: 5 })).toEqual([cue(0, 3, '하나'), cue(3, 5, '둘')]);
    expect(bridgeSubtitleCueGaps(cues, { clipEnd: 6, maxGap: 0.35 })).toEqual([cue(0, 2, '하나'), cue(3, 4, '둘')]);
    // Brackets in lines with the timing `manual-srt` are the creator's own text and must survive,
    // unlike a sound label in recognised speech.
    const typed = { ...cue(0, 2, '[1단계] 물 붓기'), timing: 'manual-srt' as const };
    expect(bridgeSubtitleCueGaps([typed])).toEqual([typed]);
  });
});

describe('music', () => {
  test('a song is known by its title, its notes or its refrain', () => {
    expect(detectMusicSignals({ title: '봄밤 Official Video' })).toEqual({
      isLikelyMusic: true,
      confidence: 0.62,
      reasons: ['음악·라이브 제목'],
      reasonLabel: '음악·라이브 제목',
    });
    // Without a single sign the confidence is 0, yet `reasonLabel` still holds a general text, so
    // it can't be used to tell whether a song was found.
    expect(detectMusicSignals({ title: '여름 가방 리뷰' })).toMatchObject({
      confidence: 0,
      reasonLabel: '노래·후렴 패턴',
    });

    const notes = (count: number) =>
      Array.from({ length: 41 }, (_, index) => cue(index, index + 1, index < count ? '♪' : '말'));
    // Six of 41 lines are 14.6 % and seven are 17.1 %, so these counts enclose the share of note
    // lines from which a song is assumed.
    expect([6, 7].map(count => detectMusicSignals({ transcript: notes(count) }).confidence)).toEqual([0, 0.56]);

    // Five lines sung in turn, so in 24 lines each text comes at least four times.
    const song = talk(24, [
      '봄밤에 너를 불러',
      '꽃잎이 날리는 길',
      '처음 만난 그날처럼',
      '다시 걸어가네',
      '별빛 아래에서',
    ]);
    expect(detectMusicSignals({ transcript: song })).toMatchObject({ confidence: 0.52, reasons: ['반복 후렴 가사'] });
    // Two lines that come back are a refrain, however long the verses are.
    const lines = Array.from({ length: 40 }, (_, index) => String.fromCharCode(0xac00 + 200 * (index % 38)).repeat(6));
    // Only the texts of the first two lines return, at 38 and 39; the other 36 are sung once.
    expect(detectMusicSignals({ transcript: talk(40, lines) }).confidence).toBe(0.52);
  });

  // The expected numbers pin both the defaults and the way they shrink: a song of 10 s can't hold
  // a build-up of 3 s and a part of 26 s, so it gets 1.2 and 5.5.
  test('windows grow with the song and the settings', () => {
    const config = normalizeMusicClimaxConfig({});
    expect(config).toEqual({ targetDuration: 26, preRoll: 3, phraseStyle: 'killing', customPhrase: '' });
    expect(musicWindowBounds(10, config)).toEqual({
      preRoll: 1.2,
      minLen: 4.1,
      targetLen: 5.5,
      maxLen: 7.2,
      minGap: 0.6,
      margin: 0,
    });
    expect(musicWindowBounds(30, config)).toEqual({
      preRoll: 3,
      minLen: 12.5,
      targetLen: 15.6,
      maxLen: 19,
      minGap: 2,
      margin: 0.9,
    });
    expect(musicWindowBounds(240, config)).toEqual({
      preRoll: 3,
      minLen: 21.8,
      targetLen: 26,
      maxLen: 30.2,
      minGap: 9.6,
      margin: 6,
    });
    // Settings may also come under their names with `music` in front. A build-up of 9 s is lowered
    // to 8, and the longest window stops at 58 s although 70 were asked for.
    const longest = normalizeMusicClimaxConfig({ musicTargetDuration: 70, musicPreRoll: 9 });
    expect(musicWindowBounds(240, longest)).toMatchObject({ preRoll: 8, minLen: 49, maxLen: 58 });
    // A target of 5 s is raised to 10, while a build-up of 0 is a valid choice and must not turn
    // into the default of 3.
    expect(normalizeMusicClimaxConfig({ targetDuration: 5, preRoll: 0 })).toMatchObject({
      targetDuration: 10,
      preRoll: 0,
    });
  });

  test('the best card begins with the build-up of the loudest chorus', () => {
    // Four bins make a second, so the loud part begins at bin 640 = 160 s and ends at 190 s. The
    // card has to start before it by the build-up, hence the limit of 158.5 s.
    const peaks = Float32Array.from({ length: 960 }, (_, bin) => (bin >= 640 && bin < 760 ? 0.95 : 0.25));
    const cards = selectRecommendedSegments({ peaks, duration: 240, kind: 'music', title: '가수 - 봄밤' });
    const peak = cards.filter(card => card.isPeakClimax);
    expect(peak).toHaveLength(1);
    expect(peak[0]).toMatchObject({ source: 'music-audio', headline: '봄밤 · 킬링파트', musicPreRoll: 3 });
    expect(Math.abs((peak[0]?.climaxDropTime ?? 0) - 160)).toBeLessThan(2);
    expect(peak[0]?.start).toBeLessThan(158.5);
    expect(peak[0]?.summary).toBe('🔥 최고 킬링파트 · 빌드업+사운드 에너지 정점');
    // A build-up within 0.05 s of 3 is named without a number, any other above 0.2 s with its
    // seconds.
    expect(musicSummary({ cues: [] }, { ...normalizeMusicClimaxConfig({ preRoll: 1.5 }) })).toContain('빌드업 1.5초+');
  });

  test('lyrics alone are enough, and without them there are still cards', () => {
    const transcript = talk(50, [
      '봄밤에 너를 불러',
      '꽃잎이 날리는 길',
      '처음 만난 그날처럼',
      '다시 걸어가네',
      '별빛 아래에서',
    ]);
    const cards = selectRecommendedSegments({ transcript, duration: 200 }, { kind: 'music', preRoll: 0 });
    expect(new Set(cards.map(({ source }) => source))).toEqual(new Set(['music-lyrics']));

    // A chorus that begins at 40.4 s begins with the line at 40 s, and the window ends with one.
    const view = { start: 0, end: 200 };
    const bounds = musicWindowBounds(200, normalizeMusicClimaxConfig({ preRoll: 0 }));
    const window = alignMusicClimaxWindow(40.4, { view, bounds, cues: transcript });
    expect(window).toMatchObject({ start: 39.8, cues: transcript.slice(10, 16) });
    expect(window.end).toBe(63.9);
    // With neither words nor sound the card is marked as `default` but still as a part of a song,
    // so it is later treated as music.
    expect(selectRecommendedSegments({ duration: 60, kind: 'music' })[0]).toMatchObject({
      source: 'default',
      musicClimax: true,
    });
  });
});

describe('clips of ticked cards', () => {
  // The range from 15 to 55 s with a hole from 33 to 35 s decides which cards inherit cuts. There
  // is no headline here, so a card's own is used unless a test adds one.
  const project: Project = {
    ...{ id: 'p', kind: 'file', title: '여름 가방', createdAt: 0, updatedAt: 0 },
    ...{ start: 15, end: 55, caption: '', style: 'clean', ratio: '1:1', fit: 'cover' },
    cuts: [
      { start: 15, end: 33 },
      { start: 35, end: 55 },
    ],
  };
  const card = (index: number, start: number, end: number, more?: Partial<Recommendation>) =>
    testCard(start, end, {
      ...{ id: `rec-${index + 1}`, index, label: `추천 ${index + 1}`, headline: `제목 ${index}` },
      cues: [cue(start, end, '이 가방은 정말 가벼워요')],
      ...more,
    });
  // The card is both the only one ticked and the first of all, the one case in which a headline or
  // note of the project can go before the card's.
  const clipOf = (one: Recommendation, changes: Partial<Project> = {}) =>
    buildRecommendedClips([one], [0], { ...project, ...changes }, 120)[0];

  test('one for each, in the order of the cards', () => {
    const cards = [card(0, 0, 10), card(1, 20, 30), card(2, 60, 70)];
    // The repeated 2 gives one clip, the 7 has no card and is ignored, and the order of the ticks
    // doesn't count. The ratio becomes 9:16 although the project has 1:1.
    const clips = buildRecommendedClips(cards, [2, 0, 2, 7], project, 120);
    expect(clips.map(clip => [clip.recommendedLabel, clip.headline, clip.ratio])).toEqual([
      ['추천 1', '제목 0', '9:16'],
      ['추천 3', '제목 2', '9:16'],
    ]);
    // The third card ends at 70 s, after a source of 65 s, and one such clip makes the whole call
    // fail.
    expect(() => buildRecommendedClips(cards, [2], project, 65)).toThrow('0.1~60초');
  });

  test('the cuts of the project count only where its range reaches', () => {
    // This card ends at 70 s, beyond the project's 55, so the cuts are ignored and it stays whole.
    expect(clipOf(card(0, 50, 70))).toMatchObject({ start: 50, end: 70 });
    expect(clipOf(card(0, 30, 40))?.cuts).toEqual([
      { start: 30, end: 33 },
      { start: 35, end: 40 },
    ]);
    expect(clipOf(card(0, 30, 40, { _cutsCleared: true }))).not.toHaveProperty('cuts');
    expect(clipOf(card(0, 30, 40, { musicClimax: true }))).not.toHaveProperty('cuts');
    // A single piece needs no list of cuts: it becomes the start and end of the clip.
    const narrowed = clipOf(card(0, 60, 80, { cuts: [{ start: 62, end: 70 }] }));
    expect(narrowed).toMatchObject({ start: 62, end: 70 });
    expect(narrowed).not.toHaveProperty('cuts');
  });

  test('a card of which nobody knows what is said never has the headline of another', () => {
    const cards = [card(0, 0, 10, { headline: '' }), card(1, 20, 30), card(2, 60, 70, { headline: '' })];
    const headlines = (checked: number[], headline: string) =>
      buildRecommendedClips(cards, checked, { ...project, headline }, 120).map(clip => clip.headline);
    // The project's headline belongs to the second card, so the cards without one stay empty. A
    // headline that no card has, as in the third case, may fill the gap.
    expect(headlines([0, 1, 2], '제목 1')).toEqual(['', '제목 1', '']);
    expect(headlines([2], '제목 1')).toEqual(['']);
    expect(headlines([0, 1], '영상 제목')).toEqual(['영상 제목', '제목 1']);
    // Even the only ticked card, which would take the project's headline, keeps its own when that
    // headline is about another card.
    const first = card(0, 0, 10);
    expect(buildRecommendedClips([first, card(1, 20, 30)], [0], { ...project, headline: '제목 1' }, 120)).toMatchObject(
      [{ headline: '제목 0' }],
    );
  });

  test('what the creator typed stays, what stands in for speech doesn’t get into the video', () => {
    const typed = {
      headline: '내 제목',
      _globalHeadlineEdited: true,
      reinterpretationNote: '내 해설',
      reinterpretationEdited: true,
    };
    expect(clipOf(card(0, 0, 10), typed)).toMatchObject({ headline: '내 제목', reinterpretationNote: '내 해설' });
    // Without the flag for an edited headline the project's still wins, because the card is the
    // first and only one. A headline edited on the card itself goes before both.
    expect(clipOf(card(0, 0, 10), { headline: '내 제목' })?.headline).toBe('내 제목');
    expect(clipOf(card(0, 0, 10, { headlineEdited: true }), typed)?.headline).toBe('제목 0');

    const summary = '말소리가 또렷하게 이어지는 추천 구간';
    const silent = {
      source: 'waveform',
      summary,
      cues: [{ ...cue(0, 10, '추천 하이라이트 대사'), standIn: true }],
    } as const;
    const subtitleCues = [cue(1, 3, '원래 자막이에요'), cue(20, 30, '다른 구간이에요')];
    const clip = clipOf(card(0, 0, 10, { ...silent, cues: [...silent.cues] }), { subtitleCues });
    expect(clip).toMatchObject({
      caption: '',
      subtitleCues: [subtitleCues[0]],
      reinterpretationNote: '원래 자막이에요',
    });
  });
});

test('the row of a card is one short line', () => {
  // Texts are trimmed and an empty one is left out, so no separator stands without a text beside
  // it.
  expect(cueSummary([cue(0, 1, ' 하나 '), cue(1, 2, ''), cue(2, 3, '둘')])).toBe('하나 · 둘');
});
