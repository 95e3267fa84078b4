/*
 * Draws the panels for the project's settings, its music and the order in which the ranks play.
 * Nothing is changed here: each control carries a data attribute naming the project field, theme,
 * order or move it stands for, and the values shown are read from the studio on every call. The
 * lists of choices pair a stored id with its visible name, so the ids have to match what the
 * project holds. Field helpers and the music box are exported for use in other panels.
 */
import { isOriginalMutedByBgm } from '../../audio/music/bgm-data';
import { bgmControlsMarkup } from '../../audio/music/bgm-ui';
import { translationControl } from '../../editor/widgets/translation-ui';
import { html, type Markup } from '../../shared/html';
import { LONGEST_SECONDS } from '../../timeline/times';
import {
  type Choices,
  checkField,
  choiceField,
  numberChoices,
  oneDecimal,
  pressedChoices,
  textField,
} from '../core/controls';
import { isBusy, type Studio } from '../core/state';
import { LONGEST_TITLE, RANKING_THEMES, type RankingProject } from '../model/project-data';
import { rankingDuration, rankingSequence, rankingTime } from '../model/timeline-data';
import { panelHead } from './frame-ui';
import './settings-ui.css';

/**
 * Typing the name as a key of the project makes a misspelt field fail at compile time, where a
 * plain string would just go unanswered.
 */
export const projectField = (name: keyof RankingProject): Markup => html`data-rank-field="${name}"`;

/** The numbers of ranks on offer: one to ten, and a larger one that the project has. */
export function countChoices({ count }: RankingProject, name: (count: number) => string): Choices {
  // The set drops the project's own count if it is among the ten. A count of 5 leaves ten choices,
  // while 14 is added behind 10, so the select can still show the current value.
  const counts = new Set([...Array.from({ length: 10 }, (_, index) => index + 1), count]);
  return numberChoices([...counts], name);
}

/**
 * The last step is the longest length the timeline allows, taken from the shared constant so that
 * the two cannot drift apart.
 */
const budgets = numberChoices([15, 30, 45, LONGEST_SECONDS], seconds => `${seconds}초 이내`);

/**
 * settingsMarkup shows any value other than shorts as card, so a project without a layout still
 * has one of the two selected.
 */
const layouts: Choices = [
  { id: 'shorts', name: '영상 중심' },
  { id: 'card', name: '제목·순위 카드' },
];

const fits: Choices = [
  { id: 'contain', name: '전체 보이기' },
  { id: 'cover', name: '화면 채우기' },
];

/**
 * A project that has no textMask is shown as none; the fallback is for display and is not written
 * back.
 */
const textMasks: Choices = [
  { id: 'none', name: '원본 그대로' },
  { id: 'blur-crop', name: '위·아래 블러+자르기' },
  { id: 'blur', name: '위·아래 블러' },
  { id: 'crop', name: '위·아래 자르기' },
];

export function settingsMarkup(studio: Studio): Markup {
  const { project } = studio;
  // The checkbox keeps the creator's own choice even while the music replaces the original sound.
  // The note explains why a ticked box may then be silent.
  const soundNote = isOriginalMutedByBgm(project)
    ? '현재 음악으로 교체 모드가 적용돼 원본 소리는 꺼집니다'
    : '원본 영상의 소리를 사용합니다';
  const themes = RANKING_THEMES.map(
    ({ id, name, accent, background }) => html`
      <button type="button" class="chip" data-rank-theme="${id}" aria-pressed="${String(id === project.theme)}">
        <span class="rank-swatch" style="background: ${background}; color: ${accent}"></span>${name}
      </button>`,
  );
  return html`
    ${panelHead('01', '제목과 분위기', '실시간 반영')}
    ${translationControl(project, html`data-rank-action="translate-text"`)}
    ${textField('첫째 줄', projectField('title'), project.title, LONGEST_TITLE, '주제 제목')}
    ${textField('둘째 줄', projectField('subtitle'), project.subtitle, LONGEST_TITLE, '나만의 베스트')}
    <div class="rank-fields">
      ${choiceField(
        '순위 수',
        projectField('count'),
        countChoices(project, count => `TOP ${count}`),
        project.count,
      )}
      ${choiceField('전체 길이 예산', projectField('budget'), budgets, project.budget)}
      ${choiceField('화면 배치', projectField('sceneLayout'), layouts, project.sceneLayout === 'shorts' ? 'shorts' : 'card')}
      ${choiceField('원본 비율', projectField('fit'), fits, project.fit)}
    </div>
    ${choiceField('원본 글자 처리', projectField('textMask'), textMasks, project.textMask ?? 'none')}
    <div class="chips" role="group" aria-label="테마">${themes}</div>
    ${musicBox(studio, '음악 교체 설정')}
    ${checkField(html`원본 소리 사용<small class="hint">${soundNote}</small>`, projectField('sound'), project.sound)}`;
}

/**
 * A disabled fieldset disables the controls inside it, so one attribute blocks the whole music box
 * while the studio is busy. The label is for screen readers, and compact is passed on to the music
 * controls.
 */
export function musicBox(studio: Studio, label: string, { compact = false } = {}): Markup {
  const { project, customBgmList, bgmPreview, bgmCategory: category, bgmCollapsed: collapsed } = studio;
  const options = { isPreviewing: bgmPreview.isPlaying, compact, category, collapsed };
  return html`<fieldset class="rank-music" aria-label="${label}" ${isBusy(studio) && 'disabled'}>
    ${bgmControlsMarkup(project.bgm, customBgmList, options)}
  </fieldset>`;
}

const orders: Choices = [
  { id: 'countdown', name: '낮은 순위 → 1위' },
  { id: 'ascending', name: '1위 → 낮은 순위' },
  { id: 'custom', name: '직접 정렬' },
];

/**
 * Lists the rows as rankingSequence returns them, so the arrows act on the playing order while the
 * number in front remains the rank. Rank 1 can stand last in a countdown and still reads 1.
 */
export function orderMarkup({ project }: Studio): Markup {
  const sequence = rankingSequence(project);
  const entries = sequence.map((row, index) => {
    const { id, rank, label, start, end } = row;
    // The direction is -1 or 1 and is added to the index to find the neighbour. Of three entries,
    // the last one looks for index 3 when moved down, finds nothing and is marked as disabled.
    const move = (direction: number, arrow: string, where: string) => {
      const hint = `${rank}위 재생 순서 ${where}`;
      // aria-disabled announces the state but does not block the click or take the focus away, so
      // whoever handles data-rank-move still receives clicks at both ends.
      return html`<button type="button" class="button small" data-rank-move="${id}" data-direction="${direction}"
        aria-label="${hint}" title="${hint}" aria-disabled="${String(!sequence[index + direction])}">${arrow}</button>`;
    };
    return html`
      <li data-row="${id}">
        <b class="rank-number">${rank}</b>
        <span class="card-text"><b>${label || `${rank}위 이름을 입력하세요`}</b>
          ${oneDecimal(rankingDuration(row))}초 · ${rankingTime(start)}–${rankingTime(end)}</span>
        ${move(-1, '↑', '앞으로')}${move(1, '↓', '뒤로')}
      </li>`;
  });
  return html`
    ${panelHead('03', '재생 순서', '순위 번호는 그대로')}
    ${pressedChoices('쇼츠 베스트 컷 재생 순서', 'data-rank-order', orders, project.order)}
    ${entries.length ? html`<ol class="rank-sequence">${entries}</ol>` : html`<p class="inset rank-blank">영상을 연결하면 재생 순서가 여기에 표시돼요.</p>`}
    <p class="hint">1위를 마지막에 공개하는 카운트다운이 기본이에요. 원하는 흐름으로 직접 바꿀 수 있어요.</p>`;
}
