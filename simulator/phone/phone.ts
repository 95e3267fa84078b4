/*
 * Runs the panel beside the simulated phone. Buttons and the file field act on the phone inside
 * the frame and report the result as a line of text, while a timer passes on the storage switch
 * and redraws the list of calls, newest first.
 */
import { html, setMarkup } from '../../src/shared/html';
import type { NativeCall } from './bridge';

const frame = element('iframe', HTMLIFrameElement);
const news = element('#news', HTMLElement);
const text = element('#text', HTMLInputElement);
const full = element('#full', HTMLInputElement);
const video = element('#video', HTMLInputElement);
const calls = element('#calls', HTMLElement);

function element<Type extends Element>(selector: string, type: new () => Type): Type {
  const found = document.querySelector(selector);
  // `instanceof` is false for null too, so one check covers a missing element and one of the wrong
  // kind.
  if (!(found instanceof type)) throw new Error(`${selector} is missing.`);
  return found;
}

/** Asked for at every use: a reload of the app puts a restarted phone around it. */
const phone = () => frame.contentWindow?.phone;

const actions: Record<string, () => string> = {
  back: () => (phone()?.back() ? '뒤로 버튼을 앱이 처리했어요.' : '앱이 맡지 않았어요: 실제 폰에서는 앱을 나갑니다.'),
  shareText: () => {
    phone()?.share({ text: text.value });
    return '글을 앱에 공유했어요.';
  },
  shareSample: () => {
    phone()?.share({ videoUrl: '/assets/sample.mp4', videoName: '공유한 샘플.mp4', videoMime: 'video/mp4' });
    return '샘플 영상을 앱에 공유했어요.';
  },
};

document.addEventListener('click', ({ target }) => {
  // The click may land on something inside the button, so the action is looked for upwards from
  // there.
  const action = target instanceof Element && target.closest<HTMLElement>('[data-do]')?.dataset.do;
  const run = action && actions[action];
  if (run) news.textContent = run();
});

video.addEventListener('change', () => {
  const file = video.files?.[0];
  // Cleared so that choosing the same file again still counts as a change; the file is taken out
  // first, since clearing empties the list.
  video.value = '';
  if (!file) return;
  const { name, type, size } = file;
  phone()?.share({ videoUrl: URL.createObjectURL(file), videoName: name, videoMime: type, videoSize: size });
  news.textContent = `${name} 영상을 앱에 공유했어요.`;
});

let shown: NativeCall | undefined;

setInterval(() => {
  const current = phone();
  if (!current) return;
  // Set at every tick, so a reloaded phone soon takes over the switch as well.
  current.storageFull = full.checked;
  const latest = current.calls.at(-1);
  // Compares the call itself, not the list's length, which stops growing once 30 calls are kept.
  if (latest === shown) return;
  shown = latest;
  const rows = current.calls.toReversed();
  setMarkup(
    calls,
    html`${rows.map(({ plugin, operation, argument }) => html`<li><b>${plugin}.${operation}</b> ${summary(argument)}</li>`)}`,
  );
}, 300);

/** Whole files travel in arguments; their beginning is enough here. */
function summary(argument: unknown): string {
  const short = JSON.stringify(argument, (_, value) =>
    typeof value === 'string' && value.length > 80 ? `${value.slice(0, 60)}… (${value.length})` : value,
  );
  return short === '{}' ? '' : short;
}
