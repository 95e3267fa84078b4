/*
 * Builds sixty example rows from short tuples as the module loads, then collects the ids of those
 * in category 24 from the finished list. Small constants hold what several groups have in common:
 * a group spreads one in, overrides what differs, and exampleRows lays its shared fields over the
 * defaults. Ids run from example124x to example183x by place, so an inserted row renumbers those
 * after it. mergeFullOfflineCatalog uses the id set to put its copies of those rows under category
 * 26.
 */
import { exampleRows } from './example-rows';
import { exampleChannel, RECOMMENDED_YOUTUBE_CHANNELS } from './recommended-channels';

/**
 * Publication dates depend on this too: exampleRows goes back 1 + number * 37 % 500 days from its
 * day. Row 124 gives 4588 % 500 = 88 and is dated 89 days earlier.
 */
const CHECKED_AT = 1_794_380_000_000;

/**
 * Shared fields win over the defaults, so the licence is no longer 'unknown' and lastSeenAt no
 * longer falls by a second from row to row.
 */
const licensed = { license: 'youtube', lastSeenAt: CHECKED_AT } as const;
const unlicensed = { lastSeenAt: CHECKED_AT };
/**
 * Both fields go together: with the date alone emptied, the label would still show the computed
 * day.
 */
const undated = { publishedAt: '', publishedLabel: '게시일 미제공' };

/**
 * The numbers also set the figures. exampleRows reads 35 back out of the id and makes 35 * 40,000
 * = 1,400,000 subscribers, so the first row's 6,400,000 views give a ratio of 4.5714.
 */
const installers = [exampleChannel(35, '설치 기사'), exampleChannel(36, '집수리 노트')];
const reviewers = RECOMMENDED_YOUTUBE_CHANNELS.slice(8);
const installing = { query: '가전 에어컨 설치', channels: installers, shared: licensed };
const extraCosts = { ...installing, query: '에어컨 설치 추가비용' };
/**
 * This query alone doesn't make a row a celebrity item for isCelebrityProductItem; of the thirteen
 * rows that use it, just the three with telling titles count as such.
 */
const shopFinds = { query: '온라인몰 추천템', channels: reviewers, shared: licensed };

/** General videos, most of them short. */
export const BUNDLED_ACCUMULATED_SEED = exampleRows({
  firstNumber: 124,
  firstSeenAt: 1_794_380_000_000,
  checkedAt: CHECKED_AT,
  groups: [
    {
      ...installing,
      categoryId: '26',
      rows: [
        ['에어컨 필터 일 분 청소', 42, 6400],
        ['실외기 자리 고르는 법', 55, 1900],
        ['배관 구멍 깔끔하게 막기', 31, 830],
        ['에어컨에서 물이 떨어질 때', 48, 2700],
        ['냉방과 제습은 무엇이 다를까', 59, 4100],
        ['벽걸이 에어컨 수평 맞추기', 27, 360],
        ['창문형 에어컨 혼자 달기', 612, 1250],
        ['리모컨의 숨은 버튼', 22, 3300],
        ['끄기 전에 송풍을 트는 까닭', 36, 2150],
        ['세탁기 흔들림 잡기', 44, 970],
        ['냉장고 문 고무 닦기', 29, 540],
        ['건조기 먼지 통 비우기', 18, 410],
        ['식기세척기 놓을 자리 재기', 52, 290],
        ['선풍기 날개 분리하기', 33, 1480],
        ['보일러 외출 기능 바로 쓰기', 57, 3650],
        ['환풍기 교체 전 과정', 738, 620],
        ['전선 몰딩으로 숨기기', 39, 1730],
        ['방충망 구멍 메우기', 24, 880],
        ['커튼 봉 못 없이 달기', 46, 2380],
        ['수도꼭지 물때 없애기', 15, 5200],
        ['이사 전날 가전 점검', 124, 450],
        ['겨울철 실외기 덮개', 21, 190],
      ],
    },
    {
      ...shopFinds,
      categoryId: '26',
      rows: [
        ['좁은 주방을 넓히는 선반', 34, 2900],
        ['자석으로 붙이는 욕실 걸이', 19, 1340],
        ['접어 두는 빨래 바구니', 26, 760],
        ['한 손으로 여는 양념 통', 17, 1060],
        ['신발장 두 배로 쓰는 받침', 28, 3180],
        ['연예인 추천템으로 소문난 수세미', 41, 2040],
      ],
    },
    {
      ...installing,
      categoryId: '22',
      rows: [
        ['설치 기사의 한여름 하루', 1384, 1570],
        ['공구 가방 정리하기', 58, 330],
        ['고층 작업 전 안전 점검', 49, 2560],
        ['첫 출장에서 배운 것', 547, 240],
        ['작업 차량 둘러보기', 53, 470],
        ['손님이 건넨 얼음물', 14, 4450],
      ],
    },
    {
      ...extraCosts,
      categoryId: '22',
      rows: [
        ['견적서에서 먼저 볼 세 줄', 56, 1820],
        ['배관이 길어지면 드는 돈', 47, 930],
        ['이전 설치 비용 따져 보기', 486, 680],
        ['앵글이 꼭 필요한 집', 38, 510],
        ['냉매 보충은 언제 할까', 60, 1390],
        ['타공 전에 물어볼 것', 43, 270],
      ],
    },
    {
      ...shopFinds,
      categoryId: '24',
      rows: [
        ['연예인 추천템 따라 사 보기', 54, 3470],
        ['자취생의 인마이백', 45, 1180],
        ['택배 열 개 한꺼번에 열기', 59, 2260],
        ['사진과 너무 다른 물건', 23, 5730],
        ['엄마가 인정한 주방 도구', 37, 1610],
        ['쓸모없어 보였는데 매일 쓰는 것', 32, 2790],
        ['천 원짜리와 만 원짜리 비교', 148, 840],
      ],
    },
    { ...installing, categoryId: '24', rows: [['에어컨 없이 버틴 마지막 날', 51, 720]] },
    {
      categoryId: '',
      query: '연예인 추천템 인마이백 가방소개',
      channels: reviewers,
      shared: { ...unlicensed, ...undated },
      rows: [
        ['화제의 가방 속 물건 써 보기', 864, 590],
        ['스타의 파우치 따라 꾸리기', 693, 1030],
        ['방송에 나온 텀블러 한 달 사용기', 1021, 380],
      ],
    },
    {
      categoryId: '',
      query: '동물 쇼츠',
      channels: [exampleChannel(37, '동물 한 컷')],
      shared: { ...unlicensed, ...undated },
      rows: [
        ['선풍기 앞을 차지한 고양이', 12, 6700],
        ['얼음을 처음 본 강아지', 16, 3840],
      ],
    },
    {
      ...extraCosts,
      categoryId: '',
      shared: unlicensed,
      rows: [
        ['에어컨 철거 비용 묻고 답하기', 172, 210],
        ['설치 당일 준비할 것', 50, 165],
      ],
    },
    {
      ...installing,
      categoryId: '28',
      rows: [
        ['인버터는 어떻게 전기를 아낄까', 428, 2330],
        ['찬 바람이 만들어지는 원리', 58, 1270],
      ],
    },
    { ...installing, categoryId: '23', rows: [['희망 온도를 두고 싸우는 가족', 35, 4920]] },
    { ...extraCosts, categoryId: '23', rows: [['견적을 듣고 부채를 산 사람', 20, 1950]] },
    { ...installing, categoryId: '1', shared: unlicensed, rows: [['그림으로 보는 실외기의 여름', 214, 310]] },
  ],
});

/** The site calls these rows entertainment; the catalog shows them under lifestyle. */
export const LIFESTYLE_RELABEL_IDS: ReadonlySet<string> = new Set(
  BUNDLED_ACCUMULATED_SEED.filter(({ categoryId }) => categoryId === '24').map(({ id }) => id),
);
