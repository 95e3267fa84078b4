// Every word pattern and keyword table of the catalog.

/** Matches any of the entries, which commas part, anywhere and in any case. A blank stands for any white space or none. */
function anyOf(...entries: string[]): RegExp {
  return new RegExp(entries.join(', ').replaceAll(', ', '|').replaceAll(' ', '\\s*'), 'i');
}

/** The topic chips. Their ids are the video site's numbers of its categories. */
export const SEARCH_CATEGORIES = [
  { id: 'all', name: '전체' },
  { id: '24', name: '엔터테인먼트' },
  { id: '15', name: '동물·반려동물' },
  { id: '26', name: '생활·스타일' },
  { id: '27', name: '교육' },
  { id: '28', name: '과학·기술' },
  { id: '10', name: '음악' },
  { id: '20', name: '게임' },
  { id: '19', name: '여행' },
  { id: '25', name: '뉴스' },
  { id: '17', name: '운동·스포츠' },
] as const;

/** A category of our own beside the site's: stars show the things they use. */
export const CELEBRITY_PRODUCT_CATEGORY = 'celebrity-products';
export const MUSIC_CATEGORY = '10';

const MAGAZINE_SERIES = '마이보그, 마이에센셜';
const VOCAL_SHOW = '킬링보이스';

/** The words by which a record without a category belongs to a topic. */
export const TOPIC_PATTERNS: Record<string, RegExp> = {
  24: anyOf(
    '예능, 엔터테인먼트, 엔터, 버라이어티, 토크쇼, 토크, 인터뷰, 코미디, 개그, 스케치, 콩트, 웃긴',
    'entertainment, variety show, talk show, stand up, comedy',
  ),
  [CELEBRITY_PRODUCT_CATEGORY]: anyOf(
    '인마이백, 추천템, 애착템, 애장템, 내돈내산, 가방 공개, 가방 속, 파우치, 사우나템, 필수템, 꿀템, 쇼핑템, 보물창고',
    MAGAZINE_SERIES,
  ),
  15: anyOf(
    '동물(?! AI| 쇼츠로 \\d|의 숲), 반려동물, 반려견, 반려묘, 강아지, 고양이, 멍멍, 냥이, 수달, 리트리버, 시바견, 푸들',
    '말티즈, 포메라니안, 웰시코기, animal(?! crossing), dog, puppy, cat, kitten, pet',
    '動物, tiere, animaux, animais, जानवर',
  ),
  26: anyOf(
    '생활, 살림, 인테리어, 청소, 세탁, 수납, 정리, 에어컨, 패션, 뷰티, 메이크업, 요리, 레시피, 맛집, 먹방, 일상, 루틴, 꿀팁',
    'life hack, life tip, alltag, astuces, cotidiano, 裏技, जीवन',
  ),
  27: anyOf(
    '교육, 강의, 강좌, 수업, 공부, 학습, 영어, 일본어, 중국어, 수학, 역사, 경제, 재테크, 투자, 부동산, 세금, 교과서',
    '노하우, 튜토리얼, 가이드, 원리',
  ),
  28: anyOf(
    '과학, 기술, 테크, \\bIT\\b, 가전, 스마트폰, 컴퓨터, 노트북, \\bAI\\b, 인공지능, 우주, 양자, 물리, 반도체, tech, science',
  ),
  10: anyOf(
    '음악, 노래, 뮤직, 콘서트, 커버, 플레이리스트, 아이돌, 케이팝, k-pop, music, song, playlist, 보컬, 피아노',
    VOCAL_SHOW,
  ),
  20: anyOf('게임, 게이밍, 공략, game, gaming, esports'),
  19: anyOf(
    '여행, 투어, 호캉스, 호텔, 항공, 공항, 해외여행, 국내여행, 제주, 일본여행, 유럽여행',
    'travel, trip, voyage, reise, viagem, 旅行, यात्रा',
  ),
  25: anyOf('뉴스, 시사, 속보, 브리핑, 경제뉴스, 리포트, 취재, \\bnews\\b, breaking'),
  17: anyOf(
    '운동, 스포츠, 축구, 야구, 농구, 배구, 골프, 테니스, 헬스, 피트니스, 다이어트, 스트레칭, 요가, 필라테스, 러닝',
    'workout, fitness, sport',
  ),
};

/** A promotion belongs to no topic but lifestyle and celebrity products, whatever else it mentions. */
export const PROMO_SHOPPING_RE = anyOf(
  '인마이백, 추천템, 애착템, 애장템, 내돈내산, 상품선전, 패션\\+뷰티템, 연예인상품선전',
  MAGAZINE_SERIES,
);

export const NOT_ANIMALS_RE = anyOf('동물의 숲, 동물 AI 쇼츠, 부업 추천');

/** A record with these words stays out of every search that isn't about such products. */
export const CELEBRITY_PRODUCT_RE = anyOf('인마이백, 연예인 추천템, 연예인 상품선전, 패션\\+뷰티템', MAGAZINE_SERIES);

/** The words of a long video that shows products. */
export const CELEB_RE = anyOf(
  '인마이백, 추천템, 애착템, 애장템, 내돈내산, 보물창고, 가방 공개, 가방 속, 파우치 속, 실사용템, 쟁여템, 사우나템',
  "필수템, 꿀템, what'?s in my bag, essentials",
  MAGAZINE_SERIES,
);

export const MUSIC_DOMAIN_RE = anyOf(
  '노래, 음악, 뮤직, 라이브, 커버, 플레이리스트, 콘서트, 직캠, 발라드, 케이팝, 아이돌, k-?pop, song, music, playlist',
  '보컬, 가수, ost, 후렴, 클라이막스, 고음, 무대, 멜로디, 힙합, 트로트',
  VOCAL_SHOW,
);

export const CELEBRITY_DOMAIN_RE = anyOf(
  '연예인, 연애인, 추천템, 인마이백, 애착템, 애장템, 내돈내산, 가방 속, 가방 공개, 파우치, 쇼핑템, 사우나템, 필수템',
  '꿀템, 하울, 상품, 찐템, 소장품, 보그, 엘르',
  MAGAZINE_SERIES,
);

/** By these two a saved link steers the search that is built from all of them. */
export const MUSIC_SEED_RE = anyOf('노래, 음악, 뮤직, 라이브, 커버, 콘서트, 발라드, 케이팝, song, music', VOCAL_SHOW);
export const CELEBRITY_SEED_RE = anyOf(
  '연예인, 연애인, 추천템, 인마이백, 보그, 엘르, 애장템, 내돈내산, 상품',
  MAGAZINE_SERIES,
);

/** Matches a whole word that says nothing of a creator's interests. */
export const GENERIC_SEED_WORD_RE = new RegExp(
  `^(?:${
    anyOf(
      '유튜브, 영상, 동영상, 쇼츠, 추천, 모음, 레전드, 하이라이트, 공식, 브이로그, 일상, 최초, 공개, 리뷰, 정리, 라이브',
      '무대, 노래, 음악, 연예인, 연애인, 상품, 추천템, 인마이백, 예시',
      'youtube, shorts, official, video, live, sub, eng, ep',
      MAGAZINE_SERIES,
    ).source
  })$`,
  'i',
);

/** Words that say nothing of a channel's subject, in lower case. */
export const KEYWORD_STOPWORDS: ReadonlySet<string> = new Set(
  `유튜브 영상 동영상 쇼츠 채널 구독 좋아요 알림 공식 모음 레전드 하이라이트 브이로그 일상 추천 공개 최초 리뷰 정리 비교
  방법 이유 진짜 정말 완전 대박 실제 오늘 우리 내가 하는 되는 있는 없는 그리고 그래서 하지만 결국 바로 직접 선택 링크 원본
  티비 편집 예시 youtube shorts short video videos official channel vlog ep episode part full sub eng kor kr hd 4k live
  clip clips best top the and for with from this that how why what`.split(/\s+/),
);

export const MUSIC_CONTINUATION_QUERIES = [
  '케이팝 라이브 무대 명곡 모음',
  '음악 채널 보컬 메들리 라이브 레전드',
  '감성 발라드 고음 노래 커버',
  '콘서트 직캠 클라이막스 레전드',
  '음악 방송 음악 프로그램 라이브 무대',
  '인기 가수 신곡 라이브 무대',
  'OST 명곡 라이브 모음',
  '아이돌 앙코르 라이브 무대',
];

export const CELEBRITY_CONTINUATION_QUERIES = [
  '연예인 추천템 인마이백 가방소개',
  '배우 추천템 가방 공개 내돈내산',
  '패션 매거진 스타 애장템 소장품',
  '매거진 인터뷰 연예인 필수템',
  '연예인 생활용품점 드러그스토어 꿀템 추천',
  '스타 파우치 뷰티템 쇼핑 하울',
  '연예인 왓츠인마이백 찐템 소개',
];

const TALK_HIGHLIGHTS = '한국 인기 예능 레전드 토크 하이라이트';
const TALK_SHOWS = '웹 토크쇼 인터뷰 예능';

/** A live search without words or topic takes these in turn. */
export const DEFAULT_LIVE_KEYWORDS = [
  TALK_HIGHLIGHTS,
  TALK_SHOWS,
  '웹 예능 버라이어티 예능',
  '방송 토크쇼 스타 인터뷰 토크',
  '여행 브이로그 필수 코스 꿀팁',
  '집밥 요리 레시피 꿀팁',
  '건강 관리 루틴 습관',
  '가전 IT 스마트폰 비교 리뷰',
];

export const TOPIC_LIVE_KEYWORDS: Record<string, string[]> = {
  24: DEFAULT_LIVE_KEYWORDS.slice(0, 3),
  [CELEBRITY_PRODUCT_CATEGORY]: [
    '연예인 추천템 인마이백 가방소개',
    '배우 추천템 가방 공개',
    '생활용품점 드러그스토어 내돈내산 추천템',
  ],
  15: ['귀여운 강아지 고양이 일상 브이로그', '동물 레전드 귀여운 쇼츠', '반려견 훈련 산책 브이로그'],
  26: ['살림 꿀템 내돈내산 추천', '집밥 요리 레시피 꿀팁', '인테리어 정리 수납 꿀팁'],
  27: ['영어 회화 공부 꿀팁 강의', '재테크 경제 상식 쉬운 설명', '역사 인문학 교양 강의'],
  28: ['IT 가전 스마트폰 비교 리뷰', '우주 양자역학 과학 쉬운 설명', 'AI 인공지능 최신 기술 활용법'],
  10: ['케이팝 라이브 무대 명곡 모음', '감성 플레이리스트 노래 커버', '콘서트 라이브 직캠 레전드'],
  20: ['인기 게임 공략 하이라이트 리뷰', '온라인 게임 명장면 매드무비', 'PC 콘솔 신작 게임 추천'],
  19: ['국내 해외여행 브이로그 필수템', '제주도 일본 여행 맛집 코스', '유럽 동남아 여행 꿀팁'],
  25: ['오늘의 주요 경제 사회 뉴스 브리핑', '부동산 금융 시장 최신 뉴스 해설', 'IT 산업 트렌드 시사 리포트'],
  17: ['축구 야구 하이라이트 명장면', '홈트레이닝 다이어트 운동 루틴', '헬스 스트레칭 체형교정 운동법'],
};

/** What the phone collects by itself while the server is away, in this order. */
export const PHONE_CATALOG_REGIONS = [
  { country: 'KR', keyword: TALK_HIGHLIGHTS },
  { country: 'KR', keyword: TALK_SHOWS },
  { country: 'KR', keyword: '동물 쇼츠' },
  { country: 'US', keyword: 'USA animal shorts' },
  { country: 'JP', keyword: '日本 動物 ショート' },
  { country: 'GB', keyword: 'UK animal shorts' },
  { country: 'CA', keyword: 'Canada animal shorts' },
  { country: 'AU', keyword: 'Australia animal shorts' },
  { country: 'DE', keyword: 'Tiere Shorts Deutsch' },
  { country: 'FR', keyword: 'animaux shorts français' },
  { country: 'IN', keyword: 'जानवर shorts भारत' },
  { country: 'BR', keyword: 'animais shorts Brasil' },
];
