/*
 * Opens the door of each room once, before any test is defined, and compares what the entries in
 * `rooms` promise with what the loaded rooms hold.
 */
import { expect, test } from 'vitest';
import type { Hook } from '../shared/hooks';
import { generalRows } from './actions';
import { rooms } from './rooms';

const loaded = await Promise.all(rooms.map(async ({ entry, open }) => ({ entry, room: await open() })));
/**
 * `generalRows` belong to no room but share the page with them, so they are checked for double
 * claims as well.
 */
const tables = [generalRows, ...loaded.map(({ room }) => room)];

const nameOf = ({ attribute, word }: Hook) => (word === undefined ? attribute : `${attribute}="${word}"`);

test('no hook, form, field or route is claimed twice', () => {
  // A prefix keeps kinds apart: a field may stand once under `input` and once under `change`.
  const claims = [
    ...tables.flatMap(({ clicks = [], forms = [], inputs = [], changes = [] }) => [
      ...clicks.map(nameOf),
      ...forms.map(({ form }) => `submit #${form}`),
      ...inputs.map(({ field }) => `input ${field}`),
      ...changes.map(({ field }) => `change ${field}`),
    ]),
    ...rooms.flatMap(({ entry }) => entry.routes ?? []),
  ];
  // A row without a word takes every word of its attribute.
  const isTaken = (claim: string, index: number) =>
    claims.some((other, at) => at !== index && (other === claim || claim.startsWith(`${other}="`)));
  // With `data-x` and `data-x="a"` both claimed, the second is listed, as it starts with
  // `data-x="`.
  expect(claims.filter(isTaken)).toEqual([]);
});

test('each room has the pages and the rows that its entry promises', () => {
  for (const { entry, room } of loaded) {
    // Pages must match the routes exactly, whereas a room may have more click rows than its entry
    // names.
    expect(Object.keys(room.pages ?? {}).sort()).toEqual((entry.routes ?? []).toSorted());
    expect((room.clicks ?? []).map(nameOf)).toEqual(expect.arrayContaining((entry.hooks ?? []).map(nameOf)));
  }
});
