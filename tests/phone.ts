import type { BrowserContext } from 'playwright';
import { build, type Rolldown } from 'vite';

/** Every page that the visitor opens from now on stands in the simulated phone, which it knows as `window.phone`. */
export async function putIntoPhone(visitor: BrowserContext): Promise<void> {
  const lib = { entry: 'simulator/phone/install.ts', name: 'simulatedPhone', formats: ['iife' as const] };
  const built = await build({ configFile: false, publicDir: false, logLevel: 'silent', build: { lib, write: false } });
  const code = (built as Rolldown.RolldownOutput[])[0]?.output[0].code;
  await visitor.addInitScript(`${code}\nwindow.phone = simulatedPhone.installPhone({ storage: 'visitor' });`);
}
