import type { SubtitleCue } from '../../model/transcript';
import { oneLine } from '../../shared/text';

// Subtitle lines with a better text: their word times stay where the words still match.

interface Topic {
  /** What a source of this topic mentions somewhere. */
  mentions: RegExp;
  fixes: [pattern: RegExp, text: string][];
}

/** Mishearings that are words elsewhere: they are mended only where the topic fits. */
const TOPICS: Topic[] = [
  {
    mentions: /세럼|패치|크림|앰플|목주름|콜라겐|탄력|하이드로겔|마스크팩|스킨케어/,
    fixes: [
      [/발사(?=야|예요|이에요|거든)/g, '괄사'],
      [/접은자(?=\s*(?:비건|콜라겐))/g, '저분자'],
      [/펩타이트/g, '펩타이드'],
      [/머리카레가/g, '머리카락이'],
      [/홍겁(?=이니까|이라)/g, '헝겊'],
      [/목걸리/g, '목걸이'],
    ],
  },
  {
    mentions: /냄새|데오드란트|향수|섬유유연제|디퓨저|캔들|잔향|향기|퍼퓸|바디미스트/,
    fixes: [
      [/꽃\s?키우기(?=[가는도를에\s]|보다|$)/g, '꽃향기'],
      [/(^|\s)양이(?=\s+(?:(?:더|훨씬|좀)\s)?(?:(?:땀|빨래|꿉꿉한|체취|몸)\s?)?냄새)/g, '$1향이'],
      [/(향기?보다\s*(?:이런|그런|은은한|시원한|상큼한)?\s*\n)양이(?=\s)/g, '$1향이'],
    ],
  },
];

/**
 * The cues without notes of sounds and common mishearings. Lines that held nothing else are left out, unless all of
 * them did.
 */
export function polishContextualKoreanCues(cues: SubtitleCue[], glossary: string[] = []): SubtitleCue[] {
  const everything = [...cues.map(({ text }) => text), ...glossary].join(' ');
  const fixes = TOPICS.filter(({ mentions }) => mentions.test(everything)).flatMap(topic => topic.fixes);
  let before = '';
  const polished = cues.map((cue, index) => {
    const text = withoutNotes(cue.text, cues[index + 1]?.text ?? '');
    // The line before stands above it, because a sentence can begin there.
    const fixed = fixes.reduce((line, [pattern, word]) => line.replace(pattern, word), `${before}\n${text}`);
    before = fixed.slice(fixed.indexOf('\n') + 1);
    return before ? applyPolishedCueText(cue, before) : { ...cue, text: '' };
  });
  const spoken = polished.filter(({ text }) => text);
  return spoken.length ? spoken : polished;
}

function withoutNotes(text: string, next: string): string {
  const line = text
    .replace(/\[[^\]]{1,20}\]|[♪♬]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^있자\s*(?=이거는|이건|요거는|제가|저는)/, '')
    .replace(/([가-힣])\s+(이에요|예요)(?=[.!?\s]|$)/g, '$1$2');
  // "되게 좋아요", cut in two by the line break, is heard as a book.
  const praises = /^\s*(?:좋아|많이|자주|아껴|소중|예뻐|마음에)/.test(next);
  return praises ? line.replace(/([을를])\s+책[이상][.!?]?\s*$/, '$1 되게') : line;
}

/** The cue with another text. Its words keep their times where their number is the same, and are dropped otherwise. */
export function applyPolishedCueText(cue: SubtitleCue, nextText: string): SubtitleCue {
  const text = oneLine(nextText);
  if (!text || text === cue.text) return cue;
  const { words, ...rest } = cue;
  if (!words?.length) return { ...cue, text };
  const parts = text.split(' ');
  if (parts.length !== words.length) return { ...rest, text, timing: 'estimated' };
  let offset = 0;
  const timed = words.map((word, index) => {
    const part = parts[index] ?? '';
    const timedPart = { ...word, text: part, offset };
    offset += part.length + 1;
    return timedPart;
  });
  return { ...rest, text, words: timed, timing: cue.timing ?? 'word' };
}
