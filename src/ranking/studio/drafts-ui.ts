/*
 * Renders the list of drafts from the summaries in studio.drafts, with the draft being edited
 * marked as current. Each button carries its draft's id in data-rank-project.
 */
import './drafts-ui.css';
import { html, type Markup } from '../../shared/html';
import type { Studio } from '../core/state';

/** The stored drafts, the newest first. Each opens with a press. */
export function draftsMarkup({ drafts, project }: Studio): Markup {
  // Spread into an array first, since a map's values cannot be sorted in place.
  const newestFirst = [...drafts.values()].sort((a, b) => b.updatedAt - a.updatedAt);
  return html`${newestFirst.map(
    ({ id, count, title, ranks, line }) => html`
      <button type="button" data-rank-project="${id}" ${id === project.id && html`aria-current="true"`}>
        <small>TOP ${count}</small><span class="card-text"><b>${title}</b>
          <span class="rank-draft-ranks">${ranks}</span> <span>${line}${id === project.id && ' · 편집 중'}</span></span>
      </button>`,
  )}`;
}
