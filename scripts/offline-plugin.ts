import { createHash } from 'node:crypto';
import { appendFileSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { dirname, extname, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type Plugin } from 'vite';

const WORKER = 'sw.js';
const FILE_LIST = 'vendor/precache.json';

/** Speech models and their runtime come when they are first used; dot files are not served. */
const leftOut = /(^|\/)(\.|models\/|onnx\/|parts\/ai-worker-)|\.map$/;

/** When a file is fetched, by its ending: first the code, then the pages that name it. The films come last. */
const turns: Partial<Record<string, number>> = { '.js': 0, '.css': 0, '.html': 1, '.mp4': 3 };
const turnOf = (path: string) => turns[extname(path)] ?? 2;

/** Adds the worker that lets the studio open without a network, and the list of files that it keeps. */
export function offlinePlugin(): Plugin {
  return {
    name: 'offline-worker',
    apply: 'build',
    writeBundle: {
      order: 'post',
      sequential: true,
      async handler({ dir }) {
        if (!dir) throw new Error('The offline worker needs a build that is written to a folder.');
        const list = JSON.stringify(filesToKeep(dir));
        mkdirSync(dirname(join(dir, FILE_LIST)), { recursive: true });
        writeFileSync(join(dir, FILE_LIST), list);
        await buildWorker(dir);
        // Browsers install a worker again only when its own bytes have changed.
        appendFileSync(join(dir, WORKER), `// ${createHash('sha256').update(list).digest('hex')}\n`);
      },
    },
  };
}

/** Paths from the root of the build, in the order in which they are to be fetched. */
function filesToKeep(folder: string): string[] {
  const paths = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)).split(sep).join('/'))
    .filter(path => path !== WORKER && path !== FILE_LIST && !leftOut.test(path))
    .sort((a, b) => turnOf(a) - turnOf(b) || (a < b ? -1 : 1));
  return paths.flatMap(path => (path === 'index.html' ? ['./', path] : path));
}

async function buildWorker(outDir: string): Promise<void> {
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      outDir,
      emptyOutDir: false,
      rolldownOptions: {
        input: fileURLToPath(new URL('../src/shell/offline/sw.ts', import.meta.url)),
        output: { format: 'iife', entryFileNames: WORKER },
      },
    },
  });
}
