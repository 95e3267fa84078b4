import { html, type Markup } from '../shared/html';
import type { CheckStatus, CopyrightReport } from './copyright-check';
import './rights.css';

// A source's report as a badge in a list, and as a card of its own.

/** How a grade or a check looks. */
export type Tone = 'risky' | 'safe' | 'conditional';

export const GRADE_TONES: Record<CopyrightReport['grade'], Tone> = {
  RISKY: 'risky',
  SAFE: 'safe',
  CONDITIONAL: 'conditional',
};

const STATUS_TONES: Record<CheckStatus, Tone> = { fail: 'risky', pass: 'safe', warn: 'conditional' };

const STATUS_TAGS: Record<CheckStatus, string> = { pass: '통과', fail: '위험', warn: '주의' };

/** A source's grade as a small tag; empty without a report. */
export function copyrightBadgeMarkup(report: CopyrightReport | undefined): Markup {
  if (!report) return html``;
  const { grade, gradeLabel, compactLabel, hasMusicClaim } = report;
  return html`<span class="rights-tag" data-tone="${GRADE_TONES[grade]}" title="${gradeLabel}">${compactLabel}${hasMusicClaim && ' · 음원 주의'}</span>`;
}

interface CopyrightCardOptions {
  /** The video is among the excluded sources. */
  excluded?: boolean;
  /** The card offers to exclude the video; true when absent. */
  allowExclude?: boolean;
  allowRemoteRefresh?: boolean;
  /** The server is checking the video. */
  busy?: boolean;
  /** Where the data came from. */
  sourceLabel?: string;
}

/** A source's whole report as a card; empty without a report. */
export function copyrightReportMarkup(report: CopyrightReport | undefined, options: CopyrightCardOptions = {}): Markup {
  if (!report) return html``;
  const { title, channel, videoId, grade, gradeLabel, licenseLabel, guide, prohibitionsFound, checklist } = report;
  const identity = [channel, videoId].filter(Boolean).join(' · ');
  const credits = [...report.handles, ...(report.hasDisclaimer ? ['저작권 면책 문구'] : [])];
  const phrases = prohibitionsFound.map(phrase => `"${phrase}"`).join(', ');
  return html`
    <section class="rights is-${GRADE_TONES[grade]}" aria-label="저작권 안전 진단 결과">
      <p class="rights-kicker">영상 재사용 &amp; 저작권 안전 진단${options.sourceLabel && ` · ${options.sourceLabel}`}</p>
      <h3>${title}</h3>
      ${identity && html`<p>${identity}</p>`}
      <p><span class="rights-tag" data-tone="${GRADE_TONES[grade]}">${gradeLabel}</span></p>
      <p>공식 라이선스 <b>${licenseLabel}</b></p>
      <p>${guide}</p>
      ${phrases && html`<p role="alert">원작자 무단전재·재업로드 금지 문구 감지: ${phrases}</p>`}
      ${credits.length > 0 && html`<p>출처·면책 표기 감지: ${credits.join(' · ')}</p>`}
      <ul class="rights-checks" aria-label="4대 저작권 체크리스트">
        ${checklist.map(({ item, status, detail }) => checkMarkup(item, detail, status, STATUS_TAGS[status]))}
      </ul>
      ${videoId && actionsMarkup(report, options)}
      <footer>${report.notice}</footer>
    </section>`;
}

/** One row of a list of checks. */
export function checkMarkup(name: string, detail: string, status: CheckStatus, tag: string): Markup {
  return html`
    <li>
      <b>${name}</b>
      <span class="rights-tag" data-tone="${STATUS_TONES[status]}">${tag}</span>
      <p>${detail}</p>
    </li>`;
}

function actionsMarkup(
  { videoId, title, grade }: CopyrightReport,
  { excluded = false, allowExclude = true, allowRemoteRefresh = false, busy = false }: CopyrightCardOptions,
): Markup {
  const exclude = excluded
    ? html`<p>✓ 이미 제외 목록에 등록됨</p>`
    : html`<button type="button" class="button small ${grade === 'RISKY' && 'danger'}" data-copyright-exclude="${videoId}" data-copyright-title="${title}">제외 목록에 추가</button>`;
  return html`
    <div class="rights-actions">
      ${allowExclude && exclude}
      ${allowRemoteRefresh && html`<button type="button" class="button small" data-copyright-refresh="${videoId}" ${busy && 'disabled'}>${busy ? '정밀 확인 중…' : '서버 정밀 검사'}</button>`}
    </div>`;
}
