import { CREATOR_KEY, deviceStorage, readCreatorData, writeCreatorData } from './creator-document';

// Two windows that write in the same moment don't see each other's text yet, so the later one takes back what the other
// has changed. The other hears of the new text, and puts its change in again.

/** Milliseconds within which that can happen. */
const MOMENT = 5000;

/** The texts before and after what this window has written in the last moment. */
let written: { before: string | null; after: string; at: number } | undefined;

/** The document's place on the device, for whoever changes it. */
export const windowStorage: typeof deviceStorage = {
  getItem: deviceStorage.getItem,
  setItem(key, text) {
    const stored = deviceStorage.getItem(key);
    deviceStorage.setItem(key, text);
    if (!written) window.addEventListener('storage', event => event.key === CREATOR_KEY && putBackOwn());
    const before = written && Date.now() - written.at < MOMENT ? written.before : stored;
    written = { before, after: text, at: Date.now() };
  },
};

function putBackOwn(): void {
  if (!written || Date.now() - written.at > MOMENT || !deviceStorage.getItem(CREATOR_KEY)) return;
  const { before, after } = written;
  const read = (text: string | null) => readCreatorData({ getItem: () => text, setItem() {} });
  const [base, own, stored] = [read(before), read(after), readCreatorData()];
  const merged = {
    ...stored,
    channels: withOwn(stored.channels, base.channels, own.channels),
    posts: withOwn(stored.posts, base.posts, own.posts),
    metrics: withOwn(stored.metrics, base.metrics, own.metrics),
  };
  if (JSON.stringify(merged) !== JSON.stringify(stored)) writeCreatorData(merged, windowStorage);
}

/** The stored records with this window's changes, where the stored one is still as it was before them. */
function withOwn<Item extends { id: string }>(stored: Item[], base: Item[], own: Item[]): Item[] {
  const textsOf = (items: Item[]) => new Map(items.map(item => [item.id, JSON.stringify(item)]));
  const [now, earlier] = [textsOf(stored), textsOf(base)];
  const undone = own.filter(item => {
    const text = earlier.get(item.id);
    return now.get(item.id) === text && JSON.stringify(item) !== text;
  });
  return [...stored.filter(({ id }) => !undone.some(item => item.id === id)), ...undone];
}
