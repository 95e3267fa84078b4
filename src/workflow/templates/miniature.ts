import type { CaptionPreset } from '../../model/look';
import { captionPreset } from '../../model/templates';
import { html, type Markup, setMarkup } from '../../shared/html';

/** The miniature of a template. It paints itself when it comes into view, on any page and in any sheet. */
export function templatePreview({ id, name, layout }: CaptionPreset): Markup {
  if (!layout) return html`<img class="miniature" src="assets/templates/${id}.svg" alt="${name}" loading="lazy">`;
  return html`<template-miniature class="miniature" data-own data-style="${id}" role="img" aria-label="${name}" style="background: ${layout.background}"></template-miniature>`;
}

/** The address of each template's picture. A template never changes, so each is painted once. */
const painted = new Map<string, Promise<string>>();

function pictureOf(style: string): Promise<string> {
  const picture =
    painted.get(style) ??
    import('./miniature-painter').then(({ paintMiniature }) => paintMiniature(captionPreset(style)));
  painted.set(style, picture);
  return picture;
}

const inView = new IntersectionObserver(
  entries => {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting && target instanceof Miniature) void target.paint();
    }
  },
  // What lies under the bottom bar isn't seen, and the first page doesn't fetch the painter for it.
  { rootMargin: '0px 0px -60px' },
);

class Miniature extends HTMLElement {
  connectedCallback(): void {
    if (!this.firstChild) inView.observe(this);
  }

  disconnectedCallback(): void {
    inView.unobserve(this);
  }

  async paint(): Promise<void> {
    const { style = '' } = this.dataset;
    try {
      setMarkup(this, html`<img src="${await pictureOf(style)}" alt="">`);
      inView.unobserve(this);
    } catch {
      // The painter could not be fetched. The next time in view tries again.
      painted.delete(style);
    }
  }
}

customElements.define('template-miniature', Miniature);
