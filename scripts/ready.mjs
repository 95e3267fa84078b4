import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { findChromium, isExecutable } from './chromium.mjs';

const installed = 'node_modules/.installed-lock';

/** Installs the packages of the lock file, unless exactly these are there. */
export function installPackages() {
  const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
  if (read(installed) === wanted) return;
  console.log('Installing packages …');
  // The studio is built with development packages, also where NODE_ENV asks to leave them out.
  run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund']);
  writeFileSync(installed, wanted);
}

/** Sees to a browser for the tests. Where there is none, it comes from Debian's packages or from those who make Playwright. */
export function provideChromium() {
  const { CHROMIUM } = process.env;
  if (CHROMIUM && !isExecutable(CHROMIUM)) {
    throw new Error(`The environment variable CHROMIUM names "${CHROMIUM}", where no program is.`);
  }
  if (findChromium()) return;
  if (process.platform === 'linux' && process.getuid?.() === 0 && read('/etc/debian_version')) {
    console.log('Installing Chromium …');
    try {
      run('apt-get', ['update', '-q']);
      // The font is for screenshots; tests bring their own.
      run('apt-get', ['install', '-y', '-q', 'chromium', 'fonts-noto-color-emoji']);
    } catch {
      // It has said why itself, and there is another way.
    }
    if (findChromium()) return;
  }
  try {
    // It fetches nothing that is there already.
    run('npx', ['playwright', 'install', 'chromium']);
  } catch (cause) {
    const message =
      'The tests need Chromium or Chrome: install it, or name its program in the environment variable CHROMIUM.';
    throw new Error(message, { cause });
  }
}

/**
 * Runs a program to its end and shows what it prints.
 *
 * @param {string} program
 * @param {string[]} options
 */
export function run(program, options) {
  execFileSync(program, options, { stdio: ['ignore', 'inherit', 'inherit'], shell: process.platform === 'win32' });
}

/** @param {string} path */
function read(path) {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return undefined;
  }
}
