/*
 * Stands in for the phone's clipboard, file, share and HTTP plugins. Written files go into the
 * phone's shared file store under a cache address, and that address is what a later share is
 * checked against. Shares are recorded in the caller's array instead of opening a sheet, and HTTP
 * requests go out through the browser's fetch.
 */
import { bytesOf } from '../../src/shared/base64';
import { parseJson } from '../../src/shared/settings';
import { type Inside, PhoneError, refuseWhenFull } from './plugin';

/** What a share sheet was opened with. */
export interface ShareRecord {
  title?: string;
  text?: string;
  url?: string;
  files?: string[];
  dialogTitle?: string;
}

/** Clipboard, file, share and HTTP services, under the names of the official plugins. */
export function systemServices(inside: Inside, shared: ShareRecord[]) {
  return {
    Clipboard: {
      async write({ string = '' }: { string?: string }) {
        inside.clipboard = string;
      },
      async read() {
        return { value: inside.clipboard, type: 'text/plain' };
      },
    },

    Filesystem: {
      async writeFile(write: FileWrite) {
        return { uri: inside.files.put(writableUri(inside, write), new Blob([bytesOf(write.data)])) };
      },
      async appendFile(write: FileWrite) {
        const uri = writableUri(inside, write);
        // Builds a new blob from the old content and the new bytes under the same address; a
        // missing file counts as empty. Each call's data is decoded by itself, so every piece must
        // be complete base64.
        inside.files.put(uri, new Blob([inside.files.get(uri) ?? '', bytesOf(write.data)]));
      },
    },

    Share: {
      async canShare() {
        return { value: true };
      },
      async share(content: ShareRecord) {
        // All files are checked before anything is recorded, so a refused share leaves no entry.
        if (content.files?.some(uri => !inside.files.get(uri))) {
          throw new PhoneError('공유할 파일이 없어요.', 'NOT_FOUND');
        }
        shared.push(content);
        return { activityType: 'simulated' };
      },
    },

    CapacitorHttp: {
      request: sendRequest,
    },
  };
}

interface FileWrite {
  path: string;
  /** The bytes as base64. */
  data: string;
  directory?: string;
}

/**
 * Encodes each part of the path but keeps the slashes: "a b/c.mp4" ends in cache/a%20b/c.mp4.
 * Writing and appending both pass through here, so they agree on the address and on both refusals.
 */
function writableUri(inside: Inside, { path, directory }: FileWrite): string {
  if (directory !== 'CACHE') throw new PhoneError('이 폴더에는 쓸 수 없어요.', 'BAD_FOLDER');
  refuseWhenFull(inside);
  return `file:///data/user/0/studio/cache/${path.split('/').map(encodeURIComponent).join('/')}`;
}

interface HttpRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  /**
   * A string is sent as it is, anything else as JSON, and undefined sends no body. The JSON
   * content type isn't added here, so the caller has to put it in the headers.
   */
  data?: unknown;
  responseType?: string;
  /** Milliseconds. */
  readTimeout?: number;
  /**
   * A redirect then comes back as status 302 without readable headers, since fetch hides them; the
   * target can't be learned from the reply.
   */
  disableRedirects?: boolean;
}

/** Sent from the page, so a server elsewhere has to allow its origin; a real phone asks no such thing. */
async function sendRequest({ url, data, ...request }: HttpRequest) {
  const reply = await fetch(url, {
    method: request.method ?? 'GET',
    redirect: request.disableRedirects ? 'manual' : 'follow',
    ...(request.headers && { headers: request.headers }),
    ...(data !== undefined && { body: typeof data === 'string' ? data : JSON.stringify(data) }),
    ...(request.readTimeout && { signal: AbortSignal.timeout(request.readTimeout) }),
  }).catch(() => {
    // A lost connection, a blocked origin and a timeout before the reply starts all become this
    // one error. A status such as 404 doesn't: fetch resolves and the status is passed on.
    throw new PhoneError('서버에 연결하지 못했어요.', 'NETWORK');
  });
  const text = await reply.text();
  // JSON is parsed when asked for or when the server declares it. If parsing gives null or
  // undefined, the plain text is returned.
  const wantsJson = request.responseType === 'json' || reply.headers.get('content-type')?.includes('application/json');
  return {
    url: reply.url,
    // The browser hides which redirect it was.
    status: reply.type === 'opaqueredirect' ? 302 : reply.status,
    headers: Object.fromEntries(reply.headers),
    data: wantsJson ? (parseJson(text) ?? text) : text,
  };
}
