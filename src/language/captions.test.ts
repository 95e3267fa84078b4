/*
 * Checks which caption, spoken word and headline a short shows at a given moment. The cases pass
 * times in seconds of the source and vary one short through spreads.
 */
import { expect, test } from 'vitest';
import type { Project } from '../model/project';
import type { SubtitleCue } from '../model/transcript';
import { activeSegmentCopyAtTime, captionAtTime, captionVisualAtTime } from './captions';
import { shortOf } from './testing';

const line = (text: string, more: Partial<SubtitleCue> = {}): Project => shortOf([{ start: 0, end: 2, text, ...more }]);

test('a cue shows from its start until just before its end', () => {
  const short = shortOf([
    { start: 1, end: 2, text: '하나' },
    { start: 2, end: 3, text: '둘' },
  ]);
  // The end is exclusive: at 2 the second cue shows already, and at 3 none does.
  expect([0.9, 1, 2, 3].map(time => captionAtTime(short, time))).toEqual(['', '하나', '둘', '']);
  expect(captionAtTime({ ...short, hideSubtitles: true }, 1)).toBe('');
  // Without automatic subtitles the fixed caption shows at any time, even at 9 where no cue is,
  // and loses its arrows.
  expect(captionAtTime({ ...short, autoSubtitles: false, caption: 'A >> B' }, 9)).toBe('A B');
});

test('a line of which the short plays no word does not show, and one that goes on behind a cut does', () => {
  // The word ends at 2 but the cue lasts until 4, which leaves a pause of two seconds.
  const words = [{ start: 0, end: 2, text: '하나', offset: 0 }];
  const short = shortOf([{ start: 0, end: 4, text: '하나', words }]);
  const cuts = [
    { start: 1, end: 2.2 },
    { start: 3, end: 9 },
  ];
  // The short starts just as the word ends, so at 3 it plays only the pause.
  expect(captionAtTime({ ...short, start: 2 }, 3)).toBe('');
  // The first cut holds part of the word, so the line may go on in the second cut, where 3 lies.
  expect(captionAtTime({ ...short, start: 1, cuts }, 3)).toBe('하나');
  // Outside of the short, the editor's stage shows what is said there.
  expect(captionAtTime({ ...short, start: 5 }, 3)).toBe('하나');
});

test.each<[string, Project, string]>([
  ['a sound is no speech', line('(웃음) ♪ 정말요? [Music]'), '정말요?'],
  [
    'recognised words are left alone',
    line('(웃음) 정말요?', { words: [{ start: 0, end: 2, text: '정말요?', offset: 5 }] }),
    '(웃음) 정말요?',
  ],
  ['a step that the creator typed stays', line('[1단계] 물 붓기 [박수]', { timing: 'manual-srt' }), '[1단계] 물 붓기'],
  ['a hidden cue shows nothing', line('비밀', { hidden: true }), ''],
])('%s', (_, short, caption) => {
  expect(captionAtTime(short, 1)).toBe(caption);
});

test('the spoken word is marked, by its own time or by its share of the letters', () => {
  const spokenAt = (short: Project, time: number) => {
    const { caption, captionActiveRange } = captionVisualAtTime({ ...short, captionEmphasis: 'spoken' }, time);
    return captionActiveRange && caption.slice(...captionActiveRange);
  };
  // Six letters share two seconds: 'ab' takes 2/6 of them and ends at about 0.67, between the two
  // times tested.
  const estimated = line('ab cdef');
  expect([0.6, 0.7].map(time => spokenAt(estimated, time))).toEqual(['ab', 'cdef']);
  // Without its arrows the first word is one letter long, so the second moves from offset 5 to 2.
  const words = [
    { start: 0, end: 1, text: '>> 네', offset: 0 },
    { start: 1, end: 2, text: '좋아요', offset: 5 },
  ];
  expect(spokenAt(line('>> 네 좋아요', { words }), 1.5)).toBe('좋아요');
  // A typed cue without word times gets no estimate, so nothing is marked.
  expect(spokenAt(line('[1단계] 붓기', { timing: 'manual-srt' }), 1)).toBeNull();
});

test('every segment of a combined short has its headline and note', () => {
  const texts = { recIndex: 0, label: '', reinterpretationNote: '' };
  const segment = (start: number, end: number, headline: string) => ({ ...texts, start, end, headline });
  const short = { ...line('자막'), headline: '전체', segmentCopy: [segment(0, 10, '처음'), segment(20, 30, '다음')] };
  // A segment holds on for 0.05 s after its end, so 10.04 is still the first. 15 lies between the
  // two and takes the coming one; 40 is past both and keeps the last.
  const headlines = [10.04, 15, 40].map(time => captionVisualAtTime(short, time).headline);
  expect(headlines).toEqual(['처음', '다음', '다음']);
  expect(activeSegmentCopyAtTime(short, 25)?.index).toBe(1);
  expect(captionVisualAtTime({ ...short, segmentCopyMode: 'shared' }, 5).headline).toBe('전체');
});
