// Every template with the texts that creators bring, to look at in development: /tests/contact-sheet/index.html,
// or one of them: index.html?kinetic; the cards and scenes of a ranking alone: index.html?ranking

import type { CaptionPreset } from '../../src/model/look';
import { captionPresets } from '../../src/model/templates';
import { composeFrame } from '../../src/render/frame/layout-renderer';
import type { FrameView } from '../../src/render/picture/picture';
import { textBoxes } from '../../src/render/text/text-boxes';
import { ensureTextFonts } from '../../src/render/text/text-settings';
import { showRankings } from './rankings';

/**
 * Each key titles one canvas per template. A field that is left out stays out of the view: 'ko
 * short' has a caption but no headline.
 */
const texts: Record<string, FrameView> = {
  'ko short': { caption: '이게 된다고요?' },
  'ko long': {
    headline: '처음 온 손님이 십 년 단골이 된 작은 빵집의 비밀',
    caption: '반죽을 하루 더 재웠더니 손님들이 먼저 알아보고 줄을 서기 시작했어요',
    reinterpretationNote: '기다림이 맛을 바꾼 순간, 사장님의 표정까지 달라집니다',
    showReinterpretation: true,
    channelName: '동네 빵집 탐험대',
  },
  'ko emoji': {
    headline: '오늘의 득템 🎉🔥\n실화인가요 😱',
    caption: '와 진짜 대박 🤩 이 가격에 이 맛이라니 👍🏽',
    channelName: '득템왕 🛒',
  },
  'en short': { headline: 'Wait for it', caption: 'You did what?' },
  'en long': {
    headline: 'The tiny bakery that turned first-time visitors into regulars',
    caption: 'We let the dough rest for one more day, and people noticed before we said a word about it',
    reinterpretationNote: 'Patience changed the taste, and you can see it on his face',
    showReinterpretation: true,
    channelName: 'Neighborhood Bakery Explorers',
  },
  'en emoji': { headline: 'Best find today 🎉\nNo way 😱', caption: 'This price for this taste 🤩 is unreal 👍🏽' },
  'ja short': { headline: '続きが気になる', caption: '本当にできるの？' },
  'ja long': {
    headline: '初めてのお客さんが十年の常連になった小さなパン屋の秘密',
    caption: '生地をもう一日寝かせたら、お客さんが先に気づいて「味が変わったね」と並び始めました。',
    reinterpretationNote: '待つ時間が味を変えた瞬間、店主の表情まで変わります',
    showReinterpretation: true,
    channelName: '近所のパン屋探検隊',
  },
  'ja emoji': { headline: '今日の掘り出し物🎉\nまさかの値段😱', caption: 'この値段でこの味は反則です🤩👍🏽' },
};

/**
 * The constant type keeps 'keywords' a literal instead of a plain string when this is spread into
 * the views below.
 */
const korean = {
  caption: '말하는 단어에 색을 입히면 눈이 따라와요',
  captionEmphasis: 'keywords',
  captionKeywords: '단어, 눈',
} as const;
const bilingual = {
  captionOriginal: '반죽을 하루 더 재웠더니 손님들이 알아봤어요',
  captionTranslation: 'We let the dough rest one more day and people noticed',
};

/**
 * These views change the look, while the texts stay mostly the same. 'clock and level' runs from 0
 * to 10 and is drawn at time 3, so it shows a clock under way and not one at its start.
 */
const styles: Record<string, FrameView> = {
  emphasis: korean,
  bilingual: { ...bilingual, caption: `${bilingual.captionOriginal}\n${bilingual.captionTranslation}` },
  pill: { ...korean, textStyle: { captionBgStyle: 'pill' } },
  'highlight bar': { ...korean, textStyle: { captionBgStyle: 'highlight-bar' } },
  'light card': { ...korean, textStyle: { captionBgStyle: 'card-light' } },
  outline: { ...korean, textStyle: { captionBgStyle: 'outline', captionColor: '#ffe45e', captionWeight: 900 } },
  boxes: { ...texts['ko long'], textStyle: { boxes: textBoxes({}) } },
  'hand, largest': {
    ...korean,
    textStyle: { headlineFont: 'hand', captionFont: 'hand', headlineScale: 1.6, captionScale: 1.6 },
  },
  'clock and level': { ...texts['ko long'], showSegmentLevel: true, clockMode: 'center', start: 0, end: 10 },
};

const player = document.createElement('video');
player.muted = true;
// The fragment makes the video start at three seconds, the same time that is given to the renderer
// below.
player.src = '/assets/template-sample.mp4#t=3';
// A video without decoded data gives a canvas nothing to draw, so everything below waits for it.
// The listener can be added after the source is set, because media events come in a later task.
await new Promise(resolve => player.addEventListener('canplaythrough', resolve, { once: true }));

// Text on a canvas is drawn once, with whatever font is there at that moment, and doesn't change
// when the right one arrives. So the fonts are loaded before the first canvas.
for (const headlineFont of ['gothic', 'serif', 'hand'] as const) await ensureTextFonts({ textStyle: { headlineFont } });

const own: CaptionPreset = {
  id: 'custom-sheet',
  name: 'Own template',
  sample: 'NEW',
  headline: '나만의 제목\n핵심 장면',
  layout: { kind: 'plain', background: '#141818', foreground: '#ffffff', accent: '#b8f17f' },
};
// The cast allows writing to the shared list. This has to come before the loop, which then treats
// the added template like the others, also when it is asked for alone with ?custom-sheet.
(captionPresets as CaptionPreset[]).push(own);

/**
 * The whole query without its question mark is taken as an id. Without a query it is empty, which
 * lets every template through.
 */
const wanted = location.search.slice(1);

for (const { id, name } of captionPresets.filter(preset => !wanted || preset.id === wanted)) {
  // The shorthand names become part of the section's id, for example custom-sheet-texts and
  // custom-sheet-styles.
  for (const [set, views] of Object.entries({ texts, styles })) {
    const section = document.createElement('section');
    section.id = `${id}-${set}`;
    const row = document.createElement('div');
    for (const [title, view] of Object.entries(views)) {
      const canvas = Object.assign(document.createElement('canvas'), { width: 720, height: 1280, title });
      const surface = canvas.getContext('2d', { alpha: false });
      // The view is spread after the style, so a view that named a style of its own would win over
      // the template of this section. None does.
      if (surface) composeFrame(surface, { view: { style: id, ...view }, picture: player, time: 3 });
      row.append(canvas);
    }
    section.append(`${name} · ${id} · ${Object.keys(views).join(' | ')}`, row);
    document.body.append(section);
  }
}
if (!wanted || wanted === 'ranking') await showRankings(player);
// Set last, after every await above, so that the attribute means that all the canvases are drawn.
document.documentElement.dataset.ready = 'true';
