/*
 * Lays out the studio: header, editing column, preview column, drafts and dock. Many parts start
 * as empty containers, and their class names are the hooks by which other modules find and fill
 * them, so renaming one means changing its users too. frameMarkup joins the pieces, and panelHead
 * gives panels rendered elsewhere a common first line.
 */
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { actionButton, historyGroup } from '../core/controls';
import { FRAME_HEIGHT, FRAME_WIDTH } from '../model/cards-data';
import './frame-ui.css';

// What stands on the screen for as long as the studio is mounted. The panels are patched into it.

const heading = html`
  <header class="rank-head">
    <p class="eyebrow">나만의 큐레이션 스튜디오</p>
    <h1>쇼츠 베스트 컷 <small>NEW</small></h1>
    <p class="rank-lead">좋은 장면을 모아, 끝까지 보게 만드는 순서로.</p>
    <section class="panel rank-quick" aria-label="순위 영상 바로 편집"></section>
    <div class="spread rank-split"><p class="status rank-save-status" role="status"></p>${historyGroup}</div>
    <div class="strip rank-head-actions">
      ${actionButton('new', '＋ 새 쇼츠 베스트 컷')}
      ${actionButton('short-ranking', '짧은 영상으로 새 랭킹')}
      ${actionButton('review-ending', '미완결 장면 제외')}
      ${actionButton('translate-text', '제목·자막 번역')}
      ${actionButton('translate-speech', 'Whisper 자막 한국어로 제작')}
    </div>
  </header>`;

/**
 * The sections appear on screen in this order, whichever of them is filled first.
 */
const editingColumn = html`
  <div class="rank-editing">
    <section class="panel rank-settings"></section>
    <section class="panel rank-production" aria-label="영상 제작 준비"></section>
    <section class="panel rank-scenes"></section>
    <section class="panel rank-order"></section>
    <section class="panel rank-cards"></section>
  </div>`;

/**
 * The clock designer saves and restores the scrub position and the time by the classes rank-scrub
 * and rank-time. The seek buttons carry signed seconds, -1 and 1, so one handler can serve both
 * directions.
 */
const liveControls = html`
  <div class="rank-live">
    <input type="range" class="rank-scrub" min="0" max="1" step="0.05" value="0"
      aria-label="미리보기 위치 (원하는 중간 지점으로 이동 후 재생)">
    <div class="rank-transport">
      ${actionButton('preview', '▶ 전체 미리보기')}
      <span class="rank-time">0:00.0</span>
      ${actionButton('preview-start', '⏮ 처음부터')}
      <button type="button" class="button small" data-rank-seek="-1">-1초</button>
      <button type="button" class="button small" data-rank-seek="1">+1초</button>
      ${actionButton('stop', '정지')}
    </div>
    <div class="rank-strip rank-jumps" role="group" aria-label="순위별 중간 위치부터 바로 재생"></div>
    <div class="rank-strip rank-languages" role="group" aria-label="영상 언어 바로 바꾸기"></div>
    <div class="rank-live-music"></div>
  </div>`;

/**
 * A function, so the canvas size is read when the frame is rendered, while the constants above are
 * built once on import. The canvas has to measure FRAME_WIDTH by FRAME_HEIGHT, as the clock
 * designer reads and restores exactly that area. The status and alert lines exist from the start,
 * because screen readers announce text that changes in a live region already on the page.
 */
const previewColumn = () => html`
  <section class="panel rank-preview">
    <div class="spread rank-split"><h2 class="rank-preview-heading">완성 화면 미리보기</h2><span class="hint">9:16 · 720p</span></div>
    <div class="rank-frame">
      <canvas width="${FRAME_WIDTH}" height="${FRAME_HEIGHT}" role="img" aria-label="쇼츠 베스트 컷 세로 미리보기"></canvas>
    </div>
    ${liveControls}
    <div class="button-line rank-large"></div>
    <div class="rank-health" aria-live="polite"></div>
    <section class="progress-block rank-progress" aria-label="진행 상황" hidden>
      <p class="status" role="status">영상 만들기 0%</p>
      <progress max="1" value="0" aria-label="진행 상황"></progress>
      ${actionButton('cancel', '만들기 취소')}
    </section>
    ${actionButton('render', html`쇼츠 베스트 컷 영상 만들기${icon('arrow')}`, { look: 'wide' })}
    <p class="hint">원본·미리보기·영상 만들기는 이 기기에서.<br>빈 순위는 건너뛰고 연결한 장면만 이어집니다.</p>
    <div class="inset stack rank-result"></div>
    <p class="status error rank-error" role="alert"></p>
  </section>`;

export function frameMarkup(): Markup {
  return html`
    <div class="rank-studio">
      ${heading}
      <div class="rank-columns">${editingColumn}${previewColumn()}</div>
      <section class="rank-drafts">
        <div class="spread rank-split">
          <div><p class="eyebrow">다음 아이디어도 여기서</p><h2>내 쇼츠 베스트 컷 초안</h2></div>
          ${actionButton('demo', html`${icon('play')}예시로 연습하기`)}
        </div>
        <div class="rank-draft-list"></div>
      </section>
      <section class="rank-dock" aria-label="영상 제작 바로가기"></section>
    </div>`;
}

/** The first line of a numbered panel. */
export function panelHead(number: string, title: string, tag: string): Markup {
  // The number is a string, so a leading zero as in "04" is kept.
  return html`<div class="spread rank-split"><h2><span class="rank-number">${number}</span> ${title}</h2><span class="hint">${tag}</span></div>`;
}
