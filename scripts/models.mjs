// Brings the speech models into public/models, which the studio serves. Each file is checked against the hash that the
// model hub states for it before it gets there, and a broken download goes on where it ended.
import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

/**
 * @typedef {{ repository: string, revision: string, files: string[] }} Model
 * @typedef {{ size: number, hash: string }} Stated
 * @typedef {Record<string, { revision: string, files: Record<string, Stated> }>} Lock
 */

/**
 * The lock file in `.cache/` holds on to what was fetched first: delete it after a change here.
 *
 * @type {Model[]}
 */
const speechModels = [
  {
    repository: 'onnx-community/whisper-tiny_timestamped',
    revision: '5332fcc35e32a33b86612b9a57a89be7906102b1',
    files: [
      'config.json',
      'generation_config.json',
      'preprocessor_config.json',
      'tokenizer.json',
      'tokenizer_config.json',
      'onnx/encoder_model.onnx',
      'onnx/decoder_model_merged_quantized.onnx',
    ],
  },
  {
    repository: 'Xenova/multilingual-e5-small',
    revision: '761b726dd34fb83930e26aab4e9ac3899aa1fa78',
    files: ['config.json', 'tokenizer.json', 'tokenizer_config.json', 'onnx/model_quantized.onnx'],
  },
];

const TRIES = 4;

/**
 * Answers when every file is there. What is there already is not asked for again. `onModel` hears of each model as soon as
 * it is whole.
 */
export async function fetchModels({
  models = speechModels,
  hub = 'https://huggingface.co',
  folder = 'public/models',
  partsFolder = '.cache/models',
  lockFile = '.cache/models-lock.json',
  pauseSeconds = 2,
  log = console.log,
  onModel = async (/** @type {string} */ _repository) => {},
} = {}) {
  /** @type {Lock} */
  const lock = existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, 'utf8')) : {};
  let isFetching = false;
  for (const model of models) {
    const { repository } = model;
    const known = lock[repository] ?? (await readHub(hub, model));
    if (!lock[repository]) {
      lock[repository] = known;
      await mkdir(dirname(lockFile), { recursive: true });
      writeFileSync(lockFile, `${JSON.stringify(lock, undefined, 2)}\n`);
    }
    if (known.revision !== model.revision) {
      log(`The model hub no longer has ${repository} at ${model.revision}: ${known.revision} was taken instead.`);
    }
    for (const [path, stated] of Object.entries(known.files)) {
      const file = join(folder, repository, path);
      if (sizeOf(file) === stated.size) continue;
      if (!isFetching)
        log('Fetching the speech models. The studio works meanwhile; speech recognition waits for them.');
      isFetching = true;
      const part = join(partsFolder, stated.hash);
      await download(`${hub}/${repository}/resolve/${known.revision}/${path}`, part, stated, pauseSeconds);
      await mkdir(dirname(file), { recursive: true });
      await rename(part, file);
    }
    await onModel(repository);
  }
  if (isFetching) log('The speech models are ready.');
}

/**
 * What the hub states for the files of a model. The answer is kept in the lock file, so that a download that goes on
 * later gets the same bytes. Where the hub has lost the revision, the newest one takes its place.
 *
 * @param {string} hub
 * @param {Model} model
 */
async function readHub(hub, { repository, revision, files }) {
  const about = `${hub}/api/models/${repository}`;
  let reply = await fetch(`${about}/tree/${revision}?recursive=true`);
  if (reply.status === 404) {
    ({ sha: revision } = await (await fetch(about)).json());
    reply = await fetch(`${about}/tree/${revision}?recursive=true`);
  }
  if (!reply.ok) throw new Error(`The model hub answers ${reply.status} for ${repository} at ${revision}.`);
  /** @type {{ path: string, size: number, oid: string, lfs?: { oid: string } }[]} */
  const tree = await reply.json();
  const stated = files.map(path => {
    const entry = tree.find(entry => entry.path === path);
    if (!entry) throw new Error(`${repository} has no ${path} at ${revision}.`);
    return [path, { size: entry.size, hash: entry.lfs?.oid ?? entry.oid }];
  });
  return { revision, files: Object.fromEntries(stated) };
}

/**
 * @param {string} address
 * @param {string} part
 * @param {Stated} stated
 * @param {number} pauseSeconds
 */
async function download(address, part, { size, hash }, pauseSeconds) {
  await mkdir(dirname(part), { recursive: true });
  /** @type {unknown} */
  let cause;
  let tries = 0;
  let most = sizeOf(part);
  while (sizeOf(part) < size) {
    if (tries === TRIES) throw new Error(`${address} can't be fetched.`, { cause });
    await pause(tries * pauseSeconds * 1000);
    await goOn(address, part).catch(error => {
      cause = error;
    });
    const fetched = sizeOf(part);
    // A line may break as often as it likes while it brings something new.
    tries = fetched > most ? 0 : tries + 1;
    most = Math.max(most, fetched);
  }
  if ((await hashOf(part, hash.length)) === hash) return;
  await rm(part);
  throw new Error(`${address} is not the file that the model hub promises.`);
}

/**
 * Fetches what is missing at the end of a file.
 *
 * @param {string} address
 * @param {string} part
 */
async function goOn(address, part) {
  const start = sizeOf(part);
  const reply = await fetch(address, { headers: start ? { Range: `bytes=${start}-` } : {} });
  if (!reply.ok || !reply.body) throw new Error(`The model hub answers ${reply.status}.`);
  // A server that knows no ranges begins anew.
  const flags = reply.status === 206 ? 'a' : 'w';
  await pipeline(reply.body, createWriteStream(part, { flags }));
}

/**
 * Large files are known by their SHA-256, small ones by the SHA-1 under which git stores them.
 *
 * @param {string} file
 * @param {number} length
 */
async function hashOf(file, length) {
  const hash = length === 64 ? createHash('sha256') : createHash('sha1').update(`blob ${sizeOf(file)}\0`);
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}

/** @param {string} file */
const sizeOf = file => statSync(file, { throwIfNoEntry: false })?.size ?? 0;

if (process.argv[1] === fileURLToPath(import.meta.url)) await fetchModels();
