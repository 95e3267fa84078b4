/** A whole number of 32 bits that looks random, and is the same for the same text everywhere. */
export function hashOf(text: string): number {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  hash = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b);
  return (hash ^ (hash >>> 13)) >>> 0;
}

/** The same seed gives the same throws, each from 0 up to 1. */
export function dice(seed: string): () => number {
  let state = hashOf(seed);
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

/** The entry in this place of a list that begins again at its end. */
export function cycle<Entry>(list: readonly Entry[], place: number): Entry {
  const entry = list[Math.floor(place) % list.length];
  if (entry === undefined) throw new Error('The list is empty.');
  return entry;
}
