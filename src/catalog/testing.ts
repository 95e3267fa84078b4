import { onTestFinished, vi } from 'vitest';
import { catalogServer } from '../../simulator/server/catalog';
import { publicPage } from '../../simulator/site/public-pages';
import { type VideoSite, videoSite } from '../../simulator/site/site';
import type { CatalogVideo } from '../model/catalog-video';
import { DEFAULT_CATALOG_SERVER } from '../shared/server-address';
import { forgetSettings } from '../shared/testing';
import { applyCatalog } from './catalog-store';

// Nothing here loads the bridge, so that a test can put its phone in place first.

/** A record whose id is the name, filled up to eleven characters. */
export const video = (name: string, fields: Partial<CatalogVideo> = {}): CatalogVideo => ({
  id: name.padEnd(11, '_'),
  ...fields,
});

export const namesOf = (videos: readonly CatalogVideo[]): string[] => videos.map(({ id }) => id.replace(/_+$/, ''));

/** A device that holds these records and nothing else. */
export async function deviceWith(videos: readonly CatalogVideo[] = []): Promise<void> {
  await forgetSettings();
  await applyCatalog(videos, { cursor: 0 }, { reset: true });
}

type StandIn = ReturnType<typeof catalogServer>;

/** Takes the place of the network for one test. Only the site and the servers that are started answer. */
export function network(site: VideoSite = videoSite({ size: 0 })) {
  const servers = new Map<string, Pick<StandIn, 'routes'>>();
  const asked: URL[] = [];
  const fetching = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async (address, { method = 'GET', body, signal } = {}) => {
      const url = new URL(String(address));
      asked.push(url);
      if (url.hostname.endsWith('youtube.com')) {
        const page = publicPage(site, url.href);
        return new Response(page.body, { status: page.status });
      }
      const route = servers.get(url.origin)?.routes[`${method} ${url.pathname}`];
      if (!route) throw new TypeError('Failed to fetch');
      const sent = body ? JSON.parse(String(body)) : undefined;
      const reply = await route({ url, headers: {}, body: sent, signal: signal ?? new AbortController().signal });
      return Response.json(reply.body ?? null, { status: reply.status });
    });
  onTestFinished(() => fetching.mockRestore());
  return {
    asked,
    servers,
    /** Starts a catalog server, by default at the default address. */
    serve(origin = DEFAULT_CATALOG_SERVER, collected = site): StandIn {
      const server = catalogServer(collected);
      servers.set(origin, server);
      return server;
    },
  };
}
