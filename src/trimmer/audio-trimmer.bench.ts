/*
 * Times one step of dragging a range's end while an hour of cues and five cards are mounted. The
 * stylesheets are loaded because layout is part of the cost. The trimmer is mounted once, given a
 * moment to settle, driven through key events and then destroyed before its host goes.
 */
import '../shell/frame/tokens.css';
import '../shell/frame/frame.css';
import { test } from 'vitest';
import type { Recommendation } from '../model/recommendation';
import { figure, millisecondsOf, SCREEN_FRAME_MS } from '../shared/bench';
import { mountAudioTrimmer } from './audio-trimmer';

const cues = Array.from({ length: 1200 }, (_, i) => ({
  start: 3 * i,
  end: 3 * i + 2.8,
  text: `${i + 1}번째로, 로션이 마르기 전에 바르면 밀려요`,
}));
/**
 * The first card matches the range that the trimmer starts with, 100 to 150; the others follow
 * with gaps of 20 s.
 */
const cards = Array.from(
  { length: 5 },
  (_, index): Recommendation => ({
    id: `rec-${index + 1}`,
    index,
    label: `추천 ${index + 1}`,
    start: 100 + 70 * index,
    end: 150 + 70 * index,
    duration: 50,
    source: 'transcript',
    headline: '',
    summary: '',
    cues: [],
  }),
);

test('an edge is dragged in an hour of talk, with five cards and two lists of lines open', async () => {
  const host = document.body.appendChild(document.createElement('main'));
  const trimmer = mountAudioTrimmer(host, {
    duration: 3600,
    start: 100,
    end: 150,
    cues,
    recommendations: cards,
    selectedRecommendations: [0, 1],
    expandedRecommendations: [0, 1],
    readWaveform: async (_, { bins }) => Float32Array.from({ length: bins }, () => Math.random()),
    onChange() {},
    onSeek() {},
    onPlay() {},
    toast() {},
  });
  await new Promise(resolve => setTimeout(resolve, 100));
  let step = 0;
  // The same work as for a move of the finger, which a script can't fake. Reading a place includes the layout.
  const move = () => {
    // After nine steps left the direction changes every ten, so the edge swings around its place
    // instead of running into a limit, where a step would change nothing.
    const key = ++step % 20 < 10 ? 'ArrowLeft' : 'ArrowRight';
    host.querySelector('[data-trim-edge="end"]')?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    return host.getBoundingClientRect().height;
  };
  figure('A move of a finger that drags an edge of the range', millisecondsOf(move, 200), SCREEN_FRAME_MS);
  trimmer.destroy();
  host.remove();
});
