/*
 * Builds the two lists that come first in the catalog: 25 entertainment rows that are pinned to
 * the top, and 44 rows for other topics. Both go through exampleRows as the module loads, and
 * their ids follow on from each other, example001x to example025x and then up to example069x. The
 * merge at the end takes in the first list alone; mergeFullOfflineCatalog appends rows of the
 * second whose ids are not there yet. The second list's collection times lie below the pinning
 * time, which keeps it under the pins when the newest come first.
 */
import type { CatalogVideo } from '../../model/catalog-video';
import { exampleRows } from './example-rows';
import { exampleChannel } from './recommended-channels';
import { type MergeInput, mergeSeeds } from './seed-merge';

/**
 * Accumulated rows of this category are shown under 26 instead, so with an empty store the topic
 * holds just the 25 pinned rows.
 */
const ENTERTAINMENT_CATEGORY = '24';
const ENTERTAINMENT_QUERY = '엔터테인먼트';

/**
 * Serves as the time the figures were read and as the lowest base for pinning. With no newer
 * regular record the first of 25 pins gets this plus 25,000 ms and the last this plus 1,000. A
 * regular record collected later takes over as the base, so the pins still stand above it.
 */
const PINNING_BASE = 1_794_900_000_000;
/**
 * Gives the fields common to the three groups; the caller adds the words that tell its group
 * apart, the channels and the rows. When a stored twin is merged, its own query words come before
 * these.
 */
const entertainment = (words: string) => ({
  categoryId: ENTERTAINMENT_CATEGORY,
  query: `${ENTERTAINMENT_QUERY} 한국 예능 토크쇼 인터뷰 버라이어티 ${words}`,
});

/** The rows that lead the catalog. */
export const ENTERTAINMENT_VIDEOS = exampleRows({
  firstNumber: 1,
  firstSeenAt: 1_794_900_100_000,
  checkedAt: PINNING_BASE,
  groups: [
    {
      ...entertainment('초대손님 토크 레전드'),
      channels: [exampleChannel(13, '토크방'), exampleChannel(14, '수다 식탁'), exampleChannel(15, '심야 초대석')],
      rows: [
        ['첫 월급으로 산 물건 이야기', 842, 3120],
        ['십 년 지기 친구가 밝히는 첫인상', 1105, 1840],
        ['오디션에 백 번 떨어진 사람의 조언', 967, 5270],
        ['형제가 기억하는 서로 다른 어린 시절', 731, 960],
        ['밥 먹다 나온 인생 최대의 실수', 1288, 2410],
        ['새벽에 받은 고민 사연 읽기', 1420, 615],
        ['신입과 부장이 자리를 바꾼다면', 655, 7730],
        ['사투리로만 말하는 저녁 모임', 903, 4080],
        ['은퇴한 선생님과 제자의 재회', 1176, 1290],
      ],
    },
    {
      ...entertainment('길거리 시민 퀴즈'),
      channels: [exampleChannel(16, '거리 마이크'), exampleChannel(17, '퀴즈 트럭')],
      rows: [
        ['출근길 시민에게 물은 오늘의 소원', 512, 880],
        ['세 문제를 맞히면 점심을 쏩니다', 689, 2950],
        ['시장 상인들이 꼽은 최고의 간식', 774, 1530],
        ['초등학생이 내는 어른 퀴즈', 598, 9140],
        ['졸업식 날 교문 앞에서 들은 한마디', 447, 720],
        ['할머니들의 신조어 맞히기', 826, 6360],
        ['막차를 기다리는 사람들의 하루', 1034, 505],
        ['전주만 듣고 제목 맞히기 대결', 715, 3870],
      ],
    },
    {
      ...entertainment('코미디 콩트 도전'),
      channels: [exampleChannel(18, '콩트 극장'), exampleChannel(19, '도전 클럽')],
      rows: [
        ['회의가 끝나지 않는 회사', 428, 4490],
        ['만 원으로 하루 버티기', 1352, 2180],
        ['소개팅에 따라 나온 친구', 536, 8020],
        ['웃으면 지는 가족 오락회', 1019, 1670],
        ['이삿날 생긴 일', 483, 1110],
        ['하루 동안 빵집 직원 되어 보기', 1467, 2730],
        ['조별 과제의 다섯 가지 유형', 561, 5910],
        ['지도 없이 약속 장소 찾아가기', 1243, 790],
      ],
    },
  ],
});

/**
 * Moves both check times of the game and science rows back by 1,000,000 ms. Their publication
 * dates don't move, because exampleRows computes those from the list's checkedAt before it lays
 * the shared fields on top.
 */
const checkedEarlier = { metadataCheckedAt: 1_794_894_000_000, checkedAt: 1_794_894_000_000 };

/** Rows for the other topic chips. */
export const CATEGORY_SEED_VIDEOS = exampleRows({
  firstNumber: 26,
  firstSeenAt: 1_794_895_000_000,
  checkedAt: 1_794_895_000_000,
  groups: [
    {
      categoryId: '15',
      query: '동물 반려동물 강아지 산책',
      channels: [exampleChannel(20, '멍멍 일기'), exampleChannel(21, '산책 친구')],
      rows: [
        ['처음 바다를 본 강아지', 95, 9800],
        ['입양 첫날부터 백 일까지', 812, 7400],
        ['산책 줄을 당기지 않게 하는 연습', 634, 5100],
        ['택배 상자를 지키는 강아지', 245, 3900],
        ['노견과 보내는 느린 하루', 958, 2800],
      ],
    },
    {
      categoryId: '15',
      query: '동물 반려동물 고양이 귀여운',
      channels: [exampleChannel(22, '냥이네'), exampleChannel(23, '작은 동물원')],
      rows: [
        ['문 여는 법을 배운 고양이', 128, 2300],
        ['수달의 아침 수영', 391, 1900],
        ['고양이 두 마리의 첫 만남', 726, 1400],
        ['토끼가 기분 좋을 때 하는 행동', 468, 960],
        ['창가에서 새를 구경하는 고양이', 302, 610],
        ['앵무새와 인사 연습하기', 547, 340],
        ['길고양이 겨울 집 만들기', 883, 120],
      ],
    },
    {
      categoryId: '27',
      query: '교육 강의 공부 교양',
      channels: [exampleChannel(24, '십분 교실')],
      rows: [
        ['금리가 오르면 생기는 일', 904, 2600],
        ['영어 듣기가 늘지 않는 까닭', 1130, 870],
      ],
    },
    {
      categoryId: '10',
      query: '음악 노래 라이브 무대',
      channels: [exampleChannel(25, '옥상 무대')],
      rows: [
        ['통기타 한 대로 부르는 자작곡', 1260, 8800],
        ['비 오는 날의 피아노 연주', 1815, 4300],
        ['네 사람의 아카펠라 메들리', 742, 2100],
        ['동네 밴드의 첫 공연', 1490, 930],
        ['고음을 편하게 내는 발성 연습', 688, 410],
      ],
    },
    {
      categoryId: '19',
      query: '여행 국내여행 해외여행 코스',
      channels: [exampleChannel(26, '배낭 하나'), exampleChannel(27, '주말 기차')],
      rows: [
        ['버스만 타고 제주 한 바퀴', 1724, 5600],
        ['밤 기차로 떠나는 바다 여행', 1386, 3200],
        ['낯선 도시의 새벽 시장', 1098, 1500],
        ['당일치기 섬마을 걷기', 845, 640],
      ],
    },
    {
      categoryId: '25',
      query: '뉴스 시사 브리핑 리포트',
      channels: [exampleChannel(28, '아침 소식'), exampleChannel(29, '동네 취재')],
      rows: [
        ['장바구니 물가를 읽는 법', 142, 1700],
        ['골목 가게가 사라지는 이유', 766, 820],
        ['일기 예보 용어 풀이', 88, 390],
        ['재활용품은 어디로 갈까', 593, 150],
        ['대중교통 환승 제도 한눈에 보기', 171, 48],
      ],
    },
    {
      categoryId: '17',
      query: '운동 스포츠 홈트레이닝 스트레칭',
      channels: [exampleChannel(30, '거실 운동'), exampleChannel(31, '동네 구장')],
      rows: [
        ['굽은 어깨를 펴는 스트레칭', 176, 6100],
        ['조기 축구 역전 골 장면', 84, 2400],
        ['층간 소음 없는 전신 운동', 1212, 990],
        ['초보 러너의 호흡법', 157, 230],
      ],
    },
    {
      categoryId: '20',
      query: '게임 공략 명장면 신작',
      channels: [exampleChannel(32, '게임 공방'), exampleChannel(33, '한 판 더')],
      shared: checkedEarlier,
      rows: [
        ['마지막 보스를 맨손으로 잡기', 1533, 1300],
        ['퍼즐 게임 숨은 단계 풀이', 874, 270],
        ['블록으로 우리 동네 짓기', 2040, 3500],
        ['친구 넷이 하는 협동 요리 게임', 1321, 760],
        ['농장 게임 첫해 공략', 1678, 1900],
        ['경주 게임 최단 기록 도전', 609, 85],
      ],
    },
    {
      categoryId: '28',
      query: '과학 기술 우주 원리',
      channels: [exampleChannel(34, '궁금한 과학')],
      shared: checkedEarlier,
      rows: [
        ['하늘은 왜 파랗게 보일까', 521, 2200],
        ['블랙홀 가까이에서 흐르는 시간', 798, 4700],
        ['배터리가 추위에 약한 까닭', 436, 680],
        ['인공지능은 어떻게 글을 배울까', 947, 3100],
        ['반도체가 만들어지는 과정', 1064, 1200],
        ['달은 왜 늘 같은 면만 보일까', 385, 1800],
      ],
    },
  ],
});

/**
 * Null, undefined and an empty list all give the 25 pins. Pins come first in the array, in seed
 * order, and records that meet no pin follow in their stored order. The array is new on each call,
 * which mergeFullOfflineCatalog relies on when it pushes further rows into it.
 */
export function mergeEntertainmentCatalog(items: MergeInput = []): CatalogVideo[] {
  // The seeds' own firstSeenAt is overwritten here, so the time given in the list above doesn't
  // decide where a pin stands. Without admit, records that meet no seed pass through unchanged.
  return mergeSeeds(items, { seeds: ENTERTAINMENT_VIDEOS, floor: PINNING_BASE });
}
