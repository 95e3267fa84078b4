import { MAX_SOURCE_SECONDS } from '../../bridge/media-limits';
import type { RankingRow } from './project-data';

/** What is known about the length of a source, in seconds. */
type SourceLength = { known: false } | { known: true; duration: number; withinImportLimit: boolean };

function sourceMinuteCapacity(seconds: unknown): SourceLength {
  const duration = Number(seconds);
  if (!Number.isFinite(duration) || duration <= 0) return { known: false };
  return { known: true, duration, withinImportLimit: duration <= MAX_SOURCE_SECONDS };
}

/** The length of a row's source: that of its file, else as an estimate the catalog's, else the caller's. */
export function rankingSourceCapacity(
  { sourceId, duration, catalogDuration = 0 }: Partial<Pick<RankingRow, 'sourceId' | 'duration' | 'catalogDuration'>>,
  fallback?: number | string,
): SourceLength & { estimated: boolean } {
  const actual = sourceMinuteCapacity(duration);
  if (sourceId && actual.known) return { ...actual, estimated: false };
  const estimate = sourceMinuteCapacity(catalogDuration > 0 ? catalogDuration : fallback);
  return { ...estimate, estimated: estimate.known };
}
