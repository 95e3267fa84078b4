/*
 * Checks how the template catalogue loads, falls back, validates new entries and shares them
 * between windows. Every simulated window is its own module instance with its own list in memory,
 * while local storage and the IndexedDB database are common to all of them. Stored data therefore
 * has to be seeded before a window opens, as the first two tests do.
 */
import { openDB } from 'idb';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { forgetSettings } from '../shared/testing';

const KEY = 'kovimbra-custom-templates-v1';
const colors = { background: '#ABCDEF', foreground: '#ffffff', accent: '#b8f17f' };
const stored = () => JSON.parse(localStorage.getItem(KEY) ?? '[]') as { id: string }[];
const template = (id: string, layout: object = colors, name = '내 것') => ({ id, name, layout });

let windows = 0;

/** The catalogue as a window has it that opens now: another address is another module. */
function openWindow(): Promise<typeof import('./templates')> {
  windows += 1;
  // The counter is never reset between tests, so no test gets a module whose list an earlier one
  // has filled.
  return import(/* @vite-ignore */ `./templates.ts?window=${windows}`);
}

beforeEach(forgetSettings);
// The storage test replaces `setItem` on the shared prototype; left in place, it would make every
// later write fail.
afterEach(() => vi.restoreAllMocks());

test('every style has a template, and the own ones stand before the graphic ones', async () => {
  // Only "custom-1" survives. The others each break one rule: a colour that isn't hexadecimal, an
  // empty name, an id without "custom-", and no object at all. Hence 14 built-in templates + 1 =
  // 15 below.
  localStorage.setItem(
    KEY,
    JSON.stringify([
      template('custom-1', { ...colors, kind: 'graphic' }),
      template('custom-2', { ...colors, accent: 'red' }),
      template('custom-3', colors, ''),
      template('kinetic-2'),
      null,
    ]),
  );
  const { captionPreset, orderedTemplates } = await openWindow();
  const ids = [undefined, '', 'custom-lost', 'impact', 'comment', 'minimal'].map(style => captionPreset(style).id);
  expect(ids).toEqual(['kinetic', 'kinetic', 'kinetic', 'kinetic', 'fieldnote', 'frame']);
  const order = orderedTemplates().map(({ id }) => id);
  expect(order).toHaveLength(15);
  expect(order.slice(6, 9)).toEqual(['layout-paper', 'custom-1', 'kinetic']);
});

test('a damaged list leaves the built-in templates', async () => {
  localStorage.setItem(KEY, '{');
  expect((await openWindow()).captionPresets).toHaveLength(14);
});

test('a new template is stored before it is listed, beside those of other windows', async () => {
  const one = await openWindow();
  const other = await openWindow();
  // Once trimmed, the name has 39 + 2 = 41 code units. A cut at 40 would leave half of the emoji's
  // surrogate pair, so the whole emoji has to go.
  const first = await one.createCustomTemplate({ name: ` ${'가'.repeat(39)}😱 `, ...colors });
  expect(first.name).toBe('가'.repeat(39));
  expect(first.layout).toEqual({ kind: 'plain', ...colors });
  // This window opened before the first template existed, so it must merge the stored list instead
  // of writing its own over it.
  const second = await other.createCustomTemplate({ name: '둘째', ...colors });
  expect(stored().map(({ id }) => id)).toEqual([first.id, second.id]);
  expect(other.captionPreset(first.id).name).toBe(first.name);

  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await expect(one.createCustomTemplate({ name: '셋째', ...colors })).rejects.toThrow('기기 저장 공간이 부족');
  expect(one.captionPresets.some(({ name }) => name === '셋째')).toBe(false);
});

test('a template is there once when another window stores the list with it first, even where it is the 20th', async () => {
  const { createCustomTemplate } = await openWindow();
  const create = (name: string) => createCustomTemplate({ name, ...colors });
  await Promise.all(Array.from({ length: 18 }, (_, index) => create(`${index}`)));
  const database = await openDB('kovimbra-settings');
  onTestFinished(() => database.close());
  const red = create('빨간 틀');
  // The other window has read the new list in the key-value store, and its transaction comes before this one's.
  const theirs = JSON.stringify([...stored(), template('custom-blue')]);
  // Their list already holds the red template: 18 + red + blue = 20. Adding red again would
  // duplicate it or hit the limit.
  await Promise.all([red, database.put('records', { key: KEY, text: theirs, stamp: Date.now() + 1000 })]);
  expect(
    stored()
      .map(({ id }) => id)
      .slice(18),
  ).toEqual([(await red).id, 'custom-blue']);
});

test('a form with a fault gets its sentence, and the 21st template too', async () => {
  const { createCustomTemplate } = await openWindow();
  const create = (values: object = {}) => createCustomTemplate({ name: '하나', ...colors, ...values });
  await expect(create({ name: ' ' })).rejects.toThrow('템플릿 이름을 입력해주세요.');
  await expect(create({ accent: '#abc' })).rejects.toThrow('올바른 색상을 선택해주세요.');
  // Equal names are allowed, and the two refused forms above haven't used up a place.
  await Promise.all(Array.from({ length: 20 }, () => create()));
  await expect(create()).rejects.toThrow('최대 20개');
  expect(stored()).toHaveLength(20);
});

test('a project brings back its own template, and a style without one is known to be missing', async () => {
  const { addCarriedTemplate, captionPreset, isTemplateMissing, ownTemplate } = await openWindow();
  const red = template('custom-red');
  expect(isTemplateMissing(red.id)).toBe(true);
  addCarriedTemplate({ template: red });
  expect([isTemplateMissing(red.id), captionPreset(red.id).name, ownTemplate(red.id)?.id]).toEqual([
    false,
    '내 것',
    red.id,
  ]);
  // "impact" falls back to "kinetic" just as a lost id does, yet it doesn't count as missing.
  expect([isTemplateMissing('impact'), ownTemplate('ticket')]).toEqual([false, undefined]);
});
