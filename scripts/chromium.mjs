import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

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
 * Switches for every browser that a test starts. It reaches this machine alone, and not the ports 5190 and 5191, where
 * the stand-ins of a running `npm start -- --simulated` would answer: a test starts its own on free ports. A request
 * that a test intercepts is answered before its host is looked up. The first rule that fits holds.
 */
export const TEST_SWITCHES = [
  '--no-proxy-server',
  `--host-resolver-rules=${[
    'MAP *:5190 ~NOTFOUND',
    'MAP *:5191 ~NOTFOUND',
    'MAP 127.0.0.1 127.0.0.1',
    'MAP localhost localhost',
    'MAP * ~NOTFOUND',
  ].join(',')}`,
];
