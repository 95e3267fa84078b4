/*
 * Joins the calls of the editor's parts onto one shared record, through which the parts reach one
 * another. Each factory receives that record and returns its share of the calls, which are put on
 * it together at the end. A factory may therefore keep `editor` for later, but must not use or
 * destructure another part's call while it is being built.
 */
import { blurTool } from './blur/blur-tool';
import { cardToClip } from './cards/apply-card';
import { recommendations } from './cards/card-state';
import type { EditorCalls, EditorState } from './core/state';
import { exporting } from './export/export';
import { exportResult } from './export/export-result';
import { handOff } from './export/hand-off';
import { aiCopy } from './headlines/ai-copy';
import { copyTargets } from './headlines/copy-targets';
import { fieldFocus } from './keyboard';
import { controls } from './panels/panels-ui';
import { sessionCalls } from './session-calls';
import { sessionEnd } from './session-end';
import { stagePlayback } from './stage/stage-media';
import { stagePainters } from './stage/stage-paint';
import { stageTools } from './stage/stage-tools';
import { timedSubtitles } from './subtitles/timed-subtitles';
import { manualRanges } from './trim/manual-ranges';
import { transcriptList } from './trim/transcript-session';
import { trimSession } from './trim/trim-session';

/** Lays on the record the calls that the folders of the editor offer one another. */
export function assembleEditor(record: Omit<EditorState, keyof EditorCalls>): EditorState {
  // The cast runs ahead of the facts: the calls are missing until the last line.
  const editor = record as EditorState;
  // A call that no factory returns is a type error here, but a name returned by two is not: the
  // later spread wins.
  const calls: EditorCalls = {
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
    ...recommendations(editor),
    ...cardToClip(editor),
    ...copyTargets(editor),
    ...aiCopy(editor),
    ...controls(editor),
  };
  // Fills the record in place. A new object would leave the factories holding one without calls.
  return Object.assign(editor, calls);
}
