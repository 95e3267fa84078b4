import type { KeptSegment } from '../../model/ranges';
import { followAbort, raceAbort } from '../../shared/abort';

/** Milliseconds that the copying code has to arrive over a slow network. */
const LOAD_TIMEOUT = 15_000;

/**
 * A recorder writes as it goes, so its file states no length and has no index. This answers a copy that has both, joins the
 * kept segments of the recording and lasts `longest` seconds at most, or the recording as it came when no copy can be made.
 * It fails only when the signal aborts, with the signal's reason.
 */
export async function finishFile(
  recording: Blob,
  kept: KeptSegment[],
  longest: number,
  signal: AbortSignal,
): Promise<Blob> {
  try {
    const { remux } = await loadRemux(signal);
    const file = await raceAbort(signal, remux(recording, kept, longest, signal));
    // A full device loses the bytes silently: only reading them tells.
    await raceAbort(signal, file.slice(-1).arrayBuffer());
    return file;
  } catch (error) {
    if (signal.aborted) throw signal.reason;
    console.warn('The recording is kept without a length.', error);
    return recording;
  }
}

/** Whether the copying code has arrived. Fails when the signal aborts, with the signal's reason. */
export async function canCopy(signal: AbortSignal): Promise<boolean> {
  const hasArrived = await loadRemux(signal).then(Boolean, () => false);
  signal.throwIfAborted();
  return hasArrived;
}

function loadRemux(signal: AbortSignal): Promise<typeof import('./file-length')> {
  const loading = followAbort(signal);
  const timer = setTimeout(() => loading.abort(), LOAD_TIMEOUT);
  return raceAbort(loading.signal, import('./file-length')).finally(() => clearTimeout(timer));
}
