import type { DBSchema } from 'idb';
import type { Project } from '../../model/project';
import type { DubbingAsset, DubbingEngine, DubbingGenerator } from '../../model/sound';
import { throwIfAborted } from '../../shared/abort';
import { bytesOf } from '../../shared/base64';
import { onDeviceDatabase, transact } from '../../shared/database';
import { dubbingKey, dubbingStopped, validateDubbingResult } from './dubbing-data';
import { dubbingInput } from './dubbing-project';

// Voices that were made on this device. Making one takes long, so they are kept for good.

interface DubbingSchema extends DBSchema {
  voices: { key: string; value: DubbingAsset };
}

const openVoices = onDeviceDatabase<DubbingSchema>('kovimbra-dubbing', 1, database => {
  database.createObjectStore('voices', { keyPath: 'key' });
});

const engineOf = ({ engine = 'qwen' }: { engine?: DubbingEngine } = {}): DubbingEngine => engine;

/** The stored voice that fits the project as it is; nothing when it wants none or none fits. */
export async function loadDubbing(project: Project): Promise<DubbingAsset | undefined> {
  if (project.dubbing?.mode !== 'translated') return undefined;
  const voice = await (await openVoices()).get('voices', dubbingKey(dubbingInput(project)));
  return voice && engineOf(voice) === engineOf(project.dubbing) ? voice : undefined;
}

interface PrepareDubbingOptions {
  signal?: AbortSignal;
  onProgress?: Parameters<DubbingGenerator>[1]['onProgress'];
  /** The engine that the project's dubbing settings name. */
  generate: DubbingGenerator;
}

/**
 * The stored voice of the project's engine, or a new one. A new voice is stored unless another engine's has its key:
 * that one may be in use until `storeDubbing` replaces it.
 */
export async function prepareDubbing(
  project: Project,
  { signal, onProgress, generate }: PrepareDubbingOptions,
): Promise<DubbingAsset> {
  const request = dubbingInput(project);
  const key = dubbingKey(request);
  const engine = engineOf(project.dubbing);
  const stored = await (await openVoices()).get('voices', key);
  throwIfAborted(signal, dubbingStopped);
  if (stored && engineOf(stored) === engine) return stored;

  const reply = await generate(request, { signal, onProgress });
  throwIfAborted(signal, dubbingStopped);
  const { audioBase64, ...result } = validateDubbingResult(request, reply);
  const blob = new Blob([bytesOf(audioBase64)], { type: 'audio/wav' });
  const voice = { ...result, key, engine, blob, createdAt: Date.now() };
  if (!stored) await storeDubbing(voice);
  return voice;
}

/** Stores a prepared voice when it is applied. Answers the voice that it replaces. */
export async function storeDubbing(voice: DubbingAsset): Promise<DubbingAsset | undefined> {
  return transact(await openVoices(), ['voices'], 'readwrite', async transaction => {
    const voices = transaction.objectStore('voices');
    const replaced = await voices.get(voice.key);
    await voices.put(voice);
    return replaced;
  });
}
