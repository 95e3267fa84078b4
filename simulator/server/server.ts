import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text as readText } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { sendFile } from './files';

export interface ApiRequest {
  url: URL;
  headers: IncomingHttpHeaders;
  /** The JSON that was sent; undefined when there was none. */
  body: unknown;
  /** The signal is aborted when the caller hangs up: for answers that wait. */
  signal: AbortSignal;
}

export interface ApiReply {
  /** The status is 200 when absent. */
  status?: number;
  /** The body is sent as JSON. */
  body?: unknown;
  /** A text is sent as it stands, in place of `body`. */
  text?: string;
  /** These headers are laid over the usual ones: a script's "Content-Type", a redirect's "Location". */
  headers?: Record<string, string>;
}

export type Route = (request: ApiRequest) => ApiReply | Promise<ApiReply>;

/** Routes by method and path, as in "GET /api/example". */
export type Routes = Record<string, Route>;

/** Faults are switched on and off while the server runs. */
interface Faults {
  /** Every connection breaks, the open ones too. */
  offline: boolean;
  /** Milliseconds before each answer. */
  delay: number;
  /** An HTTP status in place of the answer, by path. */
  status: Record<string, number>;
}

interface ServerOptions {
  /** A folder whose files are served beside the routes. */
  root?: string;
  /** Without a port, the server takes any free one. */
  port?: number;
  routes?: Routes;
}

export interface RunningServer {
  url: string;
  faults: Faults;
  /** Ends when the port is free again. */
  close(): Promise<void>;
}

/** Pages of other ports may ask, as they may ask the real servers. */
const openToPages = new Map([
  ['Access-Control-Allow-Origin', '*'],
  ['Access-Control-Allow-Headers', 'Authorization, Content-Type, Prefer'],
  ['Access-Control-Allow-Methods', 'GET, POST, PUT, DELETE'],
]);

/** Serves routes and files, on this machine only. A port that is taken fails with a plain sentence. */
export async function startServer({ root, port = 0, routes = {} }: ServerOptions): Promise<RunningServer> {
  let offline = false;
  const faults: Faults = {
    get offline() {
      return offline;
    },
    set offline(on) {
      offline = on;
      if (on) server.closeAllConnections();
    },
    delay: 0,
    status: {},
  };

  const server = createServer(async (request, response) => {
    try {
      response.setHeaders(openToPages);
      const url = new URL(request.url ?? '/', 'http://localhost');
      if (faults.delay) await wait(faults.delay);
      const status = faults.status[url.pathname];
      const route = routes[`${request.method} ${url.pathname}`];
      if (status) response.writeHead(status).end();
      else if (request.method === 'OPTIONS') response.writeHead(204).end();
      else if (route) await sendReply(route, url, request, response);
      else if (root) await sendFile(root, url, request, response);
      else response.writeHead(404).end();
    } catch (error) {
      console.error(error);
      if (response.headersSent) response.destroy();
      else response.writeHead(500).end();
    }
  });
  server.on('connection', socket => offline && socket.destroy());
  await once(server.listen(port, '127.0.0.1'), 'listening').catch((cause: NodeJS.ErrnoException) => {
    if (cause.code !== 'EADDRINUSE') throw cause;
    throw new Error(`Port ${port} is taken: end the program that uses it, then start again.`, { cause });
  });

  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    faults,
    close: () =>
      new Promise(closed => {
        server.close(() => closed());
        server.closeAllConnections();
      }),
  };
}

async function sendReply(route: Route, url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const gone = new AbortController();
  response.on('close', () => gone.abort());
  const sent = await readText(request);
  let body: unknown;
  try {
    body = sent ? JSON.parse(sent) : undefined;
  } catch {
    response.writeHead(400).end();
    return;
  }
  const reply = await route({ url, headers: request.headers, body, signal: gone.signal });
  response.setHeader('Content-Type', `${reply.text === undefined ? 'application/json' : 'text/plain'}; charset=utf-8`);
  response.setHeader('Cache-Control', 'no-store');
  response.writeHead(reply.status ?? 200, reply.headers).end(reply.text ?? JSON.stringify(reply.body));
}
