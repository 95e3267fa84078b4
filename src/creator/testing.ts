import { onTestFinished, vi } from 'vitest';
import type { BatchClip, BatchSession } from '../model/batch-job';
import { html, partOf, setMarkup } from '../shared/html';
import { keepForms, takeForms } from './calendar/window-forms';
import { mountCreatorStudio } from './studio/creator-studio';
import type { CreatorStudioContext } from './studio/state';

export const DAY = '2026-03-10';

export const CHANNEL = { name: '퇴근 후 부엌', platform: 'youtube', style: 'layout-dark', emphasisColor: '#FF785E' };

/** A finished clip, with only what the calendar reads. */
export function testClip(id: string, fields: Partial<BatchClip> = {}): BatchClip {
  return { id, title: `클립 ${id}`, start: 0, end: 30, status: 'done', outputCreatedAt: 7, ...fields } as BatchClip;
}

export function testBatch(clips: BatchClip[], fields: Partial<BatchSession> = {}): BatchSession {
  return { id: 'job', name: '파스타', method: 'ondevice', clips, ...fields } as BatchSession;
}

/** Mounts a studio on `DAY` in an app that has no jobs and no videos, unless the test says otherwise. */
export async function testStudio(given: Partial<CreatorStudioContext> = {}) {
  setMarkup(document.body, html`<div class="creator-studio" data-own></div>`);
  const element = partOf(document.body, '.creator-studio');
  const visit = new AbortController();
  onTestFinished(() => {
    visit.abort();
    keepForms({});
  });
  const [toast, onTabChange] = [vi.fn(), vi.fn()];
  await takeForms();
  await mountCreatorStudio(element, {
    seed: { day: DAY },
    signal: visit.signal,
    toast,
    onTabChange,
    listBatches: async () => [],
    listExports: async () => ({ videos: [], nextOffset: 0, hasMore: false }),
    markClipReview: vi.fn(),
    playMedia: vi.fn(),
    useChannel: vi.fn(),
    sample: vi.fn(),
    saveGuide: vi.fn(),
    editClip: vi.fn(),
    ...given,
  });
  const part = (selector: string) => partOf<HTMLInputElement>(element, selector);
  const type = (selector: string, value: string) => {
    part(selector).value = value;
    part(selector).dispatchEvent(new Event('input', { bubbles: true }));
  };
  return {
    element,
    toast,
    type,
    onTabChange,
    part,
    text: (selector: string) => part(selector).textContent.replace(/\s+/g, ' ').trim(),
    press(selector: string) {
      part(selector).focus();
      part(selector).click();
    },
    /** Fills the named fields of a form and submits it, as far as the browser lets a creator do that. */
    submit(id: string, fields: Record<string, string> = {}) {
      for (const [name, value] of Object.entries(fields)) type(`#${id} [name="${name}"]`, value);
      partOf<HTMLFormElement>(element, `#${id}`).requestSubmit();
    },
  };
}
