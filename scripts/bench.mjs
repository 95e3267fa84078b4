// Measures the figures of docs/performance.md on this machine.
import { installPackages, provideChromium } from './ready.mjs';

installPackages();
provideChromium();
/**
 * Imported here and not at the top, where it would be resolved before `installPackages` has run.
 */
const { startVitest } = await import('vitest/node');

/** @type {import('vitest/reporters').Reporter} */
const figures = {
  // No other reporter is named, so these two handlers print what the benchmarks log and the errors
  // of failed ones.
  onUserConsoleLog: ({ content }) => console.log(content.trimEnd()),
  onTestCaseResult(test) {
    const { errors = [] } = test.result();
    for (const error of errors) console.error(`${test.name}: ${error.message}`);
  },
};
const vitest = await startVitest('test', [], { run: true, project: ['bench', 'app bench'], reporters: [figures] });
await vitest.close();
