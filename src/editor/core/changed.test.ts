/*
 * Checks the order and the number of times that work follows a change, inside a step of undo and
 * outside one. The mocks write their names into one shared list as they are called, so comparing
 * that list checks both at once.
 */
import { expect, test, vi } from 'vitest';
import { testEditor } from '../testing';
import { trimSession } from '../trim/trim-session';
import { changed, changedInPlace } from './changed';
import { trimStep } from './trim-step';

/** An editor that trims, with a note of all that follows from its changes. */
function noting() {
  const calls: string[] = [];
  const note = (name: string) => vi.fn(() => void calls.push(name));
  const editor = testEditor(
    {},
    {
      syncProjectSegmentCopy: note('segments'),
      syncAutoReinterpretation: note('commentary'),
      syncActiveSelection: note('collected range') as () => undefined,
      syncProjectRecState: note('cards'),
      renderControls: note('panel'),
      renderScaleTool: note('scale'),
    },
  );
  Object.assign(editor, trimSession(editor));
  return { editor, calls };
}

test('what follows from a step of undo follows once, at its end, and the panel is painted after it', () => {
  const { editor, calls } = noting();
  trimStep(editor, () => {
    editor.p.end = 8;
    changed(editor, 'range', 'copy');
    // The inner step must not end the waiting of the outer one. Range, copy and lines share one
    // paint function, so the panel is noted once.
    trimStep(editor, () => changed(editor, 'lines'));
    expect(calls).toEqual([]);
  });
  expect(calls).toEqual(['segments', 'commentary', 'collected range', 'cards', 'panel']);
  expect(editor.history.past).toHaveLength(1);
});

test('a control that shows its change isn’t drawn anew, nor does a tool draw the panel around it', () => {
  const { editor, calls } = noting();
  // No text derives from the look, so only the two writes of `settle` are noted.
  changedInPlace(editor, 'look');
  changed(editor, 'scale');
  expect(calls).toEqual(['collected range', 'cards', 'collected range', 'cards', 'scale']);
});
