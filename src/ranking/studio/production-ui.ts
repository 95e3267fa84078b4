/*
 * Builds the production panel and the dock: the language and caption choices, the state of the
 * speech, the fit to the time budget, and the buttons that start the work. `paint` passes in one
 * production state for both, so their counts agree. Which buttons and notes appear follows from
 * that state and the project; nothing is changed here. The choices are tied to project fields by
 * `projectField`, and storing them is left to the handlers of those fields.
 */
import { isNative } from '../../bridge/plugins';
import { hasOwnScene, shownText } from '../../language/display-texts';
import { DISPLAY_LANGUAGES, SOURCE_LANGUAGES } from '../../language/language-policy';
import type { SourceLanguage } from '../../model/transcript';
import { html, type Markup } from '../../shared/html';
import { actionButton, type Choices, checkField, choiceField, numberChoices, oneDecimal } from '../core/controls';
import { needsFit, tryFitPlan } from '../core/fit';
import { isBusy, type Studio } from '../core/state';
import type { FitPlan } from '../model/fit-data';
import { sceneLanguage, unheardParts } from '../model/heard-data';
import { isMadeOf } from '../model/output-data';
import { playingRows, type RankingProject, type RankingRow, rankingRows } from '../model/project-data';
import { ownScene } from '../model/scene-edit-data';
import { hasRankingSpeech, rankingSpeechLanguage } from '../model/speech-data';
import type { RankingSummary } from '../model/summary-data';
import type { ProductionState } from '../production/production-data';
import { projectField } from './settings-ui';

const captionModes: Choices = [
  { id: 'description', name: '영상 제목 기반 설명' },
  { id: 'speech', name: 'Whisper 실제 대사 · 번역' },
];

const countLine = ({ selected, summary }: ProductionState) => `선택 ${selected}개 · 원본 ${summary.ready}개`;

/** The error of the last press. The error line itself is often out of sight. */
const freshError = ({ error, isErrorFresh }: Studio) => (isErrorFresh ? error : '');

export function productionMarkup(studio: Studio, state: ProductionState): Markup {
  const { project } = studio;
  // Any value other than `speech`, a missing one too, is shown as the description mode.
  const showsSpeech = project.rankingCaptionMode === 'speech';
  // Sources still to be connected come before the general message, because production connects
  // them first.
  const message = state.pending ? `남은 원본 ${state.pending}개를 차례로 연결한 뒤 영상을 제작합니다.` : state.message;
  // The two AI and fit switches count as on until they are set to `false`, so a project without
  // these fields shows them checked. A fresh error takes the place of the message in the status
  // line.
  return html`
    <div class="spread rank-split"><h2>영상 제작</h2><span class="hint">${countLine(state)}</span></div>
    <div class="rank-fields">
      ${choiceField('영상에 표시할 언어', projectField('outputLanguage'), DISPLAY_LANGUAGES, project.outputLanguage ?? 'original')}
      ${choiceField('원본 말소리 언어', projectField('speechLanguage'), SOURCE_LANGUAGES, rankingSpeechLanguage(project))}
    </div>
    ${choiceField('아래 자막 내용', projectField('rankingCaptionMode'), captionModes, showsSpeech ? 'speech' : 'description')}
    ${checkField('AI 제목·설명 자동 추천', projectField('aiSceneCopy'), project.aiSceneCopy !== false)}
    <p class="hint">선택한 언어는 제작 전에 자동 적용합니다. 위: AI 추천 제목 · 아래: 대사/AI 설명. 기존 완성 파일은 새로 제작해야 바뀝니다.</p>
    ${showsSpeech && html`<p class="status rank-speech">${speechStatus(project)}</p>`}
    ${fitMarkup(studio, state.summary)}
    <p class="status ${freshError(studio) && 'error'}">${freshError(studio) || message}</p>
    ${productionButtons(studio, state)}`;
}

function speechStatus(project: RankingProject): string {
  const language = rankingSpeechLanguage(project);
  return playingRows(project)
    .map(row => `${row.rank}위: ${speechState(row, language)}`)
    .join(' · ');
}

/**
 * The answers are tried in order. Recognized lines win, even over an edited scene. Then comes the
 * scene's own text, and last whether listening found nothing or hasn't happened yet.
 */
function speechState(row: RankingRow, language: SourceLanguage): string {
  const isHeard = hasRankingSpeech(row, language);
  if (isHeard && row.spokenCues?.length) return `Whisper 대사 ${row.spokenCues.length}개`;
  // What counts as edited depends on listening. After it, the scene needs text to show; before it,
  // no part may be left that still has to be heard.
  const scene = ownScene(row);
  // An edited scene brings its own text. Production listens only to what it has gained since it was heard.
  if (scene && (isHeard ? shownText(scene) : !unheardParts(row, sceneLanguage(row, language)).length)) {
    return '직접 편집한 구간';
  }
  return isHeard ? 'Whisper 인식 대사 없음 · 아래 자막 공란' : '대사 인식 준비';
}

/**
 * Three stages: with nothing selected there is just the search; while a source is missing,
 * production stands beside connecting that one rank; with all connected, a link to the settings
 * appears if something still blocks the video.
 */
function productionButtons(studio: Studio, { selected, next, nextVideoId, canRender }: ProductionState): Markup {
  const disabled = isBusy(studio);
  if (!selected) return actionButton('find', '영상 검색 및 추가', { look: 'wide', disabled });
  const withoutFit = next ? '원본 연결하고 영상 제작' : '쇼츠 베스트 컷 영상 만들기';
  const produce = actionButton('produce', needsFit(studio) ? '자동 조정하고 영상 제작' : withoutFit, {
    look: 'wide',
    disabled,
  });
  if (!next)
    return html`${produce}${!canRender && actionButton('review-settings', '구간·제목 설정 확인', { disabled })}`;
  // Connecting by the video's id is offered in the native app; elsewhere, or without an id, the
  // user picks a source.
  const connect = nextVideoId && isNative() ? 'youtube' : 'source';
  return html`${produce}
    <p class="hint">한 번 누르면 원본 연결 → 영상 제작까지 진행됩니다. 진행 화면에서 취소할 수 있어요.</p>
    ${actionButton(connect, `${next.rank}위만 원본 연결하기`, { rank: next.rank, disabled })}`;
}

const fitNote = (title: string, text: string, more?: Markup) =>
  html`<div class="inset stack"><h3>${title}</h3><p class="hint">${text}</p>${more}</div>`;

/**
 * Without a parent project this answers the empty value itself instead of markup, which the
 * callers place in their templates as it is.
 */
const parentLink = ({ parentProjectId }: RankingProject, label: string) =>
  parentProjectId &&
  html`<button type="button" class="text-link" data-rank-project="${parentProjectId}">${label}</button>`;

/**
 * The first case that applies decides, from the most specific down: hand-edited scenes, then
 * checked endings, then short sources, then the ordinary cut plan. The plan isn't worked out for
 * the first two, as their lengths don't come from it.
 */
function fitMarkup(studio: Studio, { total, ready }: RankingSummary): Markup | undefined {
  const { project } = studio;
  if (rankingRows(project).some(hasOwnScene)) {
    return fitNote(
      `직접 편집한 구간 · ${oneDecimal(total)}초`,
      '장면별 편집을 적용합니다. 전체 길이에는 순위 화면도 포함됩니다.',
    );
  }
  if (project.endingReview) {
    return fitNote(
      `완결 확인 ${ready}개 · ${oneDecimal(total)}초`,
      `이야기·동작 마무리를 확인한 구간만 사용합니다. ${project.endingReview.excluded.length}개 미완결 장면은 이전 초안에 보관하며 길이를 늘리지 않아요.`,
      html`${actionButton('review-ending', '장면 마무리 다시 확인')}${parentLink(project, '제외 전 초안 보기')}`,
    );
  }
  // A string in place of a plan means there is none. It is shown as the note for short sources,
  // while the ordinary case leaves the box out.
  const plan = tryFitPlan(studio);
  if (!project.shortSourcesOnly) return typeof plan === 'string' ? undefined : cutPlanMarkup(project, plan);
  if (typeof plan === 'string') return fitNote('30초 이하 짧은 원본만 · 최소 2개', plan);
  return fitNote(
    `30초 이하 원본 전체 · ${plan.count}개 · ${oneDecimal(plan.total)}초${plan.estimated ? ' 예상' : ''}`,
    `최소 2개를 넣으며 원본 끝을 자르거나 길이를 늘리지 않아요. 순위 화면 포함 ${plan.budget}초 이내예요.`,
  );
}

const minimums = numberChoices([10, 15, 20, 30], seconds => `${seconds}초`);

function cutPlanMarkup(project: RankingProject, plan: FitPlan): Markup {
  const { budget, count, selected, excluded, estimated } = plan;
  // `map` also passes the index, so a second parameter added to `oneDecimal` would receive it. The
  // three figures are rounded one by one and can differ by a tenth from their sum: 20.04 + 5.04 =
  // 25.08 reads as 20 + 5 = 25.1.
  const [video, cards, total] = [plan.videoSeconds, plan.cardSeconds, plan.total].map(oneDecimal);
  // A minimum of 0 or none is shown as 15 seconds. The remark about remaining candidates appears
  // when the plan leaves some out: with 8 selected and 5 that fit, 3 stay behind as candidates.
  return html`
    <div class="inset stack" role="group" aria-label="한 편에 넣을 영상 자동 조정">
      <h3>${budget}초 한 편에 ${count}개 가능${estimated && ' · 예상'}</h3>
      <p class="hint">후보 ${selected}개 중 상위 ${count}개 · 영상 ${video}초 + 랭킹 ${cards}초 = ${total}초</p>
      ${choiceField('영상당 최소 재생 시간', projectField('fitMinSeconds'), minimums, project.fitMinSeconds || 15)}
      ${checkField('제작할 때 개수·길이 자동 조정', projectField('autoFitEnabled'), project.autoFitEnabled !== false)}
      <p class="hint">현재 시작점부터 길이 기준으로 배분합니다. 짧은 원본은 끝까지 사용해요.${excluded > 0 && ` 나머지 ${excluded}개는 후보로 보관합니다.`} 문장 끝은 구간 조정에서 확인하세요.</p>
      ${actionButton('auto-fit', `${budget}초에 맞게 자동 조정`)}
      ${project.autoFit && parentLink(project, '조정 전 후보 초안 보기')}
    </div>`;
}

/** Making the video is the screen's next step: there is something to make, and no video of it as it is. */
export const isNextToMake = ({ output, project }: Studio, { selected }: ProductionState): boolean =>
  selected > 0 && !(output && isMadeOf(output, project));

/**
 * While the studio is busy, anything other than an import is reported as production. The error is
 * hidden from screen readers here, since the production panel holds the same sentence and it would
 * otherwise be read twice.
 */
export function dockMarkup(studio: Studio, state: ProductionState): Markup {
  const work = studio.importing ? '원본을 연결하는 중…' : '영상 제작 중…';
  const error = freshError(studio);
  return html`
    ${error && html`<p class="status error" aria-hidden="true">${error}</p>`}
    <span class="card-text"><b>영상 제작</b> ${isBusy(studio) ? work : countLine(state)}</span>
    ${actionButton('production', isBusy(studio) ? '진행 상황 보기' : '영상 제작', { look: isNextToMake(studio, state) ? 'next' : '' })}`;
}
