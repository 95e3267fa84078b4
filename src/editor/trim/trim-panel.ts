import { html, type Markup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { writeSettingText } from '../../shared/settings';
import type { AudioTrimmer } from '../../trimmer/audio-trimmer';
import { showCards } from '../cards/card-list';
import { linesOfSource } from '../cards/source-lines';
import { fold, pressed } from '../core/panel-parts';
import type { EditorClick, EditorState } from '../core/state';
import { copyStrips } from '../headlines/copy-panel';
import { copySettings } from '../stage/stage-labels';
import { scaleBadge } from '../stage/stage-scale';
import { mountTrimmer, showsTranscript, TRANSCRIPT_VIEW_KEY } from './trim-wiring';

/** The trim tab. The range comes first; its texts are one press away. */
export function trimPanel(editor: EditorState): Markup {
  const isList = showsTranscript();
  return html`
    <div class="trim-top">
      <div class="view-switch" role="group" aria-label="구간 선택 보기 방식">
        <button type="button" ${pressed(!isList)} data-trim-view="waveform">파형으로 보기</button>
        <button type="button" ${pressed(isList)} data-trim-view="transcript">자막으로 보기</button>
      </div>
      ${fold('copy', '제목·자막·해설', html`<div class="trim-copy-tabs-host" data-own></div>${copyStrips(editor)}`, { value: copySettings(editor) })}
    </div>
    <div class="editor-audio-trim" data-own></div>
    ${
      !editor.isYoutube &&
      html`
        <div class="folds">
          ${fold('scale', '🔍 배율 변경하기', html`<section class="trim-scale-tool" aria-label="배율 변경하기" data-own></section>`, { value: scaleBadge(editor) })}
        </div>
        <section class="trim-bgm-tool" aria-label="음악 교체하기" data-own></section>
        <section class="trim-blur-tool" aria-label="구간별 블러 설정" data-own></section>`
    }`;
}

/** Mounts or updates what lives in the trim tab: the tabs of its texts, the trimmer and the list of lines. */
export function fillTrimPanel(editor: EditorState): void {
  const host = editor.find('.editor-audio-trim');
  const tabs = editor.find('.trim-copy-tabs-host');
  if (!host || !tabs) return;
  patchMarkup(tabs, editor.copyTargetTabsMarkup());
  if (!updateTrimmer(editor)) mountAnew(editor, host);
  editor.showTranscript();
  editor.renderBgmTool();
  editor.renderScaleTool();
  editor.renderTrimBlurTool();
}

/** The options that each trimmer was mounted with and can't learn later, as one text. */
const mountedWith = new WeakMap<AudioTrimmer, string>();

function fixedOptions({ p, ready, analyzing, duration, manualSelections }: EditorState): string {
  const isEmpty = Boolean(p.manualRangesEmpty && !manualSelections.length);
  const canRestore = Boolean(p.lastRemovedManualSelection);
  return JSON.stringify([ready, analyzing, duration, showsTranscript(), isEmpty, canRestore, Boolean(p.hideSubtitles)]);
}

/**
 * Updates the trimmer in place, so that it keeps its open cards and the finger on its range. False when there has to be
 * a new one.
 */
function updateTrimmer(editor: EditorState): boolean {
  const { trimmer, p, history, manualSelections, activeManualIndex } = editor;
  if (!trimmer || mountedWith.get(trimmer) !== fixedOptions(editor)) return false;
  trimmer.batch(() => {
    trimmer.setRange(p.start, p.end, p.cuts ?? null);
    trimmer.setSelections(manualSelections, activeManualIndex);
    trimmer.setHistoryState(history.past.length > 0, history.future.length > 0);
    trimmer.setCues(linesOfSource(editor));
    showCards(editor);
  });
  return true;
}

function mountAnew(editor: EditorState, host: HTMLElement): void {
  releaseTrimmer(editor);
  mountTrimmer(editor, host);
  if (editor.trimmer) mountedWith.set(editor.trimmer, fixedOptions(editor));
  if (editor.isYoutube || !showsTranscript()) return;
  const list = document.createElement('div');
  list.className = 'trim-transcript';
  host.querySelector('.trim-time-fields')?.before(list);
}

/**
 * Takes the trimmer and the list of lines away. The reader of the waveform stays open while the tab shows a waveform.
 */
export function releaseTrimmer(editor: EditorState): void {
  const { trimmer, transcriptView, waveform, ready, tab } = editor;
  if (ready && trimmer) editor.waveView = trimmer.getView();
  trimmer?.destroy();
  transcriptView?.destroy();
  editor.trimmer = undefined;
  editor.transcriptView = undefined;
  if (tab === 'trim' && !showsTranscript()) return;
  waveform?.close();
  editor.waveform = undefined;
}

export const trimClicks: EditorClick[] = [
  {
    attribute: 'data-trim-view',
    run(editor, view) {
      writeSettingText(TRANSCRIPT_VIEW_KEY, view === 'transcript' ? 'on' : 'off');
      editor.renderControls();
    },
  },
  { attribute: 'data-edit', word: 'stop-trim-preview', run: editor => editor.rangePreview?.stop() },
];
