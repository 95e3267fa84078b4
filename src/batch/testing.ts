import { expect, onTestFinished, vi } from 'vitest';
import type { BatchClip, BatchOutput, BatchSession } from '../model/batch-job';
import type { ShortsBatchRequest } from '../model/batch-maker';
import type { Neighbours } from '../model/neighbours';
import { partOf } from '../shared/html';
import { createManualBatch } from '../timeline/manual-clips';
import { changeBatch, createBatch, loadBatch } from './job/batch-store';
import { withClip } from './job/job-clips';
import { openShortsBatch } from './panel/shorts-batch';

// What the tests of the batch maker share.

export const range = (start: number, end: number) =>
  ({ start, end, caption: '자막', style: 'layout-dark', ratio: '9:16', fit: 'cover' }) as const;

export const sampleVideo = async (): Promise<Blob> => (await fetch('/assets/sample.mp4')).blob();

/** Stores a job of the sample with a clip for each entry. A clip that is "done" gets a file. */
export async function storedJob(clips: Partial<BatchClip>[], more: Partial<BatchSession> = {}): Promise<BatchSession> {
  const source = await sampleVideo();
  const ranges = clips.map((_, index) => range(index, index + 1));
  const job = { ...createManualBatch(ranges, { duration: 28, name: '예시' }), ...more };
  for (const [index, clip] of job.clips.entries()) Object.assign(clip, clips[index]);
  await createBatch(job, source);
  for (const { id, status } of job.clips) {
    const output = outputOf(source);
    const finish = (clip: BatchClip) => ({ ...clip, exportRequestId: output.exportRequestId });
    if (status === 'done') await changeBatch(job.id, batch => withClip(batch, id, finish), output);
  }
  return (await loadBatch(job.id)) ?? job;
}

export function outputOf(blob: Blob): BatchOutput {
  return { blob, poster: '', duration: 1, name: '쇼츠.mp4', createdAt: 1, exportRequestId: crypto.randomUUID() };
}

export const panel = (): HTMLDialogElement => partOf(document, '.batch-panel');

/** Presses a button of the panel as soon as it is there and enabled. */
export async function press(selector: string): Promise<void> {
  const find = () => document.querySelector<HTMLElement>(`.batch-panel ${selector}:enabled`);
  await expect.poll(find).toBeTruthy();
  find()?.click();
}

export const pressAction = (word: string): Promise<void> => press(`[data-batch-action="${word}"]`);

export function enter(selector: string, value: string): HTMLInputElement {
  const field = partOf<HTMLInputElement>(panel(), selector);
  field.value = value;
  field.dispatchEvent(new Event('change', { bubbles: true }));
  return field;
}

/** Waits until the panel has no work. */
export const idle = (): Promise<void> =>
  expect.poll(() => panel().querySelector('[data-batch-action="file"]:enabled')).toBeTruthy();

/** The job that the panel shows, as it is stored. */
export const shownJob = (): Promise<BatchSession | undefined> =>
  loadBatch(partOf<HTMLSelectElement>(panel(), '#batch-history').value);

const noNeighbours: Neighbours = { load: () => Promise.reject(new Error('alone')), ifLoaded: () => undefined };

/** Opens the panel, without other rooms by default, until the test ends. `started` is what the opener waits for. */
export function openPanel(request: ShortsBatchRequest, neighbours = noNeighbours) {
  const toast = vi.fn<(message: string) => void>();
  const onPanelClose = vi.fn<(how: { navigatedAway: boolean }) => void>();
  const started = openShortsBatch({ toast, neighbours }, { onPanelClose, ...request });
  onTestFinished(() => void document.querySelector('.batch-panel')?.dispatchEvent(new Event('cancel')));
  return { toast, onPanelClose, started };
}
