import { accessSync, constants } from 'node:fs';
import { posix, win32 } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Where the browser is: the path in `CHROMIUM`, else Chromium or Chrome where this system keeps them. */
export function findChromium() {
  return process.env.CHROMIUM || chromiumPlaces(process.platform, process.env).find(isExecutable);
}

/**
 * The paths that Chromium or Chrome may have: on the PATH first, then where Windows and macOS install programs.
 *
 * @param {string} platform
 * @param {Record<string, string | undefined>} environment
 */
export function chromiumPlaces(platform, environment) {
  const { HOME, LOCALAPPDATA, PATH = '', ProgramFiles, 'ProgramFiles(x86)': olderPrograms } = environment;
  const { delimiter, join } = platform === 'win32' ? win32 : posix;
  const onPath = PATH.split(delimiter);
  const linux = {
    folders: onPath,
    programs: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'],
  };
  const windows = [
    { folders: onPath, programs: ['chromium.exe', 'chrome.exe'] },
    {
      folders: [ProgramFiles, olderPrograms, LOCALAPPDATA],
      programs: ['Google/Chrome/Application/chrome.exe', 'Chromium/Application/chrome.exe'],
    },
  ];
  const mac = {
    folders: ['/Applications', `${HOME}/Applications`],
    programs: ['Google Chrome.app/Contents/MacOS/Google Chrome', 'Chromium.app/Contents/MacOS/Chromium'],
  };
  const places = platform === 'win32' ? windows : platform === 'darwin' ? [linux, mac] : [linux];
  return places.flatMap(({ folders, programs }) =>
    folders.flatMap(folder => (folder ? programs.map(program => join(folder, program)) : [])),
  );
}

/** @param {string} path */
export function isExecutable(path) {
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
  const executablePath = findChromium();
  // The first that fits holds.
  const rules = [
    'MAP *:5190 ~NOTFOUND',
    'MAP *:5191 ~NOTFOUND',
    'MAP 127.0.0.1 127.0.0.1',
    'MAP localhost localhost',
    'MAP * ~NOTFOUND',
  ];
  return {
    // Without a path, Playwright starts the whole browser that it has fetched itself.
    ...(executablePath ? { executablePath } : { channel: 'chromium' }),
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
