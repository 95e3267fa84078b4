import { afterPaint } from '../../shared/after-paint';
import type { Markup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import type { EditorTab } from '../core/context';
import type { EditorState } from '../core/state';
import { showCopyTarget } from '../headlines/copy-targets';
import { endMusicPreview } from '../sound/music-picker';
import { syncSingleCueButtons } from '../stage/stage-media';
import { fillTrimPanel, releaseTrimmer, trimPanel } from '../trim/trim-panel';
import { captionPanel } from './caption-panel';
import { ratioPanel, stylePanel } from './frame-panels';
import { textPanel } from './text-panel';
import '../core/panels.css';

declare module '../core/state' {
  interface EditorCalls extends PanelPainter {}
}

interface PanelPainter {
  /** Paints the panel of the open tab, with everything that is mounted in it. */
  renderControls(): void;
}

/** The painter of the panel below the tabs. */
export function controls(editor: EditorState): PanelPainter {
  return { renderControls: () => renderControls(editor) };
}

const panels: Record<EditorTab, (editor: EditorState) => Markup> = {
  trim: trimPanel,
  caption: captionPanel,
  style: stylePanel,
  ratio: ratioPanel,
  text: textPanel,
};

/** The tabs in each of which the stage has another shape and place. */
const STAGE_CLASSES: readonly EditorTab[] = ['trim', 'caption', 'text'];

function renderControls(editor: EditorState): void {
  const { tab, dialog, find } = editor;
  const area = find('.editor-controls');
  if (!area) return;
  editor.rangePreview?.stop();
  if (tab !== 'trim') {
    releaseTrimmer(editor);
    // Its button to stop is in the trim tab.
    endMusicPreview(editor);
  }
  const before = area.firstElementChild;
  const panel = panelOf(editor, area);
  for (const button of dialog.querySelectorAll<HTMLElement>('[data-tab]')) {
    const isCurrent = button.dataset.tab === tab;
    button.classList.toggle('active', isCurrent);
    button.ariaCurrent = isCurrent ? 'true' : null;
  }
  for (const name of STAGE_CLASSES) dialog.classList.toggle(`${name}-adjusting`, name === tab);

  if (tab === 'caption' && !panel.hasChildNodes()) showCopyTarget(editor);
  patchMarkup(panel, panels[tab](editor));
  if (tab === 'trim') {
    // The trimmer takes its time to build, so the tab that was pressed is painted first.
    if (before && before !== panel) afterPaint(editor.abort.signal, () => fillTrimPanel(editor));
    else fillTrimPanel(editor);
  }
  if (tab === 'ratio') editor.renderScaleTool();
  syncSingleCueButtons(editor);
}

/**
 * The element of a tab's panel. One that is there already stays, so that a field keeps its syllable, and everything its
 * place; a new one begins at its top.
 */
function panelOf({ tab, dialog }: EditorState, area: HTMLElement): HTMLElement {
  const present = area.firstElementChild;
  if (present instanceof HTMLElement && present.dataset.panel === tab) return present;
  const panel = document.createElement('div');
  panel.className = 'tab-panel';
  panel.dataset.panel = tab;
  // Scrolling needs the layout, which costs nothing before anything has changed.
  area.scrollTop = 0;
  dialog.scrollTop = 0;
  area.replaceChildren(panel);
  return panel;
}
