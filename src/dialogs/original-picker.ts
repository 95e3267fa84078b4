import type { BatchSession } from '../model/batch-job';
import type { OriginalEntry } from '../model/sources';
import { closeAlone } from '../shared/dialog';
import { playTime } from '../shared/durations';
import { html, type Markup, partOf, setMarkup } from '../shared/html';
import { icon } from '../shared/icons';
import './original-picker.css';

// The dialog that asks where an original comes from: a folder of the phone, or what the app keeps already.

/** An original that is kept outside a batch job. Its `duration` is in seconds. */
type KeptOriginal = OriginalEntry & { duration?: number };

type EarlierJob = Pick<BatchSession, 'id' | 'name' | 'duration' | 'createdAt' | 'sourceProjectId'>;

/** One row of the list. Rows with the same `key` would be the same original; equal titles say nothing. */
export type OriginalChoice =
  | (KeptOriginal & { kind: 'project'; key: string })
  | (Omit<EarlierJob, 'name'> & { kind: 'batch'; key: string; title: string });

/** The kept originals, then the sources of earlier jobs. Of several with one origin only the first is listed. */
export function storedOriginalChoices(
  projects: readonly KeptOriginal[] = [],
  batches: readonly EarlierJob[] = [],
): OriginalChoice[] {
  const choices = new Map<string, OriginalChoice>();
  for (const choice of [...projects.map(projectChoice), ...batches.map(batchChoice)]) {
    if (choice.id && !choices.has(choice.key)) choices.set(choice.key, choice);
  }
  return [...choices.values()];
}

function projectChoice(original: KeptOriginal): OriginalChoice {
  return { ...original, kind: 'project', key: `project:${original.id}` };
}

function batchChoice({ id, name, duration, createdAt, sourceProjectId }: EarlierJob): OriginalChoice {
  const key = sourceProjectId ? `project:${sourceProjectId}` : `batch:${id}`;
  return { id, kind: 'batch', key, title: name, duration, createdAt, sourceProjectId };
}

/** `Loaded` is the caller's own record of an original, which it gets back as it was. */
export interface OriginalPickerOptions<Loaded extends { blob?: Blob }> {
  /** The element that receives the dialog; it may be a dialog itself. */
  parent: Element;
  /** The name of the original that is in use now. */
  currentName?: string;
  list(): Promise<readonly OriginalChoice[]>;
  /** Reads a choice. The picker refuses a record whose file is absent or empty. */
  load(choice: OriginalChoice): Promise<Loaded>;
  /** Uses the original, after the dialog has closed. */
  onSelect(original: Loaded & { blob: Blob }): unknown;
  /** Starts the caller's own file chooser, after the dialog has closed and still within the tap. */
  onFile(): void;
  /** Tells the creator of a failure. Those of `load` and `onSelect` also come after the dialog has closed. */
  onError(error: unknown): void;
}

export interface OriginalPicker {
  /** Closes the dialog and drops what is being loaded. It may be called again. */
  close(): void;
}

/** Opens the picker as a modal dialog. While it lists or loads, it takes no tap; Escape and back still close it. */
export function openOriginalPicker<Loaded extends { blob?: Blob }>(
  options: OriginalPickerOptions<Loaded>,
): OriginalPicker {
  const { parent, currentName, list, load, onSelect, onFile, onError } = options;
  const dialog = document.createElement('dialog');
  dialog.className = 'sheet original-picker';
  dialog.setAttribute('aria-label', '원본 가져올 위치 선택');
  setMarkup(dialog, pickerMarkup(currentName));
  const status = partOf(dialog, '[role="status"]');
  const closing = new AbortController();
  const { signal } = closing;
  let choices: readonly OriginalChoice[] = [];
  let isBusy = false;

  function close(): void {
    closing.abort();
    dialog.close();
    dialog.remove();
  }

  function chooseFile(): void {
    close();
    onFile();
  }

  async function showKept(): Promise<void> {
    partOf(dialog, 'section').hidden = false;
    status.textContent = '보관된 원본을 불러오는 중…';
    try {
      choices = await list();
      status.textContent = choices.length
        ? '사용할 원본을 선택하세요.'
        : '아직 보관된 원본이 없어요. 폰 폴더에서 영상을 가져오세요.';
      setMarkup(partOf(dialog, 'section .rows'), choicesMarkup(choices));
    } catch (error) {
      status.textContent = '원본 목록을 불러오지 못했어요. 다시 선택해주세요.';
      // The browser tells of a closed dialog only a task later.
      if (dialog.open) onError(error);
    }
  }

  async function choose(button: HTMLButtonElement): Promise<void> {
    const choice = choices[Number(button.value)];
    if (!choice) return;
    button.disabled = true;
    status.textContent = '원본 영상을 연결하는 중…';
    try {
      const original = await load(choice);
      if (!dialog.open) return;
      if (!hasFile(original)) throw new Error('원본을 찾지 못했어요. 폰 폴더에서 다시 가져와주세요.');
      close();
      await onSelect(original);
    } catch (error) {
      status.textContent = '이 원본을 연결하지 못했어요. 다른 원본을 선택해주세요.';
      button.disabled = false;
      button.focus();
      onError(error);
    }
  }

  const actions: Record<string, (button: HTMLButtonElement) => unknown> = {
    close,
    file: chooseFile,
    kept: showKept,
    choice: choose,
  };

  async function onClick({ target }: Event): Promise<void> {
    const button = target instanceof Element ? target.closest('button') : null;
    if (!button || isBusy) return;
    isBusy = true;
    try {
      await actions[button.dataset.originalPicker ?? '']?.(button);
    } finally {
      isBusy = false;
    }
  }

  dialog.addEventListener('click', onClick, { signal });
  closeAlone(dialog, close, signal);
  parent.append(dialog);
  dialog.showModal();
  return { close };
}

function hasFile<Loaded extends { blob?: Blob }>(original: Loaded): original is Loaded & { blob: Blob } {
  return original.blob instanceof Blob && original.blob.size > 0;
}

function pickerMarkup(currentName = ''): Markup {
  return html`
    <div class="sheet-grip" aria-hidden="true"></div>
    <header class="sheet-head">
      <h2 tabindex="-1" autofocus>원본 가져올 위치</h2>
      <button type="button" class="icon-button" data-original-picker="close" aria-label="원본 선택 닫기">${icon('x')}</button>
    </header>
    ${currentName && html`<p class="lead">현재 원본: ${currentName}</p>`}
    <div class="rows">
      <button type="button" class="row" data-original-picker="file">
        ${icon('folder')}${rowText('폰 폴더에서 선택', '기기의 동영상 파일 가져오기')}${icon('chevron')}
      </button>
      <button type="button" class="row" data-original-picker="kept">
        ${icon('video-library')}${rowText('앱 보관 원본에서 선택', '이전에 가져온 원본 영상 다시 사용')}${icon('chevron')}
      </button>
    </div>
    <section hidden>
      <h3>앱에 보관된 원본</h3>
      <p role="status"></p>
      <div class="rows"></div>
    </section>`;
}

function choicesMarkup(choices: readonly OriginalChoice[]): Markup {
  return html`${choices.map(
    (choice, index) => html`
      <button type="button" class="row" data-original-picker="choice" value="${index}">
        ${rowText(choice.title || '보관된 원본', choiceNote(choice))}${icon('chevron')}
      </button>`,
  )}`;
}

function choiceNote({ kind, duration = Number.NaN }: OriginalChoice): string {
  const origin = kind === 'project' ? '가져온 원본' : '이전 제작 원본';
  return Number.isFinite(duration) ? `${origin} · ${playTime(duration)}` : origin;
}

const rowText = (title: string, note: string) => html`<span class="card-text"><b>${title}</b> ${note}</span>`;
