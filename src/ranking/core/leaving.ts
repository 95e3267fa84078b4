import { onAbort } from '../../shared/abort';
import { html } from '../../shared/html';
import { openStudioDialog } from './dialog';
import { stop } from './stage';
import type { Studio } from './state';

/** The controls around the studio that lead to another page. */
const WAYS_OUT = 'a[href^="#"], [data-route], [data-flow-jump], [data-action="nav-back"]';

const question = html`
  <h2 tabindex="-1" autofocus>아직 작업하고 있어요</h2>
  <p class="lead">지금 나가면 작업이 멈추고 만들던 영상은 남지 않아요. 초안과 연결한 원본은 유지돼요.</p>
  <footer class="pair">
    <button type="button" class="button" data-leave="false">계속 작업</button>
    <button type="button" class="button danger" data-leave="true">멈추고 나가기</button>
  </footer>`;

/**
 * Asks before the creator leaves while `work` runs, since it would end with the page. The browser's own question would
 * hold up a recording, so it stands only before what nothing else can catch: a reload, and closing the tab. `block` is
 * the open dialog of the work, which the app's way back asks to close first.
 */
export function askBeforeLeaving(studio: Studio, block: HTMLDialogElement, work: AbortController): void {
  const { signal } = work;
  const ask = (leave: () => void) => {
    const { close, onPress } = openStudioDialog(studio, 'rank-leaving', '작업 중 나가기', question);
    onAbort(signal, close);
    onPress(({ dataset }) => {
      close();
      if (dataset.leave !== 'true') return;
      work.abort();
      stop(studio);
      leave();
    });
  };
  window.addEventListener('beforeunload', event => event.preventDefault(), { signal });
  window.addEventListener(
    'click',
    event => {
      const way = event.target instanceof Element ? event.target.closest<HTMLElement>(WAYS_OUT) : undefined;
      if (!way || studio.host.contains(way)) return;
      event.preventDefault();
      event.stopPropagation();
      ask(() => way.click());
    },
    { signal, capture: true },
  );
  block.addEventListener(
    'cancel',
    event => {
      event.preventDefault();
      ask(() => history.back());
    },
    { signal },
  );
}
