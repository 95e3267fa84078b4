/*
 * Draws rankings as a grid to look at: a section for each set of texts, and in it a canvas for
 * each design. Every canvas gets a project of its own, put together from a few defaults, the texts
 * of the set and the fields of the design. Its fonts are loaded, then it is drawn either as a card
 * or as a scene. The sections go to the end of the page's body.
 */
import { drawRankCard } from '../../src/ranking/draw/card';
import { drawRankingFrame } from '../../src/ranking/draw/scene';
import type { RankingProject } from '../../src/ranking/model/project-data';
import { rankingOf, rowOf } from '../../src/ranking/model/testing';
import { loadCardFont, loadSceneFonts } from '../../src/ranking/player/fonts';

/**
 * The title, the subtitle and the card text belong to the project, the label and the note to a
 * single row. The first set leaves the title and the note empty, to show a design without them.
 */
const texts = {
  'ko short': { title: '', subtitle: '강아지 베스트', card: 'Ranking', label: '첫 산책', note: '' },
  'ko long': {
    title: '처음 온 손님이 십 년 단골이 된 작은 빵집들 🥐',
    subtitle: '줄 서서 먹는 동네 빵집의 비밀을 한자리에 모았습니다',
    card: '올해 가장 많이 다시 본 동네 빵집 순위를 공개합니다',
    label: '반죽을 하루 더 재웠더니 손님들이 먼저 알아보고 줄을 서기 시작한 날',
    note: '기다림이 맛을 바꾼 순간, 사장님의 표정까지 달라집니다. 새벽 네 시부터 오븐 앞을 지킨 보람이 있네요',
  },
  en: {
    title: 'Tiny bakeries',
    subtitle: 'That turned first-time visitors into regulars',
    card: 'Best of the year',
    label: 'One more day of rest for the dough',
    note: 'People noticed before we said a word about it, and started queueing',
  },
  ja: {
    title: '小さなパン屋の秘密',
    subtitle: '初めてのお客さんが十年の常連に',
    card: '今年のランキング',
    label: '生地をもう一日寝かせたら',
    note: 'お客さんが先に気づいて「味が変わったね」と並び始めました。',
  },
};

const sceneCopy = { version: 1, sourceKey: '', language: 'ko', kind: 'metadata-description' } as const;
const blurBoxes = [{ x: 0.4, y: 0.3, w: 0.2, h: 0.2 }];

/** Designs with `rankCards` are shown as their card, the others as their scene. */
const designs: Record<string, Partial<RankingProject>> = {
  'bold, around': { rankCards: { clockLayout: 'around' } },
  'badge, around': { rankCards: { style: 'badge', clockLayout: 'around', clockDesign: 'simple', font: 'hand' } },
  'frame, above': { rankCards: { style: 'frame', clockLayout: 'above', font: 'serif' } },
  'badge, bottom': { rankCards: { style: 'badge', clockDesign: 'dots' } },
  'video-centred': {},
  'video-centred, AI copy': { sceneCopy, fit: 'contain', theme: 'night' },
  'blur and crop': { textMask: 'blur-crop', blurBoxes },
  'crop, AI copy': { textMask: 'crop', sceneCopy, theme: 'paper' },
  'card layout': { sceneLayout: 'card', count: 10, blurBoxes },
  'card layout, AI copy': { sceneLayout: 'card', sceneCopy, theme: 'paper' },
};

/** Adds a section for each set of texts, with every card and scene design of a ranking. */
export async function showRankings(player: HTMLVideoElement): Promise<void> {
  for (const [name, { title, subtitle, card, label, note }] of Object.entries(texts)) {
    const frames = document.createElement('div');
    for (const [design, fields] of Object.entries(designs)) {
      const canvas = Object.assign(document.createElement('canvas'), { title: design });
      // Only the names 'en' and 'ja' are languages here. 'ko short' and 'ko long' become
      // 'original'.
      const outputLanguage = name === 'en' || name === 'ja' ? name : 'original';
      // The card text is added for scenes too, where spreading the undefined cards adds nothing.
      // From here on every project has cards, so the choice between card and scene below has to
      // ask the design's fields and not the project.
      const rankCards = { ...fields.rankCards, label: card };
      // The order decides who wins: a design may replace the count, as 'card layout' does with 10
      // instead of 5, and the merged cards come last, or the design's own would drop the text
      // again.
      const more = { count: 5, title, subtitle, outputLanguage, ...fields, rankCards } as const;
      // Only the third entry has texts. The drawing below asks for row 3.
      const project = rankingOf([{}, {}, { label, note }], more);
      // Designs differ in their fonts, so each project loads its own before it is drawn: a canvas
      // isn't redrawn when a font arrives later.
      await Promise.all([loadCardFont(project), loadSceneFonts(project, [])]);
      if (fields.rankCards) drawRankCard(canvas, project, rowOf(project, 3), 0.6);
      else drawRankingFrame(canvas, project, rowOf(project, 3), player, 0.4);
      frames.append(canvas);
    }
    // This replaces the first space only, which is enough for these names: 'ko long' gives
    // ranking-ko-long.
    const section = Object.assign(document.createElement('section'), { id: `ranking-${name.replace(' ', '-')}` });
    section.append(`Ranking · ${name} · ${Object.keys(designs).join(' | ')}`, frames);
    document.body.append(section);
  }
}
