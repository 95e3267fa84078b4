/*
 * Measures how long a script of 2,000 blocks takes to open, to take in a letter and to be merged
 * for a save. It only prints figures against their allowed times, so a slow run doesn't fail the
 * test.
 */
import { test } from 'vitest';
import { figure, millisecondsOf } from '../shared/bench';
import type { Paragraph } from './document/schema';
import { openScriptDocument } from './document/script-document';
import { scriptStats } from './script-data';

function open(stored?: Uint8Array) {
  const script = openScriptDocument({
    stored: [stored],
    title: '긴 대본',
    placeholder: '',
    // Counts the stats on every edit, as the mounted editor does, so the figure for a key includes
    // that cost.
    onEdit: () => scriptStats(script.lines()),
    onAttachmentFailure() {},
  });
  document.body.append(script.element);
  return script;
}

test('a script of 2,000 blocks', () => {
  const written = open();
  const line = (index: number): Paragraph => ['text', `${index}번째 장면에서는 가장 중요한 순간을 천천히 보여줘요.`];
  written.append(Array.from({ length: 2000 }, (_, index) => line(index)));
  const stored = written.merge(undefined);
  written.destroy();

  const opening = () => {
    const opened = open(stored);
    // Reading the box forces the layout, which would otherwise fall outside the measured time.
    opened.element.getBoundingClientRect();
    opened.destroy();
  };
  figure('script of 2,000 blocks, opening', millisecondsOf(opening, 5), 600);

  const script = open(stored);
  script.focusEnd();
  const key = () => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', '가');
    // A typed letter reaches the editor a task later; a pasted one takes the same road at once.
    script.element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    script.element.getBoundingClientRect();
  };
  figure('script of 2,000 blocks, a key with its stats', millisecondsOf(key, 30), 33);
  // The stored update dates from before the pasted letters, so each merge meets a document that
  // has moved on from it.
  figure(
    'script of 2,000 blocks, merging and encoding a save',
    millisecondsOf(() => script.merge(stored), 15),
    50,
  );
  script.destroy();
});
