import { canShowSubtitles, shownText } from '../../language/display-texts';
import { captionPreset } from '../../model/templates';
import { html, setMarkup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { playedLines } from '../../timeline/kept-time';
import { cardBesideClip } from '../cards/card-list';
import type { Editable } from '../core/context';
import { clipTotals, exportLabel, keptTotalLabel } from '../core/main-button';
import type { EditorState } from '../core/state';

/** Paints what the screen around the stage says about the project. `shown` is the project as it is translated. */
export function paintLabels(editor: EditorState, shown: Editable): void {
  const { p, find, isYoutube } = editor;
  const write = (selector: string, text: string) => showText(find(selector), text);
  write('.stage-ratio', `${shown.ratio}  /  ${isYoutube ? '링크 미리보기' : '미리보기'}`);
  write('#editor-project-title', shown.title);
  write('.editor-save', JSON.stringify(p) === editor.lastSaved ? '보관됨' : '작업 보관');
  paintCopyBar(editor, shown, write);
  paintSubtitleChip(find('.trim-subhide-chip'), shown);

  const totals = clipTotals(editor);
  write('[data-playback-kept]', keptTotalLabel(totals));
  const button = find<HTMLButtonElement>('.editor-bottom [data-edit="export"]');
  if (!button) return;
  button.disabled = !editor.ready || Boolean(p.manualRangesEmpty && !editor.manualSelections.length);
  const card = paintCardButton(editor, button.disabled);
  const part = card && `${editor.formatDuration(p.start)}~${editor.formatDuration(p.end)} `;
  const label = `${part}${exportLabel(totals, Boolean(editor.context.applyToScene))}`;
  if (button.textContent !== label) setMarkup(button, html`${editor.icon('download')}${label}`);
}

/**
 * Paints the button that makes the ticked card while the main one would make another part of the source. Answers its
 * label; nothing where there is no choice.
 */
function paintCardButton(editor: EditorState, isDisabled: boolean): string {
  const button = editor.find<HTMLButtonElement>('[data-edit="make-card"]');
  const index = cardBesideClip(editor);
  const card = editor.waveRecommendations[index];
  const label = card ? `${card.label} 만들기` : '';
  if (!button) return '';
  button.hidden = !label;
  button.disabled = isDisabled;
  showText(button, label);
  return label;
}

/** Leaves a text alone that stands there already: the labels are painted several times for one tap. */
function showText(element: Element | null, text: string): void {
  if (element && element.textContent !== text) setMarkup(element, html`${text}`);
}

/** Paints the tabs of the trim tab's texts, and the chips that lead to them. */
function paintCopyBar(editor: EditorState, shown: Editable, write: (selector: string, text: string) => void): void {
  const tabs = editor.find('.trim-copy-tabs-host');
  if (!tabs) return;
  const copy = editor.activeCopySnapshot(shown);
  const heading = copy.headline || captionPreset(shown.style).headline || '제목을 입력하세요';
  const note = copy.reinterpretationNote || '대사 분석 후 자동 추가';
  patchMarkup(tabs, editor.copyTargetTabsMarkup());
  write('[data-fold="copy"] > summary > span', copySettings(editor));
  write('[data-headline-jump-prefix]', `✏️ ${copy.tagPrefix}제목:`);
  write('[data-headline-jump-prefix] ~ b', heading);
  write('[data-reinterp-jump-prefix]', `💬 ${copy.tagPrefix}하단 해설:`);
  write('[data-reinterp-jump-prefix] ~ b', copy.showReinterpretation ? note : '꺼짐');
}

/** Whether text stands beneath the picture. A part that nobody has listened to yet still has the lines of the one before it. */
function showsText(p: Editable): boolean {
  const text = shownText(p);
  return text === 'lines' ? playedLines(p).length > 0 : text !== undefined;
}

/** What the closed row of the trim tab's texts says of them. */
export function copySettings(editor: EditorState): string {
  const state = (isOn: boolean) => (isOn ? '켜짐' : '꺼짐');
  return `자막 ${state(showsText(editor.p))} · 해설 ${state(editor.activeCopySnapshot().showReinterpretation)}`;
}

/** What the chip of the trim tab says of the subtitles, and what a tap on it does. */
export function subtitleChipTexts(p: Editable): { isHidden: boolean; state: string; action: string } {
  if (canShowSubtitles(p))
    return { isHidden: true, state: '자막 안 보이게 켜짐 (영상·소리 유지)', action: '다시 표시' };
  return { isHidden: false, state: showsText(p) ? '자막 표시 중' : '자막 없음', action: '안 보이게' };
}

function paintSubtitleChip(chip: HTMLElement | null, shown: Editable): void {
  if (!chip) return;
  const { isHidden, state, action } = subtitleChipTexts(shown);
  chip.classList.toggle('is-hidden-active', isHidden);
  chip.ariaPressed = String(isHidden);
  showText(chip.querySelector('b'), state);
  showText(chip.querySelector('em'), action);
}
