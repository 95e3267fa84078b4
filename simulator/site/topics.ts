/**
 * Turns a compact table of comma-separated phrases into one record per category, holding a name
 * and a list of subjects in Korean, English and Japanese. The keys of the table are the single
 * source of ids: the id type is derived from them, and the exported array is built from them once,
 * when the module loads.
 */
export type SiteLanguage = 'ko' | 'en' | 'ja';

/** The site's categories by their ids: in each language the name of the topic, then what its videos are about. */
const words = {
  '24': {
    ko: '예능, 토크쇼, 길거리 인터뷰, 코미디 콩트, 웃긴 실수',
    en: 'entertainment, talk show, street interview, comedy sketch, bloopers',
    ja: 'バラエティ, トーク番組, 街頭インタビュー, コント',
  },
  '15': {
    ko: '동물, 강아지 산책, 고양이 낮잠, 수달 수영, 반려견 훈련',
    en: 'animal, puppy walk, cat nap, otter swim, dog training',
    ja: '動物, 子犬の散歩, 猫の昼寝, カワウソ',
  },
  '26': {
    ko: '생활, 집밥 요리, 옷장 정리, 욕실 청소, 아침 루틴',
    en: 'lifestyle, home cooking, closet life hack, bathroom cleaning, morning routine',
    ja: '暮らし, 家庭料理, 収納の裏技, 朝の習慣',
  },
  '27': {
    ko: '교육, 영어 공부, 수학 강의, 역사 수업, 경제 원리',
    en: 'learning, grammar lesson, maths lecture, history class, economics',
    ja: '教育, 英語の勉強, 数学の授業, 歴史',
  },
  '28': {
    ko: '과학, 우주 망원경, 노트북 수리, 인공지능, 물리 실험',
    en: 'science, space telescope, laptop repair, robot tech, physics experiment',
    ja: '科学, 宇宙望遠鏡, パソコン修理, 物理実験',
  },
  '10': {
    ko: '음악, 피아노 연주, 노래 연습, 옥상 콘서트, 기타 커버',
    en: 'music, piano piece, song practice, rooftop concert, guitar cover',
    ja: '音楽, ピアノ演奏, 歌の練習, 屋上ライブ',
  },
  '20': {
    ko: '게임, 퍼즐 공략, 보스전, 농장 게임, 최단 기록',
    en: 'gaming, puzzle guide, boss fight, farm game, speedrun',
    ja: 'ゲーム, パズル攻略, ボス戦, 最速記録',
  },
  '19': {
    ko: '여행, 제주 바다, 야간 열차, 시장 투어, 공항 환승',
    en: 'travel, island trip, night train, market tour, airport layover',
    ja: '旅行, 島の海, 夜行列車, 市場めぐり',
  },
  '25': {
    ko: '뉴스, 날씨 브리핑, 동네 취재, 물가 리포트, 주간 시사',
    en: 'news, weather briefing, local report, food prices, weekly review',
    ja: 'ニュース, 天気予報, 町の取材, 物価',
  },
  '17': {
    ko: '운동, 동네 축구, 아침 요가, 러닝 자세, 스트레칭',
    en: 'sport, street football, morning yoga, running form, home workout',
    ja: 'スポーツ, 草サッカー, 朝ヨガ, ランニング',
  },
  'celebrity-products': {
    ko: '추천템, 가방 공개, 애착템, 여행 파우치, 내돈내산',
    en: 'favourites, bag tour, daily essentials, pouch, shopping haul',
    ja: '愛用品, バッグの中身, ポーチ, 購入品',
  },
};

export type TopicId = keyof typeof words;

export interface Topic {
  id: TopicId;
  name: Record<SiteLanguage, string>;
  /**
   * The lists may differ in length between languages: '24' has four subjects in Korean but three
   * in Japanese, so an index from one list may miss in another.
   */
  subjects: Record<SiteLanguage, string[]>;
}

function topic(id: TopicId): Topic {
  // The first phrase becomes the name and the rest the subjects: '15' in English gives 'animal'
  // and four subjects from 'puppy walk' on. The separator is a comma with a space; without the
  // space two phrases stay one.
  const [ko = '', ...aboutKo] = words[id].ko.split(', ');
  const [en = '', ...aboutEn] = words[id].en.split(', ');
  const [ja = '', ...aboutJa] = words[id].ja.split(', ');
  return { id, name: { ko, en, ja }, subjects: { ko: aboutKo, en: aboutEn, ja: aboutJa } };
}

/**
 * Object.keys puts integer-like keys first in ascending order, so the list runs from '10' to '28'
 * and ends with 'celebrity-products', however the table is arranged.
 */
export const topics: readonly Topic[] = (Object.keys(words) as TopicId[]).map(topic);
