import { CREATOR_KEY, deviceStorage, readCreatorData, storedCreator } from './creator-document';

/** The document's place on the device, for whoever changes it. A change lands on what another window has stored meanwhile. */
export const windowStorage: typeof deviceStorage = {
  getItem: deviceStorage.getItem,
  setItem(_, text) {
    const before = deviceStorage.getItem(CREATOR_KEY);
    storedCreator.write(text, theirs => merged(before, text, theirs));
  },
};

/** Another window's text with the records that this one has changed. */
function merged(before: string | null, after: string, theirs: string): string {
  const read = (text: string | null) => readCreatorData({ getItem: () => text, setItem() {} });
  const [base, own, stored] = [read(before), read(after), read(theirs)];
  return JSON.stringify({
    ...stored,
    channels: withOwn(stored.channels, base.channels, own.channels),
    posts: withOwn(stored.posts, base.posts, own.posts),
    metrics: withOwn(stored.metrics, base.metrics, own.metrics),
  });
}

function withOwn<Item extends { id: string }>(stored: Item[], base: Item[], own: Item[]): Item[] {
  const earlier = new Map(base.map(item => [item.id, JSON.stringify(item)]));
  const changed = own.filter(item => JSON.stringify(item) !== earlier.get(item.id));
  return [...stored.filter(({ id }) => !changed.some(item => item.id === id)), ...changed];
}
