// Opens the studio, straight after a clone. With `--phone` it opens inside the simulated phone.
import { cp } from 'node:fs/promises';
import { fetchModels } from './models.mjs';
import { installPackages } from './ready.mjs';

installPackages();
const { build, createServer, preview } = await import('vite');

const server = process.argv.includes('--phone') ? await openPhone() : await openStudio();
console.log(`\nThe studio is open at ${server.resolvedUrls?.local[0]}${server.page}\n`);

try {
  await fetchModels();
  // The studio that is open was built without them.
  if (!server.page) await cp('public/models', 'dist/models', { recursive: true });
} catch (error) {
  console.warn('Speech recognition has to wait for its models.', error instanceof Error ? error.message : error);
}

async function openStudio() {
  await build({ logLevel: 'warn' });
  return Object.assign(await preview(), { page: '' });
}

async function openPhone() {
  const server = await createServer({ mode: 'phone' });
  return Object.assign(await server.listen(), { page: 'simulator/phone/phone.html' });
}
