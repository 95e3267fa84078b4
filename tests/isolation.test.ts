import { expect, onTestFinished, test } from 'vitest';
import { PORTS, startStandIns } from '../simulator/server/stand-ins';
import { newDevice, newVisitor } from './app';

test.each([
  { kind: 'visitor', open: () => newVisitor() },
  { kind: 'device', open: () => newDevice() },
])(
  'a $kind reaches the stand-ins of its test, but neither those of a running studio nor another host',
  async ({ open }) => {
    const { catalog, close } = await startStandIns();
    // Registered before the browser opens, so the servers close even if a later step fails.
    onTestFinished(close);
    const browser = await open();
    const visit = async (address: string) => (await browser.newPage()).goto(address);

    expect((await visit(`${catalog.url}/api/catalog/status`))?.ok()).toBe(true);
    // Each port yields two addresses, by number and by name, since a rule could cover one and miss
    // the other.
    const studios = Object.values(PORTS).flatMap(port => [`127.0.0.1:${port}`, `localhost:${port}`]);
    // Without the rules these hosts need no name server, and would answer or refuse.
    for (const host of [...studios, '127.0.0.2', 'elsewhere.localhost']) {
      await expect(visit(`http://${host}/`)).rejects.toThrow('ERR_NAME_NOT_RESOLVED');
    }
  },
);
