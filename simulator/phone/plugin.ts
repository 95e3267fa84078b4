import type { VideoSite } from '../site/site';
import type { PhoneFiles } from './files';
import type { PhoneMemory } from './memory';

/** The operations of a plugin as the native side serves them; listeners are the bridge's own matter. */
export type Native<Plugin> = Omit<Plugin, 'addListener'>;

/** What every plugin of the phone can use. */
export interface Inside {
  files: PhoneFiles;
  memory: PhoneMemory;
  /** Text on the clipboard, which other apps fill too. */
  clipboard: string;
  storageFull: boolean;
  /** Seconds that a download takes. */
  downloadSeconds: number;
  site: VideoSite;
  emit(plugin: string, event: string, detail: unknown): void;
}

/** A failure as the native side reports it: a sentence and, for machine reasons, a code. */
export class PhoneError extends Error {
  readonly code: string | undefined;
  constructor(message: string, code?: string) {
    super(message);
    this.code = code;
  }
}

export function refuseWhenFull(inside: Inside): void {
  if (inside.storageFull) throw new PhoneError('폰의 저장 공간이 부족해요.', 'STORAGE_FULL');
}

const downloadSteps = 20;

/** Runs a download in its time, from `from` (0 to 1) on. A stop fails it with the code "CANCELLED". */
export async function download(
  inside: Inside,
  signal: AbortSignal,
  onProgress: (fraction: number) => unknown,
  from = 0,
): Promise<void> {
  for (let step = Math.round(from * downloadSteps) + 1; step <= downloadSteps; step++) {
    await new Promise(resolve => setTimeout(resolve, (inside.downloadSeconds * 1000) / downloadSteps));
    if (signal.aborted) throw new PhoneError('내려받기를 취소했어요.', 'CANCELLED');
    refuseWhenFull(inside);
    await onProgress(step / downloadSteps);
  }
}
