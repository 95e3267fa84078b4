import { heardWords, type SubtitleCue, type TranscriptWord } from '../../model/transcript';

/**
 * The line with a text that the creator has typed, without the translation of the old one. Its words keep the times at
 * which they were said as long as there are as many of them as were heard. Otherwise those are set aside until then.
 */
export function withTypedText(line: SubtitleCue, text: string): SubtitleCue {
  const { words: _, asrWords: __, translationKo, translationKoVersion, ...rest } = line;
  const heard = heardWords(line);
  const typed: SubtitleCue = { ...rest, text, correctionSource: 'manual-srt' };
  if (!heard?.length) return typed;
  const words = renewedWords(heard, text);
  return words ? { ...typed, words, timing: 'word' } : { ...typed, asrWords: heard, timing: 'manual-srt' };
}

function renewedWords(words: TranscriptWord[], text: string): TranscriptWord[] | undefined {
  const tokens = [...text.matchAll(/\S+/g)];
  if (tokens.length !== words.length) return undefined;
  return words.map((word, index) => {
    const token = tokens[index];
    return token ? { ...word, text: token[0], offset: token.index } : word;
  });
}

/** The words that a stretch of a text shows. One that is divided has a share of its time on each side. */
export function wordsBetween(words: readonly TranscriptWord[], from: number, to: number): TranscriptWord[] {
  return words.flatMap(({ start, end, text, offset }) => {
    const [first, last] = [Math.max(from, offset) - offset, Math.min(to, offset + text.length) - offset];
    const timeAt = (letter: number) => start + ((end - start) * letter) / text.length;
    if (last <= first) return [];
    return [{ start: timeAt(first), end: timeAt(last), text: text.slice(first, last), offset: offset + first - from }];
  });
}
