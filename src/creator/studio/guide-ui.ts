/*
 * Shows fixed advice on making a short and leads from it to the work. The view reads neither state
 * nor data, so it comes out the same each time. Its tab buttons name their target in
 * `data-creator-tab`, while the rows here answer the two action buttons by handing the work to the
 * context.
 */
import { html } from '../../shared/html';
import { outlastDoubleTap, whileDisabled } from '../../shared/room';
import { note, onCreatorAction, smallButton } from './fields-ui';
import type { SubjectRows, View } from './state';

const steps = [
  ['기획 한 줄:', '누구에게 어떤 질문의 답을 보여줄지 정합니다.'],
  ['원본 선정:', '문맥·시연·음성·메시지·로컬 원본을 확인합니다.'],
  ['30초 초안:', '첫 질문 → 실제 장면 → 작은 결론으로 구성합니다.'],
  ['게시 전 검수:', '이름·숫자·강조 시점과 소리를 끝까지 확인합니다.'],
  ['다음 편:', '달력에 일정과 완성본을 연결하고 댓글에서 다음 질문을 고릅니다.'],
];

export const guideView: View = () => html`
  <section class="panel">
    <p class="kicker" lang="en">FIELD GUIDE</p>
    <h2>숏폼 전략 가이드</h2>
    <p>기획부터 게시·성과 점검까지 바로 따라 하는 12쪽 실전 가이드입니다.</p>
    <button type="button" class="button next" data-creator-action="save-guide">전략 가이드 PDF 저장</button>
  </section>
  <section class="panel">
    <h2>오늘 한 편의 답을 만드세요</h2>
    <ol class="creator-steps">${steps.map(([lead, sentence]) => html`<li><b>${lead}</b> ${sentence}</li>`)}</ol>
    <div class="actions">
      ${smallButton('시리즈 일정 만들기', html`data-creator-tab="calendar" data-form="creator-series-form"`)}
      ${smallButton('결과 검수하기', html`data-creator-tab="review"`)}
      ${smallButton('직접 만든 예시로 연습', html`data-creator-action="sample"`)}
    </div>
    ${note('주 3회·20~45초 등 가이드의 숫자는 운영 실험의 시작안입니다. 조회수·수익화·사용 권한을 보장하는 기준이 아닙니다.')}
  </section>`;

/**
 * `context.sample` is handed over as a bare function, so it has to work without `this`;
 * `saveGuide` is called on the context itself.
 */
export const guideRows: SubjectRows = ({ context }) => ({
  clicks: [
    onCreatorAction('save-guide', button => whileDisabled(button, () => outlastDoubleTap(context.saveGuide()))),
    onCreatorAction('sample', button => whileDisabled(button, context.sample)),
  ],
});
