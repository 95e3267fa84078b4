/*
 * Times the recommenders on an hour of made-up input, for speech, sound and song, and the check
 * for a song on the same lines. The input is built once, outside the test, and is the same on each
 * run because it comes from arithmetic alone.
 */
import { test } from 'vitest';
import { figure, millisecondsOf } from '../shared/bench';
import { detectMusicSignals, selectRecommendedSegments } from './waveform-recommendations';

const subjects = [
  '이 가방은',
  '오늘 가져온 크림은',
  '제가 매일 쓰는 립밤은',
  '친구가 선물한 향수는',
  '여행에서 산 지갑은',
  '요즘 최고는',
];
const words = ['정말', '생각보다', '다른 제품보다', '처음부터', '하루 종일', '가격에 비해', '진짜'];
const ends = ['가벼워요.', '촉촉하고', '추천하는 이유가 있어요.', '오래가는데', '만족스러웠습니다.'];
/**
 * The remainder wraps the index, so a short list serves 1,200 lines.
 */
const at = (list: string[], index: number) => list[index % list.length] ?? '';

const duration = 3600;
/**
 * The line number in the text keeps all lines different. The last one ends at 3599.8 s, inside the
 * source.
 */
const transcript = Array.from({ length: 1200 }, (_, index) => ({
  start: 3 * index,
  end: 3 * index + 2.8,
  text: `${at(subjects, index * 7)} ${at(words, index * 5 + 1)} ${at(words, index * 3)} ${index} ${at(ends, index)}`,
}));
const peaks = Float32Array.from({ length: 3600 }, (_, second) =>
  Math.abs(Math.sin(second / 3) * Math.sin(second / 47)),
);

test('finding the moments of an hour', () => {
  const talk = () => selectRecommendedSegments({ transcript, peaks, duration });
  figure('Recommending from an hour of talk in 1,200 lines', millisecondsOf(talk, 15), 150);
  const sound = () => selectRecommendedSegments({ peaks, duration });
  figure('Recommending from a waveform of 3,600 steps', millisecondsOf(sound, 15), 50);
  const song = () => selectRecommendedSegments({ transcript, peaks, duration, kind: 'music' });
  figure('Finding the chorus in an hour of 1,200 lyric lines', millisecondsOf(song, 15), 150);
  figure(
    'Hearing whether it is a song',
    millisecondsOf(() => detectMusicSignals({ transcript }), 15),
    50,
  );
});
