import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, preview } from 'vite';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  interface ProvidedContext {
    /** Address of the built studio. */
    studio: string;
    /** The folder that it was built into. */
    build: string;
  }
}

/** Builds the studio as it ships and serves it to the tests that use it as a creator would. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  // Each run has a folder of its own, so that it pulls no files from under another run or an open studio.
  const outDir = mkdtempSync(join(tmpdir(), 'studio-build-'));
  // The test runner calls itself a test, and the build would believe it.
  const { NODE_ENV } = process.env;
  process.env.NODE_ENV = 'production';
  await build({ build: { outDir, emptyOutDir: true }, logLevel: 'warn' });
  process.env.NODE_ENV = NODE_ENV;
  const server = await preview({ build: { outDir }, preview: { port: 0, host: '127.0.0.1' }, logLevel: 'warn' });
  const address = server.httpServer.address();
  if (!address || typeof address === 'string') throw new Error('The studio has no address.');
  project.provide('studio', `http://127.0.0.1:${address.port}/`);
  project.provide('build', outDir);
  return async () => {
    await server.close();
    rmSync(outDir, { recursive: true, force: true });
  };
}
