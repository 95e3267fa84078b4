/*
 * Pins down the Korean texts that the copy functions write: cleaning of cues, commentary,
 * headlines, joined clauses and song phrases. Most cases pass short cues or items through the
 * public builders and compare whole strings, so a change to a word list or to the order of a pool
 * shows up here. Raising `cycleIndex` over several calls walks through a pool, which lets a test
 * see every choice or prove that a bad one is absent. Only the song tests share state, through
 * `localStorage`, and they clear it after each test.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { buildCombinedReinterpretationNote, buildReinterpretationNote } from './commentary';
import {
  clampCommentary,
  cleanLyricCueText,
  cleanSongTitleCore,
  cleanSubtitleCueText,
  isDuplicateOfHeadline,
  isTransitionOrDanglingCommentary,
  normCompare,
} from './cue-text';
import {
  buildCombinedRecommendationHeadline,
  buildRecommendationHeadline,
  clampHeadlineText,
  makeHeadline,
  openingHeadline,
} from './headline';
import { buildMusicRecommendationHeadline, buildMusicRecommendationNote } from './music-phrase';
import {
  MUSIC_PHRASE_STORAGE_KEY,
  readStoredMusicPhrase,
  resolveMusicPhraseMeta,
  writeStoredMusicPhrase,
} from './music-settings';
import { connectFirstClause, isUsable, polishCommentarySentence, topicName } from './sentences';
import { countOf, nonSpeech, productWords } from './vocabulary';

/**
 * Every cue has the same times, so order in the array is what places one after another; `more`
 * adds marks such as `hidden` or `chorusScore`.
 */
const cue = (text: string, more = {}) => ({ start: 0, end: 1, text, ...more });

// Each row holds a function, its input and the expected text. Several rows come in pairs that mark
// a border: a bracketed sound goes while "(음성)" stays, and "[Chorus]" goes from a lyric while
// "[가사]" stays. In "1,200원" the comma is followed by three digits, so it doesn't divide the
// headline. "네. 좋아." is passed over because the first word is an interjection and the second has
// only two letters, below the four a headline needs.
test.each([
  [cleanSubtitleCueText, '[음악]', ''],
  [cleanSubtitleCueText, '(박수 소리) 감사합니다', '감사합니다'],
  [cleanSubtitleCueText, '(음성) 네', '(음성) 네'],
  [cleanSubtitleCueText, '>> a > b ♪♪', 'a > b'],
  [cleanLyricCueText, '[Chorus] 너를 사랑해 ♪', '너를 사랑해'],
  [cleanLyricCueText, '[가사] 너를', '[가사] 너를'],
  [cleanSongTitleCore, '가수 - 봄밤 (Official Video)', '봄밤'],
  [cleanSongTitleCore, '봄밤 Official Lyric Video | 4K', '봄밤'],
  [cleanSongTitleCore, '#봄 MV', ''],
  [polishCommentarySentence, '음, 근데 이 크림은 진짜 진짜 촉촉해요ㅋㅋ', '이 크림은 진짜 촉촉해요'],
  [polishCommentarySentence, '이건 진짜 최고야!', '이건 진짜 최고예요!'],
  [polishCommentarySentence, '사실 이게 제일 중요하거든.', '사실 이게 제일 중요하거든요'],
  [polishCommentarySentence, '근데 좋아요', '근데 좋아요'],
  [makeHeadline, '그리고, 이 가방은 가볍고 튼튼해요. 가격도 착해요', '이 가방은 가볍고 튼튼해요.'],
  [makeHeadline, '네. 좋아. 오늘 소개할 제품은 립밤이에요', '오늘 소개할 제품은 립밤이에요'],
  [makeHeadline, '가격은 1,200원이에요', '가격은 1,200원이에요'],
  [clampHeadlineText, '✨ AI 추천 2 · 여름 필수템 모음', '여름 필수템 모음'],
  [clampHeadlineText, '추천 제목: 네', ''],
] as [(text: string) => string, string, string][])('%o of "%s"', (write, text, expected) => {
  expect(write(text)).toBe(expected);
});

test('what breaks off or only announces is no commentary', () => {
  const open = [
    '',
    '그래서 다음 아이템은요',
    '두 번째 제품',
    '자 그럼 이번 가방은 소개해 드릴게요',
    '정말 좋았는데요.',
    '이 크림 진짜',
  ];
  // Filtering for the offenders, instead of checking each text alone, makes a failure list the
  // very texts that were judged wrongly.
  expect(open.filter(text => !isTransitionOrDanglingCommentary(text))).toEqual([]);
  const closed = ['이 크림은 보습이 오래가요.', '두 번째 제품은 정말 좋아요'];
  expect(closed.filter(isTransitionOrDanglingCommentary)).toEqual([]);
  expect(countOf('립스틱 립밤', productWords)).toBe(2);
  // Only a text that is all sign or note counts as non-speech; one with words after the sign
  // doesn't.
  expect(['♪', '[박수]', '♪ 사랑해'].map(text => nonSpeech.test(text))).toEqual([true, true, false]);
});

test('long texts end between words, and never in half an emoji', () => {
  // Trimmed, this is 99 characters. A space counts as a place to cut only from position 35, which
  // is 0.55 × 64 rounded down, and at most 63 characters may stand before the "…"; the pattern
  // checks both bounds.
  const long = clampCommentary('아주 촉촉한 크림 '.repeat(10));
  expect(long).toMatch(/^.{35,63}…$/);
  // The emoji takes two code units, at positions 62 and 63. A plain cut at 63 would keep its first
  // half, so the whole emoji has to go and 62 syllables remain. The headline below does the same
  // with its cut at 39.
  expect(clampCommentary(`${'가'.repeat(62)}🔥${'가'.repeat(9)}`)).toBe(`${'가'.repeat(62)}…`);
  expect(makeHeadline(`${'가'.repeat(38)}🔥${'가'.repeat(9)}`)).toBe(`${'가'.repeat(38)}…`);
  expect(resolveMusicPhraseMeta({ customPhrase: `${'가'.repeat(23)}🔥` }).customPhrase).toBe('가'.repeat(23));
});

describe('commentary', () => {
  const headline = '여름 필수템 가방 추천';

  test('doesn’t repeat the headline', () => {
    // The headline's key has 9 letters and the text's 11; one contains the other and 9 / 11 is
    // about 0.82, above the limit of 0.72. The next text has 19, and 9 / 19 is about 0.47, so it
    // says enough of its own.
    expect(isDuplicateOfHeadline('여름 필수템 가방 추천해요', normCompare(headline))).toBe(true);
    expect(isDuplicateOfHeadline('이번 여름 필수템 가방 추천 이유를 알려드려요', normCompare(headline))).toBe(false);
  });

  test('begins with the reason of the planner and goes on with what is said', () => {
    const cues = [
      cue('[음악]'),
      cue('숨은 말은 아무도 못 봐요', { hidden: true }),
      cue('이 크림은 보습이'),
      cue('정말 오래가요'),
      cue('구독과 좋아요 부탁드려요'),
    ];
    const note = 'AI 편집 기획 · 보습력 차이를 직접 비교해 보여줘요';
    const first = buildReinterpretationNote({ cues, note, headline });
    expect(first).toBe('보습력 차이를 직접 비교해 보여줘요');
    // With a previous note the planner's reason is skipped. The spoken sentence is alone in the
    // pool, so the variant made from its topic joins it, and turn 1 picks that variant.
    const second = buildReinterpretationNote({ cues, note, headline, previousNote: first, cycleIndex: 1 });
    expect(second).toBe('이 크림은 보습이 정말 오래가요, 꼭 확인해야 할 핵심 포인트예요');
    // This reason is too general to show, so even the first request falls through to the spoken
    // words.
    expect(buildReinterpretationNote({ cues, note: 'AI 편집 기획 · 선택 이유', headline })).toBe(
      '이 크림은 보습이 정말 오래가요',
    );
    expect(buildReinterpretationNote({ cues: [cue('[음악]')] })).toBe('');
  });

  test('joins no half of a sentence with what follows the hidden rest of it', () => {
    const [from, rest, next] = ['40분 이후에', '난방이 꺼지도록 설정했어요.', '환기가 약풍으로 가동되고 있습니다.'];
    const cues = [cue(from), cue(rest, { hidden: true }), cue(next)];
    const [said, half] = ['환기가 약풍으로 가동되고 있습니다', from];
    // Without a transcript the hidden sentence is unknown, and the whole visible sentence comes
    // before the half one.
    expect(buildReinterpretationNote({ cues })).toBe(said);
    const transcript = cues.map(({ text }) => text).join(' ');
    // The transcript now contains the hidden words too. With `said` left out, every turn has to
    // give the same half; a joined or hidden text in the pool would appear as a second value in
    // the set.
    const others = [0, 1, 2].map(cycleIndex =>
      buildReinterpretationNote({ cues, transcript, previousNote: said, cycleIndex }),
    );
    expect(new Set(others)).toEqual(new Set([half]));
  });

  test('joins the points of two segments', () => {
    const items = [{ cues: [cue('이 가방은 정말 가벼워요')] }, { cues: [cue('이 크림은 보습이 오래가요')] }];
    // Turns 0 to 2 show the order of the pool: joined clauses, then the first name before the
    // second sentence, then the summaries. There is no third segment, so the summary with three
    // names is missing and "부터 … 까지" comes third.
    const notes = [0, 1, 2].map(cycleIndex => buildCombinedReinterpretationNote(items, { cycleIndex }));
    expect(notes).toEqual([
      '이 가방은 정말 가볍고, 이 크림은 보습이 오래가요',
      '이 가방에 이어 이 크림은 보습이 오래가요',
      '이 가방부터 이 크림까지 알짜 추천 포인트를 모았어요',
    ]);
  });

  test('joins two names by how the first one ends', () => {
    // One point per segment and no third name give at most five texts, so eight turns go through
    // the whole pool.
    const notesOf = (first: string, second: string) =>
      Array.from({ length: 8 }, (_, cycleIndex) =>
        buildCombinedReinterpretationNote([{ cues: [cue(first)] }, { cues: [cue(second)] }], { cycleIndex }),
      );
    // "숙소" ends in a vowel and takes "와"; "장작" below ends in a consonant and takes "과".
    const [lodging, octopus] = ['숙소는 역에서 가까운 데가 좋아요', '문어는 시장에서 사는 게 싸요'];
    expect(notesOf(lodging, octopus)).toContain('숙소와 문어, 놓치기 아까운 핵심 포인트예요');
    expect(notesOf('장작은 마른 걸 사세요', octopus)).toContain('장작과 문어, 놓치기 아까운 핵심 포인트예요');
    // "이제" is an adverb, so no particle that belongs to a name may follow it.
    expect(notesOf('이제는 메뉴가 중요해요', octopus).filter(note => /이제(?:[와부]|에 )/.test(note))).toEqual([]);
  });

  test('puts no particle after a sentence, and asked again tells of one segment', () => {
    const items = [{ cues: [cue('날씨가 추워졌기 때문이죠')] }, { cues: [cue('처음에는 저도 몰랐어요')] }];
    const joined = '날씨가 추워졌기 때문이고, 처음에는 저도 몰랐어요';
    expect(buildCombinedReinterpretationNote(items)).toBe(joined);
    // Neither segment yields a name, so the pool holds the joined text alone. As that was the
    // previous note, the builder falls back to the cues of both segments and turn 1 picks the
    // second sentence.
    expect(buildCombinedReinterpretationNote(items, { previousNote: joined, cycleIndex: 1 })).toBe(
      '처음에는 저도 몰랐어요',
    );
    const headlines = Array.from({ length: 9 }, (_, cycleIndex) =>
      buildCombinedRecommendationHeadline(items, { cycleIndex }),
    );
    expect(headlines.filter(text => /(?:[요죠]|다)(?:부터|까지)/.test(text))).toEqual([]);
  });
});

// The first two columns are consecutive cues. An opening that greets, announces or breaks off is
// passed over, and the sentence that replaces it may run across the border between the cues.
test.each([
  ['반갑습니다.', '빵집을 하신 지 얼마나 되셨어요?', '빵집을 하신 지 얼마나 되셨어요?'],
  [
    '먼저 디자인부터 볼게요 케이스가',
    '조약돌처럼 생겼는데 정말 가벼워요 무게는',
    '케이스가 조약돌처럼 생겼는데 정말 가벼워요',
  ],
  ['이제 물을 넣을 건데, 여기가 두 번째', '포인트예요', '이제 물을 넣을 건데, 여기가 두 번째 포인트예요'],
  ['어제는 잠을 자지', '않았어요 네 시에 일어났어요', '어제는 잠을 자지 않았어요'],
])('a segment that begins with “%s” gets a whole sentence as headline', (first, next, headline) => {
  expect(openingHeadline([first, next])).toBe(headline);
});

// The columns are the text, its topic in at most 15 characters, and the clause that another
// sentence can follow. A bare noun phrase passes unchanged, while an empty string means that
// nothing fitting can be made.
test.each([
  ['이 가방은 정말 가벼워요', '이 가방', '이 가방은 정말 가볍고'],
  ['맛이 살아납니다', '', '맛이 살아나고'],
  ['가벼운 가방', '가벼운 가방', '가벼운 가방'],
  ['좋은 재료를 쓰는 집', '', ''],
  ['비결은 오래 기다리는 거예요', '비결', '비결은 오래 기다리는 거고'],
  ['기다리는 게 제일 어려워요', '', '기다리는 게 제일 어렵고'],
  ['여행은 준비가 반이다', '여행', ''],
])('“%s” speaks of “%s”, and goes on as “%s”', (text, topic, clause) => {
  expect([topicName(text, 15), connectFirstClause(text)]).toEqual([topic, clause]);
});

test('a sentence that goes on keeps its verb, and one that asks or could be two verbs never does', () => {
  // The first list is joinable, the second gives nothing. Endings alone don't settle the stem:
  // "놀라워요" goes back to "놀랍고" but "배워요" to "배우고". "걸어요" can come from two verbs, so no clause is
  // made from it.
  const said = [
    ...[
      '놀라워요',
      '새로워요',
      '두꺼워요',
      '배워요',
      '고와요',
      '만듭니다',
      '끝나요',
      '오래가요',
      '있거든요',
      '언제나 와요',
      '파를 썹니다',
      '조심해야죠',
      '강이 깁니다',
      '짐을 옮깁니다',
      '어제 샀어',
      '잘 자랍니다',
    ],
    ...[
      '이게 뭐예요',
      '몇 살이에요?',
      '왜 비싸죠',
      '맛있나요',
      '좋은가요',
      '안 될까요',
      '길을 걸어요',
      '밥 먹었니',
      '좋네요',
    ],
  ];
  // `join()` puts a comma before each of the nine empty results, so the run of commas at the end
  // checks the second list.
  expect(said.map(connectFirstClause).join()).toBe(
    '놀랍고,새롭고,두껍고,배우고,곱고,만들고,끝나고,오래가고,있고,언제나 오고,파를 썰고,조심해야 하고,강이 길고,짐을 옮기고,어제 샀고,잘 자라고,,,,,,,,,',
  );
});

// These words ask in one sentence and are indefinite in another: "몇 번 먹어요" is a question, "몇 번 하면
// 금방 늘어요" is a statement.
test('a sentence with a word like "몇" or "어떤" is joined unless it asks', () => {
  const tells = [
    '몇 번 하면 금방 늘어요',
    '어떤 분들은 얼려요',
    '언제 먹어도 맛있어요',
    '왜 좋은지 알겠습니다',
    '뭔가 달라졌어요',
    '어디를 가도 많아요',
  ];
  const asks = ['몇 번 먹어요', '어떤 맛이에요', '언제 먹어요', '왜 좋아요', '이게 뭔가요', '소금을 더 넣을까요'];
  expect([...tells, ...asks].map(connectFirstClause).join()).toBe(
    '몇 번 하면 금방 늘고,어떤 분들은 얼리고,언제 먹어도 맛있고,왜 좋은지 알겠고,뭔가 달라졌고,어디를 가도 많고,,,,,,',
  );
});

test('a question is joined with nothing', () => {
  const [asks, tells] = [[cue('무엇을 먼저 넣어야 할까요?')], [cue('지금 바로 소금을 넣어 주세요')]];
  const notes = [0, 1, 2, 3].flatMap(cycleIndex => [
    buildCombinedReinterpretationNote([{ cues: asks }, { cues: tells }], { cycleIndex }),
    buildCombinedReinterpretationNote([{ cues: tells }, { cues: asks }], { cycleIndex }),
    buildCombinedReinterpretationNote([{ cues: tells }, { cues: [cue('이거 드셔 보셨나요')] }], { cycleIndex }),
  ]);
  // The pattern looks for a question word used as a name, for a clause ending in "고, ", and for a
  // question placed after "이어".
  expect(notes.filter(note => /무엇에|고, |이어 (?:무엇|이거)/.test(note))).toEqual([]);
});

describe('headlines', () => {
  const cues = [cue('이 크림은 보습이 오래가요.'), cue('가격도 정말 착해요.')];

  test('asking again walks through the pool without the one on the screen', () => {
    const pool = Array.from({ length: 12 }, (_, cycleIndex) =>
      buildRecommendationHeadline('', '', { cues, cycleIndex }),
    );
    expect(new Set(pool).size).toBeGreaterThan(3);
    const [first = ''] = pool;
    // The added "!" shows that the previous headline is compared by letters and digits only.
    // Leaving it out moves the others up by one, so turn 0 now gives what was turn 1.
    const others = pool.map((_, cycleIndex) =>
      buildRecommendationHeadline('', '', { cues, cycleIndex, previousHeadline: `${first}!` }),
    );
    expect(others).not.toContain(first);
    expect(others[0]).toBe(pool[1]);
  });

  test('several segments get one headline of their topics', () => {
    const items = [{ headline: '가벼운 가방' }, { headline: '촉촉한 크림' }];
    expect(buildCombinedRecommendationHeadline(items)).toBe('가벼운 가방 · 촉촉한 크림 핵심 포인트');
    // The second segment has no name that differs from the first, so no joined headline is made
    // and the segment's own line stands.
    expect(buildCombinedRecommendationHeadline([items[0] ?? {}, items[0] ?? {}])).toBe('가벼운 가방');
    // `musicClimax` marks the item as a song, which sends it to the music headline; with no cues
    // or title, its own headline isn't used.
    expect(buildRecommendationHeadline('', '', { items: [{ musicClimax: true, headline: '봄밤' }] })).toBe(
      '킬링파트 모음',
    );
  });
});

// A segment whose first name is taken offers its next one: both speak of "이 가방", so the second is
// named by "노트북".
test.each([
  ['먼저 묵은 김치를 볶아야 깊은 맛이 나요', '마지막에 참기름을 조금만 둘러 주세요', '묵은 김치 · 참기름 핵심 포인트'],
  ['이 가방은 정말 가벼워요', '이 가방은 노트북을 넣어도 돼요', '이 가방 · 노트북 핵심 포인트'],
  ['숙소는 역에서 가까운 데가 좋아요', '문어는 시장에서 사는 게 싸요', '숙소 · 문어 핵심 포인트'],
  // Where one of them names nothing, the best sentence stands.
  [
    '새벽 네 시에 일어나서 바로 가게로 나와요',
    '손님이 없으면 하루가 정말 길게 느껴져요',
    '새벽 네 시에 일어나서 바로 가게로 나와요',
  ],
  ['주말에는 두 시간도 넘게 걸려요', '김치는 적당히 익은 게 맛있어요', '주말에는 두 시간도 넘게 걸려요'],
  ['이제는 메뉴가 제일 중요해요', '원두를 바꾸고 단골이 생겼어요', '이제는 메뉴가 제일 중요해요'],
])('a joined headline names both segments, or is a whole sentence: %s', (first, second, headline) => {
  expect(buildCombinedRecommendationHeadline([{ cues: [cue(first)] }, { cues: [cue(second)] }])).toBe(headline);
});

// "냉장고" and "망고" end in the same syllable as the linking form "볶고", yet only the last line breaks
// off.
test('a noun that ends like a linking verb ends a line', () => {
  const lines = ['자취생 필수 미니 냉장고', '여름에는 역시 망고', '양파를 먼저 볶고'];
  expect(lines.map(line => isUsable(line, 4))).toEqual([true, true, false]);
});

describe('songs', () => {
  // The stored phrase would otherwise carry over into the test that expects the default.
  afterEach(() => localStorage.clear());

  test('the typed phrase names the best part', () => {
    expect(resolveMusicPhraseMeta({ phraseStyle: 'custom', customPhrase: ' 소름   돋는 고음 ' })).toMatchObject({
      shortLabel: '소름 돋는 고음',
      peakBadge: '🔥 최고 소름 돋는 고음',
      chipLabel: '✏️ 직접 입력',
    });
    // An empty `phraseStyle` still takes precedence over `musicPhraseStyle`, so the default style
    // results and not "chorus".
    expect(resolveMusicPhraseMeta({ phraseStyle: '', musicPhraseStyle: 'chorus' }).id).toBe('killing');
  });

  test('the last choice is remembered', () => {
    expect(readStoredMusicPhrase()).toEqual({ phraseStyle: 'killing', customPhrase: '' });
    // The style comes in as `musicPhraseStyle` but is stored as `phraseStyle`, the name under
    // which it is read back.
    writeStoredMusicPhrase({ musicPhraseStyle: 'chorus', customPhrase: 'abc' });
    expect(localStorage.getItem(MUSIC_PHRASE_STORAGE_KEY)).toBe('{"phraseStyle":"chorus","customPhrase":"abc"}');
    expect(readStoredMusicPhrase()).toEqual({ phraseStyle: 'chorus', customPhrase: 'abc' });
    // Stored text that isn't valid JSON gives the default and doesn't throw.
    localStorage.setItem(MUSIC_PHRASE_STORAGE_KEY, '{broken');
    expect(readStoredMusicPhrase().phraseStyle).toBe('killing');
  });

  test('the line that comes back is the headline, the next one the commentary', () => {
    // The chorus line wins the headline although it comes second. The note then leaves that line
    // out and quotes the other, so the two don't repeat each other.
    const cues = [cue('처음 만난 그 길에서'), cue('봄밤에 너를 불러', { chorusScore: 1 })];
    const headline = buildMusicRecommendationHeadline({ cues, title: '가수 - 봄밤' });
    expect(headline).toBe('봄밤에 너를 불러');
    expect(buildMusicRecommendationNote({ cues, headline })).toBe('🎵 "처음 만난 그 길에서" · 보컬·사운드 킬링파트');
    expect(buildMusicRecommendationHeadline({})).toBe('킬링파트 모음');
    expect(buildMusicRecommendationNote({})).toBe('🎵 빌드업부터 후렴 소절 끝까지 맞춘 킬링파트');
  });
});
