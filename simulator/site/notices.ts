/** What authors write under their videos about the rights to them. */
export const notices = {
  prohibition: '무단 전재 금지. 이 영상을 다시 올리지 마세요.',
  englishProhibition: 'All rights reserved. Do not re-upload.',
  musicCredit: 'Music in this video: 종이배 왈츠 · 모의 악단',
  borrowed: '영상 출처: @night-workshop · 저작권은 원작자에게 있습니다.',
};
