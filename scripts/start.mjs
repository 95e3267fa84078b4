// Opens the studio, straight after a clone. With `--phone` it opens inside the simulated phone.
import { installPackages } from './ready.mjs';

installPackages();
const { build, createServer, preview } = await import('vite');

const server = process.argv.includes('--phone') ? await openPhone() : await openStudio();
console.log(`\nThe studio is open at ${server.resolvedUrls?.local[0]}${server.page}\n`);

async function openStudio() {
  await build({ logLevel: 'warn' });
  return Object.assign(await preview(), { page: '' });
}

async function openPhone() {
  const server = await createServer({ mode: 'phone' });
  return Object.assign(await server.listen(), { page: 'simulator/phone/phone.html' });
}
