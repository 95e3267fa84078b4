/*
 * Builds the 54 example rows of the celebrity category and merges them with stored records. The
 * rows come from exampleRows when the module loads, with ids example070x to example123x. In a
 * merge, mergeSeeds pins them above the regular records, completes a pin from a stored record with
 * the same id, and passes the other records through tagged, which asks isCelebrityProductVideo
 * whether to mark them. The query word, the pinning time and the category are shared by the rows
 * and the merge, so both change together.
 */
import type { CatalogVideo } from '../../model/catalog-video';
import { SHORT_SECONDS } from '../catalog-data';
import { CELEB_RE, CELEBRITY_PRODUCT_CATEGORY } from '../words';
import { exampleRows } from './example-rows';
import { RECOMMENDED_YOUTUBE_CHANNELS } from './recommended-channels';
import { type MergeInput, mergeSeeds } from './seed-merge';

/**
 * One word in three roles: a preset's query, the start of the showcase queries, and the mark that
 * tagged adds to stored videos.
 */
const CELEBRITY_PRODUCT_QUERY = '연예인상품선전';

export type CelebrityProductPreset = readonly [query: string, label: string];

/**
 * The freeze covers the outer list; the pairs are kept from change by their readonly type alone.
 * Words such as '인마이백' and '추천템털기' also stand in the showcase queries below, so a renamed preset
 * no longer agrees with the rows.
 */
export const CELEBRITY_PRODUCT_PRESETS: readonly CelebrityProductPreset[] = Object.freeze([
  ['', '전체 영상'],
  [CELEBRITY_PRODUCT_QUERY, '🛍️ 연예인 상품선전·추천템'],
  ['배우가수쇼핑', '💎 배우·가수 쇼핑템'],
  ['인마이백', '👜 패션·뷰티·스타일 인마이백'],
  ['마이에센셜', '✨ 남성지 마이에센셜'],
  ['추천템털기', '💄 생활용품점·마트·꿀템 털기'],
  ['동물 쇼츠', '🐾 한국 동물 쇼츠'],
  ['USA animal shorts', '🇺🇸 영어 동물 쇼츠'],
  ['日本 動物 ショート', '🇯🇵 일본 동물 쇼츠'],
]);

/**
 * The list starts 54 seconds above this and falls by a second per row, so the last of the 54 rows
 * is still one second above it. A longer list needs a larger offset.
 */
const PINNING_BASE = 1_794_389_000_000;
const CHECKED_AT = 1_794_388_436_990;

/**
 * Both groups are cut out by position, so reordering the recommended channels gives these rows
 * other channels and subscriber counts.
 */
const magazines = RECOMMENDED_YOUTUBE_CHANNELS.slice(0, 5);
const entertainers = RECOMMENDED_YOUTUBE_CHANNELS.slice(5, 8);

/**
 * The trim removes the space left when no words are given. The shared time replaces
 * metadataCheckedAt but leaves checkedAt alone; a group that sets shared to {} after the spread
 * keeps CHECKED_AT for both.
 */
const showcase = (words = '') => ({
  categoryId: CELEBRITY_PRODUCT_CATEGORY,
  query:
    `${CELEBRITY_PRODUCT_QUERY} 연예인 상품선전 상품소개 추천템 인마이백 가방소개 마이에센셜 롱폼추천 ${words}`.trim(),
  shared: { metadataCheckedAt: 1_794_388_292_210 },
});

/** Long videos in which stars show the things they use. */
export const CELEBRITY_PRODUCT_VIDEOS = exampleRows({
  firstNumber: 70,
  firstSeenAt: PINNING_BASE + 54_000,
  checkedAt: CHECKED_AT,
  groups: [
    {
      ...showcase('배우가수쇼핑 가방'),
      shared: {},
      channels: magazines,
      rows: [
        ['촬영장에 늘 들고 가는 가방 공개', 712, 2840],
        ['작은 가방에 꼭 넣는 다섯 가지', 468, 1120],
        ['십 년째 쓰는 가죽 가방 속', 655, 3960],
        ['공항 갈 때 메는 가방 공개', 803, 870],
        ['백팩 하나로 다니는 배우의 짐', 590, 1540],
        ['대기실 가방 속 간식 주머니', 377, 620],
      ],
    },
    {
      ...showcase(),
      channels: magazines,
      rows: [
        ['건조한 날의 파우치 필수템', 524, 410],
        ['바닥까지 다 쓴 립밤 세 가지', 436, 1980],
        ['계절마다 꺼내는 애착템 니트', 689, 730],
        ['새벽 촬영을 버티는 보온병', 318, 260],
        ['없으면 불안한 물건 열 가지', 941, 5120],
        ['여행용 세면 파우치 꾸리기', 607, 340],
        ['처음 산 향수와 지금 쓰는 향수', 752, 2210],
        ['매일 신는 운동화 고르는 기준', 566, 905],
        ['대본에 쓰는 필기구 애장템', 401, 180],
        ['손목시계에 얽힌 이야기', 834, 1370],
        ['여름 야외 촬영 필수템', 493, 660],
        ['잠들기 전에 바르는 것들', 728, 3050],
        ['선물 받고 계속 사는 손크림', 284, 150],
        ['차 안에 두고 쓰는 물건', 615, 480],
        ['운동 가방에 든 회복 도구', 557, 1090],
        ['수정 화장은 이 세 개로 끝', 362, 2630],
        ['옷장에서 가장 오래된 청바지', 779, 570],
        ['비행기에서 쓰는 수면 용품', 648, 1460],
        ['필름 카메라와 사진첩', 896, 320],
        ['면도 뒤에 챙기는 것', 339, 95],
        ['목을 지키는 사탕과 차', 455, 810],
        ['매일 끼는 반지와 귀걸이', 582, 1750],
        ['겨울 코트 주머니 속', 297, 230],
        ['가방마다 넣어 두는 책', 701, 390],
        ['안경 다섯 개를 돌려 쓰는 법', 513, 540],
        ['머릿결을 지키는 빗과 오일', 674, 4280],
      ],
    },
    {
      ...showcase('배우가수쇼핑'),
      channels: entertainers,
      rows: [
        ['이번 달 내돈내산 결산', 1482, 1630],
        ['벼룩시장에서 건진 그릇', 1127, 450],
        ['이사하고 가장 잘 산 가구', 1856, 2070],
        ['공연 다닐 때 싸는 여행 짐', 1304, 690],
      ],
    },
    {
      ...showcase('배우가수쇼핑 추천템털기'),
      channels: magazines,
      rows: [
        ['만 원 아래 뷰티 꿀템', 845, 3340],
        ['편의점에서 고른 야식 조합', 529, 1210],
        ['문구점에서 담은 추천템', 618, 275],
      ],
    },
    {
      ...showcase('배우가수쇼핑 추천템털기'),
      channels: entertainers,
      rows: [
        ['마트에서 꼭 담는 식재료', 1593, 2480],
        ['생활용품점 수납 꿀템', 1218, 6150],
        ['목욕 바구니 속 사우나템', 1046, 3720],
        ['냉동실에 쟁여 둔 간편식', 1371, 980],
        ['주방 서랍 속 조리 도구', 1705, 1290],
        ['캠핑 갈 때 챙기는 쇼핑템', 2214, 560],
        ['세 번째 다시 산 청소 도구', 963, 1840],
        ['아침마다 먹는 건강 간식', 1152, 770],
        ['여행지 약국에서 사 온 것들', 1439, 2920],
        ['집에서 입는 잠옷 추천템', 887, 430],
        ['반려견을 위해 산 물건', 1266, 1050],
        ['책상 위 작은 전자 기기', 1528, 365],
        ['명절 선물로 좋았던 것', 1094, 610],
        ['장마철 살림 필수템', 1347, 1420],
        ['올해 산 것 중 최고와 최악', 2586, 4630],
      ],
    },
  ],
});

/** Tells whether a record is a long video that shows products. Its description doesn't count. */
export function isCelebrityProductVideo(video: CatalogVideo | null | undefined): boolean {
  // This comes first so that an unavailable record is refused even if it has the celebrity
  // category.
  if (!video || video.unavailable) return false;
  // The category settles it whatever the length, so a short video that has it counts too.
  if (video.categoryId === CELEBRITY_PRODUCT_CATEGORY) return true;
  // Missing fields join as empty text, so none of the three has to be present.
  const text = [video.title, video.channel, video.collectionQuery].join(' ');
  // A missing duration becomes NaN, which is greater than nothing, so a video of unknown length is
  // refused. The limit itself is refused too: 181 seconds passes and 180 doesn't.
  return Number(video.duration) > SHORT_SECONDS && CELEB_RE.test(text);
}

function tagged(video: CatalogVideo): CatalogVideo {
  if (!isCelebrityProductVideo(video)) return video;
  // The change is made on a copy, which leaves the stored record as it was. A category already
  // known is kept, so a matching video in '24' stays there and gains just the query words.
  return {
    ...video,
    categoryId: video.categoryId || CELEBRITY_PRODUCT_CATEGORY,
    collectionQuery: `${video.collectionQuery ?? ''} ${CELEBRITY_PRODUCT_QUERY} 추천템`.trim(),
  };
}

/** Pins the celebrity rows, and tags the stored videos of their kind. */
export function mergeCelebrityProductCatalog(items: MergeInput = []): CatalogVideo[] {
  return mergeSeeds(items, { seeds: CELEBRITY_PRODUCT_VIDEOS, floor: PINNING_BASE, admit: tagged });
}
