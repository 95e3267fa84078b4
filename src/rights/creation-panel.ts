import { html, type Markup } from '../shared/html';
import { clamp } from '../timeline/times';
import type { CheckStatus } from './copyright-check';
import type { CreationAssessment, MonetizationCheck } from './creation-check';
import { checkMarkup, GRADE_TONES, type Tone } from './source-report-card';

/**
 * How a screen wants its rights panel. Each `…Attr` holds the attributes by which the screen knows that button, made
 * with `html`; a button without them is left out.
 */
export interface RightsPanelOptions {
  adjustAttr?: Markup;
  scriptAttr?: Markup;
  reinterpAttr?: Markup;
  bgmAttr?: Markup;
  dubbingAttr?: Markup;
  /** The attributes of a scale chip, ending in the name of the one that holds its scale. Without them there are no chips. */
  scaleAttrPrefix?: Markup;
  /** The scale whose chip is marked; 1 when absent. */
  currentScale?: number;
  showAdjustButton?: boolean;
  /** Only the verdict shows, and the rest stands in a fold behind it, closer together. */
  compact?: boolean;
  /** The attributes of a compact panel's fold. Without them it is closed. */
  foldAttr?: Markup;
  title?: string;
}

const STATUS_TAGS: Record<CheckStatus, string> = { pass: '통과', fail: '위험', warn: '권장' };

const VERDICT_TONES: Record<MonetizationCheck['status'], Tone> = {
  risky: 'risky',
  good: 'safe',
  adjust: 'conditional',
};

/** How a short stands, its four checks in a fold, and the changes that would help. */
export function creationCopyrightPanelMarkup(
  assessment: CreationAssessment | undefined,
  options: RightsPanelOptions = {},
): Markup {
  if (!assessment) return html``;
  const { report, monetization } = assessment;
  const { score, maxScore, status, statusLabel, passed, items } = monetization;
  const { adjustAttr, showAdjustButton = true, compact, title = '저작권 체크 · 수익창출 가이드' } = options;
  const verdict = html`
    <span class="rights-kicker">🛡️ 제작 중 자동 저작권 체크</span>
    <h3>${passed ? '🟢 검사 통과 (자체 재해석·가이드 반영)' : report.gradeLabel}</h3>
    <span class="rights-tag" data-tone="${VERDICT_TONES[status]}">${statusLabel} (${score}/${maxScore})</span>`;
  const advice = html`
    <p>${report.guide}</p>
    <details ${!compact && 'open'}>
      <summary class="unfold">📋 저작권 · 수익창출 가이드 점검 항목 (${score}/${maxScore} 통과)</summary>
      <ul class="rights-checks">
        ${items.map(({ label, detail, status }) => checkMarkup(label, detail, status, STATUS_TAGS[status]))}
      </ul>
    </details>
    ${actionsMarkup(
      showAdjustButton ? actionButton('button', adjustAttr, '💰 수익창출 추천 · 가이드 맞춤 조정') : undefined,
      actionButton('button small', options.scriptAttr, '📝 해설 대본 자동 생성 · 자막에 넣기'),
      actionButton('button small', options.reinterpAttr, '✨ 자체해석 · 해설 추가 (재추천)'),
    )}
    ${appliedMarkup(monetization, options)}
    ${scaleMarkup(options)}
    ${soundMarkup(monetization, options)}
    <footer>참고용 자동 점검이며 저작권 허가나 유튜브 수익창출 승인을 보장하지 않습니다.</footer>`;
  const content = compact
    ? html`
      <details ${options.foldAttr}>
        <summary class="unfold"><span class="rights-verdict">${verdict}</span></summary>
        <div class="rights-advice">${advice}</div>
      </details>`
    : html`<div class="rights-verdict">${verdict}</div>${advice}`;
  return html`
    <section class="rights is-${passed ? 'safe' : GRADE_TONES[report.grade]}${compact && ' is-compact'}" aria-label="${title}">
      ${content}
    </section>`;
}

/** A button of the panel; undefined without the hook by which the screen knows it. */
const actionButton = (className: string, hook: Markup | undefined, name: string): Markup | undefined =>
  hook && html`<button type="button" class="${className}" ${hook}>${name}</button>`;

const actionsMarkup = (...buttons: (Markup | undefined)[]): Markup | undefined =>
  buttons.some(Boolean) ? html`<div class="rights-actions">${buttons}</div>` : undefined;

function soundMarkup(
  { bgmReplaced }: MonetizationCheck,
  { bgmAttr, dubbingAttr }: RightsPanelOptions,
): Markup | undefined {
  const musicName = bgmReplaced ? '✓ 무료 BGM 교체됨 (원본 음소거)' : '🎵 원본 음소거 + 무료 BGM 교체';
  return actionsMarkup(
    actionButton('button small', bgmAttr, musicName),
    actionButton('button small', dubbingAttr, '🎙️ 자체 더빙·해설 추가'),
  );
}

function appliedMarkup(
  { reinterpretationNote: note, commentaryCueCount: count }: MonetizationCheck,
  { scriptAttr, reinterpAttr }: RightsPanelOptions,
): Markup | undefined {
  if (!(scriptAttr || reinterpAttr) || !(note || count)) return undefined;
  return html`
    <div class="inset rights-applied">
      <b>✓ 적용된 자체해석 · 해설${count > 0 && ` (앞부분 해설 자막 ${count}줄)`}</b>
      <p>${note || '앞부분 재해석 해설 대본이 자막에 적용되어 있어요.'}</p>
    </div>`;
}

const SCALES = [1, 1.08, 1.15, 1.25];

function scaleMarkup({ scaleAttrPrefix, currentScale }: RightsPanelOptions): Markup | undefined {
  if (!scaleAttrPrefix) return undefined;
  const current = currentScale || 1;
  const chip = (scale: number) => {
    const isCurrent = Math.abs(current - scale) <= 0.025;
    return html`<button type="button" class="chip ${isCurrent && 'is-active'}" aria-pressed="${String(isCurrent)}" ${scaleAttrPrefix}="${scale}">${percent(scale)}</button>`;
  };
  return html`
    <div class="rights-scale" role="group" aria-label="영상 배율 빠른 조정">
      <span>🔍 영상 배율 ${percent(clamp(current, 0.5, 2.5))}</span>
      ${SCALES.map(chip)}
    </div>`;
}

const percent = (scale: number): string => `${Math.round(100 * scale)}%`;
