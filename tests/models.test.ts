/*
 * Tests the model download against a small local HTTP server that plays the hub. Each test opens
 * its own hub with its own temporary folder, and hands the returned options to the downloader. The
 * hub records each request in a shared list, so the tests can tell what was fetched, resumed or
 * left alone. Its parameters let it promise a wrong checksum or know a different revision.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fetchModels } from '../scripts/models.mjs';

const weights = Buffer.alloc(300_000, 'speech');
const config = Buffer.from('{"model_type":"whisper"}');
const sha256 = createHash('sha256').update(weights).digest('hex');
/**
 * Git names a file by the SHA-1 of a short header, with the length and a zero byte, followed by
 * the content. The hub lists small files under this hash, and large ones under the SHA-256 in
 * their lfs entry.
 */
const gitHash = createHash('sha1').update(`blob ${config.length}\0`).update(config).digest('hex');
const revision = 'a'.repeat(40);
const model = { repository: 'someone/hears', revision, files: ['config.json', 'onnx/weights.onnx'] };

/** A model hub whose connection breaks in the middle of every large file, a little later each time. */
async function openHub({ promised = sha256, knows = revision } = {}) {
  const asked: string[] = [];
  const server = createServer(({ url = '', headers: { range } }, response) => {
    asked.push(range ? `${url} ${range}` : url);
    const tree = [
      { path: 'config.json', size: config.length, oid: gitHash },
      { path: 'onnx/weights.onnx', size: weights.length, oid: 'c'.repeat(40), lfs: { oid: promised } },
      { path: 'README.md', size: 5, oid: 'd'.repeat(40) },
    ];
    if (url === '/api/models/someone/hears') return response.end(JSON.stringify({ sha: knows }));
    if (url === `/api/models/someone/hears/tree/${knows}?recursive=true`) return response.end(JSON.stringify(tree));
    if (url === `/someone/hears/resolve/${knows}/config.json`) return response.end(config);
    if (url !== `/someone/hears/resolve/${knows}/onnx/weights.onnx`) return response.writeHead(404).end();
    // A request without a range starts at 0. The 300,000 bytes thus take three attempts: from 0
    // and from 100,000 the line breaks after 100,000 bytes each, and from 200,000 the rest arrives
    // in full.
    const start = Number(range?.match(/\d+/)?.[0] ?? 0);
    // The length covers all that remains, although a broken answer delivers less; this is how the
    // client can tell that something is missing.
    response.writeHead(range ? 206 : 200, { 'Content-Length': weights.length - start });
    if (start > 150_000) return response.end(weights.subarray(start));
    // The short delay gives the written bytes time to arrive before the connection is cut, so that
    // the client has something to resume from.
    return response.write(weights.subarray(start, start + 100_000), () => setTimeout(() => response.destroy(), 50));
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens. The
  // options below depend on it.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const home = mkdtempSync(join(tmpdir(), 'models-'));
  onTestFinished(() => {
    server.close();
    rmSync(home, { recursive: true });
  });
  const options = {
    models: [model],
    hub: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    folder: join(home, 'models'),
    partsFolder: join(home, 'parts'),
    lockFile: join(home, 'lock.json'),
    pauseSeconds: 0,
    log: vi.fn(),
  };
  return { asked, options, fileOf: (path: string) => join(home, 'models/someone/hears', path) };
}

test('models arrive whole over a line that breaks, and are asked for only once', async () => {
  const { asked, options, fileOf } = await openHub();
  await fetchModels(options);
  expect(readFileSync(fileOf('config.json'))).toEqual(config);
  expect(readFileSync(fileOf('onnx/weights.onnx')).equals(weights)).toBe(true);
  // Three requests come first, among them the first try for the weights without a range. Two
  // breaks then lead to exactly two resumed ones.
  expect(asked.slice(3)).toEqual([
    expect.stringMatching(/weights.onnx bytes=\d+-$/),
    expect.stringMatching(/weights.onnx bytes=\d+-$/),
  ]);
  // The array is emptied in place because the server goes on pushing into this same one.
  asked.length = 0;
  await fetchModels(options);
  expect(asked).toEqual([]);
  rmSync(fileOf('config.json'));
  await fetchModels(options);
  // Just the deleted file is fetched again; neither the listing nor the large file is asked for.
  expect(asked).toEqual([`/someone/hears/resolve/${revision}/config.json`]);
});

test('a file that is not what the hub promises never gets into the studio', async () => {
  // The bytes arrive complete but their SHA-256 cannot match this promise, so the refusal comes
  // from the comparison and not from the broken line.
  const { options, fileOf } = await openHub({ promised: 'e'.repeat(64) });
  await expect(fetchModels(options)).rejects.toThrow('is not the file that the model hub promises');
  expect(existsSync(fileOf('onnx/weights.onnx'))).toBe(false);
});

test('where the hub has lost the revision, the newest one is kept from then on', async () => {
  const newest = 'b'.repeat(40);
  // The hub builds its paths from the revision it knows, so each request for the old one ends in a
  // 404.
  const { options } = await openHub({ knows: newest });
  await fetchModels(options);
  expect(JSON.parse(readFileSync(options.lockFile, 'utf8'))[model.repository].revision).toBe(newest);
  expect(options.log).toHaveBeenCalledWith(expect.stringContaining(`${newest} was taken instead`));
});

test('a model is handed over as soon as it is whole, whatever becomes of the next', async () => {
  const { options } = await openHub();
  const onModel = vi.fn();
  // The hub has no path for the second repository and answers 404, so fetching fails after the
  // first model is done.
  const models = [model, { ...model, repository: 'someone/lost' }];
  await expect(fetchModels({ ...options, models, onModel })).rejects.toThrow();
  expect(onModel.mock.calls).toEqual([[model.repository]]);
});
