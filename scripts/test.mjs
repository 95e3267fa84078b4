// Checks everything: types, style, the build and all tests. The last line says how many passed and failed.
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { installPackages, provideChromium, run } from './ready.mjs';

const report = '.cache/tests.json';

/** @type {unknown} */
let failure;
rmSync(report, { force: true });
try {
  installPackages();
  provideChromium();
  run('npx', ['tsc', '--noEmit']);
  run('npx', ['biome', 'check', '--error-on-warnings']);
  run('npx', ['vitest', 'run', '--project=!*bench', '--reporter=default', '--reporter=json', `--outputFile=${report}`]);
} catch (error) {
  failure = error;
  // A program that failed has said why itself.
  if (error instanceof Error && !('status' in error)) console.error(error.message);
}

const { passed, failed } = tally();
console.log(`${passed} passed, ${failure ? Math.max(failed, 1) : failed} failed`);
process.exitCode = failure ? 1 : 0;

/** What the test run wrote down; nothing when it never came that far. */
function tally() {
  if (!existsSync(report)) return { passed: 0, failed: 0 };
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
  return { passed: numPassedTests, failed: numFailedTests };
}
