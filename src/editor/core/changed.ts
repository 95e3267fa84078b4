import type { EditorState } from './state';

// The one way in which the open clip changes. Whoever has changed it says what that touched; what follows stands here.

/** What a change of the clip can touch. */
type Part =
  /** What the clip plays: its times, its cuts, the cards that are joined in it. */
  | 'range'
  /** Its subtitles. */
  | 'lines'
  /** Headline and commentary, its own or those of a card. */
  | 'copy'
  /** Which cards there are. */
  | 'cards'
  | 'blur'
  | 'music'
  | 'scale'
  /** Whatever else shows in the frame. */
  | 'look';

/** What is written by rule from parts of the clip, in this order. */
const derived: readonly { from: readonly Part[]; write(editor: EditorState): void }[] = [
  { from: ['copy'], write: editor => editor.syncProjectSegmentCopy() },
  { from: ['range', 'lines'], write: editor => editor.syncAutoReinterpretation() },
];

const panel = (editor: EditorState) => {
  editor.renderControls();
  editor.refreshExportResult();
};

/** The controls that show each part. The tools of the trim tab paint themselves: nothing around them shows their part. */
const controls: Record<Part, (editor: EditorState) => void> = {
  range: panel,
  lines: panel,
  copy: panel,
  look: panel,
  cards: editor => editor.showCards(),
  blur(editor) {
    editor.renderBlurBoxes();
    editor.renderTrimBlurTool();
  },
  music(editor) {
    editor.syncStageAudio();
    editor.renderBgmTool();
  },
  scale: editor => editor.renderScaleTool(),
};

interface Touched {
  parts: Set<Part>;
  /** Those of the parts whose controls have to be painted. */
  shown: Set<Part>;
}

/** What was touched in the step of undo that is under way. */
const waiting = new WeakMap<EditorState, Touched>();

/** What undo brings back. A step can end as it began: whether it has changed them is told at its end, by comparing. */
const compared: readonly Part[] = ['range', 'lines'];

/**
 * Follows a change of the clip: what derives from the touched parts is written once, their controls are painted at once
 * and the stage after them. Inside a step of undo that waits for its end.
 */
export function changed(editor: EditorState, ...parts: Part[]): void {
  follow(editor, parts, parts);
}

/** Follows a change that its control shows by itself, as a field, a slider and the trimmer do: none is drawn anew. */
export function changedInPlace(editor: EditorState, ...parts: Part[]): void {
  follow(editor, parts, []);
}

function follow(editor: EditorState, touched: Part[], stale: Part[]): void {
  const before = waiting.get(editor);
  const parts = new Set([...(before?.parts ?? []), ...touched]);
  const shown = new Set([...(before?.shown ?? []), ...stale]);
  editor.updateVisualSoon();
  if (parts.has('range')) editor.updatePlayback();
  if (editor.trimBefore) {
    waiting.set(editor, { parts: new Set([...parts].filter(part => !compared.includes(part))), shown });
    return;
  }
  waiting.delete(editor);
  for (const { from, write } of derived) if (from.some(part => parts.has(part))) write(editor);
  settle(editor);
  for (const paint of new Set([...shown].map(part => controls[part]))) paint(editor);
}

/** Writes the clip into the collected range that it edits, and its cards into the project. */
export function settle(editor: EditorState): string | undefined {
  const refusal = editor.syncActiveSelection();
  editor.syncProjectRecState();
  return refusal;
}

/** Paints controls and stage anew where the clip is as it was: another tab is open, work has begun or ended. */
export function repaint(editor: EditorState): void {
  editor.renderControls();
  editor.updateVisualSoon();
}
