/*
 * Plays a recommended card through the mounted trimmer and checks the clip before, after, and on
 * undo and redo. The real session, card, copy and recommendation modules work together here, while
 * starting the preview stays a mock that records its steps. Clicks on the trimmer's own buttons
 * drive the test.
 */
import { expect, test } from 'vitest';
import { recommendFromTranscript } from '../trimmer/waveform-recommendations';
import { cardToClip } from './apply-card';
import { copyTargets } from './copy-targets';
import { recommendations } from './rec-state';
import { testEditor } from './testing';
import { trimSession } from './trim-session';
import { trimWiring } from './trim-wiring';

/**
 * Sixty sentences, the last from 295 to 299 s, fill the source of 300 s.
 */
const transcript = Array.from({ length: 60 }, (_, index) => ({
  start: 5 * index,
  end: 5 * index + 4,
  text: `${index + 1}번째 제품은 정말 추천해요.`,
}));

test('a card that is played in the trimmer becomes the clip, and one step of undo takes it back', () => {
  const editor = testEditor(
    { subtitleCues: transcript.slice(0, 2), autoSubtitles: true },
    {
      duration: 300,
      editorTranscript: transcript,
      waveRecommendations: recommendFromTranscript(transcript, 300),
    },
  );
  Object.assign(editor, trimSession(editor), cardToClip(editor), copyTargets(editor), recommendations(editor));
  // Wired in a second step, when the calls of the other modules have already replaced the mocks.
  Object.assign(editor, trimWiring(editor));
  const host = document.createElement('div');
  document.body.append(host);
  editor.mountTrimmer(host);
  // Reads the project anew at each call, so `before` and `after` are snapshots that later changes
  // don't touch.
  const clip = () => ({ start: editor.p.start, end: editor.p.end, first: editor.p.subtitleCues?.[0]?.text });
  const before = clip();

  // Cards count from 0: this is the second one.
  host.querySelector<HTMLElement>('[data-rec-preview="1"]')?.click();
  const card = editor.waveRecommendations[1];
  const after = clip();
  expect(after).toMatchObject({ start: card?.start, end: card?.end });
  expect(after.first).not.toBe(before.first);
  expect(editor.startRangePreview).toHaveBeenCalledWith([expect.objectContaining({ index: 1, start: card?.start })]);

  host.querySelector<HTMLElement>('[data-trim="undo"]')?.click();
  expect(clip()).toEqual(before);
  editor.restoreTrimEdit('redo');
  expect(clip()).toEqual(after);
  editor.trimmer?.destroy();
  host.remove();
});
