import { abortError, followAbort, onAbort } from '../../shared/abort';
import { partOf } from '../../shared/html';
import { keepScreenOn } from '../../shared/wake-lock';
import { askBeforeLeaving } from './leaving';
import { bringIntoView, isDisposed, isOnProject, type Studio } from './state';

// Who holds the screen. Only the work that took the lock lets it go, whatever fails beside it.

/** Makes the screen busy, and answers how to end that. The focus comes back to where it was. */
export function lock(studio: Studio): () => void {
  const holder = Symbol();
  const focused = document.activeElement;
  studio.holders.add(holder);
  studio.paint();
  return () => {
    if (!studio.holders.delete(holder) || isDisposed(studio)) return;
    studio.paint();
    if (document.activeElement === document.body && focused instanceof HTMLElement) {
      focused.focus({ preventScroll: true });
    }
  };
}

export async function whileLocked<Result>(studio: Studio, work: () => Promise<Result>): Promise<Result> {
  const unlock = lock(studio);
  try {
    return await work();
  } finally {
    unlock();
  }
}

/** Long work on one project, which the creator watches and can stop. */
export interface Job {
  readonly signal: AbortSignal;
  /** Says what is being done and, with a `fraction` of 0 to 1, how far it is. Without one the bar moves by itself. */
  report(label: string, fraction?: number): void;
  /** Ends as a stop with this sentence when the job was cancelled, the studio has closed or another draft is open. */
  check(message: string): void;
}

interface JobOptions {
  /** What the progress block reads at first. */
  label: string;
  /** What its button reads. */
  cancelLabel: string;
  importing: boolean;
}

/** Runs a job under the lock, with the progress block in view and the screen on. */
export function runJob<Result>(
  studio: Studio,
  { label, cancelLabel, importing }: JobOptions,
  work: (job: Job) => Promise<Result>,
): Promise<Result> {
  const block = partOf(studio.host, '.rank-progress');
  const button = partOf(block, 'button');
  const controller = followAbort(studio.signal);
  const { signal } = controller;
  const projectId = studio.project.id;
  const job: Job = {
    signal,
    report(text, fraction) {
      partOf(block, '[role="status"]').textContent = text;
      const bar = partOf<HTMLProgressElement>(block, 'progress');
      if (fraction === undefined) bar.removeAttribute('value');
      else bar.value = fraction;
    },
    check(message) {
      if (signal.aborted || !isOnProject(studio, projectId)) throw abortError(message);
    },
  };

  studio.importController = controller;
  studio.importing = importing;
  return whileLocked(studio, async () => {
    job.report(label, 0);
    button.textContent = cancelLabel;
    block.hidden = false;
    askBeforeLeaving(studio, controller);
    onAbort(signal, keepScreenOn());
    button.focus({ preventScroll: true });
    bringIntoView(studio, '.rank-progress', 'center');
    try {
      return await work(job);
    } finally {
      controller.abort();
      studio.importController = undefined;
      studio.importing = false;
      button.blur();
      button.textContent = '만들기 취소';
      block.hidden = true;
    }
  });
}
