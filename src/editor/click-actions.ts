import { matches } from '../shared/hooks';
import { blurClicks } from './blur-tool';
import { captionClicks } from './caption-panel';
import { copyClicks } from './copy-panel';
import { copyTargetClicks } from './copy-targets';
import { exportClicks } from './export';
import { exportResultClicks } from './export-result';
import { frameClicks } from './frame-panels';
import { handleChange, handleInput } from './input-actions';
import { languageClicks } from './language-panel';
import { musicClicks } from './music-picker';
import { segmentLabelClicks } from './segment-label-box';
import { sessionClicks } from './session-clicks';
import { speechCaptionClicks } from './speech-captions';
import { stageClicks } from './stage-tools';
import type { EditorClick, EditorState } from './state';
import { textClicks } from './text-panel';
import { trimClicks } from './trim-panel';
import { openVoiceDialog } from './voice-dialog';

/** One listener per kind of event serves every control of the editor, so that any panel can be painted at any time. */
export function editorEvents(
  editor: EditorState,
): Pick<EditorState, 'handleEditorClick' | 'handleEditorInput' | 'handleEditorChange'> {
  return {
    handleEditorClick: event => handleClick(editor, event),
    handleEditorInput: event => handleInput(editor, event),
    handleEditorChange: event => handleChange(editor, event),
  };
}

/** The first row that matches acts. */
export const clickRows: readonly EditorClick[] = [
  ...blurClicks,
  ...musicClicks,
  ...stageClicks,
  ...captionClicks,
  ...trimClicks,
  ...sessionClicks,
  ...frameClicks,
  ...copyTargetClicks,
  ...copyClicks,
  ...languageClicks,
  ...segmentLabelClicks,
  ...textClicks,
  { attribute: 'data-edit', word: 'dubbing', run: openVoiceDialog },
  ...speechCaptionClicks,
  ...exportClicks,
  ...exportResultClicks,
];

async function handleClick(editor: EditorState, { target }: Event): Promise<void> {
  // A strip acts where none of its buttons is. A disabled button keeps the press to itself.
  const control = target instanceof Element ? target.closest<HTMLElement>('button, [data-edit]') : null;
  if (!control || control.matches(':disabled')) return;
  const row = clickRows.find(candidate => matches(candidate, control));
  await row?.run(editor, control.getAttribute(row.attribute) ?? '', control);
}
