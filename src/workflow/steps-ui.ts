/*
 * Draws the frame around the steps, whose contents come mostly from the modules of each step.
 * `homePage` puts five of them under one another, below two entries to other rooms, while
 * `workflowStandalonePage` gives one step a page of its own. Both use the same names and the same
 * `flow-step-` ids, so a step can be found in the same way on either page. Nothing is stored here:
 * the markup is made from what the host and its neighbours hold at that moment.
 */
import { summarizeUploadPosts, type UploadSummary } from '../model/creator';
import { html, type Markup } from '../shared/html';
import { icon } from '../shared/icons';
import { savedLinks } from './core/flow';
import type { WorkflowHost } from './core/workflow-host';
import { workflowCreationContent } from './making-ui';
import { workflowTemplateContent } from './templates/choice-ui';
import { workflowUploadContent } from './upload/step-ui';

// The steps: all of them on the home page, and one alone on a page of its own.

const workflowSteps = {
  1: '영상 찾기',
  2: '저장영상보기',
  3: '템플릿 선택',
  4: '쇼츠 만들기',
  5: '채널 연동',
  6: '다운로드하기',
};

/**
 * Follows from the keys above, so a number without a name can't be passed as a step.
 */
type Step = keyof typeof workflowSteps;

/**
 * The name appears twice: in the visible head of the page, and in the unseen heading that labels
 * the section.
 */
export function workflowStandalonePage(step: Step, description: string, content: Markup): Markup {
  return html`
    <header class="page-head"><h1>${workflowSteps[step]}</h1><p>${description}</p></header>
    <section class="stack flow-stack workflow-step workflow-single-panel" id="flow-step-${step}" aria-labelledby="flow-title-${step}">
      <h2 class="unseen" id="flow-title-${step}">${workflowSteps[step]}</h2>
      ${content}
    </section>`;
}

export function homePage(host: WorkflowHost): Markup {
  // The pairs keep the step's own number for the ids, while the heading counts places. Step 6 is
  // at index 4, so it reads `05` but has the id `flow-step-6`.
  const sections: [Step, Markup][] = [
    [1, findContent],
    [2, savedContent(savedLinks(host).length)],
    [3, workflowTemplateContent(host)],
    [4, workflowCreationContent(host)],
    [6, workflowUploadContent(host)],
  ];
  // Step 5 isn't shown, so the sections are numbered by their place.
  const section = ([step, content]: [Step, Markup], index: number) => html`
    <section class="stack flow-stack workflow-step" id="flow-step-${step}" aria-labelledby="flow-title-${step}">
      <h2 id="flow-title-${step}"><span>0${index + 1}</span> ${workflowSteps[step]}</h2>
      ${content}
    </section>`;
  return html`
    <div class="home-entries">${rankingEntry}${homeCalendarEntryMarkup(uploadSummary(host))}</div>
    <header class="page-head">
      <h1>영상 선택부터 다운로드까지</h1>
      <p>아래 순서대로 진행하거나, 위 탭으로 바로 이동하세요.</p>
    </header>
    ${sections.map(section)}`;
}

/**
 * Depends on no data, so it's built once when the module loads. `homePage` stands above it but may
 * only be called after that.
 */
const rankingEntry = html`
  <a class="home-entry rank-home-entry" href="#ranking-shorts">
    <b class="home-mark" aria-hidden="true">03<br>02<br>01</b>
    <span><b>쇼츠 베스트 컷 만들기</b><small>순위별 장면 · 카운트다운 · 나만의 베스트 한 편</small></span>
    <span aria-hidden="true">↗</span>
  </a>`;

/**
 * The calendar entry is a side matter on the home page. A creator room that isn't loaded gives an
 * empty list of posts, and so does one whose data can't be read.
 */
function uploadSummary(host: WorkflowHost): UploadSummary {
  try {
    return summarizeUploadPosts(host.neighbours.ifLoaded('creator')?.readCreatorData().posts ?? []);
  } catch {
    // Caught here because an error would otherwise keep the whole home page from being drawn.
    return summarizeUploadPosts([]);
  }
}

function homeCalendarEntryMarkup({ pending, uploaded }: UploadSummary): Markup {
  return html`
    <button type="button" class="home-entry" data-action="creator">
      <span class="home-mark" aria-hidden="true">📅</span>
      <span><b>예약 달력 · 올릴 것 / 올린 것 관리</b><small><span>🟠 올릴 것 ${pending}편</span> <span>🟢 올린 것 ${uploaded}편</span></small></span>
      <span aria-hidden="true">↗</span>
    </button>`;
}

const findContent = html`
  <div class="panel">
    <p class="hint">편집할 영상을 고르거나 내 기기에서 불러오세요. 정렬과 검색 조건도 같은 화면에서 사용할 수 있어요.</p>
    <button type="button" class="button" data-flow-jump="1">${icon('search')}영상 찾기</button>
  </div>`;

/**
 * A function, unlike `findContent`, since the number of links changes between drawings.
 */
const savedContent = (links: number) => html`
  <div class="panel">
    <p class="hint">저장한 영상 링크 ${links}개와 기기에 저장한 완성 영상을 확인하세요.</p>
    <div class="button-line">
      <button type="button" class="button" data-home-saved-tab="links">저장한 영상</button>
      <button type="button" class="button" data-home-saved-tab="finished">완성된 영상 보기</button>
    </div>
  </div>`;
