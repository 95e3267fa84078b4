/*
 * Checks that a durable setting shows a change at once, confirms it in the object database and
 * gets it back after the key-value store has lost it. Crashes and other windows are played in one
 * page, by taking the key-value store back, loading the module anew or sending storage events by
 * hand. The tests share the module's list of changes under way, so each one uses keys of its own.
 */
import { expect, test, vi } from 'vitest';
import { durableSetting, isAside } from './durable-setting';
import { lastOnDisk } from './testing';
import { isRecord } from './text';

type Texts = Record<string, string>;
const form = {
  empty: {} as Texts,
  // Answering undefined is what marks a stored text as damaged; an empty record would pass as a
  // value.
  read: (stored: unknown) => (isRecord(stored) ? (stored as Texts) : undefined),
};

let starts = 0;

/** The module as a window that has just been opened has it. */
function nextStart(): Promise<typeof import('./durable-setting')> {
  starts += 1;
  // Another query makes another module, with its own list of changes under way and its own
  // restoring. The module imported above would answer with the restoring it has already done.
  return import(/* @vite-ignore */ `./durable-setting.ts?start=${starts}`);
}

test('what was confirmed comes back after a crash, and readers hear of it', async () => {
  const crash = lastOnDisk();
  const setting = durableSetting('lost', form);
  await setting.change(stored => ({ ...stored, title: 'kept' }));
  crash();

  const { durableSetting: started, restoreSettings } = await nextStart();
  const after = started('lost', form);
  const hear = vi.fn();
  after.follow(hear);
  expect(after.read()).toEqual({});
  await restoreSettings();
  expect(hear).toHaveBeenCalledExactlyOnceWith({ title: 'kept' });
  expect(after.read()).toEqual({ title: 'kept' });
});

test('a change lands on what another window has kept, though this one has not seen it yet', async () => {
  const setting = durableSetting('shared', form);
  await setting.change(() => ({ title: 'old', note: 'old' }));
  const asSeen = lastOnDisk();
  await setting.change(stored => ({ ...stored, title: 'theirs' }));
  // The record now has a later stamp than the key-value store. The change is therefore shown on
  // the old text first, then made again on the record, which turns the title into "theirs".
  asSeen();
  const mine = setting.change(stored => ({ ...stored, note: 'mine' }));
  expect(setting.read()).toEqual({ title: 'old', note: 'mine' });
  await mine;
  expect(setting.read()).toEqual({ title: 'theirs', note: 'mine' });
});

test('changes in quick succession all count, and stay in view while they are stored one after the other', async () => {
  const setting = durableSetting('quick', form);
  const hear = vi.fn();
  setting.follow(hear);
  const add = (name: string) => setting.change(stored => ({ ...stored, [name]: name }));
  const [first, second] = [add('a'), add('b')];
  await first;
  // When "a" is confirmed, "b" is still under way and is laid over the confirmed text before that
  // is shown. Without this, "b" would vanish from view until its own turn.
  expect(Object.keys(setting.read())).toEqual(['a', 'b']);
  const third = add('c');
  expect(Object.keys(setting.read())).toEqual(['a', 'b', 'c']);
  await Promise.all([second, third]);
  expect(Object.keys(setting.read())).toEqual(['a', 'b', 'c']);
  // What was confirmed matched what readers already saw each time, so there was no news to tell.
  expect(hear).not.toHaveBeenCalled();
});

test('what is being typed stays in view while another window starts, or writes without it', async () => {
  const typed = durableSetting('typed', form);
  await typed.change(() => ({ title: 'a' }));
  const hear = vi.fn();
  typed.follow(hear);
  // The new module has not restored yet, and its listeners and changes are apart from those of
  // `typed`.
  const { restoreSettings } = await nextStart();
  // The other window has asked a moment before the first letter was confirmed, and reads it when the second one is typed.
  vi.spyOn(Storage.prototype, 'getItem').mockReturnValueOnce('0');
  const { getAll } = IDBIndex.prototype;
  let second: Promise<void> | undefined;
  vi.spyOn(IDBIndex.prototype, 'getAll').mockImplementationOnce(function (this: IDBIndex, range) {
    // The reading is requested before the second change begins, so it finds the record with "a"
    // while the key-value store already shows "ab".
    const reading = getAll.call(this, range);
    second = typed.change(stored => ({ ...stored, title: 'ab' }));
    return reading;
  });
  await restoreSettings();
  await second;
  // The restoring looks at the stored stamp again before each record. It finds that "a" is not
  // later than that and leaves "ab" alone.
  expect(hear).not.toHaveBeenCalled();

  const third = typed.change(stored => ({ ...stored, title: 'abc' }));
  localStorage.setItem('typed', '{"title":"ab","note":"theirs"}');
  // The browser sends this event only to other windows. The module's own listener runs first and
  // notes the text as theirs, so the follower gets "abc" laid over it, with the note.
  window.dispatchEvent(new StorageEvent('storage', { key: 'typed' }));
  expect(hear).toHaveBeenCalledExactlyOnceWith({ title: 'abc', note: 'theirs' });
  const fourth = typed.change(stored => ({ ...stored, title: 'abcd' }));
  expect(typed.read()).toEqual({ title: 'abcd', note: 'theirs' });
  await Promise.all([third, fourth]);
  expect(typed.read().title).toBe('abcd');
});

test.each([
  ['key-value store', () => vi.spyOn(Storage.prototype, 'setItem')],
  ['database', () => vi.spyOn(IDBObjectStore.prototype, 'put')],
])('what the %s refuses fails with a sentence, and the old value stands', async (store, spy) => {
  const setting = durableSetting(`full ${store}`, form);
  await setting.change(() => ({ title: 'old' }));
  const full = spy().mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await expect(setting.change(() => ({ title: 'new' }))).rejects.toThrow('기기 저장 공간이 부족');
  full.mockRestore();
  // When the database refuses, the new text is already in the key-value store and has to be put
  // back.
  expect(setting.read()).toEqual({ title: 'old' });
  const refusal = setting.change(() => {
    throw new Error('최대 20개까지예요.');
  });
  // An error of the change itself is no DOMException and keeps its own sentence.
  await expect(refusal).rejects.toThrow('최대 20개까지예요.');
});

test('a damaged text gives way to its copy, and without one it lies aside before a change', async () => {
  const copied = durableSetting('copied', form);
  await copied.change(() => ({ title: 'kept' }));
  localStorage.setItem('copied', '{"title":"ke');
  // This reading finds the damage and answers with the empty value, while the search for the copy
  // starts in the background. Hence the polling below.
  expect(copied.read()).toEqual({});
  await expect.poll(() => copied.read()).toEqual({ title: 'kept' });

  localStorage.setItem('alone', '{"title":"on');
  const alone = durableSetting('alone', form);
  // No record exists for this key, so the change starts from the empty value, and the damaged text
  // is set aside in the same transaction.
  await alone.change(stored => ({ ...stored, note: 'new' }));
  expect(alone.read()).toEqual({ note: 'new' });
  expect([await isAside('alone'), await isAside('never')]).toEqual([true, false]);
});
