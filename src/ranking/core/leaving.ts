import { onAbort } from '../../shared/abort';
import { html } from '../../shared/html';
import { openStudioDialog } from './dialog';
import { stop } from './stage';
import { bringIntoView, type Studio } from './state';

const question = html`
  <h2 tabindex="-1" autofocus>아직 작업하고 있어요</h2>
  <p class="lead">지금 나가면 작업이 멈추고 만들던 영상은 남지 않아요. 초안과 연결한 원본은 유지돼요.</p>
  <footer class="pair">
    <button type="button" class="button" data-leave="false">계속 작업</button>
    <button type="button" class="button danger" data-leave="true">멈추고 나가기</button>
  </footer>`;

/**
 * Asks before the creator leaves while `work` runs, since it would end with the page. The browser's own question would
 * hold up a recording, so it stands only before what nothing else can catch: a reload, and closing the tab.
 */
export function askBeforeLeaving(studio: Studio, work: AbortController): void {
  const { signal } = work;
  /** Where the creator wants to go, while the question is open. */
  let leave: (() => void) | undefined;
  const ask = () => {
    const { signal: answered, close, onPress } = openStudioDialog(studio, 'rank-leaving', '작업 중 나가기', question);
    onAbort(signal, close);
    onAbort(answered, () => {
      leave = undefined;
      // Some ways out have scrolled to the top already.
      bringIntoView(studio, '.rank-progress', 'center');
    });
    onPress(({ dataset }) => {
      const goOn = leave;
      close();
      if (dataset.leave !== 'true') return;
      work.abort();
      stop(studio);
      goOn?.();
    });
  };
  window.addEventListener('beforeunload', event => event.preventDefault(), { signal });
  window.addEventListener(
    'page-leave',
    event => {
      event.preventDefault();
      const isAsked = leave !== undefined;
      leave = event.detail;
      if (!isAsked) ask();
    },
    { signal },
  );
}
