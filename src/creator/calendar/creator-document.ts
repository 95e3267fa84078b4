import type { CreatorData } from '../../model/creator';
import { durableRecords } from '../../shared/durable-records';
import { durableSetting, keptCopy, restoreSettings } from '../../shared/durable-setting';
import { readSettingText, writeSettingText } from '../../shared/settings';
import { isRecord } from '../../shared/text';

// Where the document lies and how it is read. The first page needs no more of the calendar than this.

export const CREATOR_KEY = 'kovimbra-creator-v1';

type KeyValueStore = Pick<Storage, 'getItem' | 'setItem'>;

/** The document as its text: a damaged one is left for `readCreatorData` to refuse. */
const stored = durableSetting<string>(CREATOR_KEY, { empty: '', read: String, isPlain: true });

let keeping = Promise.resolve();

/** The stored text, which outlives a crash. */
export const storedCreator = {
  /**
   * Stores a text at once, and fails as the key-value store does. Where another window has stored one that this window
   * didn't know, `merge` joins the two.
   */
  write(text = '', merge = (_theirs: string) => text): void {
    const known = stored.read();
    keeping = stored
      .change(theirs => (theirs === known ? text : merge(theirs)))
      .catch(error => {
        // What can't outlive a crash is there until one.
        if (stored.read() === known) writeSettingText(CREATOR_KEY, text);
        throw error;
      });
    // Only a caller that waits has somebody to tell.
    keeping.catch(() => undefined);
    if (stored.read() !== text) throw new Error('The key-value store has refused the text.');
  },
  /** Settles when the last write is on the disk, and fails with a sentence when it can't get there. */
  kept: (): Promise<void> => keeping,
  /** Puts back what a crash has taken, and answers whether there was any. Call it before the first write. */
  async restore(): Promise<boolean> {
    const before = stored.read();
    await restoreSettings();
    await takeEarlierCopy();
    return stored.read() !== before;
  },
};

/** How far an earlier release knows that the key-value store has its copies. It takes any later one for lost. */
const EARLIER_STAMP_KEY = `${CREATOR_KEY}:stamp`;

/**
 * Earlier releases kept the copy elsewhere, which a crash of theirs may have left as the only one. It stays there, for one
 * of them may come back, and may have put it in the place of a later document. Without a text it is a deletion, which a
 * release in between has made of it.
 */
async function takeEarlierCopy(): Promise<void> {
  const earlier = await durableRecords(CREATOR_KEY).find('');
  const kept = await keptCopy(CREATOR_KEY);
  if (!earlier) return;
  const { text, stamp } = earlier;
  const isUnknown = stamp > (Number(readSettingText(EARLIER_STAMP_KEY)) || 0);
  const isLatest = text !== undefined && stamp > (kept?.stamp ?? 0);
  const latest = isLatest ? text : kept?.text;
  const shown = stored.read();
  const isBehind = !shown || shown === text || (isLatest && isUnknown);
  if (isBehind && latest && latest !== shown) await stored.change(() => latest);
  if (isUnknown) writeSettingText(EARLIER_STAMP_KEY, String(stamp));
}

export const deviceStorage: KeyValueStore = {
  // A store that is blocked says so only when it is asked itself.
  getItem: key => localStorage.getItem(key) && stored.read(),
  setItem: (_, text) => storedCreator.write(text),
};

export const emptyCreator = (): CreatorData => ({ version: 1, channels: [], posts: [], metrics: [] });

/** Earlier releases took a file's whole name for a post and its video, with the time that a save puts before it. */
const STAMPS = /(?<="(?:title|name)":")\d{13}-/g;

/** Parses the document afresh. A damaged text fails: taken for an absent one, the next change would overwrite it. */
export function readCreatorData(storage = deviceStorage): CreatorData {
  const text = orFail('제작 관리 저장 공간을 읽지 못했어요.', () => storage.getItem(CREATOR_KEY));
  if (!text) return emptyCreator();
  return orFail('제작 관리 데이터 형식을 읽지 못했어요. 기존 자료는 덮어쓰지 않았습니다.', () => {
    const data: unknown = JSON.parse(text.replaceAll(STAMPS, ''));
    if (isCreatorData(data)) return data;
    throw new TypeError('The text is no document of version 1.');
  });
}

export function writeCreatorData(data: CreatorData, storage = deviceStorage): void {
  orFail('기기 저장 공간이 부족해 변경을 저장하지 못했어요.', () => storage.setItem(CREATOR_KEY, JSON.stringify(data)));
}

/** The records aren't looked at: only those that passed the rules were ever written. */
function isCreatorData(value: unknown): value is CreatorData {
  return isRecord(value) && value.version === 1 && [value.channels, value.posts, value.metrics].every(Array.isArray);
}

function orFail<Result>(sentence: string, work: () => Result): Result {
  try {
    return work();
  } catch (cause) {
    throw new Error(sentence, { cause });
  }
}
