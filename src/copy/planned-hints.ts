import type { Project } from '../model/project';

/**
 * What the planner of a clip knew of its speech, as far as that still holds. Its transcript counts only while there are
 * no lines, and its reason only while it quotes no word that the creator has corrected since.
 */
export function plannedHints({ subtitleCues, transcript = '', note }: Project): Pick<Project, 'transcript' | 'note'> {
  if (!subtitleCues?.length) return { transcript, note };
  const lines = subtitleCues.map(({ text }) => text).join(' ');
  const isMisheard = (word: string) => {
    const heard = longestStart(word, transcript);
    return heard !== undefined && !lines.includes(heard);
  };
  const words = note?.match(/[\p{L}\p{N}]{2,}/gu) ?? [];
  return { note: words.some(isMisheard) ? undefined : note };
}

/** How much of a word stands in a text, from its first two letters: its endings differ from sentence to sentence. */
function longestStart(word: string, text: string): string | undefined {
  const starts = Array.from({ length: word.length - 1 }, (_, cut) => word.slice(0, word.length - cut));
  return starts.find(start => text.includes(start));
}
