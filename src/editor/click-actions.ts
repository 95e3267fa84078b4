import { matches } from '../shared/hooks';
import { blurClicks } from './blur/blur-tool';
import type { EditorClick, EditorState } from './core/state';
import { exportClicks } from './export/export';
import { exportResultClicks } from './export/export-result';
import { copyClicks } from './headlines/copy-panel';
import { copyTargetClicks } from './headlines/copy-targets';
import { captionClicks } from './panels/caption-panel';
import { frameClicks } from './panels/frame-panels';
import { segmentLabelClicks } from './panels/segment-label-box';
import { textClicks } from './panels/text-panel';
import { sessionClicks } from './session-clicks';
import { musicClicks } from './sound/music-picker';
import { openVoiceDialog } from './sound/voice-dialog';
import { stageClicks } from './stage/stage-tools';
import { languageClicks } from './subtitles/language-panel';
import { speechCaptionClicks } from './subtitles/speech-captions';
import { trimClicks } from './trim/trim-panel';

/** What every press in the editor does. The first row that matches acts. */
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

/** Serves every control of the editor from one listener, so that any panel can be painted at any time. */
export async function handleClick(editor: EditorState, { target }: Event): Promise<void> {
  // A strip acts where none of its buttons is. A disabled button keeps the press to itself.
  const control = target instanceof Element ? target.closest<HTMLElement>('button, [data-edit]') : null;
  if (!control || control.matches(':disabled')) return;
  const row = clickRows.find(candidate => matches(candidate, control));
  await row?.run(editor, control.getAttribute(row.attribute) ?? '', control);
}
