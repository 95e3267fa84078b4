import { aiCopy } from './ai-copy';
import { cardToClip } from './apply-card';
import { blurTool } from './blur-tool';
import { editorEvents } from './click-actions';
import { copyTargets } from './copy-targets';
import { exporting } from './export';
import { exportResult } from './export-result';
import { handOff } from './hand-off';
import { fieldFocus } from './keyboard';
import { manualRanges } from './manual-ranges';
import { controls } from './panels-ui';
import { recommendations } from './rec-state';
import { sessionCalls } from './session-calls';
import { sessionEnd } from './session-end';
import { stagePlayback } from './stage-media';
import { stagePainters } from './stage-paint';
import { stageTools } from './stage-tools';
import type { CoreCalls, EditorState, PanelCalls } from './state';
import { timedSubtitles } from './timed-subtitles';
import { transcriptList } from './transcript-session';
import { trimSession } from './trim-session';
import { trimWiring } from './trim-wiring';

/** The record with the calls by which its modules reach one another. */
export function assembleEditor(record: Omit<EditorState, keyof (CoreCalls & PanelCalls)>): EditorState {
  const editor = record as EditorState;
  const calls: CoreCalls & PanelCalls = {
    ...sessionCalls(editor),
    ...sessionEnd(editor),
    ...fieldFocus(editor),
    ...timedSubtitles(editor),
    ...stagePainters(editor),
    ...stagePlayback(editor),
    ...stageTools(editor),
    ...trimSession(editor),
    ...blurTool(editor),
    ...manualRanges(editor),
    ...transcriptList(editor),
    ...handOff(editor),
    ...exporting(editor),
    ...exportResult(editor),
    ...trimWiring(editor),
    ...recommendations(editor),
    ...cardToClip(editor),
    ...copyTargets(editor),
    ...aiCopy(editor),
    ...controls(editor),
    ...editorEvents(editor),
  };
  return Object.assign(editor, calls);
}
