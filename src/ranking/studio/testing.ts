import { expect, onTestFinished, vi } from 'vitest';
import type { CatalogVideo } from '../../model/catalog-video';
import { partOf } from '../../shared/html';
import { PENDING_PROJECT_KEY } from '../core/recovery';
import type { RankingContext } from '../core/state';
import type { RankingProject } from '../model/project-data';
import { loadClip } from '../player/testing';
import { rankingActive, rankingLoad, rankingSaveSource } from '../store/ranking-store';
import { mountRankingStudio } from './mount';

/** A short video of the catalog. Its id is made of the number. */
export const shortVideo = (number: number, fields: Partial<CatalogVideo> = {}): CatalogVideo => ({
  id: `short${String(number).padStart(6, '0')}`,
  title: `강아지 ${number}`,
  duration: 10,
  firstSeenAt: 1e9 - number,
  ...fields,
});

/** Stores clips of the simulator as sources, each under its name. */
export async function storeClips(...names: string[]): Promise<void> {
  for (const name of names) await rankingSaveSource(name, await loadClip(name));
}

/** Mounts the studio on a project, or on the one that it finds, and answers the ways to use it as a creator does. */
export async function openStudio(project?: RankingProject, more: Partial<RankingContext> = {}) {
  const host = document.body.appendChild(document.createElement('div'));
  const visit = new AbortController();
  /** The promise settles when the studio has stored its work. */
  const leave = async () => {
    visit.abort();
    host.remove();
    await navigator.locks.request('kovimbra-ranking-studio', () => undefined);
  };
  onTestFinished(leave);
  const none = async () => [];
  const nothing = async () => undefined;
  const context = {
    ...{ allCatalog: none, savedLinks: none, listOriginals: none, listBatches: none },
    ...{ readOriginal: nothing, loadBatchSource: nothing, onOutput: nothing, onWatch: nothing },
    initialProject: project && (async () => project),
    ...more,
    toast: vi.fn<(message: string) => void>(),
  };
  await mountRankingStudio(host, context, visit.signal);

  const find = <Part extends HTMLElement = HTMLInputElement>(selector: string) => partOf<Part>(host, selector);
  const text = (selector: string) => find(selector).textContent.replace(/\s+/g, ' ').trim();
  const idle = () => expect.poll(() => find('.rank-editing').inert).toBe(false);
  return {
    host,
    toast: context.toast,
    leave,
    find,
    text,
    idle,
    press: (action: string) => find(`[data-rank-action="${action}"]`).click(),
    /** Types a text into a field, or chooses an option. */
    enter(selector: string, value: string) {
      const field = find(selector);
      field.value = value;
      for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
    },
    /** Answers the open project as the database has it, once nothing is under way. */
    async stored(): Promise<RankingProject> {
      await idle();
      await expect.poll(() => localStorage.getItem(PENDING_PROJECT_KEY)).toBeNull();
      const stored = await rankingLoad((await rankingActive()) ?? '');
      if (!stored) throw new Error('No project is stored.');
      return stored;
    },
  };
}

/** Makes every write to one store of the database fail as on a full device, until the answer is called. */
export function fillStore(name: string): () => void {
  const { put } = IDBObjectStore.prototype;
  const spy = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...record) {
    if (this.name === name) throw new DOMException('full', 'QuotaExceededError');
    return put.apply(this, record);
  });
  onTestFinished(() => spy.mockRestore());
  return () => spy.mockRestore();
}
