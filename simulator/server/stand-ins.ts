import { type VideoSite, videoSite } from '../site/site';
import { accountStandIns } from './account';
import { catalogServer } from './catalog';
import { type Routes, type RunningServer, startServer } from './server';
import { studioServer } from './studio';

/**
 * Every stand-in, under the server that answers for it. A new one is one line here: anything that has `routes`.
 * `npm start` loads this file once through Vite, so a stand-in imports what it needs at its top, never with `import()`.
 */
const standIns = (site: VideoSite) => ({
  catalog: {
    dataset: catalogServer(site),
    studio: studioServer(),
  },
  account: accountStandIns(),
});

type Table = ReturnType<typeof standIns>;

/** The ports at which `.env.simulated` tells the studio to look. */
export const PORTS: Record<keyof Table, number> = { catalog: 5190, account: 5191 };

/** Each server has its address, its faults and its stand-ins by name: `catalog.url`, `catalog.studio.started`. */
type StandIns = { [Name in keyof Table]: RunningServer & Table[Name] } & { close(): Promise<void> };

interface StandInOptions {
  site?: VideoSite;
  /** A server without a port takes any free one, as tests want it. */
  ports?: Partial<typeof PORTS>;
}

/** Starts all stand-in servers, or none. */
export async function startStandIns({ site = videoSite(), ports = {} }: StandInOptions = {}): Promise<StandIns> {
  const running: RunningServer[] = [];
  const close = async () => void (await Promise.all(running.map(server => server.close())));

  async function serve<Parts extends Record<string, { routes: Routes }>>(parts: Parts, port: number | undefined) {
    const routes: Routes = Object.assign({}, ...Object.values(parts).map(part => part.routes));
    const server = await startServer({ port, routes });
    running.push(server);
    return { ...parts, ...server };
  }

  const table = standIns(site);
  try {
    const catalog = await serve(table.catalog, ports.catalog);
    const account = await serve(table.account, ports.account);
    return { catalog, account, close };
  } catch (error) {
    await close();
    throw error;
  }
}
