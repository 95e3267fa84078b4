export interface ExampleChannel {
  id: string;
  title: string;
}

export interface RecommendedChannel extends ExampleChannel {
  /** A short note on what the channel offers. */
  tag: string;
}

/** An invented channel. Its number makes its id, and must be its own among all lists. */
export function exampleChannel(number: number, name: string): ExampleChannel {
  return { id: `UCexample-channel-${String(number).padStart(5, '0')}x`, title: `예시 ${name}` };
}

/** The first eight are the channels of the celebrity rows. */
export const RECOMMENDED_YOUTUBE_CHANNELS: readonly RecommendedChannel[] = Object.freeze(
  Object.entries({
    '패션 매거진': '가방·패션 소품',
    '뷰티 매거진': '파우치·화장품',
    '스타일 매거진': '옷장·액세서리',
    '화보 매거진': '촬영장·소지품',
    '남성 매거진': '남성 필수품 소개',
    '배우 채널': '일상·애장품',
    '가수 채널': '공연·여행 짐',
    '방송인 채널': '장보기·살림',
    '가전 리뷰': '생활 가전 비교',
    '기기 리뷰': 'IT 기기 사용기',
    '생활용품 리뷰': '수납·청소 도구',
    '주방 살림': '주방·살림 요령',
  }).map(([name, tag], index) => ({ ...exampleChannel(index + 1, name), tag })),
);
