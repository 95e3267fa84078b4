import { searchNativeYouTubeMetadata } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import type { CatalogVideo } from '../../model/catalog-video';
import { readSetting, writeSetting } from '../../shared/settings';
import { isRecord } from '../../shared/text';
import { addToCatalog, loadCatalog } from '../catalog-store';
import { overStored, receivedVideos } from '../received-videos';
import { PHONE_CATALOG_REGIONS } from '../words';
import { RefusedError, sendToCatalog } from './catalog-request';

// While the server is away the phone collects for it, once every half hour, and hands the slots over when it is back.

export const PHONE_QUEUE_KEY = 'kovimbra-phone-catalog-queue-v1';

const MAX_SLOTS = 48;
/** The queue shares the key-value store with the projects, and must leave them room. */
const MAX_QUEUE_CHARACTERS = 1_000_000;
/** The version by which the server knows the phone's reader of metadata. */
const EXTRACTOR_VERSION = 'newpipe-0.26.5';
const KOREA_OFFSET_MS = 9 * 3_600_000;
const SLOT_MS = 30 * 60_000;

interface PhoneCatalogSlot {
  /** The half hour of Korean time: "2026-12-26T16:30". */
  slotKey: string;
  startedAt: number;
  regions: { country: string; keyword: string; received: number; added: number; updated: number; version: string }[];
  /** The rows as the phone gave them. */
  items: unknown[];
}

export function phoneCatalogSlotKey(time = Date.now()): string {
  return new Date(time - (time % SLOT_MS) + KOREA_OFFSET_MS).toISOString().slice(0, 16);
}

function readQueue(): PhoneCatalogSlot[] {
  const stored = readSetting(PHONE_QUEUE_KEY);
  return Array.isArray(stored) ? stored.filter(slot => isRecord(slot) && typeof slot.slotKey === 'string') : [];
}

function writeQueue(slots: readonly PhoneCatalogSlot[]): void {
  const kept = slots.slice(-MAX_SLOTS);
  while (JSON.stringify(kept).length > MAX_QUEUE_CHARACTERS) kept.shift();
  writeSetting(PHONE_QUEUE_KEY, kept);
}

/**
 * Delivers the queued slots in order. One that the server refuses stays; one without any answer ends the round. The
 * origin must have proved to be a catalog server: any other host may say yes, and the slots would be lost.
 */
export async function flushPhoneCatalogQueue(origin: string): Promise<void> {
  for (const slot of readQueue()) {
    try {
      await sendToCatalog(origin, 'phone-sync', { body: slot, timeout: 12_000 });
      writeQueue(readQueue().filter(({ slotKey }) => slotKey !== slot.slotKey));
    } catch (error) {
      if (!(error instanceof RefusedError)) return;
    }
  }
}

interface Collecting {
  slotKey?: string;
  /** The most results of each search. */
  limit?: number;
  /** Hears of what has been stored. */
  tell?(items: CatalogVideo[]): void;
}

/** Collects, stores and queues a slot, unless it waits in the queue already. A browser collects nothing. */
export async function collectPhoneCatalogSlot({
  slotKey = phoneCatalogSlotKey(),
  limit = 15,
  tell,
}: Collecting = {}): Promise<PhoneCatalogSlot | undefined> {
  if (!isNative()) return undefined;
  const queued = readQueue().find(slot => slot.slotKey === slotKey);
  if (queued) return queued;

  const slot: PhoneCatalogSlot = { slotKey, startedAt: Date.now(), regions: [], items: [] };
  for (const { country, keyword } of PHONE_CATALOG_REGIONS) {
    const reply = await searchNativeYouTubeMetadata({ query: keyword, country, limit });
    const items = Array.isArray(reply?.items) ? reply.items : [];
    const received = items.length;
    slot.items.push(...items);
    slot.regions.push({ country, keyword, received, added: received, updated: 0, version: EXTRACTOR_VERSION });
  }
  await loadCatalog();
  const items = receivedVideos(slot.items).map(row => overStored(row));
  await addToCatalog(items, { syncedAt: Date.now() });
  writeQueue([...readQueue().filter(other => other.slotKey !== slotKey), slot]);
  tell?.(items);
  return slot;
}
