import type { Project } from '../../model/project';
import { html, type Markup } from '../../shared/html';

/** The editor's button to the voice dialog. It stands apart, so that a panel doesn't load the dialog. */
export function dubbingControl({ dubbing }: Project): Markup {
  const isVoiced = dubbing?.mode === 'translated';
  return html`<button type="button" class="button wide" data-edit="dubbing">${
    isVoiced ? '더빙 음성 사용 중 · 목소리 변경' : '원본 소리 끄고 더빙 음성 넣기'
  }</button>`;
}
