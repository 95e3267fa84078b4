/*
 * Lets the creator judge each selected scene as complete or incomplete and makes a new draft from
 * the verdicts. Opening takes a copy of the project, and the markup, the reviews and the draft all
 * derive from that copy. Clicks reach one listener on the dialog, which closes it, records a
 * verdict or applies them all. Applying first compares the copy with the studio's present project,
 * then hands the draft to `onApply`, and closes only when that succeeds.
 */
import { displayTextProject } from '../../language/display-projection';
import { type OwnSheet, openOwnSheet } from '../../shared/dialog';
import { pressedButton } from '../../shared/hooks';
import { html, type Markup, partOf } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { thousandth } from '../../timeline/times';
import './ending-ui.css';
import { createEndingRanking, LONGEST_REASON, type SceneReview } from '../model/ending-data';
import { type RankingProject, type RankingRow, selectedRankingRows } from '../model/project-data';
import { rankingEndingKey } from '../model/summary-data';

interface RankingEndingOptions {
  parent: Element;
  project: RankingProject;
  /** Answers the project that the studio has now. */
  getProject(): RankingProject;
  /** Takes the reviewed draft. When it fails, the dialog stays open and tells why. */
  onApply(draft: RankingProject): unknown;
  signal?: AbortSignal;
}

/**
 * The keys are also the values of `data-ending` on the two verdict buttons and the statuses that a
 * review carries.
 */
const STATES = { complete: '완결 · 새 초안에 포함', incomplete: '미완결 · 새 초안에서 제외' };

/** Opens the modal dialog in which the creator says of each scene whether it comes to its end. */
export function openRankingEnding({ parent, project, getProject, onApply, signal }: RankingEndingOptions): OwnSheet {
  // A copy, because the studio may change the same object while the dialog is open; its revision
  // would then move along and the comparison in `apply` would find no difference.
  const snapshot = structuredClone(project);
  const rows = selectedRankingRows(snapshot);
  const sheet = openOwnSheet(
    { parent, className: 'rank-ending', label: '장면 마무리 확인', signal },
    endingMarkup(rows, displayTextProject(snapshot)),
  );
  const { dialog, close } = sheet;
  // Verdicts by the section of their scene. A scene that hasn't been judged has no entry, and its
  // review goes out with an undefined status.
  const statuses = new Map<Element, SceneReview['status']>();

  function choose(button: HTMLElement, status: keyof typeof STATES): void {
    const section = button.closest('section');
    if (!section) return;
    statuses.set(section, status);
    // The section holds just the two verdict buttons, so pressing one releases the other.
    for (const choice of section.querySelectorAll('button')) choice.ariaPressed = String(choice === button);
    partOf(section, '[role="status"]').textContent = STATES[status];
  }

  // Reads the fields at the moment of applying, so the last input counts. An emptied end field
  // gives NaN. The section is found by rank, which must therefore be unique among the rows.
  function reviewOf(row: RankingRow): SceneReview {
    const section = partOf(dialog, `[data-ending-row="${row.rank}"]`);
    return {
      rowId: row.id,
      key: rankingEndingKey(row),
      status: statuses.get(section),
      end: partOf<HTMLInputElement>(section, '[name="end"]').valueAsNumber,
      reason: partOf<HTMLInputElement>(section, '[name="reason"]').value.trim(),
    };
  }

  async function apply(button: HTMLButtonElement): Promise<void> {
    const alert = partOf(dialog, '[role="alert"]');
    // Prevents a second draft while `onApply` is still pending. After success the button stays
    // disabled, as the dialog closes.
    button.disabled = true;
    alert.textContent = '';
    try {
      const { id, revision } = getProject();
      if (id !== snapshot.id || revision !== snapshot.revision) {
        throw new Error('초안이 바뀌었어요. 마무리 확인을 다시 열어주세요.');
      }
      // `await` takes a plain value as well as a promise, so a throw and a rejection both end in
      // the catch below, with the dialog and its entries kept.
      await onApply(createEndingRanking(snapshot, rows.map(reviewOf)));
      close();
    } catch (error) {
      alert.textContent = messageOf(error, '초안을 저장하지 못했어요.');
      // Must come before `focus`, since a disabled button can't take the focus.
      button.disabled = false;
      button.focus();
      button.scrollIntoView({ block: 'nearest' });
    }
  }

  function onClick(event: Event): void {
    const button = pressedButton(event);
    const action = button?.dataset.ending;
    if (!button) return;
    if (action === 'close') close();
    else if (action === 'apply') apply(button);
    else if (action === 'complete' || action === 'incomplete') choose(button, action);
  }

  dialog.addEventListener('click', onClick, { signal: sheet.signal });
  return sheet;
}

/**
 * The display label is looked up by rank: rank 3 reads `rows[2]`. Where there is none,
 * `sceneMarkup` shows the name of the source.
 */
function endingMarkup(rows: readonly RankingRow[], shown: RankingProject): Markup {
  return html`
    <header class="sheet-head">
      <h2>장면 마무리 확인</h2>
      <button type="button" class="icon-button" data-ending="close" aria-label="마무리 확인 닫기">×</button>
    </header>
    <p>이야기의 결과나 동작의 끝이 보이나요? 문장이 끝나도 소개·진행 중 장면이면 미완결로 표시하세요. 인식 대사가 없다는 이유만으로 제외하지 않습니다.</p>
    <p class="hint">각 장면을 직접 확인한 뒤 선택하세요. 완결 장면을 최소 2개 골라 새 초안으로 만들고 기존 초안과 파일은 보관합니다. 남는 시간을 억지로 늘리지 않습니다.</p>
    ${rows.map(row => sceneMarkup(row, shown.rows[row.rank - 1]?.label))}
    <p class="status error" role="alert"></p>
    <button type="button" class="button next wide" data-ending="apply">미완결 제외 · 새 초안 만들기</button>`;
}

/**
 * The end can only be moved forward in time: a scene from 2 to 10 seconds offers 2.01 to 10.
 */
function sceneMarkup({ rank, sourceName, start, end, spokenCues }: RankingRow, label: string | undefined): Markup {
  // `||` rather than `??`, because an empty list of cues joins to an empty string and needs the
  // fallback too.
  const speech = spokenCues?.map(({ text }) => text).join(' ') || '인식 대사 없음 · 영상의 동작을 직접 확인하세요.';
  return html`
    <section data-ending-row="${rank}">
      <h3>${rank}위 · ${label || sourceName}</h3>
      <p class="hint">${thousandth(start)}–${thousandth(end)}초 · ${speech}</p>
      <div class="actions">
        <button type="button" class="chip" data-ending="complete" aria-pressed="false">${rank}위 완결</button>
        <button type="button" class="chip" data-ending="incomplete" aria-pressed="false">${rank}위 미완결</button>
      </div>
      <label class="field">완결 장면 끝 (초)
        <input type="number" name="end" inputmode="decimal" value="${end}" min="${thousandth(start + 0.01)}" max="${end}" step="0.01">
      </label>
      <label class="field">확인 이유
        <input type="text" name="reason" maxlength="${LONGEST_REASON}" placeholder="예: 결과가 나오기 전에 끝남">
      </label>
      <p class="status" role="status">확인 전</p>
    </section>`;
}
