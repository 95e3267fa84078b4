import { isRecord } from '../../shared/text';

/** A record of which only the fields are left that hold a text, and no empty one. */
export type Texts = Partial<Record<string, string>>;

/** The records of a stored list. Whatever is no list, no record or no text counts as absent. */
export function storedTexts(list: unknown): Texts[] {
  const texts = (entry: Record<string, unknown>) =>
    Object.entries(entry).filter((field): field is [string, string] => typeof field[1] === 'string' && field[1] !== '');
  return Array.isArray(list) ? list.filter(isRecord).map(entry => Object.fromEntries(texts(entry))) : [];
}
