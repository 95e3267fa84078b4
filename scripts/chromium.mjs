import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** Where Chromium is: the path in `CHROMIUM`, else the first on the PATH. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.flatMap(folder => names.map(name => join(folder, name))).find(isExecutable);
}

/** @param {string} path */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/**
 * How every test starts its browser, so that it finds the same on each machine: no font but those that the project
 * brings, file names in any script, English and Korean time.
 *
 * It reaches this machine alone, and not the ports 5190 and 5191, where the stand-ins of a running
 * `npm start -- --simulated` would answer: a test starts its own on free ports. A request that a test intercepts is
 * answered before its host is looked up.
 *
 * @param {string[]} switches Those that only some tests need.
 */
export function testBrowser(...switches) {
  // The first that fits holds.
  const rules = [
    'MAP *:5190 ~NOTFOUND',
    'MAP *:5191 ~NOTFOUND',
    'MAP 127.0.0.1 127.0.0.1',
    'MAP localhost localhost',
    'MAP * ~NOTFOUND',
  ];
  return {
    executablePath: findChromium(),
    args: ['--no-proxy-server', `--host-resolver-rules=${rules.join(',')}`, ...switches],
    env: {
      ...process.env,
      FONTCONFIG_FILE: fileURLToPath(new URL('../tests/fonts.conf', import.meta.url)),
      LANGUAGE: '',
      LC_ALL: 'C.UTF-8',
      TZ: 'Asia/Seoul',
    },
  };
}
