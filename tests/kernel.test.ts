/*
 * Fails as soon as the stored kernel module differs by a single character from a fresh compile.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { compileKernel, kernelModule } from '../scripts/kernel.mjs';

test('the signal kernel in the studio is the one that its source describes', async () => {
  expect(readFileSync(kernelModule, 'utf8'), 'Run `node scripts/kernel.mjs`.').toBe(await compileKernel());
});
