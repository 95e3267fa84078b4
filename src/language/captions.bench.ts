/*
 * Measures how long the caption of one frame takes for a translated short, against a share of 0.2
 * ms.
 */
import { test } from 'vitest';
import { figure, millisecondsOf } from '../shared/bench';
import { captionVisualAtTime } from './captions';
import { translateDisplayText } from './display-translation';
import { shortOf } from './testing';

const FRAME_SHARE_MS = 0.2;
/**
 * At 30 frames a second these reach 3.3 s, and so touch the first three cues of 1.5 s each.
 */
const FRAMES = 100;

test('a translated short is recorded', async () => {
  // Each third cue ends the sentence, so sentences run across cues.
  const cues = Array.from({ length: 40 }, (_, index) => ({
    start: index * 1.5,
    end: index * 1.5 + 1.5,
    text: index % 3 < 2 ? 'we went to the market and' : 'bought everything we saw there.',
  }));
  const short = await translateDisplayText(shortOf(cues, { outputLanguage: 'ko' }), 'ko', {
    translate: async texts =>
      texts.map(() => '우리는 시장에 가서 눈에 보이는 것을 모두 샀고, 그다음에는 집으로 돌아와 요리를 했어요'),
  });
  const frames = () => {
    for (let frame = 0; frame < FRAMES; frame++) captionVisualAtTime(short, frame / 30);
  };
  figure('What a frame of a translated short with 40 subtitles says', millisecondsOf(frames) / FRAMES, FRAME_SHARE_MS);
});
