/*
 * Renders the panel in which the cards shown between the clips are set up, and holds the limits
 * that the clock designer shares with it. Each setting's control carries its key in
 * data-rank-card, which tells a listener what to change. The markup only reflects the project's
 * settings and writes nothing back itself.
 */
import { html, type Markup } from '../../shared/html';
import {
  actionButton,
  type Choices,
  checkField,
  choiceField,
  colorField,
  secondsField,
  sliderField,
  textField,
} from '../core/controls';
import type { Studio } from '../core/state';
import {
  type RankCardSettings,
  rankCardClockLayouts,
  rankCardFonts,
  rankCardSettings,
  rankCardStyles,
} from '../model/cards-data';
import { panelHead } from './frame-ui';

/**
 * Both this panel and the clock designer pass it to their label field, so the two accept the same
 * length.
 */
export const LONGEST_CARD_LABEL = 40;

/** The least and the greatest value of each slider of a card. */
export const cardRanges = {
  numberSize: [100, 300],
  labelSize: [24, 100],
  y: [30, 65],
  clockScale: [80, 125],
  clockThickness: [2, 10],
} as const;

const placements: Choices = [
  { id: 'after', name: '영상 뒤 · 마지막에 Ranking 1' },
  { id: 'before', name: '영상 앞 · Ranking부터 시작' },
];

/**
 * Looked up by the chosen placement, so its keys have to match the ids in placements. A further
 * placement needs an entry in both.
 */
const flows = {
  after: '첫 영상 → 순위 화면 → 다음 영상 → 순위 화면 → … → 마지막 순위 화면',
  before: '순위 화면 → 첫 영상 → 순위 화면 → 다음 영상 → …',
};

export function cardSettingsMarkup({ project, active }: Studio): Markup {
  const cards = rankCardSettings(project);
  // Typing the key as keyof RankCardSettings makes a misspelt setting a compile error instead of a
  // control that does nothing.
  const hook = (key: keyof RankCardSettings) => html`data-rank-card="${key}"`;
  // One key picks the value, the range and the number shown, so it must exist in cardRanges: "y"
  // gives a slider from 30 to 65.
  const slider = (label: string, key: keyof typeof cardRanges) =>
    sliderField(label, hook(key), cards[key], cardRanges[key], html`<b data-card-value="${key}">${cards[key]}</b>`);
  return html`
    ${panelHead('04', '순위 화면 템플릿', '모든 순위에 적용')}
    ${checkField('영상 사이에 Ranking 화면 넣기', hook('enabled'), cards.enabled)}
    ${choiceField('표시 위치', hook('placement'), placements, cards.placement)}
    <p class="hint">${flows[cards.placement]}. 표시 시간도 전체 길이에 포함돼요.</p>
    <div class="rank-fields">
      ${secondsField('화면당 표시 시간 (초)', hook('duration'), cards.duration, 0.3, 5)}
      ${textField('순위 화면 문구', hook('label'), cards.label, LONGEST_CARD_LABEL)}
      ${choiceField('디자인', hook('style'), rankCardStyles, cards.style)}
      ${choiceField('시계 배치', hook('clockLayout'), rankCardClockLayouts, cards.clockLayout)}
    </div>
    ${choiceField('글꼴', hook('font'), rankCardFonts, cards.font)}
    <div class="rank-colors">
      ${colorField('배경색', hook('background'), cards.background)}
      ${colorField('숫자 색', hook('numberColor'), cards.numberColor)}
      ${colorField('문구 색', hook('textColor'), cards.textColor)}
    </div>
    ${slider('숫자 크기', 'numberSize')}${slider('문구 크기', 'labelSize')}${slider('위아래 위치', 'y')}
    ${checkField('순위 이름 함께 표시', hook('showTitle'), cards.showTitle)}
    <div class="actions">
      ${actionButton('card-preview', `Ranking ${active} 화면 확인`)}${actionButton('card-reset', '디자인 초기화')}
    </div>
    <p class="hint">수정한 디자인은 전체 미리보기와 새로 저장하는 영상에 함께 반영돼요. 이전 완성 파일은 유지됩니다.</p>`;
}
