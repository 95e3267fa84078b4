import { readdirSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';
import { type ESTree, parseSync, Visitor } from 'vite';
import { expect, test } from 'vitest';

// The order of rooms and folders, and the list of what they store. Circles among single files, also those made of types,
// are Biome's to find.

/** The house from its floor up. What a room imports lies in a lower row; `model` and `shared` also know each other. */
const floors = [
  ['model', 'shared'],
  ['bridge'],
  ['dialogs'],
  ['speech', 'language', 'timeline', 'catalog'],
  ['copy'],
  ['render', 'recommend'],
  ['trimmer', 'audio', 'planning'],
  ['rights'],
  ['editor'],
  ['workflow', 'batch', 'ranking', 'discovery', 'library', 'creator', 'account', 'script'],
  ['shell'],
];

/** One file's use of another; both are paths from the project's root. */
interface Import {
  from: string;
  to: string;
}

const roomOf = (path: string) => /^src\/([^/]+)\//.exec(path)?.[1];
const floorOf = (path: string) => floors.findIndex(rooms => rooms.includes(roomOf(path) ?? ''));
const isForTests = (path: string) => /(\.test|\.bench|\/testing)(\.ts)?$/.test(path) || !path.startsWith('src/');
const told = ({ from, to }: Import) => `${from} imports ${to}`;

/** Every file of the project that `from` names: for its values, types or effects, at once or later, or as a worker. */
function importsOf(from: string): Import[] {
  const code = readFileSync(from, 'utf8');
  const named: (ESTree.Node | null | undefined)[] = [];
  const take = ({ source }: { source: ESTree.Node | null }) => void named.push(source);
  new Visitor({
    ImportDeclaration: take,
    ImportExpression: take,
    TSImportType: take,
    ExportAllDeclaration: take,
    ExportNamedDeclaration: take,
    NewExpression({ arguments: [address, base] }) {
      if (base && code.slice(base.start, base.end) === 'import.meta.url') named.push(address);
    },
  }).visit(parseSync(from, code).program);
  return named
    .map(node => (node ? code.slice(node.start + 1, node.end - 1) : ''))
    .filter(path => path.startsWith('.'))
    .map(path => ({ from, to: posix.join(posix.dirname(from), path) }));
}

/** The shortest row of imports that leads from one folder to another, if there is any. */
function wayBetween(start: string, goal: string, steps: Import[]): Import[] | undefined {
  const ways = new Map<string, Import[]>([[start, []]]);
  for (const [folder, way] of ways) {
    for (const step of steps) {
      const next = posix.dirname(step.to);
      if (posix.dirname(step.from) === folder && !ways.has(next)) ways.set(next, [...way, step]);
    }
  }
  return ways.get(goal);
}

const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .map(file => `src/${file.replaceAll('\\', '/')}`)
  .filter(file => file.endsWith('.ts') && !file.endsWith('.d.ts'));
const imports = files.flatMap(importsOf);
const shipped = imports.filter(({ from }) => !isForTests(from));

test('every file lies in a room of the house', () => {
  expect(files.filter(file => floorOf(file) < 0)).toEqual([]);
});

test('an import points down, or stays in its room', () => {
  const isInOrder = ({ from, to }: Import) =>
    roomOf(to) === roomOf(from) || floorOf(to) < floorOf(from) || floorOf(to) === 0;
  // A test may borrow a style sheet or a sample from any room.
  const isBorrowed = ({ from, to }: Import) => isForTests(from) && /\.(css|webm|mp3|mp4)\b/.test(to);
  expect(imports.filter(step => !isInOrder(step) && !isBorrowed(step)).map(told)).toEqual([]);
});

test('what is shipped imports nothing of the tests or the simulator', () => {
  expect(shipped.filter(({ to }) => isForTests(to)).map(told)).toEqual([]);
});

// A test may open its whole room, wherever in it it lies, so only what is shipped counts.
test("the folders of a room, the room's own among them, import in one direction", () => {
  const steps = shipped.filter(
    ({ from, to }) => roomOf(from) === roomOf(to) && posix.dirname(from) !== posix.dirname(to),
  );
  const circles = new Map<string, string[]>();
  for (const step of steps) {
    const back = wayBetween(posix.dirname(step.to), posix.dirname(step.from), steps);
    if (!back) continue;
    const circle = [step, ...back];
    const folders = circle.map(({ from }) => posix.dirname(from));
    circles.set(folders.sort().join(' and '), circle.map(told));
  }
  expect(Object.fromEntries(circles)).toEqual({});
});

test('a file says so in its first line when no screen calls it, and only then', () => {
  const isIdle = (file: string) => readFileSync(file, 'utf8').startsWith('// No screen calls this yet.');
  const called = new Set(shipped.filter(({ from }) => !isIdle(from)).map(({ to }) => to.replace(/(\.ts)?$/, '.ts')));
  for (const entry of ['src/shell/app.ts', 'src/shell/offline/sw.ts']) called.add(entry);
  const code = files.filter(file => !isForTests(file) && file !== 'src/shared/bench.ts');
  expect(code.filter(file => called.has(file) === isIdle(file))).toEqual([]);
});

test('whatever is stored on the device stands in the table of the architecture page, with its owner', () => {
  const names =
    /(?:onDeviceDatabase|openDB|durableSetting|durableRecords)(?:<.*?>)?\(\s*['`]([^'`$]+)|\w*(?:KEY|PREFIX)\w* = '([^']+)/g;
  const rows = readFileSync('docs/architecture.md', 'utf8').split('\n');
  const stored = files
    .filter(file => !isForTests(file))
    .flatMap(file => [...readFileSync(file, 'utf8').matchAll(names)].map(([, opened, key]) => [opened ?? key, file]));
  expect(stored.length).toBeGreaterThan(30);
  const isListed = ([name, file]: (string | undefined)[]) =>
    rows.some(row => row.includes(`\`${name}`) && row.includes(`\`${file?.slice(4, -3)}\``));
  expect(stored.filter(entry => !isListed(entry))).toEqual([]);
});
