/*
 * Builds the modal dialog for a clip's subtitle lines and hands a corrected project to `onApply`.
 * What is typed stays in the fields until `collect` validates it and takes it into `rows`; `draw`
 * then builds the body anew from `rows`. Actions that redraw or use the lines therefore collect
 * first, except the reset, which throws the typing away. One click listener finds the action
 * through a button's data attribute and shows any failure in the status line. Closing aborts the
 * signal that all listeners share, and that signal also marks the dialog as closed.
 */
import type { Project } from '../../model/project';
import type { TimeSpan } from '../../model/ranges';
import { html, type Markup, setMarkup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { stayAboveKeyboard } from './above-keyboard';
import {
  applySubtitleRows,
  rowsToDialogueText,
  rowTimes,
  type SubtitleRow,
  SubtitleRowError,
  subtitleRows,
  validateSubtitleRows,
} from './subtitle-rows';
import './subtitle-dialog.css';

/** How the dialog shows the lines: each with its times, or the whole text in one piece. */
export type SubtitleView = 'dialogue' | 'full';

/**
 * What the dialog needs from its caller. On applying, the calls come in the order `onStopRow`,
 * `onApply`, `onStopRow`, `onClose`.
 */
export interface SubtitleEditorOptions {
  initialMode?: SubtitleView;
  /** Plays one row on the stage. Without it no row can be played. */
  onPlayRow?(row: { index: number; relStart: number; relEnd: number; text: string }): void;
  /**
   * Also called when no row plays, for example on a reset or a change of view, so it has to bear
   * repeated calls.
   */
  onStopRow?(): void;
  /**
   * Runs while the dialog is still open. If it throws, the dialog stays and shows the message.
   */
  onApply(project: Project): void;
  /**
   * Called once, after the dialog has left the page, whether or not anything was applied.
   */
  onClose?(): void;
  /** Copies a text; to the clipboard when absent. */
  copyText?(text: string): Promise<void>;
}

export interface SubtitleEditorDialog {
  /** Marks the row that plays; −1 for none. */
  setPlayingRow(index: number): void;
  /**
   * Closes at once, without the warning about corrections that aren't applied. Further calls do
   * nothing.
   */
  close(): void;
}

/**
 * The tabs are drawn from these entries, in this order; the keys are what a tab's data attribute
 * carries.
 */
const views: Record<SubtitleView, { name: string; copy: string }> = {
  dialogue: { name: '대사 보기', copy: '시간·대사 전체 복사' },
  full: { name: '전체 대사보기', copy: '전체 대사 복사' },
};

/**
 * Holds for the built-in clipboard copy only; a `copyText` from the caller gets the text whatever
 * its length.
 */
const MAX_COPY_LENGTH = 240_000;

/** The dialog in which all lines of a clip are corrected, timed and hidden. It never changes the project it is given. */
export function openSubtitleEditor(project: Project, options: SubtitleEditorOptions): SubtitleEditorDialog {
  const { onPlayRow, onStopRow, onApply, onClose, copyText = toClipboard } = options;
  // Rows count seconds from the start of the clip, not of the source: a clip from 10 to 20 has
  // fields from 0 to 10.
  const clipLength = project.end - project.start;
  // The state that a reset returns to and that corrections are measured against. `rows` starts as
  // this same array, so rows are replaced, never changed in place.
  const before = subtitleRows(project);
  const listeners = new AbortController();
  const { signal } = listeners;
  let rows = before;
  let view: SubtitleView = options.initialMode === 'full' ? 'full' : 'dialogue';
  let playing = -1;
  // Set once the warning about lost corrections has been shown; the next attempt to leave then
  // closes.
  let isWarned = false;

  const dialog = document.createElement('dialog');
  dialog.className = 'subtitle-edit-dialog';
  dialog.ariaLabel = '대사 자막 수정';
  setMarkup(dialog, frame);
  const part = (selector: string) => dialog.querySelector<HTMLElement>(selector);
  const rowAt = (index: number) => part(`[data-subtitle-row="${index}"]`);

  // Replaces all fields, so whatever was typed and not collected is gone. The new fields have the
  // rows' values as their defaults, which is what `leave` compares with. An old message is cleared
  // as well.
  function draw(): void {
    const body = part('.subtitle-edit-body');
    if (body)
      setMarkup(body, bodyMarkup({ rows, view, clipLength, isCut: Boolean(project.cuts?.length), playing, onPlayRow }));
    tell('');
  }

  function tell(message: string, kind = ''): void {
    const status = part('[role="status"]');
    if (!status) return;
    status.textContent = message;
    status.dataset.kind = kind;
  }

  /** Takes the rows as they are typed now. Fails with the sentence of the first wrong one. */
  function collect(): void {
    // This view has no row fields, and reading them would give blanks. The rows were collected on
    // the way in.
    if (view === 'full') return;
    // Hidden has no field, so it is carried over from the old rows. If validation throws, `rows`
    // stays as it was.
    rows = validateSubtitleRows(
      rows.map(({ hidden }, index) => ({ ...typed(rowAt(index)), ...(hidden && { hidden }) })),
      clipLength,
      before,
    );
  }

  function setPlayingRow(index: number): void {
    // Anything but an integer, such as NaN, becomes −1, which matches no row and so clears the
    // mark.
    playing = Number.isInteger(index) ? index : -1;
    for (const row of dialog.querySelectorAll<HTMLElement>('[data-subtitle-row]')) {
      const isPlaying = Number(row.dataset.subtitleRow) === playing;
      row.classList.toggle('is-playing', isPlaying);
      const button = row.querySelector('[data-play-row]');
      if (button) button.textContent = playLabel(isPlaying);
      if (isPlaying) row.scrollIntoView({ block: 'nearest' });
    }
  }

  function stopRow(): void {
    setPlayingRow(-1);
    onStopRow?.();
  }

  function playRow(index: number): void {
    // A second press on the row that plays is its stop button.
    if (index === playing) {
      stopRow();
      return;
    }
    const { start, end, text } = typed(rowAt(index));
    // Plays what the fields say without validating it, so a line can be tried while its times are
    // still wrong. A blank start counts as 0, and the end is kept at least 0.3 seconds behind the
    // start: 3 to 3.1 plays as 3 to 3.3.
    const relStart = Math.max(0, Number(start));
    // Marked before the call, so that a `setPlayingRow` made from within `onPlayRow` has the last
    // word.
    setPlayingRow(index);
    onPlayRow?.({ index, relStart, relEnd: Math.max(relStart + 0.3, Number(end)), text });
  }

  async function copyAll(button: HTMLButtonElement): Promise<void> {
    // Comes before the button is disabled: a wrong row throws here and leaves the button usable.
    collect();
    button.disabled = true;
    try {
      await copyText(rowsToDialogueText(rows, { timed: view === 'dialogue' }));
      tell('전체 대사를 복사했어요.', 'success');
    } finally {
      button.disabled = false;
    }
  }

  function close(): void {
    if (signal.aborted) return;
    // First of all, because `dialog.close()` fires a `close` event that would otherwise lead back
    // here.
    listeners.abort();
    stopRow();
    dialog.close();
    dialog.remove();
    onClose?.();
  }

  /** Closes the dialog. Corrections that aren't applied go only with the second step back. */
  function leave(): void {
    const fields = dialog.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
    // Finds typing since the last draw. What earlier draws took in, hidden lines included, is
    // found by comparing the rows.
    const isTyped = [...fields].some(({ value, defaultValue }) => value !== defaultValue);
    if (isWarned || !(isTyped || isCorrected(rows, before))) {
      close();
      return;
    }
    isWarned = true;
    tell('적용하지 않은 수정이 있어요. 한 번 더 닫으면 사라져요.', 'error');
  }

  // The keys are dataset names: a button with `data-hide-row` runs `hideRow`. A new action needs
  // an entry here and the attribute on its button.
  const presses: Record<string, (button: HTMLButtonElement) => unknown> = {
    hideRow({ dataset }) {
      // The redraw below would lose what is typed. A wrong time in any row therefore stops the
      // hiding too.
      collect();
      rows = rows.map((row, index) => (index === Number(dataset.hideRow) ? toggled(row) : row));
      draw();
      // The button that was pressed no longer exists after the redraw, so focus moves to its
      // successor.
      part(`[data-hide-row="${dataset.hideRow}"]`)?.focus({ preventScroll: true });
    },
    playRow: ({ dataset }) => playRow(Number(dataset.playRow)),
    subtitleView({ dataset }) {
      // The full view has no row to mark and no button to stop it with.
      stopRow();
      collect();
      view = dataset.subtitleView === 'full' ? 'full' : 'dialogue';
      draw();
      part(`[data-subtitle-view="${view}"]`)?.focus();
    },
    copyAll,
    closeSubtitles: leave,
    resetSubtitles() {
      stopRow();
      // Doesn't collect, so it works even when the fields hold times that validation refuses.
      rows = before;
      draw();
    },
    applySubtitles() {
      stopRow();
      // Throws on a wrong row, and then neither `onApply` nor `close` is reached.
      collect();
      onApply(applySubtitleRows(project, rows));
      close();
    },
  };

  async function press(event: Event): Promise<void> {
    const button = event.target instanceof Element ? event.target.closest('button') : null;
    const hook = button && Object.keys(button.dataset).find(name => name in presses);
    if (!button || !hook) return;
    try {
      // Awaited so that a copy that fails later ends in the same catch as an error thrown at once.
      await presses[hook]?.(button);
    } catch (error) {
      tell(messageOf(error, '자막을 수정하지 못했어요. 다시 시도해주세요.'), 'error');
      if (error instanceof SubtitleRowError) rowAt(error.row)?.scrollIntoView({ block: 'nearest' });
    }
  }

  dialog.addEventListener('click', press, { signal });
  dialog.addEventListener(
    'cancel',
    event => {
      // Keeps the browser from closing the dialog itself; `leave` decides whether this is a
      // warning or the end.
      event.preventDefault();
      leave();
    },
    { signal },
  );
  // The browser lets a page refuse only one step back in a row.
  dialog.addEventListener('close', close, { signal });
  // Typing after the warning makes new corrections, so they get a warning of their own.
  dialog.addEventListener(
    'input',
    () => {
      isWarned = false;
    },
    { signal },
  );
  draw();
  // `showModal` throws for a dialog that isn't in the document.
  document.body.append(dialog);
  dialog.showModal();
  stayAboveKeyboard(dialog, signal);
  return { setPlayingRow, close };
}

async function toClipboard(text: string): Promise<void> {
  const { writeClipboardText } = await import('../../bridge/native-platform');
  await writeClipboardText(text, { maxLength: MAX_COPY_LENGTH });
}

/** Whether the rows differ from those before. Times count to the thousandth, which is what the fields show. */
function isCorrected(rows: readonly SubtitleRow[], before: readonly SubtitleRow[]): boolean {
  // Compares text, so 3.5 and 3.5004 are equal, both "3.500". Without the rounding, a time that
  // only passed through its field could count as a correction.
  const [now, then] = [rows, before].map(list =>
    JSON.stringify(list.map(({ start, end, text, hidden }) => [start.toFixed(3), end.toFixed(3), text, hidden])),
  );
  return now !== then;
}

/**
 * Showing a line removes the key instead of setting it to false, as `isCorrected` would take false
 * and absent for different values.
 */
const toggled = ({ hidden, ...row }: SubtitleRow): SubtitleRow => (hidden ? row : { ...row, hidden: true });

/** What stands in the fields of a row. */
function typed(row: HTMLElement | null): { start: string; end: string; text: string } {
  // Relies on the order in `rowMarkup`, start before end. A missing row gives blanks.
  const [start, end] = row?.querySelectorAll('input') ?? [];
  return { start: start?.value ?? '', end: end?.value ?? '', text: row?.querySelector('textarea')?.value ?? '' };
}

/**
 * The part that is drawn once. The status line stands outside the body, so a redraw can't remove
 * it.
 */
const frame = html`
  <header>
    <h2>대사·자막 수정</h2>
    <button type="button" class="icon-button" data-close-subtitles aria-label="자막 수정 닫기">닫기</button>
  </header>
  <div class="subtitle-edit-body"></div>
  <footer>
    <p role="status"></p>
    <button type="button" class="button" data-reset-subtitles>변경 되돌리기</button>
    <button type="button" class="button next" data-apply-subtitles>자막 적용</button>
  </footer>`;

interface Shown {
  rows: readonly SubtitleRow[];
  view: SubtitleView;
  clipLength: number;
  /** Parts of the range are cut out. */
  isCut: boolean;
  playing: number;
  /**
   * Only its presence counts: without it the rows get no play button.
   */
  onPlayRow?: unknown;
}

function bodyMarkup(shown: Shown): Markup {
  const { rows, view, clipLength, isCut } = shown;
  const tabs = Object.entries(views).map(
    ([id, { name }]) =>
      html`<button type="button" data-subtitle-view="${id}" aria-pressed="${String(id === view)}">${name}</button>`,
  );
  const help =
    view === 'full'
      ? '시간 표시 없이 전체 대사를 이어서 봅니다. 수정한 내용은 두 보기에 함께 반영됩니다.'
      : `시작·끝 시간을 초 단위로 바꾸세요. 선택 구간의 시작은 0초, 끝은 ${clipLength.toFixed(3)}초입니다.${isCut ? ' 무음 정리 전 원본 구간의 시간표입니다.' : ''}`;
  return html`
    <div class="subtitle-views" role="group" aria-label="자막 보기 방식">${tabs}</div>
    <div class="subtitle-copy"><span>${views[view].copy}</span><button type="button" class="button small" data-copy-all>전체 복사</button></div>
    ${
      view === 'full'
        ? html`<textarea class="subtitle-full" readonly aria-label="전체 대사">${rowsToDialogueText(rows)}</textarea>`
        : rows.map((row, index) => rowMarkup(row, index, shown))
    }
    <p class="subtitle-help">${help}</p>
    <p class="subtitle-help">대사 보기에서 문구와 시간을 수정하거나 글자가 안 맞는 줄만 🙈 숨길 수 있어요. 적용 후 새 영상으로 만들어 반영하세요.</p>`;
}

const playLabel = (isPlaying: boolean) => (isPlaying ? '■ 정지' : '▶ 한 줄 듣기');

/**
 * Data attributes count rows from 0, as `rows` does; headings and labels count from 1.
 */
function rowMarkup(row: SubtitleRow, index: number, { clipLength, playing, onPlayRow }: Shown): Markup {
  const number = index + 1;
  const isPlaying = index === playing;
  const isHidden = Boolean(row.hidden);
  // Rounds to the thousandth and drops trailing zeros: 3 gives "3", not "3.000". The label is also
  // how a screen reader tells the rows' fields apart.
  const timeField = (name: string, edge: keyof TimeSpan, label: string) => html`
    <label>${name}<input type="number" inputmode="decimal" min="0" max="${clipLength.toFixed(3)}" step="0.001"
      value="${Number(row[edge].toFixed(3))}" aria-label="${number}번 대사 ${label} 초"></label>`;
  return html`
    <section class="subtitle-row ${isHidden && 'is-hidden'} ${isPlaying && 'is-playing'}" data-subtitle-row="${index}">
      <h3>${number} · ${rowTimes(row)}</h3>
      <button type="button" data-hide-row="${index}" aria-pressed="${String(isHidden)}">${isHidden ? '👁 자막 표시' : '🙈 자막 숨김'}</button>
      <textarea rows="3" aria-label="${number}번 대사 수정">${row.text}</textarea>
      <div class="subtitle-row-tools">
        ${onPlayRow !== undefined && html`<button type="button" data-play-row="${index}">${playLabel(isPlaying)}</button>`}
        ${timeField('시작(초)', 'start', '시작')}
        ${timeField('끝(초)', 'end', '끝')}
      </div>
    </section>`;
}
