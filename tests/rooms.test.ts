import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

/** The house from its floor up. What a room imports lies in a lower row; `model` and `shared` also know each other. */
const floors = [
  ['model', 'shared'],
  ['bridge'],
  ['speech', 'language', 'timeline'],
  ['copy'],
  ['render'],
  ['trimmer', 'audio', 'planning'],
  ['editor'],
  ['workflow', 'batch', 'ranking', 'discovery', 'library', 'creator', 'account', 'script'],
  ['shell'],
];
const floorOf = (room: string) => floors.findIndex(rooms => rooms.includes(room));

test('an import points down, or stays in its room', () => {
  const wrong: string[] = [];
  for (const file of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
    const [room = '', name] = file.split(/[\\/]/);
    if (!name || !file.endsWith('.ts')) continue;
    expect(floorOf(room), `${file} is in no room of the house`).toBeGreaterThanOrEqual(0);
    const imports = readFileSync(`src/${file}`, 'utf8').matchAll(
      /^(?:import|export|\}) [^;]*?from '(?:\.\.\/)+([^'/]+)\//gm,
    );
    for (const [, other = ''] of imports) {
      const isBelow = floorOf(other) < floorOf(room) || (floorOf(room) === 0 && floorOf(other) === 0);
      if (other !== room && other !== 'simulator' && !isBelow) wrong.push(`${file} imports from ${other}/`);
    }
  }
  expect(wrong).toEqual([]);
});
