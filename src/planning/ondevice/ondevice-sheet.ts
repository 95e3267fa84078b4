/*
 * Shows what the phone's language model is doing and lets the user download, stop or delete it.
 * The sheet keeps no copy of that state: a redraw asks the phone for `modelInfo` and builds the
 * markup anew, while progress events in between write into the bar and figures that already stand
 * there. Clicks are heard on the sheet itself, so buttons may be replaced freely. One abort
 * signal, fired when the sheet closes or is replaced, removes the listeners and ends the drawing,
 * but leaves a running download alone.
 */
import type { ModelInfo, OnDeviceLlmPlugin } from '../../bridge/plugins';
import { isAbort } from '../../shared/abort';
import { html, type Markup, setMarkup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import {
  cancelModelDownload,
  defaultBridge,
  endOfDownload,
  ensureOnDeviceModel,
  formatModelBytes,
  percentOf,
} from './model-download';
import './ondevice-sheet.css';

interface ModelSheetOptions {
  /** Opens the shell's sheet. The element that it answers reports "close" and "sheet-replace". */
  showSheet(title: string, content: Markup): HTMLElement;
  /**
   * Also called after the sheet has closed, when an action that began in it ends.
   */
  toast(message: string): void;
  bridge?: OnDeviceLlmPlugin;
}

/**
 * Only the content of `data-model-state` is redrawn; the paragraphs above it stay. As a polite
 * live region it has screen readers announce the changes.
 */
const frame = html`
  <p class="lead">쇼츠 핵심 구간 기획·상단 제목 및 하단 해설 추천·다국어 자막 번역에 사용하는 AI 구성을 관리합니다.</p>
  <p class="note">원본 동영상·오디오 파일은 외부 서버로 업로드되지 않고 내 스마트폰 안에서만 안전하게 편집·저장됩니다.</p>
  <div data-model-state aria-live="polite"><p class="note">AI 상태를 확인하는 중…</p></div>`;

/** The sheet of the phone's language model: what it is doing, and buttons to download, stop and delete it. */
export function openOnDeviceModelSheet({ showSheet, toast, bridge: given }: ModelSheetOptions): HTMLElement {
  const sheet = showSheet('AI 설정', frame);
  const closing = new AbortController();
  const { signal } = closing;
  // Installed before the first wait: a sheet can be closed as soon as it is open.
  for (const event of ['close', 'sheet-replace']) sheet.addEventListener(event, () => closing.abort(), { signal });
  const state = sheet.querySelector('[data-model-state]');
  // Phone calls can answer after the sheet has closed; their markup is dropped here.
  const show = (markup: Markup) => {
    if (state && !signal.aborted) setMarkup(state, markup);
  };
  const showFailure = (error: unknown) =>
    show(html`<p class="note model-alert" role="alert">${messageOf(error, 'AI 상태를 확인하지 못했어요.')}</p>`);

  // Listens for progress before the first draw, so a download that moves on meanwhile isn't
  // missed.
  async function run(): Promise<void> {
    const bridge = given ?? (await defaultBridge());
    // A failing `modelInfo` is shown in the sheet instead of being thrown to the caller.
    const draw = async (message?: string) => {
      if (signal.aborted) return;
      await bridge.modelInfo().then(info => show(stateMarkup(info, message)), showFailure);
    };
    // Who began a download hears of its end, and this sheet would not.
    const drawUntilEnd = async () => {
      // Taken before the draw: a download that ended while `modelInfo` was being read would
      // otherwise leave the sheet showing it as running.
      const end = endOfDownload(bridge);
      await draw();
      if (end) await end.then(() => draw());
    };
    const listener = await bridge.addListener('downloadProgress', ({ downloadedBytes, totalBytes }) => {
      if (signal.aborted) return;
      const bar = state?.querySelector('progress');
      // The bar of a download that was broken off stands there too, until the phone says that it goes on.
      if (bar && state?.querySelector('[data-model-action="cancel"]')) showProgress(bar, downloadedBytes, totalBytes);
      else void drawUntilEnd();
    });
    const removeListener = () => void listener.remove().catch(() => undefined);
    // If the sheet closed during the wait above, the abort event has already passed and a handler
    // added now would never run, so the listener is removed directly.
    if (signal.aborted) return removeListener();
    signal.addEventListener('abort', removeListener, { once: true });
    sheet.addEventListener('click', event => act(event, bridge, draw, toast), { signal });
    await drawUntilEnd();
  }
  // Reached when the bridge can't be loaded or the listener can't be added.
  run().catch(showFailure);
  return sheet;
}

/** Writes only the figures that change: a new button could be gone from under the finger that presses it. */
function showProgress(bar: HTMLProgressElement, loaded: number, total: number): void {
  const percent = percentOf(loaded, total);
  const write = (hook: string, text: string) => {
    // The hooks are looked up beside the bar, inside its parent. One that isn't drawn is skipped.
    const element = bar.parentElement?.querySelector(`[${hook}]`);
    if (element) element.textContent = text;
  };
  bar.value = percent;
  write('data-model-percent', `${percent}%`);
  write('data-model-line', downloadLine(loaded, total));
}

/**
 * Shared by the full redraw and `showProgress`, so the line reads the same whichever wrote it
 * last.
 */
const downloadLine = (loaded: number, total: number): string =>
  `Google Play에서 AI 패키지 다운로드 중 · ${formatModelBytes(loaded)} / ${formatModelBytes(total)}`;

/**
 * What a button does and says. After success `toast` is shown by the shell and `message` stays in
 * the sheet under the new state.
 */
interface Action {
  run(bridge: OnDeviceLlmPlugin): Promise<unknown>;
  /** The text that is shown while the action runs. */
  meanwhile?: string;
  toast: string;
  message: string;
}

/**
 * The keys are the `data-model-action` values that `button` writes; a click with another value is
 * ignored by `act`.
 */
const actions: Readonly<Record<string, Action>> = {
  download: {
    run: bridge => ensureOnDeviceModel({ bridge }),
    meanwhile: 'Google Play에서 폰 AI 모델을 받는 중이에요…',
    toast: '폰 AI 모델 다운로드가 완료됐어요!',
    message: '설치가 완료되어 서버 없이 바로 쇼츠를 제작할 수 있어요.',
  },
  cancel: {
    run: cancelModelDownload,
    toast: '모델 다운로드를 멈췄어요. 다시 누르면 이어서 받습니다.',
    message: '모델 다운로드를 중지했어요.',
  },
  delete: {
    run: bridge => bridge.deleteModel(),
    toast: '설치된 폰 AI 모델을 삭제했어요.',
    message: '모델 파일을 삭제해 저장 공간을 비웠어요.',
  },
};

type Draw = (message?: string) => Promise<void>;

async function act(event: Event, bridge: OnDeviceLlmPlugin, draw: Draw, toast: (message: string) => void) {
  // A click can land on an element inside the button, so the search goes upwards from the target.
  const button = (event.target as Element).closest<HTMLButtonElement>('[data-model-action]');
  const action = actions[button?.dataset.modelAction ?? ''];
  if (!button || !action) return;
  // Blocks a second press while the action runs. The redraw afterwards brings a fresh button.
  button.disabled = true;
  try {
    const work = action.run(bridge);
    // Not awaited: the stop button has to appear while the download is running, and a failure of
    // `work` needs its handler below without delay.
    if (action.meanwhile) draw(action.meanwhile);
    await work;
    toast(action.toast);
    await draw(action.message);
  } catch (error) {
    const message = messageOf(error, '요청을 처리하지 못했어요.');
    // An abort brings no toast, because the stop button's own action announces it. The sheet is
    // redrawn in both cases.
    if (!isAbort(error)) toast(message);
    await draw(message);
  }
}

function stateMarkup(info: ModelInfo, message?: string): Markup {
  const { installed, downloading, partialBytes, freeBytes, totalRamBytes, lowRamDevice } = info;
  const percent = installed ? 100 : percentOf(partialBytes, info.expectedBytes);
  // A download that was broken off keeps its bar, so the user sees how much is already there.
  const isPartial = !installed && (downloading || partialBytes > 0);
  const engine = installed ? '준비됨' : downloading ? `${percent}%` : '미설치';
  // The `data-model-percent` and `data-model-line` hooks are written only during a download, so
  // `showProgress` finds nothing to overwrite in other states.
  return html`
    <dl class="figures">
      <div><dt>AI 엔진</dt><dd ${downloading && html`data-model-percent`}>${engine}</dd></div>
      <div><dt>기기 여유 공간</dt><dd>${formatModelBytes(freeBytes)}</dd></div>
    </dl>
    <p class="model-line"><b ${downloading && html`data-model-line`}>${statusLine(info)}</b></p>
    <p class="note">기기 RAM ${formatModelBytes(totalRamBytes)}${lowRamDevice && ' · 저메모리 보호 모드(작업 직후 자동 해제) 적용'}</p>
    ${isPartial && html`<progress class="model-progress" max="100" value="${percent}" aria-label="다운로드"></progress>`}
    ${message && html`<p class="note">${message}</p>`}
    ${button(info)}`;
}

function statusLine({ installed, downloading, partialBytes, installedBytes, expectedBytes }: ModelInfo): string {
  if (installed) return `준비 완료 · kovimbra AI (${formatModelBytes(installedBytes)})`;
  if (downloading) return downloadLine(partialBytes, expectedBytes);
  // Zero bytes fall through to the text for a first download.
  if (partialBytes) return '다운로드가 중단됐어요 · 다시 받기를 눌러주세요';
  return `Google Play에서 최초 1회 다운로드 필요 (${formatModelBytes(expectedBytes)})`;
}

function button({ supported, installed, downloading, installedBytes }: ModelInfo): Markup {
  // Tested before `installed`, so a running download can be stopped whatever else the phone
  // reports.
  if (downloading) {
    return html`<button type="button" class="button wide" data-model-action="cancel">다운로드 중지</button>`;
  }
  if (installed) {
    const size = formatModelBytes(installedBytes);
    return html`<button type="button" class="button danger wide" data-model-action="delete">설치된 AI 패키지 삭제 (${size} 비우기)</button>`;
  }
  // Serves first and resumed downloads alike. On a phone that can't run the model the button is
  // still drawn, but disabled.
  return html`<button type="button" class="button next wide" data-model-action="download" ${!supported && html`disabled`}>AI 패키지 다운로드 (Google Play)</button>`;
}
