// Opens the studio, straight after a clone. With `--simulated` its servers are stand-ins on this machine; with `--phone`
// they are too, and it opens inside the simulated phone. `--port` chooses another port than the usual one.
import { rmSync } from 'node:fs';
import { cp, mkdir } from 'node:fs/promises';
import { parseArgs } from 'node:util';
import { fetchModels } from './models.mjs';
import { installPackages } from './ready.mjs';

const { phone: inPhone, simulated, port } = readOptions();
try {
  installPackages();
} catch {
  // npm has said why itself.
  process.exit(1);
}
const { build, createServer, preview, runnerImport } = await import('vite');

const isSimulated = inPhone || simulated;
/** The browser keeps the projects of each port apart: the studio never moves to another by itself. */
const place = { ...(port && { port }), strictPort: true };
const mode = isSimulated ? 'simulated' : 'production';
// A build that knows the stand-ins must never lie where the one that ships is looked for, nor any build where that of
// another studio is open: it would replace its files.
const usualDir = isSimulated ? '.cache/simulated' : 'dist';
const outDir = port ? `.cache/${mode}-${port}` : usualDir;
// Loading the stand-ins would set this to "development", and the build would believe it.
if (!inPhone) process.env.NODE_ENV ??= 'production';

if (isSimulated) await openStandIns();
const address = await (inPhone ? openPhone() : openStudio()).catch(error => {
  const [message, taken] = /Port (\d+) is already in use/.exec(error.message) ?? [];
  if (!message) throw error;
  const again = ['npm start --', inPhone && '--phone', simulated && '--simulated', `--port ${Number(taken) + 1}`];
  console.error(
    `${message}: end the program that uses it, or choose another port with "${again.filter(Boolean).join(' ')}", where the browser has other projects.`,
  );
  process.exit(1);
});
console.log(`\nThe studio is open at ${address}\n`);

try {
  await fetchModels({
    async onModel(repository) {
      // The studio that is open was built without it.
      if (inPhone) return;
      const missing = { recursive: true, force: false };
      await cp(`public/models/${repository}`, `${outDir}/models/${repository}`, missing);
    },
  });
} catch (error) {
  const { message, cause } = error instanceof Error ? error : new Error(String(error));
  const reason = cause instanceof Error ? `${message}: ${cause.message}` : message;
  console.warn(`Speech recognition has to wait for its models, which the next start asks for again (${reason}).`);
}

function readOptions() {
  const options = /** @type {const} */ ({
    phone: { type: 'boolean', default: false },
    simulated: { type: 'boolean', default: false },
    port: { type: 'string' },
  });
  try {
    const { port, ...choices } = parseArgs({ options }).values;
    const number = port === undefined ? undefined : Number(port);
    if (number === undefined || (Number.isInteger(number) && number > 0 && number < 65536))
      return { ...choices, port: number };
    throw new Error(`"${port}" is no port`);
  } catch (error) {
    // npm keeps them to itself unless two dashes stand before them.
    console.error(`${error instanceof Error && error.message}. Write options like this: npm start -- --port 5174`);
    process.exit(1);
  }
}

async function openStandIns() {
  /** @type {typeof import('../simulator/server/stand-ins.ts')} */
  const { startStandIns, PORTS } = await load('./simulator/server/stand-ins.ts');
  const { catalog, account } = await startStandIns({ ports: PORTS }).catch(error => {
    console.error(error.message);
    process.exit(1);
  });
  console.log(`Stand-in servers: catalog and studio at ${catalog.url}, account at ${account.url}`);
}

async function openStudio() {
  const open = () => preview({ mode, build: { outDir }, preview: place });
  await mkdir(outDir, { recursive: true });
  // The port is held while the studio is built, so that whoever starts a second one there is told before it builds. A page
  // from before finds nothing there and goes on with its kept files.
  const held = await open();
  held.httpServer.removeAllListeners('request').on('request', ({ socket }) => socket.destroy());
  if (port) removeAtExit(outDir);
  await build({ mode, build: { outDir }, logLevel: 'warn' });
  await held.close();
  return (await open()).resolvedUrls?.local[0];
}

/**
 * With the models, each build takes 200 MB.
 *
 * @param {string} folder
 */
function removeAtExit(folder) {
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  process.on('SIGINT', () => process.exit(130));
}

async function openPhone() {
  /** @type {typeof import('../simulator/phone/vite-plugin.ts')} */
  const { phonePlugin } = await load('./simulator/phone/vite-plugin.ts');
  const server = await createServer({ mode, plugins: [phonePlugin()], server: place });
  await server.listen();
  return `${server.resolvedUrls?.local[0]}simulator/phone/phone.html`;
}

/**
 * A module in TypeScript, which Node 20 can't run by itself.
 *
 * @param {string} path
 */
async function load(path) {
  return (await runnerImport(path)).module;
}
