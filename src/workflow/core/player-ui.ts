import { releaseVideoDecoders, suspendVideoPreviews } from '../../bridge/video-decoders';
import { html, type Markup, partOf, setMarkup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { isPageCovered } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import type { WorkflowHost } from './workflow-host';

// The inline players of the original and of the finished video. No render touches them, so they play on through it.

type PlayerKind = 'source' | 'output';

const attributes: Record<PlayerKind, Markup> = {
  source: html`data-workflow-source-preview controlslist="nofullscreen" aria-label="선택한 원본 영상 미리보기"`,
  output: html`data-workflow-output-preview aria-label="저장할 완성 영상 미리보기"`,
};

export function inlinePlayer(kind: PlayerKind, address: string): Markup {
  return html`<workflow-player data-own data-kind="${kind}" data-address="${address}"></workflow-player>`;
}

/** Holds a decoder only while it is on the page and nothing covers that. */
class InlinePlayer extends HTMLElement {
  readonly #covering = new MutationObserver(() => this.#followCover());
  #resume?: () => void;

  connectedCallback(): void {
    const kind = this.dataset.kind === 'source' ? 'source' : 'output';
    setMarkup(
      this,
      html`<video ${attributes[kind]} src="${this.dataset.address}" controls playsinline preload="metadata"></video>`,
    );
    this.#resume = undefined;
    this.#followCover();
    this.#covering.observe(document.body, { subtree: true, attributeFilter: ['open'] });
  }

  disconnectedCallback(): void {
    this.#covering.disconnect();
    releaseVideoDecoders([partOf<HTMLVideoElement>(this, 'video')]);
  }

  #followCover(): void {
    if (isPageCovered()) {
      this.#resume ??= suspendVideoPreviews([partOf<HTMLVideoElement>(this, 'video')]);
      return;
    }
    this.#resume?.();
    this.#resume = undefined;
  }
}

customElements.define('workflow-player', InlinePlayer);

/** Pauses an inline player, and goes on in the large viewer where it stood. */
export async function watchLarge(host: WorkflowHost, kind: PlayerKind, source: string, title: string): Promise<void> {
  const player = document.querySelector<HTMLVideoElement>(`[data-workflow-${kind}-preview]`);
  player?.pause();
  const { openVideoViewer } = await whileHere(import('../../dialogs/video-viewer'));
  openVideoViewer({ source, title, icon, toast: host.toast, startTime: player?.currentTime });
}
